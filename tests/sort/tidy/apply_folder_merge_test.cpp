/*
 * Merges clusters of folders into one folder each with apply_consolidation_plan(), on real files
 * and a real database, and undoes the merge to get the former tree back. Many tests write each
 * file's own path into it, so that tree() shows both where a file lies and where it came from. The
 * later tests refuse the merge or break it off at one step after another, then count the files and
 * undo what was done.
 */
#include "sort/tidy/apply_folder_merge.h"

#include <gmock/gmock.h>

#include "bridge/command_table.h"
#include "db/ledger/session_history.h"
#include "db/settings.h"
#include "files/backup/backups.h"
#include "files/move/running_operations.h"
#include "sort/tidy/folder_clusters.h"
#include "tests/disk_trouble.h"
#include "tests/history/undo_test_base.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class ApplyFolderMerge : public UndoTestBase {
 protected:
  // The first is the one that stays.
  FolderCluster cluster(const std::vector<std::string>& names) {
    FolderCluster cluster;
    for (const std::string& name : names) cluster.folders.push_back(folder / name);
    return cluster;
  }
  ConsolidationResult merge(std::vector<FolderCluster> clusters, std::optional<std::string> session = {},
                            const std::vector<Watcher>& watchers = {}) {
    return apply_consolidation_plan(*db, {std::move(clusters)}, folder, watchers, session);
  }
  // Turns the JSON of a RecordError back into its fields. When the merge succeeds, the result is a
  // default ConsolidationError, whose empty step tells the two apart.
  ConsolidationError refusal(const std::vector<FolderCluster>& clusters,
                             std::optional<std::string> session = {}) {
    try {
      merge(clusters, session);
    } catch (const RecordError& error) {
      return json::from_json<ConsolidationError>(error.json);
    }
    return {};
  }
  static uint64_t count_files(const fs::path& folder) {
    return std::ranges::count_if(fs::recursive_directory_iterator(folder),
                                 [](const fs::directory_entry& entry) { return entry.is_regular_file(); });
  }
};

TEST_F(ApplyFolderMerge, FoldersBecomeOneAndComeApartAgain) {
  for (const char* file : {"Bills/a", "Bills (2)/a", "Bills (2)/in/b", "Bills (2)/.c", "Bill/d"})
    put(file, file);
  // Both folders vanish in the merge, so their permissions have to be carried over to Bills/in and
  // brought back by the undo.
  for (const char* each : {"Bill", "Bills (2)/in"}) fs::permissions(folder / each, fs::perms(0700));
  const std::vector<std::string> before = tree();
  const ConsolidationResult result = merge({cluster({"Bills", "Bills (2)", "Bill"})});
  // Bills/a is taken already, so the second "a" becomes "a (1)". Four files move, and the three
  // folders that go are Bills (2), Bills (2)/in and Bill.
  EXPECT_THAT(tree(), ElementsAre("Bills/.c: Bills (2)/.c", "Bills/a (1): Bills (2)/a", "Bills/a: Bills/a",
                                  "Bills/d: Bill/d", "Bills/in/b: Bills (2)/in/b"));
  EXPECT_EQ(result.status_message, "Consolidated 1 folder cluster: 4 files moved, 3 empty folders removed.");
  EXPECT_EQ(list_session_operations(db, *result.session_id).at(0).operation_type, "consolidate");
  EXPECT_EQ(list_backups().backups.size(), 1);
  EXPECT_EQ(fs::status(folder / "Bills/in").permissions(), fs::perms(0700));

  EXPECT_EQ(undo(*result.session_id).files_restored, 4);
  EXPECT_EQ(tree(), before);
  for (const char* each : {"Bill", "Bills (2)/in"})
    EXPECT_EQ(fs::status(folder / each).permissions(), fs::perms(0700));
}

TEST_F(ApplyFolderMerge, FoldersInMergedFoldersGoToTheirLastPlace) {
  for (const char* file : {"Work/Photo/1", "Work/Photos/2", "Works/Photos/3", "Work/4"}) put(file, file);
  const std::vector<std::string> before = tree();
  const FolderCluster outer = cluster({"Works", "Work"});
  const FolderCluster inner = cluster({"Work/Photos", "Work/Photo"});
  // Work/Photo/1 is concerned by both clusters: one leads it to Work/Photos, the other takes Work
  // into Works. Whichever comes first, it must end in Works/Photos.
  for (const auto& clusters : {std::vector{outer, inner}, std::vector{inner, outer}}) {
    const ConsolidationResult result = merge(clusters);
    EXPECT_THAT(tree(), ElementsAre("Works/4: Work/4", "Works/Photos/1: Work/Photo/1",
                                    "Works/Photos/2: Work/Photos/2", "Works/Photos/3: Works/Photos/3"));
    undo(*result.session_id);
    EXPECT_EQ(tree(), before);
  }
}

