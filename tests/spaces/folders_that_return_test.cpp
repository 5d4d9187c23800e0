// Watched folders that are renamed, deleted, restored, unplugged and filed into by rules, while the program
// runs and while it doesn't. Once they are back, each file that is there is found by its words. SEED=7 RUNS=1
// repeats one story.
#include <fmt/format.h>
#include <fmt/ranges.h>
#include <gmock/gmock.h>

#include <algorithm>
#include <atomic>
#include <functional>
#include <random>
#include <thread>

#include "base/patterns.h"
#include "db/settings.h"
#include "knowledge/reading/begun_readings.h"
#include "knowledge/reading/ingest_directory.h"
#include "rules/run/automation_guard.h"
#include "rules/run/stored_rules.h"
#include "spaces/spaces.h"
#include "tests/documents/facts/photo.h"
#include "tests/rules/written.h"
#include "tests/sandbox.h"
#include "tests/seeds.h"

namespace quorva::spaces {
namespace {
namespace fs = std::filesystem;
using namespace std::chrono_literals;

// Holds the disk, the database and a program that can be ended and started at will. The functions
// below act on them like a person or the passing of time, and most note in story_ what they did.
// Program time moves when a test turns clock_, while the threads run in real time, so waiting is
// done by turning the clock until something has happened.
class FoldersThatReturn : public testing::Test, Events {
 protected:
  struct Program {  // From its start to its end.
    explicit Program(FoldersThatReturn& test)
        : spaces(test.disk_ / "data",
                 {*test.db_, test.ingestion_, test.guards_, test, [](auto&, auto&) {}, "device", life}) {
      // The watch hands over its long-running work as bodies, which run here as threads until the
      // program ends.
      spaces.start_watching([this](auto, auto body) { threads.emplace_back(body, life); });
    }
    // The order matters: clearing the threads joins them, so the watch and life have to be stopped
    // before, or a body that still runs would hold up the end.
    ~Program() {
      spaces.stop_watching();
      life.stop("end");
      threads.clear();
    }
    // Declared before spaces, which receives it while being made.
    quorva::Run life;
    Spaces spaces;
    std::vector<std::jthread> threads;
  };

  FoldersThatReturn() {
    setenv("HOME", disk_.path().c_str(), 1);  // For the backups of rule runs.
    for (const char* key : {"tos_accepted", "content_analysis_enabled"}) write_setting(*db_, key, "true");
    for (const fs::path& folder : {documents_, downloads_, trash_}) fs::create_directories(folder);
    for (const char* name : {"Letters/a", "Letters/Old/b", "Taxes/c"}) write(documents_ / name);
    program_ends_or_starts();
    // Files that arrive in Downloads as .txt go to Documents/Bills, a folder that does not exist
    // yet.
    const auto rule = rules::create_rule(
        *db_, rules::rule_of({{"ext", "is", "txt"}}, {rules::move_to(documents_ / "Bills")}));
    for (const fs::path& folder : {documents_, downloads_}) {
      Space space;
      space.folder_path = folder;
      space = program_->spaces.create_space(space);
      space.kg_ingest = space.auto_run_on_change = true;
      if (folder == downloads_) space.rule_ids = {*rule.rule.id};
      program_->spaces.update_space(space);
    }
    // Reads both folders at once, so that a test starts with the three letters known.
    for (const fs::path& folder : {documents_, downloads_})
      ingest_directory(ingestion_, {.directory = folder, .device_id = "device"}, quorva::Run());
  }

  // Gives 0 to count - 1. The count must not be 0, as it would wrap around to a huge range, so
  // callers check for empty lists first.
  size_t any(size_t count) { return std::uniform_int_distribution<size_t>(0, count - 1)(random_); }
  std::string shown(const fs::path& path) { return path.lexically_relative(disk_.path()); }
  void told(const std::string& step) { story_ += step + "\n"; }

