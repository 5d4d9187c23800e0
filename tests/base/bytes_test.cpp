#include "base/bytes.h"

#include <gtest/gtest.h>

namespace quorva {
namespace {

TEST(BytesTest, WrittenAsTextAndBack) {
  const struct {
    std::string bytes;
    const char* text;
  } cases[] = {
      {"", ""}, {"f", "Zg"}, {"fo", "Zm8"}, {"foo", "Zm9v"}, {"\xfb\xff\xfe", "-__-"}, {{"\0\0", 2}, "AAA"}};
  for (const auto& [bytes, text] : cases) {
    EXPECT_EQ(base64url(bytes), text);
    EXPECT_EQ(from_base64url(text), bytes);
  }
  for (const char* other : {"Z", "Zg==", "Zh", "+//+", "Zm9v\n"})
    EXPECT_FALSE(from_base64url(other)) << other;
}

TEST(BytesTest, HashesAreTheOnesThatOthersMake) {
  EXPECT_EQ(hex(sha256("abc")), "ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad");
}

TEST(BytesTest, IdentifiersHaveTheUsualForm) {
  const std::string id = random_uuid();
  ASSERT_EQ(id.size(), 36u);
  EXPECT_EQ(id[14], '4');
  for (const size_t place : {8, 13, 18, 23}) EXPECT_EQ(id[place], '-') << id;
  EXPECT_NE(id, random_uuid());
}

}  // namespace
}  // namespace quorva
