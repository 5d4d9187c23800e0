/*
 * Runs whole sort previews against a scripted model server and checks the plan, the questions
 * asked and the progress reported. play() loads replies written in JavaScript, preview() runs the
 * sort, and questions() and files_asked() read back what the server received. WatchedRun supplies
 * a run that keeps its reports. The server's record grows throughout a test, so a test with
 * several sorts must set the earlier questions apart.
 */
#include "sort/preview.h"

#include <fmt/format.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <future>
#include <set>

#include "db/settings.h"
#include "net/endpoints.h"
#include "tests/sandbox.h"
#include "tests/sort/input_file.h"
#include "tests/stand-ins/model_server.h"

namespace quorva {
namespace {

using namespace std::chrono_literals;
using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
using testing::SizeIs;

// What a test's model can use: the files that it is asked about, and a plan for some of them.
constexpr const char* kModel = R"js(
  const files = request.text.split("Files:\n")[1].split("\nSorting Prompt:")[0].split("\n").filter(Boolean).map(JSON.parse);
  const row = ({ fileId }, targetFolder = "Sorted") => ({ file: fileId, targetFolder, reason: "It fits." });
  const plan = (rows, more = {}) => JSON.stringify({ newFolders: [], sortingPlan: rows, ...more });
)js";

class PreviewTest : public testing::Test {
 protected:
  using Run = quorva::Run;  // Not that of the test itself.

  PreviewTest() {
    setenv("HOME", home.path().c_str(), 1);
    set_service_address(server.url("service"));
    tokens.use("token", std::nullopt);
    models.set_llm_strategy(LLMStrategy::kLocalOllama);
    models.ollama.set_ollama_model("llama3.2");
  }
  ~PreviewTest() override { replace_endpoints("service="); }

  // Each reply is the body of a function with `request` and what stands above. The last one is for all calls
  // from then on.
  void play(const std::vector<std::string>& replies, const char* path = "/api/generate") {
    json::Value::Array script;
    for (const std::string& reply : replies) {
      // The last reply is recognised by its address, not its text, so an equal reply earlier in
      // the list is still used just once. The loop must therefore go by reference. Doubled braces
      // in the format come out as single ones around the function body.
      script.push_back(
          json::Value::Object{{"path", path},
                              {"always", &reply == &replies.back()},
                              {"compute", fmt::format("(request) => {{ {} {} }}", kModel, reply)}});
    }
    server.play(json::to_json_string(script));
  }

  SortingResult preview(const Run& run = Run()) {
    return run_sort_preview(*db, models, analytics, request, run);
  }

  // Gives the message of an Error, or an empty string if the preview succeeds. Other exceptions
  // pass through.
  std::string failure(const Run& run = Run()) {
    try {
      preview(run);
      return "";
    } catch (const Error& error) {
      return error.what();
    }
  }

  // What was asked of the model, without the question which models there are.
  std::vector<std::string> questions() const {
    std::vector<std::string> texts;
    for (const ModelRequest& asked : server.requests()) {
      if (asked.method == "POST") texts.push_back(*json::parse(asked.body).text_at("/prompt"));
    }
    return texts;
  }

  // Reads the batch size from the wording of the question: "Batch 1 of 3. Sorting 50 files" gives
  // 50. The search starts at the CONTEXT line so that the same words earlier in the prompt don't
  // count, and 10 is the length of ". Sorting ".
  std::vector<size_t> files_asked() const {
    std::vector<size_t> counts;
    for (const std::string& question : questions())
      counts.push_back(
          std::stoul(question.substr(question.find(". Sorting ", question.find("CONTEXT: Batch")) + 10)));
    return counts;
  }

  // Four digits with leading zeros make text order the same as number order, which replies that
  // compare ids rely on.
  void add_files(size_t count) {
    for (size_t n = 0; n < count; ++n) request.files.push_back(input_file(fmt::format("{:04}.txt", n)));
  }