  // Each has a word that no other has.
  fs::path write(fs::path file) {
    // The word has 8 characters, as not_found() cuts it out by that length. Four digits suffice up
    // to 9999 files.
    const std::string word = fmt::format("word{:04}", ++words_);
    file += fmt::format(" {}.txt", words_);
    disk_.write(shown(file), "a letter about " + word + " from Ann Lee of Kestrel Mining Ltd");
    told("written: " + shown(file));
    return file;
  }
  void move(const fs::path& from, const fs::path& to) {
    // Told before it is done, so that the story also shows a move that throws.
    told("by hand: " + shown(from) + " -> " + shown(to));
    fs::rename(from, to);
  }

  // There must be a space for this folder, as the result of the search is used unchecked.
  Space space_at(const fs::path& folder) {
    const auto spaces = program_->spaces.list().all();
    return *std::ranges::find(spaces, folder.native(), &Space::folder_path);
  }

  std::vector<fs::path> folders_in(const fs::path& folder) {
    std::vector<fs::path> folders;
    for (const auto& entry : fs::recursive_directory_iterator(folder)) {
      if (entry.is_directory()) folders.push_back(entry.path());
    }
    // The disk lists folders in no fixed order. Sorted, the same seed picks the same folder again.
    std::ranges::sort(folders);
    return folders;
  }

  // --- What may happen ---

  void something_arrives() {
    // While the documents are away, everything arrives in Downloads, as nothing may be written at
    // their old place.
    if (any(2) || is_away()) {
      write(downloads_ / "bill");
    } else {
      const std::vector<fs::path> folders = folders_in(documents_);
      write((folders.empty() || !any(3) ? documents_ : folders[any(folders.size())]) / "letter");
    }
  }

  void documents_go() {
    if (is_away()) return;
    // One time in three it is a drive that is unplugged, otherwise a folder that is renamed.
    is_unplugged_ = any(3) == 0;
    if (is_unplugged_)
      write_setting(*db_, "mount_points_seen", fmt::format(R"(["{}"])", documents_.native()));
    move(documents_, away_);
    if (is_unplugged_) fs::create_directory(documents_);  // The empty mount point.
  }

  void documents_return() {
    if (!is_away()) return;
    if (fs::exists(documents_)) fs::remove(documents_);  // Fails when anything was put into it.
    move(away_, documents_);
    write_setting(*db_, "mount_points_seen", "[]");
  }

  // Instead of giving it its old name.
  void person_tells_where_documents_are() {
    if (!is_away() || !program_) return;
    told("the person tells where they are: " + shown(away_));
    for (Space space : program_->spaces.list().all()) {
      if (space.folder_path != documents_) continue;
      space.folder_path = away_;
      program_->spaces.update_space(space);
    }
    // What was deleted before shall return to the new place, so Documents/Letters becomes
    // Documents elsewhere/Letters.
    for (auto& [folder, _] : deleted_) folder = away_ / folder.lexically_relative(documents_);
    // The place where they are becomes their proper one, and away_ gets a name that does not exist
    // yet. From then on is_away() is false.
    documents_ = std::exchange(away_, disk_ / fmt::format("Elsewhere {}", ++names_));
  }

  void folder_is_renamed() {
    const auto folders = is_away() ? std::vector<fs::path>() : folders_in(documents_);
    if (folders.empty()) return;
    const fs::path& folder = folders[any(folders.size())];
    move(folder, folder.parent_path() / fmt::format("Folder {}", ++names_));
  }

  void folder_is_deleted() {
    const auto folders = is_away() ? std::vector<fs::path>() : folders_in(documents_);
    if (folders.empty()) return;
    const fs::path& folder = folders[any(folders.size())];
    const fs::path place = trash_ / fmt::format("{}", ++names_);
    move(folder, place);
    deleted_.emplace_back(folder, place);
  }

