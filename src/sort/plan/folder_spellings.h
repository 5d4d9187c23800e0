// One name written in two ways. A model fills "{Client}" anew for each batch of files, so "Kestrel" and
// "Kestrel Pty Ltd" can become two folders. Which spellings may mean the same is found here; a model decides
// which do, and then the plan gets one folder for each.
//
//   for (size_t k = 0; k < max_named_placeholders(folders); ++k) {
//     const auto occurrences = rows_matching_folders(plan, folders, k);
//     const auto groups = placeholder_value_groups(plan, occurrences);
//     const auto pairs = spelling_merge_candidates(groups);
//     ... a model answers name_reconcile_prompt(groups, pairs) ...
//     unify_folder_names(plan, occurrences, groups, parse_same_pairs(reply, groups, pairs));
//   }
#pragma once

#include <cstddef>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "sort/plan/plan.h"

namespace quorva {

// Where a row's target folder has the value of a placeholder.
struct PlaceholderOccurrence {
  size_t row = 0;
  size_t segment = 0;
  std::string placeholder;  // "{Client}"
  bool operator==(const PlaceholderOccurrence&) const = default;
};

// The values of one placeholder in one folder, two at least.
struct PlaceholderGroup {
  std::string parent;  // "" at the top.
  std::string placeholder;
  std::vector<std::string> values;
  bool operator==(const PlaceholderGroup&) const = default;
};

// Two values of a group; the second has every word of the first.
struct SpellingPair {
  size_t group = 0;
  size_t from = 0;
  size_t to = 0;
  bool operator==(const SpellingPair&) const = default;
};

struct NameMerge {
  std::string kept;
  size_t group = 0;
  std::vector<std::string> rewritten;
  bool operator==(const NameMerge&) const = default;
};

// Of each folder's named placeholders it is the k-th, from 0.
std::vector<PlaceholderOccurrence> rows_matching_folders(std::span<const SortingPlan> plan,
                                                         std::span<const std::string> folders, size_t k);
std::vector<PlaceholderGroup> placeholder_value_groups(std::span<const SortingPlan> plan,
                                                       std::span<const PlaceholderOccurrence> occurrences);
std::vector<SpellingPair> spelling_merge_candidates(std::span<const PlaceholderGroup> groups);

std::string name_reconcile_prompt(std::span<const PlaceholderGroup> groups,
                                  std::span<const SpellingPair> pairs);
std::vector<NameMerge> parse_same_pairs(std::string_view reply, std::span<const PlaceholderGroup> groups,
                                        std::span<const SpellingPair> pairs);

// Answers how many rows changed.
size_t unify_folder_names(std::span<SortingPlan> plan, std::span<const PlaceholderOccurrence> occurrences,
                          std::span<const PlaceholderGroup> groups, std::span<const NameMerge> merges);

}  // namespace quorva
