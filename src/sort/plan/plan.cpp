/*
 * Binds the members of the plan types to their names in JSON. Some members have further names
 * through also(), such as those with underscores. Sentences are bound twice, as plain text and as
 * a phrase, and both entries lead to the same member. A new member needs an entry here as well as
 * in its struct, or its JSON won't have it.
 */
#include "sort/plan/plan.h"

namespace quorva {

const json::Record FileStamp::record{
    "FileStamp",
    json::field("size", &FileStamp::size),
    json::field("modifiedAt", &FileStamp::modified_at),
};

// `file` and `targetFolder` have no default. An empty folder means the sorted one itself, so a
// default would turn a forgotten folder into a move there.
const json::Record SortingPlan::record{
    "SortingPlan",
    json::field("file", &SortingPlan::file),
    json::field("targetFolder", &SortingPlan::target_folder).also("target_folder"),
    json::field("rename", &SortingPlan::rename)
        .also("newName")
        .also("new_name")
        .also("renamed_file")
        .defaulted(),
    json::field("reason", &SortingPlan::reason).defaulted(),
    json::phrase_field("reasonPhrase", &SortingPlan::reason),
    json::field("fallback_routed", &SortingPlan::fallback_routed).defaulted().omit_empty(),
    json::field("sourcePath", &SortingPlan::source_path).defaulted().omit_empty(),
    json::field("fileStamp", &SortingPlan::file_stamp).defaulted().omit_empty(),
};

// Unlike in SortingPlan, an empty reason is omitted here.
const json::Record LeftInPlaceItem::record{
    "LeftInPlaceItem",
    json::field("file", &LeftInPlaceItem::file),
    json::field("reason", &LeftInPlaceItem::reason).defaulted().omit_empty(),
    json::phrase_field("reasonPhrase", &LeftInPlaceItem::reason),
    json::field("sourcePath", &LeftInPlaceItem::source_path).also("source_path").defaulted().omit_empty(),
    json::field("targetFolder", &LeftInPlaceItem::target_folder).defaulted().omit_empty(),
};

// Both main lists have defaults, but no omit_empty() as leftInPlace has.
const json::Record SortingResult::record{
    "SortingResult",
    json::field("newFolders", &SortingResult::new_folders).also("new_folders").defaulted(),
    json::field("sortingPlan", &SortingResult::sorting_plan).also("sorting_plan").defaulted(),
    json::field("leftInPlace", &SortingResult::left_in_place).also("left_in_place").defaulted().omit_empty(),
    json::field("error", &SortingResult::error).defaulted(),
    json::field("message", &SortingResult::message).defaulted(),
    json::phrase_field("messagePhrase", &SortingResult::message),
};

// Here both main lists are without a default, unlike in SortingResult: a plan to be changed has to
// bring them, even if empty.
const json::Record ExistingPlan::record{
    "ExistingPlan",
    json::field("newFolders", &ExistingPlan::new_folders).also("new_folders"),
    json::field("sortingPlan", &ExistingPlan::sorting_plan).also("sorting_plan"),
    json::field("leftInPlace", &ExistingPlan::left_in_place).also("left_in_place").defaulted(),
};

}  // namespace quorva
