/*
 * Checks how Tokens shares, remembers and drops renewals, with RotatingService in place of the
 * network. Each test gets a Tokens from start(), whose callback leads to service_, and compares
 * what it returns with what stored() finds in the file. To make two things cross, a test holds
 * service_.door, waits with wait_for_calls until the renewal has reached the service, acts, and
 * then lets go of the door. The futures are read after that, except where a caller must return
 * while the service is still busy.
 */
#include "account/tokens.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <stdlib.h>

#include <future>
#include <mutex>

#include "account/service_calls.h"
#include "base/clock.h"
#include "json/web_token.h"
#include "tests/disk_trouble.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

using namespace std::chrono_literals;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

constexpr WallTime kMorning{std::chrono::sys_days(std::chrono::year(2026) / 3 / 1)};

// Takes each refresh token once, as the real one does: "r1" buys "a2" and "r2".
class RotatingService {
 public:
  TokenResponse renew(const std::string& refresh_token) {
    // Counted before the door, so wait_for_calls can see a renewal that is still held up behind
    // it.
    ++calls;
    door.lock();  // A test that holds it lets the service take its time.
    door.unlock();
    if (is_down) throw ProgramError("Failed to refresh token: connection refused");
    // Only the newest refresh token is good. After "r1" has been spent newest is 2, so a second
    // "r1" is refused just like an unknown one.
    if (is_refusing || refresh_token != "r" + std::to_string(newest)) {
      throw ServiceRefusal(Sentence("Team token refresh failed: 401: You were signed out."), 401, "");
    }
    ++newest;
    // The 900 seconds are 15 minutes, on which the times in the tests below are built.
    return {.access_token = "a" + std::to_string(newest),
            .refresh_token = "r" + std::to_string(newest),
            .expires_in = 900};
  }

  std::atomic<int> calls = 0;
  // The number in the last pair given out. A test may set it, and with 7 the service takes "r7".
  std::atomic<int> newest = 1;
  std::atomic<bool> is_down = false;
  std::atomic<bool> is_refusing = false;
  std::mutex door;
};

class TokensTest : public testing::Test {
 protected:
  using Run = quorva::Run;  // Not that of the test itself.

  TokensTest() {
    setenv("HOME", home_.path().c_str(), 1);
    // What is needed to read the saved tokens again is kept under this folder, apart from
    // auth.json; the last test removes it to show that.
    setenv("XDG_DATA_HOME", (home_ / "data").c_str(), 1);
  }

  // Each call stands for a new start of the program with the same file. The callback keeps a
  // pointer to the fixture, so the result must not outlive the test.
  Tokens start() {
    return Tokens(home_ / "auth.json", "device", [this](const std::string& refresh_token, const auto&...) {
      return service_.renew(refresh_token);
    });
  }
  // Reads the file afresh and not the memory of a Tokens, and throws when nothing readable is
  // saved.
  std::string stored() { return read_saved_auth(home_ / "auth.json").refresh_token; }

  // Waits until the service has been called so often.
  void wait_for_calls(int count) {
    while (service_.calls < count) std::this_thread::yield();
  }

  Sandbox home_;
  RotatingService service_;
};

TEST_F(TokensTest, ManyCallersShareOneRenewal) {
  Tokens tokens = start();
  tokens.save({"a1", "r1", "ann@example.com"});

  // Declared outside the block, because the results can come only after the door is open. Waiting
  // for them inside would hang.
  std::vector<std::future<std::string>> callers;
  {
    std::lock_guard slow(service_.door);
    for (int i = 0; i < 20; ++i) {
      callers.push_back(std::async(std::launch::async, [&, i] {
        // Odd callers come with the access token and even ones with the refresh token, so both
        // ways must join the same renewal. Two renewals would spend "r1" twice, and the second
        // would be refused.
        return i % 2 ? tokens.renew("a1", Run()).value() : tokens.exchange("r1", "").access_token;
      }));
    }
    wait_for_calls(1);
  }
  for (auto& caller : callers) EXPECT_EQ(caller.get(), "a2");
  EXPECT_EQ(service_.calls, 1);
  EXPECT_EQ(stored(), "r2");
}

