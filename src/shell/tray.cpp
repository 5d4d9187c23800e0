#include "shell/tray.h"

#include <utility>

#include "shell/signal.h"

namespace quorva {
namespace {

GtkWidget* make_item(Tray::Item item) {
  GtkWidget* widget = gtk_menu_item_new_with_label(item.text.c_str());
  connect_with(widget, "activate",
               G_CALLBACK(+[](GtkWidget*, std::function<void()>* chosen) { (*chosen)(); }),
               std::move(item.chosen));
  gtk_widget_show(widget);
  return widget;
}

}  // namespace

Tray::Tray()
    : bus_(g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, nullptr)),
      indicator_(app_indicator_new("quorva", "", APP_INDICATOR_CATEGORY_APPLICATION_STATUS)) {
  app_indicator_set_title(indicator_, "Quorva");
}

void Tray::show(const char* icon, const std::filesystem::path& themes, std::vector<Item> menu) {
  GtkWidget* items = gtk_menu_new();
  for (Item& item : menu) gtk_menu_shell_append(GTK_MENU_SHELL(items), make_item(std::move(item)));

  app_indicator_set_icon_theme_path(indicator_, themes.c_str());
  app_indicator_set_icon_full(indicator_, icon, "Quorva");
  app_indicator_set_menu(indicator_, GTK_MENU(items));
  app_indicator_set_status(indicator_, APP_INDICATOR_STATUS_ACTIVE);
}

}  // namespace quorva
