#include "account/sign_in_callback.h"

#include <fmt/format.h>
#include <netinet/in.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/socket.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <exception>
#include <iterator>
#include <list>
#include <memory>
#include <optional>
#include <string_view>
#include <utility>

#include "account/failures.h"
#include "account/identity.h"
#include "account/service_calls.h"
#include "base/error.h"
#include "base/patterns.h"
#include "base/query.h"
#include "base/signatures.h"
#include "base/thread.h"
#include "net/refusals.h"
#include "os/system_error.h"
#include "texts/language.h"

namespace quorva {
namespace {

constexpr std::chrono::minutes kTimeLimit{15};
constexpr size_t kLongestRequest = 16 * 1024;
constexpr size_t kMostVisitors = 50;

// No door when this computer has no addresses of that kind.
FileDescriptor listen_at(const sockaddr* address, socklen_t size) {
  FileDescriptor door(socket(address->sa_family, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
  const int yes = 1;  // Earlier sign-ins may have left closed connections on the port.
  if (!door || setsockopt(door.get(), SOL_SOCKET, SO_REUSEADDR, &yes, sizeof yes) != 0 ||
      bind(door.get(), address, size) != 0 || listen(door.get(), 16) != 0) {
    if (errno == EAFNOSUPPORT || errno == EADDRNOTAVAIL) return {};
    throw system_error();
  }
  return door;
}

// Browsers look up "localhost" themselves, and some prefer the newer kind of address. So the port is taken
// when another program has it for one of the two.
std::vector<FileDescriptor> open_doors() {
  std::vector<FileDescriptor> doors;
  sockaddr_in old_kind{};
  old_kind.sin_family = AF_INET;
  old_kind.sin_port = htons(kCallbackPort);
  old_kind.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  doors.push_back(listen_at(reinterpret_cast<const sockaddr*>(&old_kind), sizeof old_kind));
  sockaddr_in6 new_kind{};
  new_kind.sin6_family = AF_INET6;
  new_kind.sin6_port = htons(kCallbackPort);
  new_kind.sin6_addr = in6addr_loopback;
  doors.push_back(listen_at(reinterpret_cast<const sockaddr*>(&new_kind), sizeof new_kind));
  return doors;
}

enum class Hearing { kMoreToCome, kComplete, kGone };

// Takes what has come of a request.
Hearing hear(const FileDescriptor& socket, std::string& request) {
  std::array<char, 4096> part;
  const ssize_t got = recv(socket.get(), part.data(), part.size(), 0);
  if (got < 0 && (errno == EAGAIN || errno == EINTR)) return Hearing::kMoreToCome;
  if (got <= 0 || request.size() > kLongestRequest) return Hearing::kGone;
  request.append(part.data(), static_cast<size_t>(got));
  return request.find("\r\n\r\n") == std::string::npos ? Hearing::kMoreToCome : Hearing::kComplete;
}

constinit const FixedPattern kFirstLanguage(R"((?im)^accept-language:\s*([a-z-]+))");

const Language& language_of(std::string_view request) {
  const auto asked_for = kFirstLanguage->find(request);
  const Language* language = asked_for ? Language::closest_to(asked_for->groups[1]) : nullptr;
  return language ? *language : Language::english();
}

void answer(const FileDescriptor& socket, std::string_view request, std::string_view status,
            const Phrase& sentence, const std::string& next_page = "") {
  const Language& language = language_of(request);
  const std::string page = fmt::format(
      "<!doctype html><html lang=\"{}\"><meta charset=\"utf-8\"><title>Quorva</title>"
      "<style>:root{{color-scheme:light dark;font:1.1rem system-ui}}p{{margin:20vh auto;text-align:center}}"
      "</style><p>{}</p></html>",
      language.code(), language.say(sentence));
  const std::string reply = fmt::format(
      "HTTP/1.1 {}\r\n{}Content-Type: text/html; charset=utf-8\r\nContent-Length: {}\r\n"
      "Cache-Control: no-store\r\nReferrer-Policy: no-referrer\r\nConnection: close\r\n\r\n{}",
      status, next_page.empty() ? "" : "Location: " + next_page + "\r\n", page.size(), page);
  send(socket.get(), reply.data(), reply.size(), MSG_NOSIGNAL);  // It fits into the line.
}

// What the identity pages have sent the browser with; nothing for any other request.
std::optional<std::vector<QueryPair>> callback_values(std::string_view request) {
  constexpr std::string_view kBeginning = "GET /callback?";
  if (!request.starts_with(kBeginning)) return std::nullopt;
  request.remove_prefix(kBeginning.size());
  return read_query(request.substr(0, request.find_first_of(" \r")));
}

}  // namespace

// Somebody who has connected.
struct SignInCallback::Visitor {
  FileDescriptor socket;
  std::string request;  // What has come of it.
};

SignInCallback::SignInCallback(std::string state)
    : state_(std::move(state)), life_(Run().child(kTimeLimit)), bell_(eventfd(0, EFD_CLOEXEC)) {
  if (!bell_) throw system_error();
  thread_ = start_thread("sign-in", [this, doors = std::make_shared<Doors>(open_doors())]() mutable {
    try {
      std::string code = receive_code(*doors);
      doors.reset();  // Whoever hears of the code may use the port again.
      code_.set_value(std::move(code));
    } catch (...) {
      doors.reset();
      code_.set_exception(std::current_exception());
    }
  });
}

SignInCallback::~SignInCallback() {
  cancel();
}

void SignInCallback::cancel() {
  life_.stop("cancelled");
  if (thread_.joinable()) thread_.join();
}

std::string SignInCallback::receive_code(const Doors& doors) const {
  const auto ring = life_.on_stop([this] { eventfd_write(bell_.get(), 1); });
  std::list<Visitor> visitors;
  while (true) {
    std::vector<pollfd> sockets{{bell_.get(), POLLIN, 0}};
    for (const FileDescriptor& door : doors) sockets.push_back({door.get(), POLLIN, 0});
    for (const Visitor& visitor : visitors) sockets.push_back({visitor.socket.get(), POLLIN, 0});
    poll(sockets.data(), sockets.size(), -1);
    if (life_.stopped())
      throw Error(life_.stop_reason() == Run::kTimeLimit ? kSignInTooLate : kSignInCancelled);

    for (auto visitor = visitors.begin(); visitor != visitors.end();) {
      const Hearing hearing = hear(visitor->socket, visitor->request);
      const auto code = hearing == Hearing::kComplete ? serve(*visitor) : std::nullopt;
      if (code) return *code;
      visitor = hearing == Hearing::kMoreToCome ? std::next(visitor) : visitors.erase(visitor);
    }
    for (const FileDescriptor& door : doors) {
      FileDescriptor socket(accept4(door.get(), nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC));
      if (socket) visitors.push_back({std::move(socket), ""});
    }
    // Browsers open connections that they never use.
    while (visitors.size() > kMostVisitors) visitors.pop_front();
  }
}

std::optional<std::string> SignInCallback::serve(const Visitor& visitor) const {
  const auto values = callback_values(visitor.request);
  if (!values) {
    answer(visitor.socket, visitor.request, "404 Not Found", refusals::kNothingHere);
    return std::nullopt;
  }
  if (!equal_secrets(find_value(*values, "state").value_or(""), state_)) {
    answer(visitor.socket, visitor.request, "400 Bad Request", kNotAwaited);
    return std::nullopt;
  }
  const auto code = find_value(*values, "code");
  if (code) {
    // That page also tells when Quorva is signed in.
    answer(visitor.socket, visitor.request, "303 See Other", kBackToQuorva, service_url("/api/success"));
    return code;
  }
  answer(visitor.socket, visitor.request, "200 OK", kTryAgainInQuorva);
  throw Error(grant_refusal(find_value(*values, "error"), kNotSignedIn));
}

}  // namespace quorva
