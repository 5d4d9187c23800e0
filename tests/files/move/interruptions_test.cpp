// What lies on the disk when the program dies, or the disk fails, at any step.
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/xattr.h>

#include <fstream>
#include <string>
#include <vector>

#include "files/backup/backup_restore.h"
#include "files/backup/backups.h"
#include "files/backup/presort_backup.h"
#include "files/move/move.h"
#include "files/move/new_file.h"
#include "files/read/walk.h"
#include "os/file_facts.h"
#include "tests/disk_trouble.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;
using testing::AnyOf;
using testing::ElementsAre;

// The tests on dying and on failing run through each of these, so a new kind is covered by both as
// soon as it stands here.
constexpr DiskKind kDisks[] = {
    {},
    {.lacks_careful_renames = true},
    {.has_two_volumes = true},
    {.has_two_volumes = true, .lacks_unnamed_files = true},
    {.has_two_volumes = true, .lacks_careful_renames = true, .lacks_unnamed_files = true},
};

// A file on its way from "here" to "there".
struct Journey {
  // Apart from the other sandbox, so that what the app keeps under HOME doesn't turn up in
  // files(), which walks only the other one.
  Sandbox home;
  Sandbox sandbox;
  fs::path source = sandbox.write("here/a", "mine");
  fs::path destination = sandbox / "there/a";

  Journey() {
    // Set before any move, and replaced for each journey, so no round sees what an earlier one
    // left in its home.
    setenv("HOME", home.path().c_str(), 1);
    fs::create_directory(sandbox / "there");
    setxattr(source.c_str(), "user.tag", "red", 3, 0);  // While it can be written to.
    fs::permissions(source, fs::perms(0440));
    fs::last_write_time(source, fs::file_time_type::clock::now() - std::chrono::hours(1000));
    // Comes after the time was set back, because is_as_before() compares against this value.
    facts = *file_facts(source);
  }

  // Every file with what it holds; "mine" only when its rights, its time and its tag are also as they were.
  std::vector<std::string> files() const {
    std::vector<std::string> found;
    walk(sandbox.path(), {}, [&](const WalkEntry& entry) {
      // The folders "here" and "there" would otherwise be entries too, and the lists expect a
      // single one.
      if (entry.kind != FileKind::kFile) return WalkStep::kOn;
      const std::string name = entry.path.lexically_relative(sandbox.path());
      const std::string content = sandbox.read(name);
      // Content alone is not enough: a copy that lost its rights, time or tag is listed as
      // "changed mine" and matches nothing.
      const bool is_mine = content == "mine" && is_as_before(entry.path);
      found.push_back(name + ": " + (is_mine ? content : "changed " + content));
      return WalkStep::kOn;
    });
    return found;
  }

  bool is_as_before(const fs::path& path) const {
    char tag[3] = {};
    struct stat now {};
    // The tag is stored without a closing zero, so its length of 3 is checked and also given to
    // the string_view.
    return stat(path.c_str(), &now) == 0 && (now.st_mode & 07777) == 0440 &&
           file_facts(path)->modified == facts.modified &&
           getxattr(path.c_str(), "user.tag", tag, sizeof tag) == 3 && std::string_view(tag, 3) == "red";
  }

  FileFacts facts;
};

