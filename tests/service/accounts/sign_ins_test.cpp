/*
 * Checks how long sign-ins, their tokens and one-time codes last, and what ends them early. Time
 * is a fixed clock that moves only when a test advances it, so the limits are met exactly. Calls
 * go through outcome, which turns a refusal into a short string. A plain "401" means that the
 * access token is no good, while "401signed_out" means that renewing is no use either.
 */
#include "service/accounts/sign_ins.h"

#include <gtest/gtest.h>

#include "base/bytes.h"
#include "base/clock.h"
#include "service/accounts/identity.h"
#include "service/accounts/secret_codes.h"
#include "service/http/refusal.h"
#include "tests/sandbox.h"

namespace quorva::service {
namespace {

using namespace std::chrono_literals;
using Days = std::chrono::duration<int64_t, std::ratio<86'400>>;

class SignInsTest : public testing::Test {
 protected:
  // "200", or the status with the code that asks for a new sign-in.
  template <class Call>
  static std::string outcome(Call call) {
    // Only the two kinds of refusal become strings. Any other exception leaves the function and
    // fails the test.
    try {
      call();
      return "200";
    } catch (const Refusal& refusal) {
      // Status and code are joined without a gap: 401 with "signed_out" gives "401signed_out", and
      // 401 with an empty code gives "401".
      return std::to_string(refusal.status) + refusal.code;
    } catch (const GrantRefusal& refusal) {
      return refusal.what();
    }
  }
  std::string check(const std::string& access_token) {
    return outcome([&] { sign_ins_.account_of(access_token); });
  }
  std::string renew(TokenReply& tokens) {
    // When renewing throws, the assignment never happens and the caller keeps its old tokens.
    return outcome([&] { tokens = sign_ins_.renew(tokens.refresh_token, ""); });
  }

