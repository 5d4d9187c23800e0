// A person has renamed or moved the sorted folder. The undo works there, and says so.
#include "history/undo/folder_now.h"

#include <gmock/gmock.h>

#include <functional>

#include "history/undo/restore_everything.h"
#include "history/undo/undo_preflight.h"
#include "tests/history/undo_test_base.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;

// Writes what the history tells about moved folders as plain lines, so that a table of cases can
// hold the expected answer as one string. An empty string means that nothing was told.
class FolderNowTest : public UndoTestBase {
 protected:
  // Takes whatever can be looped over as FolderNow. Both paths are shortened, so a folder renamed
  // from Docs/In gives "Docs/In is Docs/Old" and a line break.
  template <class Folders>
  std::string told(const Folders& folders) {
    std::string told;
    for (const FolderNow& each : folders)
      told += short_path(each.folder) + " is " + short_path(each.now) + "\n";
    return told;
  }
  // An optional picks this overload, since a plain function wins over a template that fits equally
  // well. The vector made here then picks the template, so it doesn't call itself.
  std::string told(const std::optional<FolderNow>& folder) {
    return told(folder ? std::vector{*folder} : std::vector<FolderNow>());
  }
  std::string preview_in(const fs::path& chosen) {
    UndoContext context = undo_search_roots({}, {});
    return told(preview_restore_everything_scan(*db, {.folder = folder / chosen}, context).folders_now);
  }
};

TEST_F(FolderNowTest, EachCheckAndResultTellsWhereTheSortedFolderIsWhenItHasMoved) {
  const auto nothing = [] {};
  const struct {
    const char* name;
    std::function<void()> happens;
    const char* now;
    const char* told;
  } cases[] = {
      {"nothing", nothing, "Docs/In", ""},
      {"another name", [&] { move_by_hand("Docs/In", "Docs/Old"); }, "Docs/Old", "Docs/In is Docs/Old\n"},
      {"a restored copy in its place",
       [&] {
         // The original goes away and a copy takes its path. A look at the path alone would find a
         // folder there, but the sorted one is the one now called Docs/Broken.
         fs::copy(folder / "Docs/In", folder / "Copy", fs::copy_options::recursive);
         move_by_hand("Docs/In", "Docs/Broken");
         move_by_hand("Copy", "Docs/In");
       },
       "Docs/Broken", "Docs/In is Docs/Broken\n"},
      {"another folder around it", [&] { move_by_hand("Docs", "Papers"); }, "Papers/In",
       "Docs/In is Papers/In\n"},
      {"its old name, through a link",
       [&] {
         // Docs/In still leads to the same folder by way of the link, so there is nothing to tell
         // although the folder itself has moved.
         move_by_hand("Docs", "Papers");
         fs::create_symlink(folder / "Papers", folder / "Docs");
       },
       "Papers/In", ""},
  };
  for (const auto& [name, happens, now, told_then] : cases) {
    SCOPED_TRACE(name);
    put("Docs/In/a", "a");
    const std::string session = sort_in(folder / "Docs/In", *db, {{"a", "x/a"}});
    happens();
    UndoContext context = undo_search_roots({}, {});
    EXPECT_EQ(told(preflight_undo_session(*db, session, context).folder_now), told_then);
    // Asked for by its present place first, and on the next line by its old one; both have to give
    // the same answer.
    EXPECT_EQ(preview_in(now), told_then);
    EXPECT_EQ(preview_in("Docs/In"), told_then) << "Nor is it there, as Activity says.";
    UndoContext of_all = undo_search_roots({}, {});
    EXPECT_EQ(told(preview_restore_everything_scan(*db, {}, of_all).folders_now), told_then);
    // The undo comes last, since it changes what the checks above look at.
    const UndoResult result = undo(session);
    EXPECT_EQ(result.files_restored, 1u);
    EXPECT_EQ(told(result.folder_now), told_then);
    EXPECT_TRUE(fs::exists(folder / now / "a"));
    // The next case puts Docs/In anew, so whatever this one left has to go. For a link, remove_all
    // takes the link and not what it leads to.
    for (const auto& each : fs::directory_iterator(folder)) fs::remove_all(each);
  }
}

// Two folders are away, for different reasons: a run has moved In, a person has renamed Stays. The
// restore takes back the run's move, so In is home by the end and only Stays is still told.
TEST_F(FolderNowTest, AFolderThatHasGoneHomeWithTheRestoreIsNotToldToBeElsewhere) {
  for (const char* name : {"In/a", "Stays/a"}) put(name, name);
  for (const char* name : {"In", "Stays"}) sort_in(folder / name, *db, {{"a", "x/a"}});
  sort({{"In", "Old/In"}}, "folder_move");
  move_by_hand("Stays", "Renamed");
  EXPECT_EQ(preview_in(""), "Stays is Renamed\nIn is Old/In\n");
  UndoContext context = undo_search_roots({}, {});
  EXPECT_EQ(told(restore_everything_sweep(*db, {.folder = folder}, context).folders_now),
            "Stays is Renamed\n");
}

}  // namespace
}  // namespace quorva
