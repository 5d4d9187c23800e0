// Any history, undone from the newest run on, all at once or in any order: see random_history.h.
#include <gtest/gtest.h>

#include <iterator>
#include <string>
#include <vector>

#include "tests/history/undo/random_history.h"

namespace quorva {
namespace {

class RandomUndoTest : public RandomHistoryBase {
 protected:
  // As an earlier version, a torn file or a fault of the program may leave it.
  void damage_ledger() {
    static const std::vector<std::string> kRows = {
        "undone = 1 - own.undone",
        "source_path = own.target_path, target_path = own.source_path",
        "source_path = other.target_path",
        "target_path = other.source_path",
        "target_path = own.source_path || '/' || own.file_name",
        "identity = other.identity",
        "created_at = other.created_at",
        "session_id = other.session_id",
        "operation_type = iif(own.operation_type = 'move', 'folder_move', 'move')",
    };
    static const std::vector<std::string> kRuns = {"created_folders", "removed_folders", "renamed_folders"};
    const Connection open(db);
    const auto rows =
        open.all("SELECT id FROM file_operations ORDER BY rowid", [](const Row& row) { return row.text(0); });
    if (rows.empty() || runs_.empty()) return;
    const bool is_run = any(3) == 0;
    const std::string what = is_run ? one_of(kRuns) : one_of(kRows);
    const std::string table = is_run ? "sort_sessions" : "file_operations";
    const std::string change = is_run ? what + " = other." + what : what;
    told("damage: " + change);
    const auto& ids = is_run ? runs_ : rows;
    open.run("UPDATE " + table + " AS own SET " + change + " FROM (SELECT * FROM " + table +
                 " WHERE id = ?2) AS other WHERE own.id = ?1",
             one_of(ids), one_of(ids));
  }

  // Rows that tell nonsense may lead out of the folder. Beside it lie those of other stories.
  std::vector<fs::path> led_out() {
    std::vector<fs::path> others;
    for (const auto& entry : fs::directory_iterator(sandbox_.path())) {
      const std::string name = entry.path().filename();
      const bool is_of_story = name.find_first_not_of("0123456789") == name.npos;
      if (entry.path() != folder && !is_of_story && !name.starts_with("quorva.db"))
        others.push_back(entry.path());
    }
    return others;
  }

  // Whatever it says, no file is lost, and no undo fails for a reason that a person can't understand.
  template <class Undo>
  void undo_damaged(const Undo& undo) {
    UndoContext context = undo_search_roots({}, {});
    try {
      undo(context);
    } catch (const Error& error) {
      told(std::string("  refused: ") + error.what());
      EXPECT_FALSE(error.is(kProgramError)) << error.what();
    }
    std::multiset<std::string> all = contents();
    for (const fs::path& other : led_out()) {
      if (fs::is_regular_file(other)) all.insert(sandbox_.read(other.filename().native()));
      for (const auto& entry : fs::is_directory(other) ? fs::recursive_directory_iterator(other)
                                                       : fs::recursive_directory_iterator()) {
        if (entry.is_regular_file())
          all.insert(sandbox_.read(entry.path().lexically_relative(sandbox_.path()).native()));
      }
    }
    EXPECT_EQ(all, contents_);
  }

  void play_with_damage() {
    for (const fs::path& left : led_out()) fs::remove_all(left);  // By the last story.
    for (size_t steps = 4 + any(6); steps > 0; --steps) {
      const size_t kind = any(7);
      if (kind == 0) move_folder();
      if (kind == 1) merge();
      if (kind == 2) touch_anything();
      if (kind > 2) sort();
      if (any(3) == 0) damage_ledger();
    }
    damage_ledger();
    for (const std::string& id : runs_) {
      told("undo " + id);
      undo_damaged([&](UndoContext& check) { preflight_undo_session(*db, id, check); });
      undo_damaged([&](UndoContext& running) { undo_session(*db, id, {}, running); });
    }
    told("put everything back");
    undo_damaged([&](UndoContext& check) { preview_restore_everything_scan(*db, {}, check); });
    undo_damaged([&](UndoContext& running) { restore_everything_sweep(*db, {}, running); });
  }
};

// What has gone wrong once. STORY=file plays another one.
constexpr const char* kStories[] = {
    // A folder is at home under its new name, and a file goes back to where it had lain in it.
    R"({ "A/b: A/b", "B/C/d: B/C/d", "B/E/" }
run 1 moves a folder
  B -> C
by hand: C -> C by hand
run 2
  A/b -> C by hand/E/b
  C by hand/C/d -> d
undo run 1
revert d to C by hand/C/d)",
    // The undo of a folder's move dies before it has removed that one, which a run had made.
    R"({ "B/E/", "C/A/d: C/A/d" }
run 1 merges C into B/E
  C/A/d -> B/E/A/d
run 2 moves a folder
  B/E/A -> A/A
undo run 1
It dies at step 7 of:
  undo run 2)",
    // What went with the run that had made it isn't elsewhere.
    R"({ "A/c: A/c", "B/C/a: B/C/a", "D/C/d: D/C/d" }
run 1
  A/c -> c
run 2 merges B/C into B/E
  B/C/a -> B/E/a
run 5 lets two files change places
  c -> c (moving)
  c (moving) -> B/C/a
run 6
  B/C/a -> D/C/a
It dies at step 22 of:
  undo run 1
run 8 moves a folder
  D/C -> B/C
undo one by one
undo run 6
undo run 8)",
    // An undo finds a file at home in a folder that stands in for its own.
    R"({ "A/a: A/a" }
run 1 merges A into C/A
  A/a -> C/A/a
run 3 moves a folder
  C/A -> A
undo run 1
run 6 lets two files change places
  A/a -> e)",
    // The person's empty folder comes back where another run had made one since.
    R"({ "B/C/e: B/C/e", "B/c: B/c", "D/C/b: D/C/b", "E/" }
run 2 moves a folder
  E -> D/C/E
run 3
  B/C/e -> D/new 1
run 4 merges D/C into B/E
  D/C/b -> B/E/b
run 5
  D/new 1 -> D/C/E/new 1
  B/c -> B/new 2
undo run 3
undo run 4)",
    // The person has renamed a folder in one that goes away and comes back.
    R"({ "A/c: A/c", "B/a: B/a" }
run 2
  B/a -> A/C/a
run 3 moves a folder
  B -> A/B
by hand: A/B -> A/B by hand
run 5 moves a folder
  A -> E/A
undo run 2
undo run 5
undo run 3)",
    // What had come back to a folder that stood in for its own goes on to another one of these.
    R"({ "C/A/c: C/A/c", "E/", "b: b" }
run 3 moves a folder
  C/A -> B/E/A
run 4 moves a folder
  E -> C/A
run 6 merges B/E into C/A
  B/E/A/c -> C/A/A/c
run 7
  b -> B/E/A/b
undo run 6
undo run 3
undo run 4
undo run 7)",
    // A run that goes on makes a folder where it had found another one at first.
    R"({ "A/a: A/a", "B/a: B/a", "d: d" }
run 1
  A/a -> B/E/a
run 3 moves a folder
  B -> A/B
run 8
  A/B/a -> B/new
  B/new -> E/new
continue run 1
  d -> B/d
undo run 8
undo run 1
undo run 3)",
    // A merge removes a folder after its last file, and another one has that place by now.
    R"({ "B/C/e: B/C/e", "B/E/", "D/C/a: D/C/a", "D/C/c: D/C/c" }
run 2
  B/C/e -> D/A/e
run 3
  D/C/a -> D/A/a
run 4 merges D into B/C
  D/A/a -> B/C/A/a
  D/C/c -> B/C/C/c
run 8 moves a folder
  B/E -> D/C
undo run 4
undo run 3
undo run 8)",
    // It dies, and another run had moved the person's folder to where it had made one before.
    R"({ "A/c: A/c", "C/b: C/b", "E/" }
run 1
  C/b -> C/C/b
undo run 1
run 2 moves a folder
  E -> C/C
It dies at step 9 of:
  continue run 1
    A/c -> B/E/c)",
    // The run that goes on makes the folder anew which the person has renamed.
    R"({ "B/C/a: B/C/a", "c: c" }
run 3
 in E
  c -> B/C/A/c
by hand: B/C/A -> B/C/A by hand
continue run 3
  B/C/a -> B/C/A/a)",
    // Another run moves the folder around one that this run had found, and then makes both anew.
    R"({ "B/a: B/a", "C/A/b: C/A/b", "c: c" }
run 1 moves a folder
  C/A -> E/A
run 2 moves a folder
  B -> E/A/A
continue run 2
  c -> C/c
run 4
  E/A/b -> E/b
run 5 moves a folder
  E -> C/A/E
run 6
  C/c -> C/A/E/A/A/E/new 3
continue run 2
  C/A/E/A/A/E/new 3 -> E/A/A/C/new 3)",
    // A home is copied after an undo has made a folder again that another run had moved.
    R"({ "A/c: A/c", "B/C/d: B/C/d", "B/a: B/a" }
run 1 moves a folder
  B/C -> B/D/C
run 2 merges B/D into A
  B/D/C/d -> A/C/d
undo run 2
writes . anew)",
    // An undo that had moved nothing came after one that had.
    R"({ "B/e: B/e" }
run 1 merges B into E
  B/e -> E/e
run 2
  E/e -> E/C/e
undo run 2
run 3 moves a folder
  E -> B
