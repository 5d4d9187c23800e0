// The service's database, its accounts, and who is calling.
#pragma once

#include <filesystem>
#include <memory>
#include <optional>

#include "db/engine/database.h"
#include "service/accounts/accounts.h"
#include "service/accounts/identity.h"
#include "service/accounts/sign_ins.h"
#include "service/http/server.h"

namespace quorva::service {

// What the calls work with. Lives as long as the server answers.
struct Office {
  explicit Office(const std::filesystem::path& folder);

  const std::filesystem::path folder;
  const std::shared_ptr<Database> database;
  Accounts accounts;
  SignIns sign_ins;
  Identity identity;

  Account caller(const Request& request) const { return sign_ins.account_of(request.bearer()); }

  // Models and usage events serve people who are not signed in, too. Their device shows a token with its own
  // key, which proves no more than that it is the same device as before.
  struct Caller {
    std::optional<std::string> account;
    std::optional<std::string> device;
  };
  Caller account_or_device(const Request& request) const;
};

}  // namespace quorva::service
