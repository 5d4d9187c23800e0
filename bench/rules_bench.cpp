// Previews and runs of rules, called as pages call them: arguments and reply as text.
#include <benchmark/benchmark.h>
#include <fmt/format.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <random>
#include <stdexcept>

#include "bench/ratio.h"
#include "documents/ocr/ocr_service.h"
#include "files/paths/watched_folders.h"
#include "rules/commands.h"
#include "rules/run/stored_rules.h"
#include "tests/bridge/run_command.h"
#include "tests/rules/written.h"
#include "tests/sandbox.h"

namespace quorva::rules {
namespace {

using Clock = std::chrono::steady_clock;
using Texts = std::vector<std::string>;

// The room's commands, in a home folder of their own.
class Program : Events {
 public:
  explicit Program(const Sandbox& home) : db_(Database::open(home / "quorva.db", {})) {
    setenv("HOME", home.path().c_str(), 1);
    table_.manage(*db_);
    table_.manage(ocr_);
    table_.manage(spaces_);
    add_commands(table_, guards_);
    table_.open();
  }

  // Each rule goes into the database first, and the text names them by the ids that come back, in
  // the order given.
  std::string arguments(const std::vector<Rule>& rules, const Texts& files, const std::string& root) {
    Texts ids;
    for (const Rule& rule : rules) ids.push_back(*create_rule(*db_, rule).rule.id);
    return arguments_for(ids, files, root);
  }
  // Needs at least one id, for ids[0]. The text names the first rule alone as well as the whole
  // list, so it serves calls of one rule and of several.
  static std::string arguments_for(const Texts& ids, const Texts& files, const std::string& root) {
    return json::to_json_string(json::Value(json::Value::Object{{"ruleId", ids[0]},
                                                                {"ruleIds", json::to_json_value(ids)},
                                                                {"filePaths", json::to_json_value(files)},
                                                                {"rootPath", root}}));
  }

  // Throws unless the reply contains the expected text, or a run that did nothing would count as a
  // fast one. The counts end in a comma so that they match whole: "filesProcessed":1, is not found
  // in "filesProcessed":10,.
  void call(const char* command, const std::string& arguments, std::string_view expected) {
    const std::string reply = run_command(table_, command, arguments);
    if (reply.find(expected) == reply.npos) throw std::runtime_error(reply.substr(0, 300));
  }

 private:
  void send_text(std::string_view, std::string) override {}

