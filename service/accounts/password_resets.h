// The links with which people choose a new password at a shared service. No email could prove who somebody
// is, so whoever runs the service makes one, for one account, and passes it on by hand.
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "db/engine/database.h"

namespace quorva::service {

class PasswordResets {
 public:
  explicit PasswordResets(std::shared_ptr<Database> database);

  // Good for a day, until the password has changed, or until the next one is made for this account.
  std::string make_code(const std::string& account);
  std::optional<std::string> account_of(const std::string& code) const;

 private:
  std::shared_ptr<Database> database_;
};

}  // namespace quorva::service
