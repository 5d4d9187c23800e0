// quorva-host: the whole program without windows.
//
//   quorva-host                is driven by lines on standard input, see line_calls.h
//   quorva-host --http PORT    also by a browser, at the address in its first line; 0 is any free port
//   quorva-host --types        prints the types for the pages and ends
#include <fmt/format.h>

#include <algorithm>
#include <charconv>
#include <chrono>
#include <iostream>
#include <optional>
#include <string>
#include <string_view>

#include "app/app.h"
#include "app/end_signals.h"
#include "app/own_service.h"
#include "app/service_choice.h"
#include "app/single_instance.h"
#include "base/panic.h"
#include "base/thread.h"
#include "files/move/running_operations.h"
#include "host/line_calls.h"
#include "host/line_desktop.h"
#include "host/line_output.h"
#include "host/page_server.h"
#include "net/endpoints.h"
#include "os/folders.h"
#include "os/standard_files.h"
#include "pages/page_files.h"

namespace quorva {
namespace {

struct Options {
  bool types = false;
  std::optional<uint16_t> http_port;
};

uint16_t read_port(const std::string& text) {
  uint16_t port = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), port);
  if (error != std::errc() || *end != '\0') throw ProgramError("--http needs a port, or 0 for a free one.");
  return port;
}

Options read_options(const std::vector<std::string>& arguments) {
  Options options;
  options.types = std::ranges::find(arguments, "--types") != arguments.end();
  const auto http = std::ranges::find(arguments, "--http");
  if (http != arguments.end()) options.http_port = read_port(http + 1 == arguments.end() ? "" : http[1]);
  return options;
}

std::string print_ready(const PageServer* pages) {
  return pages ? fmt::format(R"({{"ready":true,"url":"{}"}})", pages->url()) : R"({"ready":true})";
}

// Whoever has started this program may be gone, too. Then moves are finished, but nothing else is waited for:
// a model may take half an hour, and no other Quorva can start meanwhile.
void finish_calls(LineCalls& calls, const LineOutput& output) {
  while (!calls.wait_until_answered(std::chrono::seconds(5)))
    if (!output.has_reader() && !are_files_moving()) return;
}

int run_host(Launch launch) {
  const Options options = read_options(launch.arguments);
  LineDesktop desktop;
  if (options.types) {
    std::cout << App(desktop, launch).commands().typescript();
    return 0;
  }

  install_panic_log(home_folder());
  LineOutput output;
  const auto write = [&](std::string line) { output.write(std::move(line)); };
  const auto instance = SingleInstance::claim(data_folder(), launch);
  if (!instance)
    throw ProgramError("Quorva already runs with this data folder; it was told about this start.");

  take_up_service_choice();
  const auto service = start_own_service();
  tell_pages_service(address_of(Endpoint::kService));

  App app(desktop, launch);
  instance->on_launch([&](const Launch& second) { app.launched_again(second); });
  quit_on_signals([&] { desktop.quit(0); });
  app.before_end([&] { output.close(); });

  LineCalls calls(app.commands(), desktop.dialogs());
  std::optional<PageServer> pages;
  if (options.http_port) pages.emplace(calls, *options.http_port);
  if (pages && service) service->allow_pages(pages->address());
  desktop.add_listener(write);
  if (pages) desktop.add_listener([&](const std::string& line) { pages->send_to_all(line); });

  app.commands().when_open([&] { output.write(print_ready(pages ? &*pages : nullptr)); });
  app.start();
  std::ios::sync_with_stdio(false);  // Or every character is read alone.
  start_thread("lines", [&] {
    for (std::string line; std::getline(std::cin, line);) calls.take(line, write);
    // Nobody answers any more: what waits for a person ends.
    desktop.dialogs().cancel_all();
    app.commands().call("cancel_browser_sign_in", "{}", [](const CommandAnswer&) {});
    finish_calls(calls, output);
    desktop.quit(0);
  }).detach();
  app.end(desktop.run());
}

}  // namespace
}  // namespace quorva

int main(int argc, char** argv) {
  quorva::open_standard_files();
  try {
    return quorva::run_host(quorva::Launch::from(argc, argv));
  } catch (const quorva::Error& error) {
    std::cerr << "quorva-host: " << error.what() << "\n";
    return 1;
  }
}
