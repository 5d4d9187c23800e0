/*
 * Checks how typed text becomes a file name. The first test feeds text to tidy_file_stem alone;
 * the other two go through build_renamed_file_name, which also takes the current name to settle
 * the extension and the length. The table rows do not depend on one another.
 */
#include "files/paths/file_names.h"

#include <gtest/gtest.h>

#include "base/text.h"

namespace quorva {
namespace {

TEST(FileNamesTest, TidyTextsFitEverySystem) {
  // A reserved device name gets an underscore before the whole text, so "Old/lpt9" becomes
  // "_Old/lpt9", while "con.tar.gz" and "COM0" pass unchanged.
  const std::pair<const char*, const char*> cases[] = {
      {"Q1: Report?", "Q1- Report-"},
      {"a   b", "a b"},
      {"a \x01 b\x7f\xc2\x85", "a b"},
      {"  notes. . ", "notes"},
      {". .", ""},
      {"nul.txt", "_nul.txt"},
      {"Old/lpt9", "_Old/lpt9"},
      {"con.tar.gz", "con.tar.gz"},
      {"COM0", "COM0"},
      {"Übersicht \xc2\xa0", "Übersicht"},
  };
  for (const auto& [text, tidy] : cases) EXPECT_EQ(tidy_file_stem(text), tidy) << text;
}

TEST(FileNamesTest, ARenamedFileKeepsItsKind) {
  struct Case {
    const char* text;
    const char* current;
    const char* name;
  };
  // A typed ending that looks like an extension wins, even ".tar" over ".gz"; the ".1" of "Report
  // 2.1" does not, so ".docx" is added.
  const Case cases[] = {
      {"photo", "photo.JPG", "photo.JPG"},
      {"photo.jpg", "photo.JPG", "photo.jpg"},
      {"photo.jpeg", "photo.JPG", "photo.jpeg"},
      {"Invoice..PDF", "a.pdf", "Invoice.PDF"},
      {"archive.tar", "archive.tar.gz", "archive.tar"},
      {"Report 2.1", "Report 2.1.docx", "Report 2.1.docx"},
      {"Summary.", "x.pdf", "Summary.pdf"},
      {".pdf", "x.pdf", ".pdf"},
      {"Read: me", "README", "Read- me"},
      {"", "x.pdf", ""},
      {"2024-03-12 Bill", "Bill of 12.03.2024", "2024-03-12 Bill"},
      {"Second letter", "Letter No. 2 of May", "Second letter"},
      {"Backup", "disk2.001", "Backup.001"},
  };
  for (const auto& [text, current, name] : cases) {
    EXPECT_EQ(build_renamed_file_name(text, current), name) << text;
  }
}

TEST(FileNamesTest, LongNamesAreCutBetweenCharacters) {
  std::string umlauts;
  for (int i = 0; i < 200; ++i) umlauts += "ü";
  const std::string name = build_renamed_file_name(umlauts, "a.pdf");
  EXPECT_EQ(name.size(), 254u);  // 125 whole characters; the 251st byte is half of one.
  EXPECT_TRUE(name.ends_with("ü.pdf"));
  EXPECT_EQ(to_valid_utf8(name), name);

  // 250 bytes leave 5 of 255 for the extension, so ".very" is what remains of it.
  const std::string whole = build_renamed_file_name(std::string(250, 'x'), "a.verylongextension17");
  EXPECT_EQ(whole, std::string(250, 'x') + ".very");
}

}  // namespace
}  // namespace quorva
