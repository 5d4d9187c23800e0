// Which computer this is: the text that keys bound to this computer are made of.
#pragma once

#include <filesystem>
#include <string>

namespace quorva {

std::string host_name();  // Empty when the computer has none.

// The same text at every start, never empty: the system's machine id, else the host name, else a constant.
std::string machine_identity();

// The same for a system that lies below another folder than "/".
std::string machine_identity(const std::filesystem::path& system_root, const std::string& host_name);

}  // namespace quorva
