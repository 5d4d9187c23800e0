// Watching with the system's real events and a clock that the test turns: what takes long, and what happens
// while something else is under way. The main roads are in tests/program/watching.test.ts.
#include "spaces/spaces.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <atomic>
#include <cstring>
#include <future>
#include <thread>

#include "base/local_date.h"
#include "db/index/file_index.h"
#include "db/settings.h"
#include "files/move/placed_paths.h"
#include "files/move/running_operations.h"
#include "history/ledger/ledger_run.h"
#include "knowledge/reading/begun_readings.h"
#include "knowledge/reading/ingestion.h"
#include "rules/run/automation_guard.h"
#include "rules/run/stored_rules.h"
#include "spaces/watching/debouncer.h"
#include "spaces/watching/waiting_files.h"
#include "spaces/watching/why_unwatched.h"
#include "tests/rules/written.h"
#include "tests/sandbox.h"

namespace quorva::spaces {
namespace {
namespace fs = std::filesystem;
using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::UnorderedElementsAre;

// Runs a real Spaces over home/in, with one rule that moves PDFs into Bills/2024. Files no rule
// has settled come back through the leftovers callback as "path folder", with "-" for no folder.
// The watch works on threads of its own, so tests don't sleep for a fixed time: they turn the
// clock until a condition holds, or call settle().
class SpacesTest : public testing::Test, Events {
 protected:
  SpacesTest() {
    setenv("HOME", disk_.path().c_str(), 1);  // For the backups of rule runs.
    fs::create_directories(folder_);
    spaces_.hand_leftovers_to({[](const std::string&) { return true; },
                               [this](const Space&, const Leftover& file) {
                                 note(file.path.substr(folder_.native().size() + 1) + " " +
                                      file.rule_folder.value_or("-"));
                               }});
    spaces_.start_watching(in_background_);
    space_.folder_path = folder_;
    space_.auto_run_on_change = true;
    // The returned space replaces the local one because later updates and lookups need its id.
    space_ = spaces_.create_space(space_);
    add_rule("pdf", rules::move_to("Bills/2024"));
  }
  void TearDown() override {  // The threads send events to this test, so they end before it does.
    // The threads run with life_, so it has to be stopped before clear() joins them, or the join
    // could wait without end.
    life_.stop("end");
    threads_.clear();
  }

  void add_rule(const char* extension, rules::Action action, bool stop_on_match = true) {
    rules::Rule rule = rules::rule_of({{"ext", "is", extension}}, {std::move(action)});
    rule.stop_on_match = stop_on_match;
    space_.rule_ids.push_back(*rules::create_rule(*db_, rule).rule.id);
    spaces_.update_space(space_);
  }

  // The name is also the content, so files with different names differ in their bytes too.
  fs::path write(const std::string& name) { return disk_.write("home/in/" + name, name); }

  // The limit of two minutes is real time, while the test's clock moves 100 ms per round. A failed
  // ASSERT leaves just this function, so the calling test goes on after it.
  void turn_clock_until(const std::function<bool()>& holds) {
    const auto end = std::chrono::steady_clock::now() + 2min;
    while (!holds()) {
      ASSERT_LT(std::chrono::steady_clock::now(), end);
      clock_.advance(100ms);
      std::this_thread::sleep_for(1ms);
    }
  }

  // Until all that has happened so far is handled. Answers what the AI step got meanwhile.
  std::vector<std::string> settle() {
    // The mark has no extension, so no rule takes it and it ends up among the leftovers as "mark1
    // -". The counter gives a new name per call, as a known file might not be reported again.
    const std::string mark = "mark" + std::to_string(++marks_);
    write(mark);
    turn_clock_until([&] {
      const std::lock_guard lock(mutex_);
      // Takes the mark out as it is found, so callers see their own files alone.
      return std::erase(leftovers_, mark + " -") > 0;
    });
    const std::lock_guard lock(mutex_);
    return std::exchange(leftovers_, {});
  }

  // Of a file whose rules can't run yet.
  void wait_until_taken(const fs::path& file) {
    turn_clock_until([&] { return spaces_.watcher_counters().currently_indexing == file; });
  }

