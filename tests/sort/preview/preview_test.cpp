/*
 * Runs whole sort previews against a scripted model server, with a database in a sandboxed home
 * folder, and checks the plans, the questions the server received and the progress that was
 * reported. A test fills the request, gives the model's replies to play as JavaScript, runs the
 * sort through preview or failure, and reads the questions back. The server's log runs on through
 * a test, so later counts include earlier sorts. The database lasts as long: a sort that was
 * stopped or failed is taken up by the next preview of the same request, while a complete one
 * starts afresh. Replies must be set before the sort that needs them.
 */
#include "sort/preview/preview.h"
#include "sort/planners/planner.h"

#include <fmt/format.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <future>
#include <set>

#include "db/ledger/file_operations.h"
#include "db/ledger/sort_sessions.h"
#include "db/settings.h"
#include "llm/protocol/failures.h"
#include "net/endpoints.h"
#include "sort/plan/reasons.h"
#include "tests/sandbox.h"
#include "tests/sort/input_file.h"
#include "tests/stand-ins/model_server.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

using namespace std::chrono_literals;
using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::SizeIs;

// What a test's model can use: the files that it is asked about, and a plan for some of them.
constexpr const char* kModel = R"js(
  const files = request.text.split("Files:\n")[1].split("\nSorting Prompt:")[0].split("\n").filter(Boolean).map(JSON.parse);
  const row = ({ fileId }, targetFolder = "Sorted") => ({ file: fileId, targetFolder, reason: "It fits." });
  const plan = (rows, more = {}) => JSON.stringify({ newFolders: [], sortingPlan: rows, ...more });
)js";

// The request, the database and the server's log are members, so several previews in one test
// build on each other. A test that needs a clean count takes the length of the log first and
// subtracts it.
class PreviewTest : public testing::Test {
 protected:
  using Run = quorva::Run;  // Not that of the test itself.

  // Local and cloud sorts both end at the same server, under different addresses. Tests start with
  // the local model and change to the cloud by the strategy alone.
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
  void play(const std::vector<std::string>& replies, json::Value::Array other_replies = {}) {
    // The other replies come first in the script. A test can thus put a one-time error or a
    // different kind of answer ahead of the plans.
    json::Value::Array script = std::move(other_replies);
    for (const std::string& reply : replies) {
      // The text in contains keeps questions of other kinds, such as the one about the installed
      // models, from using up a plan. Comparing addresses finds the last reply even where several
      // have equal text. The reply goes in as an argument of format, so its own braces need no
      // doubling.
      script.push_back(
          json::Value::Object{{"contains", "Sorting Prompt: "},
                              {"always", &reply == &replies.back()},
                              {"compute", fmt::format("(request) => {{ {} {} }}", kModel, reply)}});
    }
    server.play(json::to_json_string(script));
  }

  // Without an argument the run is a fresh one that nobody can stop. Tests that stop or watch a
  // sort pass their own.
  SortingResult preview(const Run& run = Run()) { return run_sort_preview(*db, models, request, run); }

  // An empty string means that the sort went through, so a test can expect "" for success. The
  // plan itself is dropped, and an exception of another type than Error still ends the test.
  std::string failure(const Run& run = Run()) {
    try {
      preview(run);
      return "";
    } catch (const Error& error) {
      return error.what();
    }
  }

  // The questions for plans.
  std::vector<std::string> questions() const {
    std::vector<std::string> texts;
    for (const ModelRequest& asked : server.requests()) {
      // Questions about installed models, folder trees or pairs of folders lack this text and are
      // not counted here.
      if (asked.body.find("Sorting Prompt: ") == std::string::npos) continue;
      const json::Value body = json::parse(asked.body);
      // The local model gets its text under another key than the service. Any role but ollama is
      // read in the service's form.
      texts.push_back(*body.text_at(asked.role == "ollama" ? "/prompt" : "/user_prompt"));
    }
    return texts;
  }

  // Gives the number of files in each question for a plan, in the order asked. From "CONTEXT:
  // Batch 1 of 3. Sorting 50 files out of 120" it takes 50: the 10 skips ". Sorting " itself, and
  // stoul stops at the blank after the digits. The search begins at the context line, so that the
  // same words further up don't mislead it.
  std::vector<size_t> files_asked() const {
    std::vector<size_t> counts;
    for (const std::string& question : questions())
      counts.push_back(
          std::stoul(question.substr(question.find(". Sorting ", question.find("CONTEXT: Batch")) + 10)));
    return counts;
  }

  // Names have four digits, so comparing them as text agrees with their numbers, which scripts
  // rely on with '0060'. Counting starts at 0000 in each call and files are appended, so a second
  // call needs an emptied list to avoid equal names.
  void add_files(size_t count, const char* ending = "") {
    for (size_t n = 0; n < count; ++n)
      request.files.push_back(input_file(fmt::format("{:04}{}.txt", n, ending)));
  }

  // Members are built from top to bottom: the server must exist before its address is used, and
  // the sandbox before the files in it. They go in the reverse order, so this handle on the
  // database is released before the sandbox is.
  ModelServer server;
  Sandbox home;
  std::shared_ptr<Database> db = Database::open(home / "quorva.db", std::nullopt);
  Tokens tokens{home / "auth.json", "", nullptr};
  // A member only so that its initializer runs at this point, after the server is there and before
  // the LLMService is built. The comma expression throws away the result of the call and yields
  // true.
  const bool is_addressed = (replace_endpoints("ollama=" + server.url("ollama")), true);
  LLMService models{tokens};
  // "By topic" can't be settled by file types or dates, so a sort with this prompt needs its
  // model. Tests of what happens without one change the prompt.
  PreviewRequest request{.files = {}, .prompt = "By topic", .unmatched_fallback = {}};
};

// Expects that each row has a source path. Rows keep the order of the plan, so tests can compare
// them with ElementsAre.
std::vector<std::string> places(const SortingResult& result) {
  std::vector<std::string> rows;
  for (const SortingPlan& row : result.sorting_plan)
    rows.push_back(*row.source_path + " > " + row.target_folder);
  return rows;
}

// A run whose reports are kept.
struct WatchedRun {
  // The callback holds this and writes to events, so events must be declared before run, and the
  // object must stay where it was made.
  std::vector<json::Value> events;
  TaskList tasks;
  const Run run = tasks.start(
      "sort", [this](std::string_view, std::string payload) { events.push_back(json::parse(payload)); });

  // Lists how a key changed from event to event: equal neighbours count once, and an event without
  // the key gives "-". A value that comes back later is listed again. Values are JSON text, so
  // strings keep their quotes.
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
  // Batches hold 50 files, so 120 make 50, 50 and 20.
  add_files(120);
  play({"return plan(files.map((file) => row(file, file.fileId < '0060' ? 'Old' : 'New')));"});
  WatchedRun watched;
  const SortingResult result = preview(watched.run);

  EXPECT_THAT(result.sorting_plan, SizeIs(120));
  // Row 60 is the first in New. It lies in the second batch, so this also shows that the batches
  // are joined in the order of the files.
  EXPECT_EQ(result.sorting_plan[60],
            (SortingPlan{"0060.txt", "New", {}, Sentence("It fits."), {}, "/in/0060.txt"}));
  // There are 120 entries for two folders, so the list has one for each row and not one for each
  // folder.
  EXPECT_THAT(result.new_folders, SizeIs(120));
  // The second question knows Old alone, since the first batch ended at 0049. The second batch
  // runs from 0050 to 0099 and uses both, so the third question names both, in alphabetical order.
  EXPECT_THAT(questions(),
              ElementsAre(AllOf(HasSubstr("CONTEXT: Batch 1 of 3. Sorting 50 files out of 120"),
                                Not(HasSubstr("there already"))),
                          HasSubstr("there already, or planned for other files:\n  \"Old\"\n  Use"),
                          AllOf(HasSubstr("Batch 3 of 3. Sorting 20 files"),
                                HasSubstr(":\n  \"New\"\n  \"Old\"\n  Use"))));
  EXPECT_THAT(watched.all("status"), ElementsAre(R"("batched")", R"("done")"));
  EXPECT_THAT(watched.all("currentBatch"), ElementsAre("1", "2", "3", "-"));
  // Counts 121 changes of the value, so progress is told file by file. Reports for each batch
  // would give no more than a handful.
  EXPECT_THAT(watched.all("filesProcessed"), SizeIs(121));
  EXPECT_THAT(watched.all("taskId"), ElementsAre(R"("sort")"));
}