  // Members are built in this order, and later ones use earlier ones: the database and tokens need
  // the sandbox, and the endpoint needs the running server.
  ModelServer server;
  Sandbox home;
  std::shared_ptr<Database> db = Database::open(home / "quorva.db", std::nullopt);
  Tokens tokens{home / "auth.json", "", nullptr};
  AnalyticsService analytics;
  // The comma operator makes the call part of building the members, so the endpoint is replaced
  // before models is constructed. A call in the constructor's body would come after that.
  const bool is_addressed = (replace_endpoints("ollama=" + server.url("ollama")), true);
  LLMService models{tokens};
  PreviewRequest request{.files = {}, .prompt = "By topic", .unmatched_fallback = {}};
};

// Expects a source path in each row.
std::vector<std::string> places(const SortingResult& result) {
  std::vector<std::string> rows;
  for (const SortingPlan& row : result.sorting_plan)
    rows.push_back(*row.source_path + " > " + row.target_folder);
  return rows;
}

// A run whose reports are kept.
struct WatchedRun {
  // Both must stand before run, whose callback writes to events and is started by tasks. The
  // callback holds this, so the object has to stay where it was built.
  std::vector<json::Value> events;
  TaskList tasks;
  const Run run = tasks.start(
      "sort", [this](std::string_view, std::string payload) { events.push_back(json::parse(payload)); });

