#include "os/connection_owner.h"

#include <linux/inet_diag.h>
#include <linux/netlink.h>
#include <linux/sock_diag.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <optional>

#include "base/log.h"
#include "os/file_descriptor.h"

namespace quorva {
namespace {

// The user of the program that holds the socket with these two ends; nothing when no program does.
std::optional<uid_t> owner_of(const sockaddr_in& near_end, const sockaddr_in& far_end) {
  struct {
    nlmsghdr header;
    inet_diag_req_v2 socket;
  } question{};
  question.header.nlmsg_len = sizeof question;
  question.header.nlmsg_type = SOCK_DIAG_BY_FAMILY;
  question.header.nlmsg_flags = NLM_F_REQUEST;
  question.socket.sdiag_family = AF_INET;
  question.socket.sdiag_protocol = IPPROTO_TCP;
  question.socket.id.idiag_sport = near_end.sin_port;
  question.socket.id.idiag_src[0] = near_end.sin_addr.s_addr;
  question.socket.id.idiag_dport = far_end.sin_port;
  question.socket.id.idiag_dst[0] = far_end.sin_addr.s_addr;
  question.socket.id.idiag_cookie[0] = question.socket.id.idiag_cookie[1] = INET_DIAG_NOCOOKIE;

  struct {
    nlmsghdr header;
    inet_diag_msg socket;
    char more[1024];
  } answer{};
  // The system has answered when the question is sent.
  const FileDescriptor system(::socket(AF_NETLINK, SOCK_DGRAM | SOCK_CLOEXEC, NETLINK_SOCK_DIAG));
  const bool is_told = send(system.get(), &question, sizeof question, 0) == sizeof question &&
                       recv(system.get(), &answer, sizeof answer, MSG_DONTWAIT) > 0 &&
                       answer.header.nlmsg_type == SOCK_DIAG_BY_FAMILY;
  // What its program has closed lives on for a while without an owner.
  return is_told && answer.socket.idiag_inode != 0 ? std::optional(answer.socket.idiag_uid) : std::nullopt;
}

// Tried with a socket that is there for certain.
bool system_tells_owners() {
  const FileDescriptor own(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0));
  sockaddr_in address{};
  socklen_t size = sizeof address;
  address.sin_family = AF_INET;
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  const bool is_there = bind(own.get(), reinterpret_cast<const sockaddr*>(&address), size) == 0 &&
                        listen(own.get(), 1) == 0 &&
                        getsockname(own.get(), reinterpret_cast<sockaddr*>(&address), &size) == 0;
  const bool tells = is_there && owner_of(address, {}).has_value();
  if (!tells) log_warn("This system doesn't tell which user has made a connection");
  return tells;
}

}  // namespace

bool is_from_same_user(int connection) {
  static const bool tells = system_tells_owners();
  if (!tells) return true;
  sockaddr_in ours{}, theirs{};
  socklen_t our_size = sizeof ours, their_size = sizeof theirs;
  return getsockname(connection, reinterpret_cast<sockaddr*>(&ours), &our_size) == 0 &&
         getpeername(connection, reinterpret_cast<sockaddr*>(&theirs), &their_size) == 0 &&
         owner_of(theirs, ours) == geteuid();
}

}  // namespace quorva