  // Handed to no other member, yet it sets their time. It comes first so that it is in place
  // before they are built.
  FixedClock clock_{WallTime(1'700'000'000s)};
  Sandbox folder_;
  std::shared_ptr<Database> database_ = Database::open_bare(folder_ / "service.db");
  Accounts accounts_{database_};
  SignIns sign_ins_{database_, accounts_};
  const Account anna_ = accounts_.create("anna@example.org", "correct horse", "", "");
};

TEST_F(SignInsTest, AnExpiredTokenIsNoReasonForANewSignInAsLongAsItCanBeRenewed) {
  TokenReply tokens = sign_ins_.start(anna_);
  clock_.advance(14min);
  EXPECT_EQ(check(tokens.access_token), "200");
  // Good at 14 minutes, expired at 15.
  clock_.advance(1min);
  EXPECT_EQ(check(tokens.access_token), "401");

  for (int i = 0; i < 3; ++i) {
    // Three times 89 days is 267, far beyond the 90 that end a sign-in below, so each renewal has
    // to start the time anew.
    clock_.advance(Days(89));
    EXPECT_EQ(renew(tokens), "200");
    EXPECT_EQ(check(tokens.access_token), "200");
  }
  clock_.advance(Days(90));
  EXPECT_EQ(renew(tokens), "401signed_out");
}

// Pages and core renew at once, answers get lost, the team is switched in between: whatever was handed out is
// good until one of them is used.
TEST_F(SignInsTest, CallersThatCrossEachOtherStaySignedIn) {
  const auto renewed = [&](const TokenReply& tokens) {
    return sign_ins_.renew(tokens.refresh_token, "device");
  };
  TokenReply held = sign_ins_.start(anna_);
  for (int round = 0; round < 4; ++round) {
    const TokenReply first = renewed(held);
    const TokenReply switched = sign_ins_.switch_team(held.access_token, {}, "device");
    const TokenReply second = renewed(held);
    const TokenReply third = renewed(first);  // Nobody has used the new team's tokens yet.
    // The first round goes on with a token that has already been renewed once, to give third. The
    // later rounds go on with the newest.
    const TokenReply candidates[] = {first, third, third, third};
    held = candidates[round];
    EXPECT_EQ(check(switched.access_token), "200");
    EXPECT_EQ(check(second.access_token), "200");
  }

  const TokenReply next = renewed(held);
  // Using next proves that its owner received it, and from then on held is too old to be renewed.
  renewed(next);
  EXPECT_EQ(outcome([&] { renewed(held); }), "401signed_out");  // Only a copy comes that late.
  // In the loop a token could be renewed twice. Here that fails, because the late use of held has
  // ended the whole sign-in.
  EXPECT_EQ(outcome([&] { renewed(next); }), "401signed_out");
}

TEST_F(SignInsTest, ATokenThatWasNeverHandedOutEndsNothing) {
  const TokenReply tokens = sign_ins_.start(anna_);
  const std::string& real = tokens.refresh_token;
  const std::string sign_in = real.substr(0, real.find('.'));
  // The ending is swapped for one that surely differs, so the sign-in is right and only the secret
  // is wrong.
  const std::string altered = real.substr(0, real.size() - 2) + (real.ends_with("AA") ? "BB" : "AA");
  for (const std::string& guess :
       {sign_in, sign_in + ".junk", sign_in + ".junk.junk", altered, tokens.access_token}) {
    EXPECT_EQ(outcome([&] { sign_ins_.renew(guess, ""); }), "401signed_out");
    // Not wrapped in outcome: ending an unknown token must neither throw nor end Anna's sign-in.
    sign_ins_.end(guess);
  }
  EXPECT_EQ(check(tokens.access_token), "200");
}

TEST_F(SignInsTest, WhoWasSignedInBeforeAnUpgradeStaysSignedIn) {
  {
    // Puts the table into its earlier shape, with the hashes of the current and the previous token
    // in the row itself. SignIns is built again afterwards, as after a restart, and has to accept
    // both.
    const Connection db(database_);
    db.batch(
        "ALTER TABLE sign_ins ADD COLUMN refresh_hash TEXT; ALTER TABLE sign_ins ADD COLUMN spent_hash "
        "TEXT;");
    for (const char* id : {"old", "lost"}) {
      db.run(
          "INSERT INTO sign_ins (id, account, refresh_hash, spent_hash, device, ends_at) VALUES (?, ?, ?, ?, "
          "'laptop', ?)",
          id, anna_.id, hash_of_code(id + std::string(".secret")), hash_of_code(id + std::string(".before")),
          unix_seconds() + 60);
    }
  }
  SignIns upgraded(database_, accounts_);
  EXPECT_EQ(check(upgraded.renew("old.secret", "laptop").access_token), "200");
  EXPECT_EQ(check(upgraded.renew("lost.before", "laptop").access_token), "200");  // The answer never came.
}

TEST_F(SignInsTest, NobodyCanWriteATokenThemselves) {
  const std::string token = sign_ins_.start(anna_).access_token;
  const size_t first = token.find('.');
  const size_t last = token.rfind('.');
  // The expiry lies far beyond the fixed clock, so a refusal can't come from age.
  const std::string claims = base64url(R"({"sub":")" + anna_.id + R"(","exp":9999999999})");
  const std::string unsigned_header = base64url(R"({"alg":"none"})");
  // In turn: other claims under a real signature, a header that asks for no signature, a signature
  // cut off, and two texts that have no parts at all.
  for (const std::string& forged : {
           token.substr(0, first + 1) + claims + token.substr(last),
           unsigned_header + "." + claims + ".",
           token.substr(0, last + 1),
           std::string("NOAK"),
           std::string(),
       }) {
    EXPECT_EQ(check(forged), "401") << forged;
  }
}

TEST_F(SignInsTest, CodesOfABrowserAreGoodForAMoment) {
  Identity identity(database_);
  // The code is bound to the hash of the verifier, and whoever redeems it has to show the verifier
  // itself.
  const std::string challenge = base64url(sha256("verifier"));
  const auto use = [&](const std::string& code) {
    return outcome([&] { EXPECT_EQ(identity.use_code(code, "verifier", "uri"), anna_.id); });
  };
  // quick is used when one minute old and passes, slow when two minutes old and is refused.
  const std::string quick = identity.make_code(anna_.id, challenge, "uri");
  clock_.advance(1min);
  const std::string slow = identity.make_code(anna_.id, challenge, "uri");
  EXPECT_EQ(use(quick), "200");
  clock_.advance(2min);
  EXPECT_EQ(use(slow), "invalid_grant");

  // When asked about, late is 15 minutes old and gone, while code is one minute old and still
  // waits.
  const DeviceCode late = identity.make_device_code();
  clock_.advance(14min);
  const DeviceCode code = identity.make_device_code();
  clock_.advance(1min);
  EXPECT_FALSE(identity.is_waiting(late.user_code));
  std::string typed = code.user_code;
  // People type codes in their own way, so a space in fifth place and small letters must still
  // find the code. Approval goes by this typed text, the device then asks with its own code.
  typed[4] = ' ';
  for (char& letter : typed) letter = static_cast<char>(std::tolower(letter));
  ASSERT_TRUE(identity.is_waiting(typed));
  identity.approve(typed, anna_.id);
  EXPECT_EQ(identity.use_device_code(code.device_code), anna_.id);
}

}  // namespace
}  // namespace quorva::service
