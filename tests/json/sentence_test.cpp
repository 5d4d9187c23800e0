/*
 * Checks how a sentence goes through JSON in two forms, as finished text and as a phrase of code
 * and facts. The record binds each member of Report to two keys, so one report is written both
 * ways and reading has to join the two again. The second test reads rows whose phrases are absent
 * or damaged, where the text alone must carry the sentence.
 */
#include "json/sentence.h"

#include <gtest/gtest.h>

namespace quorva {
namespace {

constexpr Phrase kGone{"folder.gone", "No folder {folder}"};
constexpr Phrase kFailed{"sort.failed", "{count} file stayed: {cause}", "{count} files stayed: {cause}"};

struct Report {
  Sentence reason;
  std::optional<Sentence> note;
  std::vector<Sentence> warnings;
  static const json::Record record;
};

// The written keys follow this order, and the expected texts below rely on it.
const json::Record Report::record{
    "Report",
    json::field("reason", &Report::reason),
    json::phrase_field("reasonPhrase", &Report::reason),
    json::field("note", &Report::note),
    json::phrase_field("notePhrase", &Report::note),
    json::field("warnings", &Report::warnings),
    json::phrase_field("warningPhrases", &Report::warnings),
};

TEST(SentenceTest, APhraseStandsBesideItsTextAndIsReadAgain) {
  // The count of 2 picks the plural pattern, and the cause is a sentence of its own, so its text
  // is put into the outer one. The note has no facts, so its placeholder stays in the text.
  const Report report{
      .reason = {kFailed, {{"count", 2}, {"cause", Sentence(kGone, {{"folder", "/x"}})}}},
      .note = kGone,
      .warnings = {Sentence("Words of others"), {kGone, {{"folder", "y"}}}},
  };
  const std::string text = json::to_json_string(report);
  EXPECT_EQ(
      text,
      R"({"reason":"2 files stayed: No folder /x",)"
      R"("reasonPhrase":{"code":"sort.failed","facts":{"cause":{"code":"folder.gone","facts":{"folder":"/x"}},)"
      R"("count":2}},"note":"No folder {folder}","notePhrase":{"code":"folder.gone","facts":{}},)"
      R"("warnings":["Words of others","No folder y"],)"
      R"("warningPhrases":[null,{"code":"folder.gone","facts":{"folder":"y"}}]})");
  // Writing what was read must give the same text, which fails if reading drops a phrase or a
  // fact.
  EXPECT_EQ(json::to_json_string(json::from_json<Report>(text)), text);
}

TEST(SentenceTest, OlderRowsHaveOnlyATextAndDamagedPhrasesAreNone) {
  EXPECT_EQ(json::to_json_string(json::from_json<Report>(R"({"reason":"Old","warnings":[]})")),
            R"({"reason":"Old","note":null,"warnings":[]})");
  // Whatever stands in place of a phrase, the text is kept and no phrase key is written back. The
  // list of phrases is damaged too, being an object instead of an array.
  for (const char* phrase : {"null", "7", R"({"code":7})", R"({"facts":{}})", "[]"}) {
    const std::string text = std::string(R"({"reason":"Old","reasonPhrase":)") + phrase +
                             R"(,"warnings":["a"],"warningPhrases":{}})";
    EXPECT_EQ(json::to_json_string(json::from_json<Report>(text)),
              R"({"reason":"Old","note":null,"warnings":["a"]})");
  }
}

}  // namespace
}  // namespace quorva
