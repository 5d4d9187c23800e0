// How soon a person sees the program: its first page in the real window, on a screen that nobody sees.
#include <benchmark/benchmark.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "app/app.h"
#include "bench/ratio.h"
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

  // Somebody who is signed in, and without a network stays so.
  write_file(home_folder() / ".quorva/auth.json",
             R"({"access_token":"a","refresh_token":"r","email":"ann@example.com"})");
  setenv("QUORVA_ENDPOINTS", "service=http://127.0.0.1:9", 1);
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();
}
