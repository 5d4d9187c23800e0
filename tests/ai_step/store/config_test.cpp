/*
 * Saving the settings of the step: what is tidied, what is refused, and that a refusal leaves the
 * stored settings alone. The last test is about stored runs that can't be read. The tests change
 * `settings`, call `save`, and look at what it returns or at the status.
 */
#include "tests/ai_step/with_space.h"

namespace quorva::ai_step {
namespace {

using Config = WithSpace;

TEST_F(Config, IsTidiedWhenItIsSaved) {
  settings.prompt = "  By client. \n";
  // The first two are one folder once dots, slashes and case are evened out, the blank one is
  // dropped, and `Work\..\Docs` is just `Docs`.
  settings.allowed_folders = {" Projects/./A/ ", "projects\\a", " ", "Work\\..\\Docs"};
  settings.fallback_folder = " .. ";
  settings.daily_file_cap = 99'999;
  settings.daily_token_cap = -5;
  const AiStepConfig saved = save();
  EXPECT_EQ(saved.prompt, "By client.");
  EXPECT_THAT(saved.allowed_folders, ElementsAre("Projects/A", "Docs"));
  EXPECT_EQ(saved.fallback_folder, "Needs Review");
  // Limits are drawn into their range, not refused: 99,999 becomes 5,000 and -5 becomes 1,000.
  EXPECT_EQ(std::pair(saved.daily_file_cap, saved.daily_token_cap), std::pair(5'000L, 1'000L));

  // A limit that isn't given keeps its stored value. The list still holds the four folders from
  // above, so 254 go in and 200 are kept.
  settings.daily_file_cap.reset();
  for (int i = 0; i < 250; ++i) settings.allowed_folders.push_back(std::to_string(i));
  EXPECT_EQ(save().daily_file_cap, 5'000);
  EXPECT_THAT(status().config.allowed_folders, SizeIs(200));
}

TEST_F(Config, FullPathsOfAllowedFoldersLeadIntoTheSpaceOrAreRefused) {
  const std::filesystem::path in = root;
  std::filesystem::create_directories(in / "Real/Bills");
  // Links are followed before the path is judged: `way in` lies outside but leads to `Real` in the
  // Space, while `way out` lies inside and leads out.
  std::filesystem::create_directory_symlink(in / "Real", sandbox.path() / "way in");
  std::filesystem::create_directory_symlink(sandbox.path(), in / "way out");
  settings.allowed_folders = {in / "Bills/2026/", in / "x/../Letters", sandbox.path() / "way in/Bills"};
  EXPECT_THAT(save().allowed_folders, ElementsAre("Bills/2026", "Letters", "Real/Bills"));

  // The root itself, also as `.`, is no folder within the Space and is refused like those outside.
  for (const std::string& out : Texts{"/etc", "../x", "a/../../x", "C:\\Work", "/", root, "."}) {
    settings.allowed_folders = {"Bills", out};
    EXPECT_REFUSED(save(), out) << out;
  }
  settings.allowed_folders = {in / "way out/Elsewhere"};
  EXPECT_REFUSED(save(), "way out/Elsewhere");
  EXPECT_THAT(status().config.allowed_folders, SizeIs(3));
}

TEST_F(Config, ARefusedSaveChangesNothing) {
  const std::string before = json::to_json_string(status());
  EXPECT_REFUSED(step.set_config(space.id, {.enabled = true, .prompt = " "}), "AI_STEP_PROMPT_REQUIRED");
  // No batch has been approved yet, which automatic apply requires.
  EXPECT_REFUSED(step.set_config(space.id, {.auto_apply = true}), "AI_STEP_AUTO_APPLY_NEEDS_APPROVAL");
  EXPECT_REFUSED(step.set_config("gone", settings), "AI_STEP_SPACE_NOT_FOUND");
  EXPECT_EQ(json::to_json_string(status()), before);
}

TEST_F(Config, ARunThatCannotBeReadIsNone) {
  model_says("{'*': 'Letters'}");
  const std::string first = preview({"a.txt"}).run_id, second = preview({"a.txt"}).run_id;
  // Cuts the JSON off in the middle. The run must then be missing from the list, without keeping
  // the first one from being listed.
  Connection(db).run("UPDATE ai_step_runs SET preview_json = substr(preview_json, 1, 99) WHERE id = ?1",
                     second);
  EXPECT_REFUSED(step.apply({second}, run), "AI_STEP_RUN_NOT_FOUND");
  EXPECT_THAT(list_ai_step_runs(*db, space.id, {}, 9),
              ElementsAre(testing::Field(&AiStepRunSummary::run_id, first)));
}

}  // namespace
}  // namespace quorva::ai_step