// One batch of ten files, and what becomes of them with a model that does not do as it was told.
TEST_F(PreviewTest, WhateverAModelAnswersAUsablePlanComesOut) {
  const std::string good = "return plan(files.map((file) => row(file)))";
  // Files without a usable row go into a further question. Where n % 4 is 0 the rows of 0, 4 and 8
  // are missing, hence 10 and then 3. Cut at 300 characters, the answer keeps 32 for its head and
  // four rows of 64 each, so six files are asked again. An answer that hit its limit isn't used at
  // all: the ten files are asked again as 6 and 4.
  const struct {
    const char* what;
    std::vector<std::string> replies;
    size_t rows;
    size_t left_in_place;
    const char* skipped;
    std::vector<size_t> asked;  // How many files each question was about.
  } sorts[] = {
      {"as told", {good}, 10, 0, "0", {10}},
      {"talks",
       {"return 'Sure:\\n```json\\n' + plan(files.map((file) => row(file))) + '\\n```\\nAnything else?'"},
       10,
       0,
       "0",
       {10}},
      {"says nothing", {"return ' '", good}, 10, 0, "0", {10, 10}},
      {"reaches its limit", {"return { text: plan([]), stop: 'length' }", good}, 10, 0, "0", {10, 6, 4}},
      {"breaks off",
       {"return plan(files.map((file) => row(file))).slice(0, 300)", good},
       10,
       0,
       "0",
       {10, 6}},
      {"forgets some once",
       {"return plan(files.filter((_, n) => n % 4).map((file) => row(file)))", good},
       10,
       0,
       "0",
       {10, 3}},
      {"forgets one for ever", {"return plan(files.slice(1).map((file) => row(file)))"}, 9, 0, "1", {10, 1}},
      {"forgets one, then says nothing",
       {"return plan(files.slice(1).map((file) => row(file)))", "return ''", "return ''", "return ''", good},
       10,
       0,
       "0",
       {10, 1, 1, 1, 1}},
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
  };
  add_files(10);
  // All rows share one request and one database. Each sort ends complete, which is why the next
  // begins with all ten files again.
  for (const auto& sort : sorts) {
    SCOPED_TRACE(sort.what);
    play(sort.replies);
    // The log still holds the questions of the earlier rows, so their number is kept and cut off
    // below.
    const size_t before = files_asked().size();
    WatchedRun watched;
    const SortingResult result = preview(watched.run);
    EXPECT_THAT(result.sorting_plan, SizeIs(sort.rows));
    // The sort itself adds files that got no answer, with a reason of its own. They are counted
    // apart from those that the model chose to leave: the file that is forgotten for ever gives 9
    // rows, 0 left by the model and 1 unanswered.
    const auto unanswered =
        std::ranges::count(result.left_in_place, Sentence(kNoAnswer), &LeftInPlaceItem::reason);
    EXPECT_EQ(result.left_in_place.size(), sort.left_in_place + unanswered);
    EXPECT_EQ(result.sorting_plan.size() + result.left_in_place.size(), 10u)
        << "Every file is accounted for.";
    // The last report counts, as files may be open in between and be answered in a later question.
    EXPECT_EQ(watched.all("skipped").back(), sort.skipped);
    std::vector<size_t> asked = files_asked();
    asked.erase(asked.begin(), asked.begin() + before);
    EXPECT_EQ(asked, sort.asked);
  }
}

TEST_F(PreviewTest, AnAnswerThatWasWatchedIsCompletedAndLookedAfterLikeAnyOther) {
  add_files(60);
  play({"return plan(files.map((file) => row(file, 'Asked')))"});
  // An answer as a page might have received it: a bare list after some words, with 58 of the 60
  // files. An empty target leaves the file where it is, and the slash after Watched has to go.
  json::Value::Array rows;
  for (int n = 0; n < 58; ++n) {
    rows.push_back(json::Value::Object{{"file", fmt::format("{:04}.txt", n)},
                                       {"targetFolder", n == 0 ? "" : "Watched/"},
                                       {"reason", n == 0 ? "Leave it." : ""}});
  }
  request.answer = "Here: " + json::to_json_string(rows);
  const SortingResult plan = preview();
  // Two files lack a row, and only they are asked about. The sums are 57 watched, 2 asked and 1
  // left, so 60.
  EXPECT_THAT(files_asked(), ElementsAre(2));
  EXPECT_EQ(std::ranges::count(plan.sorting_plan, "Watched", &SortingPlan::target_folder), 57);
  EXPECT_EQ(std::ranges::count(plan.sorting_plan, "Asked", &SortingPlan::target_folder), 2);
  EXPECT_THAT(plan.left_in_place,
              ElementsAre(LeftInPlaceItem{"0000.txt", Sentence("Leave it."), "/in/0000.txt"}));

  // An answer without any plan counts as none. All 60 files are asked about, as 50 and 10, after
  // the 2 from before.
  request.answer = "I can't do that.";
  EXPECT_THAT(preview().sorting_plan, SizeIs(60));
  EXPECT_THAT(files_asked(), ElementsAre(2, 50, 10));
}

// Six new folders, of which the model lists one.
TEST_F(PreviewTest, AListOfNewFoldersThatLacksSomeChangesNothing) {
  add_files(8);
  play({R"(const folders = ['Bills', 'Needs Review', 'Keep', 'Zu prüfen', '待处理', 'work'];
           return plan(files.map((file, n) => row(file, folders[n % 6])), { newFolders: ['Bills'] });)"});
  EXPECT_THAT(preview().sorting_plan, SizeIs(8));
  // One question means that the rows were accepted as they are. A list with one of the six folders
  // must not lead to a second one.
  EXPECT_THAT(files_asked(), ElementsAre(8));
}

TEST_F(PreviewTest, AModelWritesAPlanInAFormOfItsOwnOnceMore) {
  add_files(3);
  // The key here is folder and not targetFolder, and the server writes this plan in the form that
  // bent names.
  const json::Value plan = json::parse(R"([{"file": "0000.txt", "folder": "Home/Gas"},
      {"file": "0001.txt", "folder": "Home"}, {"file": "0002.txt", "folder": "Work"}])");
  for (const char* form : {"with name and folder", "as lists of files under folders",
                           "as folders with their files", "as folders under files", "as a table", "as arrows",
                           "as levels", "as a tree", "as commands", "in words"}) {
    server.play(json::to_json_string(json::Value::Array{json::Value::Object{
        {"contains", "Sorting Prompt: "}, {"always", true}, {"plan", plan}, {"bent", form}}}));
    // The log runs on over all ten forms, so the requests of this round are counted from here.
    const size_t asked = server.requests().size();
    EXPECT_THAT(places(preview()),
                ElementsAre("/in/0000.txt > Home/Gas", "/in/0001.txt > Home", "/in/0002.txt > Work"))
        << form;
    // Three requests are the check of installed models, the answer in the odd form and one more to
    // have it rewritten.
    EXPECT_EQ(server.requests().size() - asked, 3u) << form << ": with the one about the installed models";
  }
  // This reply is for all calls, so the rewriting fails as well. The sort then ends with an error
  // and doesn't guess at the form.
  play({R"(return '{"Home": ["0000.txt"], "Work": ["0001.txt", "0002.txt"]}')"});
  EXPECT_THAT(failure(), HasSubstr("choose another model")) << "It can't.";
}

