#include "shell/tray.h"

#include "shell/signal.h"

namespace quorva {
namespace {

void add_item(GtkWidget* menu, const std::string& text, std::function<void()> chosen) {
  GtkWidget* item = gtk_menu_item_new_with_label(text.c_str());
  connect_with(item, "activate", G_CALLBACK(+[](GtkWidget*, std::function<void()>* chosen) { (*chosen)(); }),
               std::move(chosen));
  gtk_widget_show(item);
  gtk_menu_shell_append(GTK_MENU_SHELL(menu), item);
}

}  // namespace

Tray::Tray()
    : bus_(g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, nullptr)),
      indicator_(app_indicator_new("quorva", "", APP_INDICATOR_CATEGORY_APPLICATION_STATUS)) {
  app_indicator_set_title(indicator_, "Quorva");
}

void Tray::show(const TrayTexts& texts, const std::filesystem::path& icon, std::function<void()> show,
                std::function<void()> quit) {
  GtkWidget* menu = gtk_menu_new();
  add_item(menu, texts.show, std::move(show));
  add_item(menu, texts.quit, std::move(quit));

  app_indicator_set_icon_full(indicator_, icon.c_str(), "Quorva");
  app_indicator_set_menu(indicator_, GTK_MENU(menu));
  app_indicator_set_status(indicator_, APP_INDICATOR_STATUS_ACTIVE);
}

}  // namespace quorva
