/*
 * Connects to a listening socket of its own and asks, for the accepted end, whether the same user
 * holds the other end.
 */
#include "os/connection_owner.h"

#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <sys/socket.h>

#include "os/file_descriptor.h"
#include "tests/another_user.h"

namespace quorva {
namespace {

class ConnectionOwnerTest : public testing::Test {
 protected:
  ConnectionOwnerTest() {
    address_.sin_family = AF_INET;
    address_.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address_;
    bind(door_.get(), reinterpret_cast<const sockaddr*>(&address_), size);
    listen(door_.get(), 8);
    // Puts the port that the system chose into address_, where call() finds it.
    getsockname(door_.get(), reinterpret_cast<sockaddr*>(&address_), &size);
  }
  FileDescriptor call() const {
    FileDescriptor caller(socket(AF_INET, SOCK_STREAM, 0));
    connect(caller.get(), reinterpret_cast<const sockaddr*>(&address_), sizeof address_);
    return caller;
  }
  FileDescriptor answer() const { return FileDescriptor(accept(door_.get(), nullptr, nullptr)); }

  const FileDescriptor door_{socket(AF_INET, SOCK_STREAM, 0)};
  sockaddr_in address_{};
};

TEST_F(ConnectionOwnerTest, OnlyTheSameUserWhoIsStillThereCounts) {
  FileDescriptor caller = call();
  const FileDescriptor connection = answer();
  EXPECT_TRUE(is_from_same_user(connection.get()));
  // The accepted end stays open, but nobody holds the other one any more.
  caller.close();
  EXPECT_FALSE(is_from_same_user(connection.get()));

  if (geteuid() != 0) GTEST_SKIP() << "Only an administrator can be somebody else.";
  // Kept in a variable, because a stranger who had already hung up would be turned down for that
  // reason alone.
  const FileDescriptor stranger = as_another_user([&] { return call(); });
  EXPECT_FALSE(is_from_same_user(answer().get()));
}

}  // namespace
}  // namespace quorva
