// The real windows, on a screen that nobody sees: how soon a person sees the first page and the quick search,
// and whether the program grows while they work.
#include <benchmark/benchmark.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <semaphore>
#include <sstream>
#include <stdexcept>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

#include "app/app.h"
#include "app/own_service.h"
#include "bench/ratio.h"
#include "net/endpoints.h"
#include "os/child_process.h"
#include "os/file_store.h"
#include "os/folders.h"
#include "pages/page_files.h"
#include "shell/gtk_desktop.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

// After the frame that shows its heading, the page asks for a file of this name.
constexpr std::string_view kPainted = "/painted";
constexpr std::string_view kTellPainted = R"(<script>
  requestAnimationFrame(function look() {
    if (document.querySelector("main h1")) setTimeout(() => fetch("/painted"));
    else requestAnimationFrame(look);
  });
</script>)";

constexpr std::string_view kShow = "--show";
constexpr std::string_view kWork = "--work";

int run_window(GtkDesktop::FindFile find_file) {
  GtkDesktop& desktop = *new GtkDesktop(data_folder() / "pages", std::move(find_file));
  App& app = *new App(desktop, Launch{});
  app.start();
  return desktop.run(app.commands()) + 1;
}

// In a process of its own, as for a person.
void run_self(std::string_view role, const char* argument) {
  const std::string program = program_file().string();
  const std::vector<const char*> words{program.c_str(), role.data(), argument, nullptr};
  pid_t process;
  int end = 1;
  const bool runs =
      !posix_spawn(&process, words[0], nullptr, nullptr, const_cast<char**>(words.data()), environ);
  if (!runs || waitpid(process, &end, 0) < 0 || end) throw std::runtime_error("The window did not finish");
}

// Ends when the page is painted.
int show(std::string_view what) {
  const bool is_empty = what == "nothing";
  static std::string first_page{is_empty ? "<!doctype html><main><h1></h1></main>"
                                         : find_page_file("/").bytes};
  first_page += kTellPainted;
  return run_window([](std::string_view path) {
    if (path == kPainted) std::_Exit(0);
    return path == "/" ? PageFile{"text/html", first_page} : find_page_file(path);
  });
}

std::chrono::steady_clock::duration time_to_show(const char* what) {
  return time_of([&] { run_self(kShow, what); });
}

void first_page_painted(benchmark::State& state) {
  time_to_show("nothing");  // Whoever is first pays for more.
  std::chrono::steady_clock::duration ours{}, theirs{};
  for (auto _ : state) {
    ours += time_to_show("first page");
    theirs += time_to_show("nothing");
  }
  tell_ratio(state, ours, "an empty page in the same window", theirs, 2);
}
BENCHMARK(first_page_painted)->Unit(benchmark::kMillisecond)->Iterations(5);

// The page asks for "/ready" when its field is there, and for "/typed" after the frame that shows a letter in
// it.
constexpr std::string_view kTellTyped = R"(<script>
  (function look() { document.querySelector("input") ? fetch("/ready") : setTimeout(look, 50); })();
  addEventListener("input", () => requestAnimationFrame(() => setTimeout(() => fetch("/typed"))));
</script>)";

constexpr std::string_view kType = "--type";
constexpr int kCalls = 9;

void xdotool(std::vector<std::string> words) {
  words.insert(words.begin(), "xdotool");
  run_child({words, "", {}, {}}, Run());
}

void call_and_type(std::counting_semaphore<>& told) {
  xdotool({"key", "super+shift+s"});
  while (run_child({{"xdotool", "getactivewindow", "getwindowname"}, "", {}, {}}, Run()).output !=
         "Quorva Search\n") {
  }
  xdotool({"key", "a"});
  told.acquire();
}

// A process of its own. It calls its quick search a few times, and prints the median of the times in
// nanoseconds.
int type_into(std::string_view what) {
  static std::counting_semaphore<> told(0);
  static std::string page{what == "nothing" ? "<!doctype html><input autofocus>" : find_page_file("/").bytes};
  page += kTellTyped;
  GtkDesktop& desktop = *new GtkDesktop(data_folder() / "pages", [](std::string_view path) {
    if (path == "/ready" || path == "/typed") told.release();
    return path == "/spotlight" ? PageFile{"text/html", page} : find_page_file(path);
  });
  App& app = *new App(desktop, Launch{{"--hidden"}, {}});
  app.start();
  std::thread([&desktop] {
    told.acquire();
    std::vector<std::chrono::nanoseconds> times;
    for (int call = 0; call < kCalls; ++call) {
      std::this_thread::sleep_for(std::chrono::seconds(1));  // Until all is quiet.
      times.push_back(time_of([] { call_and_type(told); }));
      desktop.hide_window("search");
    }
    std::ranges::sort(times);
    fmt::print("{}\n", times[kCalls / 2].count());
    std::fflush(stdout);
    std::_Exit(0);
  }).detach();
  return desktop.run(app.commands()) + 1;
}

std::chrono::nanoseconds time_to_type(const char* what) {
  const ChildResult result =
      run_child({{program_file(), kType.data(), what}, "", {}, std::chrono::minutes(2)}, Run());
  if (!result.ok()) throw std::runtime_error("No letter was typed");
  return std::chrono::nanoseconds(std::stoll(result.output));
}