TEST(InterruptionsTest, AFileIsNeverLostDoubledOrCutWhenTheProgramDies) {
  for (const DiskKind& disk : kDisks) {
    for (int step = 1;; ++step) {
      Journey journey;
      // Taken before the move, since the cleanup is told from when on the move can have left
      // something.
      const WallTime planned = wall_now();
      const bool died =
          dies_at(step, disk, [&] { (void)move_file_with_retry(journey.source, journey.destination); });
      // As the next start does it for a file that still lies at its old place.
      if (fs::exists(journey.source)) {
        // The same kind of disk as before, but without a step at which it fails, so the cleanup
        // itself runs undisturbed.
        const DiskTrouble as_before(disk);
        EXPECT_FALSE(clean_up_unfinished_move(journey.source, journey.destination, planned));
      }
      // Takes no folder, unlike the cleanup above. It runs also when the source is gone, and
      // before the files are counted.
      remove_left_partial_files();
      // Each list has exactly one entry, so a lost file, a second copy and a leftover all fail
      // here.
      EXPECT_THAT(journey.files(), AnyOf(ElementsAre("here/a: mine"), ElementsAre("there/a: mine")))
          << "step " << step;
      // The loop ends with the first round that survives; only that one must have the file at its
      // new place.
      if (died) continue;
      EXPECT_THAT(journey.files(), ElementsAre("there/a: mine"));
      break;
    }
  }
}

TEST(InterruptionsTest, WhatWasThereBeforeTheMoveStays) {
  Journey journey;
  fs::copy(journey.source, journey.destination);
  // The plan is put five seconds after the copy, so the file at the destination is clearly older
  // than the move.
  EXPECT_FALSE(
      clean_up_unfinished_move(journey.source, journey.destination, wall_now() + std::chrono::seconds(5)));
  EXPECT_TRUE(fs::exists(journey.destination));
}

TEST(InterruptionsTest, WhatThePersonCopiesAfterTheProgramDiedStays) {
  Journey journey;
  // Here the copy is younger than the plan, just as the leavings of a move would be. Its time
  // alone can't tell the two apart, yet it must stay.
  const WallTime planned = wall_now();
  fs::copy(journey.source, journey.destination);
  EXPECT_FALSE(clean_up_unfinished_move(journey.source, journey.destination, planned));
  EXPECT_TRUE(fs::exists(journey.destination));
}

TEST(InterruptionsTest, AFileStaysWhereItIsWhenTheDiskFails) {
  // All kinds of disk, with no cleanup before the check: when the move returns an error, it must
  // have removed its own traces.
  for (const DiskKind& disk : kDisks) {
    for (const int error : {ENOSPC, EIO, EACCES}) {
      for (int step = 1;; ++step) {
        // A new journey for each step, as the one before may already have been moved.
        Journey journey;
        DiskTrouble trouble(disk, step, error);
        const std::error_code result = move_file_with_retry(journey.source, journey.destination);
        EXPECT_THAT(journey.files(), ElementsAre(result ? "here/a: mine" : "there/a: mine"))
            << "step " << step << ": " << result.message();
        // No trouble came, so the move has fewer steps than this and later rounds would only
        // repeat it.
        if (!trouble.came()) break;
      }
    }
  }
}

TEST(InterruptionsTest, ABusyFileIsTriedAgain) {
  Journey journey;
  DiskTrouble trouble({}, 1, EBUSY);
  // False is an error code of zero: one busy answer must not reach the caller.
  EXPECT_FALSE(move_file_with_retry(journey.source, journey.destination));
  EXPECT_THAT(journey.files(), ElementsAre("there/a: mine"));
}

TEST(InterruptionsTest, WhatAnotherProgramWritesIsNotTakenToAnotherVolume) {
  Journey journey;
  DiskTrouble two_volumes({.has_two_volumes = true});
  // The open writer is what makes the first move fail; after the close below the same call must
  // succeed.
  std::ofstream writing(journey.sandbox.write("here/log", "half"), std::ios::app);
  EXPECT_EQ(move_file_with_retry(journey.sandbox / "here/log", journey.sandbox / "there/log"),
            std::errc::text_file_busy);
  writing.close();
  EXPECT_FALSE(move_file_with_retry(journey.sandbox / "here/log", journey.sandbox / "there/log"));
}