  void folder_is_restored() {
    if (deleted_.empty() || is_away()) return;
    const auto each = deleted_.begin() + static_cast<ptrdiff_t>(any(deleted_.size()));
    // A copy, as the entry is erased before its paths are used.
    const auto [folder, place] = *each;
    deleted_.erase(each);
    // The folder above may be deleted itself. If Letters/Old went first and then Letters,
    // restoring Old makes a new Letters, and the old Letters then returns as "Folder" with a
    // number.
    fs::create_directories(folder.parent_path());
    move(place, fs::exists(folder) ? folder.parent_path() / fmt::format("Folder {}", ++names_) : folder);
  }

  void program_ends_or_starts() {
    told(program_ ? "the program ends" : "the program starts");
    clock_.advance(1min);  // It had stood still, and now what is there is older than the next watch.
    // wait_for_look_at() compares with this moment to tell a look by the present program from an
    // earlier one.
    started_ = wall_now();
    // The cast gives both branches the type void, since emplace() returns a reference.
    program_ ? program_.reset() : void(program_.emplace(*this));
  }
  // What had come before the program was started is found by then.
  void wait_for_look_at(const fs::path& folder) {
    while (heard_until(*db_, folder) < started_ - 1s) turn_clock();
  }
  bool happens(const std::function<bool()>& has_happened) {
    // The limit is in real time, since the program's clock is driven by this very loop. LIMIT sets
    // the seconds.
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(number_from("LIMIT", 300));
    while (!has_happened() && std::chrono::steady_clock::now() < end) turn_clock();
    return has_happened();
  }
  bool comes(const fs::path& file) {
    return happens([&] { return fs::exists(file); });
  }

  void time_passes(int seconds) {
    told(fmt::format("{} s pass", seconds));
    // Ten turns of 100 ms make a second, and each gives the threads at least 1 ms of real time.
    for (int i = 0; i < seconds * 10; ++i) turn_clock();
  }

  // --- What must hold ---

  void expect_no_new_documents() {
    if (!is_away()) return;
    // An unplugged drive leaves its empty mount point behind, and a renamed folder leaves nothing.
    // Anything else at the old place was made by the program.
    EXPECT_EQ(fs::exists(documents_), is_unplugged_) << "the program has made them anew";
    EXPECT_TRUE(!fs::exists(documents_) || fs::is_empty(documents_)) << "a file lies below a drive";
  }

  std::vector<std::string> not_found() {
    std::vector<std::string> lost;
    for (const fs::path& folder : {documents_, downloads_}) {
      for (const auto& entry : fs::recursive_directory_iterator(folder)) {
        if (!entry.is_regular_file()) continue;
        const std::string text = disk_.read(shown(entry.path()));
        const size_t word = text.find("word");  // None when a rule is just filing it: it is met next time.
        // It is not enough that the word is known: it has to lead to the path where the file lies
        // now, so entries left at an old path do not count.
        if (word == text.npos ||
            !Connection(db_).exists("SELECT 1 FROM file_search WHERE path = ? AND id IN"
                                    " (SELECT rowid / 256 FROM file_texts_fts WHERE file_texts_fts MATCH ?)",
                                    entry.path().native(), text.substr(word, 8))) {
          lost.push_back(shown(entry.path()));
        }
      }
    }
    return lost;
  }

  void play(uint32_t seed) {
    // All choices of a story come from this one generator, so the seed alone repeats them.
    random_.seed(seed);
    // The end is drawn anew before each step, which gives at least 5 and at most 14 steps.
    for (size_t step = 0; step < 5 + any(10) && !HasFailure(); ++step) {
      switch (any(11)) {
        case 0:
        case 1:
          something_arrives();
          break;
        case 2:
          documents_go();
          break;
        case 3:
          documents_return();
          break;
        case 4:
          folder_is_renamed();
          break;
        case 5:
          folder_is_deleted();
          break;
        case 6:
          folder_is_restored();
          break;
        case 7:
          program_ends_or_starts();
          break;
        case 8:
          person_tells_where_documents_are();
          break;
        default:
          // Two of the eleven numbers, 9 and 10, come here, and 0 to 59 seconds pass.
          time_passes(static_cast<int>(any(60)));
      }
      expect_no_new_documents();
    }
    if (!HasFailure()) expect_all_found();
  }

