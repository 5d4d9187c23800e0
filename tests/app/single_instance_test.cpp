/*
 * Checks that one data folder has one running program. The first claim() holds the folder; a later
 * one hands its launch to the holder and gets nothing back, throws if the holder is on another
 * screen, or takes over when the holder ends.
 */
#include "app/single_instance.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <future>

#include "base/error.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

TEST(SingleInstance, ASecondStartReachesTheFirstHoweverLongThePath) {
  Sandbox home;
  // Each name is short enough for a file system, but the path has more than 400 characters.
  const std::filesystem::path folder = home / std::string(200, 'a') / std::string(200, 'b');
  home.write("link", "");

  auto first = SingleInstance::claim(folder, {});
  ASSERT_TRUE(first);
  // A promise takes one value only, so a launch delivered twice would not go unnoticed.
  std::promise<Launch> heard;
  first->on_launch([&](const Launch& launch) { heard.set_value(launch); });

  // A blank, an empty argument and a byte that is no valid UTF-8 all have to arrive unchanged.
  const Launch second{
      {"quorva://invite?a=b c", "", "caf\xe9"}, "/tmp/some where", "", "", "launcher-7_TIME12"};
  EXPECT_FALSE(SingleInstance::claim(folder, second));
  const Launch taken = heard.get_future().get();
  EXPECT_EQ(taken.arguments, second.arguments);
  EXPECT_EQ(taken.folder, second.folder);
  EXPECT_EQ(taken.activation, second.activation);

  EXPECT_TRUE(SingleInstance::claim(home / "another folder", {}));
  first.reset();  // What it leaves behind is in nobody's way.
  EXPECT_TRUE(SingleInstance::claim(folder, {}));
}

TEST(SingleInstance, AStartOnAnotherScreenIsToldWhereTheProgramIs) {
  Sandbox home;
  const auto claim_on = [&](std::string x, std::string wayland) {
    return SingleInstance::claim(home.path(),
                                 {.x_display = std::move(x), .wayland_display = std::move(wayland)});
  };
  const auto first = claim_on(":0", "wayland-0");
  first->on_launch([](const Launch&) {});
  EXPECT_FALSE(claim_on(":0", "wayland-0"));
  // In X, ":0.1" is screen 1 of display ":0", so it is the same session as the first.
  EXPECT_FALSE(claim_on(":0.1", "")) << "a program that knows of X only, on the second monitor";
  EXPECT_FALSE(claim_on("", "")) << "from a terminal without a screen";
  for (const auto& [x, wayland] : {std::pair(":1", "wayland-1"), {":10.0", ""}, {"", "wayland-1"}}) {
    EXPECT_THAT([&] { claim_on(x, wayland); },
                testing::ThrowsMessage<Error>(testing::HasSubstr("already open in another session")));
  }
}

TEST(SingleInstance, AFolderThatCannotBeUsedIsNamed) {
  Sandbox home;
  // Makes a folder where the lock file should be, so opening it fails.
  home.write("instance.lock/in its place", "");
  try {
    SingleInstance::claim(home.path(), {});
    FAIL();
  } catch (const Error& error) {
    EXPECT_EQ(std::string(error.what()),
              "Quorva cannot use its data folder " + home.path().string() + ": Is a directory");
  }
}

TEST(SingleInstance, AStartWhileTheFirstOneEndsTakesItsPlace) {
  Sandbox home;
  auto first = SingleInstance::claim(home.path(), {});
  auto second = std::async([&] { return SingleInstance::claim(home.path(), {}); });
  // The second claim must outlast this time while the folder is still held, and succeed after the
  // release.
  std::this_thread::sleep_for(std::chrono::milliseconds(200));
  first.reset();
  EXPECT_TRUE(second.get());
}

}  // namespace
}  // namespace quorva
