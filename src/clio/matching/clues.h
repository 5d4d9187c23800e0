// What is known about a file when its matter is sought: its name, its folders, its subject line, what it is
// about, and who is named in it.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "clio/index/matters.h"
#include "json/record.h"

namespace quorva::clio {

struct EntityRef {
  std::string kind;
  std::string value;
  static const json::Record record;
};

struct FileForMatching {
  std::string file_id;
  std::string name;
  std::string path;
  std::optional<std::string> doc_type = {};
  std::vector<EntityRef> entities = {};
  std::optional<std::string> subject = {};
  std::optional<std::string> root =
      {};  // The folder that the person picked. Only what lies below it is told.
  std::optional<std::string> summary = {};  // One sentence. Not from the page, see file_content.h.
  static const json::Record record;
};

// "Smith v. Jones" of a text with the line "RE: Smith v. Jones".
std::optional<std::string> subject_in(std::string_view excerpt);

// The three nearest folders that have a telling name, nearest first, and then the outermost one.
std::vector<std::string> folder_context_names(const FileForMatching& file);

// All clues in one text, the strongest first: the index is asked for its first words only.
std::string matter_search_text(const FileForMatching& file);

// Those who are named with the first letter of their first name only.
std::vector<ShortName> short_names(const FileForMatching& file);

}  // namespace quorva::clio
