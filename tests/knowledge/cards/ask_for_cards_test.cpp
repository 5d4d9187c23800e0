/*
 * Checks that listening to a model's answer ends once it only repeats itself or goes on about
 * files nobody asked for. Each case feeds a long answer through the model fixture and compares how
 * much of it was heard with its full length. Whatever was heard must still parse into the cards of
 * both files.
 */
#include "knowledge/cards/ask_for_cards.h"

#include <fmt/format.h>
#include <gmock/gmock.h>

#include "knowledge/cards/card.h"
#include "knowledge/cards/card_prompt.h"
#include "tests/sort/with_model.h"

namespace quorva {
namespace {

using AskForCards = WithModel;

// The comma at the end lets cards be strung together, and the filler makes each one long enough
// for a cut to show.
std::string card_of(std::string_view name) {
  return fmt::format(R"({{"file": "{}", "summary": "{}"}},)", name, std::string(300, 'x'));
}

std::string repeated(const std::string& text, int times) {
  std::string all;
  for (int i = 0; i < times; ++i) all += text;
  return all;
}

TEST_F(AskForCards, AnAnswerThatGoesOnAboutOtherFilesIsReadNoFurther) {
  const CardFile files[] = {{"a.txt", "txt", "A", 1}, {"b (1).txt", "txt", "B", 1}};
  // The parentheses are written as JSON escapes, so the name matches its file only after decoding.
  const std::string both = card_of("a.txt") + card_of("b \\u0028 1\\u0029.txt");
  const struct {
    std::string cards;
    bool is_cut;
  } cases[] = {
      {both, false},
      {repeated(both, 3), false},  // Drafts.
      {card_of("acme-invoice-jan.pdf") + both, false},
      {both + repeated(card_of("acme-invoice-jan.pdf"), 200), true},
      {repeated(both, 100), true},
  };
  for (const auto& [cards, is_cut] : cases) {
    const std::string whole = R"({"files": [)" + cards;
    answer(whole);
    const std::string heard = asking_for_cards(models)(card_request(files, {}), quorva::Run());
    // Half the length is a wide margin: three drafts are heard almost whole, a hundred are not.
    EXPECT_EQ(heard.size() < whole.size() / 2, is_cut) << cards.substr(0, 50);
    // The array is never closed in these answers, so the parser has to cope with a broken end.
    EXPECT_GE(parse_card_batch_reply(heard).size(), 2u);
  }
}

}  // namespace
}  // namespace quorva
