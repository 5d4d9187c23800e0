#include "app/own_service.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <fmt/format.h>
#include <sys/file.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <charconv>
#include <chrono>
#include <condition_variable>
#include <csignal>
#include <fstream>
#include <mutex>
#include <optional>
#include <string>
#include <thread>

#include "base/bytes.h"
#include "base/log.h"
#include "base/thread.h"
#include "net/endpoints.h"
#include "os/child_process.h"
#include "os/file_descriptor.h"
#include "os/file_store.h"
#include "os/folders.h"
#include "os/private_dir.h"
#include "os/system_error.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

using namespace std::chrono_literals;

constexpr const char* kFolder = "service";
constexpr const char* kPagesAddress = "pages_address";

// A service that dies soon after its start is started again in growing pauses.
constexpr std::chrono::seconds kLongLife{10};
constexpr std::chrono::milliseconds kShortestPause{100};
constexpr std::chrono::milliseconds kLongestPause{60'000};
constexpr std::chrono::seconds kLongestFarewell{3};

FileDescriptor open_lock(const fs::path& file) {
  FileDescriptor lock(open(file.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, S_IRUSR | S_IWUSR));
  if (!lock) throw system_error();
  return lock;
}

void take_lock(const FileDescriptor& lock, int kind) {
  while (flock(lock.get(), kind) != 0) {
    if (errno != EINTR) throw system_error();
  }
}

// Another handle on the same file, also when that has been deleted. The lock of one keeps the other waiting.
FileDescriptor open_again(const FileDescriptor& lock) {
  return open_lock(fmt::format("/proc/self/fd/{}", lock.get()));
}

bool are_same(const FileDescriptor& a, const FileDescriptor& b) {
  struct stat one {
  }, other{};
  return fstat(a.get(), &one) == 0 && fstat(b.get(), &other) == 0 && one.st_dev == other.st_dev &&
         one.st_ino == other.st_ino;
}

uint16_t read_port(const FileDescriptor& lock) {
  char text[8];
  const ssize_t length = pread(lock.get(), text, sizeof text, 0);
  uint16_t port = 0;
  if (length > 0) std::from_chars(text, text + length, port);
  return port;
}

// First written, then cut: after a kill in between the port is still there. Others know the address by it.
void write_port(const FileDescriptor& lock, uint16_t port) {
  const std::string text = fmt::format("{}\n", port);
  const auto length = static_cast<off_t>(text.size());
  if (pwrite(lock.get(), text.data(), text.size(), 0) != length || ftruncate(lock.get(), length) != 0)
    throw system_error();
}

FileDescriptor listen_on(uint16_t port) {
  FileDescriptor socket(::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0));
  const int yes = 1;  // Else the port would be taken for a minute by connections that are long over.
  setsockopt(socket.get(), SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes);
  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_port = htons(port);
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  if (bind(socket.get(), reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0 ||
      listen(socket.get(), SOMAXCONN) != 0) {
    return {};
  }
  return socket;
}

// The service of this folder, when it runs from another file than `program`.
std::optional<pid_t> find_foreign_service(const fs::path& folder, const fs::path& program) {
  std::error_code error;
  for (fs::directory_iterator process("/proc", error), end; !error && process != end;
       process.increment(error)) {
    std::ifstream words(process->path() / "cmdline");
    std::string name, served;
    if (!std::getline(words, name, '\0') || !std::getline(words, served, '\0') || served != folder ||
        fs::path(name).filename() != program.filename()) {
      continue;
    }
    std::error_code unknown;
    if (fs::equivalent(process->path() / "exe", program, unknown) || unknown) continue;
    return std::stoi(process->path().filename());
  }
  return std::nullopt;
}

uint16_t port_of(const FileDescriptor& socket) {
  sockaddr_in address{};
  socklen_t size = sizeof address;
  getsockname(socket.get(), reinterpret_cast<sockaddr*>(&address), &size);
  return ntohs(address.sin_port);
}

}  // namespace

struct OwnService::Keeper {
  Keeper(fs::path folder, fs::path program) : folder(std::move(folder)), program(std::move(program)) {}

  const fs::path folder;
  const fs::path program;
  FileDescriptor service_lock;  // Ours while no service lives.

  std::mutex mutex;
  std::condition_variable changed;
  bool ended = false;
  FileDescriptor quorva_lock;
  FileDescriptor socket;  // Kept open, so that callers wait while the service starts again.

  void find_or_open_address() {
    make_private_dir(folder);
    quorva_lock = open_lock(folder / "quorva.lock");
    const bool is_alone = flock(quorva_lock.get(), LOCK_EX | LOCK_NB) == 0;
    if (is_alone) end_foreign_service();
    take_lock(quorva_lock, LOCK_SH);  // A service that is just ending holds it until it is gone.
    service_lock = open_lock(folder / "service.lock");
    if (flock(service_lock.get(), LOCK_EX | LOCK_NB) == 0) {
      open_address();
    } else {
      tell_address();
    }
  }