TEST_F(TokensTest, WhoComesLateWithOldTokensGetsTheNewest) {
  FixedClock clock(kMorning);
  Tokens tokens = start();
  tokens.save({"a1", "r1", "ann@example.com"});
  tokens.exchange("r1", "");

  clock.advance(5min);
  const TokenResponse again = tokens.exchange("r1", "");
  EXPECT_EQ(again.refresh_token, "r2");
  // Five of the 15 minutes are over: 900 - 300 = 600. The remembered answer must not promise its
  // full time again.
  EXPECT_EQ(again.expires_in, 600u);
  EXPECT_EQ(tokens.newest("a1"), "a2");
  EXPECT_EQ(service_.calls, 1);

  tokens.save({"a1", "r1", "ann@example.com"});  // As a page does that was slow.
  // Old tokens come in by save and by use, and neither may replace the newer pair.
  tokens.use("a1", "r1");
  EXPECT_EQ(stored(), "r2");
  EXPECT_EQ(tokens.access_token(), "a2");

  clock.advance(10min);  // Now the newest has expired, too.
  // The service would refuse "r1" by now, so Tokens has to send "r2" in its place to get "a3".
  EXPECT_EQ(tokens.exchange("r1", "").access_token, "a3");
  EXPECT_EQ(stored(), "r3");
}

TEST_F(TokensTest, AServiceOutOfReachSignsNobodyOut) {
  Tokens tokens = start();
  tokens.save({"a1", "r1", "ann@example.com"});
  service_.is_down = true;
  // A failed connection gives no token but is not remembered as a refusal, so the same "r1" works
  // once the service is back.
  EXPECT_EQ(tokens.renew("a1", Run()), std::nullopt);
  EXPECT_THROW(tokens.exchange("r1", ""), Error);
  service_.is_down = false;
  EXPECT_EQ(tokens.renew("a1", Run()), "a2");
}

TEST_F(TokensTest, ARefusedSignInIsToldOnceAndThenLeftAlone) {
  FixedClock clock(kMorning);
  Tokens tokens = start();
  tokens.save({"a1", "r1", "ann@example.com"});
  service_.is_refusing = true;
  EXPECT_EQ(tokens.renew("a1", Run()), std::nullopt);
  // The refusal is remembered, so this second try ends without a call to the service.
  EXPECT_EQ(tokens.renew("a1", Run()), std::nullopt);
  EXPECT_EQ(service_.calls, 1);

  const Run day;
  std::atomic<int> told = 0;
  auto refresher = std::async(std::launch::async, [&] { tokens.keep_fresh(day, [&] { ++told; }); });
  // The clock moves only by these steps. The short real sleep gives the thread in keep_fresh time
  // to notice each one.
  const auto pass_ten_minutes_until = [&](auto happened) {
    while (!happened()) {
      clock.advance(10min);
      std::this_thread::sleep_for(1ms);
    }
  };
  pass_ten_minutes_until([&] { return told == 1; });
  service_.is_refusing = false;
  // Makes "r7" the good token, so the save below is like a new sign-in, which ends the state of
  // refusal.
  service_.newest = 7;
  tokens.save({"a7", "r7", "ann@example.com"});
  // From 7 to 9 takes two renewals, which shows that keep_fresh goes on working after it has told
  // of a refusal.
  pass_ten_minutes_until([&] { return service_.newest >= 9; });
  // Must come before get, since keep_fresh runs until its Run is stopped.
  day.stop("end");
  refresher.get();
  EXPECT_EQ(told, 1);
}

TEST_F(TokensTest, ARenewalGoesOnWhenItsCallerIsStopped) {
  Tokens tokens = start();
  tokens.save({"a1", "r1", "ann@example.com"});
  {
    std::lock_guard slow(service_.door);
    const Run run;
    auto caller = std::async(std::launch::async, [&] { tokens.renew("a1", run); });
    wait_for_calls(1);
    run.stop("enough");
    // Checked while the door is still held: the caller gets away at once, although the service has
    // not answered yet.
    EXPECT_THROW(caller.get(), Stopped);
  }
  // The renewal went on without its caller. Had its answer been dropped, "r1" would be spent, "r2"
  // lost, and this call refused.
  EXPECT_EQ(tokens.renew("a1", Run()), "a2");
  EXPECT_EQ(stored(), "r2");
}