  // Once all are back.
  void expect_all_found() {
    // Has to come first: folder_is_restored() does nothing while the documents are away, and the
    // loop after it would not end.
    documents_return();
    while (!deleted_.empty()) folder_is_restored();
    if (!program_) program_ends_or_starts();
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(number_from("LIMIT", 30));
    std::vector<std::string> lost;
    // Ends after five looks in a row that miss nothing. After a miss the count goes on from 1, so
    // four more are enough. A rule may move a file between two looks, which is why one is not
    // trusted.
    for (int calm = 0; calm < 5 && std::chrono::steady_clock::now() < end;
         ++calm) {  // A rule may still file some.
      for (int i = 0; i < 30; ++i) turn_clock();
      lost = not_found();
      if (!lost.empty()) calm = 0;
    }
    EXPECT_THAT(lost, testing::IsEmpty());
  }

  bool is_away() const { return fs::exists(away_); }
  void turn_clock() {
    clock_.advance(100ms);
    // Real time for the threads to notice that the clock has moved.
    std::this_thread::sleep_for(1ms);
  }
  void send_text(std::string_view, std::string) override {}

  // Comes first, so that the members below are made under it, and starts at the present time, near
  // the times that the disk gives to files.
  FixedClock clock_{wall_now()};
  Sandbox disk_;
  fs::path documents_ = disk_ / "Documents", away_ = disk_ / "Documents elsewhere";
  const fs::path downloads_ = disk_ / "Downloads", trash_ = disk_ / "Trash";
  std::shared_ptr<Database> db_ = Database::open(disk_ / "quorva.db", std::nullopt);
  OcrService ocr_{*db_};
  // The model is played here. It finds the file names in the headings of the prompt and answers
  // with one card for each, which names Ann Lee.
  Ingestion ingestion_{
      *db_, ocr_, [this](const LLMRequest& request, const quorva::Run&) {
        ++questions_;
        while (model_thinks_) std::this_thread::sleep_for(1ms);
        static const FixedPattern kFile(R"(===== FILE \d+ OF \d+: (.+?) =====)");
        std::vector<std::string> cards;
        for (const PatternMatch& match : kFile->find_all(request.user_prompt))
          cards.push_back(fmt::format(
              R"({{"file": "{}", "entities": [{{"name": "Ann Lee", "kind": "person"}}]}})", match.groups[1]));
        return fmt::format(R"({{"files": [{}]}})", fmt::join(cards, ","));
      }};
  // Atomic, since the program's threads ask the model while the test reads the count or holds the
  // answer back.
  std::atomic<int> questions_ = 0;
  std::atomic<bool> model_thinks_ = false;
  rules::AutomationGuards guards_;
  // Declared after what it refers to, so that it is destroyed before the database, the ingestion
  // and the guards.
  std::optional<Program> program_;