undo run 1
undo run 3)",
    // The person takes a file home to a folder that stands in for its own, and sorts it anew.
    R"({ "A/c: A/c", "B/C/e: B/C/e" }
run 1 merges B/C into B/E
  B/C/e -> B/E/e
run 2 moves a folder
  A -> B/C
revert B/E/e to B/C/e
run 3
  B/C/e -> A/e
undo run 3
undo run 2)",
    // An undo had given one file its place, and the person lets another have it.
    R"({ "A/c: A/c", "A/e: A/e", "C/d: C/d" }
run 1
  A/e -> E/e
run 2
  C/d -> E/d
  A/c -> B/E/A/c
  E/e -> E/new
undo run 1
by hand: B/E/A/c <-> A/new)",
    // One run gives a file a new name between two that are undone together. The name stays until its own
    // undo.
    R"({ "B/C/d: B/C/d", "C/A/e: C/A/e" }
run 1
  C/A/e -> B/e
  B/C/d -> B/C/new
by hand: B/e <-> B/C/new
run 2
  B/e -> B/new
run 3
  B/new -> B/C/new (1)
run 4 moves a folder
  B/C -> C/A/C
run 5
  C/A/C/new -> C/newer
undo run 4
undo run 1)",
    // A run had made folders where the person's own lie again.
    R"({ "B/E/", "a: a" }
run 1 moves a folder
  B -> A/C
run 2
  a -> B/E/new
undo run 2
run 3
  a -> A/C/E/new
undo run 1
revert B/E/new to a)",
    // A folder was moved into one that a run had made, and that stands in for the person's own by now.
    R"({ "B/C/e: B/C/e", "E/" }
run 1 moves a folder
  B -> C/B
run 2 merges C into A
  C/B/C/e -> A/B/C/e
run 3
  A/B/C/e -> B/C/e
run 4 moves a folder
  E -> B/C/E
undo run 1
undo run 3)",
    // What came back to a folder that stands in for its own stays there while others go home.
    R"({ "B/C/b: B/C/b", "B/a: B/a", "a: a" }
run 1
  a -> d
run 2
  B/C/b -> E/b
run 3 merges B into E
  B/a -> E/a
run 4 moves a folder
  E -> B
undo run 2
undo run 1
undo run 4
undo run 3)",
    // Another run had taken the file home before this one went on, and died.
    R"({ "D/C/e: D/C/e" }
run 1
  D/C/e -> E/e
run 2
  E/e -> D/C/e
It dies at step 5 of:
  continue run 1
    D/C/e -> A/e)",
    // A run goes on in a new folder, as the person has renamed the one in which it had begun.
    R"({ "A/a: A/a", "B/C/c: B/C/c" }
run 1
  A/a -> B/C/e
run 2 moves a folder
  B -> E/B
run 3
  E/B/C/e -> E/e
  E/B/C/c -> E/B/c
by hand: E/B/c <-> E/e
by hand: E/B -> E/B by hand
continue run 3
  E/B by hand/c -> E/B/c)",
    // The person puts a file back to where an undone run had filed it. That run stands again.
    R"({ "B/C/e: B/C/e", "D/C/a: D/C/a" }
run 1
  B/C/e -> A/e
run 2
  A/e -> A/new
undo run 1
run 3 moves a folder
  D/C -> C
revert B/C/new to A/e)",
    // Putting one file back makes its folders first. They get their rights all the same.
    R"({ "B/E/", "D/C/c: D/C/c" }
run 1 moves a folder
  D/C -> B/E/C
run 2 merges B/E into E
  B/E/C/c -> E/C/c
revert E/C/c to B/E/C/c)",
    // A folder came back within one that stands in for another, and a merge removes it there again.
    R"({ "C/A/a: C/A/a", "D/C/c: D/C/c" }
run 1 merges C into D
  C/A/a -> D/A/a
run 2 moves a folder
  D/C -> C
undo run 1
run 3 merges C into B/E
  C/A/a -> B/E/A/a)",
    // The same with folders of runs.
    R"({ "A/a: A/a" }
run 1
  A/a -> D/C/B/a
run 2 merges D into B
  D/C/B/a -> B/C/B/a
run 3 moves a folder
  B/C -> D/C
undo run 2
undo run 3)",
    // Nobody would come back for the folder that belongs to the last file.
    R"({ "A/a: A/a", "B/E/" }
run 1
  A/a -> B/E/a
run 2 merges B/E into B/C
  B/E/a -> B/C/a
It dies at step 7 of:
  revert B/C/a to A/a)",
    // A run goes on in a folder of the same name as one that was there, and was moved and merged since.
    R"({ "B/E/", "B/a: B/a", "a: a" }
run 1
  B/a -> B/E/D/a
run 2 moves a folder
  B/E -> C/E
run 3 merges C/E into E
  C/E/D/a -> E/D/a
continue run 1
  a -> B/E/D/a
undo run 1
undo run 2)",
    // An empty folder came back within one that stood in for another, and had been moved before.
    R"({ "B/E/", "C/A/a: C/A/a", "E/" }
run 1 moves a folder
  E -> C/A/E
run 2 merges C/A into B
  C/A/a -> B/a
run 3 moves a folder
  B/E -> C/A
undo run 2)",
    // An empty folder came back to a place where an undone run had made one.
    R"({ "A/C/a: A/C/a", "B/E/", "b: b" }
run 1 moves a folder
  B/E -> E/C
run 2
  b -> E/C/e
run 3 merges E/C into B/E
  E/C/e -> B/E/e
run 4
  A/C/a -> a
undo run 1
undo run 2)",
    // A run that goes on dies. The folder that it had moved lay in one that another run has moved since.
    R"({ "A/C/a: A/C/a", "e: e" }
run 1 moves a folder
  A/C -> E/C
run 4 moves a folder
  E -> A/C
It dies at step 6 of:
  continue run 1
    e -> A/e)",
    // The person drags a file to where an undone run had put it. Another run has moved it on since.
    R"({ "B/C/a: B/C/a", "C/A/d: C/A/d" }
run 1
  B/C/a -> B/a
run 2 lets two files change places
  B/a -> B/a (moving)
  C/A/d -> B/a
  B/a (moving) -> C/A/d
undo run 1
run 4
  B/a -> C/A/a
  B/C/a -> D/a
by hand: D/a -> B/a
undo run 2)",
    // The folder that an earlier one has made has its place, and comes home with it alone.
    R"({ "A/C/d: A/C/d", "A/a: A/a", "A/c: A/c", "B/C/e: B/C/e", "B/E/", "B/b: B/b", "E/", "a: a" }
run 1
  a -> B/E/a
  B/C/e -> A/C/e
continue run 1
  A/C/d -> A/B/d
  A/c -> E/new 1
run 2 moves a folder
  B/E -> A/C/B
run 3
  B/b -> b
  b -> E/b
run 4
 in A/B
  A/C/B/a -> D/a
run 5 moves a folder
  A/C -> E/C
run 6
  E/new 1 -> A/new 1
run 7 moves a folder
  B -> A/C/B
run 8 moves a folder
  A/C -> B/C/C
run 9
  A/a -> D/a (1)
undo one by one)",
    // A name that was taken back, and given again by putting the file back.
    R"({ "B/C/d: B/C/d" }
run 3 lets two files change places
  B/C/d -> B/C/d (moving)
  B/C/d (moving) -> C/a
run 5
  C/a -> C/new 3
undo run 5
revert C/a to C/new 3
undo run 3)",
    // Folders that a run had removed come back to where those around them belong by then.
    R"({ "A/C/a: A/C/a", "A/a: A/a", "B/E/" }
run 1 merges A/C into B/E
  A/C/a -> B/E/a
run 2 moves a folder
  B -> E/B
run 3 moves a folder
  E/B -> B/B
run 4 merges B/B into A
  B/B/E/a -> A/E/a
run 5 lets two files change places
  A/a -> new 2
undo run 3
undo run 4
undo run 2
undo run 1)",
    // A run makes a folder anew that another one had removed.
    R"({ "A/a: A/a", "B/C/e: B/C/e" }
run 1 moves a folder
  B -> C/C
run 2
  A/a -> B/a
run 3 merges B into C/C/C
  B/a -> C/C/C/a
continue run 2
  C/C/C/a -> B/E/a)",
    // The person's empty folder, where an undone run had made one that the file was then put back into.
    R"({ "A/a: A/a", "B/E/" }
run 1 moves a folder
  B -> D/B
continue run 1
  A/a -> B/E/a
undo run 1
revert A/a to B/E/a)",
    // A run makes the person's own folder anew after a merge has removed it.
    R"({ "A/c: A/c", "D/C/a: D/C/a", "E/" }
run 1
  D/C/a -> E/a
run 2 merges E into B/C
  E/a -> B/C/a
continue run 1
  A/c -> E/c)",
    // The same with the folder in which the run works.
    R"({ "B/C/b: B/C/b", "B/C/d: B/C/d", "E/" }
run 2
 in E
  B/C/b -> E/B/b
run 8 merges E into B
  E/B/b -> B/B/b
continue run 2
  B/C/d -> E/B/d)",
    // A folder that had been moved there is gone, and a run makes another one of its name.
    R"({ "A/a: A/a", "C/a: C/a" }
run 1 moves a folder
  C -> D/C/C
run 4 merges D into B/E/A
  D/C/C/a -> B/E/A/C/C/a
