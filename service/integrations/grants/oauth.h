// OAuth 2.0 with Clio and Google: the service is the client (authorization code grant, with PKCE for Google).
//
// The client's id and secret stand in "settings.json" in the service's folder, and are read at each use:
//
//   {"clio": {"client_id": "...", "client_secret": "..."}, "google-drive": {...}}
//
// Where they lack, everything here throws Refusal with the sentence of `missing_for`.
#pragma once

#include <optional>
#include <string>

#include "service/integrations/grants/desk.h"
#include "service/integrations/grants/outside.h"

namespace quorva::service::integrations {

// What to put into which file, when the integration cannot be connected as things are.
std::optional<Sentence> missing_for(const Desk& desk, const Integration& integration);

// An authorization under way.
struct Authorization {
  const Integration* integration;
  Account account;
  std::string verifier;      // PKCE
  const Language* language;  // Of the pages that the browser comes back to.
  std::string code = {};
};

std::string authorize_url(const Desk& desk, const Authorization& authorization, const std::string& state);

// Exchanges the code, and asks whose the tokens are. The grant is not stored yet. Throws Refusal.
Grant redeem(const Desk& desk, const Authorization& authorization, const Run& run);

// Gives the grant a new access token, and stores it. Throws NeedsReauth when the provider has ended it; any
// other failure changes nothing.
void renew(Desk& desk, Grant& grant, const Run& run);

// Sends it with the grant's access token, which is renewed when it is old or refused.
Answer ask_with_grant(Desk& desk, Grant& grant, const HttpRequest& request, const Run& run);

void revoke_at_google(const Grant& grant, const Run& run);  // Throws NoAnswer.

}  // namespace quorva::service::integrations
