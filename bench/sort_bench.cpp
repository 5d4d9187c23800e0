// Plans with many files.
#include <benchmark/benchmark.h>
#include <fmt/format.h>
#include <malloc.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <limits>
#include <map>
#include <stdexcept>
#include <string>

#include "bench/ratio.h"
#include "net/endpoints.h"
#include "sort/apply/apply_sort.h"
#include "sort/plan/plan_reply.h"
#include "sort/preview/preview.h"
#include "tests/cases/bent_replies.h"
#include "tests/sandbox.h"
#include "tests/sort/input_file.h"
#include "tests/stand-ins/model_server.h"

namespace quorva {
namespace {

// A home with a folder full of documents, and a plan that sends them to a hundred folders.
struct FullFolder {
  FullFolder(int count, size_t size) {
    setenv("HOME", home.path().c_str(), 1);
    const std::string content(size, 'a');
    for (int i = 0; i < count; ++i) {
      const std::string name = fmt::format("Invoice {}.pdf", i);
      home.write("in/" + name, content + name);
      plan.push_back({.file = name,
                      .target_folder = fmt::format("Invoices/{}", i % 100),
                      .rename = {},
                      .reason = {},
                      .fallback_routed = {},
                      .source_path = {}});
    }
    sync();  // What was written here is not the business of who is measured.
  }

