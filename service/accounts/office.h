// The service's database, its accounts, and who is calling.
#pragma once

#include <filesystem>
#include <memory>
#include <optional>

#include "db/engine/database.h"
#include "service/accounts/accounts.h"
#include "service/accounts/identity.h"
#include "service/accounts/password_resets.h"
#include "service/accounts/sign_ins.h"
#include "service/http/rate_limit.h"
#include "service/http/server.h"

namespace quorva::service {

inline constexpr const char* kDatabaseFile = "service.db";

// What the calls work with. Lives as long as the server answers.
struct Office {
  // A damaged database is set aside, and a new one goes on with what can be read of it. A shared one that has
  // lost accounts is not touched, and this throws Error.
  explicit Office(const std::filesystem::path& folder, std::optional<Sharing> sharing = std::nullopt);

  const std::filesystem::path folder;
  const std::optional<Sharing> sharing;
  const std::shared_ptr<Database> database;
  Accounts accounts;
  SignIns sign_ins;
  Identity identity;
  PasswordResets resets;

  bool is_shared() const { return sharing.has_value(); }
  bool is_sign_up_open() const { return !sharing || sharing->is_sign_up_open; }

  // All that follows throws Refusal.

  // First of all in a call that hashes a password, or stores something without a sign-in. These two do it.
  void limit_rate(const Request& request);
  Account check_password(const Request& request, const std::string& email, const std::string& password);
  Account sign_up(const Request& request, const std::string& email, const std::string& password,
                  const std::string& first_name, const std::string& last_name);

  Account caller(const Request& request) const { return sign_ins.account_of(request.bearer()); }

  // Models and usage events serve people who are not signed in, too. Their device shows a token with its own
  // key, which proves no more than that it is the same device as before. Anybody can make one, so a
  // shared service takes none.
  struct Caller {
    std::optional<std::string> account;
    std::optional<std::string> device;
  };
  Caller account_or_device(const Request& request) const;

 private:
  RateLimit rate_limit_{30};
};

}  // namespace quorva::service
