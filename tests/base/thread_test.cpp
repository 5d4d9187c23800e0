#include "base/thread.h"

#include <gtest/gtest.h>
#include <pthread.h>

#include <stdexcept>

namespace quorva {
namespace {

TEST(ThreadTest, CarriesItsNameAndOutlivesNoFault) {
  char name[16] = "";
  start_thread("fifteen-letters", [&] {
    pthread_getname_np(pthread_self(), name, sizeof name);
    throw std::runtime_error("fault");
  }).join();
  EXPECT_STREQ(name, "fifteen-letters");
}

TEST(ThreadTest, RefusesANameThatTheSystemWouldCut) {
  EXPECT_THROW(start_thread("sixteen-letters!", [] {}).join(), std::invalid_argument);
}

}  // namespace
}  // namespace quorva
