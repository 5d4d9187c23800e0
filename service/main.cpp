// quorva-service: the web service that Quorva talks to.
//
// With nothing but a folder it serves one person on one computer. Quorva starts it so, with its listening
// socket as file 3 and the lock of the folder as file 4, which it holds by keeping it open. For the rest see
// serve.h.
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdio>
#include <filesystem>
#include <string>
#include <vector>

#include "base/log.h"
#include "os/standard_files.h"
#include "service/calls.h"
#include "service/lifetime.h"
#include "service/serve.h"

namespace quorva::service {
namespace {

constexpr int kSocket = 3;
constexpr int kLock = 4;

constexpr const char* kUsage =
    "usage: quorva-service --serve FOLDER --address URL --listen HOST:PORT\n"
    "                      [--certificate FILE --key FILE] [--open-sign-up]\n"
    "       quorva-service --reset FOLDER EMAIL\n";

int serve_own(const std::filesystem::path& folder) {
  for (const int file : {kSocket, kLock}) {
    if (fcntl(file, F_SETFD, FD_CLOEXEC) != 0) {
      std::fputs(kUsage, stderr);
      return 2;
    }
  }
  std::filesystem::current_path("/");  // Or the folder where Quorva was started could not be unmounted.
  start_log_file(folder / "service.log");
  Lifetime lifetime(folder);
  Office office(folder);
  Models models;
  Server server(kSocket, folder);
  add_calls(server, office, models);
  log_info("The service answers");
  server.run([&](SteadyTime last_call) { return lifetime.is_needed(last_call); });
  return 0;
}

int run(const std::vector<std::string>& words) {
  if (words.size() == 1 && !words[0].starts_with('-')) return serve_own(words[0]);
  umask(077);
  if (words.size() >= 2 && words[0] == "--serve") {
    serve_shared(std::filesystem::absolute(words[1]), std::span(words).subspan(2));
  } else if (words.size() == 3 && words[0] == "--reset") {
    std::puts(make_reset_link(words[1], words[2]).c_str());
  } else {
    std::fputs(kUsage, stderr);
    return 2;
  }
  return 0;
}

}  // namespace
}  // namespace quorva::service

int main(int argc, char** argv) {
  quorva::open_standard_files();
  try {
    return quorva::service::run({argv + 1, argv + argc});
  } catch (const std::exception& fault) {
    quorva::log_error("quorva-service: {}", fault.what());
    return 1;
  }
}
