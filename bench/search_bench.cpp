// The typeahead over 200,000 files, key by key, beside plocate over the same paths.
#include <benchmark/benchmark.h>
#include <fmt/format.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <random>
#include <stdexcept>
#include <string>
#include <vector>

#include "bench/ratio.h"
#include "db/index/search_index.h"
#include "os/child_process.h"
#include "search/index/file_matches.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

using Time = std::chrono::steady_clock::duration;

constexpr int kFiles = 200'000;
constexpr int kWordsInFile = 100;
constexpr int kWordsInLanguage = 30'000;

// Made-up words of which, as in a language, few are very frequent (Zipf's law).
class Language {
 public:
  Language() : words_(kWordsInLanguage) {
    for (std::string& word : words_) {
      // Two to four syllables, each one of 16 * 5 = 80. Words may occur twice.
      for (int syllables = 2 + random_() % 3; syllables > 0; --syllables) {
        word += {"bcdfghklmnprstvw"[random_() % 16], "aeiou"[random_() % 5]};
      }
    }
  }
  // The exponent is spread evenly from 0 to 1, so the index falls from 0 to 29,998 with low ones
  // far more likely. An exponent of 0.5 gives 173.2 - 1, cut to 172: half of all draws come from
  // the first 173 words.
  const std::string& frequent_or_rare() {
    return words_[std::pow(kWordsInLanguage, std::uniform_real_distribution()(random_)) - 1];
  }
  const std::string& any() { return words_[random_() % kWordsInLanguage]; }

 private:
  std::mt19937 random_{7};
  std::vector<std::string> words_;
};

struct Library {
  Library() {
    Language language;
    std::string paths;
    // One transaction for all files, or each of the 200,000 would pay for a commit of its own.
    Connection(database).transaction([&] {
      for (int n = 0; n < kFiles; ++n) {
        const std::string name = language.any() + ' ' + language.any();
        const std::string path = sandbox.write(fmt::format("home/{}/{} {}.txt", n % 400, name, n), "");
        std::string text;
        for (int word = 0; word < kWordsInFile; ++word) text += language.frequent_or_rare() + ' ';
        // The file itself stays empty; its text goes straight into the index.
        upsert_file_excerpt(database, path, text);
        paths += path + '\n';
        // Every 20,000th name is kept, ten in all. They come after "home", which is in each path.
        if (n % (kFiles / 10) == 0) typed.push_back(name);
      }
    });
    const std::string list = sandbox.write("paths", paths);
    if (!run_child({{"/usr/sbin/plocate-build", "-p", "-l", "no", list, rivals_index}, "", {}, {}}, Run())
             .ok()) {
      throw std::runtime_error("plocate-build failed");
    }
  }

  // The sandbox comes first, as the database and the rival's index lie in it, and so it is
  // destroyed last.
  Sandbox sandbox;
  std::shared_ptr<Database> database = Database::open(sandbox / "quorva.db", {});
  const std::string rivals_index = sandbox / "plocate.db";
  std::vector<std::string> typed{"home"};
};

struct Times {
  Time sum{}, slowest{};
  // The best of three, so that another program's turn is not taken for a slow key.
  template <class Work>
  void add(Work work) {
    const Time time = std::min({time_of(work), time_of(work), time_of(work)});
    sum += time;
    slowest = std::max(slowest, time);
  }
};

struct Race {
  Race() {
    const Library library;
    for (const std::string& name : library.typed) {
      // Each beginning of a name is one key pressed: "home" is asked for as "h", "ho", "hom" and
      // "home". Both sides get the same text and a limit of 20.
      for (size_t length = 1; length <= name.size(); ++length) {
        const std::string query = name.substr(0, length);
        ours.add([&] {
          if (search::typeahead_files(*library.database, query, 20).empty())
            throw std::runtime_error("Not found: " + query);
        });
        theirs.add([&] {
          const ChildCommand locate{
              {"plocate", "-d", library.rivals_index, "-i", "-l", "20", query}, "", {}, {}};
          if (!run_child(locate, Run()).ok()) throw std::runtime_error("plocate failed");
        });
      }
    }
  }
  Times ours, theirs;
};

void typeahead(benchmark::State& state, Time Times::*measure, double limit) {
  // Shared by both benchmarks, so the library is built and searched once. SetIterationTime then
  // reports the measured time instead of that of the loop.
  static const Race race;
  for (auto _ : state) state.SetIterationTime(std::chrono::duration<double>(race.ours.*measure).count());
  tell_ratio(state, race.ours.*measure, "plocate", race.theirs.*measure, limit);
}
BENCHMARK_CAPTURE(typeahead, all_keys, &Times::sum, 0.3)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1);
BENCHMARK_CAPTURE(typeahead, slowest_key, &Times::slowest, 0.7)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1);

}  // namespace
}  // namespace quorva