undo run 1
run 6
  A/a -> D/C/C/new 1)",
    // But an undo makes the very same one again.
    R"({ "A/a: A/a", "A/c: A/c" }
run 1
  A/a -> B/E/a
run 3 moves a folder
  A -> B/C/A
run 4 merges B/C/A into E
  B/C/A/c -> E/c
undo run 1)",
    // A folder takes the file home before its run goes on, and that one dies.
    R"({ "C/A/d: C/A/d" }
run 1 merges C into B/C
  C/A/d -> B/C/A/d
run 2 moves a folder
  B/C -> C
It dies at step 4 of:
  continue run 1)",
    // A merge removes the person's empty folder, its run makes it anew, and another one does so again.
    R"({ "B/C/d: B/C/d", "B/E/", "C/A/a: C/A/a", "a: a", "b: b" }
run 2 merges B into E
  B/C/d -> E/C/d
continue run 2
  b -> B/E/b
run 3 moves a folder
  B -> E/E/B
run 4
  C/A/a -> B/E/a
run 6
  a -> E/E/a
  E/E/B/E/b -> C/b
undo run 3
undo run 2
undo run 4)",
    // A stopped undo has yet to make the folder that belongs to a file which is home already.
    R"({ "A/a: A/a", "B/C/a: B/C/a", "B/E/" }
run 1 merges A into B
  A/a -> B/a
continue run 1
  B/C/a -> B/E/a
run 2 merges B/E into B/C
  B/E/a -> B/C/a
undo run 1
  (to be stopped at step 2))",
    // A run has met the moved folder. When it goes on, it makes another one of that name.
    R"({ "A/c: A/c", "B/C/a: B/C/a", "B/C/e: B/C/e" }
run 2 moves a folder
  B/C -> C
run 3
  A/c -> C/new 1
It dies at step 18 of:
  run 4
    C/a -> new 2
by hand: C -> B/E/C by hand
continue run 3
  B/E/C by hand/e -> C/e
undo run 2
undo run 4
undo run 3)",
    // A run that goes on meets another folder where its first one was.
    R"({ "A/c: A/c", "D/C/a: D/C/a" }
run 1 lets two files change places
  A/c -> A/c (moving)
  D/C/a -> A/c
  A/c (moving) -> D/C/a
run 3
  A/c -> A/C/c
run 4 merges D into A/C
  D/C/a -> A/C/C/a
run 5 moves a folder
  A/C -> D/C
continue run 4
  D/C/c -> D/C/new 0
undo run 4
undo run 5
undo run 1)",
    // An undone run had led the file round to where it was.
    R"({ "B/C/a: B/C/a", "B/a: B/a" }
run 3 lets two files change places
  B/C/a -> B/C/a (moving)
  B/a -> B/C/a
  B/C/a (moving) -> B/a
run 4
  B/a -> D/a
  D/a -> B/a
undo run 4
run 5
  B/a -> C/A/a (1)
revert C/A/a (1) to B/a)",
    // The person renames a folder that an undo has made again.
    R"({ "A/a: A/a", "A/c: A/c" }
run 1
  A/a -> C/a
run 2 merges A into D
  A/c -> D/c
undo run 2
by hand: A -> own 1
undo run 1)",
    // A merge leaves a folder that keeps something, and the person drags it away.
    R"({ "A/a: A/a", "A/c: A/c", "A/C/e: A/C/e", "B/b: B/b" }
run 1 merges A into C
  A/a -> C/a
  A/C/e -> C/e
by hand: A -> B/own 1
undo run 1)",
    // An undo had to make it again for its own file alone.
    R"({ "A/a: A/a", "A/c: A/c" }
run 1
  A/a -> a
run 2 merges A into B/C
  A/c -> B/C/c
undo run 1
by hand: A -> own 1
undo run 2)",
    // A file keeps its later name in a folder that was dragged away.
    R"({ "B/C/e: B/C/e" }
run 1
  B/C/e -> A/e
run 2
  A/e -> A/a
by hand: B -> A/own 1
undo run 1
undo run 2)",
    // The person's empty folder was removed, though the one around it keeps something.
    R"({ "B/C/a: B/C/a", "B/C/e: B/C/e", "B/E/" }
run 4 merges B into A
  B/C/a -> A/C/a
undo run 4)",
    // An undo has made it again within another one, and the person renames it.
    R"({ "A/C/a: A/C/a", "A/C/b: A/C/b", "A/a: A/a", "b: b" }
run 1
  A/C/a -> D/a
run 2 merges A into B
  A/a -> B/a
  A/C/b -> B/b
undo run 2
by hand: A/C -> A/own 1
undo run 1)",
    // An undo has made it again, and was stopped before it had put anything into it.
    R"({ "A/B/b: A/B/b", "A/C/c: A/C/c" }
run 1 merges A into D
  A/B/b -> D/B/b
  A/C/c -> D/C/c
undo run 1
  (to be stopped at step 4)
by hand: A/B -> own 1)",
    // An undo puts a file into a moved folder, around which the person has renamed another one.
    R"({ "A/a: A/a", "A/c: A/c", "B/C/e: B/C/e" }
run 1
  A/a -> B/C/a
run 2 moves a folder
  A -> B/C/A
run 3
  B/C/A/c -> B/C/A/D/c
by hand: B/C -> B/own 1
undo run 1
by hand: B/own 1 -> B/own 2
undo one by one
undo run 3)",
    // The person renames what a stopped undo had made again, and another run's file leaves it empty.
    R"({ "A/a: A/a", "A/c: A/c" }
by hand: A -> own 1
run 1 merges own 1 into B/C
  own 1/a -> B/C/a
  own 1/c -> B/C/c
undo run 1
  (to be stopped at step 2)
run 2
  B/C/a -> own 1/a
by hand: own 1 -> own 3
undo run 2
undo run 1)",
    // One file has the name of another one, in a folder that the person has dragged away.
    R"({ "A/c: A/c", "a: a", "b: b" }
run 1
  a -> A/a (1)
run 3
  b -> B/C/b
by hand: A/a (1) <-> B/C/b
by hand: A -> B/own 1
undo run 3)",
    // A run goes on, and makes a folder anew which it had met and the person has dragged away since.
    R"({ "B/C/d: B/C/d", "B/C/e: B/C/e", "a: a", "b: b" }
run 1
  B/C/e -> A/e
  b -> B/C/b
  B/C/d -> A/D/d
by hand: B -> A/own 1
continue run 1
  a -> B/a)",
    // The same once the undo had noted its first files.
    R"({ "B/C/e: B/C/e", "B/a: B/a" }
run 1 merges B into D
  B/C/e -> D/C/e
  B/a -> D/a
undo run 1
  (to be stopped at step 4)
by hand: B -> own 1)",
    // A merge removes the person's folder, which an earlier run had emptied under another name.
    R"({ "B/C/d: B/C/d", "B/C/e: B/C/e", "B/a: B/a" }
run 1
  B/C/d -> A/d
by hand: B/C -> B/own 1
run 2
  B/own 1/e -> C/e
by hand: B/own 1 -> B/own 2
run 3 merges B into C
  B/a -> C/a)",
    // A run makes a folder for a moment where the person's own had been, which it then meets elsewhere.
    R"({ "A/a: A/a", "B/C/d: B/C/d", "B/a: B/a" }
run 1
  B/C/d -> B/D/d
by hand: B -> A/own 1
run 2
  A/a -> B/a
  A/own 1/a -> A/own 1/D/a
  B/a -> D/a)",
    // A folder comes out of one that stood in for its own, which a run has made.
    R"({ "A/c: A/c", "B/C/d: B/C/d", "B/C/e: B/C/e", "B/a: B/a" }
run 1 merges A into B
  A/c -> B/c
by hand: B -> own 1
run 2 moves a folder
  own 1/C -> A
run 3
  own 1/a -> A/a
run 4 lets two files change places
  own 1/c -> own 1/c (moving)
  own 1/c (moving) -> own 1/a (1)
continue run 4
  A/d -> own 1/C/new 1
run 5 merges A into own 1/C
  A/a -> own 1/C/a
  A/e -> own 1/C/e
undo run 2
undo run 5, beside what has their places
undo run 1
undo run 3)",
    // What lies in the way belongs to another run, but a person has put it there.
    R"({ "A/c: A/c", "C/A/b: C/A/b", "a: a" }
run 1 lets two files change places
  a -> a (moving)
  C/A/b -> a
  a (moving) -> C/A/b
run 5 lets two files change places
  A/c -> A/c (moving)
  a -> A/c
  A/c (moving) -> a
by hand: C/A/b <-> A/c
undo one by one)",
    // A run goes on and makes the person's renamed folder anew, and files of one name lie in both.
    R"({ "A/a: A/a", "B/a: B/a", "a: a" }
run 1
  A/a -> B/C/a
by hand: B -> own 1
continue run 1
  a -> B/a
run 2
  own 1/a -> A/a)",
    // A run has worked in a folder that came home since, and goes on there.
    R"({ "B/C/a: B/C/a", "B/C/c: B/C/c" }
run 3 moves a folder
  B -> D/C/B
run 4
 in D/C/B/C
  D/C/B/C/a -> D/C/B/new 1
  D/C/B/C/c -> D/C/B/c
undo run 3
continue run 4
  B/c -> B/C/c)",
    // A run gives a folder its first name again, after the person had given it another one.
    R"({ "E/" }
run 2 moves a folder
  E -> B/C/E
