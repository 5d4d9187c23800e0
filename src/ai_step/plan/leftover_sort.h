// The one place where the AI step asks the model: through the planner of every sort, once for the files that
// no rule has filed, and once for those that may only go deeper into their rule's folder. Nothing is moved or
// stored.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/phrase.h"
#include "base/task.h"
#include "db/ai_step.h"
#include "llm/service.h"

namespace quorva::ai_step {

// Whether it is worth asking about: a regular file in the Space, with a name that is valid text. A stored run
// is JSON, in which any other name loses its bytes.
bool can_be_moved(const std::string& path, const std::string& root);

inline constexpr Phrase kNamesNoFile{"ai_step.names_no_file", "The model's answer named none of the files."};
// Why a file goes to the fallback folder.
inline constexpr Phrase kOnlyForRules{
    "ai_step.only_for_rules",
    "Only rules put files into {folder}, and the AI was not sure where else this belongs.",
    Fixed("Only its rule files into {folder}; the AI step was not sure where else this belongs.")};
inline constexpr Phrase kNotSure{"ai_step.not_sure", "The AI step was not sure about this file."};

struct Leftovers {
  std::string root;                           // The Space's folder.
  std::vector<std::string> reserved_folders;  // See filed_folders.h.
  std::vector<LeftoverEntry> files;
};

struct AiSortRow {
  LeftoverEntry file;
  std::string target;  // Below the root, whatever the model said.
  std::optional<Sentence> reason = {};
  bool uncertain = false;                      // It goes to the fallback folder.
  std::optional<std::string> file_stamp = {};  // Left to the caller.
};

struct AiSort {
  std::vector<AiSortRow> rows;  // One for each file.
  uint64_t tokens = 0;
  uint64_t ms = 0;
};

// Throws Error when the model fails, is missing or can't be understood, and Stopped.
AiSort sort_leftovers_with_ai(Database& db, LLMService& models, const Leftovers& leftovers,
                              const AiStepConfig& config, const Run& run);

}  // namespace quorva::ai_step
