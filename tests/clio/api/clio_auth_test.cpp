#include "clio/api/clio_auth.h"

#include <gtest/gtest.h>
#include <stdlib.h>

#include "tests/sandbox.h"

namespace quorva::clio {
namespace {

class ClioAuthTest : public testing::Test {
 protected:
  ClioAuthTest() { setenv("HOME", home.path().c_str(), 1); }

  // Who finds a connection, of those who may sign in.
  static std::string owners() {
    std::string found;
    for (const char* owner : {"", "ann", "bob"})
      if (const auto auth = load_clio_auth(owner)) found += owner + (":" + auth->access_token);
    return found;
  }

  Sandbox home;
};

TEST_F(ClioAuthTest, OnlyWhoConnectedFindsIt) {
  save_clio_auth({.access_token = "1", .owner = "ann"});
  EXPECT_EQ(owners(), "ann:1");
  EXPECT_FALSE(has_other_owner("ann"));
  for (const char* other : {"", "bob"}) EXPECT_TRUE(has_other_owner(other));

  save_clio_auth({.access_token = "2", .owner = "bob"});
  EXPECT_EQ(owners(), "bob:2");
}

TEST_F(ClioAuthTest, OneOfAnEarlierVersionGoesToTheFirstWhoSignsIn) {
  claim_clio_auth("ann");  // There is none yet.
  home.write(".quorva/clio_auth.json",
             R"({"access_token": "1", "refresh_token": "", "region": "US", "clio_user_id": "7", "email": "",
                 "expires_at_secs": 4102444800, "connection_id": ""})");
  EXPECT_EQ(owners(), "");
  claim_clio_auth("");  // Nobody is signed in.
  EXPECT_EQ(owners(), "");
  for (const char* owner : {"bob", "ann"}) claim_clio_auth(owner);
  EXPECT_EQ(owners(), "bob:1");
  EXPECT_EQ(load_clio_auth("bob")->expires_at_secs, 0);  // Only whose it is gets it renewed.
}

}  // namespace
}  // namespace quorva::clio
