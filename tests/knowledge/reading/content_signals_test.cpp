/*
 * Tests what is told of a file's content and for what reason nothing is told. The content can come
 * from the names of mentioned entities, from a stored summary or from the file itself; the last
 * two need the setting content_analysis_enabled. signal() folds an answer into one text of
 * readiness, reason and summary. The last test reads stored summaries directly, to check where
 * they are cut.
 */
#include "knowledge/reading/content_signals.h"

#include <gmock/gmock.h>

#include "db/index/file_index.h"
#include "db/index/search_index.h"
#include "db/settings.h"
#include "knowledge/graph/file_summary.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

using testing::ElementsAre;
using testing::Pair;

class ContentSignals : public testing::Test {
 protected:
  // Takes the raw text of the setting, so that a test can also try values that do not count as
  // leave.
  void allow_reading(const char* value = "true") { write_setting(db(), "content_analysis_enabled", value); }

  void mention(std::string_view path, std::string_view name, std::string_view properties = "") {
    const std::string id = std::to_string(++entities_);
    Connection connection = db();
    // The first ? is already parameter 1, so ?1 reuses the id and the next two are 2 and 3. With
    // the id in the kind, names that differ only in case can stand side by side as separate
    // entities.
    connection.run(
        "INSERT INTO entities (id, kind, name, properties, source_file_path, created_at, updated_at)"
        " VALUES (?, 'topic' || ?1, ?, ?, '', '', '')",
        id, name, properties);
    connection.run("INSERT INTO entity_mentions (entity_id, source_file_path, created_at) VALUES (?, ?, '')",
                   id, path);
  }
  void summarize(std::string_view path, std::string_view summary) {
    // The row must exist before the UPDATE can put a summary into it.
    upsert_indexed_file(db(), path, "", 1, 1, 1);
    db().run("UPDATE file_index SET summary = ? WHERE file_path = ?", summary, path);
  }

  // "ready extracted_content: Kestrel Mining"
  std::string signal(const std::string& path) {
    const auto signals = get_file_content_signals(*database_, {path});
    const json::Value signal = json::to_json_value(signals.at(0));
    const auto text = [&](const char* key) { return *signal.find(key)->get<std::string>(); };
    EXPECT_EQ(text("path"), path);
    // has_content must agree with the readiness that the JSON form shows.
    EXPECT_EQ(signals[0].has_content, text("readiness") == "ready");
    return text("readiness") + " " + text("readinessReason") + ": " + signals[0].summary.value_or("(none)");
  }

  Connection db() { return Connection(database_); }

  Sandbox sandbox_;
  std::shared_ptr<Database> database_ = Database::open(sandbox_ / "quorva.db", {});

 private:
  int entities_ = 0;
};

TEST_F(ContentSignals, NamesThatAFileMentionsAreKnownWithoutReadingIt) {
  mention("/t/a.pdf", "kestrel mining", R"({"confidence":"medium"})");
  mention("/t/a.pdf", "Zebra", R"({"confidence":"high"})");
  mention("/t/a.pdf", "Kestrel Mining", R"({"confidence":"medium"})");
  mention("/t/a.pdf", "Card 4111 1111 1111 1111", "no json");
  // High confidence comes first. Of the two spellings of one name the capitalised one is shown,
  // once. Properties that are no JSON do not lose the entity, and the card number is masked even
  // inside a name.
  EXPECT_EQ(signal("/t/a.pdf"), "ready extracted_content: Zebra, Kestrel Mining, Card [REDACTED:CC]");

  // Of 26 names the summary shows the first 12, while file_entity_names returns 20.
  for (char name = 'a'; name <= 'z'; ++name) mention("/t/b.pdf", std::string(1, name));
  EXPECT_EQ(signal("/t/b.pdf"), "ready extracted_content: a, b, c, d, e, f, g, h, i, j, k, l");
  EXPECT_EQ(file_entity_names(db(), "/t/b.pdf").size(), 20);
}

TEST_F(ContentSignals, NoNumberIsHalvedByTheEndOfTheSummary) {
  allow_reading();
  // The number starts at character 287. A cut at 300, the length that the last test finds for raw
  // summaries, would leave "4111 1111 1111", which no longer looks like a card number; so masking
  // has to come before cutting.
  const std::string file = sandbox_.write("card.txt", std::string(285, 'a') + " 4111 1111 1111 1111");
  EXPECT_THAT(signal(file), testing::Not(testing::HasSubstr("4111")));
}