by hand: B/C/E -> B/E by hand
undo run 2
run 3 moves a folder
  E by hand -> E)",
    // An undo has found the folder that the person had dragged away, and the next one must know it, too.
    R"({ "A/c: A/c", "B/a: B/a", "a: a", "b: b" }
run 1
  A/c -> B/C/c
  a -> B/new 0
run 2 lets two files change places
  b -> b (moving)
  b (moving) -> A/a
by hand: B/new 0 <-> A/a
by hand: B -> A/own 1
undo one by one
undo run 1
undo run 2)",
    // The same where the folder around it has been moved and renamed.
    R"({ "A/a: A/a", "B/C/e: B/C/e", "B/a: B/a" }
run 1
  B/a -> B/C/a
  B/C/e -> C/e
by hand: B/C -> A/own 1
run 2 moves a folder
  A -> D
by hand: D -> D by hand 1
run 3
  D by hand 1/a -> B/C/a
undo one by one
undo run 3, beside what has their places)",
    // The person drags the folder away once more after an undo.
    R"({ "A/c: A/c", "B/C/d: B/C/d" }
run 1 moves a folder
  B/C -> A/C
run 2
  A/C/d -> A/C/C/d
by hand: A -> own 1
undo run 2
by hand: own 1 -> B/own 2)",
    // A run has moved a folder that two undone ones had made and removed. Nothing of it is left to undo.
    R"({ "A/C/c: A/C/c" }
run 2 merges A into B/E
  A/C/c -> B/E/C/c
run 3 moves a folder
  B/E/C -> A/C
run 4 merges A/C into B/C
  A/C/c -> B/C/c
undo run 2)",
    // A file is put back to where the person had once dragged it. All that had led there stands again.
    R"({ "B/C/e: B/C/e", "E/" }
run 1 merges B into C
  B/C/e -> C/C/e
run 2
  C/C/e -> C/C/new 1
by hand: C/C/new 1 -> E/new 1
run 4 moves a folder
  E -> A/E
undo run 2
undo run 1
revert B/C/e to E/new 1
run 5
  A/E/new 1 -> A/B/new 1
undo one by one
undo run 5)",
    // The person drags a file into an older folder that is called as the one which its run has made.
    R"({ "C/A/d: C/A/d", "D/C/b: D/C/b", "a: a" }
It dies at step 7 of:
  run 1
    a -> C/a
run 2 merges C into B
  C/A/d -> B/A/d
  C/a -> B/a (1)
run 4
  B/A/d -> C/d
by hand: C/d -> D/C/d
undo run 1)",
    // An undo takes a renamed folder home, and knows it there, too.
    R"({ "B/C/e: B/C/e", "B/a: B/a" }
run 1
  B/C/e -> A/e
run 3 moves a folder
  B/C -> A/C
continue run 3
  B/a -> A/C/a
by hand: A/C -> A/C by hand
undo run 3, beside what has their places)",
    // A run goes on in a folder that has moved, and makes one with its old name.
    R"({ "A/a: A/a", "B/C/e: B/C/e", "B/a: B/a", "C/A/b: C/A/b", "c: c" }
run 2
  B/a -> C/a
run 4 moves a folder
  C -> A/C
continue run 2
 in A/C/A
  B/C/e -> A/C/A/e
  c -> C/c
put everything back: 3 promised)",
    // An undo that had nothing to move knows no new name of a folder.
    R"({ "B/C/d: B/C/d", "B/E/", "B/a: B/a", "a: a" }
run 1 lets two files change places
  B/a -> B/a (moving)
  B/C/d -> B/a
  B/a (moving) -> B/C/d
run 2
  a -> B/E/a
  B/a -> E/a
revert B/C/d to B/a
It dies at step 18 of:
  run 3 moves a folder
    B -> E/B
by hand: E/B -> E/B by hand
run 4 moves a folder
  E/B by hand/E -> E/B by hand/C/E
run 5 moves a folder
  E/B by hand -> B by hand
undo run 3
undo run 2
undo run 1)",
    // The folder that stands in for its own goes home, and the person has renamed what is in it.
    R"({ "B/C/e: B/C/e", "B/a: B/a" }
run 1 moves a folder
  B/C -> D/C
run 2 merges B into own 1
  B/a -> own 1/a (1)
run 3 moves a folder
  D -> B
by hand: B/C -> B/own 2
undo one by one)",
    // The person has let two files change places, in a folder that a run has made anew.
    R"({ "A/C/a: A/C/a", "B/C/d: B/C/d", "B/b: B/b" }
run 1 moves a folder
  B/C -> C
run 3 moves a folder
  A -> E/D
run 4 merges E into C
  E/D/C/a -> C/D/C/a
by hand: C -> C by hand
run 6
  B/b -> A/new 0
run 7 lets two files change places
  C by hand/D/C/a -> C by hand/D/C/a (moving)
  C by hand/D/C/a (moving) -> B/a
by hand: B/a <-> A/new 0
undo run 6
undo run 3
undo run 4
undo run 1
undo run 7)",
    // An undo makes a removed folder again, which another run had moved before.
    R"({ "A/C/e: A/C/e", "A/d: A/d", "B/b: B/b", "E/" }
run 2 moves a folder
  E -> A/E
run 3 merges B into A/E
  B/b -> A/E/b
run 4 moves a folder
  A -> B
run 5 moves a folder
  B/C -> A/E
undo run 2
run 6 merges B into A/E
  B/d -> A/E/d
undo run 4
undo run 6
undo run 3
undo run 5)",
    // A folder comes home while another one has the name that its person had given it.
    R"({ "A/C/e: A/C/e", "A/c: A/c", "D/C/d: D/C/d" }
run 3 moves a folder
  D -> C/D
by hand: C/D -> A/C/D by hand
run 4 moves a folder
  A -> D/C/A
run 6
  D/C/A/c -> A/C/D by hand/new 2
run 7 moves a folder
  A/C/D by hand -> D by hand
undo run 4
undo run 3
undo run 7)",
    // An undo leaves a file in a folder that stands in for its own, and the person renames that one.
    R"({ "A/C/b: A/C/b" }
run 3 merges A into B/C
  A/C/b -> B/C/C/b
run 5 moves a folder
  B/C/C -> A/C
undo run 3
by hand: A/C -> A/C by hand
run 6
  A/C by hand/b -> A/new 2)",
    // The person renames the folder of a file that its run had led round to where it was.
    R"({ "A/c: A/c" }
run 1
  A/c -> B/c
  B/c -> A/c
by hand: A -> own 1
undo run 1
run 2 lets two files change places
  own 1/c -> B/C/e)",
    // The person's empty folder comes back in one that stands in for its own, and isn't left there.
    R"({ "A/c: A/c", "B/C/e: B/C/e", "B/E/" }
run 1 merges B into C
  B/C/e -> C/C/e
run 3 lets two files change places
  C/C/e -> C/C/e (moving)
  A/c -> C/C/e
  C/C/e (moving) -> A/c
run 5 moves a folder
  C -> B
undo run 1
undo run 5)",
    // The last file of a run is put back by itself, and another run has made the person's folder anew.
    R"({ "B/E/", "B/a: B/a", "a: a", "b: b" }
run 1
  a -> B/E/a
It dies at step 20 of:
  run 2 merges B/E into A
    B/E/a -> A/a
continue run 2
  b -> A/b
  A/a -> D/a
run 3 moves a folder
  D -> B/E/D
run 4
  B/a -> B/E/new 0
undo run 1
undo run 3
revert A/b to b)",
    // A file is put back, and a run takes it home before the one is undone that had led there.
    R"({ "B/C/d: B/C/d", "B/E/", "C/b: C/b" }
run 1
  C/b -> B/A/b
by hand: B/A/b -> B/E/b
continue run 1
  B/E/b -> b
undo run 1
It dies at step 23 of:
  run 2 merges B into C
    B/C/d -> C/C/d
revert C/b to b
continue run 2
  b -> C/b
undo run 1)",
    // A folder that a run has moved to a removed one's place keeps its rights.
    R"({ "C/a: C/a", "E/" }
run 2 merges C into B
  C/a -> B/a
run 4 moves a folder
  E -> C
run 5 moves a folder
  B -> C/B
run 6 lets two files change places
  C/B/a -> C/B/C/e
revert C/B/C/e to B/a)",
    // A folder comes home beside one that a run had made in its place.
    R"({ "E/", "b: b" }
run 1 moves a folder
  E -> B/C/E
run 4
  b -> E/b
run 5 merges E into C
  E/b -> C/b
revert C/b to E/b
by hand: B/C/E -> B/C/E by hand
undo run 1)",
    // A run had made a folder and is undone, but another one has moved that to where a removed one had been.
    R"({ "A/a: A/a", "B/C/d: B/C/d", "B/C/e: B/C/e", "C/a: C/a", "c: c" }
run 1 merges B into A
  B/C/d -> A/C/d
  B/C/e -> A/C/e
run 2 merges C into A
  C/a -> A/a (1)
run 3
  A/a (1) -> E/a (1)
continue run 3
  A/C/e -> E/e
run 4
  c -> A/A/c
  E/e -> A/B/e
run 6
  A/a -> B/a
  B/a -> a
run 7 merges A/A into E
  A/A/c -> E/c
run 8 moves a folder
  A/B -> B
undo run 3
undo one by one)",
    // The same, and an empty folder is left over.
    R"({ "B/C/a: B/C/a", "B/E/", "B/a: B/a", "C/e: C/e" }
