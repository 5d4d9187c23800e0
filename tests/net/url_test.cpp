/*
 * Checks that two addresses share an origin only when scheme, host and port all agree.
 */
#include "net/url.h"

#include <gtest/gtest.h>

namespace quorva {
namespace {

TEST(UrlTest, AnOriginIsSchemeHostAndPort) {
  const std::string origin = "https://app.test";
  // Case and the default port 443 make no difference.
  for (const char* url : {"https://app.test/a?b={c}", "HTTPS://APP.test:443"}) {
    EXPECT_TRUE(have_same_origin(url, origin)) << url;
  }
  for (const char* url :
       {"http://app.test", "http://app.test:443", "https://app.test:444", "https://eu.app.test",
        "https://app.test.evil.test", "https://app.test@evil.test", "/a", ""}) {
    EXPECT_FALSE(have_same_origin(url, origin)) << url;
  }
}

}  // namespace
}  // namespace quorva
