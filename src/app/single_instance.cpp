/*
 * Lets one program at a time own a data folder and passes later launches on to it. An flock on
 * instance.lock decides who owns the folder, and a Unix socket beside it carries the launch over
 * and a short answer back. SingleInstance::claim tries both in turns: with the lock it opens the
 * socket and returns the owner, without it it talks to the owner and returns nothing once the
 * launch is confirmed. The owner answers only after on_launch has started its listening thread.
 * Until then callers queue in the socket.
 */
#include "app/single_instance.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/time.h>
#include <sys/un.h>

#include <array>
#include <cerrno>
#include <chrono>
#include <optional>

#include "base/error.h"
#include "base/log.h"
#include "base/thread.h"
#include "os/private_dir.h"
#include "os/system_error.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

using namespace std::chrono_literals;

// An address holds only 107 bytes. This one reaches the socket by the open folder, however long its path is.
sockaddr_un address_in(const FileDescriptor& folder) {
  // Zeroed first, so the path still ends with a zero after the copy, which leaves the last byte
  // alone. With descriptor 7 the path is /proc/self/fd/7/instance.socket, 31 characters. It leads
  // to the folder only while that descriptor stays open.
  sockaddr_un address{};
  address.sun_family = AF_UNIX;
  const std::string path = "/proc/self/fd/" + std::to_string(folder.get()) + "/instance.socket";
  path.copy(address.sun_path, sizeof address.sun_path - 1);
  return address;
}

// Nobody on the other end can hold us for longer.
void limit_waiting(const FileDescriptor& socket) {
  const timeval limit{5, 0};
  setsockopt(socket.get(), SOL_SOCKET, SO_RCVTIMEO, &limit, sizeof limit);
  setsockopt(socket.get(), SOL_SOCKET, SO_SNDTIMEO, &limit, sizeof limit);
}

// Each text ends with a zero byte, which neither a path nor an argument can hold.
std::string to_message(const Launch& launch) {
  std::string message;
  for (const std::string& text :
       {launch.folder.string(), launch.x_display, launch.wayland_display, launch.activation}) {
    message += text + '\0';
  }
  for (const std::string& argument : launch.arguments) message += argument + '\0';
  return message;
}

// Takes apart what to_message built. "/home", three empty texts and the argument "a" travel as 11
// bytes and come back as five texts: the first four fill the named fields, the rest are arguments.
// A message that is empty, cut off inside a text or short of four texts gives nothing.
std::optional<Launch> from_message(std::string_view message) {
  if (!message.ends_with('\0')) return std::nullopt;
  std::vector<std::string> texts;
  while (!message.empty()) {
    texts.emplace_back(message.substr(0, message.find('\0')));
    message.remove_prefix(texts.back().size() + 1);
  }
  if (texts.size() < 4) return std::nullopt;
  return Launch{{texts.begin() + 4, texts.end()}, texts[0], texts[1], texts[2], texts[3]};
}

// One send may take only a part, so the rest goes round again. MSG_NOSIGNAL turns a closed other
// end into an error here instead of a signal that ends the program.
bool send_all(const FileDescriptor& socket, std::string_view message) {
  while (!message.empty()) {
    const ssize_t sent = send(socket.get(), message.data(), message.size(), MSG_NOSIGNAL);
    if (sent < 0) return false;
    message.remove_prefix(static_cast<size_t>(sent));
  }
  // Closing our direction is what ends receive_all on the other side. Without it both ends would
  // wait for each other until the time limit. The answer can still come back.
  return shutdown(socket.get(), SHUT_WR) == 0;
}

// Reads until the other end closes its direction. An error or a timeout gives an empty text, so
// half a message is never acted on.
std::string receive_all(const FileDescriptor& socket) {
  std::string message;
  std::array<char, 4096> part;
  ssize_t got;
  while ((got = recv(socket.get(), part.data(), part.size(), 0)) > 0) {
    message.append(part.data(), static_cast<size_t>(got));
  }
  return got == 0 ? message : "";
}

Error unusable(const fs::path& data_folder, const Error& reason) {
  return Error(kDataFolderUnusable, {{"folder", data_folder.string()}, {"cause", reason.sentence()}});
}

