#include "service/calls.h"

#include "base/bytes.h"
#include "json/web_token.h"
#include "service/page.h"

namespace quorva::service {

Office::Office(const std::filesystem::path& folder)
    : folder(folder),
      database(Database::open_bare(folder / "service.db")),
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

void add_calls(Server& server, Office& office) {
  server.get("/health", [](const Request&) { return Reply{.body = R"({"status":"ok"})"}; });
  add_look(server);
  add_account_calls(server, office);
  add_browser_calls(server, office);
  add_consent_calls(server, office);
  add_event_calls(server, office);
  add_identity_calls(server, office);
  add_model_calls(server, office);
  add_sort_calls(server, office);
  add_team_calls(server, office);
}

}  // namespace quorva::service
