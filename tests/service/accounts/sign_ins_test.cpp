#include "service/accounts/sign_ins.h"

#include <gtest/gtest.h>

#include "base/bytes.h"
#include "base/clock.h"
#include "service/accounts/identity.h"
#include "service/http/server.h"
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
    try {
      call();
      return "200";
    } catch (const Refusal& refusal) {
      return std::to_string(refusal.status) + refusal.code;
    } catch (const GrantRefusal& refusal) {
      return refusal.what();
    }
  }
  std::string check(const std::string& access_token) {
    return outcome([&] { sign_ins_.account_of(access_token); });
  }
  std::string renew(TokenReply& tokens) {
    return outcome([&] { tokens = sign_ins_.renew(tokens.refresh_token, ""); });
  }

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
  clock_.advance(1min);
  EXPECT_EQ(check(tokens.access_token), "401");

  for (int i = 0; i < 3; ++i) {
    clock_.advance(Days(89));
    EXPECT_EQ(renew(tokens), "200");
    EXPECT_EQ(check(tokens.access_token), "200");
  }
  clock_.advance(Days(90));
  EXPECT_EQ(renew(tokens), "401signed_out");
}

TEST_F(SignInsTest, NobodyCanWriteATokenThemselves) {
  const std::string token = sign_ins_.start(anna_).access_token;
  const size_t first = token.find('.');
  const size_t last = token.rfind('.');
  const std::string claims = base64url(R"({"sub":")" + anna_.id + R"(","exp":9999999999})");
  const std::string unsigned_header = base64url(R"({"alg":"none"})");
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
  const std::string challenge = base64url(sha256("verifier"));
  const auto use = [&](const std::string& code) {
    return outcome([&] { EXPECT_EQ(identity.use_code(code, "verifier", "uri"), anna_.id); });
  };
  const std::string quick = identity.make_code(anna_.id, challenge, "uri");
  clock_.advance(1min);
  const std::string slow = identity.make_code(anna_.id, challenge, "uri");
  EXPECT_EQ(use(quick), "200");
  clock_.advance(2min);
  EXPECT_EQ(use(slow), "invalid_grant");

  const DeviceCode late = identity.make_device_code();
  clock_.advance(14min);
  const DeviceCode code = identity.make_device_code();
  clock_.advance(1min);
  EXPECT_FALSE(identity.is_waiting(late.user_code));
  std::string typed = code.user_code;
  typed[4] = ' ';
  for (char& letter : typed) letter = static_cast<char>(std::tolower(letter));
  ASSERT_TRUE(identity.is_waiting(typed));
  identity.approve(typed, anna_.id);
  EXPECT_EQ(identity.use_device_code(code.device_code), anna_.id);
}

}  // namespace
}  // namespace quorva::service
