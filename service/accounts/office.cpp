#include "service/accounts/office.h"

#include <fmt/format.h>

#include "base/bytes.h"
#include "base/log.h"
#include "db/engine/damage.h"
#include "db/engine/rescue.h"
#include "json/web_token.h"
#include "net/refusals.h"
#include "os/file_store.h"

namespace quorva::service {
namespace fs = std::filesystem;
namespace {

// Damage deep in the file would come up later, at some call or at every start.
std::shared_ptr<Database> open_whole(const fs::path& file) {
  auto database = Database::open_bare(file);
  look_through(database);
  return database;
}

// Without accounts nobody would get into Quorva again, so it goes on with all that can be read. Quorva's next
// start tells when there is a file "lost_accounts".
std::shared_ptr<Database> open_own_database(const fs::path& file) {
  const auto open = [&](const auto&) { return open_whole(file); };
  const fs::path note = file.parent_path() / "lost_accounts";
  try {
    auto database = open_or_rescue(file, open);
    if (!take_lost_rows(database, "accounts").empty()) write_file(note, "");
    return database;
  } catch (const DatabaseError& error) {
    if (!says_damaged(error)) throw;
    log_error("What is no database is kept as {}: {}", set_database_aside(file).string(), error.what());
    write_file(note, "");
  }
  return open_whole(file);
}

// Anybody could take the address of a lost account. So it is rescued only when nothing is lost. Else whoever
// runs it has a backup, and must hear of this, at each start.
std::shared_ptr<Database> open_shared_database(const fs::path& file) {
  try {
    return open_or_rescue(
        file, [&](const auto&) { return open_whole(file); }, "accounts");
  } catch (const DatabaseError& error) {
    throw ProgramError(
        fmt::format("The database {} is damaged or cannot be read ({}). It was left as it is; if it is "
                    "damaged, put a backup in its place.",
                    file.string(), error.what()));
  }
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
    throw Refusal(429, refusals::kTooManyAttempts);
  }
}

Account Office::check_password(const Request& request, const std::string& email,
                               const std::string& password) {
  limit_rate(request);
  return accounts.check_password(email, password, request.caller);
}

Account Office::sign_up(const Request& request, const std::string& email, const std::string& password,
                        const std::string& first_name, const std::string& last_name) {
  if (!is_sign_up_open()) throw Refusal(403, refusals::kSignUpClosed);
  limit_rate(request);
  return accounts.create(email, password, first_name, last_name);
}

Office::Caller Office::account_or_device(const Request& request) const {
  const auto token = json::read_web_token(request.bearer());
  if (!is_shared() && token && token->claim("sub").starts_with("quorva|device|")) {
    const auto signer = json::signer_of(*token);
    if (!signer) throw Refusal(401, refusals::kUnknownDevice);
    return {.account = std::nullopt, .device = hex(*signer)};
  }
  return {.account = caller(request).id, .device = std::nullopt};
}

}  // namespace quorva::service
