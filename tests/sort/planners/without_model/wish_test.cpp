/*
 * Runs read_wish on a request and the name of the folder it is about, and compares the grouping
 * that comes back. Three outcomes are told apart: a Grouping with types or dates set, a plain
 * Grouping() when the request only asks for order, and nullopt when it cannot be followed as said.
 * The first test takes its requests from the interface texts of each listed language, the others
 * spell them out.
 */
#include "sort/planners/without_model/wish.h"

#include <gtest/gtest.h>

#include "tests/cases/cases.h"

namespace quorva::without_model {
namespace {

// What pages offer to sort, as the person's language has it.
TEST(WishTest, WhatPagesOfferIsUnderstoodInEachLanguage) {
  const std::pair<const char*, const char*> languages[] = {
      {"de", "Downloads"}, {"es", "Descargas"}, {"fr", "Téléchargements"},
      {"ko", "다운로드"},  {"zh-CN", "下载"},   {"zh-TW", "下載"},
  };
  const Grouping by_type{true, Dates::kNone}, by_date{false, Dates::kMonthsWhereMany};
  const std::pair<const char*, Grouping> offers[] = {
      {"sort.quickPrompt.wish.byFileType", by_type},
      {"sort.quickPrompt.wish.byDate", by_date},
      {"chatHome.ui.home.try.byType", by_type},
      {"chatHome.ui.home.ask.cleanDesktop", Grouping()},
  };
  for (const auto& [language, downloads] : languages) {
    // The texts are loaded when the test runs, so a new wording in a language file can fail this
    // test until read_wish understands it.
    std::ifstream in(TEST_CASES + std::string("/../../ui/text/languages/") + language + ".json");
    const json::Value texts = json::parse(std::string{std::istreambuf_iterator<char>(in), {}});
    for (const auto& [key, grouping] : offers)
      EXPECT_EQ(read_wish(text(texts, key), downloads), grouping) << language << ": " << text(texts, key);
  }
  // The folder has a German name, yet the English word Desktop must still be matched to it.
  EXPECT_EQ(read_wish("Clean up my Desktop", "Schreibtisch"), Grouping());
  EXPECT_EQ(read_wish("Bring Ordnung in meine Downloads", "Downloads"), Grouping());
}

// Said when a plan is there, and another one is wanted.
TEST(WishTest, AChangeOfMindIsUnderstood) {
  const Grouping by_year{false, Dates::kYears};
  for (const char* prompt :
       {"Sort by year instead", "Sortiere lieber nach Jahr", "Mejor por año", "Plutôt par année",
        "Trie par année à la place", "改为按年份整理吧", "改為按年份整理", "대신 연도별로 정리해 줘"})
    EXPECT_EQ(read_wish(prompt, "Downloads"), by_year) << prompt;
  // The words for by year are all there, but the negation must keep them from counting as a wish.
  EXPECT_EQ(read_wish("Lieber nicht nach Jahr", "Downloads"), std::nullopt);
}

TEST(WishTest, EverydayFrenchIsUnderstood) {
  const Grouping by_year{false, Dates::kYears}, by_month{false, Dates::kMonths};
  const std::pair<const char*, std::optional<Grouping>> wishes[] = {
      {"range mon dossier Téléchargements par année", by_year},
      {"Range-moi tout ça par année, s’il te plaît", by_year},
      {"un dossier pour chaque mois", by_month},
      {"classe tout en dossiers par type", Grouping{true, Dates::kNone}},
      {"range mes factures par année", std::nullopt},
  };
  // Invoices are only some of the files, so that wish gives nullopt although its par année is
  // understood.
  for (const auto& [wish, grouping] : wishes) EXPECT_EQ(read_wish(wish, "Téléchargements"), grouping) << wish;
}

}  // namespace
}  // namespace quorva::without_model