TEST_F(ApplyFolderMerge, WhatMustStayWholeStaysWhereItIs) {
  for (const char* file :
       {"A/a", "B/b", "B/repository/.git/HEAD", "B/repository/x", "B/x.app/y", "B/_Duplicates/z",
        "A/project/.git/HEAD", "B/project/x", "B/odd \xff/x", "B/odd \xff"}) {
    // The last name is by then the folder of the file before it, so it is passed over.
    if (!fs::exists(folder / file)) put(file, "");
  }
  fs::create_symlink("b", folder / "B/link");
  merge({cluster({"A", "B"})});
  // Only B/b moves. B/project/x stays too, since A/project is a repository and must not receive
  // foreign files.
  EXPECT_THAT(tree(),
              ElementsAre("A/a: ", "A/b: ", "A/project/.git/HEAD: ", "B/_Duplicates/z: ", "B/odd \xff/x: ",
                          "B/project/x: ", "B/repository/.git/HEAD: ", "B/repository/x: ", "B/x.app/y: "));
  EXPECT_TRUE(fs::is_symlink(folder / "B/link"));
}

TEST_F(ApplyFolderMerge, AWatchedFolderStaysWhenItIsEmpty) {
  for (const char* file : {"Bills/a", "Bill/in/b", "Bill/c"}) put(file, "");
  // Bill/in is the one folder removed. Bill is just as empty but is watched, and a watcher would
  // lose its folder.
  EXPECT_EQ(merge({cluster({"Bills", "Bill"})}, {}, {{folder / "Bill", "Bill", true}}).folders_removed, 1u);
  EXPECT_THAT(tree(), ElementsAre("Bill/", "Bills/a: ", "Bills/c: ", "Bills/in/b: "));
}

TEST_F(ApplyFolderMerge, AFileThatNobodyCanReadStaysInItsFolder) {
  for (const char* file : {"Bills/a", "Bill/b", "Bill/locked"}) put(file, file);
  const std::vector<FolderCluster> clusters{cluster({"Bills", "Bill"})};
  // A file is moved only once it has a backup, so the unreadable one stays while its neighbour "b"
  // goes.
  DiskTrouble disk({.locked = "locked"});
  const ConsolidationResult result = merge(clusters);
  EXPECT_THAT(tree(), ElementsAre("Bill/locked: Bill/locked", "Bills/a: Bills/a", "Bills/b: Bill/b"));
  EXPECT_THAT(texts(result.not_moved),
              ElementsAre("\"locked\": no backup could be made of it (Permission denied)"));

  const ConsolidationResult again = merge(clusters);  // Now there is nothing else.
  EXPECT_THAT(again.not_moved, testing::SizeIs(1));
  // With nothing moved, no entry of history is left behind.
  EXPECT_EQ(again.session_id, std::nullopt);
}

TEST_F(ApplyFolderMerge, NoFolderElsewhereIsTouched) {
  for (const char* file : {"A/1", "A/in/2", "x.app/3", "repository/.git/HEAD", "repository/Docs/4",
                           "_Duplicates/B/5", "../outside/6", "../.config/7", "Tool/lib/tool.so"}) {
    put(file, file);
  }
  // By its path the door lies in the folder, but it leads outside.
  fs::create_directory_symlink(sandbox_ / "outside", folder / "door");
  const std::vector<std::string> before = tree();
  FolderCluster no_choice = cluster({"A", "A/in"});
  // The cluster has two folders, so index 2 points behind the last one.
  no_choice.canonical_index = 2;
  // Each cluster here has something against it: a folder outside or behind a link, one folder
  // within the other or named twice, a package, a repository, set-aside duplicates, a program, a
  // missing folder, the searched folder itself, or an index out of range.
  const ConsolidationResult result =
      merge({cluster({"A", "../outside"}), cluster({"../outside", "A"}), cluster({"A", "door"}),
             cluster({"A", "A/in"}), cluster({"A/in", "A"}), cluster({"A", "A"}), cluster({"A", "x.app"}),
             cluster({"A", "repository/Docs"}), cluster({"A", "_Duplicates/B"}), cluster({"A", "Tool"}),
             cluster({"Tool", "A"}), cluster({"gone", "A"}), cluster({"A", "gone"}), cluster({".", "A"}),
             no_choice});
  EXPECT_EQ(result.status_message, "No files to consolidate.");
  EXPECT_EQ(result.session_id, std::nullopt);
  EXPECT_EQ(tree(), before);
  EXPECT_EQ(sandbox_.read("outside/6"), "../outside/6");
  EXPECT_THAT(list_sort_history(db, {}), IsEmpty());
}