TEST_F(PreviewTest, FilesThatAModelForgetsCostTheOthersNothing) {
  add_files(4);
  // In both modes the two rows that came must survive, although the model gives nothing usable for
  // the other two files however often it is asked.
  for (const bool in_background : {false, true}) {
    play({"return plan(files.slice(0, 2).map((file) => row(file, 'Letters')))", "return '?'", "return '?'",
          "return '?'", "return '?'", "return '?'"});
    request.in_background = in_background;
    EXPECT_THAT(preview().sorting_plan, SizeIs(2));
  }
}

TEST_F(PreviewTest, WhereARowMayMeanAnyFileTheWishIsNotAboutOthers) {
  add_files(4);
  // In a scoped sort the wish is about some of the files. A row for '*' must not sweep the other
  // three into Sorted: they stay, with the reason that the wish doesn't cover them.
  request.scoped = true;
  play({"return plan([row(files[0])])", "return plan([{ file: '*', targetFolder: 'Sorted' }])"});
  const SortingResult result = preview();
  EXPECT_THAT(result.sorting_plan, SizeIs(1));
  ASSERT_THAT(result.left_in_place, SizeIs(3));
  for (const LeftInPlaceItem& item : result.left_in_place) EXPECT_EQ(item.reason, Sentence(kUnmatched));
}

TEST_F(PreviewTest, AFileWhoseNameIsNoTextSaysSoWhateverTheModelDoesWithIt) {
  // U+FFFD is the character that stands in for bytes which are no valid text, so the second name
  // can't be the true name on disk.
  request.files = {input_file("plan.txt"), input_file("caf\uFFFD.txt")};
  const std::string odd = "const odd = files.find(({ fileId }) => fileId.startsWith('caf'));";
  const std::string others = "const others = files.filter((file) => file !== odd).map((file) => row(file));";
  // The model places the odd file, forgets it, or leaves it with a reason of its own. The outcome
  // is the same each time, and the reason about the name replaces the model's.
  for (const std::string reply : {"return plan(files.map((file) => row(file)))", "return plan(others)",
                                  "return plan(others, { leftInPlace: [{ file: odd.fileId, reason: "
                                  "'already filed' }] })"}) {
    play({odd + others + reply});
    const SortingResult result = preview();
    EXPECT_THAT(result.sorting_plan, SizeIs(1)) << reply;
    ASSERT_THAT(result.left_in_place, SizeIs(1)) << reply;
    EXPECT_EQ(result.left_in_place[0].reason, Sentence(kNameIsNoText)) << reply;
  }
}

TEST_F(PreviewTest, AModelThatOnlyRefusesIsQuoted) {
  add_files(10);
  // "[1]" is valid JSON but no plan, so it has to be quoted just like plain words.
  for (const std::string words : {"No.", "[1]"}) {
    play({"return '" + words + "'"});
    EXPECT_THAT(failure(), HasSubstr("It says: " + words));
  }
  // Two sorts with two questions each: a useless answer gets one more try before the sort fails.
  EXPECT_THAT(files_asked(), ElementsAre(10, 10, 10, 10));
  // An answer of blanks alone has nothing to quote, so the error says that instead.
  EXPECT_THAT(std::string(no_plan_error("\n").what()), HasSubstr("it is empty"));
}

TEST_F(PreviewTest, AStoppedSortGoesOnWhereItStopped) {
  // Fills the request with the same 120 names and sizes but another time of change, which the
  // stamps in the plan show later.
  const auto scan_at = [&](const char* time) {
    request.files.clear();
    for (int n = 0; n < 120; ++n)
      request.files.push_back(input_file(fmt::format("{:04}.txt", n), {{"size", 5}, {"modifiedAt", time}}));
  };
  scan_at("1700000000");
  // The first batch is answered in full, one file being left in place. The second answer begins
  // and then falls silent, so the sort hangs there until it is stopped.
  play(
      {"return plan(files.slice(1).map((file) => row(file)), { leftInPlace: [{ file: files[0].fileId, "
       "reason: 'Good.' }] })",
       "return { text: ['{'], end: 'silence' }"});
  const Run run;
  // The sort blocks, so it needs a thread of its own. The run is declared before the future and
  // thus outlives the thread that refers to it.
  auto sort = std::async(std::launch::async, [&] { return failure(run); });
  // Waiting for the third request makes sure that the first batch is done and the second under
  // way. An earlier stop would leave less to go on from.
  server.wait_for_requests(3);  // With the one about the installed models.
  run.stop("stop");
  EXPECT_EQ(sort.get(), "SORT_CANCELLED");

  scan_at("1709251200");  // All were edited meanwhile.
  play({"return plan(files.map((file) => row(file)))"});
  const SortingResult result = preview();
  // The first two are from the stopped sort. The next one asks about the remaining 70 files as 50
  // and 20, although all files have changed since.
  EXPECT_THAT(files_asked(), ElementsAre(50, 50, 50, 20));
  const auto planned_as = [&](const char* time) {
    return std::ranges::count(result.sorting_plan, FileStamp{5, time}, &SortingPlan::file_stamp);
  };
  // Rows that were kept have the stamp from the time they were planned. With one of the first 50
  // left in place that makes 49, and 70 new ones make 119.
  EXPECT_EQ(planned_as("1700000000"), 49);
  EXPECT_EQ(planned_as("1709251200"), 70);
  EXPECT_THAT(result.sorting_plan, SizeIs(119));
  EXPECT_THAT(result.left_in_place,
              ElementsAre(LeftInPlaceItem{"0000.txt", Sentence("Good."), "/in/0000.txt"}));

  preview();  // That one was complete, so this one is new.
  // Four questions from before and three for a whole new sort of 50, 50 and 20.
  EXPECT_THAT(files_asked(), SizeIs(7));
}

TEST_F(PreviewTest, AFailureIsToldAndKeepsWhatIsPlanned) {
  const struct {
    LLMStrategy strategy;
    const char* reply;
    const char* failure;
  } sorts[] = {
      {LLMStrategy::kCloud, "return { status: 429 }", "Rate limited, retry after 60s"},
      {LLMStrategy::kLocalOllama, "return { status: 500, body: 'out of memory' }",
       "Request failed: 500 Internal Server Error: out of memory"},
  };
  const std::string good = "return plan(files.map((file) => row(file)))";
  add_files(60);
  // The third binding is called text because a binding named failure would hide the method that is
  // called below.
  for (const auto& [strategy, reply, text] : sorts) {
    models.set_llm_strategy(strategy);
    // The first batch succeeds and the second fails, so there is something to keep when the error
    // comes.
    play({good, reply});
    EXPECT_EQ(failure(), text);
    play({good});
    EXPECT_THAT(preview().sorting_plan, SizeIs(60));
    EXPECT_EQ(files_asked().back(), 10u);
  }
  // LM Studio has room for few files at first, and words of its own for that.
  play(
      {"return files.length > 15 ? { status: 400, body: 'Trying to keep the first 4603 tokens' } : "
       "plan(files.map((file) => row(file)))"});
  EXPECT_THAT(preview().sorting_plan, SizeIs(60));
  // Each refusal halves the batch: 50, 25, then 12, which is below the limit of 15. The size then
  // holds, and 60 files make five batches of 12.
  EXPECT_EQ(files_asked().back(), 12u);

  // A stream that fails is tried once more in one piece.
  play({"return { status: 500 }", good});
  EXPECT_THAT(preview().sorting_plan, SizeIs(60));
}

