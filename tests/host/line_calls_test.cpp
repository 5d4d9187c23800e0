/*
 * Feeds JSON lines to a `LineCalls` and compares the answers it gives back. The fixture registers
 * one command that echoes and one that blocks on a dialog, then opens the table. `take` gathers
 * the answers under a mutex, and tests call `wait_until_answered` before they look at the result
 * of a command that ran. The last two tests drive the desktop alone: its exit code and its events.
 */
#include "host/line_calls.h"

#include <fmt/format.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <mutex>
#include <vector>

#include "host/line_desktop.h"

namespace quorva {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;
using testing::UnorderedElementsAre;

class LineCallsTest : public testing::Test {
 protected:
  void SetUp() override {
    table.manage<Desktop>(desktop);
    table.quick("echo", {"text"}, [](std::string text) { return text; });
    // Blocks in `get` until the callback has its paths, so this command gets no answer before its
    // dialog does.
    table.task("choose_folder", {"desktop"}, [](Desktop& desktop) {
      std::promise<std::vector<std::string>> chosen;
      desktop.ask_for_paths({}, [&](std::vector<std::string> paths) { chosen.set_value(std::move(paths)); });
      return chosen.get_future().get();
    });
    table.open();
  }

  void take(std::string_view line) {
    calls.take(line, [&](std::string answer) {
      std::lock_guard lock(mutex);
      answers.push_back(std::move(answer));
    });
  }

  LineDesktop desktop;
  CommandTable table{desktop};
  LineCalls calls{table, desktop.dialogs()};
  std::mutex mutex;
  std::vector<std::string> answers;
};

TEST_F(LineCallsTest, EveryLineIsAnsweredUnderItsId) {
  take(R"({"id":1,"command":"echo","args":{"text":"\"ä\""}})");
  calls.wait_until_answered();
  take(R"({"args":{"text":"b"},"command":"echo","id":"x"})");
  calls.wait_until_answered();
  // An unknown command is answered before `take` returns, so nothing is waited for here.
  take(R"({"id":3,"command":"nothing"})");
  EXPECT_THAT(answers,
              ElementsAre(R"({"id":1,"result":"\"ä\""})", R"({"id":"x","result":"b"})",
                          R"({"id":3,"error":"Command nothing not found",)"
                          R"("code":"program.error","facts":{"details":"Command nothing not found"}})"));
}

TEST_F(LineCallsTest, OddLinesAreToldWhatIsWrongWithThem) {
  // None of these is one whole JSON text, not even the two objects in a row, so no id is taken
  // from them and the answer says null.
  for (const char* line : {"", "{", "hello", R"({"id":1} {"id":2})"}) {
    take(line);
    EXPECT_THAT(answers.back(), HasSubstr(R"({"id":null,"error":")")) << line;
  }
  const std::pair<const char*, const char*> odd[] = {{"[]", "null"}, {R"({"id":4,"comand":"echo"})", "4"}};
  for (const auto& [line, id] : odd) {
    take(line);
    EXPECT_THAT(answers.back(),
                StartsWith(fmt::format(
                    R"({{"id":{},"error":"A line is an object with \"command\" or \"dialog\".",)", id)));
  }
  take(R"({"id":5,"command":7})");
  EXPECT_THAT(answers.back(), HasSubstr(R"({"id":5,"error":"\"command\": )"));
  take(R"({"id":6,"dialog":true})");
  EXPECT_THAT(answers.back(), HasSubstr(R"({"id":6,"error":"\"dialog\": )"));

  take(R"({"id":7,"command":"echo","args":{"text":"still here"}})");
  calls.wait_until_answered();
  EXPECT_EQ(answers.back(), R"({"id":7,"result":"still here"})");
}

TEST_F(LineCallsTest, AnAnswerIsOneLineOfValidTextWhateverTheIdHolds) {
  // The id comes back without its line break, which would split the answer in two, and with U+FFFD
  // for the byte FF, which is not UTF-8.
  take("{\"id\":{\n\"a\" : \"\xff\"},\"command\":\"nothing\"}");
  EXPECT_THAT(answers,
              ElementsAre(StartsWith("{\"id\":{\"a\":\"\uFFFD\"},\"error\":\"Command nothing not found\"")));
}

TEST_F(LineCallsTest, DialogsAreAnsweredBeforeAndAfterTheyOpen) {
  // An answer that comes before its dialog is kept for the next one to open, and a single path
  // becomes a list of one.
  take(R"({"id":1,"dialog":"/home/t/in"})");
  take(R"({"id":2,"command":"choose_folder"})");
  calls.wait_until_answered();
  EXPECT_THAT(answers, ElementsAre(R"({"id":1,"result":null})", R"({"id":2,"result":["/home/t/in"]})"));
  answers.clear();

  // The dialog may or may not be open when id 4 comes, and either answer may be first, hence the
  // unordered match.
  take(R"({"id":3,"command":"choose_folder"})");
  take(R"({"id":4,"dialog":["/a","/b"]})");
  calls.wait_until_answered();
  take(R"({"id":5,"command":"choose_folder"})");
  take(R"({"id":6,"dialog":null})");
  calls.wait_until_answered();
  EXPECT_THAT(answers, UnorderedElementsAre(R"({"id":3,"result":["/a","/b"]})", R"({"id":4,"result":null})",
                                            R"({"id":5,"result":[]})", R"({"id":6,"result":null})"));
}

TEST_F(LineCallsTest, NobodyWaitsForADialogWhenNoMoreLinesCome) {
  take(R"({"id":1,"command":"choose_folder"})");
  // Cancelling lasts: it ends the dialog of id 1 and also the one that id 2 asks for afterwards.
  desktop.dialogs().cancel_all();
  take(R"({"id":2,"command":"choose_folder"})");
  calls.wait_until_answered();
  EXPECT_THAT(answers, UnorderedElementsAre(R"({"id":1,"result":[]})", R"({"id":2,"result":[]})"));
}

TEST_F(LineCallsTest, WhoeverQuitsFirstSaysHowTheProgramEnds) {
  desktop.quit(3);
  desktop.quit(0);
  EXPECT_EQ(desktop.run(), 3);
}

TEST_F(LineCallsTest, EventsAreLinesToo) {
  std::string heard;
  desktop.add_listener([&](const std::string& line) { heard = line; });
  // `heard` is read without waiting, so listeners must have run by the time `send` returns.
  desktop.send(Event<std::vector<int>>{"sort-progress"}, {1, 2});
  EXPECT_EQ(heard, R"({"event":"sort-progress","payload":[1,2]})");
  desktop.send(Event<void>{"auth-expired"});
  EXPECT_EQ(heard, R"({"event":"auth-expired","payload":null})");
}

}  // namespace
}  // namespace quorva
