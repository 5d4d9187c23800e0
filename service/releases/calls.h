// The releases of the program, which lie in releases/ of the service's folder as script/release makes them.
// Anybody may have them. The service checks no signature: the program that asks does.
#pragma once

#include <filesystem>
#include <optional>
#include <string>

#include "service/http/server.h"

namespace quorva::service {

void add_release_calls(Server& server, const std::filesystem::path& service_folder);

// The line for a terminal that installs what the newest release needs from Debian. Nothing without a release;
// empty when it names nothing.
std::optional<std::string> install_command(const std::filesystem::path& service_folder);

}  // namespace quorva::service
