// The program's log. It names areas, counts and hosts; never contents, keys, tokens or whole addresses.
//
//   log_warn("[search-index] health={} content_rows={}", health, rows);
#pragma once

#include <fmt/format.h>

#include <string_view>

namespace quorva {

enum class LogLevel { kDebug, kInfo, kWarn, kError };

void write_log(LogLevel level, std::string_view text);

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
