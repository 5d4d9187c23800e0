#include "base/panic.h"

#include <fcntl.h>
#include <gmock/gmock.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <functional>
#include <stdexcept>

#include "base/thread.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

using testing::MatchesRegex;

constexpr const char* kRecord = ".quorva/last_panic.txt";

// Each program lives and dies in a process of its own; its home is the sandbox.
class PanicTest : public testing::Test {
 protected:
  void run_program(const std::function<void()>& program) {
    const pid_t child = fork();
    if (child == 0) {
      dup2(open("/dev/null", O_WRONLY), STDERR_FILENO);
      install_panic_log(home.path().string() + "/");
      program();
      _exit(0);
    }
    waitpid(child, &end, 0);
  }

  // What the next start finds.
  std::optional<std::string> next_start() {
    std::optional<std::string> found;
    run_program([&] {
      const auto record = take_last_panic();
      if (record) home.write("found", *record);
    });
    if (std::filesystem::exists(home / "found")) found = home.read("found");
    std::filesystem::remove(home / "found");
    return found;
  }

  Sandbox home;
  int end = 0;
};

TEST_F(PanicTest, AFaultInAThreadIsRecordedAndTheProgramGoesOn) {
  run_program([&] {
    const std::string file = home / "Documents/a.pdf";
    start_thread("reader", [&] { throw std::runtime_error("cannot read " + file); }).join();
  });
  EXPECT_TRUE(WIFEXITED(end));
  EXPECT_EQ(std::filesystem::status(home / kRecord).permissions(), std::filesystem::perms(0600));
  EXPECT_EQ(std::filesystem::status(home / ".quorva").permissions(), std::filesystem::perms(0700));
  EXPECT_THAT(next_start().value_or(""),
              MatchesRegex("panic at [^:]*panic_test.cpp:[0-9]+: cannot read ~/Documents/a.pdf"));
  EXPECT_EQ(next_start(), std::nullopt) << "a record is found once";
}

TEST_F(PanicTest, AFaultThatIsNoExceptionTypeIsUnknown) {
  run_program([] { start_thread("reader", [] { throw 5; }).join(); });
  EXPECT_THAT(next_start().value_or(""), MatchesRegex("panic at .*: unknown panic"));
}

TEST_F(PanicTest, AnExceptionThatNobodyCatchesEndsTheProgramAndIsRecorded) {
  run_program([] { std::thread([] { throw std::logic_error("two plans at once"); }).join(); });
  EXPECT_EQ(WTERMSIG(end), SIGABRT);
  EXPECT_EQ(next_start(), "panic at std::terminate: two plans at once");
}

int fall(int depth) {
  volatile int here = depth;
  return depth < 0 ? 0 : fall(here + 1) + here;
}

TEST_F(PanicTest, AFatalSignalIsRecordedEvenWhenTheStackIsUsedUp) {
#ifdef __SANITIZE_THREAD__
  GTEST_SKIP() << "the thread sanitizer takes such signals itself and needs the stack for it";
#endif
  run_program([] { start_thread("parser", [] { fall(0); }).join(); });
  EXPECT_EQ(WTERMSIG(end), SIGSEGV);
  EXPECT_EQ(next_start(), "panic at signal 11: Segmentation fault");
}

struct sigaction ours;

// As the script engine of web views does it: its handler comes first and calls the one before.
void put_handler_in_front() {
  struct sigaction front {};
  front.sa_handler = [](int number) { ours.sa_handler(number); };
  front.sa_flags = SA_NODEFER;
  sigaction(SIGSEGV, &front, &ours);
}

TEST_F(PanicTest, AFatalSignalEndsTheProgramAlsoWhenALibraryHasTakenIt) {
  run_program([] {
    put_handler_in_front();
    alarm(20);
    raise(SIGSEGV);
  });
  EXPECT_EQ(WTERMSIG(end), SIGSEGV);
  EXPECT_EQ(next_start(), "panic at signal 11: Segmentation fault");

#ifndef __SANITIZE_THREAD__
  run_program([] {
    put_handler_in_front();
    take_fatal_signals();
    start_thread("parser", [] { fall(0); }).join();
  });
  EXPECT_EQ(WTERMSIG(end), SIGSEGV);
  EXPECT_EQ(next_start(), "panic at signal 11: Segmentation fault");
#endif
}

TEST_F(PanicTest, OnlyTextIsTakenAndOnlyTheBeginningOfIt) {
  std::string long_record, long_start;
  for (int i = 0; i < 5000; ++i) long_record += "é";
  for (int i = 0; i < 4000; ++i) long_start += "é";
  home.write(kRecord, "\n " + long_record);
  EXPECT_EQ(next_start(), long_start);

  home.write(kRecord, " \n\u00a0");
  EXPECT_EQ(next_start(), std::nullopt);
  EXPECT_FALSE(std::filesystem::exists(home / kRecord));

  home.write(kRecord, "\xff");
  EXPECT_EQ(next_start(), std::nullopt);
  EXPECT_TRUE(std::filesystem::exists(home / kRecord)) << "what cannot be read is left for the start after";
}

TEST_F(PanicTest, WithoutAHomeFolderNothingIsRecorded) {
  const pid_t child = fork();
  if (child == 0) {
    install_panic_log("");
    start_thread("reader", [] { throw std::runtime_error("fault"); }).join();
    _exit(take_last_panic() ? 1 : 0);
  }
  waitpid(child, &end, 0);
  EXPECT_EQ(end, 0);
}

}  // namespace
}  // namespace quorva
