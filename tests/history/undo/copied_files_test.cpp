// A person copies sorted folders and deletes them, instead of moving them. So every file is a new one, and
// those that are equal can't be told apart by what they hold.
#include <gmock/gmock.h>

#include <functional>

#include "tests/history/undo_test_base.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::ElementsAreArray;

class CopiedFilesTest : public UndoTestBase {
 protected:
  // cp -r; rm -r
  void copy_by_hand(const fs::path& from, const fs::path& to) {
    let_clock_come_after();
    fs::create_directories((folder / to).parent_path());
    fs::copy(folder / from, folder / to, fs::copy_options::recursive);
    fs::remove_all(folder / from);
  }
};

TEST_F(CopiedFilesTest, EqualFilesComeHomeOneToOne) {
  using Tree = std::vector<std::string>;
  const struct {
    const char* what;
    std::function<void()> person;
    Tree then;
  } cases[] = {
      {"the folder", [&] { copy_by_hand("Images", "Images copy"); }, {}},
      {"the folder, and the copy was deleted",
       [&] {
         fs::remove_all(folder / "_Duplicates");
         copy_by_hand("Images", "Images copy");
       },
       {"kept: same", "two/a: same", "two/b: same", "x/a: same", "y/a: same"}},
      {"into another one, by another name", [&] { copy_by_hand("Images", "Desk/Pictures/New"); }, {}},
      {"both",
       [&] {
         copy_by_hand("Images", "Images copy");
         copy_by_hand("Papers", "Papers copy");
       },
       {}},
      {"both, by each other's names",
       [&] {
         copy_by_hand("Images", "Images copy");
         copy_by_hand("Papers", "Images");
         copy_by_hand("Images copy", "Papers");
       },
       {}},
      {"all that lies there",
       [&] {
         copy_by_hand("../folder", "../new");
         fs::rename(sandbox_ / "new", folder);
       },
       {}},
  };
  for (const auto& [what, person, then] : cases) {
    SCOPED_TRACE(what);
    fs::remove_all(folder);
    for (const char* file : {"kept", "copy", "x/a", "y/a", "two/a", "two/b"}) put(file, "same");
    let_grow_older(folder / "two/b");
    const Tree before = tree();
    const std::string session =
        sort({{"x/a", "Images/x/a"}, {"y/a", "Images/y/a"}, {"two/a", "Papers/a"}, {"two/b", "Papers/b"}});
    const std::string aside = sort({{"copy", "_Duplicates/copy"}}, "duplicate_move");
    person();
    EXPECT_THAT(texts(undo(session).errors), ElementsAre());
    undo(aside);
    Tree files;
    for (const std::string& each : tree()) {
      if (!each.ends_with("/")) files.push_back(each);
    }
    EXPECT_THAT(files, ElementsAreArray(then.empty() ? before : then));
  }
}

}  // namespace
}  // namespace quorva
