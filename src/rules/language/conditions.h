// The conditions of a rule, made ready for the files of one run.
//
// A field without a value makes every comparison false, also "not_equals"; only `negate` turns that round.
// Tags are a list: a comparison holds when some tag passes it, its opposite when none does.
//
// What a file has but does not let us read is no missing value. A condition on it has no answer, and a file
// whose match would depend on that answer is not taken: three-valued logic.
#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "rules/language/comparisons.h"
#include "rules/language/field_values.h"
#include "rules/language/rule.h"

namespace quorva::rules {

// For one thread at a time. Whatever looks at a file may throw SlowPattern.
class ReadyConditions {
 public:
  // Throws Error when a comparison can't be made. Saving refuses that, but rules also come by sync.
  ReadyConditions(const ConditionGroup& group, LocalTime now, PatternBudget& budget);

  const FactsInFile& needs() const { return needs_; }

  // Hears of each condition whether it held. They are numbered depth first: a group's own, then its children.
  using Listener = std::function<void(size_t condition, bool held)>;
  // Nothing when that depends on what could not be read.
  std::optional<bool> group_matches(const FileMetadata& file, const FactsInFile& unread = {},
                                    const Listener& listener = {}) const;

  // Whether the file fails whatever its text says, which then needn't be read. Only of such a file the
  // listener hears, and not about conditions on the text.
  bool rejected_without_content(const FileMetadata& file, const FactsInFile& unread = {},
                                const Listener& listener = {}) const;

 private:
  struct Test {
    bool is_opposite = false;
    bool negate = false;
    Comparison compare = {};  // None for what a newer version wrote: that is false.
    FactsInFile needs = {};

    bool condition_matches(const FileMetadata& file) const;  // Before `negate`.
    std::optional<bool> holds(const FileMetadata& file, const FactsInFile& unread) const;
  };
  struct Group {
    GroupOperator op;
    std::vector<size_t> tests;
    std::vector<Group> children;
  };
  Group make_ready(const ConditionGroup& group, LocalTime now, PatternBudget& budget);
  std::optional<bool> matches(const Group& group, const FileMetadata& file, const FactsInFile& unread,
                              const Listener& listener) const;

  FactsInFile needs_;
  std::vector<Test> tests_;
  Group top_;
};

}  // namespace quorva::rules
