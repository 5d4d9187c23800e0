#include "base/patterns.h"

#include <gmock/gmock.h>

#include "base/pattern_faults.h"

namespace quorva {
namespace {

using testing::ElementsAre;

std::vector<std::string> found(std::string_view expression, std::string_view text) {
  std::vector<std::string> all;
  for (const auto& match : Pattern(expression).find_all(text)) all.emplace_back(match.groups[0]);
  return all;
}

TEST(PatternTest, KnowsAllScripts) {
  EXPECT_TRUE(Pattern(R"(^\d{3}$)").matches("١٢٣"));
  EXPECT_TRUE(Pattern(R"((?i)\bÄRGER\b)").matches("kein ärger!"));
  EXPECT_FALSE(Pattern(R"(\bger)").matches("ärger")) << "ä is a letter, so no word begins after it";
  EXPECT_TRUE(Pattern("^.$").matches("😀"));
}

TEST(PatternTest, TheEndIsTheEndAndNotTheLastLineBreak) {
  EXPECT_FALSE(Pattern("copy$").matches("copy\n"));
  EXPECT_TRUE(Pattern("(?m)copy$").matches("copy\nof"));
}

TEST(PatternTest, FindsFromLeftToRightWithoutOverlap) {
  EXPECT_THAT(found("aa", "aaaaa"), ElementsAre("aa", "aa"));
  EXPECT_THAT(found("a*", "baac"), ElementsAre("", "aa", "")) << "no empty match right behind another match";
  EXPECT_THAT(found("", "é"), ElementsAre("", "")) << "an empty match never lies inside a character";
  EXPECT_THAT(found("(?<=a)b", "abab"), ElementsAre("b", "b"));
  EXPECT_THAT(found("x", ""), ElementsAre());
}

TEST(PatternTest, GroupsThatTookNoPartAreEmpty) {
  const auto match = Pattern("(a)|(b)|(c)").find("xb");
  ASSERT_TRUE(match);
  EXPECT_EQ(match->begin, 1u);
  EXPECT_EQ(match->end, 2u);
  EXPECT_THAT(match->groups, ElementsAre("b", "", "b", ""));
}

TEST(PatternTest, ReplacesEachMatchByWhatItIsTold) {
  const Pattern boundary("([a-z])([A-Z])");
  const auto with_space = [](const PatternMatch& match) {
    return std::string(match.groups[1]) + " " + std::string(match.groups[2]);
  };
  EXPECT_EQ(boundary.replace_all("clientInvoicesXMLFile", with_space), "client Invoices XMLFile");
}

TEST(PatternTest, BytesThatAreNoTextMatchNothingAndHarmNothing) {
  EXPECT_THAT(found("[^x]",
                    "a\xff"
                    "b"),
              ElementsAre("a", "b"));
  EXPECT_TRUE(Pattern(R"(\.txt$)").matches("caf\xe9.txt"));
}

TEST(PatternTest, ABrokenExpressionIsRefusedWithItsReason) {
  const struct {
    const char* expression;
    Phrase phrase;
  } cases[] = {
      {"(a", kParenthesisNotClosed}, {"a)", kParenthesisNotOpened}, {"[a", kBracketNotClosed},
      {"[z-a]", kRangeBackwards},    {"*.pdf", kNothingToRepeat},   {"a\\", kEndsWithBackslash},
      {"(?<a", kPatternUnreadable},
  };
  for (const auto& [expression, phrase] : cases) {
    try {
      Pattern{expression};
      ADD_FAILURE() << expression;
    } catch (const Error& error) {
      EXPECT_TRUE(error.is(phrase)) << expression << ": " << error.what();
    }
  }
  EXPECT_THAT([] { Pattern("(a"); }, testing::ThrowsMessage<Error>("missing closing parenthesis"));
}

TEST(PatternTest, AnExpressionThatNeedsAgesIsGivenUp) {
  // All ways to cut a row of letters in pieces: their number doubles with each letter.
  EXPECT_THROW(Pattern("^(a|aa)+$").matches(std::string(100, 'a') + "!"), PatternLimit);
  // A long way from every place, and no end in sight.
  EXPECT_THROW(Pattern(R"([\w.]+@)").matches(std::string(1'000'000, 'a')), PatternLimit);
  EXPECT_EQ(found(R"(\w+)", std::string(1'000'000, 'a')).size(), 1u) << "long texts alone are no problem";
}

}  // namespace
}  // namespace quorva
