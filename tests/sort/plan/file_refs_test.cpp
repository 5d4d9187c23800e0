/*
 * Checks how the loose file references in a plan are tied to the files that were sent for sorting.
 * A FileRefIndex is built over the input files, and claim_file_ref returns the path of the one
 * file meant, or nothing when none or several could be. Claims change the index, so earlier ones
 * can settle later ones, and claim_files uses this for a whole plan. The last test covers the
 * relative folders that files get from their common parent.
 */
#include "sort/plan/file_refs.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "sort/plan/input_files.h"
#include "tests/sort/input_file.h"

namespace quorva {
namespace {

using testing::ElementsAre;
using Files = std::vector<InputFile>;
using MaybePath = std::optional<std::string>;

TEST(FileRefsTest, AReferenceMeansOneFileOrNone) {
  // The list mixes near namesakes with entries that must not be matched: a bare number, and an
  // object that has a name but no path.
  const Files files{input_file("one/plan.txt"),
                    input_file("two/plan.txt"),
                    input_file("only.txt"),
                    input_file(R"(two/odd\name.txt)"),
                    input_file("spaced.txt "),
                    input_file("Capture d’écran 2024–05.png"),
                    input_file("C++.txt"),
                    input_file("C.txt"),
                    input_file("a-b.txt"),
                    input_file("a b.txt"),
                    input_file("….pdf"),
                    input_file("Straße Müller.txt"),
                    json::Value(7),
                    json::Value::Object{{"name", "no path.txt"}}};
  const struct {
    const char* file;
    MaybePath source_path;
    MaybePath is;
  } rows[] = {
      {"only.txt", {}, "/in/only.txt"},
      {"./only.txt", {}, "/in/only.txt"},
      {"Only.TXT", {}, "/in/only.txt"},
      {"only", {}, "/in/only.txt"},
      {"7) `only.txt`", {}, "/in/only.txt"},
      {"plan", {}, {}},
      {"../only.txt", {}, {}},
      {"plan.txt", {}, {}},
      {"two/plan.txt", {}, "/in/two/plan.txt"},
      {"/in/two/plan.txt", {}, "/in/two/plan.txt"},
      {"three/plan.txt", {}, {}},
      {"plan.txt", "one/plan.txt", "/in/one/plan.txt"},
      {"only.txt", "/in/gone.txt", {}},
      {"it", "/in/Capture d'écran 2024-05.png", "/in/Capture d’écran 2024–05.png"},
      {"only.txt", "", "/in/only.txt"},
      {"spaced.txt", {}, "/in/spaced.txt "},
      // Another apostrophe, dash or blank, and marks around it.
      {"Capture d'écran 2024-05.png", {}, "/in/Capture d’écran 2024–05.png"},
      {"Capture\u00a0d'ecran\u202f2024-05", {}, "/in/Capture d’écran 2024–05.png"},
      {"**#3 Capture d'écran 2024-05.png**", {}, "/in/Capture d’écran 2024–05.png"},
      {"Downloads/Capture d'écran 2024-05.png", {}, "/in/Capture d’écran 2024–05.png"},
      {"c++", {}, "/in/C++.txt"},
      {"c", {}, "/in/C.txt"},
      {"a_b.txt", {}, {}},
      {"Strasse Mueller", {}, "/in/Straße Müller.txt"},
      {"Strase Muller.txt", {}, "/in/Straße Müller.txt"},
      {"pdf", {}, {}},
      // "\" separates only where no name has it.
      {R"(two\plan.txt)", {}, "/in/two/plan.txt"},
      {R"(.\only.txt)", {}, "/in/only.txt"},
      {R"(C:\in\only.txt)", {}, "/in/only.txt"},
      {R"(odd\name.txt)", {}, R"(/in/two/odd\name.txt)"},
      {"name.txt", {}, {}},
      {"no path.txt", {}, {}},
      {"", {}, {}},
  };
  for (const auto& row : rows) {
    // Every row gets a new index, since a claim made by one row would change what the next one
    // finds.
    EXPECT_EQ(FileRefIndex(files).claim_file_ref(row.file, row.source_path), row.is) << row.file;
  }
}

TEST(FileRefsTest, BlanksAroundANameTellFilesApart) {
  const Files files{input_file(" a.txt"), input_file("a.txt"), input_file("a.txt "), input_file("in/ a.txt")};
  for (const InputFile& file : files) {
    const std::string id = relative_ref_key(file);
    // The key is the path below /in with its blanks intact, so it can be turned back into the full
    // path.
    EXPECT_EQ("/in/" + id, file.path());
    // " a.txt" is left out here because the file in the folder "in" has the same bare name.
    if (id != " a.txt") EXPECT_EQ(FileRefIndex(files).claim_file_ref(id, {}), file.path());
  }
  // Without the fourth file, the name with the leading blank belongs to one file, and the other
  // two differ from it in their blanks.
  EXPECT_EQ(FileRefIndex(std::span(files).first(3)).claim_file_ref(" a.txt", {}), "/in/ a.txt");
}

TEST(FileRefsTest, AClaimedFileMakesRoomForItsNamesake) {
  FileRefIndex index(Files{input_file("one/plan.txt"), input_file("two/plan.txt")});
  // contains() goes by the name: three/plan.txt counts although there is no such folder, whereas
  // claiming it would find nothing.
  EXPECT_TRUE(index.contains("plan.txt") && index.contains("three/plan.txt") && !index.contains("other.txt"));
  EXPECT_EQ(index.claim_file_ref("two/plan.txt", {}), "/in/two/plan.txt");
  // A file that is named by its folder can be claimed again.
  EXPECT_EQ(index.claim_file_ref("two/plan.txt", {}), "/in/two/plan.txt");
  // With two/plan.txt taken, one file is left for the bare name. The next claim then finds none
  // left.
  EXPECT_EQ(index.claim_file_ref("plan.txt", {}), "/in/one/plan.txt");
  EXPECT_EQ(index.claim_file_ref("plan.txt", {}), std::nullopt);
}

SortingPlan row(std::string file, std::string target) {
  return {std::move(file), std::move(target), {}, {}, {}, {}};
}

TEST(FileRefsTest, ABareNameIsClearAsSoonAsItsNamesakesHaveTheirRows) {
  const auto paths = [](std::vector<SortingPlan> rows) {
    FileRefIndex files(Files{input_file("plan.txt"), input_file("one/plan.txt"), input_file("two/plan.txt")});
    // The row with the bare name comes first in the plan, yet it gets its file only because the
    // rows with folders claim theirs, so the outcome does not hang on row order.
    claim_files(rows, files);
    std::vector<std::string> paths;
    for (const SortingPlan& row : rows) paths.push_back(row.source_path.value_or("-"));
    return paths;
  };
  EXPECT_THAT(paths({row("plan.txt", "A"), row("two/plan.txt", "B"), row("one/plan.txt", "C")}),
              ElementsAre("/in/plan.txt", "/in/two/plan.txt", "/in/one/plan.txt"));
  // No row claims one/plan.txt, so two files are left for "plan.txt" and it stays without a path,
  // even though one of them lies at the top.
  EXPECT_THAT(paths({row("plan.txt", "A"), row("two/plan.txt", "B")}), ElementsAre("-", "/in/two/plan.txt"));
}

TEST(InputFilesTest, FilesGetTheirFolderBelowTheCommonOne) {
  const auto dirs = [](std::initializer_list<const char*> paths, const char* dir_of_first = nullptr) {
    // Two entries without a path come first and must be passed over. The first real file is
    // therefore files[2], which the line for dir_of_first relies on.
    Files files{json::Value(7), json::Value::Object{{"name", "no path"}}};
    for (const char* path : paths) files.push_back(json::Value::Object{{"path", path}});
    if (dir_of_first) (*files[2].facts().get<json::Value::Object>())["relativeDir"] = dir_of_first;
    add_relative_dirs(files);
    return relative_dir_by_path(files);
  };
  using Dirs = std::map<std::string, std::string>;
  // The common folder is /in. A file right in it gets no entry, and the doubled slash does not
  // show in the relative folder.
  EXPECT_EQ(dirs({"/in/a.txt", "/in/sub/b.txt", "/in//sub/deep/c.txt"}),
            (Dirs{{"/in/sub/b.txt", "sub"}, {"/in//sub/deep/c.txt", "sub/deep"}}));
  // The common part ends at a whole segment: "one" and "one2" share letters but no folder.
  EXPECT_EQ(dirs({"/in/one/a.txt", "/in/one2/a.txt"}),
            (Dirs{{"/in/one/a.txt", "one"}, {"/in/one2/a.txt", "one2"}}));
  // The backslash is part of a folder name here and does not separate.
  EXPECT_EQ(dirs({R"(/in/a\b/c.txt)", "/in/c.txt"}), (Dirs{{R"(/in/a\b/c.txt)", R"(a\b)"}}));
  // A lone file has its own folder as the common one, so nothing is left to tell.
  EXPECT_EQ(dirs({"/in/sub/a.txt"}), Dirs());
  // Pages that tell the folders know better.
  EXPECT_EQ(dirs({"/in/sub/a.txt", "/in/b.txt"}, "elsewhere"), (Dirs{{"/in/sub/a.txt", "elsewhere"}}));
}

}  // namespace
}  // namespace quorva
