/*
 * Drives the planner that first has a model design a folder tree and then asks it, ten files at a
 * time, where the files go. The replies are mostly small scripts that run on the request itself,
 * so they can name the very files they were asked about. A case fills sort, sets the replies,
 * calls plan, and checks the outcome and often the questions that reached the server. The last
 * cases leave questions unanswered to see what remains after a failure or a stop.
 */
#include "sort/planners/tree_planner.h"

#include <fmt/format.h>
#include <gmock/gmock.h>

#include <future>
#include <regex>

#include "sort/plan/input_files.h"
#include "tests/sort/input_file.h"
#include "tests/sort/with_model.h"

namespace quorva {
namespace {

using testing::AllOf;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::SizeIs;
using testing::StartsWith;
using testing::UnorderedElementsAre;

// What a model can use to answer: the files that it is asked about, and a plan for some of them.
constexpr const char* kModel = R"js(
  const files = (request.text.split("Files:\n")[1] ?? "").split("\nSorting Prompt:")[0].split("\n").filter(Boolean).map(JSON.parse);
  const row = ({ fileId }, targetFolder = "Letters") => ({ file: fileId, targetFolder, reason: "It fits." });
  const plan = (sortingPlan, leftInPlace = []) => JSON.stringify({ sortingPlan, leftInPlace });
)js";
// Puts every file of the question into Letters, the default folder of row.
constexpr const char* kGood = "return plan(files.map((file) => row(file)))";

class TreePlannerTest : public WithModel {
 protected:
  using Run = quorva::Run;  // Not that of the test itself.

  // Each reply is for the next question that contains its first text. The last one is for all from then on.
  void play(const std::vector<std::pair<std::string, std::string>>& replies) {
    json::Value::Array script;
    // Taken by reference, since the last reply is recognised by its address below; a copy would
    // never equal it, and no reply would be kept for later questions.
    for (const auto& [question, reply] : replies) {
      script.push_back(
          reply == "never"
              ? json::Value::Object{{"contains", question}, {"wait", "for ever"}}
              : json::Value::Object{{"contains", question},
                                    {"always", &reply == &replies.back().second},
                                    {"compute", fmt::format("(request) => {{ {} {} }}", kModel, reply)}});
    }
    server.play(json::to_json_string(script));
  }

  void add_files(size_t count) {
    for (size_t n = 0; n < count; ++n) sort.files.push_back(input_file(fmt::format("{:04}.txt", n)));
  }

  PlannedSortOutcome plan(const Run& run = Run()) { return plan_taxonomy_then_assign(sort, 10, models, run); }

  // "3: 10" for ten files of the third chunk, in the order in which they were asked.
  std::vector<std::string> questions() {
    // Goes through the requests of earlier plans in the same case too. One without the line about
    // its batch is taken for the design of the tree.
    std::vector<std::string> texts;
    const std::regex place(R"(CONTEXT: Batch (\d+) of \d+\. Sorting (\d+) files)");
    for (const ModelRequest& request : server.requests()) {
      std::smatch found;
      texts.push_back(std::regex_search(request.body, found, place) ? found.str(1) + ": " + found.str(2)
                                                                    : "tree");
    }
    return texts;
  }