  // One that an earlier version has left running lacks calls that we make.
  void end_foreign_service() const {
    const auto service = find_foreign_service(folder, program);
    if (!service || kill(*service, SIGTERM) != 0) return;
    log_info("The service of another installation makes way for ours");
    const FileDescriptor lock = open_lock(folder / "service.lock");
    const auto latest = std::chrono::steady_clock::now() + kLongestFarewell;
    while (flock(lock.get(), LOCK_EX | LOCK_NB) != 0 && std::chrono::steady_clock::now() < latest) {
      std::this_thread::sleep_for(10ms);
    }
  }

  void open_address() {
    if (!socket) socket = listen_on(read_port(service_lock));
    if (!socket) socket = listen_on(0);
    if (!socket) throw system_error();
    write_port(service_lock, port_of(socket));
    tell_address();
  }

  // A Quorva that was killed may hold it for a moment longer. False when ours ends meanwhile.
  bool wait_for_address(std::unique_lock<std::mutex>& hold) {
    const auto latest = std::chrono::steady_clock::now() + kLongestFarewell;
    while (!socket && std::chrono::steady_clock::now() < latest) {
      socket = listen_on(read_port(service_lock));
      if (!socket && changed.wait_for(hold, 50ms, [&] { return ended; })) return false;
    }
    return true;
  }

  void tell_address() const {
    set_service_address(fmt::format("http://127.0.0.1:{}", read_port(service_lock)));
  }

  // The folder may have been deleted and made anew, or was away with its drive. Then this needs the locks
  // that lie there now. False when another Quorva has a service there, which serves us, too.
  bool take_folder() {
    if (!fs::exists(folder.parent_path())) throw system_error(ENOENT);  // Not ours to make: it may come back.
    make_private_dir(folder);
    if (FileDescriptor now = open_lock(folder / "quorva.lock"); !are_same(now, quorva_lock)) {
      take_lock(now, LOCK_SH);
      quorva_lock = std::move(now);
    }
    FileDescriptor now = open_lock(folder / "service.lock");
    if (are_same(now, service_lock)) return true;
    service_lock = std::move(now);
    return flock(service_lock.get(), LOCK_EX | LOCK_NB) == 0;
  }

  // Whoever gets the lock of the service knows that none lives, however the last one ended.
  void keep_alive() {
    auto last_start = std::chrono::steady_clock::now() - kLongLife;
    std::chrono::milliseconds pause{0};
    while (true) {
      take_lock(service_lock, LOCK_EX);
      const bool has_lived = std::chrono::steady_clock::now() - last_start >= kLongLife;
      pause = has_lived ? 0ms : std::clamp(pause * 2, kShortestPause, kLongestPause);

      std::unique_lock hold(mutex);
      if (changed.wait_for(hold, pause, [&] { return ended; })) return;
      last_start = std::chrono::steady_clock::now();
      try {
        if (take_folder()) {
          if (!wait_for_address(hold)) return;
          open_address();
          start_program({program.string(), folder.string()}, {socket.get(), service_lock.get()});
        } else {
          tell_address();
        }
      } catch (const Error& error) {
        log_warn("Quorva's service did not start: {}", error.what());
      }
      service_lock = open_again(service_lock);  // The service has the one that we had.
    }
  }
};

OwnService::OwnService(const fs::path& data_folder, fs::path program)
    : keeper_(std::make_shared<Keeper>(data_folder / kFolder, std::move(program))) {
  keeper_->find_or_open_address();
  std::error_code ignored;
  fs::remove(keeper_->folder / kPagesAddress, ignored);
  start_thread("service-keeper", [keeper = keeper_] {
    try {
      keeper->keep_alive();
    } catch (const Error& error) {
      log_warn("Quorva's service is no longer looked after: {}", error.what());
    }
  }).detach();
}

OwnService::~OwnService() {
  std::lock_guard hold(keeper_->mutex);
  keeper_->ended = true;
  keeper_->quorva_lock.close();
  keeper_->socket.close();
  keeper_->changed.notify_all();
}

void OwnService::allow_pages(const std::string& address) {
  write_file(keeper_->folder / kPagesAddress, address);
}

std::unique_ptr<OwnService> start_own_service() {
  if (is_service_elsewhere()) return nullptr;
  try {
    return std::make_unique<OwnService>(data_folder(), program_file().replace_filename("quorva-service"));
  } catch (const Error& error) {
    log_warn("Quorva has no service: {}", error.what());
    return nullptr;
  }
}

std::string password_reset_url() {
  const std::string page = address_of(Endpoint::kService) + "/auth/reset";
  if (is_service_elsewhere()) return page;
  const std::string code = base64url(random_bytes(32));
  write_file(data_folder() / kFolder / "reset_code", code);
  return page + "?code=" + code;
}

}  // namespace quorva
