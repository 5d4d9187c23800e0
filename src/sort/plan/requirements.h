// What the wish for a sort fixes in so many words: the top folders, and that contents decide. Every plan is
// held to it, by the prompt, by the planners and once more before files move.
//
//   const SortRequirements required = sort_requirements(prompt);
//   if (!meets_required_roots(required, row.target_folder)) ...
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace quorva {

struct SortRequirements {
  std::vector<std::string> roots;          // None, or 2 to 20 different ones.
  std::optional<std::string> review_root;  // The one of them for what is unclear.
  bool content_required = false;
};

SortRequirements sort_requirements(std::string_view prompt);

// Whether a folder may stand in a plan: well formed, and a required root or below one.
bool meets_required_roots(const SortRequirements& required, std::string_view folder);
// The required roots, then those of the folders that lie below them.
std::vector<std::string> restrict_to_required_roots(const SortRequirements& required,
                                                    const std::vector<std::string>& folders);

}  // namespace quorva
