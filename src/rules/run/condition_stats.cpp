/*
 * Counts for each condition how many files it was tried on and how many it held for, and keeps a
 * few values of those that missed. add_group has to come first: it flattens the tree of groups
 * into two parallel lists, and record takes a position in them.
 */
#include "rules/run/condition_stats.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/text.h"
#include "rules/language/dates.h"
#include "rules/language/field_values.h"
#include "rules/run/preview_phrases.h"

namespace quorva::rules {
namespace {

constexpr size_t kMostSamples = 3;
constexpr size_t kLongestSample = 60;

// With a decimal from kilobytes on, unlike human_size: a file may miss a limit by little.
std::string size_sample(uint64_t bytes) {
  // 1,536 bytes give "1.5 KB". The last prefix is never removed, so larger sizes stay in TB.
  if (bytes < 1024) return fmt::format("{} B", bytes);
  double size = static_cast<double>(bytes) / 1024;
  std::string_view prefixes = "KMGT";
  for (; size >= 1024 && prefixes.size() > 1; prefixes.remove_prefix(1)) size /= 1024;
  return fmt::format("{:.1f} {}B", size, prefixes.front());
}

// Empty when there is none.
Sentence sample_of(Field field, const FileMetadata& file) {
  if (field.fact == Fact::kSize) return Sentence(size_sample(file.size));
  if (field.fact == Fact::kTags) {
    const auto tags = rule_field_value(field, file);
    return tags ? Sentence(*tags) : Sentence(kNoTags);
  }
  if (field.is_date()) field.part = DatePart::kDate;
  const std::string value = rule_field_value(field, file).value_or("");
  const std::string_view front = first_characters(trim(value), kLongestSample);
  // The dots appear only when the text was cut.
  return Sentence(std::string(front) + (front == trim(value) ? "" : "..."));
}

}  // namespace

void ConditionStats::add_group(const ConditionGroup& group, const Sentence& label) {
  // A group's own conditions come before those of its children, and callers of record must number
  // them in this order.
  for (const Condition& condition : group.conditions) {
    stats_.push_back({.field = condition.field,
                      .comparator = condition.comparator,
                      .value = condition.value,
                      .group = label,
                      .negate = condition.negate});
    // Added even when the field is unknown, so that both lists keep the same positions.
    fields_.push_back(parse_field(condition.field));
  }
  for (size_t i = 0; i < group.children.size(); ++i)
    add_group(group.children[i], {kConditionGroup, {{"n", std::to_string(i + 1)}}});
}

void ConditionStats::record(size_t condition, const FileMetadata& file, bool held) {
  ConditionStat& stat = stats_[condition];
  ++stat.total;
  stat.matched += held;
  // Files that held, and unknown fields, are counted but give no sample.
  if (held || stat.sample_values.size() >= kMostSamples || !fields_[condition]) return;
  Sentence sample = sample_of(*fields_[condition], file);
  // Equal texts take up one of the three places, not several.
  if (!sample.empty() && std::ranges::count(stat.sample_values, sample.text, &Sentence::text) == 0)
    stat.sample_values.push_back(std::move(sample));
}

}  // namespace quorva::rules
