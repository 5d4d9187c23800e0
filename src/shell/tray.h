// The program's icon in the desktop's tray. Where no tray is, it waits for one.
#pragma once

#include <libayatana-appindicator/app-indicator.h>

#include <filesystem>
#include <functional>

#include "app/desktop.h"

namespace quorva {

class Tray {
 public:
  // Looks for the desktop's tray. Must be done well before the drawing thread begins to take messages:
  // otherwise the answer can come too early for the library below, and the icon never appears.
  Tray();

  void show(const TrayTexts& texts, const std::filesystem::path& icon, std::function<void()> show,
            std::function<void()> quit);

 private:
  GDBusConnection* bus_;  // Kept open, so that the library finds it at once.
  AppIndicator* indicator_;
};

}  // namespace quorva