  // The order matters: ocr_ is built from *db_, and table_ comes last, so it is destroyed before
  // the objects it manages.
  const std::shared_ptr<Database> db_;
  OcrService ocr_{*db_};
  WatchedFolders spaces_;  // None.
  AutomationGuards guards_;
  CommandTable table_{*this};
};

void shell(const std::string& command) {
  if (std::system(command.c_str()) != 0) throw std::runtime_error(command);
}

// A third is called "report", a fifth is large.
Texts fill(const Sandbox& home, int count) {
  Texts files;
  for (int i = 0; i < count; ++i) {
    // Folders hold 500 files each. Numbers that divide by 15 give large reports: 0 gives
    // "in/0/Report 0.txt" with 1,500 bytes, but 501 gives "in/1/Report 501.txt" with 10.
    const auto name = fmt::format("in/{}/{} {}.txt", i / 500, i % 3 == 0 ? "Report" : "note", i);
    files.push_back(home.write(name, std::string(i % 5 == 0 ? 1500 : 10, 'x')));
  }
  return files;
}

// The peak is in kilobytes, as Linux counts ru_maxrss. In growth_of_three_rules() both fields hold
// ratios instead.
struct Cost {
  double cpu_seconds;
  double peak_memory;
};

// Only a process of its own has a peak of its own.
template <class Work>
Cost cost_of(Work work) {
  const pid_t child = fork();
  if (child == 0) {
    // The child works on copies, so the parent sees nothing of what changes in memory, only the
    // files. _exit skips the exit handlers and buffered output inherited from the parent, which
    // would otherwise run and be written twice.
    work();
    _exit(0);
  }
  int status = 0;
  rusage used{};
  // wait4 reports the use of this one child, not the sum of all children so far. A status other
  // than 0 stands for a failed exit as well as for a signal.
  if (wait4(child, &status, 0, &used) != child || status != 0) throw std::runtime_error("the run failed");
  const auto seconds = [](timeval time) { return time.tv_sec + time.tv_usec / 1e6; };
  return {seconds(used.ru_utime) + seconds(used.ru_stime), static_cast<double>(used.ru_maxrss)};
}

void memory_for_a_large_file(benchmark::State& state) {
  // If the whole file were held in memory, a program of 50 MB would need 450 MB instead of 54,
  // over 8 times as much.
  const auto peak = [](size_t megabytes) {
    const Sandbox home;
    const std::string file = home.write("in/film.txt", "");
    shell(fmt::format("head -c {}M /dev/urandom > '{}'", megabytes, file));
    return cost_of([&] {
             Program program(home);
             program.call("execute_rule",
                          program.arguments({rule_of({}, {move_to("Old")})}, {file}, home / "in"),
                          R"("filesProcessed":1,)");
           })
        .peak_memory;
  };
  for (auto _ : state)
    tell_ratio(state, "needs", peak(400) / peak(4), "much memory as for a file of 4 MB", 1.5);
}
BENCHMARK(memory_for_a_large_file)->Unit(benchmark::kMillisecond)->Iterations(1);

Cost cost_of_three_rules(int count) {
  const Sandbox home;
  // Made in a child too, and handed on through list.json: what the parent holds at a fork counts
  // towards the next child's peak, so a list of 100,000 names here would blur the result.
  cost_of([&] { home.write("list.json", json::to_json_string(fill(home, count))); });
  return cost_of([&] {
    std::vector<Rule> rules = {
        rule_of({{"name", "contains", "report"}, {"size", "gt", "1 KB"}}, {move_to("Reports")}),
        rule_of({{"name", "contains", "note"}}, {move_to(".")}),
        rule_of({{"name", "ends_with", "0.txt"}}, {rename_to("old {stem}")})};
    rules[0].stop_on_match = false;
    Program program(home);
    const std::string arguments =
        program.arguments(rules, json::from_json<Texts>(home.read("list.json")), home / "in");
    program.call("execute_rules", arguments, R"("rulesRun":3,)");
  });
}

// Measured once for the two ratios.
const Cost& growth_of_three_rules() {
  // Set up once, by whichever benchmark asks first. With ten times the files, work in proportion
  // to their number gives at most about 10, and quadratic work comes near 100.
  static const Cost few = cost_of_three_rules(10'000), many = cost_of_three_rules(100'000);
  static const Cost growth{many.cpu_seconds / few.cpu_seconds, many.peak_memory / few.peak_memory};
  return growth;
}

void three_rules_time(benchmark::State& state) {
  for (auto _ : state)
    tell_ratio(state, "takes", growth_of_three_rules().cpu_seconds, "long as for a tenth of the files", 12);
}
BENCHMARK(three_rules_time)->Unit(benchmark::kMillisecond)->Iterations(1);

// The milliseconds shown here are close to nothing if three_rules_time ran before, as the costs
// are kept. Only the ratio tells something.
void three_rules_memory(benchmark::State& state) {
  for (auto _ : state)
    tell_ratio(state, "needs", growth_of_three_rules().peak_memory, "much memory as for a tenth of the files",
               10);
}
BENCHMARK(three_rules_memory)->Unit(benchmark::kMillisecond)->Iterations(1);

void preview(benchmark::State& state) {
  const Sandbox home;
  Program program(home);
  const Rule rule =
      rule_of({{"name", "contains", "report"}, {"size", "gt", "1 KB"}, {"modified", "newer_than", 30}},
              {move_to("Reports/{modified.year}")});
  const std::string arguments = program.arguments({rule}, fill(home, 100'000), home / "in");
  // find rounds sizes up to whole kilobytes: 1,500 bytes count as 2 and pass +1k, while 10 bytes
  // count as 1 and do not.
  const std::string find = fmt::format("find '{}' -type f -iname '*report*' -size +1k -mtime -30 >/dev/null",
                                       (home / "in").native());
  // The best of each: other programs on the computer only ever make it longer.
  Clock::duration ours = Clock::duration::max(), theirs = ours;
  for (auto _ : state) {
    theirs = std::min(theirs, time_of([&] { shell(find); }));
    // Of the numbers from 0 to 99,999, 6,667 divide by both 3 and 5, and those files are the large
    // reports. All files are new, so the date rules none out.
    ours = std::min(
        ours, time_of([&] { program.call("execute_rule_dry_run", arguments, R"("filesMatched":6667,)"); }));
  }
  tell_ratio(state, ours, "find", theirs, 3);
}
BENCHMARK(preview)->Unit(benchmark::kMillisecond)->Iterations(7);

// A rule finds what it has made among all that was done to each file.
void preview_after_four_rules(benchmark::State& state) {
  const Sandbox home;
  Program program(home);
  const Texts ids = {"a", "b", "c", "d"};
  std::vector<Rule> rules;
  // The ids are fixed so that later calls can name the stored rules. The call of arguments() below
  // is there only to store them, and its text is dropped.
  for (const std::string& id : ids) rules.emplace_back(rule_of({}, {rename_to(id + " {stem}")})).id = id;
  program.arguments(rules, {}, "");
  for (int i = 0; i < 10'000; ++i) home.write(fmt::format("in/note {}.txt", i), "x");
  // Lists the folder anew each time, because each run renames every file: "note 0.txt" becomes "a
  // note 0.txt", then "b a note 0.txt".
  const auto arguments = [&](const std::string& id) {
    Texts files;
    for (const auto& file : std::filesystem::directory_iterator(home / "in")) files.push_back(file.path());
    return Program::arguments_for({id}, files, home / "in");
  };
  const auto time_of_preview = [&] {
    const std::string first_rule = arguments("a");
    Clock::duration best = Clock::duration::max();
    for (int i = 0; i < 7; ++i)
      best = std::min(best, time_of([&] {
                        program.call("execute_rule_dry_run", first_rule, R"("filesMatched":10000,)");
                      }));
    return best;
  };
  for (auto _ : state) {
    const Clock::duration first = time_of_preview();
    for (const std::string& id : ids)
      program.call("execute_rule_confirmed", arguments(id), R"("filesProcessed":10000,)");
    tell_ratio(state, time_of_preview(), "the first", first, 1.5);
  }
}
// Once only, as a second iteration would take its first time from files that the four rules have
// already renamed.
BENCHMARK(preview_after_four_rules)->Unit(benchmark::kMillisecond)->Iterations(1);

// Of words, so that there is something to compress.
Texts fill_with_letters(const Sandbox& home) {
  // The fixed seed gives both sides the same letters, about 100 MB in all.
  std::mt19937 random(7);
  Texts files;
  for (int i = 0; i < 10'000; ++i) {
    std::string text;
    while (text.size() < 10'000) text += fmt::format("w{:x} ", random() % 3000);
    files.push_back(home.write(fmt::format("in/letter {}.txt", i), text));
  }
  // Otherwise the system might still be writing these files to the disk while the clock runs.
  sync();
  return files;
}

void run_with_zip(benchmark::State& state) {
  Clock::duration ours = Clock::duration::max(), theirs = ours;
  for (auto _ : state) {
    // New folders each time, since both sides move their files away.
    const Sandbox home, rival;
    Program program(home);
    const Rule rule = rule_of({}, {move_to("Old"), rename_to("{modified.year} {stem}")});
    const std::string arguments = program.arguments({rule}, fill_with_letters(home), home / "in");
    ours = std::min(ours, time_of([&] {
                      program.call("execute_rule_confirmed", arguments, R"("filesProcessed":10000,)");
                    }));
    fill_with_letters(rival);
    const std::string command =
        fmt::format("cd '{}' && zip -qr in.zip in && mkdir Old && find in -type f -exec mv -t Old {{}} +",
                    rival.path().native());
    theirs = std::min(theirs, time_of([&] { shell(command); }));
  }
  tell_ratio(state, ours, "zip and mv", theirs, 1.3);
}
BENCHMARK(run_with_zip)->Unit(benchmark::kMillisecond)->Iterations(2);

// From each place in a name it tries for long, but never so long that one search is given up.
void slow_pattern(benchmark::State& state) {
  const Sandbox home;
  Program program(home);
  std::string name;
  // 13 runs of 17 letters and a dash make 234 characters, which leaves room for the number within
  // the usual limit of 255 bytes. A run can be split into groups in 2^16 = 65,536 ways, and the
  // dash after it makes each of them fail at the $.
  for (int i = 0; i < 13; ++i) name += std::string(17, 'a') + "-";
  Texts files;
  for (int i = 0; i < 10'000; ++i) files.push_back(home.write(fmt::format("in/{}{}", name, i), ""));
  const auto time_for = [&](size_t count) {
    const Rule rule = rule_of({{"name", "regex", "(a+)+$"}}, {move_to("Old")});
    const std::string arguments =
        program.arguments({rule}, {files.begin(), files.begin() + count}, home / "in");
    // Processor time of the whole process, so that waiting for other programs does not count.
    const std::clock_t begin = std::clock();
    program.call("execute_rule_dry_run", arguments, "takes too long");
    return static_cast<double>(std::clock() - begin);
  };
  // Ten times the names may take only 1.5 times as long, so the rule has to give up after a
  // bounded effort instead of trying the pattern on each name.
  for (auto _ : state)
    tell_ratio(state, "takes", time_for(10'000) / time_for(1'000), "long as for a tenth of the names", 1.5);
}
BENCHMARK(slow_pattern)->Unit(benchmark::kMillisecond)->Iterations(1);

}  // namespace
}  // namespace quorva::rules
