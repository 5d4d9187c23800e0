// How often each condition of a previewed rule held, with some values of files for which it did not: what a
// person needs to see why nothing matches.
#pragma once

#include <optional>
#include <vector>

#include "documents/facts/file_metadata.h"
#include "rules/language/vocabulary.h"
#include "rules/run/results.h"

namespace quorva::rules {

class ConditionStats {
 public:
  explicit ConditionStats(const ConditionGroup& group) { add_group(group, {}); }

  void record(size_t condition, const FileMetadata& file, bool held);  // Conditions count depth first.
  std::vector<ConditionStat> take() { return std::move(stats_); }

 private:
  void add_group(const ConditionGroup& group, const Sentence& label);

  std::vector<ConditionStat> stats_;
  std::vector<std::optional<Field>> fields_;
};

}  // namespace quorva::rules