TEST_F(ContentSignals, OnlyWithLeaveIsAnythingElseLookedAt) {
  const std::string file = sandbox_.write("notes.txt", "  Dear Ann, my number is 123-45-6789.  ");
  summarize("/t/a.pdf", "A letter");
  // Only exact values count: "TRUE" and "yes" are refused like an empty one, while "1" is accepted
  // below. Without leave even a summary already stored is withheld.
  for (const char* setting : {"", "TRUE", "yes"}) {
    allow_reading(setting);
    EXPECT_EQ(signal(file), "metadata analysis_disabled: (none)");
    EXPECT_EQ(signal("/t/a.pdf"), "metadata analysis_disabled: (none)");
  }
  allow_reading("1");
  EXPECT_EQ(signal(file), "ready extracted_content: Dear Ann, my number is [REDACTED:SSN].");
  EXPECT_EQ(signal("/t/a.pdf"), "ready extracted_content: A letter");
}

TEST_F(ContentSignals, TellsWhyAContentIsNotKnown) {
  allow_reading();
  write_setting(db(), "ocr_enabled", "false");
  // Writes one byte and then stretches the file, so a large size costs hardly any disk space.
  const auto sized = [&](const char* name, uint64_t size) {
    const std::filesystem::path file = sandbox_.write(name, "x");  // Some of it lies on this disk.
    std::filesystem::resize_file(file, size);
    return file.native();
  };
  // Stretched from nothing, it has a size of 1000 but no data on the disk, which is how a file
  // that lies only in the cloud is told apart.
  const std::string in_cloud = sandbox_.write("cloud.md", "");
  std::filesystem::resize_file(in_cloud, 1000);
  std::filesystem::create_directory(sandbox_ / "folder.txt");

  // The limit is 50 MiB, 50 * 1024 * 1024 = 52,428,800 bytes: a file of exactly that size is still
  // accepted, one byte more is not.
  const struct {
    std::string path;
    const char* signal;
  } rows[] = {
      {sandbox_ / "gone.txt", "metadata unavailable: (none)"},
      {sandbox_ / "folder.txt", "metadata unavailable: (none)"},
      {in_cloud, "metadata cloud_only: (none)"},
      {sandbox_.write("empty.txt", ""), "metadata empty_or_too_large: (none)"},
      {sized("large.pdf", 52'428'801), "metadata empty_or_too_large: (none)"},
      {sized("fits.pdf", 52'428'800), "pending not_read: (none)"},
      {sandbox_.write("photo.png", "x"), "unreadable read_failed: (none)"},
      {sandbox_.write("all.zip", "x"), "metadata unsupported_type: (none)"},
  };
  for (const auto& row : rows) EXPECT_EQ(signal(row.path), row.signal) << row.path;

  // A mention makes even a file that is gone ready, since names need no look at the disk.
  mention(rows[0].path, "Ann");
  // Answers keep the order of the question, and a path asked twice is answered twice.
  EXPECT_THAT(content_analysis_context(*database_, {rows[5].path, rows[0].path, rows[5].path}),
              ElementsAre(Pair(rows[5].path, ContentReadiness::kPending),
                          Pair(rows[0].path, ContentReadiness::kReady),
                          Pair(rows[5].path, ContentReadiness::kPending)));
}

TEST_F(ContentSignals, SummariesAreCutByCharacters) {
  std::string excerpt;
  // 1100 characters of two bytes each, so a cut by bytes would show in the sizes: 2000 bytes are
  // 1000 characters, and 600 are 300.
  for (int i = 0; i < 1100; ++i) excerpt += "é";
  upsert_file_excerpt(db(), "/t/a.pdf", excerpt);
  EXPECT_EQ(read_file_summary(db(), "/t/a.pdf")->size(), 2000);
  EXPECT_EQ(read_file_summary_raw(*database_, "/t/a.pdf").summary->size(), 600);

  summarize("/t/a.pdf", " \n");  // Says nothing.
  EXPECT_EQ(read_file_summary(db(), "/t/a.pdf")->size(), 2000);
  // A real summary goes before the excerpt and is returned whole, all 2200 bytes, without its
  // leading space.
  summarize("/t/a.pdf", " " + excerpt);
  EXPECT_EQ(read_file_summary_raw(*database_, "/t/a.pdf").summary, excerpt);
}

}  // namespace
}  // namespace quorva
