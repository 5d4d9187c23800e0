#include "service/accounts/office.h"

#include <fmt/format.h>

#include "base/bytes.h"
#include "base/log.h"
#include "db/engine/damage.h"
#include "json/web_token.h"

namespace quorva::service {

namespace {

std::shared_ptr<Database> open_readable(const std::filesystem::path& file) {
  auto database = Database::open_bare(file);
  Connection(database).exists("SELECT 1 FROM sqlite_schema");
  return database;
}

// Without accounts nobody would get into Quorva again. So a damaged file makes way for a new one and is kept.
std::shared_ptr<Database> open_own_database(const std::filesystem::path& file) {
  try {
    return open_readable(file);
  } catch (const DatabaseError& error) {
    if (!says_damaged(error)) throw;
  }
  read_through(file);  // When that fails, this start ends, and Quorva tries again.
  try {
    return open_readable(file);
  } catch (const DatabaseError& error) {
    if (!says_damaged(error)) throw;
    log_error("The accounts cannot be read and are kept aside: {}", error.what());
  }
  set_database_aside(file);
  return Database::open_bare(file);
}

// Whoever runs it has a backup, and must hear of this. With a new file, anybody could take anybody's address.
std::shared_ptr<Database> open_shared_database(const std::filesystem::path& file) {
  std::string finding;
  try {
    auto database = Database::open_bare(file);
    finding = Connection(database)
                  .first("PRAGMA quick_check(1)", [](const Row& row) { return row.text(0); })
                  .value();
    if (finding == "ok") return database;
  } catch (const DatabaseError& error) {
    finding = error.what();
  }
  throw Error(
      fmt::format("The database {} is damaged or cannot be read ({}). It was left as it is; if it is "
                  "damaged, put a backup in its place.",
                  file.string(), finding));
}

}  // namespace

Office::Office(const std::filesystem::path& folder, std::optional<Sharing> how)
    : folder(folder),
      sharing(std::move(how)),
      database(sharing ? open_shared_database(folder / kDatabaseFile)
                       : open_own_database(folder / kDatabaseFile)),
      accounts(database),
      sign_ins(database, accounts),
      identity(database),
      resets(database) {}

void Office::limit_rate(const Request& request) {
  if (is_shared() && !rate_limit_.allows(request.caller)) {
    throw Refusal(429, "Too many attempts. Please try again in a minute.");
  }
}

Account Office::check_password(const Request& request, const std::string& email,
                               const std::string& password) {
  limit_rate(request);
  return accounts.check_password(email, password, request.caller);
}

Account Office::sign_up(const Request& request, const std::string& email, const std::string& password,
                        const std::string& first_name, const std::string& last_name) {
  if (!is_sign_up_open()) throw Refusal(403, kSignUpClosed);
  limit_rate(request);
  return accounts.create(email, password, first_name, last_name);
}

Office::Caller Office::account_or_device(const Request& request) const {
  const auto token = json::read_web_token(request.bearer());
  if (!is_shared() && token && token->claim("sub").starts_with("quorva|device|")) {
    const auto signer = json::signer_of(*token);
    if (!signer) throw Refusal(401, "This device is not known here.");
    return {.account = std::nullopt, .device = hex(*signer)};
  }
  return {.account = caller(request).id, .device = std::nullopt};
}

Server::LineOf Office::line_for_models() const {
  return [this](const Request& request) { return account_or_device(request).account.value_or(""); };
}

}  // namespace quorva::service
