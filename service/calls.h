// All that the service answers. Each file ending in "_calls.cpp" holds one of these, with its tables.
#pragma once

#include <memory>

#include "db/database.h"
#include "service/accounts.h"
#include "service/server.h"
#include "service/sign_ins.h"

namespace quorva::service {

// What the calls work with. Lives as long as the server answers.
struct Office {
  explicit Office(std::shared_ptr<Database> database)
      : database(std::move(database)), accounts(this->database), sign_ins(this->database, accounts) {}

  std::shared_ptr<Database> database;
  Accounts accounts;
  SignIns sign_ins;

  Account caller(const Request& request) const { return sign_ins.account_of(request.bearer()); }
};

void add_account_calls(Server& server, Office& office);

inline void add_calls(Server& server, Office& office) {
  server.get("/health", [](const Request&) { return Reply{.body = R"({"status":"ok"})"}; });
  add_account_calls(server, office);
}

}  // namespace quorva::service
