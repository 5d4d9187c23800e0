#include "app/launch.h"

#include <algorithm>
#include <iterator>
#include <system_error>

namespace quorva {

Launch Launch::from(int argc, char** argv) {
  std::error_code gone;  // The folder may have been deleted.
  return {{argv + std::min(argc, 1), argv + argc}, std::filesystem::current_path(gone)};
}

bool Launch::at_login() const {
  return std::ranges::find(arguments, "--hidden") != arguments.end();
}

std::vector<std::string> Launch::links() const {
  std::vector<std::string> links;
  std::ranges::copy_if(arguments, std::back_inserter(links), [](const std::string& argument) {
    return argument.starts_with("com.quorva.quorva:");
  });
  return links;
}

}  // namespace quorva