  std::string sort(BackupMode backup_mode) {
    const SortApplyResult result =
        run_apply_sort(*db, {.plan = plan, .folder = in, .backup_mode = backup_mode}, {});
    if (result.moved_files != plan.size()) throw std::runtime_error(result.status_message.text);
    return *result.session_id;
  }
  const Sandbox home;
  const std::filesystem::path in = home / "in";
  std::vector<SortingPlan> plan;
  std::shared_ptr<Database> db = Database::open(home / "quorva.db", {});
};

// Of a process that does nothing else, but begins with the memory that this one has. So this stands first.
double peak_memory_of_sort(int count) {
  const pid_t child = fork();
  if (child == 0) {
    FullFolder(count, 100).sort(BackupMode::kSkip);
    _exit(0);
  }
  int status = 0;
  rusage usage{};
  wait4(child, &status, 0, &usage);
  if (status != 0) throw std::runtime_error("the sort failed");
  return static_cast<double>(usage.ru_maxrss);
}

void memory_of_a_large_sort(benchmark::State& state) {
  double large = 0, small = 0;
  for (auto _ : state) {
    small = peak_memory_of_sort(10'000);
    large = peak_memory_of_sort(100'000);
  }
  tell_ratio(state, "needs", large / small, "much memory as for a tenth of the files", 10);
}
BENCHMARK(memory_of_a_large_sort)->Unit(benchmark::kMillisecond)->Iterations(1);

void run_command(const std::string& command) {
  if (std::system(command.c_str()) != 0) throw std::runtime_error(command);
}

// Beside the copies, which six threads make, a processor is busy with History's rows, the renames and a look
// at each file, planning who goes where, and the lists of the backup. The rival does the copies and the
// renames alone.
void sort_with_backup(benchmark::State& state) {
  std::chrono::steady_clock::duration ours{}, theirs{};
  for (auto _ : state) {
    FullFolder full(10'000, 100'000);
    const std::string home = full.home.path();
    const auto copy_and_move = [&] {
      run_command("cp -a " + home + "/in " + home + "/copy");
      std::filesystem::create_directory(full.home / "moved");
      run_command("mv " + home + "/copy/* " + home + "/moved");
    };
    const auto clear = [&] {
      run_command("rm -r " + home + "/copy " + home + "/moved");
      sync();
    };
    // In a virtual machine, memory that nobody has used yet makes the very same copy take up to three times
    // as long. So both get what this one leaves.
    copy_and_move();
    clear();
    theirs += time_of(copy_and_move);
    clear();
    ours += time_of([&] { full.sort(BackupMode::kForce); });
  }
  tell_ratio(state, ours, "cp -a and one mv of the same files", theirs, 1);
}
BENCHMARK(sort_with_backup)->Unit(benchmark::kMillisecond)->Iterations(3);

// A model that answers at once. Where INEXACT is true, it writes names as small ones do.
constexpr std::string_view kModel = R"js([{"always": true, "compute": "({ text }) => {
  const folder = (n) => `Topic ${n % 10}/Part ${n % 100}`;
  if (text.includes('Design the complete')) return JSON.stringify({ folders: Array.from({ length: 100 }, (_, n) => folder(n)) });
  const lines = text.split('Files:\\n')[1].split('\\nSorting Prompt:')[0].split('\\n');
  const rows = lines.map((line) => JSON.parse(line)).map(({ fileId, size }, n) => ({ file: INEXACT ? `${n + 1}. ${fileId.toUpperCase().replace('.TXT', '')}` : fileId, targetFolder: folder(size), reason: 'It is about that.' }));
  return JSON.stringify({ newFolders: [], sortingPlan: rows });
}"}])js";

struct FilesToPlan {
  explicit FilesToPlan(LLMStrategy strategy, bool is_inexact = false) {
    setenv("HOME", home.path().c_str(), 1);
    models.byok.set_byok_config({.openai_api_key = "key", .openai_model = "gpt-4o"});
    models.ollama.set_ollama_model("llama3.2");
    models.set_llm_strategy(strategy);
    std::string script(kModel);
    script.replace(script.find("INEXACT"), 7, is_inexact ? "true" : "false");
    server.play(script);
  }

  // The processor's time that planning takes, without that of the model.
  std::chrono::microseconds plan(size_t count) {
    PreviewRequest request{.prompt = "By topic"};
    for (size_t n = 0; n < count; ++n) {
      const std::string name = fmt::format("Notes {}.txt", n);
      request.files.push_back(json::Value::Object{{"path", fmt::format("/in/{}/{}", n % 300, name)},
                                                  {"name", name},
                                                  {"size", n},
                                                  {"modifiedAt", "1700000000"}});
    }
    TaskList tasks;
    told = 0;
    const Run run = tasks.start("sort", [&](auto, const std::string& payload) { told += payload.size(); });
    const auto start = processor_time();
    const SortingResult plan = run_sort_preview(*db, models, std::move(request), run);
    const auto time = processor_time() - start;
    if (plan.sorting_plan.size() != count) throw std::runtime_error("the plan is not whole");
    return time;
  }

  static std::chrono::microseconds processor_time() {
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    const auto time = [](const timeval& part) {
      return std::chrono::seconds(part.tv_sec) + std::chrono::microseconds(part.tv_usec);
    };
    return time(usage.ru_utime) + time(usage.ru_stime);
  }

  size_t told = 0;  // Bytes that the pages got for the last plan.

  const Sandbox home;
  ModelServer server;
  const bool has_models =
      (replace_endpoints(fmt::format("openai={};ollama={}", server.url("openai"), server.url("ollama"))),
       true);
  std::shared_ptr<Database> db = Database::open(home / "quorva.db", {});
  Tokens tokens{home / "auth.json", "", nullptr};
  LLMService models{tokens};
};

void plan_many_files(benchmark::State& state, LLMStrategy strategy, bool is_inexact) {
  FilesToPlan files(strategy, is_inexact);
  files.plan(1000);
  std::chrono::microseconds large{}, small{};
  for (auto _ : state) {
    small += files.plan(1000);
    large += files.plan(10'000);
  }
  tell_ratio(state, large, "for a tenth of the files", small, 12);
}
BENCHMARK_CAPTURE(plan_many_files, with_a_tree, LLMStrategy::kByok, false)
    ->Unit(benchmark::kMillisecond)
    ->Iterations(3);
BENCHMARK_CAPTURE(plan_many_files, in_batches, LLMStrategy::kLocalOllama, false)
    ->Unit(benchmark::kMillisecond)
    ->Iterations(3);
BENCHMARK_CAPTURE(plan_many_files, by_inexact_names, LLMStrategy::kLocalOllama, true)
    ->Unit(benchmark::kMillisecond)
    ->Iterations(3);

// One plan in each of the forms into which models bend it.
struct BentPlan {
  explicit BentPlan(size_t count) {
    std::vector<MeantRow> plan;
    for (size_t n = 0; n < count; ++n) {
      const std::string file = fmt::format("{}/Notes {}.txt", n % 300, n);
      files.push_back(input_file(file));
      plan.push_back({file, n % 20 ? fmt::format("Topic {}/Part {}", n % 10, n % 100) : ""});
    }
    for (BentReply& reply : bent_replies(plan)) replies[reply.kind] = std::move(reply.text);
  }

  std::chrono::microseconds read(const std::string& form) const {
    const auto start = FilesToPlan::processor_time();
    read_plan_reply(replies.at(form), files, "");
    return FilesToPlan::processor_time() - start;
  }

  std::vector<InputFile> files;
  std::map<std::string, std::string> replies;
};

void read_a_large_reply(benchmark::State& state) {
  // In a virtual machine, new memory takes longer than the reading. So what is free is kept.
  mallopt(M_MMAP_THRESHOLD, 32 << 20);
  mallopt(M_TRIM_THRESHOLD, 1 << 30);
  const BentPlan small(1000), large(10'000);
  std::map<double, std::string> forms;  // By how many times as long they take.
  for (auto _ : state) {
    for (const auto& [form, reply] : large.replies) {
      double least = std::numeric_limits<double>::max();  // Others use the computer, too.
      for (int round = 0; round < 3; ++round) {
        std::chrono::duration<double> ten_small{};
        for (int i = 0; i < 10; ++i) ten_small += small.read(form);
        least = std::min(least, 10 * (large.read(form) / ten_small));
      }
      forms[least] = form;
    }
  }
  const auto& [ratio, form] = *forms.rbegin();
  tell_ratio(state, "takes", ratio,
             fmt::format("long as for a tenth of the rows in the worst form, {}", form), 12);
}
BENCHMARK(read_a_large_reply)->Unit(benchmark::kMillisecond)->Iterations(1);

void show_many_files(benchmark::State& state) {
  FilesToPlan files(LLMStrategy::kLocalOllama);
  double large = 0, small = 0;
  for (auto _ : state) {
    files.plan(100);
    small = files.told / 100.0;
    files.plan(10'000);
    large = files.told / 10'000.0;
  }
  tell_ratio(state, "sends the pages", large / small, "much for each file as for 100 files", 1.5);
}
BENCHMARK(show_many_files)->Unit(benchmark::kMillisecond)->Iterations(1);

}  // namespace
}  // namespace quorva
