// The facts of many files.
#include <benchmark/benchmark.h>
#include <fmt/format.h>

#include <chrono>
#include <cstdlib>
#include <fstream>
#include <stdexcept>
#include <string>

#include "bench/ratio.h"
#include "documents/facts/sortable_files.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

using Clock = std::chrono::steady_clock;

// The folder as a page gets it, with 100,000 files of which none is a photo.
void list_many_files(benchmark::State& state) {
  const Sandbox folder;
  for (int i = 0; i < 100'000; ++i) {
    folder.write(fmt::format("{}/{}/Invoice {} of May.pdf", i % 20, i % 500, i), "%PDF");
  }
  const std::string find =
      fmt::format("find '{}' -type f -printf '%s %T@ %p\\n' >/dev/null", folder.path().native());

  Clock::duration ours{}, theirs{};
  for (auto _ : state) {
    theirs += time_of([&] {
      if (std::system(find.c_str()) != 0) throw std::runtime_error("find fails");
    });
    ours += time_of([&] {
      const FileScanResult found = get_files_for_sorting(
          folder.path(), {.max_depth = 10, .mode = ScanMode::kAutomation}, FileOrder::kByName);
      if (found.files.size() != 100'000) throw std::runtime_error("files are missing");
      benchmark::DoNotOptimize(json::to_json_string(found));
    });
  }
  tell_ratio(state, ours, "find, which prints their sizes and times", theirs, 3);
}
BENCHMARK(list_many_files)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace quorva
