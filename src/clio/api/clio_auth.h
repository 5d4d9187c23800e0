// The connected Clio account, as it is kept in ~/.quorva/clio_auth.json. Its tokens are unreadable there. An
// account is connected exactly when that file can be read. Only api/keeper changes it.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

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
  static const json::Record record;

  // Whose it is. The number of a matter means something only together with this.
  std::string account() const { return region + "/" + clio_user_id; }
};

std::optional<ClioAuth> load_clio_auth();
void save_clio_auth(ClioAuth auth);  // These throw Error, and the file is as it was.
void clear_clio_auth();

}  // namespace quorva::clio