  // Tests that do not call play() use the generator's default seed and so draw the same numbers in
  // each run.
  std::mt19937 random_;
  std::string story_;
  WallTime started_;
  int words_ = 0;
  int names_ = 0;
  bool is_unplugged_ = false;
  std::vector<std::pair<fs::path, fs::path>> deleted_;  // Where they were, and where they lie.
};

TEST_F(FoldersThatReturn, AllThatWasDeletedIsReadAgainWhenItCameBackWhileTheProgramWasClosed) {
  while (!folders_in(documents_).empty()) folder_is_deleted();
  time_passes(20);
  // Downloads is still empty, so with the documents' folders gone no file at all may be left in
  // the index.
  EXPECT_FALSE(Connection(db_).exists("SELECT 1 FROM file_index"));
  // Ends the program. The folders return while it is closed, and expect_all_found() starts it
  // again.
  program_ends_or_starts();
  while (!deleted_.empty()) folder_is_restored();
  expect_all_found();
}

TEST_F(FoldersThatReturn, WhoIsNamedInWhatWasDeletedIsKnownAgainWithoutAModelOnceThatIsBack) {
  const auto count_named = [&] {
    return *Connection(db_).first(
        "SELECT count(*) FROM entity_mentions JOIN entities ON id = entity_id WHERE name = 'Ann Lee'",
        [](const Row& row) { return row.integer(0); });
  };
  const auto expect_named = [&](int files) {
    EXPECT_TRUE(happens([&] { return count_named() == files; })) << count_named() << " files, not " << files;
  };
  // Taken after the first reading. The same number at the end shows that the names came back from
  // what was already known.
  const int before = questions_;
  // The deletions shall be met by a watch that already runs, not by its first look.
  wait_for_look_at(documents_);
  while (!folders_in(documents_).empty()) folder_is_deleted();
  expect_named(0);
  while (!deleted_.empty()) folder_is_restored();
  expect_named(3);

  const fs::path letter = fs::directory_iterator(folders_in(documents_).back())->path();
  move(letter, trash_ / "letter.txt");
  expect_named(2);
  // It returns to another folder than it left, so its old path cannot be what it is known by.
  move(trash_ / "letter.txt", documents_ / "letter.txt");
  expect_named(3);
  EXPECT_EQ(questions_, before);
}

TEST_F(FoldersThatReturn, APhotoThatArrivesIsKnownByWhenAndWhereItWasTaken) {
  wait_for_look_at(downloads_);
  disk_.write("Downloads/IMG_1.jpg", holiday_exif().jpeg());
  disk_.write("elsewhere/IMG_2.jpg", holiday_exif().jpeg());
  // The photo is not written below the watched folder: it appears there because the folder around
  // it is moved in.
  fs::rename(disk_ / "elsewhere", downloads_ / "Trip");  // With its folder.
  for (const fs::path& photo : {downloads_ / "IMG_1.jpg", downloads_ / "Trip/IMG_2.jpg"})
    EXPECT_TRUE(happens([&] {
      return Connection(db_).exists(
          "SELECT 1 FROM file_search WHERE path = ? AND id IN"
          " (SELECT rowid / 256 FROM file_texts_fts WHERE file_texts_fts MATCH 'paris AND 2021')",
          photo.native());
    })) << photo;
}

TEST_F(FoldersThatReturn, WhatCannotBeFiledSinceItsFolderIsAwayWaitsForThePerson) {
  wait_for_look_at(downloads_);
  // The rule files into Documents/Bills, and making that folder anew would bring back Documents at
  // the wrong place.
  move(documents_, away_);
  const fs::path bill = write(downloads_ / "bill");
  const std::string id = space_at(downloads_).id;
  const auto missed = [&] { return program_->spaces.missed_files(id); };
  EXPECT_TRUE(happens([&] { return !missed().empty(); }));
  EXPECT_THAT(missed(), testing::ElementsAre(bill));
}

TEST_F(FoldersThatReturn, OneThatWasRenamedMeanwhileGoesOnWhereThePersonSaysItIs) {
  const auto read = [&] {
    // Sorted, as the comparison with std::ranges::includes() at the end requires.
    return Connection(db_).all("SELECT last_indexed_at FROM file_index ORDER BY 1",
                               [](const Row& row) { return row.text(0); });
  };
  const std::vector<std::string> before = read();
  program_ends_or_starts();
  move(documents_, away_);
  program_ends_or_starts();

  Space space = space_at(documents_);
  space.folder_path = trash_;  // By mistake.
  // The trash is not the folder that was renamed, so the space must not be moved to it.
  EXPECT_THROW(program_->spaces.update_space(space), Error);
  // Kept, since the next call changes documents_ to the new place.
  const fs::path old = documents_;
  person_tells_where_documents_are();
  write(downloads_ / "bill");
  time_passes(20);
  EXPECT_TRUE(fs::exists(documents_ / "Bills")) << "the rule has followed";
  EXPECT_FALSE(fs::exists(old));
  expect_all_found();
  const std::vector<std::string> after = read();
  // The bill adds a time of its own, so the old times have to be among the new ones, not equal to
  // them.
  EXPECT_TRUE(std::ranges::includes(after, before)) << "nothing is read anew";
}

TEST_F(FoldersThatReturn, ARuleFollowsTheFolderThatItFilesInto) {
  write(downloads_ / "bill");
  time_passes(20);
  // The destination is renamed by hand while the rule still names Bills.
  move(documents_ / "Bills", documents_ / "Invoices");
  time_passes(20);
  const fs::path next = write(downloads_ / "bill");
  time_passes(20);
  EXPECT_TRUE(fs::exists(documents_ / "Invoices" / next.filename()));
  EXPECT_FALSE(fs::exists(documents_ / "Bills"));
  fs::create_directory(documents_ / "Bills");  // For those of the new year.
  // Now that a folder with the rule's own name exists again, it is preferred to the renamed one.
  const fs::path last = write(downloads_ / "bill");
  time_passes(20);
  EXPECT_TRUE(fs::exists(documents_ / "Bills" / last.filename()));
}

TEST_F(FoldersThatReturn, ADestinationInTheWatchedFolderFollowsItsNewName) {
  // The destination is relative and means a folder within the watched one.
  const auto rule =
      rules::create_rule(*db_, rules::rule_of({{"ext", "is", "log"}}, {rules::move_to("Logs/Old")}));
  Space space = space_at(downloads_);
  space.rule_ids.push_back(*rule.rule.id);
  program_->spaces.update_space(space);
  disk_.write("Downloads/a.log", "a");
  EXPECT_TRUE(comes(downloads_ / "Logs/Old/a.log"));
  // It is the folder above the destination that is renamed, so Old has to be followed into
  // Reports.
  move(downloads_ / "Logs", downloads_ / "Reports");
  disk_.write("Downloads/b.log", "b");
  EXPECT_TRUE(comes(downloads_ / "Reports/Old/b.log"));
  EXPECT_FALSE(fs::exists(downloads_ / "Logs"));
}

TEST_F(FoldersThatReturn, AllThatShallBeReadIsReadAlsoWhenTheProgramEndsAtTheFirst) {
  Space space;
  space.folder_path = disk_ / "Scans";
  write(disk_ / "Scans/letter");
  space.kg_ingest = true;
  program_->spaces.create_space(space);
  time_passes(20);
  // Scans is named only as a folder to follow Downloads, and the program ends right afterwards.
  // Its letter must be found all the same.
  ingest_directory(ingestion_,
                   {.directory = downloads_, .device_id = "device", .followed_by = {disk_ / "Scans"}},
                   quorva::Run());
  program_ends_or_starts();
  program_ends_or_starts();
  // expect_all_found() looks into documents_ and Downloads, so this makes it look into Scans.
  documents_ = disk_ / "Scans";
  expect_all_found();
}

TEST_F(FoldersThatReturn, WhatCameWhileNobodyWatchedIsToldAlsoOfFoldersThatWereNeverRead) {
  // With "false" the contents are not analyzed, and what was missed must be told from the watch
  // alone.
  for (const char* reads : {"true", "false"}) {
    write_setting(*db_, "content_analysis_enabled", reads);
    const fs::path folder = disk_ / fmt::format("Inbox {}", reads);
    // Lies there before the folder is watched, so it must not be told as missed.
    disk_.write(shown(folder / "old.txt"), "x");
    Space space;
    space.folder_path = folder;
    space = program_->spaces.create_space(space);
    space.kg_ingest = space.auto_run_on_change = true;
    space.rule_ids = space_at(downloads_).rule_ids;
    program_->spaces.update_space(space);
    wait_for_look_at(folder);
    clock_.set_wall(std::chrono::system_clock::now() -
                    1min);  // It ends at the present time, as files have it.
    program_ends_or_starts();
    std::this_thread::sleep_for(50ms);  // That time is a little behind.
    const fs::path bill = write(folder / "bill");
    program_ends_or_starts();
    wait_for_look_at(folder);
    EXPECT_THAT(program_->spaces.missed_files(space.id), testing::ElementsAre(bill)) << reads;
  }
}

TEST_F(FoldersThatReturn, WhatCameWhileNobodyWatchedIsKeptForTheRulesUntilThePersonSaysSo) {
  const auto missed = [&] { return program_->spaces.missed_files(space_at(downloads_).id); };
  wait_for_look_at(downloads_);
  write(downloads_ / "filed");
  // No rule is for .pdf, so this file stays where it is but does not count as missed.
  disk_.write("Downloads/no bill.pdf", "x");
  time_passes(20);
  EXPECT_THAT(missed(), testing::IsEmpty());
  program_ends_or_starts();
  const fs::path bill = write(downloads_ / "bill");
  // The second round shows that the file is still kept after another end and start, and that it
  // was not filed meanwhile.
  for (int starts = 0; starts < 2; ++starts) {
    program_ends_or_starts();
    wait_for_look_at(downloads_);
    EXPECT_THAT(missed(), testing::ElementsAre(bill));
    // The call switches between end and start, so the program has to be ended here for the next
    // round to start it.
    if (starts == 0) program_ends_or_starts();
  }
  const fs::path waits = write(downloads_ / "waits").filename();
  while (program_->spaces.watcher_counters().queue_depth == 0) std::this_thread::sleep_for(1ms);
  // The wait before this does not turn the clock, so the file is noticed and queued but the
  // program ends before it is filed.
  program_ends_or_starts();
  move(downloads_, disk_ / "Inbox");
  program_ends_or_starts();
  Space space = space_at(downloads_);
  space.folder_path = disk_ / "Inbox";
  program_->spaces.update_space(space);
  const fs::path moved = disk_ / "Inbox" / bill.filename();
  // The two are treated differently: this one was already queued and is filed without asking,
  // while the bill came unwatched and waits at its new path.
  EXPECT_TRUE(comes(documents_ / "Bills" / waits)) << "it came while the folder was watched";
  EXPECT_THAT(program_->spaces.missed_files(space.id), testing::ElementsAre(moved));
  fs::remove(moved);
  EXPECT_THAT(program_->spaces.missed_files(space.id), testing::IsEmpty());
}

TEST_F(FoldersThatReturn, OneThatComesWhileTheModelThinksCostsNoAnswer) {
  program_ends_or_starts();
  write(documents_ / "letter");
  // Leaves Documents noted as a reading that was begun, for the next program to take up.
  remember_begun_reading(*db_, documents_);
  const int before = questions_;
  // Set before the start, so that the first question is held back for certain.
  model_thinks_ = true;
  program_ends_or_starts();
  while (questions_ == before) turn_clock();
  // Made elsewhere and moved in as an empty folder: a change in the watched folder that brings
  // nothing new to read.
  fs::create_directory(trash_ / "old");
  move(trash_ / "old", documents_ / "old");
  std::this_thread::sleep_for(200ms);  // Until the watch has told.
  model_thinks_ = false;
  time_passes(20);
  // Just the one question that was being answered. Starting the reading over because of the new
  // folder would have asked it again.
  EXPECT_EQ(questions_, before + 1);
}

class AnyStory : public FoldersThatReturn, public testing::WithParamInterface<int> {};

TEST_P(AnyStory, EachFileThatIsThereIsFoundByItsWords) {
  play(GetParam());
  // The seed and the steps are what is needed to repeat and understand a failed story.
  if (HasFailure()) ADD_FAILURE() << "SEED=" << GetParam() << "\n" << story_;
}

// The end of the range is not included: by default, 1 and 12 runs give the seeds 1 to 12.
INSTANTIATE_TEST_SUITE_P(Seeds, AnyStory,
                         testing::Range(number_from("SEED", 1),
                                        number_from("SEED", 1) + number_from("RUNS", 12)));

}  // namespace
}  // namespace quorva::spaces
