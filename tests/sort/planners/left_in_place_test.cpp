/*
 * Checks which planned rows are taken out of a plan and put among the files left in place, and
 * with what reason. The functions under test change both lists: a row that stands stays in the
 * plan untouched, and one that does not is appended to the other list. One function weighs the
 * words of the wish and what is known of a file, one applies just the rules that hold for a plan
 * changed later, and one spares files that lie well already.
 */
#include "sort/planners/left_in_place.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "sort/plan/reasons.h"
#include "tests/sort/input_file.h"

namespace quorva {
namespace {

using testing::ElementsAre;
using testing::Field;
using testing::HasSubstr;
using Files = std::vector<InputFile>;

// A planned row with no new name and no source path; the empty braces stand for fields that these
// tests leave unset.
SortingPlan row(std::string file, std::string target, std::string reason = "") {
  return {std::move(file), std::move(target), {}, Sentence(std::move(reason)), {}, {}};
}

TEST(LeftInPlaceTest, ARowWithoutGroundStaysAndSaysWhy) {
  const std::string by_contents = "Sort by the actual contents";
  const std::string with_roots = "Top-level folders:\n- Clients\n- Suppliers";
  const struct {
    const char* what;
    SortingPlan row;
    std::string prompt;
    json::Value::Object facts;
    // The cases come in pairs that differ in little: "the same person" is no ground to sort a
    // photo but will do for a text, and a blank summary counts as none.
    const char* reason;  // A part of it; none when the row stands.
  } rows[] = {
      {"faces", row("a.JPG", "Ana", "the same person"), "", {}, "can't see who"},
      {"bytes", row("caf\uFFFD.txt", "Work"), "", {}, "not valid text"},
      {"who", row("a.jpg", "Ana", "who's in each photo"), "", {}, "can't see who"},
      {"looks", row("a.jpg", "Ana", "Look-alike"), "", {}, "can't see who"},
      {"surface", row("a.jpg", "Tablet", "my surface"), "", {}, nullptr},
      {"holiday", row("a.jpg", "Italy", "holiday in 2023"), "", {}, nullptr},
      {"faces in a text", row("a.txt", "Ana", "the same person"), "", {}, nullptr},

      {"no content", row("a.pdf", "Work"), by_contents, {}, "content was not available"},
      {"no such file",
       row("gone.pdf", "Work"),
       by_contents,
       {{"hasContent", true}},
       "content was not available"},
      {"content", row("a.pdf", "Work"), by_contents, {{"hasContent", true}}, nullptr},
      {"summary", row("a.pdf", "Work"), by_contents, {{"summary", "A lease"}}, nullptr},
      {"blank summary", row("a.pdf", "Work"), by_contents, {{"summary", " "}}, "content was not available"},
      {"name will do", row("a.pdf", "Work"), by_contents, {{"allowFilenameOnly", true}}, nullptr},
      {"not this one", row("a.pdf", "Work"), by_contents, {{"contentRequired", false}}, nullptr},
      {"only this one", row("a.pdf", "Work"), "", {{"contentRequired", true}}, "content was not available"},
      {"no text in it", row("a.mov", "Work"), by_contents, {}, nullptr},

      {"other root", row("a.pdf", "Invoices"), with_roots, {}, "folder roots you requested"},
      {"leads up", row("a.pdf", "../Work"), "", {}, "folder roots you requested"},
      {"no folder", row("a.pdf", ""), "", {}, "names no folder"},
      {"not filled in", row("a.pdf", "Clients/{Client}"), "", {}, "folder roots you requested"},

      {"other customer",
       row("a.pdf", "Clients/Kestrel"),
       with_roots,
       {{"summary", "\nProposal for Halden"}},
       "does not establish Kestrel as"},
      {"customer",
       row("a.pdf", "Clients/Kestrel"),
       with_roots,
       {{"summary", "\nLetter to Kestrel"}},
       nullptr},

      {"first reason", row("a.png", "..", "facial"), by_contents, {}, "can't see who"},
  };
  for (const auto& [what, planned, prompt, facts, reason] : rows) {
    // A row for "gone.pdf" gets a batch that holds just "other.pdf". The facts then belong to that
    // other file and must not vouch for the row, and the item left in place has no source path, as
    // no file was found to take it from.
    const bool is_there = !planned.file.starts_with("gone");
    const Files files{input_file(is_there ? planned.file : "other.pdf", facts)};
    std::vector<SortingPlan> plan{planned};
    std::vector<LeftInPlaceItem> left;
    left_in_place_reason(plan, left, files, {}, prompt);
    if (!reason) {
      // The row must come through as it was, not merely be there: a changed target or reason would
      // fail too.
      EXPECT_THAT(plan, ElementsAre(planned)) << what;
      EXPECT_TRUE(left.empty()) << what;
      continue;
    }
    EXPECT_TRUE(plan.empty()) << what;
    ASSERT_EQ(left.size(), 1u) << what;
    // In "first reason" three grounds apply at once: a photo sorted by faces, contents that were
    // not read, and a target that leads up. The one about the photo is told.
    EXPECT_THAT(left[0].reason->text, HasSubstr(reason)) << what;
    EXPECT_EQ(left[0].source_path.has_value(), is_there) << what;
  }
}

TEST(LeftInPlaceTest, WhatTheIndexKnowsCountsAsContent) {
  const Files files{input_file("a.pdf")};
  // No summary, just a name found in the file. That is enough for the wish to sort by contents,
  // which would otherwise hold back both rows.
  const FileContexts contexts{{"/in/a.pdf", {{{"Kestrel Mining", "organization"}}, std::nullopt}}};
  // Both rows are for one file and differ in the client alone. Kestrel Mining is borne out by the
  // index and stands; nothing known of the file names Halden, so that row goes.
  std::vector<SortingPlan> plan{row("a.pdf", "Clients/Kestrel Mining"), row("a.pdf", "Clients/Halden")};
  // An item that is there before must stay, and stay first: new ones are appended.
  std::vector<LeftInPlaceItem> left{{"old.txt", {}, {}}};
  left_in_place_reason(plan, left, files, contexts, "Sort by the actual contents");
  EXPECT_THAT(plan, ElementsAre(row("a.pdf", "Clients/Kestrel Mining")));
  EXPECT_THAT(left,
              ElementsAre(Field(&LeftInPlaceItem::file, "old.txt"), Field(&LeftInPlaceItem::file, "a.pdf")));
}

TEST(LeftInPlaceTest, AChangedPlanLeavesOnlyWhatNeverMoves) {
  // The byte E9 alone is not valid UTF-8, so the second name is no text. The third target leads
  // up, which the full check refuses, but this narrower one lets the row stand.
  std::vector<SortingPlan> plan{row("a.jpg", "Ana", "looks alike"), row("caf\xE9.pdf", "Work"),
                                row("b.pdf", "..")};
  // No list of files is passed here, so the path of the item left in place can come from the row
  // alone.
  plan[0].source_path = "/in/a.jpg";
  std::vector<LeftInPlaceItem> left;
  leave_what_never_moves(plan, left);
  EXPECT_THAT(plan, ElementsAre(row("b.pdf", "..")));
  ASSERT_EQ(left.size(), 2u);
  EXPECT_EQ(left[0].source_path, "/in/a.jpg");
  EXPECT_EQ(left[1].reason, Sentence(kNameIsNoText));
  // A bare "jpg" has no dot and "photo." has nothing behind it, so neither name has an extension
  // to go by.
  for (const char* name : {"jpg", "photo.", "clip.mpeg"}) EXPECT_FALSE(is_photo_or_video_name(name)) << name;
}

TEST(LeftInPlaceTest, AFileThatLiesWellIsNotMoved) {
  // The two constraints differ in strictness alone. In the loose one a file in "Finance/2024"
  // counts as filed under "Finance"; in the strict one it does not.
  const FolderConstraint list{{"Finance", "Other"}, "Other", {}, false, true};
  FolderConstraint strict = list;
  strict.strict = true;
  const struct {
    const char* file;
    const char* target;
    const FolderConstraint* constraint;
    // Letter case, the kind of slash and a slash at the end make no difference. With a list, a
    // file that lies in a listed folder is not moved to the fallback "Other", but one from
    // "Downloads", which is not listed, is. A deeper target such as "Finance/2024" remains a real
    // move.
    bool is_filed;
  } rows[] = {
      {"Finance/Taxes/a.txt", "finance\\taxes/", nullptr, true},
      {"Finance/2024/a.txt", "Finance", nullptr, false},
      {"Finance/2024/a.txt", "Finance", &list, true},
      {"Finance/2024/a.txt", "Finance", &strict, false},
      {"Finance/a.txt", "Finance/2024", &list, false},
      {"Finance/a.txt", "Other", &list, true},
      {"Downloads/a.txt", "Other", &list, false},
      {"a.txt", "Finance", &list, false},
  };
  for (const auto& [file, target, constraint, is_filed] : rows) {
    // The row for "gone.txt" matches no file, so it must neither be counted nor be left in place.
    std::vector<SortingPlan> plan{row(file, target), row("gone.txt", target)};
    std::vector<LeftInPlaceItem> left;
    // The second file lies in a subfolder, so that even the case of "a.txt" gives a count of 0
    // rather than no answer.
    const Files files{input_file(file), input_file("Somewhere/b.txt")};
    EXPECT_EQ(leave_already_filed(plan, left, files, constraint), is_filed ? 1u : 0u)
        << file << " " << target;
    if (is_filed) {
      EXPECT_THAT(left,
                  ElementsAre(LeftInPlaceItem{file, Sentence(kAlreadyFiled), std::string("/in/") + file}));
    }
  }
  std::vector<SortingPlan> plan{row("a.txt", "A")};
  std::vector<LeftInPlaceItem> left;
  // With no file in a subfolder nothing can be filed already, and the result is none instead of 0.
  // A caller can tell the two apart.
  EXPECT_EQ(leave_already_filed(plan, left, Files{input_file("a.txt")}, nullptr), std::nullopt);
}

}  // namespace
}  // namespace quorva
