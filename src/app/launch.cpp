/*
 * Notes how the program was started, from its arguments, working folder and environment, and
 * answers questions about it. from() fills the struct; the other methods work on its fields alone,
 * so they serve just as well for a launch that another process has handed over.
 */
#include "app/launch.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <string_view>
#include <system_error>

namespace quorva {
namespace {

std::string environment(const char* name) {
  const char* const value = std::getenv(name);
  return value ? value : "";
}

// ":0.1" is the second monitor of ":0".
std::string_view without_monitor(std::string_view x_display) {
  // The point is looked for behind the last colon, so one in a host's name does no harm: "a.b:0.1"
  // gives "a.b:0".
  const size_t number = x_display.rfind(':');
  return number == x_display.npos ? x_display : x_display.substr(0, x_display.find('.', number));
}

}  // namespace

Launch Launch::from(int argc, char** argv) {
  std::error_code gone;  // The folder may have been deleted.
  const std::string token = environment("XDG_ACTIVATION_TOKEN");
  // argc may be 0; min() then keeps the range empty instead of beginning past its end.
  return {.arguments = {argv + std::min(argc, 1), argv + argc},
          .folder = std::filesystem::current_path(gone),
          .x_display = environment("DISPLAY"),
          .wayland_display = environment("WAYLAND_DISPLAY"),
          .activation = token.empty() ? environment("DESKTOP_STARTUP_ID") : token};
}

bool Launch::is_on_screen_of(const Launch& other) const {
  const bool both_know_x = !x_display.empty() && !other.x_display.empty();
  const bool both_know_wayland = !wayland_display.empty() && !other.wayland_display.empty();
  // With nothing to compare, both count as being on one screen. Otherwise one match is enough.
  if (!both_know_x && !both_know_wayland) return true;
  return (both_know_x && without_monitor(x_display) == without_monitor(other.x_display)) ||
         (both_know_wayland && wayland_display == other.wayland_display);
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
