// How the program was started.
#pragma once

#include <filesystem>
#include <string>
#include <vector>

namespace quorva {

struct Launch {
  std::vector<std::string> arguments;  // Without the program's own name.
  std::filesystem::path folder;        // Its working folder.
  std::string x_display = {};          // The screen that it was started on: DISPLAY and WAYLAND_DISPLAY.
  std::string wayland_display = {};
  // The desktop's permission to come before other windows: XDG_ACTIVATION_TOKEN, or the startup id.
  std::string activation = {};

  static Launch from(int argc,
                     char** argv);  // Called before GTK takes the startup id out of the environment.
  bool is_on_screen_of(const Launch& other) const;  // Also when one of them knows of none.
  bool at_login() const;                            // The main window then stays hidden.
  std::vector<std::string> links() const;  // Those of the program's own kind that it was started with.
};

}  // namespace quorva
