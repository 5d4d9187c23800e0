/*
 * Takes single values out of a parsed manifest, answering with nothing or an empty list where one
 * is missing or of another type, and reduces the paths it names to ones that stay below a folder.
 */
#include "files/backup/backup_manifest.h"

namespace quorva {
namespace fs = std::filesystem;

std::optional<std::string> text_member(const json::Value& object, std::string_view key) {
  const json::Value* const member = object.find(key);
  const std::string* const text = member ? member->get<std::string>() : nullptr;
  return text ? std::optional(*text) : std::nullopt;
}

std::optional<uint64_t> count_member(const json::Value& object, std::string_view key) {
  const json::Value* const member = object.find(key);
  if (!member) return std::nullopt;
  // The parser may hold a number in either type, so both are tried; a negative one counts as
  // missing.
  if (const auto* const large = member->get<uint64_t>()) return *large;
  const auto* const count = member->get<int64_t>();
  return count && *count >= 0 ? std::optional(static_cast<uint64_t>(*count)) : std::nullopt;
}

const json::Value::Array& manifest_files(const json::Value& manifest) {
  // Static, because the caller gets a reference that must outlive this call.
  static const json::Value::Array kNone;
  const json::Value* const files = manifest.find("files");
  const auto* const array = files ? files->get<json::Value::Array>() : nullptr;
  return array ? *array : kNone;
}

fs::path plain_relative_path(const fs::path& path) {
  fs::path plain;
  for (const fs::path& part : path.relative_path()) {
    // Dropped, not resolved: "/a/../b" becomes "a/b".
    if (!part.empty() && part != "." && part != "..") plain /= part;
  }
  return plain;
}

fs::path place_in_backup(const json::Value& file) {
  const fs::path stored = plain_relative_path(text_member(file, "stored").value_or(""));
  return stored.empty() ? plain_relative_path(text_member(file, "path").value_or("")) : stored;
}

}  // namespace quorva
