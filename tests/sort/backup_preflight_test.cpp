/*
 * Checks two forecasts made before a sort touches anything: what becomes of a single planned row,
 * and whether the files of a plan will be backed up. Both work on real files in a sandbox. The
 * first looks rows up in an index of the folder, and the second takes its size limit from the
 * settings in a database.
 */
#include "sort/backup_preflight.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "db/settings.h"
#include "sort/planned_moves.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;
using State = PlannedMove::State;

SortingPlan row(std::string file, std::string folder, std::optional<std::string> rename = {}) {
  return {.file = std::move(file), .target_folder = std::move(folder), .rename = std::move(rename)};
}

TEST(PlannedMovesTest, WhatBecomesOfARow) {
  Sandbox sandbox;
  for (const char* file : {"a.txt", "x/twice", "y/twice", "_Duplicates/copy"}) sandbox.write(file, "");
  // The index is built after the files are written, so that it can see them.
  FileNameIndex files(sandbox.path());
  struct Case {
    SortingPlan row;
    State state;
    const char* destination;
  };
  const Case cases[] = {
      {row("a.txt", "Texts"), State::kMoves, "Texts/a.txt"},
      {row("a.txt", "Texts", R"(Sub\New name.txt)"), State::kMoves, "Texts/New name.txt"},
      {row("a.txt", ""), State::kMoves, "a.txt"},
      {row("missing", "Texts"), State::kNotFound, nullptr},
      {row("twice", "Texts"), State::kAmbiguous, nullptr},
      {row("_Duplicates/copy", "Texts"), State::kIsSetAside, nullptr},
      {row("a.txt", "Old/_duplicates"), State::kWouldBeSetAside, nullptr},
      {row("a.txt", "Texts", ".."), State::kHasNoName, nullptr},
      {row("a.txt", "Texts", "folder/"), State::kHasNoName, nullptr},
  };
  for (const auto& [planned, state, destination] : cases) {
    const PlannedMove move = planned_move(planned, files);
    EXPECT_EQ(move.state, state) << planned.file << " to " << planned.target_folder;
    // Rows that do not move have nullptr here, and only their state is compared.
    if (destination) EXPECT_EQ(move.destination, sandbox / destination);
  }
}

TEST(BackupPreflightTest, TellsWhetherThereWillBeABackup) {
  Sandbox sandbox;
  setenv("HOME", sandbox.path().c_str(), 1);
  const auto db = Database::open(sandbox / "db", std::nullopt);
  // The limit of 1 MB equals the size of docs/a, 1 << 20 bytes, so one byte more decides between
  // the cases below.
  write_setting(*db, "backup_size_limit_mb", "1");
  sandbox.write("docs/a", std::string(1 << 20, 'a'));
  sandbox.write("docs/b", "b");
  const fs::path docs = sandbox / "docs";

  const BackupPreflight nothing = preflight_sort_backup(*db, {row("gone", "x")}, docs);
  EXPECT_FALSE(nothing.will_back_up);
  EXPECT_EQ(nothing.skip_cause, "nothing_to_back_up");

  // Two rows that name the same file count it once: one file of 1048576 bytes, which is exactly
  // the limit and still fits.
  const BackupPreflight fits = preflight_sort_backup(*db, {row("a", "x"), row("a", "y")}, docs);
  EXPECT_TRUE(fits.will_back_up);
  EXPECT_EQ(fits.file_count, 1u);
  EXPECT_EQ(fits.total_bytes, 1u << 20);
  // Both optionals have to be empty: a backup that fits has no cause for skipping and does not
  // report the free space.
  EXPECT_FALSE(fits.skip_cause || fits.free_bytes);

  // The single byte of docs/b takes the sum to 1048577, just over the limit.
  const BackupPreflight large = preflight_sort_backup(*db, {row("a", "x"), row("b", "x")}, docs);
  EXPECT_FALSE(large.will_back_up);
  EXPECT_EQ(large.skip_cause, "too_large");
  EXPECT_TRUE(large.free_bytes);
  EXPECT_EQ(large.can_override, !large.override_blocked);
}

}  // namespace
}  // namespace quorva
