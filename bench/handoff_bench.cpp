// The audit report over a long log of sends.
#include <benchmark/benchmark.h>

#include "bench/ratio.h"
#include "handoff/egress.h"
#include "tests/sandbox.h"

namespace quorva::handoff {
namespace {

// Checks that the audit report slows down no more than the log grows: a fresh database is filled
// by one statement, outside the measured time, and then three reports over it are timed.
std::chrono::steady_clock::duration time_of_report(int sends) {
  Sandbox sandbox;
  const auto db = Database::open(sandbox / "quorva.db", {});
  // The query counts n from 1 to ?1. Each hash comes twice: of 10 sends, 3 and 8 both get "hash
  // 3".
  Connection(db).run(
      "WITH RECURSIVE send(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM send WHERE n < ?1)"
      " INSERT INTO egress_log (content_hash, path, filename, dest_host, surface, sent_at)"
      " SELECT 'hash ' || (n % (?1 / 2)), '/in/' || n, n || '.pdf', 'host ' || (n % 50), 'picker',"
      " strftime('%Y-%m-%dT%H:%M:%S+00:00', 1767225600 + n, 'unixepoch') FROM send",
      sends);
  return time_of([&] {
    for (int round = 0; round < 3; ++round) egress_digest_report(*db, "2026", "this year");
  });
}

void report_many_sends(benchmark::State& state) {
  // Ten times the sends should take about ten times as long. Quadratic work would come near 100,
  // well over the limit of 15.
  for (auto _ : state)
    tell_ratio(state, time_of_report(100'000), "for a tenth of the sends", time_of_report(10'000), 15);
}
BENCHMARK(report_many_sends)->Unit(benchmark::kMillisecond)->Iterations(1);

}  // namespace
}  // namespace quorva::handoff
