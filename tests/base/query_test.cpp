#include "base/query.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace quorva {
namespace {

using testing::ElementsAre;
using testing::Pair;

TEST(Query, ValuesComeBackAsTheyWere) {
  const std::vector<QueryPair> pairs{{"name", "Ann & Löwe+Söhne"}, {"100%", ""}};
  EXPECT_EQ(write_query(pairs), "name=Ann%20%26%20L%C3%B6we%2BS%C3%B6hne&100%25=");
  EXPECT_EQ(read_query(write_query(pairs)), pairs);
}

TEST(Query, WhatOthersWriteIsReadAsFarAsItIsText) {
  EXPECT_EQ(decode_query_value("a+b%20c"), "a b c");
  EXPECT_EQ(decode_query_value("%FF"), "");
  EXPECT_EQ(decode_query_value("50%, %4, %zz"), "50%, %4, %zz");
  const auto pairs = read_query("&a=1&b&a=2=3&=4");
  EXPECT_THAT(pairs, ElementsAre(Pair("a", "1"), Pair("b", ""), Pair("a", "2=3"), Pair("", "4")));
  EXPECT_EQ(find_value(pairs, "a"), "2=3");
  EXPECT_EQ(find_value(pairs, "c"), std::nullopt);
}

}  // namespace
}  // namespace quorva
