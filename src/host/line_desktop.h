// The desktop of a program without windows: events become lines, dialogs are answered by lines.
#pragma once

#include <functional>
#include <future>
#include <mutex>
#include <string>
#include <vector>

#include "app/desktop.h"
#include "host/dialogs.h"

namespace quorva {

class LineDesktop : public Desktop {
 public:
  using Write = std::function<void(const std::string& line)>;

  // Each listener hears all events. They are added before the program starts.
  void add_listener(Write write) { listeners_.push_back(std::move(write)); }
  Dialogs& dialogs() { return dialogs_; }
  int run() { return quit_.get_future().get(); }  // Until quit(); answers its code.

  void send_text(std::string_view event, std::string payload_json) override;
  void ask_for_paths(DialogRequest request, std::function<void(std::vector<std::string>)> answer) override;
  void tell(Sentence text, std::function<void()> read) override;
  void ask(Sentence text, Sentence offer, std::function<void(bool)> answer) override;
  void show_notification(const Sentence& title, const Sentence& body) override;
  void quit(int code) override;

  void show_window(std::string_view) override {}
  void hide_window(std::string_view) override {}
  void drag_window(std::string_view) override {}
  void open_page(std::string_view, std::string_view) override {}
  void speak(std::string_view) override {}
  void set_up_tray() override {}
  void set_up_shortcut() override {}
  bool has_shortcut() const override { return false; }
  void set_up_links() override {}

 private:
  std::vector<Write> listeners_;
  Dialogs dialogs_;
  std::promise<int> quit_;
  std::once_flag has_quit_;
};

}  // namespace quorva
