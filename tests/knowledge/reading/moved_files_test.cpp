#include "knowledge/reading/moved_files.h"

#include <fmt/format.h>
#include <fmt/ranges.h>
#include <gmock/gmock.h>

#include "base/patterns.h"
#include "db/index/file_index.h"
#include "db/settings.h"
#include "knowledge/reading/ingest_directory.h"
#include "os/system_error.h"
#include "tests/documents/facts/photo.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;

// Files that were read with a model. Each card names a person after the file's content.
class MovedFiles : public testing::Test {
 protected:
  void SetUp() override {
    write_setting(database_, "tos_accepted", "true");
    write_setting(database_, "content_analysis_enabled", "true");
  }

  std::string letter(const std::string& name, const std::string& person) {
    return box_.write(name, "A letter to the person whose name is " + person);
  }
  IngestDirectoryResult read(const std::string& folder) {
    return ingest_directory(ingestion_, {.directory = folder, .device_id = "d"}, quorva::Run());
  }
  // "path: person" for each that is known, without the sandbox.
  std::vector<std::string> known() {
    return Connection(database_).all(
        "SELECT substr(file_path, ?) || ': ' || name FROM file_index"
        " LEFT JOIN entity_mentions m ON m.source_file_path = file_path"
        " LEFT JOIN entities ON id = entity_id AND kind = 'person' WHERE name IS NOT NULL ORDER BY 1",
        [](const Row& row) { return row.text(0); }, std::ssize(box_.path().native()) + 2);
  }
  std::vector<std::string> names() {
    return Connection(database_).all("SELECT name FROM file_search ORDER BY name",
                                     [](const Row& row) { return row.text(0); });
  }

  // A card for each file, as the model would write it.
  static std::string cards_for(const LLMRequest& request) {
    static const FixedPattern kFile(R"(===== FILE \d+ OF \d+: (.+?) =====[^=]*name is ([^\n]+))");
    std::vector<std::string> cards;
    for (const PatternMatch& match : kFile->find_all(request.user_prompt)) {
      cards.push_back(fmt::format(R"({{"file": "{}", "doc_type": "letter", "entities": [{}]}})",
                                  match.groups[1],
                                  fmt::format(R"({{"name": "{}", "kind": "person"}})", match.groups[2])));
    }
    return fmt::format(R"({{"files": [{}]}})", fmt::join(cards, ","));
  }

  Sandbox box_;
  std::shared_ptr<Database> database_ = Database::open(box_ / "quorva.db", {});
  OcrService ocr_{*database_};
  int asked_ = 0;
  std::function<void()> while_asked_ = [] {};  // For the first time.
  Ingestion ingestion_{*database_, ocr_, [this](const LLMRequest& request, const quorva::Run&) {
                         if (++asked_ == 1) while_asked_();
                         return cards_for(request);
                       }};
};

TEST_F(MovedFiles, AllWordsAreKnownBeforeAModelIsAsked) {
  for (int number = 0; number < 520; ++number) letter(fmt::format("Docs/{}.txt", number), "Ann Lee");
  int64_t words = 0;
  while_asked_ = [&] {
    words = Connection(database_)
                .first("SELECT COUNT(content_hash) FROM file_index",
                       [](const Row& row) { return row.integer(0); })
                .value();
  };
  EXPECT_EQ(read(box_ / "Docs").processed, 500u);
  EXPECT_EQ(words, 520);
  EXPECT_THAT(known(), testing::SizeIs(500));
}

TEST_F(MovedFiles, APhotoTellsWhereItWasTakenAndIsNoReading) {
  letter("Docs/letter.txt", "Ann Lee");
  const std::string photo = box_.write("Docs/IMG_1.jpg", holiday_exif().jpeg());
  for (const uint64_t read_files : {1, 0}) {
    EXPECT_EQ(read(box_ / "Docs").total_files, read_files);
    const IndexedFileFacts facts = file_metadata_row(database_, photo).value();
    EXPECT_EQ(facts.camera, "Canon");
    EXPECT_EQ(facts.mime, "image/jpeg");
    EXPECT_NEAR(facts.gps_lat.value(), 48.86, 0.01);
    EXPECT_FALSE(facts.was_read);
  }
  const IngestDirectoryRequest again{
      .directory = box_ / "Docs", .device_id = "d", .refresh_empty_before = "9999"};
  EXPECT_EQ(ingest_directory(ingestion_, again, quorva::Run()).total_files, 0u);
  fs::rename(box_ / "Docs/IMG_1.jpg", box_ / "Docs/Paris.jpg");
  read(box_ / "Docs");
  EXPECT_THAT(names(), ElementsAre("Paris.jpg", "letter.txt"));
}

