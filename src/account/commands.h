// What pages ask about the person's account, and what they tell about how the program is used.
#pragma once

#include <functional>

#include "account/browser_sign_in.h"
#include "account/web_sign_up.h"
#include "bridge/command_table.h"

namespace quorva {

// Only a new sign-in helps now.
inline constexpr Event<void> kAuthExpired{"auth-expired"};

// Sign-ins that wait for the browser.
struct PendingSignIns {
  WebSignUp web;
  BrowserSignIn browser;
};

// `at_sign_out` ends what rooms above keep for the person. It waits for nobody, and may throw Error.
void add_account_commands(
    CommandTable& table, PendingSignIns& pending, std::function<void()> at_sign_out = [] {});

}  // namespace quorva
