// How soon a person sees the program, in its real windows on a screen that nobody sees: its first page, and
// the quick search.
#include <benchmark/benchmark.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <semaphore>
#include <stdexcept>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

#include "app/app.h"
#include "bench/ratio.h"
#include "os/child_process.h"
#include "os/file_store.h"
#include "os/folders.h"
#include "pages/page_files.h"
#include "shell/gtk_desktop.h"

namespace quorva {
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

// A process of its own, as for a person. It ends when the page is painted.
int show(std::string_view what) {
  const bool is_empty = what == "nothing";
  static std::string first_page{is_empty ? "<!doctype html><main><h1></h1></main>"
                                         : find_page_file("/").bytes};
  first_page += kTellPainted;
  GtkDesktop& desktop = *new GtkDesktop(data_folder() / "pages", [](std::string_view path) {
    if (path == kPainted) std::_Exit(0);
    return path == "/" ? PageFile{"text/html", first_page} : find_page_file(path);
  });
  App& app = *new App(desktop, Launch{});
  app.start();
  return desktop.run(app.commands()) + 1;
}

std::chrono::steady_clock::duration time_to_show(const char* what) {
  return time_of([&] {
    const std::string program = program_file().string();
    const std::vector<const char*> words{program.c_str(), kShow.data(), what, nullptr};
    pid_t process;
    int end = 1;
    const bool runs =
        !posix_spawn(&process, words[0], nullptr, nullptr, const_cast<char**>(words.data()), environ);
    if (!runs || waitpid(process, &end, 0) < 0 || end) throw std::runtime_error("No page was painted");
  });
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

  // Somebody who is signed in, and without a network stays so.
  write_file(home_folder() / ".quorva/auth.json",
             R"({"access_token":"a","refresh_token":"r","email":"ann@example.com"})");
  setenv("QUORVA_ENDPOINTS", "service=http://127.0.0.1:9", 1);
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();
}
