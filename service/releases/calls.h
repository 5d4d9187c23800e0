// The releases of the program, which lie in releases/ of the service's folder as script/release makes them.
// Anybody may have them. The service checks no signature: the program that asks does.
#pragma once

#include <filesystem>

#include "service/http/server.h"

namespace quorva::service {

void add_release_calls(Server& server, const std::filesystem::path& service_folder);

}  // namespace quorva::service