TEST_F(PreviewTest, ASortWithoutItsModelFailsAtOnce) {
  // The request has no files, so what counts is the check of the installed models. If the list
  // can't be had, the sort goes on. A name without a tag matches the one with latest, and
  // llama3:8b passes where llama3:70b is there. Without any such name the error lists what is
  // installed, or says that nothing is.
  const struct {
    const char* tags;
    const char* model;
    const char* failure;
  } rows[] = {
      {R"({"status":500})", "llama3", ""},
      {R"({"body":"{\"models\":[{\"name\":\"llama3:latest\"}]}"})", "llama3", ""},
      {R"({"body":"{\"models\":[{\"name\":\"llama3:70b\"}]}"})", "llama3:8b", ""},
      {R"({"body":"{\"models\":[{\"name\":\"a\"},{\"name\":\"b\"}]}"})", "llama3",
       "Provider unavailable: Ollama model 'llama3' isn't installed. Run `ollama pull llama3` in a terminal, "
       "or choose an "
       "installed model in Settings → AI. Installed models: a, b."},
      {R"({"body":"{}"})", "llama3",
       "Provider unavailable: Ollama model 'llama3' isn't installed. Run `ollama pull llama3` in a terminal, "
       "or choose an "
       "installed model in Settings → AI. No Ollama models are installed yet."},
  };
  for (const auto& [tags, model, text] : rows) {
    // One entry, which answers the question about the installed models.
    server.play(fmt::format("[{}]", tags));
    models.ollama.set_ollama_model(model);
    EXPECT_EQ(failure(), text);
  }
}

TEST_F(PreviewTest, ModelsReadInFilesOnlyWhenThePersonLetsThem) {
  // The word secret stands in all places from which contents could reach a question: the file on
  // disk, both spellings of the preview, the summary and the names found earlier. One search for
  // it covers them all.
  home.write("known.txt", "secret on disk");
  for (const char* name : {"a.txt", "known.txt"}) {
    request.files.push_back(json::Value::Object{{"path", (home / name).native()},
                                                {"name", name},
                                                {"contentPreview", "secret preview"},
                                                {"content_preview", "secret preview"},
                                                {"summary", "secret summary"}});
  }
  // Read before that was switched off.
  Connection(*db).run(
      "INSERT INTO entities (id, kind, name, source_file_path, created_at, updated_at)"
      " VALUES ('1', 'person', 'secret person', '', '', '')");
  Connection(*db).run(
      "INSERT INTO entity_mentions (entity_id, source_file_path, created_at) VALUES ('1', ?, '')",
      (home / "a.txt").native());
  request.rename_files = true;
  play({"return plan(files.map((file) => row(file)))"});
  // Reading is allowed by "true" and "1" alone. An empty value, capitals and other words all mean
  // no, so doubt falls on the side of privacy.
  const struct {
    const char* setting;
    bool may_read;
  } rows[] = {{"", false}, {"TRUE", false}, {"yes", false}, {"true", true}, {"1", true}};
  for (const auto& [setting, may_read] : rows) {
    write_setting(*db, "content_analysis_enabled", setting);
    preview();
    // The last question belongs to the setting just written, since each preview before it was
    // complete and a new one asks again.
    EXPECT_EQ(questions().back().find("secret") != std::string::npos, may_read) << setting;
    for (const char* words : {"secret on disk", "secret person"})
      EXPECT_EQ(questions().back().find(words) != std::string::npos, may_read) << setting << words;
  }
  // Though it may read, the person wants this sort by names alone.
  for (json::Value& file : request.files)
    file.get<json::Value::Object>()->insert({{"allowFilenameOnly", true}, {"contentRequired", false}});
  preview();
  EXPECT_THAT(questions().back(), Not(HasSubstr("secret")));
}

TEST_F(PreviewTest, EqualNamesInTwoFoldersStayApart) {
  // Pages need not tell the folders.
  for (const char* place : {"one/plan.txt", "two/plan.txt", "odd \"name\"\n.txt", "bad \xff.txt"})
    request.files.push_back(
        json::Value::Object{{"path", std::string("/in/") + place},
                            {"name", std::string(place).substr(std::string(place).rfind('/') + 1)}});
  // Besides one good row for each file there is one for plan.txt, which fits two files, and one
  // for a path that is not in the request. Neither may change anything.
  play(
      {"return plan([...files.map((file, n) => row(file, 'F' + n)), row({ fileId: 'plan.txt' }), row({ "
       "fileId: '/etc/passwd' })])"});
  // The name with the invalid byte gets no row, although the model may have placed it. Quotes and
  // a line break in a name do no harm.
  EXPECT_THAT(places(preview()),
              ElementsAre("/in/one/plan.txt > F0", "/in/two/plan.txt > F1", "/in/odd \"name\"\n.txt > F2"));
}

TEST_F(PreviewTest, NoPlanLeadsOutOfTheFolder) {
  // The backslashes are unescaped twice, by C++ and by JavaScript, so four of them here are one in
  // the model's answer.
  const char* targets[] = {"..", "A/../../B", "..\\\\..\\\\B", "", "/", "A//B", "/etc", "C:\\\\B"};
  // One file for each target, so that the number in a file's name tells which target it got.
  add_files(std::size(targets));
  play({fmt::format("const targets = [{}]; return plan(files.map((file, n) => row(file, targets[n])))", [&] {
    std::string list;
    for (const char* target : targets) list += fmt::format("'{}',", target);
    return list;
  }())});
  // Targets that climb with .. or name no folder give no row. In the others an empty level, a
  // leading slash or a drive is dropped, which makes them relative: A//B becomes A/B, and /etc
  // becomes etc.
  EXPECT_THAT(places(preview()), ElementsAre("/in/0005.txt > A/B", "/in/0006.txt > etc", "/in/0007.txt > B"));
}

TEST_F(PreviewTest, TheServiceOfThisComputerIsAskedLikeALocalModel) {
  add_files(60);
  models.set_llm_strategy(LLMStrategy::kCloud);
  play({"return plan(files.slice(1).map((file) => row(file))) + ' I hope that helps.'",
        "return plan(files.map((file) => row(file)))"});
  EXPECT_THAT(preview().sorting_plan, SizeIs(60));
  // The one file that the first batch lacks is asked for before the last ten.
  EXPECT_THAT(files_asked(), ElementsAre(50, 1, 10));
  // The first request is already the one for a plan, as the cloud has no question about installed
  // models ahead of it. Room for the answer grows with the batch: 50 files at 110 tokens and 1024
  // on top make 6524.
  EXPECT_EQ(json::parse(server.requests().front().body).count_at("/max_tokens"), 50 * 110 + 1024);
}

TEST_F(PreviewTest, AModelThatRefusesIsNotAskedForEver) {
  add_files(1000);
  play({"return \"I'm sorry, but I can't help with that.\""});
  EXPECT_THAT(failure(), HasSubstr("I'm sorry, but I can't help"));
  // 1000 files would make 20 batches of 50, so 40 allows two questions for each and no more.
  EXPECT_LE(questions().size(), 40u);
}

TEST_F(PreviewTest, APlanGoesOnOnlyWithTheSameModelThatKnowsAsMuch) {
  add_files(99);
  home.write("letter.txt", "Dear Ann");
  // The letter is the 100th file and falls into the second batch. Its contents exist on disk, so
  // that allowing the model to read can make a difference.
  request.files.push_back(
      json::Value::Object{{"path", (home / "letter.txt").native()}, {"name", "letter.txt"}});
  // Leaves 50 files planned as Old and the rest open, then sets replies that plan as New. The
  // number of Old rows in the next plan thus tells whether it went on, with 50, or began anew,
  // with 0.
  const auto stop_after_one_batch = [&] {
    play({"return plan(files.map((file) => row(file, 'Old')))", "return { text: ['{'], end: 'silence' }"});
    const size_t asked = server.requests().size();
    const Run run;
    auto sort = std::async(std::launch::async, [&] { return failure(run); });
    // Three more than before: the installed models, the first batch, and the second one that
    // hangs.
    server.wait_for_requests(asked + 3);
    run.stop("stop");
    EXPECT_EQ(sort.get(), "SORT_CANCELLED");
    play({"return plan(files.map((file) => row(file, 'New')))"});
  };
  const auto count_old = [](const SortingResult& plan) {
    return std::ranges::count(plan.sorting_plan, "Old", &SortingPlan::target_folder);
  };
  stop_after_one_batch();
  WatchedRun watched;
  EXPECT_EQ(count_old(preview(watched.run)), 50);
  // The pages also learn how many files were taken over.
  EXPECT_THAT(watched.all("resumed"), Contains("50"));

  stop_after_one_batch();
  // The saved rows came from another model, so none of them is used.
  models.ollama.set_ollama_model("llama3.2:1b");
  EXPECT_EQ(count_old(preview()), 0);

  // From now on it hears what is in them.
  stop_after_one_batch();
  write_setting(*db, "content_analysis_enabled", "true");
  EXPECT_EQ(count_old(preview()), 0);

  stop_after_one_batch();
  // The model and the settings are the same as in the stopped sort, so the wish to start over
  // decides alone.
  request.start_over = true;
  EXPECT_EQ(count_old(preview()), 0);
}

