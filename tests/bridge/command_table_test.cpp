/*
 * Drives a CommandTable the way a page does: commands are added, open() lets calls through, and
 * each call takes a name and JSON and gets one answer. The tests cover how arguments find their
 * parameters, what a refusal says, which kinds of command may hold up others, and how runs stop,
 * report and let go. start() leaves a future for tests that need several calls under way, and
 * call() waits for the answer as text, with "refused: " before an error.
 */
#include "bridge/command_table.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <future>
#include <latch>
#include <vector>

#include "bridge/commands.h"
#include "tests/bridge/command_rows.h"
#include "tests/bridge/run_command.h"

namespace quorva {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

// Keeps what commands send as lines. It has a lock because commands may send from threads other
// than the one that reads.
class SentEvents : public Events {
 public:
  void send_text(std::string_view event, std::string payload) override {
    std::lock_guard lock(mutex_);
    lines_.push_back(std::string(event) + " " + payload);
  }
  std::vector<std::string> lines() {
    std::lock_guard lock(mutex_);
    return lines_;
  }

 private:
  std::mutex mutex_;
  std::vector<std::string> lines_;
};

class CommandTableTest : public testing::Test {
 protected:
  std::future<CommandAnswer> start(std::string name, std::string arguments = "{}") {
    return start_command(table, std::move(name), std::move(arguments));
  }
  // Waits for the answer, so the table must be open by then: before that, calls are kept and not
  // answered.
  std::string call(std::string name, std::string arguments = "{}") {
    return run_command(table, std::move(name), std::move(arguments));
  }

