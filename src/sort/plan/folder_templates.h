// Folders with a blank in them: "Clients/{Client}/{YYYY}" stands for one folder for each client and year.
// What a year or a month can fill is a date placeholder (sort/plan/date_placeholders.h); all other names in
// braces are named ones. But a folder that is there has its name, and be it "YYYY": whoever knows which are
// there asks only about `part_to_make`.
#pragma once

#include <cstddef>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "sort/plan/date_placeholders.h"

namespace quorva {

class FoldersThere {
 public:
  FoldersThere() = default;
  explicit FoldersThere(std::span<const std::string> folders);  // With those above them. Letter case counts.

  // The names behind the last folder that is there: "MM" of "YYYY/MM" when "YYYY" is. Empty when all are.
  std::string_view part_to_make(std::string_view folder) const;

 private:
  std::set<std::string, std::less<>> paths_;
};

bool is_named_placeholder(std::string_view segment);  // "{Client}"

bool path_has_template_segment(std::string_view folder);
bool path_has_brace_segment(std::string_view folder);
bool path_has_placeholder(std::string_view folder);  // Of either sort.
// Whether a name in it still waits to be filled in: "{Client}", "[Month]", "YEAR".
bool path_has_blank(std::string_view folder);
// The most that one of the folders has.
size_t max_named_placeholders(std::span<const std::string> folders);

// With its placeholders written in the one way that models are told: "Clients/<Client>/[yyyy]" gives
// "Clients/{Client}/YEAR".
std::string normalize_folder_template(std::string_view folder, const FoldersThere& there = {});

// "Photos/2024/03" for "Photos/{YYYY}/{MM}". Nothing when the date doesn't tell enough.
std::optional<std::string> with_dates(std::string_view folder, const FoldersThere& there,
                                      std::string_view date);

// The names between the slashes. Those at the ends of the path separate nothing.
std::vector<std::string_view> folder_segments(std::string_view folder);
std::string join_segments(std::span<const std::string_view> segments);

// Whether the folder is what the pattern stands for, or lies below it. It may also end above the last names
// of the pattern, when it reaches one beyond the last placeholder.
bool folder_matches_pattern(std::string_view folder, std::string_view pattern);

// "2024/03" for "{YYYY}/{MM}" and a folder "2024/March", "2024-03" or "2024", which leaves the month to the
// file's own date. Nothing when the folder means another one, or nobody knows the month.
std::optional<std::string> dated_as_in(std::string_view pattern, std::string_view folder,
                                       std::string_view date);

}  // namespace quorva
