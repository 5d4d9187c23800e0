/*
 * Checks how the app recognises files that it put in place itself. A path is announced before the
 * file is there and confirmed once it is; the two last for different times, and a change to the
 * file ends the recognition. The clock is fixed and moved by hand, so the limits are tested to the
 * second. The last test is about an identity made from path and content.
 */
#include "files/move/placed_paths.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include "tests/sandbox.h"

namespace quorva {
namespace {

using std::chrono::hours;
using std::chrono::seconds;

TEST(PlacedPathsTest, AFileIsKnownUntilSomebodyChangesIt) {
  Sandbox sandbox;
  FixedClock clock(wall_now());
  const auto file = sandbox / "a.txt";
  record_placed_path(file);
  EXPECT_TRUE(was_placed_by_app(file)) << "announced";
  EXPECT_FALSE(was_placed_by_app(sandbox / "A.txt")) << "another file";

  sandbox.write("a.txt", "text");
  note_placed_path(file);
  // Far beyond what an announcement lasts, so only the confirmation can still count.
  clock.advance(hours(24));
  EXPECT_TRUE(was_placed_by_app(file)) << "confirmed";

  sandbox.write("a.txt", "other text");
  EXPECT_FALSE(was_placed_by_app(file));
  sandbox.write("a.txt", "text");
  // The old content is back, but the look in between has already dropped the entry.
  EXPECT_FALSE(was_placed_by_app(file)) << "once changed, it is forgotten";
}

TEST(PlacedPathsTest, AnnouncementsAndConfirmationsEnd) {
  Sandbox sandbox;
  FixedClock clock(wall_now());
  const auto announced = sandbox / "announced";
  const auto confirmed = sandbox.write("confirmed", "x");
  record_placed_path(announced);
  note_placed_path(confirmed);
  clock.advance(hours(1));
  // Exactly one hour is still within the limit; one second more is not.
  EXPECT_TRUE(was_placed_by_app(announced));
  clock.advance(seconds(1));
  EXPECT_FALSE(was_placed_by_app(announced));
  // Together 1 hour + 1 second + 23 hours, one second more than the 24 hours at which the test
  // above still knew its file.
  clock.advance(hours(23));
  EXPECT_FALSE(was_placed_by_app(confirmed));

  record_placed_path(announced);
  forget_placed_path(announced);
  EXPECT_FALSE(was_placed_by_app(announced)) << "withdrawn";
  record_placed_path(announced);
  note_placed_path(announced);
  EXPECT_FALSE(was_placed_by_app(announced)) << "confirmed, but there is no file";
}

TEST(PlacedPathsTest, TheOldestAreForgottenWhenThereAreTooMany) {
  FixedClock clock(wall_now());
  record_placed_path("/first");
  // Makes "/first" clearly the oldest, so it is the one to go when 100,000 others follow.
  clock.advance(seconds(1));
  for (int i = 0; i < 100'000; ++i) record_placed_path("/many/" + std::to_string(i));
  EXPECT_FALSE(was_placed_by_app("/first"));
  clock.advance(seconds(1));
  record_placed_path("/last");
  EXPECT_TRUE(was_placed_by_app("/last"));
}

TEST(PlacedPathsTest, AFileIsKnownAgainByItsPlaceAndWhatItHolds) {
  Sandbox sandbox;
  const auto identity = placed_file_identity(sandbox.write("a", "same"));
  ASSERT_TRUE(identity);
  EXPECT_NE(identity, placed_file_identity(sandbox.write("b", "same")));
  // Written anew with the same content, so the identity can't depend on the time of writing.
  EXPECT_EQ(identity, placed_file_identity(sandbox.write("a", "same")));
  EXPECT_NE(identity, placed_file_identity(sandbox.write("a", "else")));
  EXPECT_FALSE(placed_file_identity(sandbox.write("empty", "")));

  const auto in_the_cloud = sandbox.write("cloud", "");
  // 5,000 bytes long with no data behind them. It has an identity, unlike the empty file, but with
  // the content left blank.
  ASSERT_EQ(truncate(in_the_cloud.c_str(), 5000), 0);
  ASSERT_TRUE(placed_file_identity(in_the_cloud));
  EXPECT_EQ(placed_file_identity(in_the_cloud)->content, "") << "its content was fetched";
}

}  // namespace
}  // namespace quorva
