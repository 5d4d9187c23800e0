/*
 * Makes 1000 identifiers and checks that no two are equal and that each has the version digit 4
 * and a variant digit from 8 to b.
 */
#include "base/uuid.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <set>

namespace quorva {
namespace {

TEST(UuidTest, EachIsNewAndHasTheFormOfARandomOne) {
  std::set<std::string> made;
  for (int i = 0; i < 1000; ++i) {
    const std::string uuid = new_uuid();
    EXPECT_THAT(uuid,
                testing::MatchesRegex("[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}"));
    EXPECT_TRUE(made.insert(uuid).second);
  }
}

}  // namespace
}  // namespace quorva
