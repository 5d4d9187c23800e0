// The calls for accounts, signing in and consent.
#pragma once

#include "service/accounts/office.h"
#include "service/http/server.h"

namespace quorva::service {

void add_account_calls(Server& server, Office& office);
void add_browser_calls(Server& server, Office& office);
void add_consent_calls(Server& server, Office& office);
void add_identity_calls(Server& server, Office& office);
void add_referral_calls(Server& server, Office& office);

}  // namespace quorva::service
