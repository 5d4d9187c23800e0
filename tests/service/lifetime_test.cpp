/*
 * Tests when the service of a folder may end. A running Quorva is played by a shared lock on
 * quorva.lock, and time is moved by hand.
 */
#include "service/lifetime.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/file.h>

#include "tests/sandbox.h"

namespace quorva::service {
namespace {

using namespace std::chrono_literals;

class LifetimeTest : public testing::Test {
 protected:
  // As a running Quorva does.
  FileDescriptor use_service() const {
    // Opened without O_CREAT, so the file must exist once the fixture is built. A flock belongs to
    // the opened file, so two descriptors conflict even within one process.
    FileDescriptor lock(open((folder_ / "quorva.lock").c_str(), O_RDWR));
    return flock(lock.get(), LOCK_SH | LOCK_NB) == 0 ? std::move(lock) : FileDescriptor();
  }

  FixedClock clock_{WallTime(1'700'000'000s)};
  Sandbox folder_;
  Lifetime lifetime_{folder_.path()};
};

TEST_F(LifetimeTest, LastsTenMinutesLongerThanQuorvaAndTheLastCall) {
  const SteadyTime start = steady_now();
  FileDescriptor quorva = use_service();
  clock_.advance(1h);
  EXPECT_TRUE(lifetime_.is_needed(start));
  quorva.close();
  clock_.advance(9min);
  EXPECT_TRUE(lifetime_.is_needed(start));
  const SteadyTime call = steady_now();
  clock_.advance(9min);
  // Quorva has been gone for 18 minutes, but the last call is only 9 minutes old.
  EXPECT_TRUE(lifetime_.is_needed(call));
  EXPECT_TRUE(use_service()) << "a Quorva that starts now can have it";
  clock_.advance(1min);
  // The answer no also keeps the lock from being shared, as the next line shows.
  EXPECT_FALSE(lifetime_.is_needed(call));
  EXPECT_FALSE(use_service()) << "the next Quorva waits until it has ended";
}

TEST_F(LifetimeTest, EndsWithItsFolder) {
  const FileDescriptor quorva = use_service();
  const std::filesystem::path elsewhere = folder_.path().string() + "-moved";
  std::filesystem::rename(folder_.path(), elsewhere);
  // The lock is still held, but that does not count once the folder is gone from its path.
  EXPECT_FALSE(lifetime_.is_needed(steady_now()));
  std::filesystem::create_directory(folder_.path());
  EXPECT_FALSE(lifetime_.is_needed(steady_now())) << "another folder of that name is not its own";
  std::filesystem::remove_all(elsewhere);
}

}  // namespace
}  // namespace quorva::service
