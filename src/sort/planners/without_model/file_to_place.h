// A file of a sort, as far as its place can be told without a language model.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/phrase.h"
#include "sort/plan/input_file.h"
#include "sort/prepare/file_kinds.h"

namespace quorva::without_model {

struct FileToPlace {
  explicit FileToPlace(const InputFile& file);  // Keeps views into it.

  std::string_view path;
  std::string_view name;
  std::string_view dir;  // Below the sorted folder; empty for a file that lies loose in it.
  FileKind kind;
  std::string taken;  // "2019-06-21" for a photo that knows it.
  // The day that it was taken or else made; empty when nobody knows. A copied file was "created" on the day
  // of the copy, so the earlier of its two times counts.
  std::string date;

  std::string year() const { return date.substr(0, 4); }
  std::string month() const { return date.substr(0, 7); }  // "2019-06"
  bool fits(std::optional<FileKind> folder) const { return folder == kind || folder == broader_kind(kind); }
};

// Where such a file goes, and why.
struct Place {
  std::string folder;  // Empty when the file stays where it is.
  Sentence reason;
};

Sentence why_by_type(std::string_view file_name, std::string_view year = "");  // "PDF file from 2019"

}  // namespace quorva::without_model