  SortToPlan sort{.files = {}, .contexts = {}, .prompt = "By topic", .language = "English", .folders = {}};
};

std::vector<std::string> files_of(const PreviewRunState& plan) {
  std::vector<std::string> files;
  for (const SortingPlan& row : plan.rows) files.push_back(*row.source_path);
  return files;
}

TEST_F(TreePlannerTest, FilesGoIntoTheTreeThatWasDesignedForThem) {
  add_files(35);
  std::vector<std::string> events;
  TaskList tasks;
  const Run run =
      tasks.start("sort", [&](auto, std::string payload) { events.push_back(std::move(payload)); });
  // 35 files make chunks of 10, 10, 10 and 5. The second is held back by its wait, yet the rows
  // must come out in the order of the files. The empty text fits any question, so it stands last.
  play({{"Design the complete folder taxonomy", R"(return '{"folders": ["Letters", "Taxes/{year}"]}')"},
        {"Batch 2 of",
         "return { ...{ text: plan(files.map((file) => row(file, 'Taxes/2024'))) }, wait: 200 }"},
        {"", "return plan(files.map((file, n) => row(file, n ? 'Letters/Old' : 'Travel')))"}});
  const auto planned = std::get<PlannedSort>(plan(run));

  // "{year}" is turned into YEAR, and since the model named no folder for unclear files,
  // Uncategorized is added.
  EXPECT_THAT(planned.taxonomy, ElementsAre("Letters", "Taxes/YEAR", "Uncategorized"));
  EXPECT_TRUE(planned.taxonomy_designed);
  ASSERT_THAT(planned.plan.rows, SizeIs(35));
  std::vector<std::string> folders;
  for (size_t n = 0; n < 35; ++n) {
    EXPECT_EQ(planned.plan.rows[n].source_path, "/in" + fmt::format("/{:04}.txt", n));
    folders.push_back(planned.plan.rows[n].target_folder);
  }
  EXPECT_EQ(folders[0], "Travel") << "The preview looks after these folders.";
  EXPECT_EQ(folders[1], "Letters/Old");
  EXPECT_EQ(folders[10], "Taxes/2024");

  EXPECT_THAT(questions(), UnorderedElementsAre("tree", "1: 10", "2: 10", "3: 10", "4: 5"));
  EXPECT_THAT(question(), AllOf(HasSubstr(":\n  \"Letters\"\n  \"Taxes/YEAR\"\n  \"Uncategorized\"\n"),
                                HasSubstr("goes into \"Uncategorized\"")));
  // One event comes before the first answer and one after each of the four chunks.
  ASSERT_THAT(events, SizeIs(5));
  EXPECT_THAT(events.front(), AllOf(HasSubstr(R"("filesProcessed":0,"totalFiles":35,"status":"batched")"),
                                    HasSubstr(R"("feed":[],"currentBatch":1,"totalBatches":4,"skipped":0)")));
  EXPECT_THAT(events.back(),
              HasSubstr(R"("feed":[{"file":"0000.txt","target":"Travel"},{"file":"0001.txt")"));
}

TEST_F(TreePlannerTest, WithoutATreeTheSortMustBePlannedInAnotherWay) {
  add_files(20);
  const auto reason = [&] { return std::get<PlannerUnavailable>(plan()).reason; };
  answer("I can't.");
  EXPECT_EQ(reason(), "taxonomy rejected: unparseable");
  answer(R"({"folders": ["All"]})");
  EXPECT_EQ(reason(), "taxonomy rejected: too_few_folders");
  server.play(R"([{"status": 500}])");
  EXPECT_THAT(reason(), StartsWith("taxonomy call failed: Request failed: Server error 500"));
  // This one name makes the listing too large, which is found before anything is sent: the
  // questions stay at the three from above. That count also shows that a failed design is not
  // asked for again.
  sort.files.push_back(input_file(std::string(960'000, 'a')));
  EXPECT_THAT(reason(), StartsWith("taxonomy listing too large (24"));
  EXPECT_THAT(questions(), SizeIs(3));
}

TEST_F(TreePlannerTest, AGrownArchiveNeedsNone) {
  add_files(11);
  // The loop makes one folder more than kMostSubfolders, and the planner then declines without
  // asking.
  for (size_t n = 0; n <= kMostSubfolders; ++n) sort.existing_folders.push_back(std::to_string(n));
  EXPECT_TRUE(std::holds_alternative<PlannerUnavailable>(plan()));
  EXPECT_THAT(questions(), IsEmpty());
}

TEST_F(TreePlannerTest, APersonsFoldersAreTheTree) {
  add_files(11);
  sort.folders =
      FolderConstraint{.folders = {"Work", "Home"}, .fallback = "Home", .notes = {{"Work", "Bills"}}};
  play({{"", "return plan(files.map((file) => row(file, 'Elsewhere')))"}});
  const auto planned = std::get<PlannedSort>(plan());
  EXPECT_FALSE(planned.taxonomy_designed);
  EXPECT_EQ(planned.plan.rows[0].target_folder, "Elsewhere");
  EXPECT_THAT(questions(), UnorderedElementsAre("1: 10", "2: 1"));
  EXPECT_THAT(question(), AllOf(HasSubstr(":\n  \"Work\" is for Bills\n  \"Home\"\n"),
                                HasSubstr("one level below them")));
}

TEST_F(TreePlannerTest, TheFolderForWhatIsUnclearMayComeFromTheWish) {
  add_files(11);
  sort.prompt = "Top-level folders:\n- Work\n- Home\n- To review";
  play({{"Design", R"(return '{"folders": ["Travel", "Work/Bills"]}')"}, {"", kGood}});
  const auto planned = std::get<PlannedSort>(plan());
  // The roots of the wish come first, though the model left out Home and To review. Travel is
  // dropped because it lies under none of them, Work/Bills stays, and no Uncategorized is added.
  EXPECT_THAT(planned.taxonomy, ElementsAre("Work", "Home", "To review", "Work/Bills"));
  EXPECT_THAT(question(), HasSubstr("goes into \"To review\""));
}

// One chunk of ten files, and what becomes of them with a model that does not do as it was told.
TEST_F(TreePlannerTest, WhateverAModelAnswersAUsablePlanComesOut) {
  // Rows, files left in place and skipped files add up to 10 in each case. When a whole answer is
  // useless, the chunk is asked again as 6 and 4; when some files are missing, just those are
  // asked for again, as in "1: 10", "1: 3". What fails a second time is skipped. Repeated files
  // count once, and names that were not asked about are ignored.
  const struct {
    const char* what;
    std::vector<std::string> replies;
    size_t rows;
    size_t left_in_place;
    size_t skipped;
    std::vector<std::string> questions;
  } chunks[] = {
      {"as told", {kGood}, 10, 0, 0, {"1: 10"}},
      {"nonsense", {"return 'No.'"}, 0, 0, 10, {"1: 10", "1: 6", "1: 4"}},
      {"says nothing once", {"return ' '", kGood}, 10, 0, 0, {"1: 10", "1: 6", "1: 4"}},
      {"reaches its limit",
       {"return { text: plan([]), stop: 'length' }", kGood},
       10,
       0,
       0,
       {"1: 10", "1: 6", "1: 4"}},
      {"has no plan",
       {R"(return '{"sortingPlan": null, "leftInPlace": []}')", kGood},
       10,
       0,
       0,
       {"1: 10", "1: 6", "1: 4"}},
      {"forgets some once",
       {"return plan(files.slice(3).map((file) => row(file)))", kGood},
       10,
       0,
       0,
       {"1: 10", "1: 3"}},
      {"forgets one for ever",
       {"return plan(files.slice(1).map((file) => row(file)))"},
       9,
       0,
       1,
       {"1: 10", "1: 1"}},
      {"leaves some",
       {"return plan(files.slice(3).map((file) => row(file)), files.slice(0, 3).map((file) => row(file)))"},
       7,
       3,
       0,
       {"1: 10"}},
      {"repeats and invents",
       {"return plan([...files, ...files, { fileId: 'passwords.txt' }, { fileId: '../0001.txt' }].map((file) "
        "=> row(file)))"},
       10,
       0,
       0,
       {"1: 10"}},
  };
  add_files(10);
  sort.folders = FolderConstraint{.folders = {"Letters"}, .fallback = "Letters"};
  for (const auto& chunk : chunks) {
    SCOPED_TRACE(chunk.what);
    std::vector<std::pair<std::string, std::string>> replies;
    for (const std::string& reply : chunk.replies) replies.emplace_back("", reply);
    play(replies);
    const size_t asked_before = questions().size();
    const PreviewRunState planned = std::get<PlannedSort>(plan()).plan;
    EXPECT_THAT(planned.rows, SizeIs(chunk.rows));
    EXPECT_THAT(planned.left_in_place, SizeIs(chunk.left_in_place));
    EXPECT_EQ(planned.skipped, chunk.skipped);
    std::vector<std::string> asked = questions();
    // The server keeps the questions of earlier rows, so those are cut off before comparing.
    asked.erase(asked.begin(), asked.begin() + asked_before);
    EXPECT_EQ(asked, chunk.questions);
  }
}

// The second of eleven chunks never answers; what happens then ends all questions that are under way.
class BrokenOffTest : public TreePlannerTest {
 protected:
  BrokenOffTest() {
    // 105 files make ten full chunks and one of 5. Folders are given so that no question about the
    // tree comes first.
    add_files(105);
    sort.folders = FolderConstraint{.folders = {"Letters"}, .fallback = "Letters"};
  }
  // A part holds finished chunks from the start up to the first gap. Chunk 2 is open, so chunk 1
  // alone counts, even where later ones were answered.
  static void expect_first_chunk(const PreviewRunState& part) {
    EXPECT_THAT(part.rows, SizeIs(10));
    EXPECT_EQ(part.files_done, 10u);
    EXPECT_EQ(part.batches_done, 1u);
  }
};

TEST_F(BrokenOffTest, AFailureKeepsWhatStandsBeforeTheFirstGap) {
  // Chunk 11 fails while chunk 2 still waits. The failure must end that wait, or the plan would
  // never return.
  play({{"Batch 2 of", "never"}, {"Batch 11 of", "return { status: 500 }"}, {"", kGood}});
  const auto failed = std::get<PlannerFailed>(plan());
  EXPECT_THAT(failed.error.text, StartsWith("Request failed: Server error 500"));
  expect_first_chunk(failed.part);
  server.wait_until_left();
}

TEST_F(BrokenOffTest, AStopEndsAllQuestionsAtOnce) {
  play({{"Batch 2 of", "never"}, {"Batch 4 of", "never"}, {"", kGood}});
  const Run run;
  // Planning waits for the model, so it needs its own thread while this one stops it. The run is
  // declared first and so outlives the future, whose destructor waits for the thread.
  auto outcome = std::async(std::launch::async, [&] { return plan(run); });
  server.wait_for_requests(11);
  run.stop("user");
  expect_first_chunk(std::get<PlannerCancelled>(outcome.get()).part);
  server.wait_until_left(2);
}

TEST_F(BrokenOffTest, AStopAlsoEndsTheDesignOfTheTree) {
  // Without given folders the tree is asked for first. That question hangs, no chunk is sent, and
  // so the part is empty.
  sort.folders.reset();
  play({{"", "never"}});
  const Run run;
  auto outcome = std::async(std::launch::async, [&] { return plan(run); });
  server.wait_for_requests(1);
  run.stop("user");
  EXPECT_EQ(std::get<PlannerCancelled>(outcome.get()).part, PreviewRunState());
  server.wait_until_left();
}

}  // namespace
}  // namespace quorva
