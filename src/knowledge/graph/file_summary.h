// What the index knows of a file's content: whom and what it mentions, and its first words. None of these
// fails: what can't be asked isn't known.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "db/engine/database.h"

namespace quorva {

struct PromptEntityRef {
  std::string name;
  std::string kind;  // "person", "organization"...
};
// The surest first, at most 20.
std::vector<PromptEntityRef> file_entity_names(const Connection& db, std::string_view path);

std::optional<std::string> read_file_summary(const Connection& db, std::string_view path);

// The same, shorter. Of a plain text that the index doesn't know the file itself is asked.
struct FileSummaryRead {
  std::optional<std::string> summary;
  bool cloud_only = false;  // It would have to be fetched first.
};
FileSummaryRead read_file_summary_raw(Database& database, std::string_view path);

}  // namespace quorva