  // Returns at once while hanging_disk_ is false. While it is true, the sending thread is blocked
  // until the flag is cleared and notified.
  void send_text(std::string_view, std::string) override { hanging_disk_.wait(true); }
  void note(std::string leftover) {
    const std::lock_guard lock(mutex_);
    leftovers_.push_back(std::move(leftover));
  }

  FixedClock clock_{wall_now()};
  Sandbox disk_;
  const fs::path folder_ = disk_ / "home/in";
  std::shared_ptr<Database> db_ = Database::open(disk_ / "quorva.db", std::nullopt);
  OcrService ocr_{*db_};
  Ingestion ingestion_{*db_, ocr_, nullptr};
  rules::AutomationGuards guards_;
  quorva::Run life_;
  std::atomic<bool> hanging_disk_ = false;  // Whatever a watch does then takes for ever.
  std::mutex mutex_;
  std::vector<std::string> leftovers_;
  int marks_ = 0;
  Space space_;
  // A member, so that tests can give the same database, guards and events to a second Spaces,
  // which stands for the next start of the program. It holds references to members above it, so
  // they have to be declared first.
  const WatcherTools tools_{*db_, ingestion_, guards_, *this, [](auto&, auto&) {}, "device", life_};
  Spaces spaces_{disk_ / "data", tools_};
  // Declared after spaces_, so it is destroyed before it and no thread outlives the object it
  // works on.
  std::vector<std::jthread> threads_;
  const Spaces::InBackground in_background_ = [this](auto, auto body) { threads_.emplace_back(body, life_); };
};

TEST_F(SpacesTest, TheAiStepGetsWhatNoRuleHasClaimedOrMovedAway) {
  // With stop_on_match off the file stays open to the AI step and is reported under its new name.
  // The "md" rule does the same rename but stops there, so that file is not reported.
  add_rule("txt", rules::rename_to("new {file.stem}"), false);
  add_rule("md", rules::rename_to("new {file.stem}"));
  add_rule("zip", rules::move_to(disk_ / "home/elsewhere"));
  for (const char* name : {"filed.pdf", "renamed.txt", "claimed.md", "away.zip", "untouched.jpg"})
    write(name);
  EXPECT_THAT(settle(), UnorderedElementsAre("Bills/2024/filed.pdf Bills/2024", "new renamed.txt -",
                                             "untouched.jpg -"));
  EXPECT_TRUE(fs::exists(folder_ / "new claimed.md"));
  EXPECT_TRUE(fs::exists(disk_ / "home/elsewhere/away.zip"));
  EXPECT_THAT(settle(), UnorderedElementsAre());  // Nor do the renames come back as new files.
}

TEST_F(SpacesTest, PausesInABurstLoseNoFile) {
  constexpr size_t kFiles = 500;
  for (size_t i = 0; i < kFiles; ++i) write(std::to_string(i) + ".jpg");
  while (spaces_.watcher_counters().queue_depth < kFiles) std::this_thread::sleep_for(1ms);
  // Makes all the files due at once, so the pauses below fall into the middle of the work.
  clock_.advance(kDebounceTime);
  for (int pause = 0; pause < 40; ++pause) {
    std::this_thread::sleep_for(1ms);
    spaces_.set_paused(space_.id, true);
    spaces_.set_paused(space_.id, false);
  }
  // The exact number shows that no file was lost and none was reported twice.
  EXPECT_EQ(settle().size(), kFiles);
}

TEST_F(SpacesTest, TheNextStartGoesOnWithNewFilesAndNotWithThoseThatWerePutBack) {
  note_placed_path(write("put back.pdf"));
  const fs::path arrived = write("new.pdf");
  while (spaces_.watcher_counters().queue_depth < 2) std::this_thread::sleep_for(1ms);
  // The clock has not been turned, so both files are still queued. Of the two, just the one that
  // was not put back is stored for the next start.
  spaces_.stop_watching();
  EXPECT_EQ(read_waiting_files(*db_), (WaitingFiles{{space_.id, {arrived}}}));
}

TEST_F(SpacesTest, AListFromBeforeAKillFilesNothingThatHasComeBackSince) {
  const fs::path back = write("back.pdf"), filed = folder_ / "Bills/2024/back.pdf";
  turn_clock_until([&] { return fs::exists(filed); });
  spaces_.stop_watching();
  fs::rename(filed, back);
  const fs::path waiting = write("waiting.pdf");
  // Replaces what stopping has stored with an older list that still names back.pdf, although it
  // has been filed since. The next start must file waiting.pdf and leave the other.
  store_waiting_files(*db_, {{space_.id, {back, waiting}}});
  add_waiting_files(*db_, space_.id, {waiting}, kMissedFiles);

  Spaces next(disk_ / "data", tools_);
  next.start_watching(in_background_);
  EXPECT_THAT(next.missed_files(space_.id), ElementsAre()) << "It is filed without a word.";
  turn_clock_until([&] { return !fs::exists(waiting); });
  EXPECT_TRUE(fs::exists(back));
  // The threads are working on the local Spaces, so they have to end before it goes out of scope.
  // The later call by the test framework finds none left.
  TearDown();
}

TEST_F(SpacesTest, AFileThatWasPutBackStaysWhenItIsSavedUntilItHasAnotherName) {
  const fs::path bill = write("bill.pdf"), filed = folder_ / "Bills/2024/bill.pdf";
  turn_clock_until([&] { return fs::exists(filed); });
  fs::rename(filed, bill);
  settle();
  clock_.advance(1h);
  std::ofstream(bill, std::ios::app) << "paid";
  // The file system stamps writes with real time, but the test's clock is more than an hour ahead.
  // Without this the save would look old.
  fs::last_write_time(bill, std::chrono::file_clock::from_sys(wall_now()));
  settle();
  EXPECT_TRUE(fs::exists(bill));

  fs::rename(bill, folder_ / "paid.pdf");
  turn_clock_until([&] { return fs::exists(folder_ / "Bills/2024/paid.pdf"); });
}

TEST_F(SpacesTest, AFileThatIsWrittenInPiecesIsFiledOnceItIsWhole) {
  const auto write_on = [&](const fs::path& file, const char* text) {
    std::ofstream writer(file, std::ios::app);  // As long as it is open, nobody takes the file.
    writer << text << std::flush;
    fs::last_write_time(file, std::chrono::file_clock::from_sys(wall_now()));
  };
  struct Case {
    const char *name, *first, *rest;
    std::chrono::milliseconds pause;
  };
  // The first file starts as a PDF but has no %%EOF yet, so even 20 s of quiet must not get it
  // filed. The second gives no such sign, and its pause is just 3.5 s.
  for (const auto& [name, first, rest, pause] :
       {Case{"scan.pdf", "%PDF-1.7 page 1", " page 2 %%EOF", 20s}, {"list.pdf", "one", " two", 3500ms}}) {
    const fs::path file = folder_ / name, filed = folder_ / "Bills/2024" / name;
    write_on(file, first);
    const SteadyTime later = steady_now() + pause;
    turn_clock_until([&] { return steady_now() >= later; });
    ASSERT_TRUE(fs::exists(file));
    write_on(file, rest);
    turn_clock_until([&] { return fs::exists(filed); });
    EXPECT_EQ(fs::file_size(filed), std::strlen(first) + std::strlen(rest));
  }
}

TEST_F(SpacesTest, SubtitlesWaitForTheirFilm) {
  for (const char* extension : {"srt", "mp4"}) add_rule(extension, rules::move_to("Films/{file.stem}"));
  // Nobody can set the time at which a file came.
  clock_.advance(std::max(0ns, std::chrono::system_clock::now() - wall_now()));
  const fs::path subtitles = write("Film.en.srt");
  const SteadyTime later = steady_now() + 8s;
  turn_clock_until([&] { return steady_now() >= later; });
  const fs::path film = write("Film.mp4");
  while (spaces_.watcher_counters().queue_depth < 2) std::this_thread::sleep_for(1ms);
  turn_clock_until([&] { return !fs::exists(film) && !fs::exists(subtitles); });
  // By its own stem the file would go to Films/Film.en. It lands in Films/Film because it follows
  // the film.
  EXPECT_TRUE(fs::exists(folder_ / "Films/Film/Film.en.srt"));
}

TEST_F(SpacesTest, FilesThatCameWhileNobodyWatchedAreFiledWhenThePersonSaysSo) {
  spaces_.stop_watching();
  const fs::path file = write("new.pdf");
  add_waiting_files(*db_, space_.id, {file}, kMissedFiles);
  Spaces next(disk_ / "data", tools_);
  next.start_watching(in_background_);
  turn_clock_until([&] { return next.watcher_counters().active_spaces == 1; });
  EXPECT_THAT(next.missed_files(space_.id), ElementsAre(file));
  next.file_missed_files();
  // Still stored after the person has agreed, since the file has not been moved yet.
  EXPECT_EQ(read_waiting_files(*db_), (WaitingFiles{{space_.id, {file}}}))
      << "For the start after a power cut.";
  turn_clock_until([&] { return !fs::exists(file); });
  EXPECT_THAT(next.missed_files(space_.id), ElementsAre());
  TearDown();
}

TEST_F(SpacesTest, RulesFollowAFolderThatWasMovedWhileNobodyWatched) {
  const auto file = [&](const char* name, const char* into) {
    write(name);
    turn_clock_until([&] { return fs::exists(folder_ / into / name); });
  };
  file("1.pdf", "Bills/2024");
  fs::create_directory(folder_ / "Old");
  settle();
  fs::rename(folder_ / "Bills/2024", folder_ / "Old/2024");
  file("2.pdf", "Old/2024");  // As with a watch.

  spaces_.stop_watching();
  // Two moves between watches: the rule's folder leaves Old, and Old itself gets another name. The
  // rule has to find Paid, though nothing is left at the old path.
  fs::rename(folder_ / "Old/2024", folder_ / "Paid");
  fs::rename(folder_ / "Old", folder_ / "Papers");
  Spaces next(disk_ / "data", tools_);
  next.start_watching(in_background_);
  file("3.pdf", "Paid");

  next.set_paused(space_.id, true);
  // A pause counts as time without a watch too, so the folder has to be found again when it ends.
  fs::rename(folder_ / "Paid", folder_ / "Papers/Paid bills");
  next.set_paused(space_.id, false);
  file("4.pdf", "Papers/Paid bills");
  // A rule that kept an old path would have created that folder again.
  EXPECT_FALSE(fs::exists(folder_ / "Old") || fs::exists(folder_ / "Paid"));
  TearDown();
}

TEST_F(SpacesTest, EqualFilesAreAllFiled) {
  // The bytes are the same and the names differ. Six is more than the three passes an hour that
  // the loop table grants one file, so these must not be taken for one.
  for (int n = 1; n <= 6; ++n) disk_.write("home/in/form " + std::to_string(n) + ".pdf", "a blank form");
  settle();
  for (int n = 1; n <= 6; ++n)
    EXPECT_TRUE(fs::exists(folder_ / "Bills/2024" / ("form " + std::to_string(n) + ".pdf")));
}

TEST_F(SpacesTest, TheSameFileOnceMoreIsANewOneWhereTheOneThatWasPutBackHasLeft) {
  const fs::path bill = write("bill.pdf"), filed = folder_ / "Bills/2024/bill.pdf";
  settle();
  {
    LedgerRun undo(*db_, {.id = "undo", .folder = folder_, .prompt = "Undo"});
    undo.move({filed, bill});
  }
  settle();
  ASSERT_TRUE(fs::exists(bill));
  // First the watch gets time to see the file leave, then it leaves and is replaced in one go.
  for (const bool is_quick : {false, true}) {
    const fs::path away = disk_ / (is_quick ? "away" : "away too");
    fs::rename(bill, away);
    if (!is_quick) settle();
    fs::copy_file(away, bill);
    // Name, size, bytes and time now all match the file that was put back, yet this copy is a new
    // arrival and has to be filed.
    fs::last_write_time(bill, fs::last_write_time(away));  // As file managers copy.
    settle();
    EXPECT_FALSE(fs::exists(bill));
    ASSERT_TRUE(fs::exists(filed));
    fs::rename(filed, bill);
    settle();
  }
}

TEST_F(SpacesTest, AFileThatWasRenamedByHandAndSavedAsANewOneIsStillThatFile) {
  add_rule("txt", rules::rename_to("{modified.year} {stem}"));
  const std::string year = local_date_today().substr(0, 4);
  write("bill.txt");
  settle();
  const fs::path mine = folder_ / (year + " bill Ann.txt");
  fs::rename(folder_ / (year + " bill.txt"), mine);
  settle();
  disk_.write("home/in/.saving", "more words than before");
  // Many editors save like this: a new file with other content takes over the name. If it passed
  // for a new arrival, the rule would put the year in front a second time.
  fs::rename(folder_ / ".saving", mine);
  settle();
  EXPECT_TRUE(fs::exists(mine));
}

TEST_F(SpacesTest, AFileThatAFullDiskHadNoRoomForIsReadLater) {
  for (const char* key : {"tos_accepted", "content_analysis_enabled"}) write_setting(*db_, key, "true");
  space_.kg_ingest = true;
  spaces_.update_space(space_);
  remember_begun_reading(*db_, folder_);
  spaces_.stop_watching();
  std::string long_text;
  for (int i = 0; i < 100'000; ++i) long_text += "word" + std::to_string(i) + ' ';
  const std::string first = disk_.write("home/in/a.txt", long_text), second = write("b.txt");
  // At this limit SQLite fails a write that needs more pages, just as it does on a full disk.
  const auto limit_pages = [&](const std::string& count) {
    Connection(*db_).batch("PRAGMA max_page_count = " + count);
  };
  const auto pages =
      Connection(*db_).first("PRAGMA page_count", [](const Row& row) { return row.integer(0); });
  // Leaves 30 pages of room: enough for the short file, but not for the 100,000 different words of
  // the long one.
  limit_pages(std::to_string(*pages + 30));
  clock_.advance(1min);  // The files are older than the next watch.

  Spaces next(disk_ / "data", tools_);
  next.start_watching(in_background_);
  turn_clock_until([&] { return indexed_file_version(*db_, second).has_value(); });
  // The short file is read although the long one failed, so one failure does not block the rest.
  EXPECT_FALSE(indexed_file_version(*db_, first));
  limit_pages("1000000");
  turn_clock_until([&] { return indexed_file_version(*db_, first).has_value(); });
  TearDown();
}

TEST_F(SpacesTest, AHangingDiskDoesNotHoldUpTheEnd) {
  // Set before the rename, so that the watch hangs while it reports the missing folder.
  hanging_disk_ = true;
  fs::rename(folder_, disk_ / "home/gone");  // The watch has to tell that.
  while (spaces_.watcher_counters().unwatched.empty()) std::this_thread::sleep_for(1ms);
  // Runs on another thread, so a stop that hangs fails the wait below and does not freeze the test
  // there.
  const auto end = std::async(std::launch::async, [&] { spaces_.stop_watching(); });
  EXPECT_EQ(end.wait_for(1min), std::future_status::ready);
  // The flag has to change before the notification, or the blocked thread would wait again and
  // could not be joined.
  hanging_disk_ = false;
  hanging_disk_.notify_all();
}

TEST_F(SpacesTest, AWriteCountsUnlessTheFileGetsAnOldTimeBack) {
  const fs::path restored = write("restored.jpg"), edited = write("edited.jpg");
  settle();
  clock_.advance(2min);
  for (const fs::path& file : {restored, edited}) std::ofstream(file, std::ios::app) << "more";
  fs::last_write_time(
      edited, std::chrono::file_clock::from_sys(wall_now() + 1h));  // However far the clock is turned.
  // Both files were written after two minutes on the test's clock, but restored.jpg carries the
  // real time, which is older. Just the one with a newer time counts as changed.
  EXPECT_THAT(settle(), UnorderedElementsAre("edited.jpg -"));
}

TEST_F(SpacesTest, AFileWaitsForAnUndoAndThenForItsNewWriter) {
  auto undo = begin_undo_run(*db_, UndoKind::kSession, "task", std::nullopt);
  const fs::path file = write("a.pdf");
  wait_until_taken(file);
  // Opened while the run waits for the undo, so whether the file is in use has to be checked after
  // the wait and not just before it.
  std::ofstream writer(file, std::ios::app);
  undo.reset();
  settle();
  EXPECT_TRUE(fs::exists(file));

  writer.close();
  turn_clock_until([&] { return !fs::exists(file); });
}

TEST_F(SpacesTest, ARunThatHasWaitedLooksAtItsSpaceAgain) {
  auto other_run = guards_.acquire_automation_run_guard(*db_, {"other"}, folder_);
  const fs::path file = write("a.pdf");
  wait_until_taken(file);
  // The run has already taken the file but is held up by the guard. With the rules it knew before
  // the wait, it would still move it.
  space_.rule_ids.clear();
  spaces_.update_space(space_);
  other_run.reset();
  settle();
  EXPECT_TRUE(fs::exists(file));
}

TEST_F(SpacesTest, AnEntryThatCouldNotBeClosedHoldsUpNoOtherFile) {
  write("a.pdf");
  settle();
  // Puts the finished session back to the state of one that was never closed.
  Connection(db_).batch("UPDATE sort_sessions SET status = 'in_progress'");
  write("b.pdf");
  settle();
  EXPECT_TRUE(fs::exists(folder_ / "Bills/2024/b.pdf"));
}

TEST_F(SpacesTest, AFileThatALongSortMovesAwayKeepsItsRow) {
  const fs::path file = write("a.txt");
  settle();
  upsert_indexed_file(db_, file.native(), space_.id, 1, 5, 4);
  const fs::path target = disk_ / "home/sorted/a.txt";
  {
    const auto operation = begin_file_operation(*db_, FileOperationKind::kSort);
    LedgerRun sort(*db_, {.id = "sort", .folder = folder_, .prompt = "Sort"});
    // The watch sees the file leave while the sort is still under way. Taking that for a deletion
    // would drop the row, which should end up under the target path.
    sort.move({file, target});
    write("b.jpg");
    while (spaces_.watcher_counters().queue_depth < 2) std::this_thread::sleep_for(1ms);
    const SteadyTime end = steady_now() + 10s;
    // Both conditions matter: ten seconds give the watch time to act on the departure, and the
    // shorter queue shows that it has dealt with a file.
    turn_clock_until([&] { return steady_now() > end && spaces_.watcher_counters().queue_depth < 2; });
  }
  settle();
  EXPECT_TRUE(indexed_file_version(db_, target.native()));
}

TEST_F(SpacesTest, ARenamedParentIsNoticedThoughItSendsNoEvent) {
  // The system reports changes to the watched folder itself, not to the folders above it, so the
  // watch has to find out by looking again.
  fs::rename(disk_ / "home", disk_ / "away");
  turn_clock_until([&] { return spaces_.watcher_counters().unwatched.contains(space_.id); });
  const auto status = json::to_json_value(spaces_.watcher_counters());
  EXPECT_THAT(status.text_at("/unwatched/" + space_.id),
              testing::Pointee("Failed to watch " + folder_.string() +
                               ": it was moved or deleted, or its drive is not connected"));
  EXPECT_THAT(status.text_at("/unwatched_phrases/" + space_.id + "/code"),
              testing::Pointee(std::string(kFolderAway.code)));
  disk_.write("away/in/meanwhile.pdf", "meanwhile");
  fs::rename(disk_ / "away", disk_ / "home");
  turn_clock_until([&] { return spaces_.watcher_counters().active_spaces == 1; });
  settle();
  // It arrived while the folder was away, so it stays where it is and is not filed unasked.
  EXPECT_TRUE(fs::exists(folder_ / "meanwhile.pdf"));
}

}  // namespace
}  // namespace quorva::spaces
