// One of the program's windows.
#pragma once

#include <gtk/gtk.h>

#include <functional>

#include "shell/page_view.h"
#include "shell/window_plan.h"

namespace quorva {

class PageWindow {
 public:
  PageWindow(const WindowPlan& plan, WebKitWebContext* context, PageCall call);
  PageWindow(const PageWindow&) = delete;

  PageView& page() { return page_; }
  GtkWindow* window() const { return window_; }

  void show();  // Brings it to the front, with the focus. Waits until the first page is there.
  void take_activation(const std::string& token);  // The desktop's permission to come before others.
  void hide();
  void toggle();
  // Closing only hides it. `tell` is called when the person does so for the first time on this computer.
  void at_first_closing(std::function<void()> tell) { at_first_closing_ = std::move(tell); }
  void drag();  // Moves with the pointer while its button is held.

 private:
  void close();
  void take_last_size();
  void keep_size();  // For the next start.
  void page_loaded();
  void lose_focus();
  GdkRGBA background() const;

  const WindowPlan& plan_;
  GtkWindow* window_;
  PageView page_;
  std::function<void()> at_first_closing_;
  bool has_page_ = false;
  bool wanted_ = false;  // Shown, or to be shown as soon as the page is there.
  guint farewell_ = 0;   // The timer that hides it when the focus doesn't come back.
  guint resized_ = 0;    // The timer that keeps its new size.
};

}  // namespace quorva
