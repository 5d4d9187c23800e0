// Whether the program starts by itself when the person logs in (XDG autostart).
// Its window then stays hidden until it is called.
#pragma once

#include <filesystem>
#include <string>
#include <vector>

namespace quorva {

bool starts_at_login();
void set_start_at_login(bool enabled, const std::filesystem::path& program);  // Throws Error.
// For each start: the program may have moved since. Another one that is still there goes on starting.
void renew_start_at_login(const std::filesystem::path& program);  // Throws Error.

// The "Exec" line by which a desktop starts a program, with every word kept as it is.
std::string exec_line(const std::vector<std::string>& words);

// The program that a desktop entry starts; empty when there is no entry, or its program is gone.
std::filesystem::path program_of(const std::filesystem::path& entry);

}  // namespace quorva
