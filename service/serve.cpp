/*
 * Runs the shared service from the words of a command line, and makes links that reset a password.
 * serve_shared checks the words before it touches the folder, then locks the folder, opens its log
 * and its data, listens, and leaves the server's address in a file. make_reset_link reads that
 * file in another process, which is how it knows where a link must lead. It takes no lock and
 * opens the database without an Office, so it can work beside a running service.
 */
#include "service/serve.h"

#include <fcntl.h>
#include <fmt/format.h>
#include <netdb.h>
#include <sys/file.h>
#include <sys/resource.h>
#include <sys/socket.h>

#include <cstdio>
#include <memory>

#include "base/log.h"
#include "db/engine/damage.h"
#include "db/engine/damaged_log.h"
#include "net/http.h"
#include "net/url.h"
#include "os/file_descriptor.h"
#include "os/file_store.h"
#include "os/private_dir.h"
#include "os/system_error.h"
#include "service/calls.h"

namespace quorva::service {
namespace fs = std::filesystem;
namespace {

constexpr const char* kAddressFile = "address";  // For the links that are made while it runs.

struct Options {
  Sharing sharing;
  std::string listen;  // "0.0.0.0:443", "[::]:443"
};

Options read_options(std::span<const std::string> words) {
  // The keys are the options that take a value, so a word not found among them is unknown. An
  // option given twice keeps its last value, and an empty value counts as not given.
  Fields given{{"--address", ""}, {"--listen", ""}, {"--certificate", ""}, {"--key", ""}};
  Options options;
  for (size_t i = 0; i < words.size(); ++i) {
    if (words[i] == "--open-sign-up") {
      options.sharing.is_sign_up_open = true;
      continue;
    }
    const auto option = given.find(words[i]);
    if (option == given.end()) throw ProgramError(fmt::format("There is no option {}.", words[i]));
    // This steps on to the value. For a lone `--listen`, `i` becomes 1, which is the number of
    // words, so the value is missing.
    if (++i == words.size()) throw ProgramError(fmt::format("{} needs a value.", option->first));
    option->second = words[i];
  }

  const auto address = safe_origin(given["--address"]);
  if (!address) {
    throw ProgramError(
        "--address must be https://HOST or https://HOST:PORT; http only for this machine itself.");
  }
  options.sharing.address = *address;
  options.listen = given["--listen"];
  // The two differ exactly when one is given without the other.
  if (given["--certificate"].empty() != given["--key"].empty()) {
    throw ProgramError("--certificate and --key belong together.");
  }
  if (!given["--key"].empty()) options.sharing.certificate = {given["--certificate"], given["--key"]};
  // The reverse is allowed: an https address without a certificate fits a reverse proxy that holds
  // the certificate itself.
  if (options.sharing.certificate && !address->starts_with("https://")) {
    throw ProgramError("With a certificate, --address must begin with https://.");
  }
  return options;
}

// The descriptor that this returns already listens, and it belongs to the caller.
int open_listening_socket(const Options& options) {
  const std::string& place = options.listen;
  // The last colon is the one before the port, since an IPv6 host has colons of its own.
  const size_t colon = place.rfind(':');
  if (colon == place.npos) throw ProgramError("--listen must be HOST:PORT, such as 0.0.0.0:8443.");
  if (!options.sharing.certificate && !is_on_this_computer("http://" + place)) {
    throw ProgramError(
        "Without --certificate and --key, passwords would cross the network readable. Give them, or "
        "listen on 127.0.0.1 behind a reverse proxy.");
  }
  // getaddrinfo wants an IPv6 host without brackets. In "[::]:443" the last colon is at 4, so two
  // characters from 1 on are taken: "::".
  const std::string host = place.starts_with('[') ? place.substr(1, colon - 2) : place.substr(0, colon);
  // The family stays open, so IPv4 and IPv6 both work. Of the addresses found, only the first is
  // used.
  addrinfo wanted{}, *found = nullptr;
  wanted.ai_socktype = SOCK_STREAM;
  if (const int failure = getaddrinfo(host.c_str(), place.c_str() + colon + 1, &wanted, &found)) {
    throw ProgramError(fmt::format("The service cannot listen on {}: {}", place, gai_strerror(failure)));
  }
  const std::unique_ptr<addrinfo, decltype(&freeaddrinfo)> owned(found, freeaddrinfo);
  const int socket = ::socket(found->ai_family, SOCK_STREAM | SOCK_CLOEXEC, 0);
  const int yes = 1;  // Else a restart would find the port taken by connections that are long over.
  // This has an effect only when it is set before bind.
  setsockopt(socket, SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
  if (bind(socket, found->ai_addr, found->ai_addrlen) != 0 || listen(socket, SOMAXCONN) != 0) {
    throw ProgramError(fmt::format("The service cannot listen on {}: {}", place, last_error().message()));
  }
  return socket;
}

// The lock lives as long as the returned descriptor. The kernel drops it when the process ends,
// however it ends, so a service.lock left lying around blocks nobody.
FileDescriptor lock_folder(const fs::path& folder) {
  FileDescriptor lock(open((folder / "service.lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600));
  if (!lock)
    throw ProgramError(fmt::format("{} cannot be used: {}", folder.string(), last_error().message()));
  // LOCK_NB makes a second service fail at once with a sentence, where it would otherwise wait
  // silently.
  if (flock(lock.get(), LOCK_EX | LOCK_NB) != 0) {
    throw ProgramError(fmt::format("Another service already runs with {}.", folder.string()));
  }
  return lock;
}

// Each connection is an open file, and the usual 1,024 are soon taken.
void allow_many_connections() {
  rlimit files{};
  if (getrlimit(RLIMIT_NOFILE, &files) != 0) return;
  // A process may raise its soft limit up to the hard one without special rights. If that fails,
  // the service runs on with fewer connections.
  files.rlim_cur = files.rlim_max;
  setrlimit(RLIMIT_NOFILE, &files);
}

}  // namespace

void serve_shared(const fs::path& folder, std::span<const std::string> words) {
  const Options options = read_options(words);
  make_private_dir(folder);
  // This must come before the log and the Office open their files, and the variable must live to
  // the end of the function, although nothing reads it.
  const FileDescriptor lock = lock_folder(folder);
  start_log_file(folder / "service.log");
  allow_many_connections();

  Office office(folder, options.sharing);
  Models models;
  Server server(open_listening_socket(options), folder, options.sharing);
  add_calls(server, office, models);
  // This is written only once the socket listens, and make_reset_link builds its links on it.
  write_file(folder / kAddressFile, server.address());
  log_info("The shared service answers");
  std::printf("Quorva's service answers at %s. Sign-up is %s.\n", server.address().c_str(),
              office.is_sign_up_open() ? "open to everybody who reaches it" : "by invitation");
  // Into a pipe or a file, stdout is buffered, and the line would otherwise wait there while the
  // server runs.
  std::fflush(stdout);
  server.run([](SteadyTime) { return true; });
  log_info("The shared service ends");
}

// The address file stays when the service ends, so a link can be made then, too. A folder without
// that file is refused before its database is touched.
std::string make_reset_link(const fs::path& folder, const std::string& email) {
  const auto address = read_file(folder / kAddressFile);
  if (!address) throw ProgramError(fmt::format("No shared service has run with {}.", folder.string()));
  // The service may run meanwhile, and an Office could put another file in the place of its database.
  mend_log(folder / kDatabaseFile);
  const auto database = Database::open_bare(folder / kDatabaseFile);
  look_through(database);
  const auto account = Accounts(database).find_email(email);
  if (!account) throw ProgramError(fmt::format("There is no account for {}.", email));
  return *address + "/auth/reset?code=" + PasswordResets(database).make_code(account->id);
}

}  // namespace quorva::service