void quick_search_takes_a_letter(benchmark::State& state) {
  std::chrono::nanoseconds ours{}, theirs{};
  for (auto _ : state) {
    ours += time_to_type("quick search");
    theirs += time_to_type("nothing");
  }
  tell_ratio(state, ours, "a bare field in the same window", theirs, 1.5);
}
BENCHMARK(quick_search_takes_a_letter)->Unit(benchmark::kMillisecond)->Iterations(1);

// --- Memory ---

constexpr int kFiles = 250;
constexpr int kEarlyRound = 3;
constexpr int kLastRound = 30;

struct Memory {
  double allocated = 0;  // Megabytes.
  double mapped = 0;  // Code and other files. The processes share them, so only those of the largest count.
  double all() const { return allocated + mapped; }
};

// Of the program, its service and the web view's processes, which are known by their home folder. Not their
// proportional set size: that changes with what else runs on the computer.
Memory memory_of_all() {
  const std::string home = "HOME=" + home_folder().string() + '\0';
  Memory memory;
  for (const auto& process : fs::directory_iterator("/proc")) {
    const auto read = [&](const char* name) {
      return (std::ostringstream() << std::ifstream(process.path() / name).rdbuf()).str();
    };
    if (process.is_symlink() || read("environ").find(home) == std::string::npos) continue;
    const std::string status = read("status");
    const auto megabytes = [&](std::string_view field) {
      const size_t at = status.find(field);
      return at == std::string::npos ? 0 : std::stod(status.substr(at + field.size())) / 1024;
    };
    memory.allocated += megabytes("RssAnon:");
    memory.mapped = std::max(memory.mapped, megabytes("RssFile:") + megabytes("RssShmem:"));
  }
  return memory;
}

// Somebody new, with the real service. Ends after the last round, and leaves both sizes in `report`.
int work(const fs::path& report) {
  const fs::path folder = home_folder() / "Downloads";
  constexpr const char* kKinds[] = {"txt", "jpg", "mp3", "zip", "csv"};
  for (int i = 0; i < kFiles; ++i) {
    write_file(folder / fmt::format("file {}.{}", i, kKinds[i % std::size(kKinds)]), std::to_string(i));
  }
  const auto service = start_own_service();
  tell_pages_service(address_of(Endpoint::kService));
  const std::string script = "<script type=module>" + read_file(SORT_AND_UNDO).value();
  static const std::string sign_up = "<!doctype html>" + script + "signUp()</script>";
  static const std::string pages =
      fmt::format("{}{}sortAndUndo('{}')</script>", find_page_file("/").bytes, script, folder.native());
  return run_window([report, round = 0, early = Memory()](std::string_view path) mutable {
    if (path == "/") return PageFile{"text/html", sign_up};
    if (path == "/history") return PageFile{"text/html", pages};
    if (path != "/round") return find_page_file(path);
    if (++round == kEarlyRound) early = memory_of_all();
    if (round < kLastRound) return PageFile{"text/plain", "Go on"};
    const Memory late = memory_of_all();
    write_file(report,
               fmt::format("{} {} {} {}", early.allocated, early.mapped, late.allocated, late.mapped));
    std::_Exit(0);
  });
}

void memory_after_many_sorts(benchmark::State& state) {
  const fs::path home = home_folder();
  const fs::path report = home / "memory";
  unsetenv("QUORVA_ENDPOINTS");
  setenv("HOME", (home / "worker").c_str(), 1);
  for (auto _ : state) run_self(kWork, report.c_str());
  setenv("HOME", home.c_str(), 1);
  Memory early, late;
  std::ifstream(report) >> early.allocated >> early.mapped >> late.allocated >> late.mapped;
  state.counters["MB_early"] = early.all();
  state.counters["MB_late"] = late.all();
  state.counters["ratio_of_allocated"] = late.allocated / early.allocated;
  tell_ratio(state, "needs", late.all() / early.all(),
             fmt::format("much memory after {} sorts as after {}", kLastRound, kEarlyRound), 1.3);
}
BENCHMARK(memory_after_many_sorts)->Unit(benchmark::kSecond)->Iterations(1);

}  // namespace
}  // namespace quorva

int main(int argc, char** argv) {
  using namespace quorva;
  if (!getenv("QUORVA_UNSEEN_SCREEN")) {
    std::vector<char*> words{const_cast<char*>(UNSEEN_SCREEN)};
    words.insert(words.end(), argv, argv + argc + 1);
    execv(UNSEEN_SCREEN, words.data());
    return 1;
  }
  if (argc == 3 && argv[1] == kShow) return show(argv[2]);
  if (argc == 3 && argv[1] == kType) return type_into(argv[2]);
  if (argc == 3 && argv[1] == kWork) return work(argv[2]);

  // Somebody who is signed in, and without a network stays so.
  write_file(home_folder() / ".quorva/auth.json",
             R"({"access_token":"a","refresh_token":"r","email":"ann@example.com"})");
  setenv("QUORVA_ENDPOINTS", "service=http://127.0.0.1:9", 1);
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();
}
