// A desktop that only remembers what it was asked for.
#pragma once

#include <condition_variable>
#include <mutex>
#include <string>
#include <vector>

#include "app/desktop.h"

namespace quorva {

// Each call becomes one line of text, such as "show search", in the order of the calls. Notes may
// come from other threads: they are added under the mutex, and each one wakes wait_for().
// Questions are answered at once, from agrees and chosen.
class TestDesktop : public Desktop {
 public:
  void send_text(std::string_view event, std::string payload) override {
    note("event " + std::string(event) + " " + payload);
  }
  void show_window(std::string_view window) override { note("show " + std::string(window)); }
  void hide_window(std::string_view window) override { note("hide " + std::string(window)); }
  // Leaves no note, so a test cannot see it.
  void drag_window(std::string_view) override {}
  void open_page(std::string_view window, std::string_view route) override {
    note("open " + std::string(window) + " " + std::string(route));
  }
  void ask_for_paths(DialogRequest request, std::function<void(std::vector<std::string>)> answer) override {
    note("ask \"" + request.title.text + "\" from \"" + request.start_folder + "\"");
    // Runs before this method returns, so a caller must not hold anything that its answer needs.
    answer(chosen);
  }
  void tell(Sentence text, std::function<void()> read) override {
    note("tell " + text.text);
    read();
  }
  void ask(Sentence text, Sentence offer, std::function<void(bool)> answer) override {
    note("ask " + text.text + "|" + offer.text);
    answer(agrees);
  }
  void show_notification(const Sentence& title, const Sentence& body) override {
    note("notify " + title.text + "|" + body.text);
  }
  void speak(std::string_view language) override { note("speak " + std::string(language)); }
  void set_up_tray() override { note("tray"); }
  void set_up_shortcut() override { note("shortcut"); }
  bool has_shortcut() const override { return false; }
  void set_up_links() override { note("links"); }
  void quit(int code) override { note("quit " + std::to_string(code)); }

  // Waits for a note that begins so. Empty when there is none within a minute.
  std::string wait_for(std::string_view beginning) {
    std::unique_lock lock(mutex_);
    std::string found;
    // Looks through the notes before it first waits, so one that came earlier counts too. Notes
    // are never removed, and of several that fit the last is returned.
    changed_.wait_for(lock, std::chrono::minutes(1), [&] {
      for (const std::string& note : notes_) {
        if (note.starts_with(beginning)) found = note;
      }
      return !found.empty();
    });
    return found;
  }

  // A copy, so a test can go through it while more notes are added.
  std::vector<std::string> notes() {
    std::lock_guard lock(mutex_);
    return notes_;
  }

  // To be set before the call that asks, as the mutex guards the notes only.
  bool agrees = false;              // To every offer.
  std::vector<std::string> chosen;  // What a dialog answers.

 private:
  void note(std::string text) {
    std::lock_guard lock(mutex_);
    notes_.push_back(std::move(text));
    changed_.notify_all();
  }

  std::mutex mutex_;
  std::condition_variable changed_;
  std::vector<std::string> notes_;
};

}  // namespace quorva
