// The program on the Linux desktop: three windows that show the pages, dialogs, the tray and a shortcut.
//
//   GtkDesktop& desktop = *new GtkDesktop(data_folder() / "pages", find_page_file);
//   App app(desktop, launch);
//   desktop.show_window("main");
//   app.start();
//   app.end(desktop.run(app.commands()));
//
// The thread that calls run() draws, and does nothing else: commands and set-up have threads of their own.
// The desktop lives until the process ends, because its windows may always call it.
#pragma once

#include <atomic>
#include <filesystem>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "app/desktop.h"
#include "bridge/command_table.h"
#include "pages/page_files.h"
#include "texts/language.h"

namespace quorva {

class PageWindow;
class Tray;

class GtkDesktop : public Desktop {
 public:
  using FindFile = std::function<PageFile(std::string_view path)>;

  // `storage` is where the pages' local storage lies. Throws Error when there is no display.
  GtkDesktop(const std::filesystem::path& storage, FindFile find_file);
  ~GtkDesktop() override;

  int run(CommandTable& commands);  // Pages call these. Until quit(); answers its code.

  void send_text(std::string_view event, std::string payload_json) override;
  void show_window(std::string_view window) override;
  void take_activation(std::string token) override;
  void hide_window(std::string_view window) override;
  void drag_window(std::string_view window) override;
  void open_page(std::string_view window, std::string_view route) override;
  void ask_for_paths(DialogRequest request, std::function<void(std::vector<std::string>)> answer) override;
  void tell(Sentence text, std::function<void()> read) override;
  void ask(Sentence text, Sentence offer, std::function<void(bool)> answer) override;
  void show_notification(const Sentence& title, const Sentence& body) override;
  void speak(std::string_view language) override;
  void set_up_tray() override;
  void set_up_shortcut() override;
  bool has_shortcut() const override { return has_shortcut_; }
  void set_up_links() override;
  void quit(int code) override;
  void quit_by_hand();  // Ctrl+Q and the tray: asks first while files move. On the thread that draws.

 private:
  void with_window(std::string_view name, std::function<void(PageWindow&)> action);
  std::string say(const Sentence& sentence) const { return language_.load()->say(sentence); }

  // Touched by the drawing thread only.
  std::unique_ptr<Tray> tray_;
  std::map<std::string, std::unique_ptr<PageWindow>, std::less<>> windows_;
  CommandTable* commands_ = nullptr;  // None before run().
  int exit_code_ = 0;

  std::atomic<const Language*> language_;
  std::atomic<bool> has_shortcut_ = false;
};

// For a program that can't start. Returns when the person has read it, at once where nothing can be shown.
void tell_before_end(const Sentence& text);

}  // namespace quorva