run 2
  C/e -> B/C/B/e
It dies at step 15 of:
  run 3
    B/C/a -> D/new 2
run 5 merges B into E
  B/C/B/e -> E/C/B/e
  B/a -> E/a
run 7 moves a folder
  E/C -> B/E
run 8
  D/new 2 -> E/C/new 2
  E/a -> B/C/a
run 9 moves a folder
  B/C -> B/E/D
undo run 5
undo run 7
undo run 2)",
    // The folder around a sorted one is renamed, and then its undo moves it.
    R"({ "A/C/e: A/C/e", "A/a: A/a", "A/c: A/c" }
run 1 merges A into B/C
  A/C/e -> B/C/C/e
  A/c -> B/C/c
by hand: B/C/c <-> B/C/C/e
run 2 moves a folder
  B -> E/B
by hand: E/B -> A/B by hand
run 4
 in A/B by hand/C/C
  A/a -> C/a
It dies at step 12 of:
  run 5
    A/B by hand/C/C/e -> E/B/e
undo run 2)",
    // Files lie in each other's places by hand, and a check tells the way out.
    R"({ "A/a: A/a", "B/C/a: B/C/a", "C/A/b: C/A/b" }
run 2
  B/C/a -> A/a (1)
  A/a -> C/E/a
run 3 lets two files change places
  C/A/b -> C/A/b (moving)
  C/E/a -> C/A/b
  C/A/b (moving) -> C/E/a
by hand: A/a (1) <-> C/A/b
by hand: C/E/a -> B/C/a
undo one by one)",
    // The same in a folder that the person has dragged away.
    R"({ "A/c: A/c", "B/C/d: B/C/d", "B/C/e: B/C/e", "b: b" }
run 1 lets two files change places
  B/C/e -> B/C/e (moving)
  b -> B/C/e
  B/C/e (moving) -> b
run 2 lets two files change places
  B/C/d -> B/C/d (moving)
  b -> B/C/d
  B/C/d (moving) -> b
by hand: A -> B/own 1
by hand: b <-> B/C/e
by hand: B/C -> B/own 1/own 2
undo one by one)",
    // A file is home only while the folder that stands in for its own is there.
    R"({ "B/C/d: B/C/d", "C/c: C/c" }
run 1 merges B/C into A
  B/C/d -> A/d
by hand: A/d -> C/d
run 7 moves a folder
  C -> B/C)",
    // A run gives a folder its first name again, and another folder gets the person's.
    R"({ "A/a: A/a", "A/c: A/c", "C/d: C/d" }
run 2 moves a folder
  A -> B/E/A
by hand: B/E/A -> B/E/A by hand
run 6 moves a folder
  B/E/A by hand -> B/E/A
run 7 moves a folder
  C -> B/E/A by hand
undo one by one)",
    // A merge removes what a run had made, and that run goes on and is killed.
    R"({ "A/c: A/c", "B/a: B/a", "C/b: C/b" }
run 1 moves a folder
  C -> B/E/C
run 2
  B/a -> C/new 0
run 3 merges C into B
  C/new 0 -> B/new 0
It dies at step 6 of:
  continue run 2
    A/c -> E/new 3
undo run 2)",
    // The place of a removed folder was taken when it should have come back, and is free by now.
    R"({ "B/C/e: B/C/e", "B/E/", "E/" }
run 1
 in B/E
  B/C/e -> E/e
run 2 merges E into C/A
  E/e -> C/A/e
run 3 moves a folder
 in B/E
  B/E -> E
revert C/A/e to B/C/e
by hand: E -> E by hand)",
    // A person renames a folder around the sorted one, and then the run goes on.
    R"({ "A/C/a: A/C/a", "A/a: A/a", "E/" }
run 2
  A/C/a -> B/C/a
run 3 moves a folder
  A -> C/A/A
run 5
 in C/A/A/C
  C/A/A/a -> a
  B/C/a -> C/A/A/new 2
by hand: C/A/A -> E/A by hand
continue run 5
  E/A by hand/new 2 -> E/A by hand/C/new 2)",
    // Two undos bring a folder and its file back to one that stands in for their own.
    R"({ "A/d: A/d", "D/C/e: D/C/e" }
run 2
 in A
  A/d -> D/d
run 3
  D/C/e -> B/E/new 2
run 4 merges D into C/A
 in B/E
  D/d -> C/A/d
run 5 moves a folder
  A -> D
undo run 2
undo run 3)",
    // A folder has gone to and fro before a person drags it.
    R"({ "B/C/d: B/C/d" }
run 1
  B/C/d -> E/new 3
run 2 moves a folder
  B -> D
run 4 moves a folder
  D -> B
undo run 4
by hand: D -> E/D by hand
undo run 2)",
    // The same with a folder that a run had moved before.
    R"({ "B/C/e: B/C/e", "C/A/c: C/A/c" }
run 2 moves a folder
  C/A -> B/E/A
undo run 2
run 6 merges C into A
  C/A/c -> A/A/c
run 8 moves a folder
  B/C -> C
undo run 6)",
    // The sorted folder lies in one that a person has renamed twice.
    R"({ "A/C/a: A/C/a", "A/c: A/c", "B/C/e: B/C/e" }
It dies at step 21 of:
  run 2 moves a folder
    A -> B/E/A
by hand: B/E/A -> B/C/A by hand
run 5
 in B/C/A by hand/C
  B/C/A by hand/C/a -> B/a
run 6 lets two files change places
 in E
  B/C/A by hand/c -> B/C/a
by hand: B/C/A by hand -> B/C/A by hand by hand 1)",
    // A run that goes on makes a folder that others had removed since.
    R"({ "A/a: A/a", "A/b: A/b", "B/E/", "B/a: B/a" }
run 1
  B/a -> B/E/new 2
run 2 merges B/E into E
 in B/C
  B/E/new 2 -> E/new 2
run 4
 in B/C
  A/b -> B/C/b
run 5
 in E
  B/C/b -> B/E/b
  B/E/b -> E/b
continue run 1
  A/a -> B/E/a)",
    // A run puts a file into an empty folder that came back in a stand-in.
    R"({ "B/E/", "B/a: B/a", "C/A/b: C/A/b" }
run 1 merges B into A
  B/a -> A/a (1)
run 2 moves a folder
  C/A -> B
undo run 1
run 3
 in B
  B/b -> B/E/new 3)",
    // A folder is in its home already when another one has that place.
    R"({ "A/a: A/a", "B/E/", "B/a: B/a" }
run 1
  B/a -> D/a
  A/a -> a (1)
run 2
 in B/E
  D/a -> B/C/a
  B/C/a -> B/new 0
run 4 moves a folder
  B -> D/C/B
run 5 merges D/C into A
 in D/C/B
  D/C/B/new 0 -> A/B/new 0
run 6
  A/B/new 0 -> B/new 3
run 10 moves a folder
 in D
  B -> D/C/B
run 11
 in D
  a (1) -> B/a (1)
undo run 2
undo run 4
undo run 10)",
    // A folder that comes back is known whatever steps out of its way.
    R"({ "A/c: A/c", "B/C/e: B/C/e", "B/E/", "C/A/b: C/A/b" }
run 2 moves a folder
  C/A -> B/A
run 3 moves a folder
 in B/A
  B -> C/B
run 4 moves a folder
  C -> B/C
continue run 4
  B/C/B/C/e -> B/A/e
It dies at step 21 of:
  run 5 merges B/C/B into E
    B/C/B/A/b -> E/A/b
run 6
  A/c -> B/C/B/A/c
undo run 5
undo run 6
undo run 4)",
    // The person renames a folder that a run had made around a moved one, where a merge had removed theirs.
    R"({ "A/c: A/c", "C/A/a: C/A/a", "D/d: D/d" }
run 1 merges A into D
  A/c -> D/c
run 2 moves a folder
  C/A -> A/A
by hand: A -> A by hand
undo one by one)",
    // The same when it had made that one for a file.
    R"({ "A/c: A/c", "B/b: B/b", "D/d: D/d", "e: e" }
run 1 merges A into D
  A/c -> D/c
run 2
  e -> A/e
run 3 moves a folder
  B -> A/B
by hand: A -> A by hand
undo one by one)",
    // Another folder had that name before a person gave it to this one.
    R"({ "B/C/a: B/C/a" }
run 1 moves a folder
  B/C -> B/E/C
by hand: B/E/C -> B/E/C by hand
run 4 moves a folder
  B -> A
run 5 moves a folder
 in A
  A -> B/E/C by hand
undo run 4)",
    // One has its place for a while that came home to a stand-in. It stays away, and keeps its name.
    R"({ "B/C/e: B/C/e", "D/C/a: D/C/a" }
run 1 merges B into D
  B/C/e -> D/C/e
run 2 moves a folder
  D/C -> E/C
run 6 moves a folder
  D -> B
undo run 1
undo run 2)",
    // A folder comes back with the name that a person had given it, whichever undo is first.
    R"({ "A/c: A/c" }
run 1
  A/c -> B/c
run 2 moves a folder
  A -> B/D
by hand: B/D -> B/D by hand
run 5 merges B into C
  B/c -> C/c
undo run 2)",
    // Two files changed places by hand, in a folder that stands in for another one.
    R"({ "C/a: C/a", "D/C/c: D/C/c" }
run 2
  C/a -> B/E/a
run 3 moves a folder
  B/E -> A/E
