/*
 * Finds folder names that may be two spellings of one, puts them to a model and writes its
 * verdicts back into the plan. Each round handles one placeholder position: rows give occurrences,
 * these give groups of values under one actual parent folder, and groups give pairs of a shorter
 * and a fuller name. The steps refer to each other by index, so plan, groups and pairs must keep
 * their order until the round is over. Rounds go from the outermost placeholder inwards, each on
 * the plan that the last one changed: the names below "Kestrel" and "Kestrel Pty Ltd" meet in one
 * group only once these two are one folder.
 */
#include "sort/plan/folder_spellings.h"

#include <fmt/format.h>

#include <algorithm>
#include <map>
#include <set>

#include "base/text.h"
#include "json/value.h"
#include "llm/protocol/reply.h"
#include "sort/plan/folder_templates.h"

namespace quorva {
namespace {

constexpr std::string_view kReconcileIntro =
    "These folder names were filled in separately for different files, so one name can show up under "
    "two spellings. Each pair below comes from the same list.\n\nFor each pair, decide whether both "
    "names are the SAME one written differently: a suffix such as \"Pty Ltd\", \"Limited\" or \"Inc\" "
    "added or dropped, different punctuation or spacing, \"&\" instead of \"and\", or a generic word "
    "(for example \"Bore\", \"Station\" or \"Project\") added or dropped. They are DIFFERENT when the "
    "longer name adds a word that tells it apart, such as a place, a person, a number or a kind of "
    "business: \"Smith\" and \"Smith Pastoral\" can be two different clients.\n\n";
// The keys "pairs", "pair" and "same" must match what same_pair_entries() reads. The difference is
// asked for but not read.
constexpr std::string_view kReconcileEnd =
    "\nFor every pair, first write exactly which words differ between the two names, then "
    "decide.\nRespond with JSON: {\"pairs\":[{\"pair\":0,\"difference\":\"the second adds Pty "
    "Ltd\",\"same\":true}]}";

// What stands at the occurrence's place in its row's target folder, and above it.
struct Place {
  // These are views into the row's target folder, so a Place must not be used after that string
  // has changed; the parent is a string of its own.
  std::vector<std::string_view> segments;
  std::string parent;
  std::string_view value;
};

Place place_of(const SortingPlan& row, const PlaceholderOccurrence& occurrence) {
  Place place{folder_segments(row.target_folder), {}, {}};
  // The occurrence's segment must exist in the row's folder, which rows_matching_folders() sees
  // to.
  place.parent = join_segments(std::span(place.segments).first(occurrence.segment));
  place.value = place.segments[occurrence.segment];
  return place;
}

// For each value the one that it may be a shorter spelling of. Where several could be, and they disagree with
// each other, there is none.
class Spellings {
 public:
  // Keeps a reference to the values, so they must outlive this object. A value's index there is
  // also its index in words_ and the number stored in values_with_.
  explicit Spellings(const std::vector<std::string>& values) : values_(values) {
    for (const std::string& value : values) {
      for (const std::string& word : words_.emplace_back(distinct_lowercase_words(value))) {
        values_with_[word].push_back(words_.size() - 1);
      }
    }
  }

  std::optional<size_t> fuller_than(size_t value) const {
    const std::vector<size_t> fuller = all_fuller_than(value);
    if (fuller.empty()) return std::nullopt;
    // The fullest has the most words, then the most bytes, and on a tie comes last. Nothing in the
    // group is fuller than it, so a name that others are merged into is never itself the shorter
    // one of a pair.
    size_t fullest = fuller.front();
    for (const size_t other : fuller) {
      if (size_of(other) >= size_of(fullest)) fullest = other;
    }
    // "Kestrel Pty" and "Kestrel Pty Ltd" agree as fuller forms of "Kestrel", and the longer is
    // answered. For "Smith", "Smith Transport" is the fullest but lacks a word of "Smith
    // Pastoral", so there is no answer.
    const bool agree = std::ranges::all_of(fuller, [&](size_t one) { return has_words_of(fullest, one); });
    return agree ? std::optional(fullest) : std::nullopt;
  }

