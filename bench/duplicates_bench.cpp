// The search for files that hold the same.
#include <benchmark/benchmark.h>
#include <fmt/format.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <random>
#include <stdexcept>
#include <string>

#include "bench/ratio.h"
#include "duplicates/scan.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

using Clock = std::chrono::steady_clock;

constexpr int kFiles = 20'000;
constexpr size_t kLargest = 200'000;  // 2 GB in all.

std::string random_content(std::mt19937_64& random) {
  std::string content(1 + random() % kLargest, '\0');
  for (size_t i = 0; i + 8 <= content.size(); i += 8) {
    const uint64_t bytes = random();
    std::copy_n(reinterpret_cast<const char*>(&bytes), 8, &content[i]);
  }
  return content;
}

// Every third file is a copy of the one before.
void fill(const Sandbox& folder) {
  std::mt19937_64 random(7);
  std::string content;
  for (int i = 0; i < kFiles; ++i) {
    if (i % 3 != 2) content = random_content(random);
    folder.write(fmt::format("{}/{}/photo {}.jpg", i % 20, i % 400, i), content);
  }
}

void find_duplicates(benchmark::State& state) {
  const Sandbox folder;
  fill(folder);
  sync();  // Or the disk is busy with it at first.
  // The best of each: other programs on the computer only ever make it longer.
  Clock::duration ours = Clock::duration::max(), theirs = ours;
  for (auto _ : state) {
    for (const char* finder :
         {"jdupes -q -r '{}'", "rdfind -dryrun true -makeresultsfile false '{}'", "fdupes -q -r '{}'"}) {
      const std::string command =
          fmt::format(fmt::runtime(finder), folder.path().native()) + " >/dev/null 2>&1";
      theirs = std::min(theirs, time_of([&] {
                          if (std::system(command.c_str()) != 0) throw std::runtime_error(command);
                        }));
    }
    ours = std::min(ours, time_of([&] {
                      const DuplicateScanResult found = scan_duplicate_files(folder.path(), 10, {});
                      if (found.duplicate_files != kFiles / 3) throw std::runtime_error("copies are missing");
                    }));
  }
  tell_ratio(state, ours, "the fastest of jdupes, rdfind and fdupes", theirs, 1);
}
BENCHMARK(find_duplicates)->Unit(benchmark::kMillisecond)->Iterations(3);

}  // namespace
}  // namespace quorva
