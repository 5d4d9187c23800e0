#include "db/settings.h"

#include <gtest/gtest.h>

#include "tests/sandbox.h"

namespace quorva {
namespace {

TEST(Settings, KeepOneValueForEachKey) {
  Sandbox sandbox;
  auto db = Database::open(sandbox / "quorva.db", {});
  EXPECT_EQ(read_setting(db, "theme"), std::nullopt);

  write_setting(db, "theme", "dark");
  write_setting(db, "theme", "light");
  write_setting(db, "Theme", "dark");
  write_setting(db, "theme ", std::string_view());  // Without an address: still a text, not a NULL.

  EXPECT_EQ(read_setting(db, "theme"), "light");
  EXPECT_EQ(read_setting(db, "Theme"), "dark");
  EXPECT_EQ(read_setting(db, "theme "), "");
}

}  // namespace
}  // namespace quorva