 private:
  std::pair<size_t, size_t> size_of(size_t value) const {
    return {words_[value].size(), values_[value].size()};
  }
  bool has_words_of(size_t value, size_t other) const {
    // Needs both word lists sorted in the same order.
    return std::ranges::includes(words_[value], words_[other]);
  }

  std::vector<size_t> all_fuller_than(size_t value) const {
    std::vector<size_t> fuller;
    // A value without words would be contained in every other, and there would be no rarest word
    // to take below.
    if (words_[value].empty()) return fuller;
    // All of them share its rarest word: there may be thousands of values.
    const std::string& rarest = *std::ranges::min_element(
        words_[value], {}, [&](const std::string& word) { return values_with_.at(word).size(); });
    std::ranges::copy_if(values_with_.at(rarest), std::back_inserter(fuller), [&](size_t other) {
      // The strict comparison leaves out the value itself and lets a pair run one way only. With
      // equal words the longer text counts as fuller.
      return size_of(other) > size_of(value) && has_words_of(other, value);
    });
    return fuller;
  }

  const std::vector<std::string>& values_;
  std::vector<std::vector<std::string>> words_;  // Of each value.
  std::map<std::string, std::vector<size_t>> values_with_;
};

std::set<uint64_t> same_pair_entries(const json::Value& verdicts) {
  std::set<uint64_t> same;
  const auto* pairs = verdicts.find("pairs") ? verdicts.find("pairs")->get<json::Value::Array>() : nullptr;
  if (!pairs) return same;
  for (const json::Value& pair : *pairs) {
    const json::Value* is_same = pair.find("same");
    const json::Value* number = pair.find("pair");
    // Only a JSON true counts; a missing verdict or the text "true" leaves the pair apart.
    if (!is_same || *is_same != json::Value(true) || !number) continue;
    if (const auto* n = number->get<int64_t>(); n && *n >= 0) same.insert(*n);
  }
  return same;
}

}  // namespace

std::vector<PlaceholderOccurrence> rows_matching_folders(std::span<const SortingPlan> plan,
                                                         std::span<const std::string> folders, size_t k) {
  std::vector<std::string_view> with_names;
  std::ranges::copy_if(folders, std::back_inserter(with_names), path_has_brace_segment);
  std::vector<PlaceholderOccurrence> found;
  for (size_t row = 0; row < plan.size(); ++row) {
    const std::string& target = plan[row].target_folder;
    // The first folder that fits decides for the row, so the order of the folders matters where
    // patterns overlap.
    const auto folder = std::ranges::find_if(
        with_names, [&](std::string_view folder) { return folder_matches_pattern(target, folder); });
    if (folder == with_names.end()) continue;
    const std::vector<std::string_view> segments = folder_segments(*folder);
    // Target and pattern may differ in depth; staying within both keeps the segment index valid
    // for place_of().
    const size_t reached = std::min(segments.size(), folder_segments(target).size());
    for (size_t i = 0, before = 0; i < reached; ++i) {
      // The count moves on only at named placeholders, since the left test ends the condition for
      // other segments. In "Work/{Client}/{Site}" with k = 1, "Work" is not counted, "{Client}" is
      // number 0 and "{Site}" is taken with segment 2. A row thus gives one occurrence at most.
      if (!is_named_placeholder(segments[i]) || before++ != k) continue;
      found.push_back({row, i, std::string(trim(segments[i]))});
    }
  }
  return found;
}

std::vector<PlaceholderGroup> placeholder_value_groups(std::span<const SortingPlan> plan,
                                                       std::span<const PlaceholderOccurrence> occurrences) {
  std::vector<PlaceholderGroup> groups;
  std::map<std::pair<std::string, std::string>, size_t> group_of;
  std::set<std::pair<size_t, std::string>> seen;
  for (const PlaceholderOccurrence& occurrence : occurrences) {
    const Place place = place_of(plan[occurrence.row], occurrence);
    const auto [known, is_new] = group_of.try_emplace({place.parent, occurrence.placeholder}, groups.size());
    if (is_new) groups.push_back({place.parent, occurrence.placeholder, {}});
    // A value enters its group once, however many rows have it, in the order of first sight.
    if (seen.emplace(known->second, place.value).second)
      groups[known->second].values.emplace_back(place.value);
  }
  // This must wait until the loop is done, because group_of holds positions in the list.
  std::erase_if(groups, [](const PlaceholderGroup& group) { return group.values.size() < 2; });
  return groups;
}

std::vector<SpellingPair> spelling_merge_candidates(std::span<const PlaceholderGroup> groups) {
  std::vector<SpellingPair> pairs;
  for (size_t group = 0; group < groups.size(); ++group) {
    const Spellings spellings(groups[group].values);
    for (size_t value = 0; value < groups[group].values.size(); ++value) {
      if (const auto fuller = spellings.fuller_than(value)) pairs.push_back({group, value, *fuller});
    }
  }
  return pairs;
}

std::string name_reconcile_prompt(std::span<const PlaceholderGroup> groups,
                                  std::span<const SpellingPair> pairs) {
  std::string prompt(kReconcileIntro);
  for (size_t n = 0; n < pairs.size(); ++n) {
    const auto& [parent, placeholder, values] = groups[pairs[n].group];
    const std::string where = parent.empty() ? "the top level" : fmt::format("\"{}\"", parent);
    // The number shown is the position in `pairs`, by which parse_same_pairs() finds the pair
    // again, so it needs the same list.
    prompt += fmt::format("Pair {} ({} under {}): \"{}\" / \"{}\"\n", n, placeholder, where,
                          values[pairs[n].from], values[pairs[n].to]);
  }
  return prompt.append(kReconcileEnd);
}

std::vector<NameMerge> parse_same_pairs(std::string_view reply, std::span<const PlaceholderGroup> groups,
                                        std::span<const SpellingPair> pairs) {
  // Without an answer all keep their spellings.
  const std::set<uint64_t> same = same_pair_entries(find_in_reply(reply, {"pairs"}));
  std::vector<NameMerge> merges;
  for (size_t n = 0; n < pairs.size(); ++n) {
    if (!same.contains(n)) continue;
    const auto& [group, from, to] = pairs[n];
    const std::vector<std::string>& values = groups[group].values;
    // Pairs with one target share a merge: "Kestrel" and "Kestrel Pty", both matched to "Kestrel
    // Pty Ltd", give one entry with two rewritten names. The group is compared too, because the
    // same name may stand under another parent.
    auto merge = std::ranges::find_if(
        merges, [&](const NameMerge& merge) { return merge.group == group && merge.kept == values[to]; });
    // Inserting may move the list, so the iterator is taken anew from the answer.
    if (merge == merges.end()) merge = merges.insert(merge, {values[to], group, {}});
    merge->rewritten.push_back(values[from]);
  }
  return merges;
}

size_t unify_folder_names(std::span<SortingPlan> plan, std::span<const PlaceholderOccurrence> occurrences,
                          std::span<const PlaceholderGroup> groups, std::span<const NameMerge> merges) {
  std::map<std::pair<std::string, std::string>, std::string_view> kept;  // By the parent folder and the name.
  for (const NameMerge& merge : merges) {
    // The placeholder is no part of the key: one name under one parent is one folder, whatever
    // filled it. The kept names are views into `merges`.
    for (const std::string& name : merge.rewritten) kept[{groups[merge.group].parent, name}] = merge.kept;
  }
  size_t changed = 0;
  for (const PlaceholderOccurrence& occurrence : occurrences) {
    SortingPlan& row = plan[occurrence.row];
    Place place = place_of(row, occurrence);
    // Only an exact match of parent and spelling is rewritten, so the same name under another
    // parent stays.
    const auto name = kept.find({place.parent, std::string(place.value)});
    if (name == kept.end()) continue;
    place.segments[occurrence.segment] = name->second;
    // The joined string is complete before it replaces the old one, into which the other segments
    // still point.
    row.target_folder = join_segments(place.segments);
    ++changed;
  }
  return changed;
}

}  // namespace quorva
