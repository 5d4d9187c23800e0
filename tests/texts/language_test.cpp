/*
 * Checks how a language is picked from a system's tag and how it turns a phrase with its facts
 * into a sentence. A translation is looked up by the phrase's code, the facts are put into its
 * gaps, and a phrase without a translation keeps its English text.
 */
#include "texts/language.h"

#include <gmock/gmock.h>

namespace quorva {
namespace {

constexpr Phrase kDiskFull{"files.disk_full", "The disk is full."};
constexpr Phrase kNotMoved{"files.not_moved", "{name} was not moved: {cause}."};
constexpr Phrase kMoved{"files.moved", "{count} file was moved.", "{count} files were moved."};

std::string code_for(std::string_view tag) {
  const Language* language = Language::closest_to(tag);
  return language ? std::string(language->code()) : "none";
}

// The closest language may differ in region or script, but the first part must match whole: "den"
// is not German. Looking one up by name takes exact codes only.
TEST(Language, IsTheClosestOfSeven) {
  const std::pair<const char*, const char*> cases[] = {
      {"de", "de"},       {"de_AT.UTF-8", "de"},   {"DE-ch", "de"},
      {"zh", "zh-CN"},    {"zh-Hant-HK", "zh-TW"}, {"zh_TW.UTF-8", "zh-TW"},
      {"zh-SG", "zh-CN"}, {"pt-BR", "none"},       {"", "none"},
      {"C", "none"},      {"POSIX", "none"},       {"den", "none"},
      {"../de", "none"},
  };
  for (const auto& [tag, code] : cases) EXPECT_EQ(code_for(tag), code) << tag;
  EXPECT_EQ(Language::named("de-AT"), nullptr);
  EXPECT_EQ(Language::named("zh-TW")->code(), "zh-TW");
}

TEST(Language, SaysPhrasesAndLeavesTheRestInEnglish) {
  const Language german("de", R"({"core.files.not_moved": "{name} wurde nicht verschoben: {cause}.",
    "core.files.moved.one": "{count} Datei wurde verschoben.",
    "core.files.moved.other": "{count} Dateien wurden verschoben."})");
  EXPECT_EQ(german.say({kMoved, {{"count", 1}}}), "1 Datei wurde verschoben.");
  EXPECT_EQ(german.say({kMoved, {{"count", 12000}}}), "12.000 Dateien wurden verschoben.");
  // The name is put in as it is: its "{cause}" is not filled in turn, and its line break becomes a
  // space. The cause has no German text and stays English, and its full stop merges with the one
  // of the outer sentence.
  EXPECT_EQ(german.say({kNotMoved, {{"name", "{cause}\nx"}, {"cause", Sentence(kDiskFull)}}}),
            "{cause} x wurde nicht verschoben: The disk is full.");
  // A full stop inside closing quotes also ends the sentence, so no second one follows.
  EXPECT_EQ(german.say({kNotMoved, {{"name", "x"}, {"cause", "„Nein.“"}}}),
            "x wurde nicht verschoben: „Nein.“");
  EXPECT_EQ(german.say(Sentence("As they say it.")), "As they say it.");
  const Language chinese("zh-CN", R"({"core.files.not_moved": "“{name}”未移动：{cause}。",
    "core.files.disk_full": "磁盘已满。"})");
  EXPECT_EQ(chinese.say({kNotMoved, {{"name", "a.pdf"}, {"cause", Sentence(kDiskFull)}}}),
            "“a.pdf”未移动：磁盘已满。");
  EXPECT_EQ(Language::english().say({kMoved, {{"count", 1}}}), "1 file was moved.");
}

TEST(Language, EnglishHasSentencesForPeople) {
  const Phrase closing("program.closing", "", Fixed("closing"));
  // The expected words stand nowhere in the phrase, so they must come from the English texts.
  EXPECT_EQ(Language::english().say(closing), "Quorva is closing.");
}

TEST(Language, ReadsEachFileOfTranslations) {
  for (const char* code : {"en", "zh-CN", "zh-TW", "ko", "de", "es", "fr"}) {
    // English has no entry for this key, while each of the other six must have one.
    EXPECT_EQ(Language::named(code)->find("confirm.defaultCancel") == nullptr,
              std::string_view(code) == "en");
  }
}

}  // namespace
}  // namespace quorva
