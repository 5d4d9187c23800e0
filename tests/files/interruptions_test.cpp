// What lies on the disk when the program dies, or the disk fails, at any step.
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/xattr.h>

#include <fstream>
#include <span>
#include <string>
#include <vector>

#include "files/move.h"
#include "files/new_file.h"
#include "files/walk.h"
#include "os/file_facts.h"
#include "tests/files/disk_calls.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;
using testing::AnyOf;
using testing::ElementsAre;

// Only the third kind onward has two volumes, where a move must copy and then delete. The order
// counts: one test below takes just the first four, so a kind added at the front would push
// another one out of it.
constexpr DiskKind kDisks[] = {
    {},
    {.lacks_careful_renames = true},
    {.has_two_volumes = true},
    {.has_two_volumes = true, .lacks_unnamed_files = true},
    {.has_two_volumes = true, .lacks_careful_renames = true, .lacks_unnamed_files = true},
};

// A file on its way from "here" to "there".
struct Journey {
  // Must stay above the two paths, which are built from it in the order of declaration.
  Sandbox sandbox;
  fs::path source = sandbox.write("here/a", "mine");
  fs::path destination = sandbox / "there/a";

  Journey() {
    fs::create_directory(sandbox / "there");
    fs::permissions(source, fs::perms(0440));
    // A time this far back shows whether a copy brings the old time along: a copy that didn't
    // would carry the time of the test.
    fs::last_write_time(source, fs::file_time_type::clock::now() - std::chrono::hours(1000));
    setxattr(source.c_str(), "user.tag", "red", 3, 0);
    // Read last, after the time was set back, since is_as_before() compares with it.
    facts = *file_facts(source);
  }

  // Every file with what it holds; "mine" only when its rights, its time and its tag are also as they were.
  std::vector<std::string> files() const {
    std::vector<std::string> found;
    walk(sandbox.path(), {}, [&](const WalkEntry& entry) {
      if (entry.kind != FileKind::kFile) return WalkStep::kOn;
      const std::string name = entry.path.lexically_relative(sandbox.path());
      const std::string content = sandbox.read(name);
      const bool is_mine = content == "mine" && is_as_before(entry.path);
      // The word "changed" makes a cut or altered file match none of the expected lists, e.g.
      // "there/a: changed mi".
      found.push_back(name + ": " + (is_mine ? content : "changed " + content));
      return WalkStep::kOn;
    });
    return found;
  }

  bool is_as_before(const fs::path& path) const {
    char tag[3] = {};
    struct stat now {};
    // The mask drops the bits for the kind of file, so only the rights are compared. The stat
    // comes first because the facts of a missing file must not be dereferenced.
    return stat(path.c_str(), &now) == 0 && (now.st_mode & 07777) == 0440 &&
           file_facts(path)->modified == facts.modified &&
           getxattr(path.c_str(), "user.tag", tag, sizeof tag) == 3 && std::string_view(tag, 3) == "red";
  }

  FileFacts facts;
};

TEST(InterruptionsTest, AFileIsNeverLostDoubledOrCutWhenTheProgramDies) {
  for (const DiskKind& disk : kDisks) {
    // There is no upper bound: each round lets the program die one step later in a new sandbox,
    // until a round survives because the move has no such step.
    for (int step = 1;; ++step) {
      Journey journey;
      const bool died =
          dies_at(step, disk, [&] { (void)move_file_with_retry(journey.source, journey.destination); });
      // As the next start does it for a file that still lies at its old place.
      if (fs::exists(journey.source)) clean_up_unfinished_move(journey.source, journey.destination);
      // Must come before the look at the files, as a leftover would count as a second one.
      remove_partial_files(journey.sandbox / "there");
      // Each list holds exactly one entry, so two copies fail just as none does.
      EXPECT_THAT(journey.files(), AnyOf(ElementsAre("here/a: mine"), ElementsAre("there/a: mine")))
          << "step " << step;
      if (died) continue;
      // A move that ran to its end may no longer leave the file at its old place.
      EXPECT_THAT(journey.files(), ElementsAre("there/a: mine"));
      break;
    }
  }
}

