// What a model says about the wish for a sort before the sort begins.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "json/record.h"

namespace quorva {

// Whether the program can do at all what is wished.
struct PromptValidation {
  bool valid = true;
  std::optional<std::string> reason;
  std::optional<std::string> suggested_prompt;
  std::optional<std::string> category;  // Why it was refused: "destructive", "network", "complex"...
  static const json::Record record;
};

// Whether other words would make more of what is known about the files.
struct PromptRecommendation {
  bool should_suggest = false;
  std::string original_prompt;
  std::optional<std::string> suggested_prompt;
  std::optional<std::string> reason;
  std::vector<std::string> capabilities;
  static const json::Record record;
};

}  // namespace quorva