// O_PATH is enough, as the descriptor only serves as a starting point for openat and for the path
// in address_in.
FileDescriptor open_folder(const fs::path& data_folder) {
  try {
    make_private_dir(data_folder);
    FileDescriptor folder(open(data_folder.c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC));
    if (!folder) throw system_error();
    return folder;
  } catch (const Error& error) {
    throw unusable(data_folder, error);
  }
}

// The caller compares the whole answer, and a program that is already running answers with the
// words it was built with.
constexpr std::string_view kTaken = "taken";
constexpr std::string_view kTakenElsewhere = "taken on another screen";

// True when the other program has confirmed it: one that is just ending may still let us in.
bool hand_over(const FileDescriptor& folder, const Launch& launch) {
  const FileDescriptor socket(::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0));
  const sockaddr_un address = address_in(folder);
  limit_waiting(socket);
  if (connect(socket.get(), reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0 ||
      !send_all(socket, to_message(launch))) {
    return false;
  }
  const std::string answer = receive_all(socket);
  // Thrown, not returned as false: the owner is alive and has answered, so claim must not try
  // again.
  if (answer == kTakenElsewhere) throw Error(kOpenInOtherSession);
  return answer == kTaken;
}

// Call it only with the lock held. When it fails the program runs on without a door: on_launch
// then does nothing, and later starts give up with kOpenButSilent.
FileDescriptor open_door(const FileDescriptor& folder) {
  FileDescriptor door(::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0));
  const sockaddr_un address = address_in(folder);
  unlink(address.sun_path);  // Of a program that was killed: we hold the lock, so nobody else listens there.
  if (bind(door.get(), reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0 ||
      listen(door.get(), 16) != 0) {
    log_warn("A second start cannot reach this program: {}", system_error().what());
    door.close();
  }
  return door;
}

}  // namespace

std::unique_ptr<SingleInstance> SingleInstance::claim(const fs::path& data_folder, const Launch& launch) {
  const FileDescriptor folder = open_folder(data_folder);

  const auto end = std::chrono::steady_clock::now() + 10s;
  do {
    // Opened anew for each try and closed at the end of it. The lock file is left in place for
    // good: if it were deleted, two programs could each lock a different file under the same name.
    FileDescriptor lock(
        openat(folder.get(), "instance.lock", O_RDWR | O_CREAT | O_CLOEXEC, S_IRUSR | S_IWUSR));
    if (!lock) throw unusable(data_folder, system_error());
    if (flock(lock.get(), LOCK_EX | LOCK_NB) == 0) {
      return std::unique_ptr<SingleInstance>(new SingleInstance(launch, std::move(lock), open_door(folder)));
    }
    if (errno != EWOULDBLOCK) throw unusable(data_folder, system_error());
    // The lock is taken, but a false answer may mean that its owner has not opened the door yet or
    // has just shut it, so both are tried again.
    if (hand_over(folder, launch)) return nullptr;
    std::this_thread::sleep_for(50ms);  // It is just starting or ending.
  } while (std::chrono::steady_clock::now() < end);
  throw Error(kOpenButSilent);
}

// The thread uses the members, so it has to end before they go. They go in reverse order, the door
// before the lock, so the next owner finds no one listening.
SingleInstance::~SingleInstance() {
  if (!listener_.joinable()) return;
  shutdown(door_.get(), SHUT_RDWR);  // Wakes the listener.
  listener_.join();
}

void SingleInstance::on_launch(std::function<void(const Launch&)> take) {
  if (!door_) return;
  listener_ = start_thread("second-launch", [this, take = std::move(take)] {
    while (true) {
      const FileDescriptor caller(accept4(door_.get(), nullptr, nullptr, SOCK_CLOEXEC));
      if (!caller && errno == EINVAL) return;  // The door was shut.
      if (!caller) {
        std::this_thread::sleep_for(100ms);  // For want of memory or open files, perhaps not for long.
        continue;
      }
      limit_waiting(caller);
      const std::optional<Launch> launch = from_message(receive_all(caller));
      if (!launch) continue;
      // The caller waits for its answer while this runs. If it takes longer than the five seconds
      // of limit_waiting, the caller counts the launch as not handed over.
      take(*launch);
      send_all(caller, launch->is_on_screen_of(launch_) ? kTaken : kTakenElsewhere);
    }
  });
}

}  // namespace quorva
