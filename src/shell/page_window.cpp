#include "shell/page_window.h"

#include <gdk/gdkx.h>

namespace quorva {
namespace {

constexpr GdkRGBA kClear{0, 0, 0, 0};

// The newest moment that the screen knows. With an older one the window manager shows the window behind
// others.
guint32 now_on_screen(GtkWidget* window) {
  GdkWindow* drawn = gtk_widget_get_window(window);
  return GDK_IS_X11_WINDOW(drawn) ? gdk_x11_get_server_time(drawn) : GDK_CURRENT_TIME;
}

}  // namespace

PageWindow::PageWindow(const WindowPlan& plan, WebKitWebContext* context, PageCall call)
    : plan_(plan),
      window_(GTK_WINDOW(gtk_window_new(GTK_WINDOW_TOPLEVEL))),
      page_(context, std::move(call), [this] { page_loaded(); }) {
  GtkWidget* widget = GTK_WIDGET(window_);
  gtk_window_set_title(window_, plan.title);
  gtk_window_set_default_size(window_, plan.width, plan.height);
  gtk_widget_set_size_request(widget, plan.least_width, plan.least_height);
  g_signal_connect(window_, "delete-event",
                   G_CALLBACK(+[](GtkWidget*, GdkEvent*, PageWindow* self) -> gboolean {
                     self->hide();
                     return TRUE;
                   }),
                   this);

  if (plan.kind == WindowPlan::Kind::kPanel) {
    gtk_window_set_decorated(window_, FALSE);
    gtk_window_set_resizable(window_, FALSE);
    gtk_window_set_position(window_, GTK_WIN_POS_CENTER_ALWAYS);
    gtk_window_set_keep_above(window_, TRUE);
    gtk_window_set_skip_taskbar_hint(window_, TRUE);
    gtk_window_set_skip_pager_hint(window_, TRUE);
    gtk_widget_set_app_paintable(widget, TRUE);
    g_signal_connect(window_, "focus-out-event",
                     G_CALLBACK(+[](GtkWidget*, GdkEvent*, PageWindow* self) -> gboolean {
                       self->hide();
                       return FALSE;
                     }),
                     this);
    if (GdkVisual* see_through = gdk_screen_get_rgba_visual(gtk_widget_get_screen(widget)))
      gtk_widget_set_visual(widget, see_through);
  }

  gtk_container_add(GTK_CONTAINER(window_), page_.widget());
  gtk_widget_show(page_.widget());
  page_.open(plan.route);
}

void PageWindow::show() {
  wanted_ = true;
  if (!has_page_) return;
  GtkWidget* widget = GTK_WIDGET(window_);
  gtk_widget_realize(widget);
  gtk_window_present_with_time(window_, now_on_screen(widget));
}

void PageWindow::hide() {
  wanted_ = false;
  gtk_widget_hide(GTK_WIDGET(window_));
}

void PageWindow::toggle() {
  wanted_ ? hide() : show();
}

void PageWindow::drag() {
  GdkDevice* pointer =
      gdk_seat_get_pointer(gdk_display_get_default_seat(gtk_widget_get_display(GTK_WIDGET(window_))));
  int x = 0, y = 0;
  gdk_device_get_position(pointer, nullptr, &x, &y);
  gtk_window_begin_move_drag(window_, GDK_BUTTON_PRIMARY, x, y, GDK_CURRENT_TIME);
}

void PageWindow::page_loaded() {
  has_page_ = true;
  if (wanted_ && !gtk_widget_get_visible(GTK_WIDGET(window_))) show();
}

}  // namespace quorva
