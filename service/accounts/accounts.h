// The people who have an account here.
#pragma once

#include <memory>
#include <optional>
#include <string>

#include "db/engine/database.h"

namespace quorva::service {

struct Account {
  std::string id;
  std::string email;
  std::string first_name;
  std::string last_name;
};

// An email address as it is stored. Throws Refusal when it is none.
std::string checked_email(const std::string& email);
void require_good_password(std::string_view password);  // Throws Refusal.

class Accounts {
 public:
  explicit Accounts(std::shared_ptr<Database> database);

  // These hash a password, so only slow calls use them. They throw Refusal with a sentence for the person.
  Account create(const std::string& email, const std::string& password, const std::string& first_name,
                 const std::string& last_name);
  // Wrong passwords count by address and caller, so that a stranger locks out nobody but themselves.
  // `other_hash` is that of a second password which is right here, too.
  Account check_password(const std::string& email, const std::string& password,
                         const std::string& caller = "",
                         const std::optional<std::string>& other_hash = std::nullopt);
  void set_password(const std::string& id, const std::string& password);

  std::optional<Account> find(const std::string& id) const;
  std::optional<Account> find_email(const std::string& email) const;
  // Throws Refusal.
  void rename(const std::string& id, const std::optional<std::string>& first_name,
              const std::optional<std::string>& last_name);
  void remove(const std::string& id);  // With everything that hangs on it.

 private:
  void take_attempt(const std::string& email, const std::string& caller);

  std::shared_ptr<Database> database_;
};

}  // namespace quorva::service