  // Declared before the table that is built on it, so it is also destroyed after it.
  SentEvents events;
  CommandTable table{events};
};

struct Shelf {
  std::vector<std::string> books;
};

// Shelf& comes from what manage() was given, and the other parameters from the JSON key of their
// name. Keys that nobody asks for are passed over, and null makes an optional empty. burn_books
// takes nothing from the JSON, so its arguments are not even parsed.
TEST_F(CommandTableTest, ReadsEachParameterFromWhereItsTypeSays) {
  Shelf shelf{{"Emma", "Dune"}};
  table.manage(shelf);
  table.quick("find_book", {"shelf", "place", "prefix"},
              [](Shelf& shelf, uint64_t place, std::optional<std::string> prefix) {
                return prefix.value_or("") + shelf.books.at(place);
              });
  table.quick("burn_books", {"shelf"}, [](Shelf& shelf) { shelf.books.clear(); });
  table.open();

  EXPECT_EQ(call("find_book", R"({"place":1,"prefix":"The book ","other":[]})"), R"("The book Dune")");
  EXPECT_EQ(call("find_book", R"({"place":0,"prefix":null})"), R"("Emma")");
  EXPECT_EQ(call("burn_books", "no JSON, and nobody minds"), "null");
  EXPECT_TRUE(shelf.books.empty());
}

// Shows three kinds of key: title must be there, copies keeps its 1 when absent or null, and note
// may be empty and is called giftNote in JSON.
struct Order {
  std::string title;
  uint32_t copies = 1;
  std::optional<std::string> note;
  static const json::Record record;
};
const json::Record Order::record{
    "Order",
    json::field("title", &Order::title),
    json::field("copies", &Order::copies).defaulted(),
    json::field("giftNote", &Order::note),
};

// "..." hands the whole argument object to one record, and taskId can still be read beside it. A
// plain number cannot take a whole object, so adding such a command throws. Faults still name the
// single key of the record.
TEST_F(CommandTableTest, OneRecordCanTakeAllArguments) {
  const Command& order = table.task("order", {"...", "taskId?"}, [](Order order, quorva::Run run) {
    return fmt::format("{} {} {} {}", order.copies, order.title, order.note.value_or("-"), run.task_id());
  });
  EXPECT_THROW(table.task("count", {"..."}, [](uint32_t) {}), std::logic_error);
  table.open();

  EXPECT_EQ(print_arguments(order),
            "title: string; copies?: number | null; giftNote?: string | null; taskId?: string | null");
  EXPECT_EQ(call("order", R"({"title":"Emma","copies":2,"giftNote":"Hi","taskId":"t"})"), R"("2 Emma Hi t")");
  EXPECT_EQ(call("order", R"({"title":"Emma","copies":null})"), R"("1 Emma - ")");
  EXPECT_THAT(call("order", R"({"copies":2})"), HasSubstr("command order missing required key title"));
  EXPECT_THAT(call("order", R"({"title":"Emma","copies":"2"})"), HasSubstr("invalid args `copies`"));
}

// Parameters are checked in the order they are declared, and the first fault is the answer. With
// key null and value 7 both are wrong, and key is named. An array is sound JSON without keys, so
// key is missing, while "{" cannot be parsed and no key is named.
TEST_F(CommandTableTest, RefusesWithTheFirstThingThatIsWrong) {
  bool ran = false;
  table.quick("save_setting", {"key", "value"}, [&](std::string, std::string) { ran = true; });
  table.quick("get_shelf", {"shelf", "key"}, [&](Shelf&, std::string) { ran = true; });
  table.quick("list_books", {"limit"}, [&](std::optional<uint64_t>) { ran = true; });
  table.open();

  const auto missing = [](std::string key, std::string command) {
    return "refused: \"invalid args `" + key + "` for command `" + command + "`: command " + command +
           " missing required key " + key + "\"";
  };
  EXPECT_EQ(call("save_setting", "{}"), missing("key", "save_setting"));
  EXPECT_EQ(call("save_setting", R"({"key":"a"})"), missing("value", "save_setting"));
  EXPECT_EQ(call("save_setting", "[1,2]"), missing("key", "save_setting"));
  EXPECT_THAT(call("save_setting", R"({"key":null,"value":7})"),
              StartsWith("refused: \"invalid args `key` for command `save_setting`: "));
  EXPECT_THAT(call("save_setting", "{"), StartsWith("refused: \"invalid args for command `save_setting`: "));
  EXPECT_THAT(call("list_books", R"({"limit":-1})"),
              StartsWith("refused: \"invalid args `limit` for command `list_books`: "));
  // The key is missing here too, but shelf is declared before it.
  EXPECT_EQ(call("get_shelf"),
            "refused: \"state not managed for field `shelf` on command `get_shelf`. You must call "
            "`.manage()` before "
            "using this command\"");
  // Names must match exactly, in letter case and blanks too.
  EXPECT_EQ(call("Get_shelf "), "refused: \"Command Get_shelf  not found\"");
  EXPECT_EQ(call(""), "refused: \"Command  not found\"");
  EXPECT_FALSE(ran);
}

struct NoRoom {
  std::string kind;
  static const json::Record record;
};
const json::Record NoRoom::record{"NoRoom", json::field("kind", &NoRoom::kind)};

// A ProgramError gives its text to the page. A RecordError gives its record only where
// refuses_with names the type, and otherwise its text. Any other exception becomes a general
// sentence, so "secret" stays inside, unless breaks_with asks for its message in place of {}.
TEST_F(CommandTableTest, AnswersWhateverWayTheBodyEnds) {
  table.task("refuse", {}, [] { throw ProgramError("The folder \"a\" is gone."); });
  const auto refuse_with_record = [] { throw RecordError(Sentence("no room"), NoRoom{"io"}); };
  table.task("refuse_with_record", {}, refuse_with_record).refuses_with<NoRoom>();
  table.task("refuse_with_its_text", {}, refuse_with_record);
  table.task("fail", {}, [] { throw std::out_of_range("secret"); });
  table.task("fail_oddly", {}, [] { throw 7; });
  table.task("break", {}, [] { throw std::out_of_range("no place"); }).breaks_with("The scan failed: {}");
  table.open();

  EXPECT_EQ(call("refuse"), R"(refused: "The folder \"a\" is gone.")");
  EXPECT_EQ(call("refuse_with_record"), R"(refused: {"kind":"io"})");
  EXPECT_EQ(call("refuse_with_its_text"), R"(refused: "no room")");
  EXPECT_EQ(call("fail"), R"(refused: "fail failed unexpectedly.")");
  EXPECT_EQ(call("fail_oddly"), R"(refused: "fail_oddly failed unexpectedly.")");
  EXPECT_EQ(call("break"), R"(refused: "The scan failed: no place")");
  // Asked again at the end, to show that the table still works after all these faults.
  EXPECT_EQ(call("refuse"), R"(refused: "The folder \"a\" is gone.")");
}

// 250 tasks of each kind block until "go" has run. If they could use up the threads that quick
// commands need, the call would not return.
TEST_F(CommandTableTest, QuickCommandsGoOnWhileTasksWait) {
  std::latch go(1);
  table.task("wait", {}, [&] { go.wait(); });
  table.disk_task("wait_at_disk", {}, [&] { go.wait(); });
  table.quick("go", {}, [&] { go.count_down(); });
  table.open();

  std::vector<std::future<CommandAnswer>> waiting;
  for (int i = 0; i < 250; ++i) {
    waiting.push_back(start("wait"));
    waiting.push_back(start("wait_at_disk"));
  }
  EXPECT_EQ(call("go"), "null");
  for (auto& answer : waiting) EXPECT_TRUE(answer.get().ok);
}

// A chain of waits: the quick command waits for sort, and sort waits for its stop. If the cancel
// had to queue behind the stuck quick command, none of the three would move on for an hour.
TEST_F(CommandTableTest, StopGetsThroughWhenAQuickCommandIsStuck) {
  std::latch stopped(1);
  add_task_commands(table);
  table.quick("wait_for_database", {}, [&] { stopped.wait(); });
  table.task("sort", {"taskId"}, [&](quorva::Run run) {
    run.wait_for(std::chrono::hours(1));
    stopped.count_down();
  });
  table.open();

  auto stuck = start("wait_for_database");
  auto sort = start("sort", R"({"taskId":"a"})");
  EXPECT_EQ(call("cancel_sort_task", R"({"taskId":"a"})"), "null");
  EXPECT_TRUE(sort.get().ok && stuck.get().ok);
}

// Before open() even an unknown name is not refused, as its command might still be added. Calls
// that waited run before those that come after opening.
TEST_F(CommandTableTest, CallsThatComeTooEarlyWaitAndKeepTheirOrder) {
  std::vector<std::string> order;
  table.quick("note", {"text"}, [&](std::string text) { order.push_back(text); });

  auto first = start("note", R"({"text":"a"})");
  auto unknown = start("nothing");
  auto second = start("note", R"({"text":"b"})");
  EXPECT_EQ(first.wait_for(std::chrono::milliseconds(20)), std::future_status::timeout);
  EXPECT_EQ(unknown.wait_for(std::chrono::milliseconds(0)), std::future_status::timeout);

  table.open();
  // Its answer comes after "a" and "b" have run, so the list is complete when it is checked.
  call("note", R"({"text":"c"})");
  EXPECT_THAT(order, ElementsAre("a", "b", "c"));
  EXPECT_EQ(unknown.get().json, "\"Command nothing not found\"");
}

// The table goes without ever being opened, and still answers the waiting call, with an error. A
// page would otherwise wait for good.
TEST(CommandTableEnd, CallsThatStillWaitAreAnswered) {
  SentEvents events;
  int answers = 0;
  {
    CommandTable table(events);
    table.call("get_setting", "{}", [&](CommandAnswer answer) { answers += !answer.ok; });
  }
  EXPECT_EQ(answers, 1);
}

inline constexpr Event<uint64_t> kCounted{"counted"};

// The first report goes out at once and the second is held back for an hour. The end of the run
// sends it, before the answer.
TEST_F(CommandTableTest, ATaskIsStoppedByItsNameAndReportsItsProgress) {
  std::latch started(1);
  add_task_commands(table);
  table.task("count", {"taskId"}, [&](quorva::Run run) {
    report(run, kCounted, uint64_t{1});
    report(run, kCounted, uint64_t{2}, std::chrono::hours(1));
    started.count_down();
    run.wait_for(std::chrono::hours(1));
    return run.stop_reason();
  });
  table.open();

  auto count = start("count", R"({"taskId":"a"})");
  // Without this the cancel could come before both reports are made.
  started.wait();
  EXPECT_EQ(call("cancel_sort_task", R"({"taskId":"a"})"), "null");
  EXPECT_EQ(count.get().json, "\"unknown\"");
  EXPECT_THAT(events.lines(),
              ElementsAre("counted 1", "counted 2"));  // The last report came before the answer.
}

// The body captures guard by reference, so a count above 1 can come only from the run. It must be
// back at 1 when the answer arrives, after a normal end and after a throw, with and without a task
// name, so that a page can use the thing at once.
TEST_F(CommandTableTest, WhatARunHeldIsFreeWhenTheAnswerComes) {
  auto guard = std::make_shared<int>(0);
  table.task("work", {"taskId?", "then"}, [&](quorva::Run run, std::string then) {
    run.hold(guard);
    if (then == "fail") throw ProgramError(then);
  });
  table.open();

  for (const char* arguments :
       {R"({"then":"end"})", R"({"taskId":"a","then":"fail"})", R"({"taskId":null})"}) {
    call("work", arguments);
    EXPECT_EQ(guard.use_count(), 1) << arguments;
  }
}

// Mistakes throw while commands are added and not at the first call: a name taken twice, a
// parameter name without a parameter, and a "?" on a type that cannot be empty.
TEST_F(CommandTableTest, AWronglyToldCommandIsFoundAtTheStart) {
  table.quick("get_rule", {}, [] {});
  EXPECT_THROW(table.quick("get_rule", {}, [] {}), std::logic_error);
  EXPECT_THROW(table.quick("get_rules", {"db"}, [] {}), std::logic_error);
  EXPECT_THROW(table.quick("get_rules", {"limit?"}, [](uint32_t) {}), std::logic_error);
}

// An empty text means that these commands agree with their rows in command_rows.h.
TEST_F(CommandTableTest, TaskCommandsAreThoseThatPagesCountOn) {
  add_task_commands(table);
  EXPECT_EQ(differences_from_rows(table), "");
}

// Each difference is told as a pair of lines. The first command has another kind and other
// arguments than its row, and the second has no row. The managed Shelf is left out of the
// arguments, since a page does not send it.
TEST_F(CommandTableTest, DifferencesFromTheRowsAreTold) {
  table.task("get_setting", {"db", "name"}, [](Shelf&, std::optional<std::string>) {});
  table.quick("get_settings", {}, [] {});
  EXPECT_EQ(differences_from_rows(table),
            R"(found    {"get_setting", "task", "name?: string | null"},
expected {"get_setting", "quick", "key: string"},
found    {"get_settings", "quick", ""},
expected no row in tests/bridge/command_rows.h
)");
}

}  // namespace
}  // namespace quorva