TEST_F(TokensTest, ARenewalThatCrossesATeamSwitchLeavesTheNewTeamsTokens) {
  // The two tokens have the same sid and differ in team_id alone, so the sid is not enough to tell
  // them apart.
  const auto token = [](const std::string& team) {
    return json::write_web_token({}, {{"sid", "one"}, {"team_id", team}}, [](auto) { return ""; });
  };
  Tokens tokens = start();
  tokens.save({token("old"), "r1", "ann@example.com"});
  std::future<TokenResponse> late;
  {
    std::lock_guard slow(service_.door);
    late = std::async(std::launch::async, [&] { return tokens.exchange("r1", ""); });
    wait_for_calls(1);
    // The switch comes while "r1" is at the service. Its answer arrives later but belongs to the
    // old team, so even the waiting caller gets the new team's token.
    tokens.save({token("new"), "switched", "ann@example.com"});
  }
  EXPECT_EQ(late.get().access_token, token("new"));
  EXPECT_EQ(tokens.access_token(), token("new"));
  EXPECT_EQ(stored(), "switched");
}

TEST_F(TokensTest, ATeamSwitchWhileARenewalIsStoredCounts) {
  const auto token = [](const std::string& team) {
    return json::write_web_token({}, {{"sid", "one"}, {"team_id", team}}, [](auto) { return ""; });
  };
  Tokens tokens = start();
  tokens.save({token("old"), "r1", "ann@example.com"});
  {
    // Here the service has already answered, and the switch comes while exchange is at work on the
    // disk. The check of came() keeps the test from passing when the switch did not happen.
    const DiskTrouble meanwhile(1, [&] { tokens.use(token("new"), "switched"); });
    EXPECT_EQ(tokens.exchange("r1", "").access_token, token("new"));
    ASSERT_TRUE(meanwhile.came());
  }
  tokens.save({token("new"), "switched", "ann@example.com"});
  EXPECT_EQ(tokens.access_token(), token("new"));
  EXPECT_EQ(stored(), "switched");
}

TEST_F(TokensTest, WhoSignsOutStaysSignedOut) {
  Tokens tokens = start();
  tokens.save({"a1", "r1", "ann@example.com"});
  std::future<TokenResponse> late;
  {
    std::lock_guard slow(service_.door);
    late = std::async(std::launch::async, [&] { return tokens.exchange("r1", ""); });
    wait_for_calls(1);
    // The renewal that is under way must not bring the tokens back: its caller gets an error, and
    // access_token falls back to the "device" given in start().
    tokens.forget();
  }
  EXPECT_THROW(late.get(), Error);
  EXPECT_EQ(tokens.access_token(), "device");
  EXPECT_THROW(stored(), Error);
}

TEST_F(TokensTest, TheNextStartIsSignedInUnlessTheFileIsDamaged) {
  start().save({"access-one", "refresh-one", "ann@example.com"});
  const std::string file = home_.read("auth.json");
  // The address stays readable in the file, but the tokens must not appear in it as plain text.
  EXPECT_THAT(file, AllOf(Not(HasSubstr("access-one")), Not(HasSubstr("refresh-one")),
                          HasSubstr(R"("email": "ann@example.com")")));
  {
    Tokens tokens = start();
    EXPECT_EQ(tokens.load().refresh_token, "refresh-one");
    EXPECT_EQ(tokens.access_token(), "access-one");
  }

  // Gives the message with which a new start refuses the file, or an empty string when it loads.
  const auto refusal = [&] {
    try {
      start().load();
    } catch (const Error& error) {
      return std::string(error.what());
    }
    return std::string();
  };
  home_.write("auth.json", R"({"access_token":"plain","refresh_token":"old"})");
  EXPECT_THAT(refusal(), StartsWith("Invalid auth file: missing field `email`"));
  home_.write("auth.json",
              R"({"access_token":"plain","refresh_token":"old","email":"e"})");  // Of an old program.
  EXPECT_EQ(refusal(), "");
  // The good file is put back first, so only the loss of the data folder can be the reason for the
  // refusal.
  home_.write("auth.json", file);
  std::filesystem::remove_all(home_ / "data");
  EXPECT_THAT(refusal(), StartsWith("No saved auth: "));
}

}  // namespace
}  // namespace quorva