run 4
  D/C/c -> C/new 1
  C/new 1 -> B/E/new 3
run 5 moves a folder
  B -> C/B
run 6 merges A/E into E
  A/E/a -> E/a
by hand: C/B -> C/B by hand
by hand: E/a <-> C/B by hand/E/new 3
undo run 4
undo run 3)",
    // A folder that a run made goes with the one file in it, though a person's own one is known to have that
    // place.
    R"({ "A/C/a: A/C/a", "B/C/e: B/C/e", "E/", "b: b" }
run 1 moves a folder
  B/C -> E/C
by hand: E/C -> A/C/C by hand
run 3
  b -> E/C/b
revert E/C/b to b)",
    // A file's undo dies before it is marked. The name that a later run had given it stays.
    R"({ "a: a" }
run 1 lets two files change places
  a -> a (moving)
  a (moving) -> B/a
run 2
  B/a -> B/new 3
It dies at step 7 of:
  undo run 1)",
    // The person's empty folder comes back, though its own one is another by then.
    R"({ "A/a: A/a", "B/E/", "b: b" }
run 1
  A/a -> C/A/C/new 3
run 2
  b -> B/E/b
run 5 merges B into A
  B/E/b -> A/E/b
run 7 moves a folder
  C -> B
undo run 5
undo run 2
undo run 7)",
    // A folder in a stand-in keeps the name that a person gives it.
    R"({ "B/C/e: B/C/e", "b: b" }
run 1 merges B into A
  B/C/e -> A/C/e
run 3
  b -> B/new 0
undo run 1
by hand: B/C -> B/own 1)",
    // A folder had stepped out of its own way. That name isn't the one of its home.
    R"({ "B/a: B/a" }
run 1 moves a folder
  B -> A/B
run 2 moves a folder
  A/B -> B/B
undo run 1
run 4 moves a folder
  B -> A/B)",
    // A sorted folder gets a new name, and a run makes one with its old name.
    R"({ "B/C/e: B/C/e", "B/a: B/a" }
run 3 moves a folder
  B -> D/B
run 5
  D/B/a -> D/a
run 6
 in D
  D/a -> a (1)
by hand: D -> D by hand
run 7
  D by hand/B/C/e -> D by hand/B/E/e
  D by hand/B/E/e -> D/B/E/e)",
    // The same, and a file that had changed places stays in the renamed one.
    R"({ "B/C/e: B/C/e", "C/d: C/d", "D/C/c: D/C/c" }
run 1
  D/C/c -> A/c
run 3 merges B into D
  B/C/e -> D/C/e
continue run 1
  C/d -> E/d
run 5 moves a folder
  D -> B/C/D
run 7 lets two files change places
 in B/C
  B/C/D/C/e -> B/C/c
continue run 3
  E/d -> B/E/d
by hand: B/C -> B/E/C by hand)",
    // A run is killed that had made a folder anew around one of its own.
    R"({ "A/C/e: A/C/e", "B/a: B/a", "d: d" }
run 1 merges B into E
  B/a -> E/a
undo run 1
continue run 1
  B/a -> A/C/A/a
run 4 moves a folder
  A/C -> E/C
It dies at step 11 of:
  continue run 1
    d -> E/C/A/d
    E/C/A/d -> A/C/A/d
undo one by one)",
    // The person removes a folder that a run has emptied, and another one gets its name.
    R"({ "K/x: K/x", "F/y: F/y" }
run 1
  F/y -> K/y
deletes F
run 2 moves a folder
  K -> F
undo run 1
undo run 2)",
    // A run that goes on is killed before its first move. The person has put its folder elsewhere.
    R"({ "B/C/d: B/C/d", "D/C/c: D/C/c", "E/" }
run 1
  B/C/d -> D/new 1
run 2 moves a folder
  D/C -> A/C
by hand: A/C -> E/C by hand
run 4 merges D into C
  D/new 1 -> C/new 1
It dies at step 4 of:
  continue run 2)",
    // What was at home in a removed folder comes back to one that stands in for it.
    R"({ "A/c: A/c", "C/A/d: C/A/d", "E/" }
run 1 merges A into B/E
  A/c -> B/E/c
run 2
  C/A/d -> C/new 2
deletes C/A
continue run 1
  C/new 2 -> B/E/new 2
deletes C
run 3 moves a folder
  E -> C
undo run 2)",
    // The same, and an undo had made a folder there.
    R"({ "B/C/a: B/C/a", "B/C/e: B/C/e", "D/C/b: D/C/b" }
run 1
  D/C/b -> b
run 3
  B/C/a -> B/E/a
deletes D/C
run 4 merges B into A
  B/C/e -> A/C/e
  B/E/a -> A/E/a
run 5 moves a folder
  D -> B
undo run 3
undo run 5)",
    // A run's folder has gone along with one that got a new name.
    R"({ "B/C/c: B/C/c" }
run 1 merges B into A/C
  B/C/c -> A/C/C/c
run 3
  A/C/C/c -> new 3
run 4
  new 3 -> D/new 0
It dies at step 17 of:
  run 6 moves a folder
    D -> B/D
by hand: B -> B by hand
run 8
 in B by hand/D
  B by hand/D/new 0 -> A/C/C/new 0)",
    // An undone run had removed the person's empty folder. It stays, though another run had made it.
    R"({ "B/E/", "B/a: B/a", "C/a: C/a" }
run 2 merges B into E
  B/a -> E/a
run 3
  C/a -> B/E/a
undo run 2
revert B/E/a to C/a)",
    // A folder gets a new name and a new place, and goes with its run. It comes back under its first name.
    R"({ "B/C/d: B/C/d", "B/E/" }
run 3 moves a folder
  B/E -> B/B
run 4 moves a folder
  B/B -> A
run 5
  B/C/d -> A/new 0
run 6 merges A into B
  A/new 0 -> B/new 0
undo run 4)",
    // An undo makes a folder anew for a file, and nobody had known it by its identity.
    R"({ "B/C/e: B/C/e", "C/A/a: C/A/a" }
run 2 merges C/A into A
  C/A/a -> A/a
run 3 moves a folder
  C -> B/C/C
run 4 moves a folder
  B/C -> C
run 5 merges C into B
  C/e -> B/e
undo run 4
undo run 2
undo run 3)",
    // It had been removed by an undo, and is made anew by another one.
    R"({ "E/", "b: b" }
run 1
  b -> E/new 2
run 2 moves a folder
  E -> D/C/D/E
run 3 moves a folder
  D/C/D -> D/D
run 4 merges D/D/E into B/E
  D/D/E/new 2 -> B/E/new 2
undo run 3
undo run 1)",
    // A merge had removed a run's own empty folders: nobody wants them back.
    R"({ "B/a: B/a", "C/A/a: C/A/a", "a: a" }
run 1
  a -> B/E/D/a
  C/A/a -> C/new 0
run 2 merges B into A
  B/E/D/a -> A/E/D/a
  B/a -> A/a
revert A/E/D/a to a
run 4 moves a folder
  C/A -> B
undo run 2
undo run 4)",
    // A run goes on in the folder that it had met elsewhere.
    R"({ "A/c: A/c", "C/d: C/d" }
run 1
 in C
  A/c -> A/D/c
  A/D/c -> E/new 2
run 2 moves a folder
  C -> A/D
continue run 1
  A/D/d -> B/d)",
    // A file goes on from a folder that stood in for its own.
    R"({ "A/a: A/a", "B/E/", "C/d: C/d", "a: a" }
run 1
  C/d -> D/C/d
deletes C
run 2 moves a folder
  B -> C
run 3
  A/a -> C/new 1
undo run 1
undo run 3
run 4 merges C into D
  C/d -> D/d
continue run 3
  a -> B/new 1
  D/d -> C/E/d
undo run 2
undo run 4)",
    // A run had moved a folder to where the person had deleted theirs.
    R"({ "A/C/a: A/C/a", "C/d: C/d" }
run 2
  A/C/a -> B/E/a
  C/d -> D/d
run 3
  D/d -> D/C/new 0
deletes A/C
run 4 moves a folder
  D/C -> A/C
run 6 moves a folder
  A -> E/A
run 8 merges E/A into D
  E/A/C/new 0 -> D/C/new 0
undo run 2)",
    // An undo has moved the folder, not the person.
    R"({ "b: b" }
run 3
  b -> B/E/b
run 4 moves a folder
 in B/E
  B -> E/B
run 5 merges E into A
  E/B/E/b -> A/B/E/b
run 6 moves a folder
  A/B/E -> E
undo one by one)",
    // Only undos have moved this folder, along with the one that stood in for its own.
    R"({ "B/C/d: B/C/d", "C/A/c: C/A/c", "C/b: C/b", "a: a" }
run 1
  C/b -> C/A/b
run 2 merges C into B/E
  C/A/b -> B/E/A/b
  C/A/c -> B/E/A/c
run 3 moves a folder
  B/C -> C
run 4
  C/d -> d
It dies at step 13 of:
  run 5
    a -> C/a
run 6 merges C into E
  C/a -> E/a
run 7 lets two files change places
  B/E/A/c -> B/E/A/b
run 8
  E/a -> B/E/a (1)
run 9
  B/E/A/b -> C/new 0
run 11
  B/E/a (1) -> C/new 3)",
    // A person gives a name that another folder had for a while.
    R"({ "B/C/d: B/C/d", "E/" }
run 2 moves a folder
  E -> D/C/C/E
