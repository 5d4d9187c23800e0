// Moving many files, and putting them back. For an undo beside its sort see undo_bench.mjs.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <filesystem>
#include <functional>
#include <string>
#include <vector>

#include "bench/ratio.h"
#include "history/ledger/ledger_run.h"
#include "history/undo/restore_everything.h"
#include "history/undo/undo_session.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

// Into one folder: scanners call all their files "scan.pdf".
std::chrono::steady_clock::duration time_of_moves_together(const std::function<std::string(int)>& name_of) {
  constexpr int kScans = 3000;
  Sandbox sandbox;
  const auto db = Database::open(sandbox / "quorva.db", {});
  std::vector<LedgerMove> moves;
  for (int i = 0; i < kScans; ++i) {
    // Each file starts in a folder of its own, so equal names do not clash yet. Its content is its
    // path, so no two files are the same.
    const std::string way = "in/" + std::to_string(i) + "/" + name_of(i);
    // If name_of gives one name for all, all the moves ask for the same place, "in/all/scan.pdf".
    moves.push_back({.from = sandbox.write(way, way), .to = sandbox / "in/all" / name_of(i)});
  }
  // Only the moves and the closing of the run are timed, not the writing of the files.
  return time_of([&] {
    LedgerRun run(*db, {.id = "one", .folder = sandbox / "in", .prompt = {}});
    run.move_all(moves, {}, [](size_t, const LedgerMoveResult&) {});
    run.close();
  });
}

void BM_FilesOfOneName(benchmark::State& state) {
  std::chrono::steady_clock::duration one_name{}, own_names{};
  for (auto _ : state) {
    one_name += time_of_moves_together([](int) { return "scan.pdf"; });
    own_names += time_of_moves_together([](int i) { return "scan " + std::to_string(i) + ".pdf"; });
  }
  // If each move tried the taken names from the start, 3000 equal names would need about 4.5
  // million tries. The limit of 2 rules out such growth.
  tell_ratio(state, one_name, "with names of their own", own_names, 2);
}
BENCHMARK(BM_FilesOfOneName)->Unit(benchmark::kMillisecond)->Iterations(3);

// The same files, sorted again and again: each time from one folder into the next.
class SortedAgainAndAgain {
 public:
  // Writes the files into folder "0" and then moves them on, sort by sort, each as a closed run
  // whose id is its number. After 10 sorts the ids are "0" to "9" and the files lie in folder
  // "10".
  SortedAgainAndAgain(int files, int sorts) : files_(files) {
    for (int i = 0; i < files; ++i) {
      const std::string name = name_of(i);
      // The contents are alike for 5000 bytes and differ only at the end, in the name.
      sandbox_.write("0/" + name, std::string(5000, 'a') + name);
    }
    for (int sort = 0; sort < sorts; ++sort) {
      std::vector<LedgerMove> moves;
      for (int i = 0; i < files; ++i) {
        moves.push_back({.from = sandbox_ / std::to_string(sort) / name_of(i),
                         .to = sandbox_ / std::to_string(sort + 1) / name_of(i)});
      }
      LedgerRun run(*db, {.id = std::to_string(sort), .folder = sandbox_.path(), .prompt = {}});
      run.move_all(moves, {}, [](size_t, const LedgerMoveResult&) {});
      run.close();
    }
  }

  // Takes a function that undoes something in the database and returns how many files came back.
  // Any number but that of all files is an error, so an undo cannot look fast by leaving files
  // behind.
  template <class Undo>
  std::chrono::steady_clock::duration time(benchmark::State& state, Undo undo) {
    const auto begin = std::chrono::steady_clock::now();
    if (undo(*db) != static_cast<uint64_t>(files_)) state.SkipWithError("not all came back");
    return std::chrono::steady_clock::now() - begin;
  }

 private:
  static std::string name_of(int file) { return "photo " + std::to_string(file) + ".jpg"; }

  const int files_;
  Sandbox sandbox_;

 public:
  // Declared after sandbox_ because members are built in this order, and the database file lies in
  // the sandbox. Both are ready when the constructor's body sorts the files.
  const std::shared_ptr<Database> db = Database::open(sandbox_ / "quorva.db", {});
};

uint64_t undo(Database& db, int sort) {
  return rollback_session_via_undo(db, std::to_string(sort)).files_restored;
}

void BM_UndoOfTheOldestSort(benchmark::State& state) {
  constexpr int kSorts = 10;
  std::chrono::steady_clock::duration oldest{}, newest{};
  for (auto _ : state) {
    // An undo changes both the files and the ledger, so each of the two gets a set of its own,
    // built before the clock starts.
    SortedAgainAndAgain one(2000, kSorts), other(2000, kSorts);
    // Sort 0 put the files into folder "1", but nine later sorts have taken them on to folder
    // "10". For the newest sort they still lie where it put them.
    oldest += one.time(state, [](Database& db) { return undo(db, 0); });
    newest += other.time(state, [](Database& db) { return undo(db, kSorts - 1); });
  }
  tell_ratio(state, oldest, "the undo of the newest of ten sorts", newest, 3);
}
BENCHMARK(BM_UndoOfTheOldestSort)->Unit(benchmark::kMillisecond)->Iterations(2);

