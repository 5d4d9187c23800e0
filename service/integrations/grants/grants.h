// What outside services have granted to accounts; pages call it a connection. An account has one for each
// service. Tokens and keys are stored encrypted, with "secrets.key" in the service's folder.
#pragma once

#include <cstdint>
#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "db/engine/database.h"
#include "service/http/refusal.h"
#include "service/integrations/grants/catalog.h"

namespace quorva::service::integrations {

struct GrantTokens {
  std::string access = {};  // Or the API key.
  std::string refresh = {};
  int64_t expires_at = 0;  // Unix seconds.
};

struct Grant {
  const Integration* integration = nullptr;
  std::string account;
  std::string user;   // Who the account is over there.
  std::string label;  // The same for people: an email address.
  std::string scope = {};
  GrantTokens tokens;
  // Grants fills in these:
  std::string id = {};
  std::string created_at = {};  // Differs each time that it is connected.
  std::optional<std::string> refreshed_at = {};
  bool has_ended = false;  // Only connecting again helps.
};

class Grants {
 public:
  Grants(std::shared_ptr<Database> database, std::filesystem::path key_file);

  Grant put(const Grant& grant);  // In place of the account's one before, whose id it keeps.
  void remove(const Grant& grant);

  std::vector<Grant> of_account(const std::string& account) const;
  std::vector<Grant> of_user(const Integration& integration, const std::string& user) const;
  std::optional<Grant> find(const std::string& account, const Integration& integration) const;
  Grant active(const std::string& account, const Integration& integration) const;  // Throws Refusal.

  // These change nothing when it was removed or connected anew meanwhile: a late answer brings nothing back.
  void store_tokens(const Grant& grant);
  [[noreturn]] void end(const Grant& grant);  // Throws NeedsReauth.

 private:
  Grant read(const Row& row) const;

  std::shared_ptr<Database> database_;
  std::filesystem::path key_file_;
};

// Older programs look for "needs_reauth" in the sentence. It is 409, because on a 401 pages renew
// Quorva's own sign-in.
class NeedsReauth : public Refusal {
 public:
  explicit NeedsReauth(const Integration& integration);
};

}  // namespace quorva::service::integrations
