/*
 * Covers three quick looks into a folder: scan_directory_fast counts and lists its direct files,
 * find_by_name searches names below it, and list_known_finder_tags gathers tags. Each takes a
 * limit: on listed files, on matches or on depth. Each test builds its own small tree in a
 * sandbox.
 */
#include "files/read/folder_glance.h"

#include <gmock/gmock.h>
#include <sys/stat.h>

#include "os/file_tags.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

TEST(FolderGlance, CountsAllVisibleFilesWithContentAndListsTheFirst) {
  const Sandbox box;
  for (const char* name : {"a.txt", "b.mp4", ".hidden", "Thumbs.db", "below/c.txt", ".dot/d.txt"}) {
    box.write(name, "x");
  }
  box.write("empty.txt", "");
  std::filesystem::create_symlink(box / "a.txt", box / "link.txt");
  mkfifo((box / "pipe.txt").c_str(), 0600);

  // The limit of 1 shortens the list but not the count. a.txt and b.mp4 make 2, while the hidden,
  // junk, empty, linked, piped and deeper files stay out.
  const DirectoryScanResult found = scan_directory_fast(box.path(), 1);
  EXPECT_THAT(found.files, ElementsAre(box / "a.txt"));
  EXPECT_EQ(found.total_count, 2u);
  EXPECT_THAT(scan_directory_fast(box / "b.mp4", 9).files, ElementsAre(box / "b.mp4"));
  EXPECT_EQ(scan_directory_fast(box / ".dot", 9).total_count, 0u);
  EXPECT_EQ(scan_directory_fast(box / "gone", 9).total_count, 0u);
}

TEST(FolderGlance, FindsFilesByTheWordsOfTheirNames) {
  const Sandbox box;
  for (const char* name : {"Home/Mietvertrag Rheinstr 14.pdf", "Tax 2024.pdf", "syntax.txt",
                           "gas bill dec.pdf", "gas bill decided.pdf", "résumé.doc", "护照复印件.pdf",
                           "전세 계약서.txt", ".git/tax.txt", "node_modules/tax/tax.js"}) {
    box.write(name, "x");
  }
  // "tax" must not find "syntax.txt", though "VERTRAG" does find "Mietvertrag", and "December"
  // must find "dec" but not "decided".
  const auto found = [&](std::string_view words) { return find_by_name(box.path(), words, 3); };
  EXPECT_THAT(found("VERTRAG"), ElementsAre(box / "Home/Mietvertrag Rheinstr 14.pdf"));
  EXPECT_THAT(found("tax"), ElementsAre(box / "Tax 2024.pdf"));
  EXPECT_THAT(found("2024 tax"), ElementsAre(box / "Tax 2024.pdf"));
  EXPECT_THAT(found("gas bill December"), ElementsAre(box / "gas bill dec.pdf"));
  EXPECT_THAT(found("Resume"), ElementsAre(box / "résumé.doc"));
  EXPECT_THAT(found("护照"), ElementsAre(box / "护照复印件.pdf"));
  for (const char* typed : {"전세계약서", "전세 계약서", "계약서"})
    EXPECT_THAT(found(typed), ElementsAre(box / "전세 계약서.txt")) << typed;
  // Both words have to match; "tax" alone would have found Tax 2024.pdf.
  EXPECT_THAT(found("tax 2023"), IsEmpty());
  EXPECT_THAT(found(" ?"), IsEmpty());
  // Five of the names end in .pdf, so it is the limit that yields 2.
  EXPECT_EQ(find_by_name(box.path(), "pdf", 2).size(), 2u);
}

TEST(FolderGlance, TellsEachTagOnceSorted) {
  const Sandbox box;
  add_file_tags(box.write("a.txt", "x"), {"Tax", "Bills"});
  add_file_tags(box.write("below/b.txt", "x"), {"Tax", "Deep"});
  add_file_tags(box.write(".dot/c.txt", "x"), {"Hidden"});

  // Depth 1 reaches a.txt but not below/b.txt. "Tax" is on both and still appears once at depth 8.
  EXPECT_THAT(list_known_finder_tags(box.path(), 1, false), ElementsAre("Bills", "Tax"));
  EXPECT_THAT(list_known_finder_tags(box.path(), 8, false), ElementsAre("Bills", "Deep", "Tax"));
  EXPECT_THAT(list_known_finder_tags(box.path(), 8, true), ElementsAre("Bills", "Deep", "Hidden", "Tax"));
}

}  // namespace
}  // namespace quorva
