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

// What rooms above do for the person. They wait for nobody, and may throw Error.
struct SignInSteps {
  std::function<void()> at_sign_in = [] {};  // Also when the program takes one up again.
  std::function<void()> at_sign_out = [] {};
};
void add_account_commands(CommandTable& table, PendingSignIns& pending, SignInSteps steps = {});

}  // namespace quorva
