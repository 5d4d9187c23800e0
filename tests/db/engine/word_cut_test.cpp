/*
 * Checks, against tables of examples, how texts, file names and queries are cut into words for the
 * search. cut_text and cut_name report their words through a callback, and cut() writes that
 * stream as one line, with brackets around the words that stand beside another. cut_query returns
 * its words as values, which are printed in a notation of their own.
 */
#include "db/engine/word_cut.h"

#include <fmt/format.h>
#include <gmock/gmock.h>

namespace quorva {
namespace {

// "jan2024 (jan 2024)" for a word and what stands at its place.
std::string cut(void (*how)(std::string_view, const TakeIndexedWord&), std::string_view text) {
  std::string words;
  bool is_inside = false;
  how(text, [&](std::string_view word, bool beside) {
    // Skipped before is_inside is touched, so such a word neither opens nor closes a bracket.
    // Reading word[0] needs a word that is not empty.
    if (beside && word[0] == '+') return;
    if (is_inside && !beside) words += ')';
    if (!words.empty()) words += ' ';
    if (!is_inside && beside) words += '(';
    is_inside = beside;
    words += word;
  });
  // A text may end within a group: after "jan2024", "jan" and "2024" the line is "jan2024 (jan
  // 2024" and still lacks its bracket.
  return is_inside ? words + ')' : words;
}

TEST(WordCut, TextsAreFoundHoweverTheyAreWritten) {
  const std::pair<const char*, const char*> cases[] = {
      {"The Straße, ÉTÉ & Œuvre", "the strasse ete oeuvre"},
      {"Müller Mu\u0308ller", "muller (mueller) muller (mueller)"},
      {"Jan2024 PDFFile", "jan2024 (jan 2024) pdffile (pdf file)"},
      {"租赁合同 中", "租赁 赁合 合同 同 中"},
      {"2024年", "2024 年"},
      {"계약서", "계약 약서 서"},
      {"\u1100\u1168\u110b\u1163\u11a8", "계약 약"},  // As Macs write it.
      {"สัญญา", "สั ัญ ญญ ญา า"},
      {"O'Brien's e-mail", "o brien s (obriens) e mail (email)"},
      {"$1,450.00 or 14.5 or 1 450,00 or 1'450",
       "1 450 00 (1450) or 14 5 or 1 450 00 (1450) or 1 450 (1450)"},
      {"2024-03-05 +49 170 1234", "2024 03 05 (20240305) 49 170 (49170) 1234"},
      {"कि की", "कि की"},
      {"\xff \xc3 ok", "ok"},
      {"", ""},
  };
  for (const auto& [text, words] : cases) EXPECT_EQ(cut(cut_text, text), words) << text;
}

TEST(WordCut, WhatNobodyWritesStaysShort) {
  size_t count = 0;
  size_t longest = 0;
  const auto measure = [&](std::string_view word, bool) {
    ++count;
    longest = std::max(longest, word.size());
  };
  cut_text(std::string(100'000, 'x'), measure);
  std::string base64;
  // Case and digits change throughout, yet no parts come out as they do for "Jan2024".
  for (int i = 0; i < 20'000; ++i) base64 += "aB3d"[i % 4];
  cut_text(base64, measure);
  // Both calls feed the same counters, so these limits hold for the two texts together.
  EXPECT_EQ(count, 2);
  EXPECT_EQ(longest, 64);
}

TEST(WordCut, ANameIsFoundWholeAndByParts) {
  EXPECT_EQ(cut(cut_name, "Tax Return.v2.pdf"), "tax return v2 (v 2) pdf (!taxreturnv2pdf !taxreturnv2)");
  EXPECT_EQ(whole_name_word("tax return v2"), "!taxreturnv2");
  EXPECT_EQ(whole_name_word("..."), "");
  std::vector<std::string> parts;
  // Collected without cut(), which would leave out words beside that begin with '+'.
  cut_name("Mietvertrag", [&](std::string_view word, bool) { parts.emplace_back(word); });
  EXPECT_THAT(parts, testing::Contains(name_part_word("vertrag")));
  EXPECT_EQ(name_part_word("ve"), "");
}

TEST(WordCut, AQueryAsksForWhatTheIndexHolds) {
  // Each bracket is one word of the query. " | " parts its spellings, " & " the phrases of a
  // spelling, and a space stays within a phrase: "W-2" is asked for as w and 2, or as w2.
  const std::pair<const char*, const char*> cases[] = {
      {"Müller's", "[muller & s | mullers]"},
      {"W-2 form", "[w & 2 | w2] [form]"},
      {"$1,450.00", "[1450]"},
      {"1450.50", "[1450 & 50 | 1450 5]"},
      {"1.450,5", "[1450 & 5 | 1450 & 50]"},
      {"63,18", "[63 18]"},
      {"3,5 and 24.10", "[3 5 | 3 50] [and] [24 10]"},
      {"2024-03-05", "[2024 03 05 | 20240305]"},
      {"Jan2024", "[jan2024 | jan & 2024]"},
      {"Document.txt", "[document] [txt]"},
      {"租赁 임대차 中", "[租赁] [임대 대차] [中]"},  // Never the last letter alone: it ends no phrase.
  };
  for (const auto& [query, expected] : cases) {
    std::vector<std::string> words;
    for (const QueryWord& word : cut_query(query)) {
      std::vector<std::string> spellings;
      for (const auto& phrases : word.spellings)
        spellings.push_back(fmt::to_string(fmt::join(phrases, " & ")));
      words.push_back(fmt::format("[{}]", fmt::join(spellings, " | ")));
    }
    EXPECT_EQ(fmt::to_string(fmt::join(words, " ")), expected) << query;
  }
}

}  // namespace
}  // namespace quorva
