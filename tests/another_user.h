// While it lives, this thread reaches files as a user without any rights of their own, whoever runs the test.
#pragma once

#include <sys/fsuid.h>
#include <unistd.h>

namespace quorva {

class AnotherUser {
 public:
  AnotherUser() { setfsuid(65534); }
  AnotherUser(const AnotherUser&) = delete;
  ~AnotherUser() { setfsuid(geteuid()); }
};

}  // namespace quorva
