/*
 * Tests a file path that is staged in the database and handed to a file dialog at most once. Each
 * test stages a path and then reports dialogs through show(), which returns the path to the dialog
 * that takes it and nothing to the others. A fixed clock sets the exact age of a staged path.
 */
#include "handoff/staged_file.h"

#include <gmock/gmock.h>

#include "base/clock.h"
#include "db/handoff_store.h"
#include "tests/sandbox.h"

namespace quorva::handoff {
namespace {

using namespace std::chrono_literals;
using namespace std::string_literals;

class StagedFile : public testing::Test {
 protected:
  std::optional<std::string> show(std::string title, bool shows_text_box = false) {
    return note_dialog_and_take_staged(*db, {"gedit", title, shows_text_box}, run);
  }

  FixedClock clock{*parse_time("2026-03-01T09:00:00Z")};
  Sandbox sandbox;
  std::shared_ptr<Database> db = Database::open(sandbox / "quorva.db", {});
  std::vector<std::string> events;
  quorva::Run run{
      [this](std::string_view name, std::string facts) { events.push_back(std::string(name) + facts); }};
};

TEST_F(StagedFile, WaitsBehindSaveDialogsForTheFirstOpenDialog) {
  stage_handoff_file(db, "/in/cv.pdf");
  EXPECT_FALSE(show("SAVED pictures"));
  // The text box flag is set here, and the dialog is reported as a save; the empty title below,
  // without the flag, counts as an open one.
  EXPECT_FALSE(show("Exportieren", true));
  EXPECT_EQ(show(""), "/in/cv.pdf");
  EXPECT_FALSE(show("Open"));

  const auto seen = [](std::string kind) {
    return R"(file_dialog_opened{"app_id":"gedit","kind":")" + kind + R"(","source":"hook"})";
  };
  EXPECT_THAT(events, testing::ElementsAre(seen("save"), seen("save"), seen("open"), seen("open")));
}

TEST_F(StagedFile, IsUsedUpButNotPlacedWhenItIsStaleOrWouldNameAnotherFile) {
  const struct {
    std::string path;
    std::chrono::milliseconds age;
    bool is_placed;
  } cases[] = {
      {"/in/a b.pdf", 30'900ms, true}, {"/in/a.pdf", 31s, false},       {"/in/a.pdf ", 0s, false},
      {"/in/a.pdf\n", 0s, false},      {"/in/a.pdf\0.old"s, 0s, false}, {"/in/\xff.pdf", 0s, false},
  };
  for (const auto& [path, age, is_placed] : cases) {
    stage_handoff_file(db, path);
    clock.advance(age);
    EXPECT_EQ(show("Open").has_value(), is_placed) << path;
    // Even a path that was refused is gone, and an hour as the limit shows that its age is not the
    // reason.
    EXPECT_FALSE(take_staged_handoff_file(db, 1h)) << path;
  }
}

}  // namespace
}  // namespace quorva::handoff
