#include "os/child_process.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <signal.h>

#include <thread>
#include <tuple>

#include "base/error.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

using namespace std::chrono_literals;
using End = ChildResult::End;

ChildCommand shell(std::string script) {
  return {{"/bin/sh", "-c", std::move(script)}, {}, {}, {}};
}

// Without a person who could stop it.
ChildResult run_alone(const ChildCommand& command) {
  return run_child(command, Run());
}

// A killed process is still there for a moment. One that has ended and was only not yet waited for has no
// program any more.
bool ends_soon(const std::string& pid) {
  const std::string program = "/proc/" + std::to_string(std::stol(pid)) + "/exe";
  std::error_code gone;
  for (int i = 0; i < 500 && !gone; ++i) {
    std::this_thread::sleep_for(10ms);
    std::ignore = std::filesystem::read_symlink(program, gone);
  }
  return static_cast<bool>(gone);
}

TEST(ChildProcess, CarriesMoreThanAPipeHoldsBothWays) {
  ChildCommand command{{"cat"}, std::string(3'000'000, 'x'), {}, {}};
  const ChildResult result = run_alone(command);
  EXPECT_TRUE(result.ok());
  EXPECT_EQ(result.output, command.input);
}

TEST(ChildProcess, TellsHowItEnded) {
  const ChildResult refused = run_alone(shell("echo out; echo err >&2; exit 3"));
  EXPECT_FALSE(refused.ok());
  EXPECT_EQ(refused.end, End::kExited);
  EXPECT_EQ(refused.code, 3);
  EXPECT_EQ(refused.output, "out\n");
  EXPECT_EQ(refused.errors, "err\n");

  const ChildResult crashed = run_alone(shell("kill -SEGV $$"));
  EXPECT_EQ(crashed.end, End::kCrashed);
  EXPECT_EQ(crashed.code, SIGSEGV);

  EXPECT_THROW(run_alone({{"no-such-program"}, {}, {}, {}}), Error);
}

TEST(ChildProcess, WordsReachItAsTheyStand) {
  Sandbox folder;
  const ChildResult result = run_alone({{"printf", "%s|", "a b", "$HOME;`id`", ""}, {}, folder.path(), {}});
  EXPECT_EQ(result.output, "a b|$HOME;`id`||");
}

TEST(ChildProcess, AProgramThatReadsNothingDoesNotEndOurs) {
  ChildCommand command = shell("exit 0");
  command.input.assign(3'000'000, 'x');
  EXPECT_TRUE(run_alone(command).ok());
}

TEST(ChildProcess, StopAndTimeLimitEndAllThatItStarted) {
  const Sandbox folder;
  ChildCommand endless = shell("sleep 1000 & echo $!; touch begun; wait");
  endless.folder = folder.path();

  quorva::Run run;  // The test itself has a Run, too.
  std::thread stopper([&] {
    while (!std::filesystem::exists(folder / "begun")) std::this_thread::sleep_for(5ms);
    run.stop("enough");
  });
  const ChildResult stopped = run_child(endless, run);
  stopper.join();
  EXPECT_EQ(stopped.end, End::kStopped);
  EXPECT_TRUE(ends_soon(stopped.output));

  ChildResult late;
  for (endless.time_limit = 100ms; late.output.empty(); *endless.time_limit *= 2) {  // It shall have begun.
    late = run_alone(endless);
    ASSERT_EQ(late.end, End::kOutOfTime);
  }
  EXPECT_TRUE(ends_soon(late.output));
}

TEST(ChildProcess, WhatItLeavesRunningEndsWithIt) {
  const ChildResult result = run_alone(shell("sleep 1000 & echo $!"));
  EXPECT_TRUE(result.ok());
  EXPECT_TRUE(ends_soon(result.output));
}

TEST(ChildProcess, OurOpenFilesStayOurs) {
  const int leaky = open("/dev/null", O_RDONLY);  // Without O_CLOEXEC, as some library may open it.
  const ChildResult result = run_alone({{"ls", "/proc/self/fd"}, {}, {}, {}});
  close(leaky);
  EXPECT_EQ(result.output, "0\n1\n2\n3\n");  // The last one is the folder that it lists.
}

}  // namespace
}  // namespace quorva
