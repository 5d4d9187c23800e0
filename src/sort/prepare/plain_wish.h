// What the wish for a sort asks for, as far as that is understood without a language model: to group the
// files by type, by date, or just somehow.
#pragma once

#include <optional>
#include <set>
#include <span>
#include <string_view>

#include "sort/prepare/file_kinds.h"

namespace quorva::without_model {

enum class Dates {
  kNone,
  kWhereMany,        // "Images/2019", in a folder that would be too full without.
  kYears,            // "2019"
  kMonthsWhereMany,  // "2019/2019-06", in a year that has many files.
  kMonths,
};

struct Grouping {
  bool by_type = true;
  Dates dates = Dates::kWhereMany;
  std::set<FileKind> only = {};  // "My photos by month": all others stay. Empty for a wish about every file.
  bool operator==(const Grouping&) const = default;
};

struct PlainWish {
  Grouping grouping;
  bool in_subfolders = false;
  bool is_sure = true;  // No word in it may mean more than this.

  // Then types and dates tell each file's place, and no model could do better.
  bool needs_facts_alone() const { return is_sure && grouping != Grouping(); }
};

// What the sort does in any case. A wish may say so, too: "… and set duplicates aside, without renaming
// anything".
struct SettledOptions {
  bool copies_aside = false;
  bool keeps_names = false;
  bool keeps_subfolders = false;
};

// Nothing for a wish with other words in it: nobody shall believe that they were followed. The name of the
// sorted folder may stand in it, "sort Downloads by type", and so may kinds of files.
std::optional<PlainWish> read_wish(std::string_view prompt, std::string_view sorted_folder,
                                   std::optional<FileKind> of_all_files = std::nullopt,
                                   const SettledOptions& settled = {});

// Whether most of the files were changed on a few days, several on each, as copies and scans are. That tells
// no dates, and what is in them may. `times` are theirs, in Unix seconds; `files` is how many there are, also
// with other dates.
bool are_of_few_days(std::span<const std::string_view> times, size_t files);

// Of these names. What belongs to another file doesn't count.
std::optional<FileKind> kind_of_all(std::span<const std::string_view> names);

}  // namespace quorva::without_model
