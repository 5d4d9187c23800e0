/*
 * Checks the path rules between a planned row and the disk: where a target folder may lie, which
 * existing file a row means, and what name the file gets. Case tables cover the comparisons of
 * pure text. SourceLookupTest builds a real tree with links, hidden folders and odd names, indexes
 * it once, and asks resolve_source_path about it.
 */
#include "sort/plan/folder_paths.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "tests/cases/cases.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

TEST(FolderPathsTest, APlannedFolderLiesInTheSortedOne) {
  for (const json::Value& row : cases("folder_paths", "sanitize_target_folder")) {
    EXPECT_EQ(sanitize_target_folder(text(row, "root"), text(row, "target")).native(), text(row, "is"))
        << json::to_json_string(row);
  }
  // ".." is dropped and not followed, so Downloads stays in the result.
  EXPECT_EQ(plain_target_folder("Downloads/../Invoices"), "Downloads/Invoices");
}

TEST(FolderPathsTest, FoldersAreComparedWhateverTheirSlashes) {
  for (const json::Value& row : cases("folder_paths", "same_name_ignoring_slashes")) {
    EXPECT_EQ(same_name_ignoring_slashes(text(row, "one"), text(row, "other")), flag(row, "is"))
        << json::to_json_string(row);
  }
  for (const json::Value& row : cases("folder_paths", "is_path_under")) {
    EXPECT_EQ(is_path_under(text(row, "parent"), text(row, "child")), flag(row, "is"))
        << json::to_json_string(row);
  }
}

// A sorted folder that is reached through a link, as when Documents lies on another disk.
class SourceLookupTest : public testing::Test {
 protected:
  SourceLookupTest() {
    for (const char* name :
         {"disk/top.txt", "disk/one/same.txt", "disk/two/same.txt", "disk/one/only.txt",
          R"(disk/one/odd\name.txt)", "disk/\xff/bytes.txt", "outside/secret.txt", "disk/.ssh/id_rsa",
          "disk/node_modules/x/index.js", "disk/code/.git/HEAD", "disk/code/main.c"}) {
      // Each file holds its own name as content.
      home.write(name, name);
    }
    // The tests go in through "in", while the files really lie in "disk".
    fs::create_directory_symlink(home / "disk", home / "in");
    // These two links lead out of the sorted folder and must not be followed, while "alias" below
    // leads to a folder inside it and may be used.
    fs::create_symlink(home / "outside/secret.txt", home / "disk/link.txt");
    fs::create_directory_symlink(home / "outside", home / "disk/door");
    fs::create_directory_symlink(home / "disk/one", home / "disk/alias");
    // The scan has to come last, after all files and links are in place.
    files.emplace(home / "in");
  }

  // What a row means, told from the sorted folder.
  std::string find(const std::string& file, std::optional<std::string> source_path = std::nullopt) {
    const SourceLookup lookup = resolve_source_path(file, source_path, *files);
    if (!lookup.ambiguous.empty()) return "ambiguous";
    // The found path is expected to begin with the link "in", not with "disk": the cut has the
    // length of the former, so a path told the other way would leave a wrong rest.
    return lookup.found ? lookup.found->native().substr((home / "in/").native().size()) : "not found";
  }
  std::string in_home(std::string_view name) { return (home / name).native(); }

  Sandbox home;
  std::optional<FileNameIndex> files;
};

