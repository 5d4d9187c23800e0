// The program's icon in the desktop's tray. Where no tray is, it waits for one.
#pragma once

#include <libayatana-appindicator/app-indicator.h>

#include <filesystem>
#include <functional>
#include <string>
#include <vector>

namespace quorva {

class Tray {
 public:
  // Looks for the desktop's tray. Must be done well before the drawing thread begins to take messages:
  // otherwise the answer can come too early for the library below, and the icon never appears.
  Tray();

  struct Item {
    std::string text;
    std::function<void()> chosen;
  };
  // The icon goes by its name: some bars take no path. They look for it below this folder of themes, too.
  void show(const char* icon, const std::filesystem::path& themes, std::vector<Item> menu);

 private:
  GDBusConnection* bus_;  // Kept open, so that the library finds it at once.
  AppIndicator* indicator_;
};

}  // namespace quorva
