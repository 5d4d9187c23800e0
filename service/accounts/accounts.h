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

class Accounts {
 public:
  explicit Accounts(std::shared_ptr<Database> database);

  // These hash a password, so only slow calls use them. They throw Refusal with a sentence for the person.
  Account create(const std::string& email, const std::string& password, const std::string& first_name,
                 const std::string& last_name);
  Account check_password(const std::string& email, const std::string& password);
  void set_password(const std::string& id, const std::string& password);

  std::optional<Account> find(const std::string& id) const;
  std::optional<Account> find_email(const std::string& email) const;
  void rename(const std::string& id, const std::optional<std::string>& first_name,
              const std::optional<std::string>& last_name);
  void remove(const std::string& id);  // With everything that hangs on it.

 private:
  void take_attempt(const std::string& email);

  std::shared_ptr<Database> database_;
};

}  // namespace quorva::service
