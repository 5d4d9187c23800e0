/*
 * Checks how the target folders of a plan are held to a list of allowed folders, whose entries may
 * contain placeholders. is_allowed_folder judges one folder, and enforce_allowed_folders rewrites
 * a whole plan, cutting targets that are too deep and sending the rest to the fallback.
 * list_existing_folders has to run before the enforcing, since it extends the list with folders
 * that are already there.
 */
#include "sort/plan/allowed_folders.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace quorva {
namespace {

using Folders = std::vector<std::string>;

TEST(AllowedFoldersTest, AFolderIsOnTheListOrBelowIt) {
  const struct {
    Folders allowed;
    const char* folder;
    bool strictly;
    bool with_subfolders;
  } rows[] = {
      {{}, "Finance", false, false},
      {{"Finance", "Work"}, "Finance", true, true},
      {{"Finance", "Work"}, "Finance/Tax/2024", false, true},
      {{"Finance", "Work"}, "Finances", false, false},
      {{"Finance", "Work"}, "finance", false, false},
      {{"Finance", "Work"}, "", false, false},
      {{"Work/Finance"}, "Work", false, false},
      {{"Clients/{Client}"}, "Clients/Kestrel/2024", true, true},
      {{"Clients/{Client}"}, "Clients", false, false},
  };
  // Strictly, a folder must be an entry itself, otherwise it may also lie below one. Whole
  // segments are compared with their case, so "Finances" is not below "Finance". A placeholder
  // entry covers deeper folders even strictly, as Clients/Kestrel/2024 shows.
  for (const auto& row : rows) {
    EXPECT_EQ(is_allowed_folder(row.folder, row.allowed, true), row.strictly) << row.folder;
    EXPECT_EQ(is_allowed_folder(row.folder, row.allowed, false), row.with_subfolders) << row.folder;
  }
}

TEST(AllowedFoldersTest, APlanIsMadeToKeepToTheList) {
  const FolderConstraint users_own{
      {"Finance", "Finance/Tax", "Clients/{Client}", "Other"}, "Other", {}, false, true};
  // Each copy differs from users_own in one point, so a different outcome comes from that point
  // alone.
  FolderConstraint strict = users_own, from_words = users_own, empty = users_own;
  strict.strict = true;
  from_words.explicit_list = false;
  empty.folders.clear();
  const struct {
    const FolderConstraint& constraint;
    const char* target;
    const char* becomes;
  } rows[] = {
      {users_own, "Finance/Invoices", "Finance/Invoices"},
      {users_own, "Finance/Invoices/2024/Q1", "Finance/Invoices"},
      {users_own, "Finance/Tax/2024/Q1", "Finance/Tax/2024"},
      {users_own, "Clients/Kestrel/2024/Q1", "Clients/Kestrel/2024/Q1"},
      {users_own, "Clients/OTHER", "Other"},
      {users_own, "Recipes", "Other"},
      {strict, "Finance/Invoices", "Other"},
      {from_words, "Finance/Invoices/2024/Q1", "Finance/Invoices/2024/Q1"},
      {empty, "Finance", "Other"},
  };
  // One new level may be added below the deepest entry that fits: Finance/Invoices/2024/Q1 is cut
  // to Finance/Invoices, but Finance/Tax/2024/Q1 keeps 2024 because Finance/Tax is an entry too.
  // Below a placeholder entry, or with a list that is not explicit, nothing is cut.
  for (const auto& row : rows) {
    std::vector<SortingPlan> plan{{"a.pdf", row.target, {}, {}, {}, {}}};
    const EnforcedFolders done = enforce_allowed_folders(plan, row.constraint);
    const std::string& target = plan[0].target_folder;
    EXPECT_EQ(target, row.becomes) << row.target;
    // The flag may stay unset for rows that keep a place on the list, hence value_or.
    EXPECT_EQ(plan[0].fallback_routed.value_or(false), target == "Other") << row.target;
    // A row counts either as folded into the fallback or as cut, not as both, and an unchanged row
    // counts as neither.
    EXPECT_EQ(done.folded, target == "Other" ? 1u : 0u) << row.target;
    EXPECT_EQ(done.cut, target != "Other" && target != row.target ? 1u : 0u) << row.target;
  }
}

TEST(AllowedFoldersTest, WhatIsThereAlreadyStandsOnTheListAsFarAsItIsAllowed) {
  const Folders existing{"Bills", "Bills/2024/Q1", "Clients", "Clients/Weber", "Clients/Weber/2024", "Staff"};
  FolderConstraint list{.folders = {"Bills", "Clients/{Client}"}, .fallback = "Bills"};
  // Entries keep their order and the existing folders follow. Bills is not repeated, Clients lacks
  // a value for {Client}, and Staff is not allowed at all.
  list_existing_folders(list, existing);
  EXPECT_EQ(list.folders,
            (Folders{"Bills", "Clients/{Client}", "Bills/2024/Q1", "Clients/Weber", "Clients/Weber/2024"}));
  std::vector<SortingPlan> plan{{"a.pdf", "Bills/2024/Q1", {}, {}, {}, {}}};
  enforce_allowed_folders(plan, list);
  EXPECT_EQ(plan[0].target_folder, "Bills/2024/Q1") << "A folder that exists is not too deep.";

  list = {.folders = {"Bills", "Clients/{Client}"}, .fallback = "Bills", .notes = {}, .strict = true};
  list_existing_folders(list, existing);
  // Strictly, Bills does not cover Bills/2024/Q1, which therefore stays off the list, while the
  // placeholder entry still lets in both Weber folders.
  EXPECT_EQ(list.folders, (Folders{"Bills", "Clients/{Client}", "Clients/Weber", "Clients/Weber/2024"}));
}

TEST(AllowedFoldersTest, NoNewFolderGrowsBelowOneOfTheSameSort) {
  const std::set<std::string, std::less<>> existing{"Projects", "Projects/Alpha", "Work"};
  // The deepest existing folder on the way down wins, so Drafts/1 is dropped but Alpha stays.
  // Without any existing folder above it, a path loses just its outer slashes: "Workshop" is not
  // below "Work".
  EXPECT_EQ(canonical_existing_folder("/Projects/Alpha/Drafts/1", existing), "Projects/Alpha");
  EXPECT_EQ(canonical_existing_folder("Projects/Beta", existing), "Projects");
  EXPECT_EQ(canonical_existing_folder("Projects/Alpha/", existing), "Projects/Alpha");
  EXPECT_EQ(canonical_existing_folder("Workshop/Plans/", existing), "Workshop/Plans");
}

}  // namespace
}  // namespace quorva
