// Moving many files, and putting them back.
#include <benchmark/benchmark.h>

#include <filesystem>
#include <string>
#include <vector>

#include "bench/ratio.h"
#include "history/ledger/ledger_run.h"
#include "history/undo/undo_session.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

constexpr int kFiles = 10'000;
constexpr int kFolders = 100;

void BM_UndoBesideTheSort(benchmark::State& state) {
  using Clock = std::chrono::steady_clock;
  Sandbox sandbox;
  const auto db = Database::open(sandbox / "quorva.db", {});
  std::vector<LedgerMove> moves;
  for (int i = 0; i < kFiles; ++i) {
    const std::string name = "photo " + std::to_string(i) + ".jpg";
    sandbox.write("in/" + name, std::string(5000, 'a') + name);
    moves.push_back(
        {.from = sandbox / "in" / name, .to = sandbox / "in" / std::to_string(i % kFolders) / name});
  }
  Clock::duration sort{}, undo{};
  int round = 0;
  for (auto _ : state) {
    const std::string id = std::to_string(++round);
    const auto begin = Clock::now();
    LedgerRun run(*db, {.id = id, .folder = sandbox / "in", .prompt = {}});
    run.move_all(moves, {}, [](size_t, const LedgerMoveResult&) {});
    run.close();
    const auto middle = Clock::now();
    if (rollback_session_via_undo(*db, id).files_restored != kFiles) state.SkipWithError("not all came back");
    sort += middle - begin;
    undo += Clock::now() - middle;
  }
  tell_ratio(state, undo, "the sort of the same files", sort, 1.5);
}
BENCHMARK(BM_UndoBesideTheSort)->Unit(benchmark::kMillisecond)->Iterations(3);

}  // namespace
}  // namespace quorva
