// quorva-service FOLDER: the web service that Quorva talks to, for one person on one computer. Quorva starts
// it with its listening socket as file 3 and the lock of the folder as file 4, which it holds by keeping it
// open.
#include <fcntl.h>
#include <unistd.h>

#include <cstdio>
#include <filesystem>

#include "base/log.h"
#include "os/standard_files.h"
#include "service/calls.h"
#include "service/lifetime.h"

namespace quorva::service {
namespace {

constexpr int kSocket = 3;
constexpr int kLock = 4;

int run_service(const std::filesystem::path& folder) {
  for (const int file : {kSocket, kLock}) {
    if (fcntl(file, F_SETFD, FD_CLOEXEC) != 0) {
      std::fputs("quorva-service is started by Quorva.\n", stderr);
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

}  // namespace
}  // namespace quorva::service

int main(int argc, char** argv) {
  quorva::open_standard_files();
  if (argc != 2) {
    std::fputs("usage: quorva-service FOLDER\n", stderr);
    return 2;
  }
  try {
    return quorva::service::run_service(argv[1]);
  } catch (const std::exception& fault) {
    quorva::log_error("The service cannot start: {}", fault.what());
    return 1;
  }
}
