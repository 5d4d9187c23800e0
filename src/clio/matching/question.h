// One question to the model: a few files, and the matters and categories that it may choose from. Neither a
// file's path nor the picked folder is in it.
#pragma once

#include <string>
#include <vector>

#include "clio/index/categories.h"
#include "clio/index/matters.h"
#include "clio/matching/clues.h"
#include "llm/protocol/request.h"

namespace quorva::clio {

// They found no place among the candidates.
struct UnlistedClients {
  std::string family_name;
  size_t count = 0;
};

struct Question {
  std::vector<FileForMatching> files;
  std::vector<ClioMatterBrief> candidates;
  std::vector<UnlistedClients> unlisted;
  std::vector<ClioCategory> categories;
};

LLMRequest matter_matching_request(const Question& question);

}  // namespace quorva::clio
