/*
 * Reads PDF files through a separate reader process, either the default one or a shell script that
 * misbehaves on purpose. The fixture ties together the file, the run and a database that remembers
 * crashes by path, modification time and size. Outcome counts are shared by the whole process and
 * are emptied when taken.
 */
#include "documents/pdf/pdf_text.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <future>
#include <thread>

#include "base/text.h"
#include "db/index/pdf_crashes.h"
#include "db/index/reading_records.h"
#include "os/file_facts.h"
#include "tests/documents/pdf/pdf_file.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;
using enum PdfTextOutcome;
using testing::ElementsAre;

class PdfTextTest : public testing::Test {
 protected:
  PdfTextTest() {
    start_anew();
    // Drops what earlier tests in the same process have counted.
    take_pdf_outcome_counts();
  }

  // Also plays a restart of the program: calling it again on the same database must not forget the
  // crashes.
  void start_anew() { pdf_crash_quarantine_init(database_); }
  PdfText read(const PdfReader& reader = {}) { return pdf_text_guarded(pdf_, run_, reader); }
  PdfReader reader_that(const std::string& does) { return {write_script(sandbox_, "reader", does)}; }

  // The key of a crash record, with the time in whole seconds. The file must exist.
  PdfVersion version() const {
    const FileFacts facts = *file_facts(pdf_);
    return {pdf_, unix_millis(facts.modified) / 1000, static_cast<int64_t>(facts.size)};
  }
  int64_t crashes() const { return query_pdf_crash_count(database_, version()); }

  void wait_for_file(std::string_view name) {
    while (!fs::exists(sandbox_ / name)) std::this_thread::sleep_for(5ms);
  }

  // Declared first because the database and the file are made inside it, and destroyed after them.
  Sandbox sandbox_;
  const std::shared_ptr<Database> database_ = Database::open(sandbox_ / "db", std::nullopt);
  fs::path pdf_ = sandbox_.write("-a\nletter.pdf", pdf_of({words_at(50, 700, "Letter")}));
  const quorva::Run run_;
};

// The page draws left and right by turns, so the expected order can come from the positions alone.
TEST_F(PdfTextTest, ReadsColumnsOneAfterTheOtherAndLigaturesAsLetters) {
  std::string page;
  for (int line = 0; line < 3; ++line)
    page += words_at(50, 700 - 22 * line, "left") + words_at(350, 700 - 22 * line, "right");
  pdf_ = sandbox_.write("a.pdf", pdf_of({page, words_at(50, 700, "K\\344se o\\1ce")}));
  const std::string text = read().text.value_or("");
  EXPECT_THAT(words(text), ElementsAre("left", "left", "left", "right", "right", "right", "Käse", "office"));
}

TEST_F(PdfTextTest, TellsWhyThereIsNoTextAndCountsIt) {
  // "%PDF-" behind 900 blanks still makes a PDF, though a broken one; behind 1100 it comes too
  // late.
  const std::pair<std::string, PdfTextOutcome> cases[] = {
      {pdf_of({""}), kEmpty},
      {locked_pdf(), kErrEncrypted},
      {"abc", kErrNotPdf},
      {"", kErrNotPdf},
      {std::string(1100, ' ') + "%PDF-", kErrNotPdf},
      {std::string(900, ' ') + "%PDF-", kErrOther},
  };
  for (const auto& [bytes, outcome] : cases) {
    pdf_ = sandbox_.write("a.pdf", bytes);
    const PdfText result = read();
    EXPECT_EQ(result.outcome, outcome) << bytes;
    EXPECT_EQ(result.text, std::nullopt);
  }
  pdf_ = sandbox_ / "gone.pdf";
  EXPECT_EQ(read().outcome, kErrOther);
  EXPECT_EQ(json::to_json_string(take_pdf_outcome_counts()),
            R"({"crash_quarantined":0,"crash_suspects":0,"empty":1,"err_encrypted":1,"err_not_pdf":3,)"
            R"("err_other":2,"ok_text":0,"panic":0,"quarantined":0})");
  EXPECT_EQ(take_pdf_outcome_counts().empty, 0);
}