by hand: D/C/C -> D/C/C by hand
It dies at step 15 of:
  run 4 moves a folder
    B/C -> C
run 5 moves a folder
  D/C/C by hand -> C by hand
by hand: C by hand -> C by hand by hand
by hand: C -> C by hand)",
    // Two had changed places, and an earlier run had taken one of them from elsewhere.
    R"({ "A/a: A/a", "B/C/d: B/C/d" }
run 2
  B/C/d -> A/new 2
  A/new 2 -> D/new 3
run 4 merges A into B/C
  A/a -> B/C/a
run 5 lets two files change places
 in B
  D/new 3 -> D/new 3 (moving)
  B/C/a -> D/new 3
  D/new 3 (moving) -> B/C/a
It dies at step 6 of:
  put back in B)",
    // An older folder has the place of the one that a merge had removed.
    R"({ "A/C/e: A/C/e", "B/C/d: B/C/d" }
run 3 merges B into C/A
  B/C/d -> C/A/C/d
run 9 moves a folder
  A -> B
It dies at step 13 of:
  revert C/A/C/d to B/C/d
    to B/C/d
  which had ended before)",
    // A file is at home only as long as another folder stands in for its own.
    R"({ "A/a: A/a" }
run 2
  A/a -> C/A/a
run 3
  C/A/a -> A/a
by hand: A/a -> C/A/a
deletes A
run 4 moves a folder
  C/A -> A
undo run 2)",
    // An undo makes a folder anew at home that had lain in another one for a while.
    R"({ "A/C/a: A/C/a", "C/A/a: C/A/a", "C/A/d: C/A/d" }
run 1 merges C/A into A
  C/A/a -> A/a
  C/A/d -> A/d
deletes C
run 2 moves a folder
  A/C -> C
revert A/d to C/A/d
  to C/A/d
run 4
  C/A/d -> C/d
deletes C/A
undo run 2
undo run 1)",
    // A revert leads back to the folder that the file had left later than its first.
    R"({ "B/C/c: B/C/c", "C/d: C/d" }
run 1 lets two files change places
  C/d -> C/d (moving)
  B/C/c -> C/d
  C/d (moving) -> B/C/c
run 2 moves a folder
  C -> B/E/C
run 3 merges B into E
  B/E/C/d -> E/E/C/d
revert E/E/C/d to B/E/C/d
  to B/E/C/d)",
    // A run that went on, and was killed, had made anew what was there when it began.
    R"({ "A/a: A/a", "C/d: C/d", "E/", "a: a" }
run 1
  a -> E/a
run 6 merges E into A
  E/a -> A/new 2
It dies at step 6 of:
  continue run 1
    C/d -> E/d
undo run 6
undo run 1)",
    // A folder of a run that a person had moved, and an undo has taken back, goes with its run.
    R"({ "D/c: D/c", "a: a", "b: b" }
run 1
  a -> T/a
  b -> U/b
run 2 moves a folder
  T -> U/T
by hand: U/T -> D/T
undo run 2
undo run 1)",
    // A person drags a run's folder, and the next run works in it.
    R"({ "B/E/", "C/A/a: C/A/a" }
run 1
  C/A/a -> D/a
by hand: D -> B/E/D
run 5 lets two files change places
  B/E/D/a -> B/C/a)",
    // The same, and two files have changed places by hand.
    R"({ "A/a: A/a", "A/c: A/c", "b: b" }
run 2 lets two files change places
  A/c -> A/c (moving)
  A/c (moving) -> B/C/e
run 3
  b -> A/B/b
  A/a -> B/A/a
by hand: A/B/b <-> B/C/e
by hand: A/B -> B/A/B)",
    // They drag it after a kill.
    R"({ "A/C/e: A/C/e", "B/C/d: B/C/d", "a: a" }
It dies at step 14 of:
  run 2
    B/b -> b
    A/C/e -> B/C/e
    B/C/d -> B/C/B/d
run 3
  a -> B/C/B/new 1
by hand: B/C/B -> A/B)",
    // They drag it, and the undo of its run dies halfway.
    R"({ "M/m: M/m", "a: a", "b: b", "c: c", "d: d" }
run 1
  a -> T/a
  b -> T/b
  c -> T/c
  d -> T/d
by hand: T -> M/T
It dies at step 8 of:
  undo run 1
undo run 1)",
    // They drag it on from where another run had moved it, and the first run is undone first.
    R"({ "C/c: C/c", "M/m: M/m", "a: a" }
run 1
  a -> T/a
run 2 moves a folder
  T -> C/T
by hand: C/T -> M/T
undo run 1
undo run 2)",
    // Files are back in a folder that has just gone home itself, when the program dies.
    R"({ "A/1: A/1", "A/2: A/2", "A/3: A/3", "B/b: B/b" }
run 1 moves a folder
  A -> B/A
run 2
  B/A/1 -> F/1
  B/A/2 -> F/2
  B/A/3 -> F/3
It dies at step 8 of:
  put everything back)",
    // A person drags the folder that a run had made just before the program died.
    R"({ "A/a: A/a", "B/C/d: B/C/d", "E/" }
It dies at step 11 of:
  run 1
    A/a -> new 2
    B/C/d -> D/new 3
by hand: D -> E/D
run 4 moves a folder
  E/D -> D)",
    // A run makes a folder, and removes it again, where the person's own had been.
    R"({ "A/a: A/a", "B/C/e: B/C/e", "b: b" }
run 1
  A/a -> B/A/new 0
by hand: A -> B/C/own 1
continue run 1
  b -> A/b
  A/b -> B/b)",
    // A folder that had stepped aside was removed then. It comes back under its own name.
    R"({ "B/C/e: B/C/e", "D/C/a: D/C/a" }
run 2 merges B/C into B/E
  B/C/e -> B/E/e
run 5 merges D into B
  D/C/a -> B/C/a
run 6 moves a folder
  B -> D
undo run 5)",
    // A run goes on and dies: it had led to another folder of that name before.
    R"({ "A/C/a: A/C/a", "A/c: A/c", "b: b" }
run 1 moves a folder
  A -> E/A
It dies at step 13 of:
  continue run 1
    E/A/C/a -> a
    a -> A/C/a
run 4
  b -> A/new 0
undo run 1
undo run 4
undo run 1)",
    // An empty folder of the person comes back while another one stands in for the one around it, and goes
    // on to its own place.
    R"({ "A/C/a: A/C/a", "B/E/", "B/a: B/a", "B/e: B/e" }
run 1
  A/C/a -> B/E/a
  B/a -> E/a
run 2 merges B/E into A/C
  B/E/a -> A/C/a
run 3
  E/a -> a (1)
  a (1) -> B/E/new 2
  b -> A/C/b
run 5 merges B into A
  B/E/new 2 -> A/E/new 2
  B/e -> A/e
run 6 moves a folder
  E -> B
undo run 1
undo run 5
undo run 6)",
    // Also if the folder in which it was made is elsewhere by now.
    R"({ "A/C/a: A/C/a", "B/C/d: B/C/d" }
run 1 moves a folder
  B -> E/B
run 2
  A/C/a -> B/E/new 1
run 4 lets two files change places
  E/B/C/d -> E/B/C/d (moving)
  E/B/C/d (moving) -> B/E/new 1
undo run 2
by hand: B/E -> E/E
by hand: B -> E/B/B)",
    // A folder that the person has moved is looked for though one of a run has had its place, and another
    // name
    // since.
    R"({ "A/a: A/a", "A/c: A/c", "B/C/d: B/C/d" }
run 1
  A/c -> B/C/B/new 3
by hand: A -> B/C/own 1
run 2 moves a folder
  B/C -> A/C
by hand: A -> A by hand 1
undo run 2
by hand: B/C -> B/own 2
undo run 1)",
    // An empty folder of a run goes, though it lies elsewhere and nothing is left to take out of it.
    R"({ "A/C/a: A/C/a", "A/c: A/c", "B/a: B/a" }
run 2
  A/c -> A/C/B/c
  A/C/a -> a
run 3
  A/C/B/c -> E/c
by hand: A/C/B -> B/B
revert E/c to A/c
  to A/c
deletes A/C)",
    // It goes with the last file that a person had put there, too.
    R"({ "A/c: A/c", "B/b: B/b", "C/d: C/d", "D/C/e: D/C/e" }
run 1
  A/c -> B/c
run 2
  D/C/e -> E/D/e
run 3 merges E into B
  E/D/e -> B/D/e
by hand: B/c <-> B/D/e
by hand: B/D -> C/D
undo run 3)",
    // The person renames a folder, another one gets its place, and they rename one in the first.
    R"({ "A/c: A/c", "B/C/e: B/C/e", "B/a: B/a", "b: b" }
run 1
  B/C/e -> B/e
  B/a -> B/A/a
by hand: B -> A/own 1
run 3
  b -> B/b
  A/own 1/A/a -> A/own 1/a
by hand: A/own 1/C -> A/own 1/own 2)",
    // An empty folder of the person's own has the place of one that a run had made, and another removed.
    R"({ "a: a", "b: b", "B/c: B/c" }
run 1
  a -> A/a
  b -> A/b
run 2 merges A into B/A
  A/a -> B/A/a
  A/b -> B/A/b
makes A
undo run 1)",
    // Or that of their first one. It gets another name, and what had lain in the first one goes home.
    R"({ "A/a: A/a", "b: b" }
run 1 merges A into B
  A/a -> B/a
