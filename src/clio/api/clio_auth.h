// The connected Clio account, as it is kept in ~/.quorva/clio_auth.json. Its tokens are unreadable there. It
// belongs to the Quorva account that connected it, and to others nothing is connected: several people may
// sign in on one computer. Ask api/keeper for it, which also changes it.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "json/record.h"

namespace quorva::clio {

struct ClioAuth {
  std::string access_token;
  std::string refresh_token;
  std::string region;  // "US", "EU", "CA" or "AU"
  std::string clio_user_id;
  std::string email;
  int64_t expires_at_secs = 0;
  std::string connection_id;  // At Quorva's service.
  std::string owner;          // See Tokens::account. Empty in a file of an earlier version.
  static const json::Record record;

  // Whose it is. The number of a matter means something only together with this.
  std::string account() const { return region + "/" + clio_user_id; }
};

// Nothing when it is another's, and for nobody (an empty text).
std::optional<ClioAuth> load_clio_auth(std::string_view owner);
bool has_other_owner(std::string_view owner);  // There is one, and it is not this account's.

// These throw Error, and the file is as it was.
void save_clio_auth(ClioAuth auth);
void clear_clio_auth();
// One from before connections had an owner belongs to the first account that signs in.
void claim_clio_auth(const std::string& owner);

}  // namespace quorva::clio
