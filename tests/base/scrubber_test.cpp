#include "base/scrubber.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace quorva {
namespace {

std::string scrubbed(std::string_view text) {
  return scrub_pii(text).text;
}

// Put together here, so that nobody takes them for real ones.
const std::string kLetters = "abcdefghijABCDEFGHIJ0123456789";
const std::string kTokenStart = std::string("ey") + "J";

TEST(ScrubberTest, TakesOutNumbersAndLeavesTheWords) {
  const struct {
    const char* text;
    const char* scrubbed;
  } cases[] = {
      {"Her number is 123-45-6789.", "Her number is [REDACTED:SSN]."},
      {"123-45-67890", "123-45-67890"},
      {"123456789", "123456789"},
      {"SSN: 123456789", "SSN: [REDACTED:SSN]"},
      {"social security No. 123456789", "social security No. [REDACTED:SSN]"},
      {"123456789 (SSN)", "[REDACTED:SSN] (SSN)"},
      {"SSN of my dear aunt 123456789", "SSN of my dear aunt 123456789"},
      {"SSN\n123456789", "SSN\n123456789"},
      {"Pay with 4111 1111 1111 1111 now", "Pay with [REDACTED:CC] now"},
      {"4111-1111-1111-1111", "[REDACTED:CC]"},
      {"4111 1111 1111 1112", "4111 1111 1111 1112"},
      {"4111  1111  1111  1111", "4111  1111  1111  1111"},
      {"4111.1111.1111.1111.", "[REDACTED:CC]."},
      {"4111&nbsp;1111&#160;1111&nbsp;1111", "[REDACTED:CC]"},
      // Over two lines.
      {"Pay with 4111 1111\n1111 1111 now", "Pay with [REDACTED:CC] now"},
      {"a\nb\nc\nd\n4111\n1111 1111 1111\ne\nf\ng\nh", "a\nb\nc\nd\n[REDACTED:CC]\ne\nf\ng\nh"},
      {"4111-\r\n  1111-1111-1111", "[REDACTED:CC]"},
      {"4111\n1111\n1111\n1111", "4111\n1111\n1111\n1111"},
      {"5112.3456 0123.4560", "5112.3456 0123.4560"},
      // With hyphens and spaces at which no line breaks.
      {"123\u201145\u20116789", "[REDACTED:SSN]"},
      {"4111\u00A01111\u00A01111\u00A01111", "[REDACTED:CC]"},
      {"4111\u202F1111\u202F1111\u202F1111\u202F12/27", "[REDACTED:CC]\u202F12/27"},
      // Digits beside a card's number hide it no more than words do.
      {"4111 1111 1111 1111 12/27 123", "[REDACTED:CC] 12/27 123"},
      {"4111-1111-1111-1111-09/26", "[REDACTED:CC]-09/26"},
      {"4111111111111111 12/27", "[REDACTED:CC] 12/27"},
      {"1 4111 1111 1111 1111", "1 [REDACTED:CC]"},
      {"2024 4111 1111 1111 1111 123", "2024 [REDACTED:CC] 123"},
      {"3782 822463 10005 11/25", "[REDACTED:CC] 11/25"},
      {"3782 8224 6310 005", "[REDACTED:CC]"},
      {"4111 1111 1111 1111 5500 0000 0000 0004", "[REDACTED:CC] [REDACTED:CC]"},
      {"6304 0000 0000 0000 000", "[REDACTED:CC]"},
      {"17,4111111111111111,12/27", "17,[REDACTED:CC],12/27"},
      // Nor does a word right before it.
      {"Visa4111111111111111", "Visa[REDACTED:CC]"},
      {"卡号4111111111111111。", "卡号[REDACTED:CC]。"},
      {"card_no_4111 1111 1111 1111 12/27", "card_no_[REDACTED:CC] 12/27"},
      {"IMG20240305081500002", "IMG20240305081500002"},
      {"3f4111111111111111", "3f4111111111111111"},
      {"4111111111111111a0", "4111111111111111a0"},
      {"IBAN: DE89 3704 0044 0532 0130 00, BIC", "IBAN: [REDACTED:BANK], BIC"},
      {"NL91ABNA0417164300", "[REDACTED:BANK]"},
      {"MT84\u00A0MALT\u00A00110\u00A00001\u00A02345\u00A0MTLC\u00A0AST0\u00A001S", "[REDACTED:BANK]"},
      {"DE88 3704 0044 0532 0130 00", "DE88 3704 0044 0532 0130 00"},
      {"NL91ABNA04171643001", "NL91ABNA04171643001"},
      // Tables are full of numbers.
      {"1700000000004 20240305081505 9780140449131", "1700000000004 20240305081505 9780140449131"},
      {"Year 2010 2011 2012 2013", "Year 2010 2011 2012 2013"},
      {"1400 1500 1650 1704 1800", "1400 1500 1650 1704 1800"},
      {"0.4111111111111111", "0.4111111111111111"},
      {"123456780.50 12345678.00", "123456780.50 12345678.00"},
      {"123456780,50 12345678,00", "123456780,50 12345678,00"},
      {"123456780,12345678", "[REDACTED:BANK],[REDACTED:BANK]"},
      {"123456780,12345678,50", "[REDACTED:BANK],[REDACTED:BANK],50"},
      {"123456780,7,12345678", "[REDACTED:BANK],7,[REDACTED:BANK]"},
      {"2016 2017 2018 2019 2020 2021 2022 2023", "2016 2017 2018 2019 2020 2021 2022 2023"},
      {"Routing 123456780, account 12345678.", "Routing [REDACTED:BANK], account [REDACTED:BANK]."},
      {"12345678\n123456780", "[REDACTED:BANK]\n[REDACTED:BANK]"},
      {"123456780\n\n12345678", "123456780\n\n12345678"},
      {"123456780, 11112222; 123456780, 33334444",
       "[REDACTED:BANK], [REDACTED:BANK]; [REDACTED:BANK], [REDACTED:BANK]"},
      {"Invoice 556677, routing 123456780, account 12345678",
       "Invoice [REDACTED:BANK], routing [REDACTED:BANK], account [REDACTED:BANK]"},
      {"123456780 is alone", "123456780 is alone"},
      {"Sales 450000003 and 12345678", "Sales 450000003 and 12345678"},
      {"123456781 and 12345678", "123456781 and 12345678"},
      {"110000000 11000000", "110000000 11000000"},
      {"", ""},
      {"Grüße aus 10115 Berlin", "Grüße aus 10115 Berlin"},
  };
  for (const auto& [text, expected] : cases) EXPECT_EQ(scrubbed(text), expected) << text;
  EXPECT_EQ(scrubbed("123456780" + std::string(61, ' ') + "12345678"),
            "123456780" + std::string(61, ' ') + "12345678");
  EXPECT_EQ(scrubbed("SSN\xff 123456789"), "SSN\uFFFD [REDACTED:SSN]") << "broken bytes hide nothing";
}

TEST(ScrubberTest, TakesOutKeysAndTokens) {
  for (const std::string key :
       {"sk-" + kLetters, "sk-proj-" + kLetters, "sk-ant-api03-" + kLetters,
        std::string("AKIA") + "ABCDEFGHIJ123456", std::string("ASIA") + "ABCDEFGHIJ123456", "ghp_" + kLetters,
        "xoxb-" + kLetters, "sk_live_" + kLetters, "rk_test_" + kLetters}) {
    const ScrubReport report = scrub_pii("use " + key + ", please");
    EXPECT_EQ(report.text, "use [REDACTED:API_KEY], please") << key;
    EXPECT_EQ(report.api_key, 1u) << key;
  }
  const std::string part = kTokenStart + kLetters;
  EXPECT_EQ(scrubbed("Bearer " + part + "." + part + "." + kLetters), "Bearer [REDACTED:JWT]");
  EXPECT_EQ(scrubbed("risk-" + kLetters), "risk-" + kLetters);
}

TEST(ScrubberTest, CountsWhatItFound) {
  const ScrubReport report =
      scrub_pii("123-45-6789, SSN 123456789, 4111111111111111, 123456780 and 12345678, 87654321");
  EXPECT_EQ(report.ssn, 2u);
  EXPECT_EQ(report.card, 1u);
  EXPECT_EQ(report.bank, 1u);
  EXPECT_EQ(report.api_key + report.jwt, 0u);
}

// Only some passages of a long text are searched at all.
TEST(ScrubberTest, FindsNumbersWhereverTheyStandInALongText) {
  const std::string secrets[] = {"123-45-6789",           "4111 1111 1111 1111", "sk-" + kLetters,
                                 "123\u201145\u20116789", "SSN 123456789",       "123456780\n12345678",
                                 "12345678\n123456780"};
  for (const int plain_lines : {0, 1, 2, 3, 4, 100}) {
    std::string text;
    for (const std::string& secret : secrets) {
      text += "So " + secret + " is it.\n";
      for (int line = 0; line < plain_lines; ++line) text += "On 2024-03-05 it cost 1450 or 2000.\n";
    }
    const ScrubReport report = scrub_pii(text);
    EXPECT_EQ(report.ssn + report.card + report.api_key, 5u) << plain_lines;
    EXPECT_EQ(report.text.find("45678"), std::string::npos) << report.text;
    EXPECT_EQ(report.text.find("456789"), std::string::npos) << report.text;
    EXPECT_EQ(std::ranges::count(report.text, '\n'), std::ranges::count(text, '\n'));
  }
}

TEST(ScrubberTest, ALongTableOfNumbersIsNoProblem) {
  std::string table;
  for (int row = 0; row < 50'000; ++row) table += "123456780, 12345678; ";
  EXPECT_EQ(scrub_pii(table).bank, 50'000u);
}

// In won or yen, most sums have nine digits.
TEST(ScrubberTest, ATableOfLargeSumsKeepsThem) {
  std::string rows;
  uint64_t sum = 100'000'000;
  for (int row = 0; row < 400; ++row) {
    for (const char* end : {",", ",", "\n"}) {
      sum = 100'000'000 + (sum * 48'271 + 11) % 899'999'999;
      rows += std::to_string(sum) + end;
    }
  }
  EXPECT_EQ(scrubbed(rows), rows);

  const std::string account = "Routing number: 123456780\nAccount: 12345678\n";
  const std::string text = scrubbed(rows + account + rows);
  EXPECT_NE(text.find("Routing number: [REDACTED:BANK]\nAccount: [REDACTED:BANK]\n"), text.npos);
}

// One in thirty rows looks like a card's number.
TEST(ScrubberTest, ATableOfSumsWithSingleSpacesKeepsThem) {
  std::string rows = "Year 2021 2022 2023 2024\n";
  uint64_t sum = 4000;
  for (int row = 0; row < 2000; ++row) {
    rows += "Sales";
    for (int column = 0; column < 4 + row % 3; ++column) {
      sum = 3000 + (sum * 48'271 + 11) % 3989;
      rows += " " + std::to_string(sum);
    }
    rows += "\n";
  }
  EXPECT_EQ(scrub_pii(rows).card, 0u);

  // What no row of sums has tells a card there: a name, a dash, a 0 in front, or equal groups.
  for (const char* card : {"My credit card: 4539 1488 1343 6465", "4539-1488-1343-6465",
                           "5500 0000 0000 0004", "4111 1111 1111 1111", "3782 822463 10005"})
    EXPECT_EQ(scrub_pii(rows + card + "\n" + rows).card, 1u) << card;
}

TEST(ScrubberTest, ATextThatDefeatsTheSearchIsWithheld) {
  std::string text = "123-45-6789 ";
  while (text.size() < 2'000'000) text += "-" + kTokenStart + "aaaaaaaaaa";  // Tokens begin, none ever ends.
  EXPECT_EQ(scrubbed(text), "[REDACTED]");
}

}  // namespace
}  // namespace quorva