// The service on a computer where no model runs, from a certain question on.
TEST_F(PreviewTest, WithoutAModelFilesAreGroupedByTypeAndAWishIsNotFollowed) {
  add_files(60);
  models.set_llm_strategy(LLMStrategy::kCloud);
  const json::Value gone = json::parse(
      R"({"contains": "Sorting Prompt: ", "always": true, "status": 503,
          "body": "No language model answers on this computer. Choose a provider in Settings."})");
  // Lets the model answer the given number of questions and then be gone for good. The plans lack
  // always, so each is used once, and the error after them has it.
  const auto leave_after = [&](size_t questions) {
    json::Value::Array script;
    for (size_t n = 0; n < questions; ++n) {
      script.push_back(json::Value::Object{
          {"contains", "Sorting Prompt: "},
          {"compute",
           fmt::format("(request) => {{ {} return plan(files.map((file) => row(file))) }}", kModel)}});
    }
    script.push_back(gone);
    server.play(json::to_json_string(script));
  };
  const char* const refusal = "No language model answers on this computer. Choose a provider in Settings.";

  leave_after(0);
  // With "By topic" types are no substitute, so the sort fails with the service's own words.
  EXPECT_EQ(failure(), refusal);
  // This wish leaves open how to sort, so types will do. The message tells the person that no
  // model was used.
  request.prompt = "Organize these files logically";
  const SortingResult by_type = preview();
  EXPECT_EQ(by_type.message, Sentence(kNoModelUsed));
  EXPECT_THAT(places(by_type), AllOf(SizeIs(60), testing::Each(HasSubstr("> Documents"))));

  // It dies midway.
  leave_after(1);
  const SortingResult rest = preview();
  EXPECT_THAT(rest.message->text, HasSubstr("The language model stopped responding."));
  // The first 50 files keep the model's folder, and the last ten are sorted by type.
  EXPECT_THAT(places(rest),
              AllOf(SizeIs(60), Contains("/in/0000.txt > Sorted"), Contains("/in/0059.txt > Documents")));
  request.prompt = "By topic";
  leave_after(1);
  // With a wish that needs the model the same end midway is an error, but the first batch stays
  // saved.
  EXPECT_EQ(failure(), refusal);
  play({"return plan(files.map((file) => row(file)))"});
  const size_t asked = files_asked().size();
  EXPECT_THAT(preview().sorting_plan, SizeIs(60));
  // One question is enough for the ten that were left. A start from the beginning would need two.
  EXPECT_EQ(files_asked().size(), asked + 1) << "It didn't go on from there.";

  request.prompt = "Organize these files logically";
  // The message about a sort without a model would go unread here, so even this wish fails.
  request.in_background = true;  // Where nobody would see that.
  leave_after(0);
  EXPECT_EQ(failure(), refusal);
}