TEST_F(PdfTextTest, AFileThatNeverEndsGetsTwoTriesUntilItChanges) {
  pdf_ = sandbox_.write("endless.pdf", pdf_of({kEndlessPage}));
  EXPECT_EQ(read({.time_limit = 500ms}).outcome, kPanic);
  EXPECT_EQ(read({.time_limit = 500ms}).outcome, kPanic);
  EXPECT_EQ(read().outcome, kQuarantined);

  // Renaming keeps time and size, so rekeying the path is enough for the record to fit the moved
  // file.
  fs::rename(pdf_, sandbox_ / "moved.pdf");
  rekey_reading_records(database_, pdf_.native(), (sandbox_ / "moved.pdf").native());
  pdf_ = sandbox_ / "moved.pdf";
  EXPECT_EQ(read().outcome, kQuarantined);
  start_anew();
  EXPECT_EQ(read().outcome, kQuarantined);

  // The new content has another size, so the old record no longer applies, and a good reading
  // removes it.
  sandbox_.write("moved.pdf", pdf_of({words_at(50, 700, "Mended")}));
  EXPECT_EQ(read().outcome, kOkText);
  EXPECT_FALSE(Connection(database_).exists("SELECT 1 FROM pdf_crashes"));
}

// A zero byte ends each page. "thr" has none behind it and is dropped, as is the endless output of
// yes.
TEST_F(PdfTextTest, TheWholePagesBeforeACrashOrALimitAreTheText) {
  EXPECT_EQ(read(reader_that(R"(printf 'one\n\0two\n\0thr'; kill -SEGV $$)")).text, "one\ntwo\n");
  EXPECT_EQ(read(reader_that(R"(printf 'one\0'; yes)")).text, "one");
  // The script prints its own limits: 1048576 KiB, which is 1 GiB, of address space and no core
  // dumps.
  EXPECT_EQ(read(reader_that(R"(ulimit -v; ulimit -c; printf '\0')")).text, "1048576\n0\n");
  EXPECT_EQ(crashes(), 0);
  // Without one finished page there is nothing to keep, so this crash counts against the file.
  EXPECT_EQ(read(reader_that("printf half; kill -SEGV $$")).outcome, kPanic);
  EXPECT_EQ(crashes(), 1);
}

TEST_F(PdfTextTest, AStopALogoutAndAMissingReaderBlameNoFile) {
  EXPECT_THAT(
      [&] { read({sandbox_ / "none"}); },
      testing::ThrowsMessage<Error>(testing::StrEq("pdf reader not available: No such file or directory")));

  // These signals end a reader at logout or shutdown, so even a finished page must not be
  // returned.
  for (const char* signal : {"TERM", "HUP", "INT"}) {
    const PdfReader reader = reader_that(std::string("printf 'one\\0'; kill -") + signal + " $$");
    EXPECT_THROW(read(reader), Stopped) << signal << ": half a text would stay for the whole";
  }

  auto stopped = std::async([&, reader = reader_that("touch begun; sleep 100")] { return read(reader); });
  // Stopping before the script runs would not show that a running reader is ended.
  wait_for_file("begun");
  run_.stop("enough");
  EXPECT_THROW(stopped.get(), Stopped);
  EXPECT_EQ(crashes(), 0);
}

TEST_F(PdfTextTest, CrashesAreCountedAmongTheUsageEvents) {
  for (int i = 0; i < 3; ++i) read(reader_that("kill -SEGV $$"));
  const PdfOutcomeCounts counts = take_pdf_outcome_counts();
  // The first two crashes are suspects, the second also brings the quarantine, and the third
  // reading is turned away.
  EXPECT_EQ(counts.crash_suspects, 2);
  EXPECT_EQ(counts.crash_quarantined, 1);
  EXPECT_EQ(counts.quarantined, 1);
}

}  // namespace
}  // namespace quorva
