// Dialogs of the desktop. They stand beside the program's windows, which go on working while one is open.
#pragma once

#include <gtk/gtk.h>

#include <functional>
#include <string>
#include <vector>

#include "app/desktop.h"
#include "texts/language.h"

namespace quorva {

void open_file_dialog(GtkWindow* beside, const Language& language, const DialogRequest& request,
                      std::function<void(std::vector<std::string>)> answer);
void open_message(const Language& language, const Sentence& text, std::function<void()> read);
// With a button for the offer, and one to quit. Closing it is no consent.
void open_question(const Language& language, const Sentence& text, const Sentence& offer,
                   std::function<void(bool)> answer);
// Asks while files are moving, and calls `quit` when the person insists. The question goes by itself when the
// last file has moved. While it stands, asking again only raises it.
void ask_before_quitting(GtkWindow* beside, const Language& language, std::function<void()> quit);

}  // namespace quorva
