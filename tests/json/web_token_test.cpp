/*
 * Checks signed tokens from both ends: one that is written with a fresh key must name that key
 * again, and malformed texts must not be read at all. Reading and finding the signer are separate
 * steps, and the tests show what each of them refuses.
 */
#include "json/web_token.h"

#include <gtest/gtest.h>

#include "base/bytes.h"

namespace quorva::json {
namespace {

TEST(WebTokenTest, ATokenOfADeviceTellsWhoseKeyMadeIt) {
  const SigningKey key = SigningKey::make();
  const std::string token = write_self_signed_token(key, {{"sub", "quorva|device|7"}});
  const auto read = read_web_token(token);
  ASSERT_TRUE(read);
  EXPECT_EQ(*read->claims.find("sub"), Value("quorva|device|7"));
  EXPECT_EQ(signer_of(*read), key.public_half());

  // Other claims under the old signature.
  const size_t end = token.rfind('.');
  // The header and the signature are kept and only the claims between the two dots are exchanged.
  const std::string forged =
      token.substr(0, token.find('.') + 1) + base64url(R"({"sub":"quorva|device|8"})") + token.substr(end);
  // Reading succeeds because it does not judge the signature. Callers must ask signer_of before
  // they rely on a claim.
  ASSERT_TRUE(read_web_token(forged));
  EXPECT_FALSE(signer_of(*read_web_token(forged)));
}

TEST(WebTokenTest, OtherTextsAreNoTokens) {
  for (const char* text : {"", "NOAK", "a.b", "..", "e30.e30", "e30.W10.", "e30.e3.", "e30.e30.?"}) {
    EXPECT_FALSE(read_web_token(text)) << text;
  }
  // An empty signature still leaves three parts, so the text can be read.
  EXPECT_TRUE(read_web_token("e30.e30."));
}

}  // namespace
}  // namespace quorva::json
