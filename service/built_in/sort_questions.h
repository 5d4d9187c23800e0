// What Quorva asks a language model when it plans a sort, read back from the text that a model gets. The
// service has only that text when it must answer by itself.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "json/value.h"
#include "llm/protocol/request.h"

namespace quorva::service {

// The two prompts that are understood without a model. The sort page offers them in these very words.
enum class Preset { kNone, kByType, kByDate };

// Which file goes where.
struct PlaceQuestion {
  std::vector<json::Value> files;             // As sort/planners/prompt_entries.h writes them.
  uint64_t all_files = 0;                     // Of the whole sort: this may be a part of it.
  std::string language;                       // Of new folders.
  bool wants_names = false;                   // Also better names for the files.
  std::vector<std::string> existing_folders;  // That the sort has used already.
  // The only folders that may be used; none when any may. The fallback is for files that fit no other.
  std::vector<std::string> given_folders;
  std::optional<std::string> fallback;
  Preset preset = Preset::kNone;
};
PlaceQuestion read_place_question(const LLMRequest& request);

// Which folders there could be.
struct TreeQuestion {
  std::vector<json::Value> files;  // In the same form, with less in them.
  std::vector<std::string> existing_folders;
  std::string language;
  uint32_t trees = 1;
  Preset preset = Preset::kNone;
};
TreeQuestion read_tree_question(const LLMRequest& request);

// "1709251200" for "2024-03-01": questions show dates where the files of a sort have such texts. Empty for
// what is no date.
std::string seconds_of_date(std::string_view date);

}  // namespace quorva::service
