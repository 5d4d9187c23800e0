/*
 * Checks, table by table, the clues to a matter that are drawn from a file without asking a model:
 * the subject line in its text, the folders that say something about it, and whether a name
 * suggested for it can be used. Where nothing useful is left, the result is empty rather than a
 * poor guess.
 */
#include "clio/matching/clues.h"

#include <gtest/gtest.h>

#include "clio/matching/names.h"

namespace quorva::clio {
namespace {

using MaybeText = std::optional<std::string>;

// The mark must begin its line, and one with nothing after it is passed over for the next. Spaces,
// the no-break space included, shrink to one. The limit is 200 characters, not bytes: 199 letters
// and one é are kept, though they take 201 bytes.
TEST(CluesTest, TheSubjectIsTheFirstLineThatNamesOne) {
  const std::pair<std::string, MaybeText> cases[] = {
      {"Dear Sir\r\n  RE:   Smith  v.\u00a0Jones  \r\nSubject: later", "Smith v. Jones"},
      {"Re:\nSubject: Lease renewal", "Lease renewal"},
      {"In re: Estate of Doe", "Estate of Doe"},
      {"Regarding: x", "x"},
      {"Re : " + std::string(199, 'a') + "éé", std::string(199, 'a') + "é"},
      {"We write re: nothing\nRe", std::nullopt},
  };
  for (const auto& [excerpt, subject] : cases) EXPECT_EQ(subject_in(excerpt), subject) << excerpt;
}

// The nearest folder comes first. Of five, the nearest three and the topmost are kept, so B is
// dropped from /A/B/C/D/E. The root itself isn't named, nor are general names such as Scans,
// though "Scans 2024" is. Firm2 isn't under Firm, although its path begins with the same letters.
TEST(CluesTest, OnlyTellingFoldersAreNamed) {
  struct Case {
    std::string path;
    MaybeText root;
    std::vector<std::string> names;
  };
  const Case cases[] = {
      {"/home/ann/Documents/Clients/Smith, John/Lease 2023/scan.pdf", {}, {"Lease 2023", "Smith, John"}},
      {"/A/B/C/D/E/scan.pdf", {}, {"E", "D", "C", "A"}},
      {"/ Scans /Scans 2024/a\\b/scan.pdf", {}, {"a\\b", "Scans 2024"}},
      {"/srv/Firm/Baxter/2024/a.pdf", "/srv/Firm/", {"2024", "Baxter"}},
      {"/srv/Firm/Smith/Home/Deeds/a.pdf", "/srv/Firm", {"Deeds", "Smith"}},
      {"/home/ann/Firm2/a.pdf", "/home/ann/Firm", {"Firm2"}},
      {"/srv/Smith/a.pdf", "/srv/Smith", {}},
      {"/home/a.pdf", {}, {}},
      {"", "", {}},
  };
  for (const auto& [path, root, names] : cases) {
    EXPECT_EQ(folder_context_names({.file_id = "", .name = "", .path = path, .root = root}), names) << path;
  }
}

// The file's own ending is kept as it is spelled, here ".PDF", and the limit of 200 characters
// applies to what stands before it. The " Jones" after the dot in "Smith v. Jones" is not taken
// for an ending. A suggestion that differs from the present name only in case and punctuation is
// none, and neither is a placeholder such as "N/A" or the pattern for a date.
TEST(CluesTest, ASuggestedNameIsFitForAFileAndSaysSomethingNew) {
  struct Case {
    std::string suggestion;
    std::string file;
    MaybeText name;
  };
  const Case cases[] = {
      {"2024-03-01 Lease Agreement .pdf", "scan_0042.PDF", "2024-03-01 Lease Agreement.PDF"},
      {"../a/b:c\\d\n\u0085e", "scan.pdf", ".. a b c d e.pdf"},
      {"Smith v. Jones", "scan.pdf", "Smith v. Jones.pdf"},
      {"Deed.pdf", "notes", "Deed.pdf"},
      {std::string(199, 'a') + "éé", "x.pdf", std::string(199, 'a') + "é.pdf"},
      {"Scan 0042", "scan_0042.PDF", std::nullopt},
      {".pdf", "scan.pdf", std::nullopt},
      {" / ", "scan", std::nullopt},
      {"-", "scan.pdf", std::nullopt},
      {"N/A", "scan.pdf", std::nullopt},
      {"None.pdf", "scan.pdf", std::nullopt},
      {"YYYY-MM-DD Description", "scan.pdf", std::nullopt},
  };
  for (const auto& [suggestion, file, name] : cases) {
    EXPECT_EQ(clean_suggested_name(suggestion, file), name) << suggestion;
  }
}

}  // namespace
}  // namespace quorva::clio
