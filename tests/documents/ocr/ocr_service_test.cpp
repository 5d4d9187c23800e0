/*
 * Runs the service that recognises files in the background, with a database as its cache and a
 * script as Tesseract. Requests come from other threads; the file "hold" keeps a started script
 * waiting, so a test can look at the queue and at what is running. The number of starts shows
 * whether a result came from the cache, from a shared run or from a new one. Later tests cover the
 * time budget, callers that are stopped and the end of the service.
 */
#include "documents/ocr/ocr_service.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <future>

#include "base/clock.h"
#include "base/text.h"
#include "db/settings.h"
#include "documents/ocr/ocr_cache.h"
#include "tests/documents/pdf/pdf_file.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;

// Has no limit of its own: a condition that never holds hangs the test.
void wait_until(const std::function<bool()>& holds) {
  while (!holds()) std::this_thread::sleep_for(5ms);
}

// Its Tesseract notes each start, waits while there is a file "hold", and reads what the picture spells.
class OcrServiceTest : public testing::Test {
 protected:
  // Each start adds its process number as a line to "starts". The last command sets the exit code,
  // so a picture that spells "fail" gives text and a failure at once.
  OcrServiceTest() {
    write_script(sandbox_, "tesseract", R"(echo $$ >>starts
        while [ -e hold ]; do sleep 0.01; done
        text=$(cut -c4-); echo "$text"; [ "$text" != fail ])");
  }

  // The script cuts off the three characters of "P1 " and reads the rest.
  fs::path scan(std::string_view name, const std::string& text) { return sandbox_.write(name, "P1 " + text); }
  std::optional<std::string> text_of(const fs::path& file) {
    return ocr_.text_of(file, OcrLabel::kSortPrep, run_);
  }
  auto ask(const fs::path& file) {
    // The path is copied, because the thread may outlive the caller's argument.
    return std::async(std::launch::async, [this, file] { return text_of(file); });
  }
  int64_t starts() const { return std::ranges::count(sandbox_.read("starts"), '\n'); }
  std::string counted_failure() {
    const auto events = ocr_.tallies().reading_outcome_summary(OcrLabel::kSortPrep, {}, {});
    return events.empty() ? "" : *events[0].facts.text_at("/error");
  }

  Sandbox sandbox_;
  // The order of these members counts: the database needs the sandbox's folder, and the service
  // needs both. They are destroyed the other way round.
  const std::shared_ptr<Database> database_ = Database::open(sandbox_ / "db", std::nullopt);
  OcrService ocr_{*database_, {.assets = sandbox_.path()}};
  const quorva::Run run_;
};

TEST_F(OcrServiceTest, RecognisesAFileAgainOnlyWhenItOrTheLanguageChanges) {
  const fs::path file = scan("a.png", "Ann 123-45-6789");
  // The number is replaced in what the caller gets; the second call is answered without a start.
  EXPECT_EQ(text_of(file), "Ann [REDACTED:SSN]\n");
  EXPECT_EQ(text_of(file), "Ann [REDACTED:SSN]\n");
  EXPECT_EQ(starts(), 1);
  // A result belongs to the languages it was read with, so the old one no longer counts. That
  // makes the second start, and the new content of the file the third.
  write_setting(database_, "ocr_languages", "th-TH");
  EXPECT_EQ(ocr_cache_lookup_for_file(*database_, file), OcrCacheState::kMissing);
  text_of(file);
  EXPECT_EQ(text_of(scan("a.png", "Bob")), "Bob\n");
  EXPECT_EQ(starts(), 3);
}

TEST_F(OcrServiceTest, ABlankResultIsCachedAndAnErrorIsNot) {
  const fs::path blank = scan("blank.png", " "), failing = scan("failing.png", "fail");
  for (const fs::path& file : {blank, blank, failing, failing}) EXPECT_EQ(text_of(file), std::nullopt);
  // One start for the blank file, whose empty result is kept, and two for the failing one, which
  // is tried again.
  EXPECT_EQ(starts(), 3);
  EXPECT_EQ(ocr_cache_lookup_for_file(*database_, blank), OcrCacheState::kBlank);
  EXPECT_EQ(counted_failure(), "tesseract_exit");
  // Refused before Tesseract starts, and not part of this summary; the failure above was taken out
  // by the call before.
  text_of(sandbox_.write("no.png", "no picture"));
  EXPECT_EQ(counted_failure(), "");
}

TEST_F(OcrServiceTest, TwoRunAtATimeAndWhoAsksForTheSameFileShares) {
  sandbox_.write("hold", "");
  const fs::path a = scan("a.png", "a"), b = scan("b.png", "b"), c = scan("c.png", "c");
  auto first = ask(a), second = ask(b);
  // Both places must be taken before the next two ask, or c would start at once.
  wait_until([&] { return starts() == 2; });
  auto again = ask(a), third = ask(c);
  wait_until([&] { return ocr_.is_ocr_queued(c); });
  EXPECT_TRUE(ocr_.ocr_in_flight_contains(a) && !ocr_.is_ocr_queued(a));
  fs::remove(sandbox_ / "hold");
  EXPECT_EQ(*first.get() + *second.get() + *third.get() + *again.get(), "a\nb\nc\na\n");
  // Four requests, but the second one for a joined the first.
  EXPECT_EQ(starts(), 3);
}

TEST_F(OcrServiceTest, ItOutlivesWhoAskedButNotItsBudget) {
  // Time moves only by advance(), so minutes of waiting take no time.
  FixedClock clock(wall_now());
  sandbox_.write("hold", "");
  const fs::path endless = scan("a.png", "a"), slow = scan("b.png", "b");
  auto waited = ask(endless);
  wait_until([&] { return starts() == 1; });
  // The caller gives up after 121 seconds while the work goes on; 10 more exceed the budget of the
  // work itself, which then counts as a failure.
  clock.advance(121s);
  EXPECT_EQ(waited.get(), std::nullopt);
  EXPECT_TRUE(ocr_.ocr_in_flight_contains(endless));
  clock.advance(10s);
  wait_until([&] { return !ocr_.ocr_in_flight_contains(endless); });
  EXPECT_EQ(counted_failure(), "hard_budget");

  auto stopped = ask(slow);
  wait_until([&] { return starts() == 2; });
  // Stopping the run frees the caller, but the recognition isn't tied to it: once "hold" is gone,
  // its text still reaches the cache.
  run_.stop("enough");
  EXPECT_THROW(stopped.get(), Stopped);
  fs::remove(sandbox_ / "hold");
  wait_until([&] { return ocr_cache_lookup_for_file(*database_, slow) == OcrCacheState::kText; });
}

TEST_F(OcrServiceTest, TheEndKillsWhatRunsAndBlamesNoFile) {
  sandbox_.write("hold", "");
  const fs::path file = scan("a.png", "a");
  auto cut_off = ask(file);
  wait_until([&] { return starts() == 1; });
  ocr_.stop();
  EXPECT_THROW(cut_off.get(), Stopped);
  wait_until([&] { return !ocr_.ocr_in_flight_contains(file); });
  // There was one start, so the file holds a single process number, and that process must be gone.
  EXPECT_FALSE(fs::exists(fs::path("/proc") / trim(sandbox_.read("starts"))));
  EXPECT_EQ(counted_failure(), "");
  // Nothing is cached for a run that was cut off, so the file can be read later.
  EXPECT_EQ(ocr_cache_lookup_for_file(*database_, file), OcrCacheState::kMissing);
}

}  // namespace
}  // namespace quorva
