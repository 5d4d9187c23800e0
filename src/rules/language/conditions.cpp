/*
 * Turns the condition tree of a rule into tests that can be run on many files, and evaluates them
 * to true, false or no answer. The constructor first refuses what must not be negated, then
 * make_ready copies the tree. Its groups hold indexes into the flat tests_, and the listener gets
 * the same numbers. group_matches walks the tree from top_, while rejected_without_content asks
 * the same tests with the text counted as unread.
 */
#include "rules/language/conditions.h"

#include <algorithm>

#include "base/log.h"
#include "rules/language/field_words.h"
#include "rules/language/problems.h"

namespace quorva::rules {
namespace {

// A condition that a newer version wrote is false here. Turned round, it would take every file.
void refuse_negated_unknowns(const ConditionGroup& group, bool is_under_not) {
  // Stays set for everything below a NONE group, however deep. A second NONE inside the first does
  // not cancel it.
  is_under_not |= parse_group_operator(group.op) == GroupOperator::kNone;
  for (const Condition& condition : group.conditions) {
    const auto comparator = parse_comparator(condition.comparator);
    const bool is_negated =
        is_under_not || condition.negate.value_or(false) || comparator == Comparator::kNotExists;
    if (is_negated && (!comparator || !parse_field(condition.field))) {
      throw Error(kUnreadableCondition, {{"field", field_in_words(condition.field)},
                                         {"comparator", comparator_in_words(condition.comparator)}});
    }
  }
  for (const ConditionGroup& child : group.children) refuse_negated_unknowns(child, is_under_not);
}

}  // namespace

ReadyConditions::ReadyConditions(const ConditionGroup& group, LocalTime now, PatternBudget& budget) {
  try {
    // Must come before make_ready, which merely logs an unknown field or comparator and leaves its
    // test without compare.
    refuse_negated_unknowns(group, false);
    top_ = make_ready(group, now, budget);
  } catch (const Error& error) {
    throw Error(kConditionsFail, {{"cause", error.sentence()}});
  }
}

ReadyConditions::Group ReadyConditions::make_ready(const ConditionGroup& group, LocalTime now,
                                                   PatternBudget& budget) {
  Group ready{parse_group_operator(group.op), {}, {}};
  for (const Condition& condition : group.conditions) {
    const auto written = parse_comparator(condition.comparator);
    const auto field = parse_field(condition.field);
    // For "not_equals" and its like, condition_matches turns the answer of compare round.
    Test test{.is_opposite = written && without_not(*written) != *written,
              .negate = condition.negate.value_or(false)};
    if (!field) log_warn("Unknown field '{}' in condition", condition.field);
    if (!written) log_warn("Unknown comparator: {}", condition.comparator);
    if (field) {
      test.needs.add(field->fact);
      needs_.add(field->fact);
    }
    if (field && written) test.compare = make_comparison(*field, *written, condition, now, budget);
    // The index is taken before the push, and a group's own tests go in before its children. Two
    // conditions and a child with one more get 0, 1 and 2.
    ready.tests.push_back(tests_.size());
    tests_.push_back(std::move(test));
  }
  for (const ConditionGroup& child : group.children) ready.children.push_back(make_ready(child, now, budget));
  return ready;
}

bool ReadyConditions::Test::condition_matches(const FileMetadata& file) const {
  // No answer from compare means false, and is_opposite must not turn that into true.
  const auto passes = compare ? compare(file) : std::nullopt;
  return passes && *passes != is_opposite;
}

std::optional<bool> ReadyConditions::Test::holds(const FileMetadata& file, const FactsInFile& unread) const {
  return needs.overlaps(unread) ? std::nullopt : std::optional(condition_matches(file) != negate);
}

std::optional<bool> ReadyConditions::matches(const Group& group, const FileMetadata& file,
                                             const FactsInFile& unread, const Listener& listener) const {
  const size_t members = group.tests.size() + group.children.size();
  // An empty ALL or ANY takes every file, an empty NONE takes no file.
  if (members == 0) return group.op != GroupOperator::kNone;
  size_t held = 0;
  size_t failed = 0;
  const auto count = [&](std::optional<bool> holds) {
    held += holds == true;
    failed += holds == false;
  };
  // There is no early exit, so the listener hears of each answered condition even when the result
  // is already settled.
  for (const size_t test : group.tests) {
    const std::optional<bool> holds = tests_[test].holds(file, unread);
    if (listener && holds) listener(test, *holds);
    count(holds);
  }
  for (const Group& child : group.children) count(matches(child, file, unread, listener));

  const bool is_all = group.op == GroupOperator::kAll;
  // One member can settle the group despite unknown ones: a failure in ALL, a success in ANY or
  // NONE. So ALL with one failed and one unknown is false, but with one held and one unknown it
  // has no answer.
  if ((is_all ? failed : held) > 0) return group.op == GroupOperator::kAny;
  if (held + failed < members) return std::nullopt;
  return group.op != GroupOperator::kAny;
}

std::optional<bool> ReadyConditions::group_matches(const FileMetadata& file, const FactsInFile& unread,
                                                   const Listener& listener) const {
  return matches(top_, file, unread, listener);
}

bool ReadyConditions::rejected_without_content(const FileMetadata& file, const FactsInFile& unread,
                                               const Listener& listener) const {
  FactsInFile unread_yet = unread;
  unread_yet.content = true;
  const auto fails = [&](size_t test) { return tests_[test].holds(file, unread_yet) == false; };
  // Only a failed condition directly in an ALL at the top counts as proof; child groups are not
  // asked. False means that nothing is settled yet, not that the file matches.
  if (top_.op != GroupOperator::kAll || std::ranges::none_of(top_.tests, fails)) return false;
  for (size_t test = 0; listener && test < tests_.size(); ++test) {
    if (const auto holds = tests_[test].holds(file, unread_yet)) listener(test, *holds);
  }
  return true;
}

}  // namespace quorva::rules