makes A
run 2
  b -> A/b
by hand: A -> mine)",
    // After a kill an empty folder goes, and the file's own undo makes it again.
    R"({ "A/c: A/c", "B/a: B/a", "a: a" }
It dies at step 11 of:
  run 1
    B/a -> A/B/a
    A/B/a -> a
revert a (1) to A/B/a
run 2
  A/B/a -> e)",
    // Of two folders that had one place, the file's own comes back with it.
    R"({ "A/C/a: A/C/a", "A/a: A/a", "E/" }
run 1 merges A/C into B/E
  A/C/a -> B/E/a
run 2 moves a folder
  E -> A/C
run 3 merges A into B/E
  A/a -> B/E/a (1)
revert B/E/a to A/C/a)",
    // A run has made another one in the place of the person's own empty one, and leaves it.
    R"({ "B/E/", "B/d: B/d" }
run 1 merges B into A/C
  B/d -> A/C/d
run 2
  A/C/d -> B/E/d
revert B/E/d to B/d)",
    // The person's own folder stands in for a private one, and has the name of one that the run makes later.
    R"({ "B/C/d: B/C/d", "E/", "a: a" }
run 1
  a -> E/a
run 2 merges E into B
 in B/E
  E/a -> B/a (1)
run 3 moves a folder
  B -> E
  E/C -> E/E/C
continue run 2
  E/E/C/d -> B/C/new 2
undo run 2)",
    // A stopped undo has brought only a folder back, into which the run then goes on.
    R"({ "A/a: A/a", "B/C/e: B/C/e", "B/a: B/a" }
run 1 merges B into A
  B/C/e -> A/C/e
  B/a -> A/a (1)
undo run 1
  (to be stopped at step 2)
continue run 1
  A/a -> B/a
by hand: B -> own 1)",
    // An undo brings another one back in the place of the person's private one.
    R"({ "B/E/", "B/a: B/a", "a: a" }
run 1 merges B into C
  B/a -> C/a
run 2
  a -> B/E/a
run 3 merges B/E into E
  B/E/a -> E/a
undo run 3)",
    // A person has put it into a folder that Quorva doesn't know, in one that has the place of its own.
    R"({ "B/C/e: B/C/e", "D/C/c: D/C/c" }
run 1
  D/C/c -> D/c
deletes D/C
by hand: D/c -> B/C/c
deletes D
run 3 moves a folder
 in E
  B -> D
undo run 1
undo run 3)",
    // The person's own folder has the place of a private one, and keeps its rights.
    R"({ "A/C/c: A/C/c", "A/a: A/a", "B/E/" }
run 2
  A/C/c -> B/C/c
run 3 merges A into B/E
  A/a -> B/E/a
run 4 moves a folder
  B/E -> A
run 6 merges A into D
  A/a -> D/a
undo run 2
undo run 6)",
    // A single file's undo dies before it has moved anything.
    R"({ "A/c: A/c", "B/C/d: B/C/d", "B/E/" }
run 2 moves a folder
  A -> B/E/A
run 3 merges B/E into B/C
  B/E/A/c -> B/C/A/c
run 4 moves a folder
  B/C -> B/E/C
It dies at step 6 of:
  revert B/E/C/A/c to B/E/A/c
by hand: B/E -> B/E by hand
undo run 4
undo run 3
undo run 2)",
    // Two files have changed names in a folder that a single file's undo had made again.
    R"({ "C/A/a: C/A/a", "b: b" }
run 2
  C/A/a -> C/a
  C/a -> B/C/a
  B/C/a -> E/a
  b -> E/b
deletes C/A
deletes C
revert E/a to C/a
by hand: C/a <-> E/b
run 6
  E/b -> b)",
    // Two files have changed names where a person had dragged one of them.
    R"({ "B/C/d: B/C/d", "a: a" }
run 1
  B/C/d -> C/d
by hand: C/d -> B/d
by hand: C -> B/C/C
run 2 lets two files change places
  a -> a (moving)
  a (moving) -> A/a
  A/a -> B/a
run 5 moves a folder
  B -> C
by hand: C/d <-> C/a
undo run 5
undo run 1)",
    // Undone while it was gone, a folder comes back under a name that a run had given it once.
    R"({ "A/a: A/a" }
run 1 moves a folder
  A -> D
run 3 moves a folder
  D -> C/D
run 4 moves a folder
  C/D -> C/A
run 5 merges C into E
  C/A/a -> E/A/a
undo run 4
undo run 5
undo run 3
undo run 1)",
    // The same, and another of its moves was taken back with that.
    R"({ "A/a: A/a" }
run 1 moves a folder
  A -> D
run 3 moves a folder
  D -> C/D
run 4 moves a folder
  C/D -> C/A
run 5 merges C into E
  C/A/a -> E/A/a
undo run 3
undo run 5
undo run 1)",
    // A person has swapped back two names, and a dead run had gone on since.
    R"({ "A/C/a: A/C/a", "B/b: B/b", "B/d: B/d" }
run 1
  B/b -> b
  A/C/a -> A/C/new 0
run 2 lets two files change places
  A/C/new 0 -> A/C/new 0 (moving)
  B/d -> A/C/new 0
  A/C/new 0 (moving) -> B/d
by hand: A/C/new 0 <-> B/d
run 3 merges A into E
  A/C/new 0 -> E/C/new 0
It dies at step 5 of:
  continue run 2
    b -> E/b)",
    // A person has swapped two names, twice.
    R"({ "C/A/c: C/A/c", "a: a" }
run 1
  a -> E/C/a
  E/C/a -> C/A/D/a
run 2 lets two files change places
  C/A/c -> C/A/c (moving)
  C/A/D/a -> C/A/c
  C/A/c (moving) -> C/A/D/a
by hand: C/A/c <-> C/A/D/a
undo run 2
run 3
  C/A/c -> D/C/c
  D/C/c -> C/A/c
by hand: C/A/D/a <-> C/A/c)",
    // A single file's undo has made a moved folder again in one that stood in for its own.
    R"({ "B/b: B/b" }
run 1 moves a folder
  B -> A/C
run 2 merges A into C
  A/C/b -> C/C/b
run 3 moves a folder
  C/C -> A
revert A/b to A/C/b
run 6 merges A/C into D/B
  A/C/b -> D/B/b
undo run 1)",
    // A copy that was home already, in a folder with the place of its own, goes on to that one.
    R"({ "A/c: A/c", "B/b: B/b" }
run 1 merges A into B
  A/c -> B/c
run 2 moves a folder
  B -> A
writes . anew
undo run 1
undo run 2)",
    // It was copied after the undo that had found it at home.
    R"({ "A/a: A/a", "A/c: A/c", "B/a: B/a", "B/d: B/d" }
run 1 merges A into B
  A/a -> B/a (1)
  A/c -> B/c
run 2 moves a folder
  B -> A
undo run 1
writes . anew
undo run 2
undo run 1)",
    // A run has made a folder again that had gone with an undone one, and all was copied since.
    R"({ "A/a: A/a", "B/b: B/b", "b: b" }
run 1
  b -> D/b
undo run 1
run 2 moves a folder
  A -> D/A
writes . anew)",
    // A file stays where nobody looks for it, as its run had worked in another folder. Activity names it.
    R"({ "B/C/e: B/C/e", "D/C/b: D/C/b" }
run 1
 in D/C
  B/C/e -> D/new 3
by hand: D -> by hand
makes D
puts B/C/e
undo run 1)",
    // A run makes the person's private folder anew, and dies before it has noted which one that is.
    R"({ "A/a: A/a", "B/E/", "B/a: B/a" }
run 1 merges B into C
  B/a -> C/a
It dies at step 11 of:
  run 2
    A/a -> B/E/a
run 3 moves a folder
  A -> B/E/A)",
    // The same where it had lain in a folder that an undo has removed since, and the run goes on.
    R"({ "B/C/a: B/C/a", "B/E/", "C/A/a: C/A/a", "d: d" }
run 1
  d -> B/E/d
run 4 merges B into E
  B/C/a -> E/C/a
  B/E/d -> E/E/d
run 5 moves a folder
  E/C -> B/E
undo run 5
It dies at step 10 of:
  continue run 1
    C/A/a -> B/E/a)",
};

TEST_F(RandomUndoTest, WhatOnceWentWrong) {
  is_hard_ = true;
  play_stories({std::begin(kStories), std::end(kStories)});
}

TEST_F(RandomUndoTest, EveryFileComesHome) {
  play_all([&] { play(); });
}

TEST_F(RandomUndoTest, EveryFileAndFolderComesHomeWhenMoreGoesWrong) {
  is_hard_ = true;
  play_all([&] { play(); });
}

TEST_F(RandomUndoTest, EveryFileComesHomeWhereFoldersKeepChangingPlaces) {
  moves_folders_ = true;
  play_all([&] { play(); });
}

TEST_F(RandomUndoTest, NothingIsLostThoughAPersonMovesThingsMeanwhile) {
  is_hard_ = touches_things_ = true;
  play_all([&] { play(); });
}

TEST_F(RandomUndoTest, EveryFileComesHomeInACopyOfAll) {
  writes_anew_ = true;
  play_all([&] { play(); });
}

TEST_F(RandomUndoTest, ADamagedLedgerLosesNoFileAndRefusesNoUndo) {
  is_hard_ = true;
  play_all([&] { play_with_damage(); });
}

}  // namespace
}  // namespace quorva
