// One web view with the program's own pages in it, and nothing else: no other address is ever loaded, so only
// our pages reach the core.
#pragma once

#include <webkit2/webkit2.h>

#include <deque>
#include <functional>
#include <string>
#include <string_view>

#include "bridge/command_table.h"
#include "shell/gtk_desktop.h"

namespace quorva {

using PageCall = std::function<void(std::string command, std::string arguments, CommandTable::Reply)>;

// What all web views share: where the pages come from and where their local storage lies.
WebKitWebContext* make_page_context(const std::filesystem::path& storage, GtkDesktop::FindFile find_file);

class PageView {
 public:
  // `loaded` is called whenever a page is there, or its process has died.
  PageView(WebKitWebContext* context, PageCall call, std::function<void()> loaded);
  PageView(const PageView&) = delete;

  GtkWidget* widget() const { return GTK_WIDGET(view_); }
  void open(std::string_view route);
  void send(std::string message);                            // JSON. The page gets messages in this order.
  const GdkRGBA& background() const { return background_; }  // As the theme had it at the last look.
  void look_at_theme();                                      // Ends with `loaded`.
  void leave(std::function<void()> left);  // The page first stores what it has yet to store.
  void set_canvas(const GdkRGBA& color) { webkit_web_view_set_background_color(view_, &color); }

 private:
  void take_call(JSCValue* call);
  void send_batch();
  void open_outside(const char* address);
  void load_again();
  void load_opened(unsigned patience);

  WebKitWebView* view_;
  PageCall call_;
  std::function<void()> loaded_;
  std::function<void()> left_;
  std::string coming_;     // The address that was opened last, until its page calls the core.
  unsigned patience_ = 0;  // ms
  unsigned patience_timer_ = 0;
  std::deque<std::string> waiting_;  // Messages that the page has not been sent yet.
  bool is_sending_ = false;
  GdkRGBA background_{0, 0, 0, 1};
};

}  // namespace quorva