TEST_F(PreviewTest, NoModelIsAskedWhereTypesOrDatesDecide) {
  constexpr int64_t kWeek = 7 * 24 * 60 * 60;
  // One file for each week, so 60 weeks reach over more than one year and the dates do tell the
  // files apart.
  for (int64_t n = 1; n <= 60; ++n)
    request.files.push_back(
        input_file(fmt::format("{} a.txt", n), {{"modifiedAt", std::to_string(1'600'000'000 + n * kWeek)}}));
  play({"return plan(files.map((file) => row(file)))"});
  for (const char* wish : {"Sort by file type", "By year"}) {
    request.prompt = wish;
    const SortingResult result = preview();
    EXPECT_THAT(result.sorting_plan, SizeIs(60)) << wish;
    // Types and dates are what was asked for, so unlike a sort that had to do without its model
    // this one has no message.
    EXPECT_FALSE(result.message) << wish;
  }
  EXPECT_THAT(files_asked(), IsEmpty());

  // The prompt is still "By year", but the person's own words hold an exception that dates can't
  // decide, so the model has to be asked.
  request.own_words = "By year, but the invoices into Taxes";  // The one who retells it has lost that.
  preview();
  const size_t asked = files_asked().size();
  EXPECT_GT(asked, 0);

  // Without own words the prompt alone counts again, and the only thing that differs from the
  // earlier sort by year is the files.
  request.own_words = "";
  request.files.clear();
  add_files(60);  // All of one day: copies. Only their contents may tell more.
  preview();
  EXPECT_GT(files_asked().size(), asked);
}

TEST_F(PreviewTest, WhoeverWantsNoModelGetsAPlanThoughTheirsDoesNotAnswer) {
  add_files(60);
  // An answer for all requests, whatever they are about. Even the check of the installed models
  // would get this error.
  server.play(R"([{"status": 500, "always": true}])");
  request.prompt = "Organize these files logically";
  request.rename_files = true;  // A wish for types and dates alone would ask the model here.
  request.without_model = true;
  EXPECT_THAT(places(preview()), AllOf(SizeIs(60), testing::Each(HasSubstr("> Documents"))));
  // Not even the check of the installed models is made.
  EXPECT_THAT(server.requests(), IsEmpty());
}

TEST_F(PreviewTest, AServiceThatIsAwayFailsOnlyASortThatNeedsIt) {
  add_files(60);
  models.set_llm_strategy(LLMStrategy::kCloud);
  request.prompt = "Organize these files logically";

  // The wish could be met by types, yet an expired token is an error: the person can mend that,
  // and a silent substitute would hide it.
  play({"return { status: 401 }"});
  EXPECT_THAT(failure(), HasSubstr("Token expired")) << "Only a sign-in helps.";

  // Nothing is expected to listen on this port, so the connection itself fails and no status comes
  // back.
  set_service_address("http://127.0.0.1:1/");
  const SortingResult by_type = preview();
  EXPECT_EQ(by_type.message, Sentence(kServiceOutOfReach));
  EXPECT_THAT(places(by_type), AllOf(SizeIs(60), testing::Each(HasSubstr("> Documents"))));

  // In the background, or with a wish that needs a model, the same failure is reported and no plan
  // by type is made.
  request.in_background = true;
  EXPECT_THAT(failure(), HasSubstr("Network error: "));
  request.in_background = false;
  request.prompt = "By topic";
  EXPECT_THAT(failure(), HasSubstr("Network error: "));
}

TEST_F(PreviewTest, AServerThatIsOffIsNeededOnlyForWhatNobodyElseCanDo) {
  replace_endpoints("ollama=http://127.0.0.1:1");
  // A service of its own, built after the address was changed, as the fixture's was set up with
  // the working server.
  LLMService off(tokens);
  off.set_llm_strategy(LLMStrategy::kLocalOllama);
  // Months and types can be done without a model, new names can't. Files that need their contents
  // read rule out a vague wish but not one for months, which needs dates alone. An exception such
  // as the one for spreadsheets needs a model too.
  const struct {
    const char* prompt;
    bool is_done;
    bool new_names = false;
    bool by_contents = false;
  } wishes[] = {
      {"Sort the videos by month", true},
      {"Sort the videos by month", true, false, true},  // What they say tells no month.
      {"Sort the videos by month", false, true},
      {"Organize these files logically", true},
      {"Organize these files logically", false, false, true},
      {"By type, but not the spreadsheets", false},
  };
  for (const auto& [prompt, is_done, new_names, by_contents] : wishes) {
    SCOPED_TRACE(fmt::format("{} {} {}", prompt, new_names, by_contents));
    request.prompt = prompt;
    request.rename_files = new_names;
    request.files = {input_file("a.mp4", {{"modifiedAt", "1615680000"}, {"contentRequired", by_contents}}),
                     input_file("b.txt", {{"modifiedAt", "1615680000"}, {"contentRequired", by_contents}})};
    // Either way out checks is_done, so a plan where an error was due fails the test just as an
    // error where a plan was due.
    try {
      const SortingResult plan = run_sort_preview(*db, off, request, Run());
      EXPECT_TRUE(is_done);
      EXPECT_THAT(places(plan), Contains(HasSubstr("/in/a.mp4 > ")));
      EXPECT_EQ(plan.message, Sentence(kNoModelUsed));
    } catch (const Error& error) {
      EXPECT_FALSE(is_done);
      EXPECT_TRUE(error.is(kNoModelServer)) << error.what();
    }
  }
}

// The folders, what a model answers for a.txt, b.txt and so on, and what comes of it.
TEST_F(PreviewTest, APlanKeepsToTheFoldersThatMayBeUsed) {
  // Without strict a target may go one level below a listed folder, so Finance/Tax/2023 is cut to
  // Finance/Tax. What fits nothing goes to the fallback, or gets no row if the list has none. A
  // placeholder must be filled in: Clients/Kestrel passes, Projects/{Project} and Bills/YEAR as
  // they stand do not. Where the wish itself names the folders as top-level ones, Work/A/B keeps
  // its depth.
  const struct {
    const char* what;
    std::vector<std::string> folders;
    std::vector<std::string> targets;  // "" leaves the file where it is.
    std::vector<std::string> places;
    bool strict = false;
    const char* prompt = "By topic";
  } sorts[] = {
      {"on and off the list",
       {"Finance", "Other"},
       {"Finance", "Finance/Tax", "Finance/Tax/2023", "Travel", ""},
       {"Finance", "Finance/Tax", "Finance/Tax", "Other"}},
      {"no folders below", {"Finance", "Other"}, {"Finance/Tax"}, {"Other"}, true},
      {"a folder for each client",
       {"Clients/{Client}", "Other"},
       {"Clients/Kestrel", "Clients/Kestrel/Bills", "Clients/other", "Clients"},
       {"Clients/Kestrel", "Clients/Kestrel/Bills", "Other", "Other"}},
      {"a name that nobody filled in",
       {"Bills", "Projects/{Project}"},
       {"Bills", "Travel", "Projects/{Project}", "Projects/Kestrel", ""},
       {"Bills", "Projects/Kestrel"}},
      {"a year that nobody filled in",
       {"Date", "Bills/YEAR", "Taxes/{Year}"},
       {"Date", "Bills/2024", "Bills/YEAR", "Taxes/{Year}", "Travel"},
       {"Date", "Bills/2024"}},
      {"only the folders that the wish names",
       {"Work", "Home"},
       {"Work/A/B", "Travel", ""},
       {"Work/A/B", "Home"},
       false,
       "Use these top-level folders:\n- Work\n- Home"},
  };
  for (const auto& sort : sorts) {
    SCOPED_TRACE(sort.what);
    // The whole request is replaced, so that strict or a prompt from one row doesn't carry over to
    // the next.
    request = {.files = {},
               .prompt = sort.prompt,
               .allowed_folders = sort.folders,
               .unmatched_fallback = {},
               .strict_subfolder_match = sort.strict,
               .folder_notes = {}};
    add_files(sort.targets.size(), " Kestrel");
    // An empty target can't be a row, so those files are listed as left in place and their rows
    // are filtered out.
    play(
        {fmt::format("const targets = {}; const stays = files.filter((_, n) => !targets[n]).map(({{ fileId "
                     "}}) => ({{ file: fileId }}));"
                     "return plan(files.map((file, n) => row(file, targets[n])).filter((row) => "
                     "row.targetFolder), {{ leftInPlace: stays }})",
                     json::to_json_string(sort.targets))});
    std::vector<std::string> targets;
    for (const SortingPlan& row : preview().sorting_plan) targets.push_back(row.target_folder);
    // Files that stay are missing from this list, which is why some rows of the table have fewer
    // places than targets.
    EXPECT_EQ(targets, sort.places);
  }
}

TEST_F(PreviewTest, ANameThatIsKeptKeepsItsBlanks) {
  // Three names that differ by blanks at the ends alone. Trimming them anywhere would make them
  // the same file.
  for (const char* name : {" a.txt", "a.txt", "a.txt "}) request.files.push_back(input_file(name));
  request.rename_files = true;
  // The model suggests each file's present name as its new one. That is no renaming, so the rows
  // must come without a new name.
  play({"return plan(files.map((file, n) => ({ ...row(file, 'ABC'[n]), rename: file.fileId })))"});
  const SortingResult plan = preview();
  // Of the two blanks before the last arrow one belongs to the name.
  EXPECT_THAT(places(plan), ElementsAre("/in/ a.txt > A", "/in/a.txt > B", "/in/a.txt  > C"));
  for (const SortingPlan& row : plan.sorting_plan) EXPECT_EQ(row.rename, std::nullopt) << row.file;
}

// Small models copy the list, or tell no month.
TEST_F(PreviewTest, AFolderForEachMonthTakesItsFilesHoweverTheModelWritesIt) {
  for (const char* folders : {"{YYYY}/{MM}", "Photos/{YYYY}/{YYYY}-{MM}", "[Year]/[Month]", "{YYYY-MM}"}) {
    const std::string year = std::string(folders).starts_with("Photos") ? "Photos/2021" : "2021";
    // What March 2021 is called in each form. In "{YYYY-MM}" the sixth character is the hyphen,
    // which gives 2021-03. In "{YYYY}/{MM}" and "[Year]/[Month]" it is a bracket, which gives
    // 2021/03. The form with Photos gives Photos/2021/2021-03.
    const std::string month = year == "2021" ? folders[5] == '-' ? "2021-03" : "2021/03" : year + "/2021-03";
    request.files.clear();
    for (const char* name : {"a.txt", "b.txt", "c.txt", "d.txt"})
      request.files.push_back(input_file(name, {{"modifiedAt", "1615680000"}}));  // 14 March 2021
    request.allowed_folders = {folders, "Other"};
    // The model gives the right folder, the unfilled pattern, the year alone, and a folder off the
    // list. The file's own date completes the second and third, and the last goes to Other.
    play({fmt::format("const targets = {}; return plan(files.map((file, n) => row(file, targets[n])))",
                      json::to_json_string(json::Value::Array{month, folders, year, "Music"}))});
    EXPECT_THAT(places(preview()), ElementsAre("/in/a.txt > " + month, "/in/b.txt > " + month,
                                               "/in/c.txt > " + month, "/in/d.txt > Other"));
    EXPECT_THAT(questions().back(), HasSubstr("March 2024 goes into \""));
  }
}

TEST_F(PreviewTest, TheFallbackIsTheOneThatWasChosenOrLooksLikeOne) {
  // A wish counts if it is on the list. Otherwise a name that looks like a fallback is taken,
  // whatever its case, and a top-level Misc goes before a nested Archive/Other. If no name looks
  // like one, as with A and B, it is the last. Blanks around a name and empty entries don't count.
  const struct {
    std::vector<std::string> folders;
    std::optional<std::string> wish;
    const char* fallback;
  } rows[] = {
      {{"Work", "Other", "JUNK"}, {}, "JUNK"},
      {{"Work", "Other", "Junk"}, "Work", "Work"},
      {{"Work", "Other", "Junk"}, "Gone", "Junk"},
      {{"Misc", "Archive/Other"}, {}, "Misc"},
      {{"A", " B ", "", "B"}, {}, "B"},
  };
  add_files(1);
  play({"return plan(files.map((file) => row(file, 'Elsewhere')))"});
  for (const auto& [folders, wish, fallback] : rows) {
    request.allowed_folders = folders;
    request.unmatched_fallback = wish;
    EXPECT_THAT(places(preview()), ElementsAre(std::string("/in/0000.txt > ") + fallback));
    // The model is told the same folder that the sort uses for what doesn't fit.
    EXPECT_THAT(questions().back(), HasSubstr(fmt::format("fits none of them goes into \"{}\"", fallback)));
  }
  // The list and the model's answer are those of the last round. What changes is that the file now
  // stays, and that the question says so.
  request.leave_unmatched = true;
  const SortingResult plan = preview();
  EXPECT_THAT(plan.sorting_plan, SizeIs(0));
  ASSERT_THAT(plan.left_in_place, SizeIs(1));
  EXPECT_EQ(plan.left_in_place[0].reason, Sentence(kNoFolderFits));
  EXPECT_THAT(questions().back(), HasSubstr("What fits none of them stays"));
}

// A second sort shall go the way of the first, also into folders of which the names alone say little.
TEST_F(PreviewTest, FoldersComeWithNamesOfFilesThatAnEarlierSortHasPutThere) {
  const std::string folder = home / "Downloads";
  for (const char* place : {"Mine/May/payslip.pdf", "Mine/May/gone.pdf", "Mine/by hand.pdf"})
    home.write(std::string("Downloads/") + place, "");
  // The record of the move below still names this file, but it is no longer there, so the question
  // must not offer it as an example.
  std::filesystem::remove(home / "Downloads/Mine/May/gone.pdf");
  create_in_progress_session(db, "s", folder, std::nullopt);
  for (const std::string name : {"payslip.pdf", "gone.pdf"}) {
    insert_file_operation(db, "s", "move",
                          {.id = name,
                           .file_name = name,
                           .source_path = folder + "/" + name,
                           .target_path = folder + "/Mine/May/" + name});
  }
  request.base_path = folder;
  add_files(1);
  play({"return plan(files.map((file) => row(file)))"});
  preview();
  // Mine is listed without names, since the file in it was put there by hand and no sort has
  // recorded it.
  EXPECT_THAT(questions().back(),
              HasSubstr("files:\n  \"Mine\"\n  \"Mine/May\" holds \"payslip.pdf\"\n  Use"));
}

TEST_F(PreviewTest, AWishLikeTheLastOneComesWithIt) {
  const std::string folder = home / "Downloads";
  // The third wish is German for "just as before, and letters to Post", so it refers to the one
  // before it, and both are needed to understand it. The chain ends at the second, which stands by
  // itself, so the first is not quoted. The session of a rule is passed over, although it is the
  // newest.
  const struct {
    const char* id;
    const char* wish;
    const char* time;
  } sorts[] = {{"a", "By year", "1"},
               {"b", "Only the bills into Bills", "2"},
               {"c", "Genauso wie vorher, und Briefe nach Post", "3"},
               {"d", "Rule: Bills (7)", "4"}};
  for (const auto& [id, wish, time] : sorts) {
    create_in_progress_session(db, id, folder, wish);
    add_session_counts(db, id, 1, 0, {});
    // The times are written directly, so that the order of the sessions doesn't depend on how fast
    // they were made.
    Connection(*db).run("UPDATE sort_sessions SET created_at = ? WHERE id = ?", time, id);
  }
  request.base_path = folder;
  add_files(1);
  play({"return plan(files.map((file) => row(file)))"});
  // The same reference in English, Chinese and Korean.
  for (const char* wish :
       {"The new files the same way as before", "像上次一样整理", "지난번처럼 정리해 줘"}) {
    request.prompt = wish;
    preview();
    // The two wishes come oldest first, joined in one quoted text. In a raw string the \n is a
    // backslash and an n, just as the question has it.
    EXPECT_THAT(questions().back(),
                HasSubstr(R"(so: "Only the bills into Bills\nGenauso wie vorher, und Briefe nach Post".)"));
  }
  request.prompt = "By topic";
  preview();
  // A wish that doesn't point back gets no older one beside it.
  EXPECT_THAT(questions().back(), Not(HasSubstr("Bills")));
}

// LM Studio usually has 4,096 tokens.
TEST_F(PreviewTest, AModelThatCannotTakeAllFoldersIsToldFewer) {
  for (int n = 0; n < 200; ++n) std::filesystem::create_directories(home / "in" / std::to_string(n));
  request.base_path = home / "in";
  add_files(3);
  const json::Value too_long =
      json::Value::Object{{"contains", "Sorting Prompt: "},
                          {"status", 400},
                          {"body", R"({"error":{"code":"context_length_exceeded"}})"}};
  // Both errors are for one call each, so the third question is the first that gets a plan.
  play({"return plan(files.map((file) => row(file)))"}, {too_long, too_long});
  const auto count = [](const std::string& question) { return std::ranges::count(question, '\n'); };
  EXPECT_THAT(preview().sorting_plan, SizeIs(3));
  // Each folder takes a line. Halving twice leaves 50 of the 200, so the last question is about
  // 150 lines shorter than the first.
  EXPECT_NEAR(count(questions().front()) - count(questions().back()), 150, 1);
}

TEST_F(PreviewTest, AModelThatCannotEvenTakeSixFilesIsAskedNoMore) {
  add_files(50);
  const json::Value too_long = json::Value::Object{{"contains", "Sorting Prompt: "},
                                                   {"always", true},
                                                   {"status", 400},
                                                   {"body", R"({"error":"the context length is 4096"})"}};
  server.play(json::to_json_string(json::Value::Array{too_long}));
  EXPECT_THAT(failure(), HasSubstr("the context length is 4096"));
  // Halving ends at six files. If even those are too much, the error is passed on and no further
  // question follows.
  EXPECT_THAT(files_asked(), ElementsAre(50, 25, 12, 6));
}

TEST_F(PreviewTest, ATreeThatAModelHasDesignedHoldsForItsSort) {
  replace_endpoints("openai=" + server.url("openai"));
  models.byok.set_byok_config({.openai_api_key = "key", .openai_model = "big", .openai_nano_model = "small"});
  models.set_llm_strategy(LLMStrategy::kByok);
  add_files(51);
  for (const auto& [prompt, fallback] : {std::pair("By topic", "Uncategorized"),
                                         {"Top-level folders:\n- Letters\n- To review", "To review"}}) {
    request.prompt = prompt;
    // The file 0000.txt is put into Travel, which the designed tree lacks, and the others into
    // Letters, which it has.
    play({"return plan(files.map((file) => row(file, file.fileId < '0001' ? 'Travel' : 'Letters')))"},
         {json::Value::Object{{"contains", "Design the complete folder taxonomy"},
                              {"text", R"({"folders": ["Letters", "Letters/Taxes"]})"}}});
    const SortingResult plan = preview();
    EXPECT_THAT(plan.sorting_plan, SizeIs(51));
    // The fallback is the one that the wish lists, or else Uncategorized, though the designed tree
    // has neither.
    EXPECT_EQ(plan.sorting_plan[0].target_folder, fallback);
    EXPECT_EQ(plan.sorting_plan[1].target_folder, "Letters");
  }
}

TEST_F(PreviewTest, OneClientGetsOneFolderUnlessTheQuestionIsCut) {
  add_files(2, " Kestrel");
  request.allowed_folders = {"Clients/{Client}", "Other"};
  const std::string plan = R"({"contains": "Sorting Prompt: ", "always": true, "text": "{\"sortingPlan\":[
      {\"file\":\"0000 Kestrel.txt\",\"targetFolder\":\"Clients/Kestrel\"}, {\"file\":\"0001 Kestrel.txt\",\"targetFolder\":\"Clients/Kestrel Pty Ltd\"}]}"})";
  // Told that both names mean one client, the sort moves both files to the longer name.
  server.play("[" + plan +
              R"(, {"contains": "Pair 0", "text": "{\"pairs\":[{\"pair\":0,\"same\":true}]}"}])");
  EXPECT_THAT(places(preview()), ElementsAre("/in/0000 Kestrel.txt > Clients/Kestrel Pty Ltd",
                                             "/in/0001 Kestrel.txt > Clients/Kestrel Pty Ltd"));

  // The plan is complete, but the question about the pair gets no answer, so the stop falls into
  // that last step.
  server.play("[" + plan + R"(, {"contains": "Pair 0", "wait": "for ever"}])");
  const size_t asked = server.requests().size();
  const Run run;
  auto sort = std::async(std::launch::async, [&] { return preview(run); });
  // The installed models, the plan and the pair make three.
  server.wait_for_requests(asked + 3);
  run.stop("stop");
  // A stop this late gives the plan and no error. The names stay as they were, since nobody said
  // that they are the same.
  EXPECT_THAT(places(sort.get()), ElementsAre("/in/0000 Kestrel.txt > Clients/Kestrel",
                                              "/in/0001 Kestrel.txt > Clients/Kestrel Pty Ltd"));

  // Whoever did not take that plan need not wait for it again.
  const size_t questions_before = questions().size();
  preview();
  // The saved plan is used again, so no new question for a plan is added.
  EXPECT_THAT(questions(), SizeIs(questions_before));
}

TEST_F(PreviewTest, APlanThatIsStoppedInItsLastStepIsKeptAsItIsThen) {
  add_files(300);
  request.allowed_folders = {"Projects/{Project}"};
  // Nearly all files fit no project, and leave a plan that was saved with them.
  play({"return plan(files.map((file, n) => row(file, ['Projects/Kestrel', 'Projects/Kestrel Ltd'][n] ?? "
        "'A')))"},
       {json::Value::Object{{"contains", "Pair 0"}, {"wait", "for ever"}}});
  const Run run;
  auto sort = std::async(std::launch::async, [&] { return preview(run); });
  // One for the installed models, six for the batches of 50, and one for the pair.
  server.wait_for_requests(1 + 6 + 1);
  run.stop("stop");
  EXPECT_THAT(sort.get().sorting_plan, SizeIs(12));

  const SortingResult again = preview();
  // Still the six from the first sort, so the files left in place were saved as well and aren't
  // asked about again.
  EXPECT_THAT(questions(), SizeIs(6));
  EXPECT_THAT(again.sorting_plan, SizeIs(12));
  EXPECT_THAT(again.left_in_place, SizeIs(288));
}

TEST_F(PreviewTest, ALaterBatchOpensAFolderForOneFileOnlyWhereSomebodyWantsIt) {
  add_files(51);
  // The 51st file is alone in the second batch, where the model wants a new subfolder for it. The
  // slashes around the target are no part of the folder.
  const auto place_of_last = [&] {
    play({"return plan(files.map((file) => row(file, 'Bills')))",
          "return plan(files.map((file) => row(file, '/Bills/Tax/')))"});
    return preview().sorting_plan.back().target_folder;
  };
  // Nobody asked for Tax here, so the file goes to its parent, which the first batch already uses.
  // After this the folder is on the list, then in the wish, and at last on disk, and each of these
  // is reason enough to keep it.
  request.prompt = "Organize these files logically";
  EXPECT_EQ(place_of_last(), "Bills");
  request.allowed_folders = {"Bills", "Bills/Tax"};
  EXPECT_EQ(place_of_last(), "Bills/Tax");
  request.allowed_folders = {};
  request.prompt = "Tax papers into a folder of their own";
  EXPECT_EQ(place_of_last(), "Bills/Tax");
  request.prompt = "Organize these files logically";
  request.base_path = home / "in";
  fs::create_directories(home / "in/Bills/Tax");
  EXPECT_EQ(place_of_last(), "Bills/Tax");
}

// What a first check has made of the wish binds nobody who reads the whole of it.
TEST_F(PreviewTest, APlanForSomeFilesMayUseEveryFolder) {
  add_files(4);
  request.base_path = home / "in";
  fs::create_directories(home / "in/Edits");
  request.prompt = "The edited ones in Edits and the black and white in BW, originals stay put";
  request.scoped = true;
  // The first target differs from the folder on disk in case, and the plan takes the spelling on
  // disk. BW isn't there yet and may still be opened.
  play(
      {"return plan([row(files[0], 'edits'), row(files[1], 'BW'), row(files[2], 'BW')], "
       "{leftInPlace: [{file: files[3].fileId, reason: 'An original.'}]})"});
  const SortingResult plan = preview();
  std::vector<std::string> targets;
  for (const SortingPlan& row : plan.sorting_plan) targets.push_back(row.target_folder);
  EXPECT_THAT(targets, ElementsAre("Edits", "BW", "BW"));
  EXPECT_THAT(plan.left_in_place, SizeIs(1));
  EXPECT_THAT(questions().back(), Not(HasSubstr("files only into these folders")));
}

TEST_F(PreviewTest, AWishForTheFoldersThatAreThereGetsNoNewOne) {
  fs::create_directories(home / "in/Insurance");
  fs::create_directories(home / "in/Bank/2023");
  add_files(3);
  request.base_path = home / "in";
  request.prompt = "Into the folders I've got";
  request.only_existing = true;
  // A slightly different name and the last part of a path are both matched to the folder that is
  // there. Bikes is like none of them, so its file stays.
  play({"return plan([row(files[0], 'Insurances'), row(files[1], '2023'), row(files[2], 'Bikes')])"});
  const SortingResult plan = preview();
  ASSERT_THAT(plan.sorting_plan, SizeIs(2));
  EXPECT_EQ(plan.sorting_plan[0].target_folder, "Insurance");
  EXPECT_EQ(plan.sorting_plan[1].target_folder, "Bank/2023");
  ASSERT_THAT(plan.left_in_place, SizeIs(1));
  EXPECT_EQ(plan.left_in_place[0].reason, Sentence(kNoFolderFits));
}

TEST_F(PreviewTest, AListedFolderIsTheSameWithSlashesAtItsEnds) {
  add_files(2);
  // Bills is listed twice and the fallback has a slash too, so all of these must be trimmed before
  // they are compared.
  request.allowed_folders = {"Bills/", "/Other", "Bills"};
  request.unmatched_fallback = "/Other";
  play({"return plan([row(files[0], 'Bills'), row(files[1], 'Elsewhere')])"});
  const SortingResult plan = preview();
  EXPECT_EQ(plan.sorting_plan.at(0).target_folder, "Bills");
  EXPECT_EQ(plan.sorting_plan.at(1).target_folder, "Other");
}

TEST_F(PreviewTest, UsageEventsTellHowItWentAndNothingOfTheFiles) {
  std::vector<std::string> events;
  const Run::Tracker tracker = [&](std::string_view name, const std::string& facts) {
    events.push_back(std::string(name) + " " + facts);
  };
  add_files(59);
  // This file already lies in Other, and the second answer sends it there again. That gives the
  // last event, with folded at 1.
  request.files.push_back(input_file("Other/filed.txt"));
  request.allowed_folders = {"Sorted", "Other"};
  play({"return plan(files.map((file) => row(file)))", "return { text: ['{'], end: 'silence' }"});
  const Run run(tracker);
  auto sort = std::async(std::launch::async, [&] { return failure(run); });
  server.wait_for_requests(3);
  // The word given to stop comes back as the reason in the first event.
  run.stop("navigate");
  // The first sort must be over before the second starts, as both append to events. What it failed
  // with doesn't matter here.
  sort.wait();
  play({"return plan(files.map((file) => row(file, 'Other')))"});
  preview(Run(tracker));
  // The facts are counts, flags and fixed words. File names, folders and the wish must not turn up
  // in them, so a new fact has to keep to that.
  EXPECT_THAT(
      events,
      ElementsAre(
          R"(sort_cancelled {"batches_completed":1,"files_planned":50,"files_skipped":0,"reason":"navigate","stage":"preview","total_batches_estimate":2,"total_files":60})",
          R"(sort_resumed {"batches_already_done":1,"files_already_planned":50,"total_files":60})",
          R"(sort_folder_list_enforced {"allowed":2,"cut_to_one_level":0,"folded_to_fallback":0,"leave_unmatched":false,"named":false,"nested_allowed":true,"rows":60})",
          R"(sort_already_filed {"folded":1,"listed":0,"total_files":60})"));
}

}  // namespace
}  // namespace quorva
