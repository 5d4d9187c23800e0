/*
 * Checks how Accounts signs people up, tests passwords and changes names, on a database in a
 * sandbox folder. accounts() opens that database anew for each call, so counts of wrong passwords
 * must come from the file and not from memory. The clock moves only when a test advances it.
 */
#include "service/accounts/accounts.h"

#include <gtest/gtest.h>

#include "base/clock.h"
#include "service/http/refusal.h"
#include "tests/sandbox.h"

namespace quorva::service {
namespace {

using namespace std::chrono_literals;

constexpr const char* kPassword = "correct horse";

class AccountsTest : public testing::Test {
 protected:
  // As after a start of the service.
  Accounts accounts() const { return Accounts(Database::open_bare(folder_ / "service.db")); }

  // The status with which the service answers, or 200.
  unsigned try_password(const std::string& email, const std::string& password) const {
    try {
      accounts().check_password(email, password);
      return 200;
    } catch (const Refusal& refusal) {
      return refusal.status;
    }
  }

  Sandbox folder_;
  FixedClock clock_{WallTime(1'700'000'000s)};
};

TEST_F(AccountsTest, FiveWrongPasswordsBringAPauseThatGrows) {
  accounts().create("anna@example.org", kPassword, "Anna", "");
  // An address without an account has to get the same answers as a real one, so the status does
  // not tell which addresses exist.
  for (const char* email : {"anna@example.org", "nobody@example.org"}) {
    for (int i = 0; i < 5; ++i) EXPECT_EQ(try_password(email, "wrong"), 401u);
    EXPECT_EQ(try_password(email, kPassword), 429u) << email;
    clock_.advance(61s);
    // The first pause is over after 61 seconds, so this try is judged again. Being wrong, it
    // starts a second pause, which another 61 seconds do not outlast.
    EXPECT_EQ(try_password(email, "wrong"), 401u);
    clock_.advance(61s);
    EXPECT_EQ(try_password(email, kPassword), 429u) << email << ": the second pause is longer";
    clock_.advance(60s);
  }
  // Since Anna's last wrong password 303 seconds have passed: 121 in her own turn and 182 in that
  // of the other address.
  EXPECT_EQ(try_password(" Anna@Example.org", kPassword), 200u);
  for (int i = 0; i < 4; ++i) EXPECT_EQ(try_password("anna@example.org", "wrong"), 401u);
  EXPECT_EQ(try_password("anna@example.org", kPassword), 200u) << "the right one has set the count back";
}

TEST_F(AccountsTest, WhatIsNoAccountIsRefusedWithAReason) {
  accounts().create("anna@example.org", kPassword, "", "");
  // "ääääööö" has 14 bytes but 7 characters. It is refused although the 13 bytes of kPassword are
  // enough, so the length counts characters.
  const struct {
    const char* email;
    const char* password;
    unsigned status;
  } cases[] = {
      {"ANNA@example.org ", kPassword, 409},
      {"anna", kPassword, 400},
      {"@example.org", kPassword, 400},
      {"a b@example.org", kPassword, 400},
      {"", kPassword, 400},
      {"ben@example.org", "ääääööö", 400},
      // These look like Anna's: with a zero-width space, a no-break space, another direction, a Hangul
      // filler.
      {"anna\u200B@example.org", kPassword, 400},
      {"anna\u2800@example.org", kPassword, 400},
      {"anna@example.org\u00A0.", kPassword, 400},
      {"\u202Eanna@example.org", kPassword, 400},
      {"anna\u3164@example.org", kPassword, 400},
      {"an\x01na@example.org", kPassword, 400},
  };
  for (const auto& [email, password, status] : cases) {
    try {
      accounts().create(email, password, "", "");
      ADD_FAILURE() << email;
    } catch (const Refusal& refusal) {
      EXPECT_EQ(refusal.status, status) << email;
    }
  }
  EXPECT_EQ(accounts().create("Jürgen@Example.org", kPassword, "", "").email, "jürgen@example.org");
}

TEST_F(AccountsTest, ANameIsNoLongerAfterAChangeThanAtTheSignUp) {
  const std::string id = accounts().create("anna@example.org", kPassword, " Anna ", "Lee").id;
  EXPECT_THROW(accounts().rename(id, std::string(255, 'a'), std::nullopt), Refusal);
  // nullopt leaves the first name as it is, and the spaces around the new last name are cut off.
  accounts().rename(id, std::nullopt, " Berg ");
  const Account account = *accounts().find(id);
  EXPECT_EQ(account.first_name + account.last_name, "AnnaBerg");
}

}  // namespace
}  // namespace quorva::service