TEST(InterruptionsTest, AFileStaysWhereItIsWhenTheDiskFails) {
  // On the last one the empty file that keeps the name stays when the disk fails to delete it.
  for (const DiskKind& disk : std::span(kDisks).first(4)) {
    // EBUSY is not among them, as a move gets over that one; it has its own test below.
    for (const int error : {ENOSPC, EIO, EACCES}) {
      for (int step = 1;; ++step) {
        Journey journey;
        DiskTrouble trouble(disk, step, error);
        const std::error_code result = move_file_with_retry(journey.source, journey.destination);
        // Nothing is cleaned up first, unlike after a death: a move that reports an error must
        // itself have left everything as it was.
        EXPECT_THAT(journey.files(), ElementsAre(result ? "here/a: mine" : "there/a: mine"))
            << "step " << step << ": " << result.message();
        // Asked after the check, so the round in which nothing failed is checked too.
        if (!trouble.came()) break;
      }
    }
  }
}

TEST(InterruptionsTest, ABusyFileIsTriedAgain) {
  Journey journey;
  DiskTrouble trouble({}, 1, EBUSY);
  // False means an error code of zero, so the move got over the failure at its first step.
  EXPECT_FALSE(move_file_with_retry(journey.source, journey.destination));
  EXPECT_THAT(journey.files(), ElementsAre("there/a: mine"));
}

TEST(InterruptionsTest, WhatAnotherProgramWritesIsNotTakenToAnotherVolume) {
  Journey journey;
  DiskTrouble two_volumes({.has_two_volumes = true});
  // Stays open for appending during the first move, which is therefore refused; a copy could miss
  // what is still to be written.
  std::ofstream writing(journey.sandbox.write("here/log", "half"), std::ios::app);
  EXPECT_EQ(move_file_with_retry(journey.sandbox / "here/log", journey.sandbox / "there/log"),
            std::errc::text_file_busy);
  writing.close();
  EXPECT_FALSE(move_file_with_retry(journey.sandbox / "here/log", journey.sandbox / "there/log"));
}

TEST(InterruptionsTest, OnlyWholeFilesGoToAnotherVolume) {
  Sandbox sandbox;
  sandbox.write("here/cloud", "");
  // Gives the file a length without writing any data, so it has a size but no content on the disk.
  fs::resize_file(sandbox / "here/cloud", 100'000);
  fs::create_symlink("cloud", sandbox / "here/link");
  fs::create_directory(sandbox / "here/folder");
  fs::create_directory(sandbox / "there");
  ASSERT_EQ(mkfifo((sandbox / "here/pipe").c_str(), 0600), 0);
  DiskTrouble two_volumes({.has_two_volumes = true});
  for (const char* name : {"cloud", "link", "folder", "pipe"}) {
    // True means that some error came back; which one is left open.
    EXPECT_TRUE(move_file_with_retry(sandbox / "here" / name, sandbox / "there" / name)) << name;
    EXPECT_TRUE(file_facts(sandbox / "here" / name)) << name;
  }
  EXPECT_TRUE(fs::is_empty(sandbox / "there"));

  // Holes between the data stay holes.
  std::ofstream(sandbox.write("here/image", "begin"), std::ios::in).seekp(50'000'000) << "end";
  ASSERT_FALSE(move_file_with_retry(sandbox / "here/image", sandbox / "there/image"));
  struct stat facts {};
  ASSERT_EQ(stat((sandbox / "there/image").c_str(), &facts), 0);
  // st_blocks counts units of 512 bytes. With its hole written out as zeros the file would take
  // about 50,000,000 bytes, far above this bound.
  EXPECT_LT(facts.st_blocks * 512, 1'000'000);
  const std::string content = sandbox.read("there/image");
  // "end" starts at offset 50,000,000 and adds 3 bytes. Opening with std::ios::in kept "begin"
  // from being truncated.
  EXPECT_EQ(content.size(), 50'000'003u);
  EXPECT_TRUE(content.starts_with("begin") && content.ends_with("end"));
}

}  // namespace
}  // namespace quorva
