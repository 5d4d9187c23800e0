// The program's icon in the desktop's tray. Where no tray is, it waits for one.
#pragma once

#include <filesystem>
#include <functional>

#include "app/desktop.h"

namespace quorva {

void show_in_tray(const TrayTexts& texts, const std::filesystem::path& icon, std::function<void()> show,
                  std::function<void()> quit);

}  // namespace quorva
