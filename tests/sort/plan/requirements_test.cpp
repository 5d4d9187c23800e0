/*
 * Checks what is read out of the user's wish and how planned folders are held to it.
 * sort_requirements finds the required top-level folders, a review folder and whether file
 * contents are needed; meets_required_roots and restrict_to_required_roots then apply the folders.
 * Many of the examples come from the shared "requirements" cases.
 */
#include "sort/plan/requirements.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "tests/cases/cases.h"

namespace quorva {
namespace {

using testing::ElementsAre;
using testing::SizeIs;
using Names = std::vector<std::string>;
using MaybeText = std::optional<std::string>;

TEST(RequirementsTest, TheWishIsReadForFixedFoldersAndForContents) {
  for (const json::Value& row : cases("requirements", "sort_requirements")) {
    const SortRequirements required = sort_requirements(text(row, "prompt"));
    EXPECT_EQ(required.roots, read<Names>(row, "roots")) << json::to_json_string(row);
    EXPECT_EQ(required.review_root, read<MaybeText>(row, "review_root")) << json::to_json_string(row);
    EXPECT_EQ(required.content_required, flag(row, "content_required")) << json::to_json_string(row);
  }
}

TEST(RequirementsTest, TwentyFoldersAreAListAndOneMoreIsNone) {
  // The line added below is both the twenty-first entry, which makes the first list too long to
  // count, and a heading of its own, from which A and B are read.
  std::string prompt = "Top-level folders:\n";
  for (int i = 1; i <= 20; ++i) prompt += "- Folder " + std::to_string(i) + "\n";
  EXPECT_THAT(sort_requirements(prompt).roots, SizeIs(20));
  // But the search goes on behind the heading, not behind the list.
  EXPECT_THAT(sort_requirements(prompt + "- Primary folders\n- A\n- B").roots, ElementsAre("A", "B"));
}

TEST(RequirementsTest, APlannedFolderKeepsToThem) {
  for (const json::Value& row : cases("requirements", "meets_required_roots")) {
    EXPECT_EQ(meets_required_roots({read<Names>(row, "roots"), {}, false}, text(row, "folder")),
              flag(row, "is"))
        << json::to_json_string(row);
  }
  // Required folders come first and are added if absent, as B is here. "C" lies outside them, the
  // second "B/x" is a repeat, and "B//y" has an empty part, so all three go.
  EXPECT_THAT(restrict_to_required_roots({{"A", "B"}, {}, false}, {"B/x", "C", "A", "B/x", "B//y"}),
              ElementsAre("A", "B", "B/x"));
  // Without required folders the list passes through untouched, repeats included.
  EXPECT_THAT(restrict_to_required_roots({}, {"C", "C"}), ElementsAre("C", "C"));
}

}  // namespace
}  // namespace quorva
