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

  void add_files(size_t count) {
    for (size_t n = 0; n < count; ++n) request.files.push_back(input_file(fmt::format("{:04}.txt", n)));
  }

  ModelServer server;
  Sandbox home;
  std::shared_ptr<Database> db = Database::open(home / "quorva.db", std::nullopt);
  Tokens tokens{home / "auth.json", "", nullptr};
  AnalyticsService analytics;
  const bool is_addressed = (replace_endpoints("ollama=" + server.url("ollama")), true);
  LLMService models{tokens};
  PreviewRequest request{.files = {}, .prompt = "By topic", .unmatched_fallback = {}};
};

std::vector<std::string> places(const SortingResult& result) {
  std::vector<std::string> rows;
  for (const SortingPlan& row : result.sorting_plan)
    rows.push_back(*row.source_path + " > " + row.target_folder);
  return rows;
}

// A run whose reports are kept.
struct WatchedRun {
  std::vector<json::Value> events;
  TaskList tasks;
  const Run run = tasks.start(
      "sort", [this](std::string_view, std::string payload) { events.push_back(json::parse(payload)); });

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
  play({"return plan(files.map((file) => row(file, file.fileId < '0060' ? 'Old' : 'New')));"});
  WatchedRun watched;
  const SortingResult result = preview(watched.run);

  EXPECT_THAT(result.sorting_plan, SizeIs(120));
  EXPECT_EQ(result.sorting_plan[60], (SortingPlan{"0060.txt", "New", {}, "It fits.", {}, "/in/0060.txt"}));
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
  EXPECT_THAT(watched.all("filesProcessed"), SizeIs(121));
  EXPECT_THAT(watched.all("taskId"), ElementsAre(R"("sort")"));
}

}  // namespace
}  // namespace quorva