  // Lists the values a key takes over time, with equal neighbours merged and "-" for an event
  // without it. Batches 1, 1, 2 and then none give 1, 2, -. Values are JSON text, so strings keep
  // their quotes.
  std::vector<std::string> all(const char* key) const {
    std::vector<std::string> values;
    for (const json::Value& event : events) {
      const json::Value* value = event.find(key);
      std::string text = value ? json::to_json_string(*value) : "-";
      if (values.empty() || values.back() != text) values.push_back(std::move(text));
    }
    return values;
  }
};

TEST_F(PreviewTest, ALongSortIsPlannedBatchByBatchAndPagesSeeItGrow) {
  add_files(120);
  // Files 0 to 59 go to Old and the rest to New. The first batch of 50 thus knows only Old, and
  // New first appears in the second, so the third question lists both.
  play({"return plan(files.map((file) => row(file, file.fileId < '0060' ? 'Old' : 'New')));"});
  WatchedRun watched;
  const SortingResult result = preview(watched.run);

  EXPECT_THAT(result.sorting_plan, SizeIs(120));
  EXPECT_EQ(result.sorting_plan[60], (SortingPlan{"0060.txt", "New", {}, "It fits.", {}, "/in/0060.txt"}));
  // The replies name no new folders, and there are as many entries as rows, not one for each of
  // the two names.
  EXPECT_THAT(result.new_folders, SizeIs(120));
  EXPECT_THAT(
      questions(),
      ElementsAre(
          AllOf(HasSubstr("CONTEXT: Batch 1 of 3. Sorting 50 files out of 120"), Not(HasSubstr("EXISTING"))),
          HasSubstr("EXISTING FOLDERS — already created by previous batches in this sort. Stay consistent "
                    "across the whole sort:\n  Old\n\n"),
          AllOf(HasSubstr("Batch 3 of 3. Sorting 20 files"), HasSubstr(":\n  New\n  Old\n\n"))));
  EXPECT_THAT(watched.all("status"), ElementsAre(R"("batched")", R"("done")"));
  EXPECT_THAT(watched.all("currentBatch"), ElementsAre("1", "2", "3", "-"));
  // So many different values mean that progress moves within a batch, not in three jumps.
  EXPECT_THAT(watched.all("filesProcessed"), SizeIs(121));
  EXPECT_THAT(watched.all("taskId"), ElementsAre(R"("sort")"));
}

// One batch of ten files, and what becomes of them with a model that does not do as it was told.
TEST_F(PreviewTest, WhateverAModelAnswersAUsablePlanComesOut) {
  // Plans whatever files the question holds, so it also answers a repeat about fewer.
  const std::string good = "return plan(files.map((file) => row(file)))";
  // In each case rows, files left in place and skipped files add up to ten. A file both placed and
  // left counts as left, and invented or repeated rows add nothing.
  const struct {
    const char* what;
    std::vector<std::string> replies;
    size_t rows;
    size_t left_in_place;
    const char* skipped;
    // Files without an answer are asked about again: leaving out numbers 0, 4 and 8 gives 10, then
    // 3. Usable rows are kept, so five good ones leave 5 to ask. Constant nonsense gets three
    // tries at ten, then the batch is split into 6 and 4.
    std::vector<size_t> asked;  // How many files each question was about.
  } sorts[] = {
      {"as told", {good}, 10, 0, "0", {10}},
      {"talks",
       {"return 'Sure:\\n```json\\n' + plan(files.map((file) => row(file))) + '\\n```\\nAnything else?'"},
       10,
       0,
       "0",
       {10}},
      {"nonsense", {"return 'No.'"}, 0, 0, "10", {10, 10, 10, 6, 4}},
      {"says nothing", {"return ' '", good}, 10, 0, "0", {10, 10}},
      {"reaches its limit", {"return { text: plan([]), stop: 'length' }", good}, 10, 0, "0", {10, 10}},
      {"breaks off",
       {"return plan(files.map((file) => row(file))).slice(0, 300)", good},
       10,
       0,
       "0",
       {10, 10}},
      {"forgets some once",
       {"return plan(files.filter((_, n) => n % 4).map((file) => row(file)))", good},
       10,
       0,
       "0",
       {10, 3}},
      {"forgets one for ever", {"return plan(files.slice(1).map((file) => row(file)))"}, 9, 0, "1", {10, 1}},
      {"leaves some",
       {"return plan(files.slice(3).map((file) => row(file)), { leftInPlace: files.slice(0, 3).map(({ fileId "
        "}) => ({ file: fileId, reason: 'good' })) })"},
       7,
       3,
       "0",
       {10}},
      {"places and leaves",
       {"return plan(files.map((file) => row(file)), { leftInPlace: [{ file: files[0].fileId }] })"},
       9,
       1,
       "0",
       {10}},
      {"repeats rows",
       {"return plan([...files, ...files].slice(0, 13).map((file) => row(file)))"},
       10,
       0,
       "0",
       {10}},
      {"invents files",
       {"return plan([...files, { fileId: 'passwords.txt' }].map((file) => row(file)))"},
       10,
       0,
       "0",
       {10}},
      {"repeats one row",
       {"return plan(Array(40).fill(row(files[0])), { leftInPlace: [row(files[1])] })", good},
       10,
       0,
       "0",
       {10, 9}},
      {"begins anew",
       {"return plan(files.slice(0, 5).map((file) => row(file))).slice(0, -1) + "
        "',\"newFolders\":[],\"sortingPlan\":[]}'",
        good},
       10,
       0,
       "0",
       {10, 5}},
      {"answers a list", {"return '[1]'"}, 0, 0, "10", {10, 10}},
  };
  add_files(10);
  for (const auto& sort : sorts) {
    SCOPED_TRACE(sort.what);
    play(sort.replies);
    // The server still holds the questions of earlier sorts, so their count is taken before this
    // one and cut off below.
    const size_t before = files_asked().size();
    WatchedRun watched;
    const SortingResult result = preview(watched.run);
    EXPECT_THAT(result.sorting_plan, SizeIs(sort.rows));
    EXPECT_THAT(result.left_in_place, SizeIs(sort.left_in_place));
    // The last report carries the final count, as text because all() returns JSON.
    EXPECT_EQ(watched.all("skipped").back(), sort.skipped);
    std::vector<size_t> asked = files_asked();
    asked.erase(asked.begin(), asked.begin() + before);
    EXPECT_EQ(asked, sort.asked);
  }
}

}  // namespace
}  // namespace quorva
