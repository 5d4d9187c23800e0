// How models are asked to change a plan that a person looks at: they are told where each file goes now, and
// name only what changes. A plan of thousands of files has no room in a question. Then those come first that
// share words with the wish, the others stand by name below their folder, and the rest is counted.
#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>

#include "sort/plan/input_file.h"
#include "sort/planners/planner.h"

namespace quorva {

// Where a file ends up, as the person sees it.
struct ShownPlace {
  std::string folder;  // Below the sorted one. Of a file that stays, its own.
  std::optional<std::string> new_name = {};
  std::optional<Sentence> reason = {};  // Why it goes there.
  bool stays = false;
  bool is_filed = false;  // It stays because it lies where it belongs.
};
using ShownPlaces = std::map<std::string, ShownPlace, std::less<>>;  // By the files' paths.

inline constexpr size_t kLongestWish = 2000;  // Characters that are told of one that has been carried out.
struct ChangeWish {
  std::string_view words;                    // "Put the payslip into Work"
  std::string_view plan_wish;                // What the plan was made for.
  std::string_view last;                     // The change before this one, if it can be taken back.
  uint64_t copies = 0;                       // They are set aside, and not among the files.
  std::vector<std::string> unfinished = {};  // Names of downloads, which are no part of a plan, either.
};

struct ChangeQuestion {
  std::string text;
  size_t told = 0;  // Files.
};

// `room` is in bytes, for files and folders.
ChangeQuestion change_question(const SortToPlan& sort, const ShownPlaces& places, const ChangeWish& wish,
                               size_t room);

}  // namespace quorva
