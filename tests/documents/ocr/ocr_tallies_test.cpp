/*
 * Records reading outcomes and failures under labels, then takes them out as summary events and
 * compares their text. A summary hands over what it reports and forgets it, so the order of calls
 * matters within each test.
 */
#include "documents/ocr/ocr_tallies.h"

#include <gtest/gtest.h>

#include "documents/ocr/failure_codes.h"

namespace quorva {
namespace {

std::string text_of(const std::vector<ReadingOutcomeEvent>& events) {
  std::string text;
  for (const auto& [name, facts] : events) text += name + json::to_json_string(facts);
  return text;
}

// The extension goes into events, so one that could hold private words becomes "(other)"; ".env"
// counts as a name without an extension.
TEST(ExtensionKeys, TellNoNames) {
  EXPECT_EQ(extension_key("a/b.PDF") + extension_key(".env") + extension_key("a.secret name"),
            "pdf(none)(other)");
}

TEST(OcrTallies, ASummaryTakesItsOwnFailuresAndThoseOutsideAnyRun) {
  OcrTallies tallies;
  EXPECT_FALSE(tallies.onboarding_tally_record("a.txt", false, ReadingOutcome::kNone));
  EXPECT_TRUE(tallies.onboarding_tally_record("a.PDF", false, ReadingOutcome::kOcrCompleted));
  EXPECT_FALSE(tallies.onboarding_tally_record("b.png", true, ReadingOutcome::kBlank));
  tallies.record_ocr_failure(OcrLabel::kOnboarding, "file_missing");
  // This failure carries another run's label: the onboarding events must lack it, and it must
  // still be there for the last check.
  tallies.ocr_failure_code({OcrLabel::kWatcher, "png"}, "hard_budget");
  // Four crashes in two classes of 2 against one class of 3 timeouts: "error" still names the
  // crash, since codes are added up without their exit part, 4 against 3.
  for (const char* exit : {"1", "1", "2", "2"}) {
    tallies.ocr_failure_code({}, std::string("raster_crash_page.exit") + exit);
  }
  for (int i = 0; i < 3; ++i) tallies.ocr_failure_code({.extension = "pdf"}, "tesseract_timeout");

  EXPECT_EQ(
      text_of(tallies.onboarding_ingest_summary()),
      R"x(needs_ocr{"count":1,"exts":{"png":1},"outcomes":{"blank":1,"error":0,"timeout":0,"unavailable":0},)x"
      R"x("rejects":{"file_missing":1},"source":"onboarding"})x"
      R"x(ocr_completed{"count":1,"exts":{"pdf":1},"source":"onboarding"})x"
      R"x(ocr_backend_failed{"classes":{"raster_crash_page.exit1:(unknown)":2,"raster_crash_page.exit2:(unknown)":2,)x"
      R"x("tesseract_timeout:pdf":3},"count":7,"error":"raster_crash_page","source":"other","total":7})x");
  EXPECT_EQ(text_of(tallies.onboarding_ingest_summary()), "");
  EXPECT_EQ(tallies.reading_outcome_summary(OcrLabel::kWatcher, {}, {}).size(), 1);
}

TEST(OcrTallies, ManyDifferentFailuresTakeBoundedRoom) {
  OcrTallies tallies;
  for (int exit = 0; exit < 200; ++exit)
    tallies.ocr_failure_code({}, "tesseract_exit.exit" + std::to_string(exit));
  const json::Value facts = tallies.reading_outcome_summary(OcrLabel::kOther, {}, {}).at(0).facts;
  EXPECT_EQ(facts.count_at("/total"), 200);
  // Of 200 different codes 72 share one class, so 128 were kept apart before it began to fill; the
  // total loses none.
  EXPECT_EQ(facts.count_at("/classes/other:(other)"), 72);
  EXPECT_EQ(facts.find("classes")->get<json::Value::Object>()->size(), 8);
}

}  // namespace
}  // namespace quorva