void BM_PutEverythingBack(benchmark::State& state) {
  constexpr int kSorts = 50;
  // The least of each: others use the computer, too, and whoever comes first gets memory that is slow at
  // first.
  auto everything = std::chrono::steady_clock::duration::max(), newest = everything;
  for (auto _ : state) {
    SortedAgainAndAgain one(200, kSorts), other(200, kSorts);
    everything = std::min(everything, one.time(state, [](Database& db) {
      // The ledger holds 10,000 moves of 200 files by now. The count to match is 200, so a file
      // counts once however often it was moved.
      UndoContext context = undo_search_roots({}, {});
      return restore_everything_sweep(db, {}, context).files_restored;
    }));
    newest = std::min(newest, other.time(state, [](Database& db) { return undo(db, kSorts - 1); }));
  }
  tell_ratio(state, everything, "the undo of the newest of fifty sorts", newest, 2);
}
BENCHMARK(BM_PutEverythingBack)->Unit(benchmark::kMillisecond)->Iterations(7);

// In folders of their own at first.
class Scans {
 public:
  explicit Scans(std::vector<std::string> folders) {
    for (const std::string& folder : folders) {
      // Adding 10,000 gives all numbers five digits. So the files of "a" and "b" have the same
      // size and different contents, such as "a10007" and "b10007".
      for (int i = 0; i < kFiles; ++i) sandbox_.write(place(folder, i), folder + std::to_string(10'000 + i));
    }
  }

  // The two folder names make the id of the run, so one Scans must not sort the same way twice.
  std::chrono::steady_clock::duration sort(const std::string& from, const std::string& to) {
    std::vector<LedgerMove> moves;
    for (int i = 0; i < kFiles; ++i)
      moves.push_back({.from = sandbox_ / place(from, i), .to = sandbox_ / place(to, i)});
    return time_of([&] {
      LedgerRun run(*db_, {.id = from + to, .folder = sandbox_.path(), .prompt = {}});
      run.move_all(moves, {}, [](size_t, const LedgerMoveResult&) {});
      run.close();
    });
  }

  // Deletes the files with even numbers, 1000 of 2000, and leaves their folders standing.
  void remove_half(const std::string& folder) {
    for (int i = 0; i < kFiles; i += 2) std::filesystem::remove(sandbox_ / place(folder, i));
  }

  std::chrono::steady_clock::duration put_back(benchmark::State& state, uint64_t expected) {
    return time_of([&] {
      UndoContext context = undo_search_roots({}, {});
      context.standing_roots = {sandbox_.path()};
      if (restore_everything_sweep(*db_, {}, context).files_restored != expected)
        state.SkipWithError("not all came back");
    });
  }

  static constexpr int kFiles = 2000;

 private:
  // All files are called "scan.pdf", so just the folders in the path tell them apart.
  static std::string place(const std::string& folder, int i) {
    return folder + "/" + std::to_string(i) + "/scan.pdf";
  }

  Sandbox sandbox_;
  const std::shared_ptr<Database> db_ = Database::open(sandbox_ / "quorva.db", {});
};

void BM_UndoOfFilesThatChangedPlaces(benchmark::State& state) {
  std::chrono::steady_clock::duration sorts{}, undo{};
  for (auto _ : state) {
    Scans scans({"a", "b"});
    sorts += scans.sort("a", "c") + scans.sort("b", "a") + scans.sort("c", "b");
    // The files of both folders have to come back, 4000 in all.
    undo += scans.put_back(state, 2 * Scans::kFiles);
  }
  tell_ratio(state, undo, "the sorts", sorts, 3);
}
BENCHMARK(BM_UndoOfFilesThatChangedPlaces)->Unit(benchmark::kMillisecond)->Iterations(3);

void BM_UndoWhereHalfOfTheScansAreDeleted(benchmark::State& state) {
  std::chrono::steady_clock::duration sorts{}, undo{};
  for (auto _ : state) {
    Scans scans({"a"});
    sorts += scans.sort("a", "b");
    scans.remove_half("b");
    // A deleted file cannot come back, so the 1000 with odd numbers are expected.
    undo += scans.put_back(state, Scans::kFiles / 2);
  }
  // The sort moved 2000 files. The undo restores half as many, but also has to cope with 1000 that
  // are gone.
  tell_ratio(state, undo, "the sort", sorts, 4);
}
BENCHMARK(BM_UndoWhereHalfOfTheScansAreDeleted)->Unit(benchmark::kMillisecond)->Iterations(3);

}  // namespace
}  // namespace quorva