TEST_F(MovedFiles, OfTwoRunsOverAFolderOnlyOneAsksAboutAFile) {
  for (int number = 0; number < 4; ++number) letter(fmt::format("Docs/{}.txt", number), "Ann Lee");
  const auto read_one_by_one = [this] {
    const IngestDirectoryRequest request{.directory = box_ / "Docs", .device_id = "d", .max_concurrent = 1};
    ingest_directory(ingestion_, request, quorva::Run());
  };
  while_asked_ = read_one_by_one;  // The others, while the first waits for its card.
  read_one_by_one();
  EXPECT_EQ(asked_, 4);
  EXPECT_THAT(known(), testing::SizeIs(4));
  ingestion_.read_words(box_ / "Docs/1.txt", {}, quorva::Run());  // Somebody had it on a list.
  read_one_by_one();
  EXPECT_EQ(asked_, 4);
}

TEST_F(MovedFiles, AFullDiskEndsTheReadingAndIsTold) {
  std::string text;
  for (int word = 0; word < 20'000; ++word) text += fmt::format("word{} ", word);
  for (int number = 0; number < 5; ++number) box_.write(fmt::format("Docs/{}.txt", number), text);
  const auto number = [&](const char* sql) {
    return Connection(database_).first(sql, [](const Row& row) { return row.integer(0); }).value();
  };
  const int64_t pages = number("PRAGMA page_count");
  number(fmt::format("PRAGMA max_page_count = {}", pages + 30).c_str());
  try {
    read(box_ / "Docs");
    ADD_FAILURE() << "It claims to have read all";
  } catch (const Error& error) {
    EXPECT_EQ(error.sentence().code, kDiskFull.code);
  }
  number("PRAGMA max_page_count = 1000000");
  read(box_ / "Docs");
  EXPECT_EQ(number("SELECT COUNT(*) FROM file_index"), 5);
}

TEST_F(MovedFiles, AreKnownAgainAfterTheirFolderWasRenamed) {
  letter("Docs/a.txt", "Ann Lee");
  letter("Docs/deep/b.txt", "Bob Ray");
  box_.write("Docs/photo.jpg", "no text");
  read(box_ / "Docs");
  EXPECT_THAT(known(), ElementsAre("Docs/a.txt: Ann Lee", "Docs/deep/b.txt: Bob Ray"));
  const int asked = asked_;

  fs::rename(box_ / "Docs", box_ / "Papers");
  read(box_ / "Papers//deep/./../");
  EXPECT_THAT(known(), ElementsAre("Papers/a.txt: Ann Lee", "Papers/deep/b.txt: Bob Ray"));
  EXPECT_EQ(asked_, asked);
}

// Each copy carries a correction of its own: whose it is.
TEST_F(MovedFiles, OfSeveralCopiesEachFollowsToOnePlaceOnly) {
  for (const char* name : {"in/2023/lease.txt", "in/2024/lease.txt", "in/keep/it.txt"})
    letter(name, "Ann Lee");
  read(box_ / "in");
  Connection(database_).run("UPDATE file_index SET summary = substr(file_path, -14)");

  fs::rename(box_ / "in/2023", box_ / "in/older");                    // Its name tells.
  fs::rename(box_ / "in/2024/lease.txt", box_ / "in/2024/rent.txt");  // Its folder tells.
  letter("in/new/copy.txt", "Ann Lee");
  follow_moved_files(*database_, box_ / "in", "", quorva::Run());
  EXPECT_THAT(Connection(database_).all(
                  "SELECT substr(file_path, -14) || ' was ' || summary FROM file_index ORDER BY 1",
                  [](const Row& row) { return row.text(0); }),
              ElementsAre("/2024/rent.txt was 2024/lease.txt", "in/keep/it.txt was in/keep/it.txt",
                          "lder/lease.txt was 2023/lease.txt"));
}

TEST_F(MovedFiles, AFileThatReplacedAnotherBringsItsOwnCard) {
  letter("in/new.txt", "Ann Lee");
  letter("in/final.txt", "Bob Ray");
  // The index keeps whole seconds. It can't tell apart two files of one size and one second.
  fs::last_write_time(box_ / "in/final.txt", fs::file_time_type::clock::now() - std::chrono::seconds(10));
  read(box_ / "in");
  const int asked = asked_;
  fs::rename(box_ / "in/new.txt", box_ / "in/final.txt");
  read(box_ / "in");
  EXPECT_THAT(known(), ElementsAre("in/final.txt: Ann Lee"));
  EXPECT_EQ(asked_, asked);
}

TEST_F(MovedFiles, KeepTheirCardsWhenTheyExchangeNames) {
  letter("in/a.txt", "Ann Lee");
  letter("in/b.txt", "Bobby Ray");
  letter("in/c.txt", "Cleo Fox");
  read(box_ / "in");
  const int asked = asked_;
  const auto rename = [&](const char* from, const char* to) {
    fs::rename(box_ / "in" / from, box_ / "in" / to);
  };
  rename("a.txt", "aside");
  rename("b.txt", "a.txt");
  rename("c.txt", "b.txt");
  rename("aside", "c.txt");
  read(box_ / "in");
  EXPECT_THAT(known(), ElementsAre("in/a.txt: Bobby Ray", "in/b.txt: Cleo Fox", "in/c.txt: Ann Lee"));
  EXPECT_EQ(asked_, asked);

  // An edited file gives nothing to a copy of what it said before.
  letter("in/a.txt", "Dora Bell");
  letter("in/old.txt", "Bobby Ray");
  follow_moved_files(*database_, box_ / "in", "", quorva::Run());
  EXPECT_THAT(known(), ElementsAre("in/a.txt: Bobby Ray", "in/b.txt: Cleo Fox", "in/c.txt: Ann Lee"));
}

TEST_F(MovedFiles, AFolderReachedThroughALinkCostsNoCards) {
  letter("in/a.txt", "Ann Lee");
  read(box_ / "in");
  const int asked = asked_;
  fs::create_directory_symlink(box_ / "in", box_ / "link");
  read(box_ / "link");
  EXPECT_THAT(known(), ElementsAre("in/a.txt: Ann Lee", "link/a.txt: Ann Lee"));
  EXPECT_EQ(asked_, asked);
}

TEST_F(MovedFiles, WhatIsGoneIsForgottenUnlessItsDriveMayBeAway) {
  letter("in/a.txt", "Ann Lee");
  letter("in/b.txt", "Bob Ray");
  box_.write("in/song.mp3", "x");
  read(box_ / "in");
  fs::remove(box_ / "in/a.txt");
  fs::remove(box_ / "in/song.mp3");
  read(box_ / "in");
  EXPECT_THAT(known(), ElementsAre("in/b.txt: Bob Ray"));
  EXPECT_THAT(names(), ElementsAre("b.txt"));

  fs::rename(box_ / "in", box_ / "away");
  read(box_ / "in");
  EXPECT_THAT(known(), ElementsAre("in/b.txt: Bob Ray"));
}

// An unmounted drive may leave an empty folder behind.
TEST_F(MovedFiles, ACopyTakesNothingFromAFileOnADriveThatIsAway) {
  letter("in/stick/a.txt", "Ann Lee");
  read(box_ / "in");
  const int asked = asked_;
  write_setting(database_, "mount_points_seen", fmt::format(R"(["{}"])", (box_ / "in/stick").native()));
  fs::rename(box_ / "in/stick/a.txt", box_ / "elsewhere.txt");
  letter("in/copy.txt", "Ann Lee");
  read(box_ / "in");
  EXPECT_THAT(known(), ElementsAre("in/copy.txt: Ann Lee", "in/stick/a.txt: Ann Lee"));

  fs::rename(box_ / "elsewhere.txt", box_ / "in/stick/a.txt");
  read(box_ / "in");
  EXPECT_EQ(asked_, asked + 1);  // About the copy.
}

}  // namespace
}  // namespace quorva