TEST_F(ApplyFolderMerge, GoesOnWithAnEntryOfHistory) {
  for (const char* file : {"A/1", "B/2", "3"}) put(file, file);
  // The sort puts "3" into B and the merge takes it on to A. Since both share one session, a
  // single undo brings it back to the top.
  const std::string session = sort({{"3", "B/3"}});
  EXPECT_EQ(merge({cluster({"A", "B"})}, session).session_id, session);
  // A session that is passed in is returned even when there is nothing to merge.
  EXPECT_EQ(merge({}, session).session_id, session);
  EXPECT_THAT(tree(), ElementsAre("A/1: A/1", "A/2: B/2", "A/3: 3"));
  undo(session);
  EXPECT_THAT(tree(), ElementsAre("3: 3", "A/1: A/1", "B/2: B/2"));
}

TEST_F(ApplyFolderMerge, ARefusalChangesNothing) {
  for (const char* file : {"A/1", "B/2"}) put(file, file);
  const std::vector<FolderCluster> plan{cluster({"A", "B"})};
  EXPECT_EQ(refusal(plan, "unknown").step, "session");
  {
    // The undo run is held until the end of this block. The refusals further down get past the
    // "start" step because it has ended.
    const auto undoing = begin_undo_run(*db, UndoKind::kSession, "", {});
    const ConsolidationError refused = refusal(plan);
    EXPECT_EQ(refused.step, "start");
    EXPECT_THAT(refused.message.text, HasSubstr("Nothing was changed."));
  }
  // A file where the backup folder belongs makes the backup fail before anything is moved.
  sandbox_.write(".quorva/backups", "no folder");
  const ConsolidationError refused = refusal(plan);
  EXPECT_EQ(refused.step, "backup");
  EXPECT_EQ(refused.session_id, std::nullopt);
  EXPECT_EQ(refused.planned, 1);
  EXPECT_THAT(tree(), ElementsAre("A/1: A/1", "B/2: B/2"));
  EXPECT_THAT(list_sort_history(db, {}), IsEmpty());
}

TEST_F(ApplyFolderMerge, AMergeThatCannotBeginLeavesEmptyFoldersToo) {
  // "x" is a file in A and a folder in B, so B/x/1 would need a folder where the file lies.
  // B/empty must survive too, although a merge that worked would clear it away.
  put("A/x", "a file here");
  put("B/x/1", "a folder there");
  fs::create_directory(folder / "B/empty");
  const std::vector<std::string> before = tree();
  const ConsolidationError failure = refusal({cluster({"A", "B"})});
  EXPECT_EQ(failure.message.text, "Failed to merge " + (folder / "B/x/1").native() + ": Not a directory");
  EXPECT_EQ(failure.files_moved, 0);
  EXPECT_EQ(failure.session_id, std::nullopt);
  EXPECT_EQ(tree(), before);
  EXPECT_THAT(list_backups().backups, IsEmpty());
}

TEST_F(ApplyFolderMerge, AFailureAtAnyMomentIsToldAndLosesNothing) {
  // Each round lets a later disk step fail with ENOSPC. The loop ends with the first round in
  // which the merge finished before the failure came.
  for (int step = 1;; ++step) {
    SCOPED_TRACE(step);
    fs::remove_all(folder);
    for (const char* file : {"A/1", "B/1", "B/in/2"}) put(file, file);
    const std::vector<std::string> before = tree();
    ConsolidationError failure;
    bool came = false;
    {
      DiskTrouble full({}, step, ENOSPC);
      failure = refusal({cluster({"A", "B"})});
      came = full.came();
    }
    if (!came) break;
    EXPECT_EQ(count_files(folder), 3);
    // The tree is unchanged exactly when an error was told and it counts no moved file. An empty
    // step means that the merge got through in spite of the failure.
    EXPECT_NE(tree() == before, failure.step.empty() || failure.files_moved > 0u);
    start_again();
    if (const auto session = list_undoable_sessions(db)) undo(session->id);
    EXPECT_EQ(tree(), before);
    // Otherwise the next round could find this round's session and undo that one.
    Connection(db).batch("DELETE FROM sort_sessions");
  }
}

TEST_F(ApplyFolderMerge, WhateverStepItDiesAtTheFoldersComeApartAgain) {
  for (int step = 1;; ++step) {
    SCOPED_TRACE(step);
    fs::remove_all(folder);
    for (const char* file : {"A/1", "B/1", "B/in/2"}) put(file, file);
    const std::vector<std::string> before = tree();
    const bool died = dies_at(step, {}, [&] {
      db = Database::open(sandbox_ / "quorva.db", {});
      merge({cluster({"A", "B"})});
    });
    start_again();
    EXPECT_EQ(count_files(folder), 3);
    if (const auto session = list_undoable_sessions(db)) undo(session->id);
    EXPECT_EQ(tree(), before);
    Connection(db).batch("DELETE FROM sort_sessions");
    // Checked last, so that the round in which the merge runs to its end is undone and compared as
    // well.
    if (!died) break;
  }
}

}  // namespace
}  // namespace quorva
