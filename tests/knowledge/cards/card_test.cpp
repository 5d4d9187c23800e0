/*
 * Checks the way from a model's raw reply to a card that can be kept, and the prompt that asks for
 * it. A reply is first parsed into cards, then each card is prepared against the text of its file,
 * which cleans names, dates and amounts and drops what the text does not bear out. The later tests
 * cover excerpts, headings and date hints in the prompt.
 */
#include "knowledge/cards/card.h"

#include <fmt/format.h>
#include <gmock/gmock.h>
#include <stdlib.h>

#include "knowledge/cards/card_preparation.h"
#include "knowledge/cards/card_prompt.h"

namespace quorva {
namespace {

using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

// Puts the given members into a reply with one card and runs it through both steps. The text is
// what entities are checked against, so an empty one leaves them without support.
ExtractionCard prepared(std::string_view members, const std::string& text, const CustomKinds& kinds = {}) {
  ExtractionCard card =
      parse_card_batch_reply(fmt::format(R"({{"files": [{{"file": "a.txt", {}}}]}})", members))[0];
  prepare_card(card, {"a.txt", "txt", text, 1}, kinds);
  return card;
}

TEST(Card, AReplyWithoutAnyIsRefusedWithTheReason) {
  // JSON is also found inside a code fence with words before it. Unusable cards are skipped, and
  // only when none is left does the whole reply fail, as in the last case.
  const std::pair<const char*, const char*> cases[] = {
      {"I can't.", "card response is not JSON"},
      {"Here: ```json\n{}```", "card response has no files array"},
      {"[]", "card response has no files array"},
      {"```json\n{\"files\": []}\n```", "card response files array is empty"},
      {R"({"files": [{"file": 3}, {"file": " "}, 7]})", "no card in the response was parseable"},
  };
  for (const auto& [reply, reason] : cases) {
    EXPECT_THAT([reply = reply] { parse_card_batch_reply(reply); },
                testing::ThrowsMessage<json::ReadError>(StartsWith(reason)));
  }
}

TEST(Card, KeysMayBeginWithCapitals) {
  // Capitals are accepted at each level, from the list of files down to the members of an entity.
  const auto cards = parse_card_batch_reply(
      R"({"Files": [{"File": "a.txt", "Summary": "A lease.", "Entities": [{"Name": "Ann", "Kind": "person"}]}]})");
  EXPECT_EQ(cards.at(0).summary, "A lease.");
  EXPECT_EQ(cards[0].entities.at(0).name, "Ann");
}

TEST(Card, EntitiesAreCleanedAndJunkIsDropped) {
  // An entity may be an array: name and kind come first, confidence is fourth, then normalized
  // value, amount and currency. A date that could be read in two ways needs a usable normalized
  // value from the model, while March 2024 becomes the first of that month. An impossible date
  // such as 30 February stays without a value. Names must stand in the text as whole words in the
  // same order, though case and line breaks don't matter, and very short ones are mostly dropped.
  const std::pair<const char*, const char*> cases[] = {
      {R"(["March 2024", "date"])", "March 2024 2024-03-01"},
      {R"(["Jan 5, 2025", "date", null, null, "soon"])", "Jan 5, 2025 2025-01-05"},
      {R"(["01/05/2025", "date"])", "01/05/2025 dropped"},  // January or May?
      {R"(["01/05/2025", "date", null, null, "2025-05-01"])", "01/05/2025 2025-05-01"},
      {R"(["12.11.2026", "date", null, null, "2026-11-12"])", "12.11.2026 2026-11-12"},
      {R"(["12.11.2026", "date", null, null, "soon"])", "12.11.2026 2026-11-12"},
      {R"(["03/12/2026", "date", null, null, null])", "03/12/2026 dropped"},
      {R"(["£1,150/month", "financial", null, null, null, 1150, "GBP"])", "£1,150/month GBP"},
      {R"(["src/main", "financial"])", "src/main dropped"},
      {R"(["5 january 2025", "date", null, null, "2024-1-5"])", "5 january 2025 2024-1-5"},
      {R"(["30 February 2025", "date"])", "30 February 2025 "},
      {R"(["2023", "date", null, null, "2023-01-01"])", "2023 2023-01-01"},
      {R"(["2023", "date"])", "2023 dropped"},
      {R"(["$12", "financial", null, null, null, 12, " usd"])", "$12 USD"},
      {R"(["$12", "financial", null, null, null, 12, "XYZ"])", "$12 "},
      {R"(["$12", "financial"])", "$12 dropped"},
      {R"(["$12", "financial", null, null, null, "12"])", "$12 dropped"},
      {R"(["ACME  CORP", "organization", null, null, "2024-01-01"])", "Acme Corp "},
      {R"(["Leo Martinez", "person"])", "Leo Martinez "},
      {R"(["Leo Martinez", "organization"])", "Leo Martinez dropped"},
      {R"(["Ann Invented", "person"])", "Ann Invented dropped"},
      {R"(["31 The Mall, Bristol BS8 4JG", "location"])", "31 The Mall, Bristol BS8 4JG "},
      {R"(["31 The Mall, BS8 4JG Bristol", "location"])", "31 The Mall, BS8 4JG Bristol dropped"},
      {R"(["북경로 12번지", "location"])", "북경로 12번지 "},
      {R"(["北京市朝阳区建国路", "location"])", "北京市朝阳区建国路 "},
      {R"(["AC&M", "organization"])", "AC&M dropped"},  // Only in "Mac Miller".
      {R"(["HP", "organization"])", "HP "},
      {R"(["AC", "organization"])", "AC dropped"},  // Only in "Acme".
      {R"(["HP", "person"])", "HP dropped"},
      {R"(["Co", "organization"])", "Co dropped"},
      {R"(["李华", "person"])", "李华 "},
      {R"(["삼성", "organization"])", "삼성 "},
      {R"(["华", "person"])", "华 dropped"},
      {R"(["1.2.3a", "document"])", "1.2.3a dropped"},
      {R"(["Acme Corp", "Company"])", "Acme Corp dropped"},
      {R"(["24_117", "case_number"])", "24_117 "},
  };
  for (const auto& [entity, expected] : cases) {
    // The text breaks names across lines and splits a person's name over table cells, which counts
    // for a person but not for an organization. The custom kind lets 24_117 through although the
    // text lacks it.
    const auto kept =
        prepared(fmt::format(R"("entities": [{}])", entity),
                 "Acme\nCorp, HP & Co, 李华, 삼성. FIRST | LEO | LAST | MARTINEZ\n31 The Mall\nBristol\n"
                 "BS8 4JG\n북경로\n12번지\n北京市朝阳区\n建国路\nMac Miller",
                 {"case_number"})
            .entities;
    // A dropped entity is gone from the card, so its name is taken from the input. Value and
    // currency are joined without a space, which works because no row yields both, and a row with
    // neither ends in a space.
    const std::string outcome = kept.empty() ? *json::parse(entity).text_at("/0") + " dropped"
                                             : kept[0].name + " " + kept[0].normalized_value.value_or("") +
                                                   kept[0].currency.value_or("");
    EXPECT_EQ(outcome, expected);
  }
}

TEST(Card, AnAmountMayStandInQuotes) {
  // When both separators occur, the last one marks the decimals, so 1.250,5 is 1250.5. A lone
  // comma before three digits separates thousands, so 1,250 is 1250.
  const std::pair<const char*, double> cases[] = {
      {"52.90", 52.9}, {"1,250.00", 1250},         {"1.250,5 €", 1250.5},
      {"1,250", 1250}, {"1'234'567.8", 1234567.8}, {"EUR 12", 12},
  };
  for (const auto& [written, amount] : cases) {
    const auto card = prepared(
        fmt::format(R"("entities": [{{"name": "the rent", "kind": "financial", "amount": "{}"}}])", written),
        "");
    // This must stop the test, since the next line reads the first entity.
    ASSERT_EQ(card.entities.size(), 1u) << written;
    EXPECT_EQ(card.entities[0].amount, amount) << written;
  }
}

TEST(Card, TheDocumentIsAnEntityAndRelationshipsNeedBothEnds) {
  // The type W-2 becomes tax_form, and the document joins the entities as Tax Form. "This
  // Document", "w-2" and "tax_form" all lead to it. The unknown kind "employs" becomes related_to,
  // and the last relationship goes because its target is no entity.
  const ExtractionCard card = prepared(R"("doc_type": " W-2 ", "entities": [["acme  corp", "organization"]],
      "relationships": [["This Document", "ACME  CORP", "authored_by", "High"], ["w-2", "acme  corp", "employs"],
                        ["tax form", "acme  corp", "cites", "low"], ["tax_form", "acme  corp", "mentions"],
                        ["tax_form", "Nobody", "cites"]])",
                                       "Acme Corp");
  EXPECT_EQ(card.doc_type, "tax_form");
  std::vector<std::string> relationships;
  for (const auto& each : card.relationships) {
    relationships.push_back(
        fmt::format("{} {} {} {}", each.source, each.kind, each.target, each.confidence.value_or("-")));
  }
  EXPECT_THAT(relationships,
              ElementsAre("Tax Form authored_by Acme Corp high", "Tax Form related_to Acme Corp -"));
  // A type without letters or digits names no document, so no entity is added for it.
  EXPECT_TRUE(prepared(R"("doc_type": "_ _")", "").entities.empty());
}

TEST(Card, OfTooManyEntitiesTheSurestStay) {
  // Two unsure entities, 13 papers and the document itself make 16, one more than are kept. The
  // unsure ones move to the end although they came first, and the second of them falls off.
  std::string entities = R"(["Low One", "document", null, "low"], ["Low Two", "document", null, "low"])";
  for (int i = 0; i < 13; ++i) entities += fmt::format(R"(, ["Paper {}", "document"])", i);
  const auto kept = prepared(fmt::format(R"("doc_type": "bill", "entities": [{}])", entities), "").entities;
  ASSERT_EQ(kept.size(), 15u);
  EXPECT_EQ(kept.front().name, "Invoice");
  EXPECT_EQ(kept.back().name, "Low One");
}

TEST(CardPrompt, AnExcerptIsCutBetweenWordsAndNeverInsideALetter) {
  EXPECT_EQ(head_tail_excerpt(std::string(4000, 'a')).size(), 4000u);
  // The long word would be cut through on both sides, so head and tail shrink back to the nearest
  // space.
  EXPECT_EQ(head_tail_excerpt("head " + std::string(4000, 'a') + " tail"), "head\n[...]\ntail");
  // The single letter shifts the three-byte signs off even positions. The head holds it and 799
  // signs, 1 + 2397 = 2398 bytes, and the tail 533 signs or 1599 bytes. There is no space to cut
  // at, so the cuts fall between signs.
  std::string euros = "a";
  for (int i = 0; i < 2000; ++i) euros += "€";
  EXPECT_EQ(head_tail_excerpt(euros), euros.substr(0, 2398) + "\n[...]\n" + euros.substr(1, 1599));
}

TEST(CardPrompt, TellsTheFilesAndTheKindsThatAreAskedFor) {
  // The name holds a line break and the start of a heading. The break must become a space, or the
  // rest of the name would look like the heading of another file.
  const CardFile file{"a\n===== b.txt", "txt", "Hello", 5};
  const LLMRequest request = card_request({&file, 1}, parse_extraction_hints(R"(["case_number"])"));
  EXPECT_EQ(request.user_prompt,
            "===== FILE 1 OF 1: a ===== b.txt =====\nFile: a ===== b.txt\nType: txt\nSize: 5 "
            "bytes\nContent:\nHello\n\n");
  EXPECT_THAT(request.system_prompt, HasSubstr("no explanation.\n\nYou will receive 1 file in ONE request."));
  EXPECT_THAT(request.system_prompt,
              EndsWith("collection:\n- case_number: case number identifiers or values"));
  // A number is no kind, so these hints ask for nothing and the request has no metadata.
  EXPECT_FALSE(card_request({&file, 1}, parse_extraction_hints("[1]")).task_metadata);
}

TEST(CardPrompt, TellsHowThisComputerWritesDates) {
  for (const auto& [locale, first] :
       {std::pair("en_US.UTF-8", "month"), {"en_GB.UTF-8", "day"}, {"de_AT", "day"}}) {
    // LC_ALL takes precedence over the other locale variables, so the result does not depend on
    // the machine. The last locale has no encoding suffix and must be understood too.
    setenv("LC_ALL", locale, 1);
    const CardFile file{"a.txt", "txt", "Hello", 5};
    EXPECT_THAT(card_request({&file, 1}, {}).system_prompt,
                HasSubstr(fmt::format("the {} comes first", first)));
  }
  // The environment belongs to the whole process, so the last locale would otherwise reach later
  // tests.
  unsetenv("LC_ALL");
}

}  // namespace
}  // namespace quorva
