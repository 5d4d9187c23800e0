/*
 * Checks which language generated text is written in: a stored setting comes first, then the
 * LANGUAGE environment variable, then English. It also checks that control labels quoted in a
 * question are swapped for those of the chosen language.
 */
#include "llm/language.h"

#include <gtest/gtest.h>

#include "db/settings.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

TEST(ContentLanguageTest, IsThePersonsChoiceOrThatOfTheSystem) {
  const struct {
    const char* chosen;
    const char* system;
    const char* name;
  } cases[] = {
      {"de", "fr_FR.UTF-8", "German"}, {"", "fr_FR.UTF-8", "French"}, {"", "zh_TW", "Chinese"},
      {"", "ko:en", "Korean"},         {"", "C.UTF-8", "English"},    {"", "en_US.UTF-8", "English"},
      {"no", "", "Norwegian"},         {"xx", "", "English"},
  };
  const Sandbox home;
  const auto database = Database::open(home / "quorva.db", {});
  for (const auto& [chosen, system, name] : cases) {
    // The 1 makes setenv overwrite, so no row inherits the variable of the row before. LANGUAGE
    // stays set in the process after the test.
    setenv("LANGUAGE", system, 1);
    write_setting(*database, "content_language", chosen);
    EXPECT_EQ(content_language(*database), name) << chosen << " " << system;
  }
}

TEST(ContentLanguageTest, QuestionsNameControlsAsThePagesDo) {
  const std::string question = R"(Point to "Set aside duplicates", or to "Analyze contents".)";
  EXPECT_EQ(with_controls_of_pages(question, "de"),
            R"(Point to "Duplikate beiseitelegen", or to "Inhalte analysieren".)");
  for (const char* language : {"en", ""}) EXPECT_EQ(with_controls_of_pages(question, language), question);
}

}  // namespace
}  // namespace quorva
