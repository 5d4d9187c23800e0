// A file of a sort, as far as its place can be told without a language model.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "json/value.h"
#include "service/built_in/file_kinds.h"

namespace quorva::service {

struct FileToPlace {
  explicit FileToPlace(const json::Value& entry);  // Keeps views into it.

  std::string_view id;  // As a reply has to call it.
  std::string_view path;
  std::string_view name;
  std::string_view dir;            // Below the sorted folder; empty for a file that lies loose in it.
  std::string_view sorted_folder;  // That folder's name.
  FileKind kind;
  std::string_view taken;  // "2019-06-21" for a photo that knows it.
  // The day that it was taken or else made; empty when nobody knows. A copied file was "created" on the day
  // of the copy, so the earlier of its two times counts.
  std::string_view date;

  std::string_view year() const { return date.substr(0, 4); }
  std::string_view month() const { return date.substr(0, 7); }  // "2019-06"
  bool fits(std::optional<FileKind> folder) const { return folder == kind || folder == broader_kind(kind); }
};

// Where such a file goes, and why.
struct Place {
  std::string folder;  // Empty when the file stays where it is.
  std::string reason;
};
inline constexpr const char* kAlreadyFiled = "already filed";

}  // namespace quorva::service
