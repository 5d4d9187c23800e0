/*
 * Pins down how text is repaired, converted, compared, cut and split when it may hold any script
 * or broken bytes. Each function is called alone, on literals, and no state is shared. Broken
 * bytes fare differently: conversions put U+FFFD in their place, trim and first_characters keep
 * them, and words takes them for a gap.
 */
#include "base/text.h"

#include <gmock/gmock.h>

namespace quorva {
namespace {

using testing::ElementsAre;

// The number of signs follows the UTF-8 rules. E2 82 is a good beginning that lacks its end, so it
// gives one sign. ED may not be followed by A0, and C0 begins nothing, so there each byte gets its
// own. A sound byte after a broken one, such as the dot in the last case, stays.
TEST(TextTest, BytesThatAreNoTextAreShownAsOneSign) {
  const struct {
    std::string_view bytes;
    const char* shown;
  } cases[] = {
      {"plain", "plain"},
      {"Grüße 😀", "Grüße 😀"},
      {"a\xff", "a\uFFFD"},
      {"\xe2\x82", "\uFFFD"},                  // A euro sign cut short.
      {"\xed\xa0\x80", "\uFFFD\uFFFD\uFFFD"},  // Half of a UTF-16 pair.
      {"\xc0\xaf", "\uFFFD\uFFFD"},            // A slash in disguise.
      {"caf\xe9.txt", "caf\uFFFD.txt"},
  };
  for (const auto& [bytes, shown] : cases) EXPECT_EQ(to_valid_utf8(bytes), shown);
}

TEST(TextTest, OtherCharsetsAreRead) {
  // The literal is split because a hex escape takes in all hex digits that follow, and "e" is one.
  EXPECT_EQ(from_charset("Gr\xfc\xdf"
                         "e",
                         "ISO-8859-1"),
            "Grüße");
  EXPECT_EQ(from_charset("\xc4\xe0", "windows-1251"), "Да");
  // An unknown name is no error: the bytes are read as UTF-8, and broken ones are replaced.
  for (const char* as_utf8 : {"", "utf-8", "no-such-charset"})
    EXPECT_EQ(from_charset("Grüße\xff", as_utf8), "Grüße\uFFFD") << as_utf8;
}

// The result may differ in length: "İ" has 2 bytes and its small form 3. So places found in one
// cannot be used in the other.
TEST(TextTest, LowerCaseInAllScripts) {
  EXPECT_EQ(to_lower("README.TXT"), "readme.txt");
  EXPECT_EQ(to_lower("ÄRGER ЖУК"), "ärger жук");
  EXPECT_EQ(to_lower("ΟΔΟΣ ΣΑΣ"), "οδος σας") << "the last sigma of a word has its own form";
  EXPECT_EQ(to_lower("İ"), "i̇") << "one character may become two";
  EXPECT_EQ(to_lower("É\xff"), "é\uFFFD");
}

TEST(TextTest, NamesThatTheDatabaseTakesForTheSame) {
  EXPECT_TRUE(equal_but_ascii_case("/A/b.TXT", "/a/B.txt"));
  EXPECT_FALSE(equal_but_ascii_case("É", "é"));
  EXPECT_FALSE(equal_but_ascii_case("a", "ab"));
  // These two differ by 0x20, just as "A" and "a" do, so comparing without that bit would take
  // them for equal.
  EXPECT_FALSE(equal_but_ascii_case("[", "{"));
}

// An accent goes whether it is part of the letter or a sign after it. Joined and raised forms are
// taken apart as well, while "Ł" stays, since Unicode does not split it into a letter and a mark.
TEST(TextTest, AccentsGo) {
  EXPECT_EQ(without_accents("Café"), "Cafe");
  EXPECT_EQ(without_accents("Cafe\u0301"), "Cafe");
  EXPECT_EQ(without_accents("ﬁn ²"), "fin 2");
  EXPECT_EQ(without_accents("Ł\xff"), "Ł\uFFFD");
}

TEST(TextTest, TrimmingTakesWhiteSpaceOfAnyScript) {
  EXPECT_EQ(trim("\u00a0\t a b\u3000\r\n"), "a b");
  EXPECT_EQ(trim("\u200b"), "\u200b") << "a character without width is no white space";
  EXPECT_EQ(trim(" \n "), "");
  EXPECT_EQ(trim(""), "");
  EXPECT_EQ(trim(" \xff "), "\xff");
}

// Counts characters and not bytes: three of "Grüße" are 4 bytes. A broken byte counts as one
// character, and a count beyond the end gives the whole text.
TEST(TextTest, CuttingNeverSplitsACharacter) {
  EXPECT_EQ(first_characters("Grüße", 3), "Grü");
  EXPECT_EQ(first_characters("😀😀", 1), "😀");
  EXPECT_EQ(first_characters("\xff\xff!", 2), "\xff\xff");
  EXPECT_EQ(first_characters("ab", 0), "");
  EXPECT_EQ(first_characters("ab", 9), "ab");
}

TEST(TextTest, WordsAreRunsOfLettersAndDigits) {
  EXPECT_THAT(words("Invoice_2024-05 (Müller & 東京).pdf"),
              ElementsAre("Invoice", "2024", "05", "Müller", "東京", "pdf"));
  EXPECT_THAT(words("a\xff"
                    "b"),
              ElementsAre("a", "b"));
  EXPECT_THAT(words(" -- "), ElementsAre());
  // The words come sorted and without repeats, so their order in the text is lost.
  EXPECT_THAT(distinct_lowercase_words("Invoice 2024-03, invoice"), ElementsAre("03", "2024", "invoice"));
}

TEST(TextTest, CountsAsPeopleReadThem) {
  const std::pair<uint64_t, const char*> cases[] = {
      {0, "0"}, {999, "999"}, {1000, "1,000"}, {123456, "123,456"}, {1234567, "1,234,567"}};
  for (const auto& [count, text] : cases) EXPECT_EQ(format_count(count), text);
}

// Sizes in bytes, KB and MB are whole numbers, rounded down: one byte less than 1 MB is 1023 KB
// and not 1024. From GB on there is one decimal, so 5 * 2^29 bytes are 2.5 GB.
TEST(TextTest, SizesAsPeopleReadThem) {
  const std::pair<uint64_t, const char*> sizes[] = {
      {1023, "1023 bytes"},   {1024, "1 KB"},         {(1 << 20) - 1, "1023 KB"}, {1 << 20, "1 MB"},
      {1ull << 30, "1.0 GB"}, {5ull << 29, "2.5 GB"}, {1ull << 40, "1.0 TB"},
  };
  for (const auto& [bytes, text] : sizes) EXPECT_EQ(human_size(bytes), text);
}

}  // namespace
}  // namespace quorva