TEST_F(SourceLookupTest, ARowMeansOneFileOfTheSortedFolderOrNone) {
  // A source path inside the sorted folder is binding: in/two/only.txt is not found even though
  // one/only.txt exists. One that points outside is ignored and the name decides, so
  // elsewhere/only.txt still leads to one/only.txt. A bare name with two files is ambiguous, and
  // main.c, next to a .git folder, needs its full path.
  const struct {
    std::string file;
    std::optional<std::string> source_path;
    std::string is;
  } rows[] = {
      {"top.txt", std::nullopt, "top.txt"},
      {"only.txt", std::nullopt, "one/only.txt"},
      {"same.txt", std::nullopt, "ambiguous"},
      {"two/same.txt", std::nullopt, "two/same.txt"},
      {"same.txt", in_home("in/one/same.txt"), "one/same.txt"},
      {"same.txt", in_home("disk/two/same.txt"), "two/same.txt"},
      {"only.txt", in_home("elsewhere/only.txt"), "one/only.txt"},
      {"only.txt", in_home("in/two/only.txt"), "not found"},
      {in_home("in/top.txt"), std::nullopt, "top.txt"},
      {"alias/only.txt", std::nullopt, "one/only.txt"},
      // Another letter case is another file.
      {"Top.txt", std::nullopt, "not found"},
      // "\" belongs to the name where there is such a name.
      {R"(odd\name.txt)", std::nullopt, R"(one/odd\name.txt)"},
      {R"(two\same.txt)", std::nullopt, "two/same.txt"},
      {R"(C:two\same.txt)", std::nullopt, "two/same.txt"},
      {R"(..\outside\secret.txt)", std::nullopt, "not found"},
      // Nothing outside, and no link.
      {"../outside/secret.txt", std::nullopt, "not found"},
      {"top.txt", in_home("outside/secret.txt"), "top.txt"},
      {in_home("outside/secret.txt"), std::nullopt, "not found"},
      {"door/secret.txt", std::nullopt, "not found"},
      {"secret.txt", std::nullopt, "not found"},
      {"link.txt", std::nullopt, "not found"},
      {"one", std::nullopt, "not found"},
      {"bytes.txt", std::nullopt, "\xff/bytes.txt"},
      // What no scan shows, nobody means by a bare name.
      {"id_rsa", std::nullopt, "not found"},
      {"index.js", std::nullopt, "not found"},
      {"HEAD", std::nullopt, "not found"},
      {"main.c", std::nullopt, "not found"},
      {"main.c", in_home("in/code/main.c"), "code/main.c"},
      {"", "", "not found"},
      {std::string("top.txt\0x", 9), std::string("/\0", 2), "not found"},
  };
  for (const auto& row : rows) EXPECT_EQ(find(row.file, row.source_path), row.is) << row.file;
}

TEST_F(SourceLookupTest, FilesWhoseNamesAreNoTextAreFoundAsPagesSeeThem) {
  // The folder's name is the single byte 0xFF, which is not valid UTF-8. A page shows U+FFFD in
  // its place, and the lookup has to get from there back to the real bytes.
  const std::string seen = in_home("in/\uFFFD/bytes.txt");
  EXPECT_EQ(find("bytes.txt", seen), "\xff/bytes.txt");
  // A folder that is really named U+FFFD looks the same on a page, so after a new scan both files
  // fit and neither may be picked.
  home.write("disk/\uFFFD/bytes.txt", "");
  files.emplace(home / "in");
  EXPECT_EQ(find("bytes.txt", seen), "ambiguous");
}

TEST_F(SourceLookupTest, AllFilesAreNamedThatCouldBeMeant) {
  const SourceLookup lookup = resolve_source_path("same.txt", std::nullopt, *files);
  // The candidates come in no fixed order, and they too are told through the link.
  EXPECT_THAT(lookup.ambiguous, UnorderedElementsAre(home / "in/one/same.txt", home / "in/two/same.txt"));
}

TEST_F(SourceLookupTest, AFileThatMovedAwayIsNotFoundAgain) {
  EXPECT_EQ(find("only.txt"), "one/only.txt");
  // The index still holds the old place. The lookup must notice that the file is gone, and it does
  // not search for the new place without another scan.
  fs::rename(home / "in/one/only.txt", home / "in/two/only.txt");
  EXPECT_EQ(find("only.txt"), "not found");
}

TEST(FolderPathsTest, AFileKeepsItsKindUnderItsNewName) {
  const struct {
    std::optional<std::string> rename;
    const char* current;
    const char* name;
  } cases[] = {
      {std::nullopt, "a  b?.pdf", "a  b?.pdf"},
      {"", "scan.pdf", "scan.pdf"},
      {"a  b?.pdf", "a  b?.pdf", "a  b?.pdf"},
      {"Lease 2024", "scan.pdf", "Lease 2024.pdf"},
      {"Leases/Lease.PDF", "scan.pdf", "Lease.PDF"},
      {"Lease v1.2", "scan.pdf", "Lease v1.2.pdf"},
      {"Letter", "notes", "Letter"},
      {"..", "scan.pdf", ""},
  };
  // The new name takes the old extension if it lacks one: "Lease v1.2" becomes "Lease v1.2.pdf",
  // as ".2" is not taken for a kind of file. Folders in front are dropped, and the extension may
  // differ in case. No name or an empty one keeps the current name, and ".." leaves an empty
  // result.
  for (const auto& [rename, current, name] : cases) EXPECT_EQ(planned_name(rename, current), name) << name;
}

TEST(FolderPathsTest, FoldersComeWithThoseAbove) {
  // Outer slashes go and a shared ancestor appears once. An inner double slash is kept, so X//Y
  // has both "X" and "X/" above it.
  EXPECT_EQ(folder_paths_with_ancestors(std::vector<std::string>{"A/B/C", "/A/D/", "/", "X//Y"}),
            (std::vector<std::string>{"A", "A/B", "A/B/C", "A/D", "X", "X/", "X//Y"}));
}

}  // namespace
}  // namespace quorva
