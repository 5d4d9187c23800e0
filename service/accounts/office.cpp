#include "service/accounts/office.h"

#include <sqlite3.h>

#include "base/bytes.h"
#include "base/log.h"
#include "json/web_token.h"
#include "os/file_store.h"

namespace quorva::service {

namespace {

// Without accounts nobody would get into Quorva again. So a damaged file makes way for a new one and is kept.
std::shared_ptr<Database> open_database(const std::filesystem::path& file) {
  auto database = Database::open_bare(file);
  try {
    Connection(database).exists("SELECT 1 FROM sqlite_schema");
    return database;
  } catch (const DatabaseError& error) {
    const int kind = error.code & 0xff;
    if (kind != SQLITE_NOTADB && kind != SQLITE_CORRUPT) throw;
    log_error("The accounts cannot be read and are kept aside: {}", error.what());
  }
  database.reset();
  keep_aside(file);
  for (const char* ending : {"-wal", "-shm"}) std::filesystem::remove(file.string() + ending);
  return Database::open_bare(file);
}

}  // namespace

Office::Office(const std::filesystem::path& folder)
    : folder(folder),
      database(open_database(folder / "service.db")),
      accounts(database),
      sign_ins(database, accounts),
      identity(database) {}

Office::Caller Office::account_or_device(const Request& request) const {
  const auto token = json::read_web_token(request.bearer());
  if (token && token->claim("sub").starts_with("quorva|device|")) {
    const auto signer = json::signer_of(*token);
    if (!signer) throw Refusal(401, "This device is not known here.");
    return {.account = std::nullopt, .device = hex(*signer)};
  }
  return {.account = caller(request).id, .device = std::nullopt};
}

}  // namespace quorva::service
