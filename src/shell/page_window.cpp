/*
 * Puts a page view into a top-level window and decides when that window is seen. `wanted_` holds
 * what was asked for last: show() before the page has come only sets it, and page_loaded() then
 * does the rest. A panel hides itself once the focus has really gone, while a frame keeps its size
 * in a file from one start to the next. The signals and timers hold a bare pointer to the
 * PageWindow, so it has to outlive them.
 */
#include "shell/page_window.h"

#include <gdk/gdkwayland.h>
#include <gdk/gdkx.h>

#include <algorithm>
#include <utility>

#include "base/log.h"
#include "os/folders.h"

namespace quorva {
namespace {

constexpr unsigned kFocusPause = 50;  // ms
constexpr unsigned kSizePause = 500;

// Each window has a group of its own, named after its plan. Whoever writes loads the file first,
// or the other groups and keys would be lost.
std::string size_file() {
  return data_folder() / "window.ini";
}

// The newest moment that the screen knows. With an older one the window manager shows the window behind
// others.
guint32 now_on_screen(GtkWidget* window) {
  // Null until the window is realized; then the moment would be GDK_CURRENT_TIME on X11, too. So
  // show() asks only after gtk_widget_show().
  GdkWindow* drawn = gtk_widget_get_window(window);
  return GDK_IS_X11_WINDOW(drawn) ? gdk_x11_get_server_time(drawn) : GDK_CURRENT_TIME;
}

// While somebody holds a shortcut's keys, the window with the focus is told that it has lost it, although the
// keyboard comes back to it afterwards.
bool gets_keyboard_back(GtkWindow* window) {
  GdkWindow* drawn = gtk_widget_get_window(GTK_WIDGET(window));
  // Elsewhere nobody can be asked, so lose_focus() hides the panel at its first look.
  if (!GDK_IS_X11_WINDOW(drawn)) return false;
  GdkDisplay* display = gdk_window_get_display(drawn);
  Window focused;
  int then;
  XGetInputFocus(GDK_DISPLAY_XDISPLAY(display), &focused, &then);
  // For a window of another program the lookup gives null, which is never `drawn` here.
  return gdk_x11_window_lookup_for_display(display, focused) == drawn;
}

// A window manager may forget, while a window is hidden, which dialogs belong in front of it. Behind it
// nobody finds them, and the page waits for their answer.
void bring_dialogs_forward(GtkWindow* window) {
  GList* all = gtk_window_list_toplevels();
  for (GList* each = all; each; each = each->next) {
    if (!GTK_IS_DIALOG(each->data) || !gtk_widget_get_visible(GTK_WIDGET(each->data))) continue;
    auto* dialog = GTK_WINDOW(each->data);
    if (gtk_window_get_transient_for(dialog) != window) continue;
    gtk_window_set_transient_for(dialog, nullptr);  // Or GTK would not tell the window manager again.
    gtk_window_set_transient_for(dialog, window);
    gtk_window_present_with_time(dialog, now_on_screen(GTK_WIDGET(dialog)));
  }
  g_list_free(all);
}

// On a screen of 800 × 600, a window as large as that would hang out at the bottom by the height of its title
// bar.
WindowPlan::Size smallest_on_screen(const WindowPlan& plan) {
  // Room for the borders and the title bar. Where 800 × 600 are free and the plan's smallest size
  // is 800 × 600, too, the limit becomes 796 × 560. A panel has no frame and keeps its plan.
  constexpr WindowPlan::Size kFrame{4, 40};
  GdkDisplay* display = gdk_display_get_default();
  GdkMonitor* monitor = gdk_display_get_primary_monitor(display);
  // Not every desktop names a primary monitor, Wayland for one.
  if (!monitor) monitor = gdk_display_get_monitor(display, 0);
  if (!monitor || plan.kind == WindowPlan::Kind::kPanel) return plan.smallest;
  GdkRectangle free{};
  gdk_monitor_get_workarea(monitor, &free);
  return {std::min(plan.smallest.width, free.width - kFrame.width),
          std::min(plan.smallest.height, free.height - kFrame.height)};
}

}  // namespace

// The window stays hidden here while its page already loads; show() makes it seen.
PageWindow::PageWindow(const WindowPlan& plan, WebKitWebContext* context, PageCall call)
    : plan_(plan),
      window_(GTK_WINDOW(gtk_window_new(GTK_WINDOW_TOPLEVEL))),
      page_(context, std::move(call), [this] { page_loaded(); }) {
  GtkWidget* widget = GTK_WIDGET(window_);
  gtk_window_set_title(window_, std::string(plan.title.for_people.text()).c_str());
  gtk_window_set_default_size(window_, plan.size.width, plan.size.height);
  bool is_panel = plan.kind == WindowPlan::Kind::kPanel;
  GdkGeometry limits{};
  const WindowPlan::Size smallest = smallest_on_screen(plan);
  limits.min_width = smallest.width;
  limits.min_height = smallest.height;
  // The largest size counts only with GDK_HINT_MAX_SIZE, which a panel alone gets. A frame may
  // grow past its plan.
  limits.max_width = plan.size.width;
  limits.max_height = plan.size.height;
  gtk_window_set_geometry_hints(window_, nullptr, &limits,
                                GdkWindowHints(GDK_HINT_MIN_SIZE | (is_panel ? GDK_HINT_MAX_SIZE : 0)));
  g_signal_connect(window_, "delete-event",
                   G_CALLBACK(+[](GtkWidget*, GdkEvent*, PageWindow* self) -> gboolean {
                     self->close();
                     // Otherwise GTK would destroy the window, and show() could not bring it back.
                     return TRUE;
                   }),
                   this);

  if (is_panel) {
    gtk_window_set_decorated(window_, FALSE);
    gtk_window_set_position(window_, GTK_WIN_POS_CENTER_ALWAYS);
    gtk_window_set_keep_above(window_, TRUE);
    gtk_window_set_skip_taskbar_hint(window_, TRUE);
    gtk_window_set_skip_pager_hint(window_, TRUE);
    // GTK then leaves out the theme's own background, which would fill the round corners. The
    // visual with transparency has to be set before the window is realized.
    gtk_widget_set_app_paintable(widget, TRUE);
    g_signal_connect(window_, "focus-out-event",
                     G_CALLBACK(+[](GtkWidget*, GdkEvent*, PageWindow* self) -> gboolean {
                       self->lose_focus();
                       return FALSE;
                     }),
                     this);
    if (GdkVisual* see_through = gdk_screen_get_rgba_visual(gtk_widget_get_screen(widget)))
      gtk_widget_set_visual(widget, see_through);
  }

  // Comes after the plan's size, which a kept one replaces.
  if (plan.kind == WindowPlan::Kind::kFrame) take_last_size();

  g_signal_connect(page_.widget(), "draw",
                   G_CALLBACK(+[](GtkWidget*, cairo_t* canvas, PageWindow* self) -> gboolean {
                     const GdkRGBA color = self->background();
                     gdk_cairo_set_source_rgba(canvas, &color);
                     // Replaces what is there, transparency included. Painted over it in the usual
                     // way, a see-through color would change nothing. The handler runs before the
                     // web view's own drawing, which FALSE lets go on.
                     cairo_set_operator(canvas, CAIRO_OPERATOR_SOURCE);
                     cairo_paint(canvas);
                     return FALSE;
                   }),
                   this);
  gtk_container_add(GTK_CONTAINER(window_), page_.widget());
  gtk_widget_show(page_.widget());
  page_.open(plan.route);
}

void PageWindow::show() {
  wanted_ = true;
  if (farewell_) g_source_remove(std::exchange(farewell_, 0));  // The focus may need longer to come.
  if (!has_page_) return;
  GtkWidget* widget = GTK_WIDGET(window_);
  // Set before the window appears, so that its first picture already has the right color.
  page_.set_canvas(background());
  gtk_widget_show(widget);
  gtk_window_present_with_time(window_, now_on_screen(widget));
  bring_dialogs_forward(window_);
  // This ends in page_loaded(), which finds the window visible or no longer wanted, and so doesn't
  // come back here.
  page_.look_at_theme();  // For the next time.
}

void PageWindow::take_activation(const std::string& token) {
  GdkDisplay* display = gtk_widget_get_display(GTK_WIDGET(window_));
  if (GDK_IS_WAYLAND_DISPLAY(display)) {
    gdk_wayland_display_set_startup_notification_id(display, token.c_str());
  } else {
    gtk_window_set_startup_id(window_, token.c_str());
  }
}

void PageWindow::hide() {
  // Set even if the window isn't visible: it calls off a show() that still waits for the page.
  wanted_ = false;
  if (!gtk_widget_get_visible(GTK_WIDGET(window_))) return;
  int x = 0, y = 0;
  // Asked before hiding, as a hidden window has no reliable place.
  gtk_window_get_position(window_, &x, &y);
  gtk_widget_hide(GTK_WIDGET(window_));
  // It comes back where it was, not where the window manager likes it.
  if (plan_.kind == WindowPlan::Kind::kFrame) gtk_window_move(window_, x, y);
}

void PageWindow::close() {
  hide();
  if (!at_first_closing_) return;
  // Taken out before the file is looked at, so later closings in this run end at the check above.
  // The "closed" key does the same for later starts; if it can't be saved, the person is still
  // told now.
  const auto tell = std::exchange(at_first_closing_, nullptr);
  g_autoptr(GKeyFile) file = g_key_file_new();
  g_key_file_load_from_file(file, size_file().c_str(), G_KEY_FILE_NONE, nullptr);
  if (g_key_file_get_boolean(file, plan_.name, "closed", nullptr)) return;
  g_key_file_set_boolean(file, plan_.name, "closed", true);
  g_autoptr(GError) error = nullptr;
  if (!g_key_file_save_to_file(file, size_file().c_str(), &error))
    log_warn("The next start tells again that Quorva goes on: {}", error->message);
  tell();
}

void PageWindow::toggle() {
  // Goes by the wish, not by what is seen: a second press while the page still loads takes back
  // the first.
  wanted_ ? hide() : show();
}

// Looks again every kFocusPause instead of hiding at once. If the window is active again, it
// stays; if only a shortcut's keys hold the keyboard, the timer goes on; else the window hides.
// With keys held for 120 ms, the looks at 50 and 100 ms wait and the one at 150 ms decides.
void PageWindow::lose_focus() {
  auto settle = [](gpointer data) -> gboolean {
    auto* self = static_cast<PageWindow*>(data);
    const bool leaves = self->wanted_ && !gtk_window_is_active(self->window_);
    if (leaves && gets_keyboard_back(self->window_)) return G_SOURCE_CONTINUE;
    // The timer ends with this call. With its old number kept, show() would remove a source that
    // is gone, and no later loss of focus would start a new one.
    self->farewell_ = 0;
    if (leaves) self->hide();
    return G_SOURCE_REMOVE;
  };
  if (!farewell_) farewell_ = g_timeout_add(kFocusPause, settle, this);
}

void PageWindow::drag() {
  GdkDevice* pointer =
      gdk_seat_get_pointer(gdk_display_get_default_seat(gtk_widget_get_display(GTK_WIDGET(window_))));
  GdkModifierType held{};
  gdk_window_get_device_position(gtk_widget_get_window(GTK_WIDGET(window_)), pointer, nullptr, nullptr,
                                 &held);
  if (!(held & GDK_BUTTON1_MASK)) return;  // Let go by now: the window would stick to the pointer.
  int x = 0, y = 0;
  // The move starts from a place on the screen, not in the window.
  gdk_device_get_position(pointer, nullptr, &x, &y);
  gtk_window_begin_move_drag(window_, GDK_BUTTON_PRIMARY, x, y, GDK_CURRENT_TIME);
}

void PageWindow::take_last_size() {
  g_autoptr(GKeyFile) file = g_key_file_new();
  if (g_key_file_load_from_file(file, size_file().c_str(), G_KEY_FILE_NONE, nullptr)) {
    const int width = g_key_file_get_integer(file, plan_.name, "width", nullptr);
    const int height = g_key_file_get_integer(file, plan_.name, "height", nullptr);
    // A missing key reads as 0, so a file without both numbers leaves the plan's size.
    if (width > 0 && height > 0) gtk_window_set_default_size(window_, width, height);
    if (g_key_file_get_boolean(file, plan_.name, "maximized", nullptr)) gtk_window_maximize(window_);
  }
  // Dragging a border sends many events. The first starts the timer, and those that follow until
  // it fires add nothing, as keep_size() reads the size only then. Events at 0, 100 and 400 ms
  // make one write at 500 ms; one at 600 ms makes the next at 1100 ms.
  const auto note_change = +[](GtkWidget*, GdkEvent*, PageWindow* self) -> gboolean {
    const auto keep = [](gpointer data) -> gboolean {
      auto* self = static_cast<PageWindow*>(data);
      self->resized_ = 0;
      self->keep_size();
      return G_SOURCE_REMOVE;
    };
    if (!self->resized_) self->resized_ = g_timeout_add(kSizePause, keep, self);
    return FALSE;
  };
  g_signal_connect(window_, "configure-event", G_CALLBACK(note_change), this);
  g_signal_connect(window_, "window-state-event", G_CALLBACK(note_change), this);
}

void PageWindow::keep_size() {
  if (!gtk_widget_get_mapped(GTK_WIDGET(window_))) return;  // Hidden ones seem to have another one.
  g_autoptr(GKeyFile) file = g_key_file_new();
  g_key_file_load_from_file(file, size_file().c_str(), G_KEY_FILE_NONE, nullptr);
  const bool is_maximized = gtk_window_is_maximized(window_);
  g_key_file_set_boolean(file, plan_.name, "maximized", is_maximized);
  // A maximized window leaves the former numbers in the file, so that it has a size to return to
  // at the next start, too.
  if (!is_maximized) {
    int width = 0, height = 0;
    gtk_window_get_size(window_, &width, &height);
    g_key_file_set_integer(file, plan_.name, "width", width);
    g_key_file_set_integer(file, plan_.name, "height", height);
  }
  g_autoptr(GError) error = nullptr;
  if (!g_key_file_save_to_file(file, size_file().c_str(), &error))
    log_warn("The window will have its former size at the next start: {}", error->message);
}

// Also called after a look at the theme and when the page's process has died, so it must do no
// harm when repeated: a visible window is left alone, and a hidden one appears only if it is
// wanted.
void PageWindow::page_loaded() {
  has_page_ = true;
  if (wanted_ && !gtk_widget_get_visible(GTK_WIDGET(window_))) show();
}

// What is seen until the page is drawn. A panel shows it at its round corners, too, so it is see-through
// where the desktop can do that.
GdkRGBA PageWindow::background() const {
  bool see_through = plan_.kind == WindowPlan::Kind::kPanel &&
                     gdk_screen_is_composited(gtk_widget_get_screen(GTK_WIDGET(window_)));
  return see_through ? GdkRGBA{0, 0, 0, 0} : page_.background();
}

}  // namespace quorva
