// Dialogs of the desktop. They stand beside the program's windows, which go on working while one is open.
#pragma once

#include <gtk/gtk.h>

#include <functional>
#include <string>
#include <vector>

#include "app/desktop.h"

namespace quorva {

void open_file_dialog(GtkWindow* beside, const DialogRequest& request,
                      std::function<void(std::vector<std::string>)> answer);
void open_message(const std::string& title, const std::string& text, std::function<void()> read);
// With a button for the offer, and one to quit. Closing it is no consent.
void open_question(const std::string& title, const std::string& text, const std::string& offer,
                   std::function<void(bool)> answer);
// Asks while files are moving, and calls `quit` when the person insists. The question goes by itself when the
// last file has moved. While it stands, asking again only raises it.
void ask_before_quitting(GtkWindow* beside, std::function<void()> quit);

}  // namespace quorva
