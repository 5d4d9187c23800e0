// How the program was started.
#pragma once

#include <filesystem>
#include <string>
#include <vector>

namespace quorva {

struct Launch {
  std::vector<std::string> arguments;  // Without the program's own name.
  std::filesystem::path folder;        // Its working folder.

  static Launch from(int argc, char** argv);
  bool at_login() const;                   // The main window then stays hidden.
  std::vector<std::string> links() const;  // Those of the program's own kind that it was started with.
};

}  // namespace quorva
