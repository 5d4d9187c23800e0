// The program's log. It names areas, counts and hosts; never contents, keys, tokens or whole addresses.
//
//   log_warn("[search-index] health={} content_rows={}", health, rows);
//
// Lines go to standard error, and to a file once there is one. Standard output belongs to the caller.
#pragma once

#include <fmt/format.h>

#include <string>
#include <string_view>

namespace quorva {

enum class LogLevel { kDebug, kInfo, kWarn, kError };

// Any thread may write. A line that cannot be written is lost; the caller never hears of it.
// Debug lines are dropped.
void write_log(LogLevel level, std::string_view text);

// From now on the log also goes to this file, which only the user can read. Above 5,000,000 bytes a new one
// is begun; three are kept in all. False when the file cannot be opened; the log then stays as it was.
bool start_log_file(const std::string& path);

template <class... Args>
void log_debug(fmt::format_string<Args...> form, Args&&... args) {
  write_log(LogLevel::kDebug, fmt::format(form, std::forward<Args>(args)...));
}
template <class... Args>
void log_info(fmt::format_string<Args...> form, Args&&... args) {
  write_log(LogLevel::kInfo, fmt::format(form, std::forward<Args>(args)...));
}
template <class... Args>
void log_warn(fmt::format_string<Args...> form, Args&&... args) {
  write_log(LogLevel::kWarn, fmt::format(form, std::forward<Args>(args)...));
}
template <class... Args>
void log_error(fmt::format_string<Args...> form, Args&&... args) {
  write_log(LogLevel::kError, fmt::format(form, std::forward<Args>(args)...));
}

}  // namespace quorva
