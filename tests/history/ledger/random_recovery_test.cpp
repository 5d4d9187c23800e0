// "Put everything back" is killed at any step of any history, mostly while names change places. Before the
// next start the person puts things of their own under names that are free just then. These stay, nothing is
// said to be lost, and once they are out of the way all is home with one more press. SEED=7 RUNS=1 repeats
// one.
#include <gmock/gmock.h>

#include <map>
#include <random>
#include <string>
#include <vector>

#include "base/paths.h"
#include "history/ledger/failures.h"
#include "history/undo/restore_everything.h"
#include "os/file_manager.h"
#include "tests/history/undo_test_base.h"
#include "tests/seeds.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;

class RandomRecoveryTest : public UndoTestBase {
 protected:
  // Needs a count of at least 1, since 0 - 1 would wrap round to the largest size_t. All choices
  // draw from random_, so a seed repeats its whole run.
  size_t any(size_t count) { return std::uniform_int_distribution<size_t>(0, count - 1)(random_); }
  const std::string& one_of(const std::vector<std::string>& list) { return list[any(list.size())]; }
  std::vector<std::string> all(bool are_folders) {
    std::vector<std::string> all;
    for (const auto& entry : fs::recursive_directory_iterator(folder)) {
      if (entry.is_directory() == are_folders) all.push_back(short_path(entry.path()));
    }
    // Directories are read in no fixed order; without sorting, the same seed could pick other
    // files.
    std::ranges::sort(all);
    return all;
  }
  void run(const Moves& moves, const char* kind) {
    for (const auto& [from, to] : moves) story_ += from + " -> " + to + "\n";
    sort(moves, kind);
  }

  // Swaps two folders by way of t, moves one folder, or moves one file. A draw that would put a
  // folder into itself or onto a taken name does nothing, so a history may be shorter than the
  // number of draws.
  void sort_any() {
    static const std::vector<std::string> kPlaces = {"X", "Y", "Z", "X/In", "Y/In", "New"};
    const std::string one = one_of(all(true)), other = one_of(all(true)), to = one_of(kPlaces);
    const std::string file = one_of(all(false)), place = to + "/" + fs::path(file).filename().native();
    const bool lie_apart = !is_within(one, other) && !is_within(other, one);
    const size_t kind = any(3);
    if (kind == 0 && lie_apart) run({{one, "t"}, {other, one}, {"t", other}}, "folder_move");
    if (kind == 1 && !is_within(to, one) && !fs::exists(folder / to)) run({{one, to}}, "folder_move");
    if (kind == 2 && !fs::exists(folder / place) && !fs::is_regular_file(folder / to))
      run({{file, place}}, "move");
  }

  // Answers them by their identities. Empty folders have no name there: the next start may take one for that
  // of a run.
  std::map<std::string, std::string> put_own_things() {
    std::map<std::string, std::string> own;
    for (const std::string name : {"X", "Y", "Z", "f", "g", "X/In"}) {
      const fs::path place = folder / name;
      // Nothing of the person's goes into another thing of theirs, else X/In would be taken away
      // with X before its own turn.
      const bool is_in_own = own.contains(identity_of(place.parent_path()).value_or(""));
      if (fs::exists(place) || !fs::is_directory(place.parent_path()) || is_in_own || any(3) == 0) continue;
      // 0 makes a file, 1 a folder with a file in it, 2 an empty folder, which is noted with an
      // empty name.
      const size_t kind = any(3);
      kind == 0 ? put(name, "own") : void(fs::create_directory(place));
      if (kind == 1) put(name + "/1", "own");
      // "X/In" gives "In". For "X" rfind finds nothing, and npos + 1 is 0, so the whole name
      // stays.
      own.emplace(identity_of(place).value(), kind == 2 ? "" : name.substr(name.rfind('/') + 1));
      story_ += "own " + name + "\n";
    }
    return own;
  }
  void take_away(const std::map<std::string, std::string>& own) {
    for (const auto& [identity, name] : own) {
      fs::path now;
      // Looks for the identity and not the path, since the folder around it may have moved in the
      // meantime.
      for (const auto& entry : fs::recursive_directory_iterator(folder)) {
        if (identity_of(entry.path()) == identity) now = entry.path();
      }
      if (now.empty() && name.empty()) continue;
      if (!name.empty()) ASSERT_EQ(now.filename(), name) << "of the person's own";
      const auto is_file = [](const auto& entry) { return entry.is_regular_file(); };
      // An empty folder that holds files by now has been taken into use, so it has to stay.
      if (name.empty() && std::ranges::any_of(fs::recursive_directory_iterator(now), is_file)) continue;
      fs::remove_all(now);
      if (now.parent_path() != folder && fs::is_empty(now.parent_path())) fs::remove(now.parent_path());
    }
  }

  void put_everything_back(Database& own) {
    UndoContext context = undo_search_roots({}, {});
    restore_everything_sweep(own, {}, context);
  }
  // A name that is taken may be reported, but not a folder or file that can't be found.
  void expect_nothing_lost() {
    UndoContext context = undo_search_roots({}, {});
    for (const Sentence& error : preview_restore_everything_scan(*db, {}, context).errors)
      EXPECT_TRUE(error.code != kFolderNotFound.code && error.code != kFileGone.code) << error.text;
  }

  std::mt19937 random_;
  std::string story_;
};

TEST_F(RandomRecoveryTest, WhateverLiesInTheWayAllComesHome) {
  for (const int seed : seeds(60)) {
    random_.seed(seed);
    story_.clear();
    fs::remove_all(folder);
    for (const char* file : {"X/x", "Y/y", "Z/z", "X/In/i", "f", "g"}) put(file, file);
    const std::vector<std::string> before = tree();
    for (size_t runs = 2 + any(4); runs > 0; --runs) sort_any();
    const int step = 1 + static_cast<int>(any(16));
    story_ += "dies at step " + std::to_string(step) + "\n";
    // The step may lie beyond the end of the work; then everything is back before the own things
    // are put down.
    dies_at(step, {}, [&] { put_everything_back(*Database::open(sandbox_ / "quorva.db", {})); });
    const auto own = put_own_things();
    start_again();
    expect_nothing_lost();
    put_everything_back(*db);
    expect_nothing_lost();
    take_away(own);
    put_everything_back(*db);
    std::vector<std::string> now = tree();
    std::erase_if(now,
                  [](const std::string& each) { return each.ends_with('/'); });  // One may be left empty.
    EXPECT_THAT(now, testing::UnorderedElementsAreArray(before));
    Connection(db).batch("DELETE FROM sort_sessions; DELETE FROM file_operations");
    // Stops at the first seed that fails, with all that is needed to repeat it.
    if (HasFailure()) FAIL() << "SEED=" << seed << "\n" << story_;
  }
}

}  // namespace
}  // namespace quorva
