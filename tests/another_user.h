// Does something as a user without any rights of their own, also when the administrator runs the tests.
#pragma once

#include <sys/fsuid.h>
#include <unistd.h>

namespace quorva {

template <class Work>
auto as_another_user(Work work) {
  constexpr uid_t kNobody = 65534;
  setfsuid(kNobody);  // For this thread alone, and only for files.
  auto result = work();
  setfsuid(geteuid());
  return result;
}

}  // namespace quorva
