/*
 * Checks which folder names count as alike, and which folders on disk find_folder_clusters() then
 * groups. The table of names sets the limits of likeness pair by pair. The searches after it show
 * how groups form among neighbours, which folders are left out, and how file counts decide the
 * suggested name.
 */
#include "sort/tidy/folder_clusters.h"

#include <gmock/gmock.h>

#include "tests/sandbox.h"

namespace quorva {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

TEST(FolderClusters, NamesThatNearlySayTheSame) {
  // The pairs mark limits. Two swapped letters pass in "Items" but not in the four letters of
  // "Item", and one letter more passes in "colour", but another letter in its place, as in
  // "Kestrol", does not. Digits are never slips: "Week1" and "Week11" are different weeks.
  const struct {
    const char* one;
    const char* other;
    bool alike;
  } cases[] = {
      // Marks of copies
      {"Photos", "Photos (2)", true},
      {"Photos", "Photos (2) (3)", true},
      {"Photos", "photos Copy Copy", true},
      {"Photos", "photos copy 2", true},
      {"Photos", "Copy of Photos", true},
      {"Photos", "Photos (v2)", true},  // As "Photos v2": more of the same.
      {"Copy", "Kopie", false},
      {"(2)", "(3)", true},
      // Years
      {"Taxes 2023", "Taxes 2024", false},
      {"Taxes", "Taxes (2023)", false},
      {"Taxes 2023", "taxes_2023 copy", true},
      {"(2)", "(2019)", false},
      // Spaces and signs
      {"Photo Album", "photo_album", true},
      {"Photo Album", "PhotoAlbum", true},
      {"ÉTÉ", "été", true},
      // More than one
      {"Cat", "Cats", true},
      {"Box", "boxes", true},
      {"It", "Its", false},
      {"Cat", "Cater", false},
      // Slips
      {"color", "colour", true},
      {"Paper", "Papers old", false},
      {"receive", "recieve", true},
      {"Items", "Itmes", true},
      {"Item", "Itme", false},
      {"Müller", "Mülelr", true},
      {"Photos", "Fotos", false},
      {"Kestrel", "Kestrol", false},
      {"Week1", "Week11", false},
      {"Chapter12", "Chapter21", false},
      // A Chinese character more makes another word.
      {"2026年1月", "2026年11月", false},
      {"2012年照片", "2021年照片", false},
      {"北京公司合同", "北京分公司合同", false},
      {"家庭照片", "家庭照片 2023年", false},
      // More words behind
      {"Work", "Work Archive", true},
      {"IT", "IT Stuff", false},
      {"Photos", "Old Photos", false},
      {"Work Notes", "Work Archive", false},
  };
  // Likeness must not depend on which folder is met first, so each pair is asked both ways.
  for (const auto& [one, other, alike] : cases) {
    EXPECT_EQ(are_folder_names_alike(one, other), alike) << one << " / " << other;
    EXPECT_EQ(are_folder_names_alike(other, one), alike) << other << " / " << one;
  }
}

TEST(FolderClusters, OnlyFoldersSideBySideThatMayChange) {
  const Sandbox sandbox;
  for (const char* file : {"Work/1",
                           "Work Archive/1",
                           "Work Archive/2",
                           "Work Notes/1",  // Alike by the first.
                           "a/Photos/1",
                           "a/photo/1",
                           "a/photo/2",
                           "a/photo/3",
                           "a/photo/4",
                           "b/Photos/1",
                           "a/photo/x/1",
                           "a/photo/X/1",  // In one that is alike; too short to say anything.
                           "repository/.git/HEAD",
                           "repository/Docs/1",
                           "repository/Doc/1",  //
                           "x.app/Docs/1",
                           "x.app/Doc/1",
                           "venv/Docs/1",
                           "venv/Doc/1",
                           ".config/Docs/1",
                           ".config/Doc/1",
                           "Tool/run.sh",
                           "Tool (1)/lib/tool.so",  // A program, unpacked twice.
                           "Holidays/all.lrcat",
                           "Holidays copy/1.jpg",
                           "Site/index.html",
                           "Site copy/node_modules/x/index.js",
                           "_Duplicates/Docs/1",
                           "_Duplicates/Doc/1"}) {
    sandbox.write("in/" + std::string(file), "");
  }
  const std::string in = sandbox / "in/";
  const std::vector<FolderCluster> clusters = find_folder_clusters(sandbox / "in");
  // Two groups remain. b/Photos has no partner beside it, and likeness to a folder under another
  // parent does not count.
  ASSERT_EQ(clusters.size(), 2);
  EXPECT_THAT(clusters[0].folders, ElementsAre(in + "a/Photos", in + "a/photo"));
  // The 6 are the four files directly in photo and one each in x and X.
  EXPECT_THAT(clusters[0].file_counts, ElementsAre(1, 6));
  // The name "1" occurs in several of these folders but is listed once.
  EXPECT_THAT(clusters[0].sample_names, ElementsAre("1", "2", "3", "4"));
  // The fullest folder gives the name: photo with 6 files against 1, which is index 1 in the list.
  EXPECT_EQ(clusters[0].suggested_canonical, "photo");
  EXPECT_EQ(clusters[0].canonical_index, 1);
  // Work Archive and Work Notes are not alike, as the table above says. Work is like both and so
  // joins them into one group.
  EXPECT_THAT(clusters[1].folders, ElementsAre(in + "Work", in + "Work Archive", in + "Work Notes"));
  EXPECT_EQ(clusters[1].suggested_canonical, "Work Archive");
  EXPECT_THAT(find_folder_clusters(sandbox / "in/b"), IsEmpty());
}

TEST(FolderClusters, AFolderIsAsFullAsAllThatLiesBelowIt) {
  const Sandbox sandbox;
  for (const char* file :
       {"Invoice/1", "Invoice/2", "Invoices/2023/a", "Invoices/2024/b", "Invoices/2024/Q1/c"})
    sandbox.write("in/" + std::string(file), "");
  const std::vector<FolderCluster> clusters = find_folder_clusters(sandbox / "in");
  ASSERT_EQ(clusters.size(), 1);
  // Invoices holds no file directly, but 2023/a, 2024/b and 2024/Q1/c make 3. Counting direct
  // files alone would give 0 and let Invoice win with 2.
  EXPECT_THAT(clusters[0].file_counts, ElementsAre(2, 3));
  EXPECT_EQ(clusters[0].suggested_canonical, "Invoices");
}

}  // namespace
}  // namespace quorva