TEST(InterruptionsTest, OnlyWholeFilesGoToAnotherVolume) {
  Sandbox sandbox;
  sandbox.write("here/cloud", "");
  // A length of 100,000 bytes with nothing written gives a file without data on the disk, as a
  // cloud folder may show one.
  fs::resize_file(sandbox / "here/cloud", 100'000);
  fs::create_symlink("cloud", sandbox / "here/link");
  fs::create_directory(sandbox / "here/folder");
  fs::create_directory(sandbox / "there");
  ASSERT_EQ(mkfifo((sandbox / "here/pipe").c_str(), 0600), 0);
  DiskTrouble two_volumes({.has_two_volumes = true});
  for (const char* name : {"cloud", "link", "folder", "pipe"}) {
    // Any error will do. The next check makes sure that the refused source is still in its place.
    EXPECT_TRUE(move_file_with_retry(sandbox / "here" / name, sandbox / "there" / name)) << name;
    EXPECT_TRUE(file_facts(sandbox / "here" / name)) << name;
  }
  // Also catches a partial copy that a refused move would have left.
  EXPECT_TRUE(fs::is_empty(sandbox / "there"));

  // Holes between the data stay holes.
  std::ofstream(sandbox.write("here/image", "begin"), std::ios::in).seekp(50'000'000) << "end";
  ASSERT_FALSE(move_file_with_retry(sandbox / "here/image", sandbox / "there/image"));
  struct stat facts {};
  ASSERT_EQ(stat((sandbox / "there/image").c_str(), &facts), 0);
  // A block here is 512 bytes. Writing out the hole would take about 97,657 of them, while this
  // bound allows fewer than 1,954.
  EXPECT_LT(facts.st_blocks * 512, 1'000'000);
  const std::string content = sandbox.read("there/image");
  // 50,000,000 bytes up to where "end" was written, and its 3 bytes.
  EXPECT_EQ(content.size(), 50'000'003u);
  EXPECT_TRUE(content.starts_with("begin") && content.ends_with("end"));
}

// A copy without a single block would look like a file in a cloud, and nothing would touch it again.
TEST(InterruptionsTest, AFileOfZerosComesBackFromAnotherVolume) {
  Sandbox sandbox;
  fs::create_directory(sandbox / "there");
  // These zeros are really written, so the source has blocks and may be moved. The resize then
  // adds a hole up to 1,000,000 bytes.
  const fs::path file = sandbox.write("here/zeros", std::string(10'000, '\0'));
  fs::resize_file(file, 1'000'000);
  DiskTrouble two_volumes({.has_two_volumes = true});
  ASSERT_FALSE(move_file_with_retry(file, sandbox / "there/zeros"));
  // The way back is the real check: a copy made of nothing but holes would be refused here like
  // "cloud" in the test above.
  EXPECT_FALSE(move_file_with_retry(sandbox / "there/zeros", file));
  // Compared inside EXPECT_TRUE, so a failure doesn't print a million zeros.
  EXPECT_TRUE(sandbox.read("here/zeros") == std::string(1'000'000, '\0'));
}

// --- Backups ---

// A backup of "a" to which "b" and "c" are added.
struct GrowingCase {
  Sandbox sandbox;
  fs::path docs = sandbox / "docs";

  GrowingCase() {
    // Must come before the first backup, since left() looks for it below this HOME.
    setenv("HOME", sandbox.path().c_str(), 1);
    for (const char* name : {"docs/a", "docs/b", "docs/c"}) sandbox.write(name, name);
    add({"a"});
  }

  void add(const std::vector<std::string>& names) const {
    std::vector<BackupSource> sources;
    for (const std::string& name : names) sources.push_back({docs / name, docs / name});
    // The name is the same in each call, so a later one adds to the backup that the constructor
    // made.
    create_presort_backup("one", docs, sources, std::nullopt);
  }

  std::vector<std::string> left() const {
    std::vector<std::string> files;
    walk(sandbox / ".quorva/backups", {}, [&](const WalkEntry& entry) {
      // Only the bare names are kept, so the lists below don't depend on the folders inside the
      // backup.
      if (entry.kind == FileKind::kFile) files.push_back(entry.path.filename());
      return WalkStep::kOn;
    });
    return files;
  }
};

// The first loop lets the program die at each step, the second lets the disk run full there. Both
// times the backup must hold either the old files or all the new ones, and must still be usable.
TEST(InterruptionsTest, ABackupIsWholeOrAsBefore) {
  const auto before = ElementsAre("a", "manifest.json");
  const auto after = ElementsAre("a", "b", "c", "manifest.json");
  for (int step = 1;; ++step) {
    GrowingCase backup;
    const bool died = dies_at(step, {}, [&] { backup.add({"b", "c"}); });
    // Stands for the next start; only after it must the backup be in one of the two states.
    remove_unfinished_backups();
    EXPECT_THAT(backup.left(), AnyOf(before, after)) << "died at step " << step;
    // The documents were never touched, so each file in the backup is found identical. The
    // manifest is not one of them: 2 - 1 = 1 before, 4 - 1 = 3 after.
    EXPECT_EQ(restore_from_backup("one").files_identical, backup.left().size() - 1);
    if (!died) break;
  }
  int whole_but_refused = 0;
  for (int step = 1;; ++step) {
    GrowingCase backup;
    bool is_made = true;
    DiskTrouble trouble({}, step, ENOSPC);
    try {
      backup.add({"b", "c"});
    } catch (const BackupError&) {
      // Only a BackupError counts as a refusal; another exception ends the test.
      is_made = false;
    }
    if (!trouble.came()) break;
    remove_unfinished_backups();
    EXPECT_THAT(backup.left(), AnyOf(before, after)) << "failed at step " << step;
    // When only the last fsync fails the backup is whole, but nobody may count on it.
    const bool is_whole = backup.left().size() == 4;
    // A backup that was reported as made must be whole. The reverse is not asked, for the reason
    // above.
    EXPECT_TRUE(is_whole || !is_made) << "failed at step " << step;
    whole_but_refused += is_whole && !is_made;
    EXPECT_EQ(restore_from_backup("one").files_identical, backup.left().size() - 1)
        << "failed at step " << step;
  }
  // Exactly one step may end this way. More would mean that errors are reported after the backup
  // already counts as finished.
  EXPECT_EQ(whole_but_refused, 1);
}

TEST(InterruptionsTest, ANewBackupThatWasNotFinishedGoes) {
  for (int step = 1;; ++step) {
    GrowingCase backup;
    // Takes away the backup from the constructor, so "one" is made from nothing; the documents
    // stay.
    fs::remove_all(backup.sandbox / ".quorva");
    const bool died = dies_at(step, {}, [&] { backup.add({"b"}); });
    remove_unfinished_backups();
    // Either nothing at all or the file with its manifest: a file without a manifest, or the
    // reverse, must not remain.
    EXPECT_THAT(backup.left(), AnyOf(ElementsAre(), ElementsAre("b", "manifest.json"))) << "step " << step;
    if (!died) break;
  }
}

TEST(InterruptionsTest, ARestoredFileIsWholeOrNotThere) {
  for (int step = 1;; ++step) {
    GrowingCase backup;
    // Without the documents the restore has to write "a" anew instead of finding it identical.
    fs::remove_all(backup.docs);
    const bool died = dies_at(step, {}, [] { restore_from_backup("one"); });
    // Missing is allowed after a death, but a file under its real name must have its full content.
    if (fs::exists(backup.docs / "a")) {
      EXPECT_EQ(backup.sandbox.read("docs/a"), "docs/a") << "step " << step;
    }
    // A second restore must get past whatever the first one left behind, without anybody cleaning
    // up in between.
    EXPECT_TRUE(restore_from_backup("one").errors.empty());
    EXPECT_EQ(backup.sandbox.read("docs/a"), "docs/a");
    if (!died) break;
  }
}

}  // namespace
}  // namespace quorva
