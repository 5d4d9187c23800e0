#include "documents/ocr/failure_codes.h"

#include <fmt/format.h>

#include <algorithm>
#include <optional>
#include <system_error>
#include <vector>

#include "base/number_text.h"
#include "base/text.h"
#include "files/paths/file_names.h"

namespace quorva {
namespace {

constexpr std::string_view kPermanentCodes[] = {
    "not_local",           "file_missing",        "path_not_utf8",         "pdf_unreadable_io",
    "image_unreadable_io", "tesseract_too_large", "tesseract_unsupported",
};

std::string_view leading_code(std::string_view error) {
  return trim(error.substr(0, error.find(':')));
}

std::optional<std::string_view> number_after_marker(std::string_view text, std::string_view marker) {
  const size_t place = text.find(marker);
  if (place == std::string_view::npos) return std::nullopt;
  std::string_view token = text.substr(place + marker.size(), 12);
  token = token.substr(0, token.find_first_not_of("0123456789abcdefx-"));
  const bool is_number =
      std::ranges::any_of(token, is_ascii_digit) && (is_ascii_digit(token[0]) || token[0] == '-');
  return is_number ? std::optional(token) : std::nullopt;
}

// The number behind `marker` is added to a code under `name`.
struct Detail {
  std::string_view marker;
  std::string_view name;
};
using Details = std::vector<Detail>;  // The first that is there counts.
const Details kOsError{{"(os error ", ".os"}};
const Details kProcessExit{{"exit code: ", ".exit"}, {"exit status: ", ".exit"}, {"signal: ", ".sig"}};
const Details kTesseractExit{{"tesseract exited some(", ".exit"}};

std::string format_failure_detail(std::string_view code, const Details& details, std::string_view text) {
  for (const auto& [marker, name] : details) {
    if (const auto number = number_after_marker(text, marker))
      return fmt::format("{}{}{}", code, name, *number);
  }
  return std::string(code);
}

struct Rule {
  std::string_view code;
  std::vector<std::string_view> phrases;  // The text holds one of them.
  Details details = {};
};
using Rules = std::vector<Rule>;  // The first that matches counts.

const Rules kProcessRules{
    {"hard_budget", {"hard budget"}},
    {"task_panic", {"join error"}},
    {"raster_handshake_timeout", {"raster_handshake_timeout", "no handshake within"}},
    {"raster_protocol", {"unexpected handshake", "protocol desync"}},
    {"raster_crash_open", {"raster helper crashed at open"}, kProcessExit},
    {"raster_crash_page", {"raster helper crashed"}, kProcessExit},
    {"raster_page_timeout", {"pdf render deadline"}},
    {"pdfium_missing", {"pdfium library not available"}},
    {"raster_spawn_failed",
     {"raster helper spawn failed", "current_exe failed", "raster scratch dir failed"},
     kOsError},
    {"tesseract_unavailable", {"tesseract not available"}, kOsError},
    {"tesseract_timeout", {"tesseract page deadline"}},
    {"tesseract_wait_failed", {"tesseract wait failed"}, kOsError},
};

const Rules kTesseractExitRules{
    {"tesseract_lang_missing", {"failed loading language", "opening data file"}},
    {"tesseract_too_large", {"image too large", "too big"}},
    {"tesseract_input_unreadable", {"cannot read input file"}},
    {"tesseract_unsupported",
     {"unknown format", "unsupported", "not supported", "file not found", "cannot be read"}},
    {"tesseract_bad_image", {"truncated", "premature end", "first 12 bytes", "jpeg", "pixread"}},
};

const Rules kOtherEngineRules{
    {"vision_zero_dim", {"zero-dimensioned", "zero dimensioned", "0 x 0"}},
    {"vision_too_small", {"too small"}},
    {"vision_all_pages_failed", {"vision failed on all"}},
    {"pdf_open_rejected", {"could not open pdf"}},
    {"file_missing", {"file does not exist"}},
    {"pdf_page_render", {"pdf page", "bitmap context"}},
    {"vision_other", {"vision"}, {{"code: ", ".code"}}},
};

std::optional<std::string> key_by(const Rules& rules, std::string_view text) {
  const auto is_there = [&](std::string_view phrase) { return text.find(phrase) != std::string_view::npos; };
  for (const Rule& rule : rules) {
    if (std::ranges::any_of(rule.phrases, is_there))
      return format_failure_detail(rule.code, rule.details, text);
  }
  return std::nullopt;
}

}  // namespace

bool is_permanent_read_failure(std::string_view error) {
  return std::ranges::count(kPermanentCodes, leading_code(error)) > 0;
}

std::string failure_key(std::string_view error) {
  const std::string text = to_lower(error);
  if (is_permanent_read_failure(text)) return format_failure_detail(leading_code(text), kOsError, text);
  if (const auto key = key_by(kProcessRules, text)) return *key;
  if (text.find("tesseract exited") != std::string::npos) {
    const std::string code = key_by(kTesseractExitRules, text).value_or("tesseract_exit");
    return format_failure_detail(code, kTesseractExit, text);
  }
  if (text.starts_with("read ")) return format_failure_detail("tesseract_read_io", kOsError, text);
  return key_by(kOtherEngineRules, text).value_or("other");
}

std::string os_error_text(int code) {
  return fmt::format("{} (os error {})", std::generic_category().message(code), code);
}

std::string extension_key(const std::filesystem::path& file) {
  const std::string extension(name_extension(file.filename().native()));
  return normalize_extension_key(to_valid_utf8(extension) == extension ? extension : "");
}

std::string normalize_extension_key(std::string_view extension) {
  if (extension.empty()) return "(none)";
  if (extension == "(none)" || extension == "(unknown)") return std::string(extension);
  const auto is_plain = [](char c) { return is_ascii_letter(c) || is_ascii_digit(c); };
  return extension.size() <= 10 && std::ranges::all_of(extension, is_plain) ? to_lower(extension) : "(other)";
}

}  // namespace quorva
