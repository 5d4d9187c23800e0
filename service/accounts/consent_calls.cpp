/*
 * Keeps a log of consents in the database and tells which choice an account made last for a given
 * type. The JSON call and the sign-up page both write through record_consent, and both JSON calls
 * answer through latest_consent. Rows are only inserted here, so the current state is whatever row
 * is newest, not a flag that gets changed. add_consent_calls creates the table and has to run
 * before the first consent is recorded.
 */
#include "base/bytes.h"
#include "base/clock.h"
#include "service/accounts/calls.h"
#include "service/accounts/consents.h"

namespace quorva::service {
namespace {

// Every choice stays, also one that was taken back later.
constexpr const char* kTables = R"(
  CREATE TABLE IF NOT EXISTS consents (
    account TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    consent_type TEXT NOT NULL,
    consent_version TEXT NOT NULL,
    consent_text_hash TEXT NOT NULL,
    app_version TEXT NOT NULL,
    platform TEXT NOT NULL,
    recorded_at TEXT NOT NULL
  );
  CREATE INDEX IF NOT EXISTS consents_of_account ON consents (account, consent_type, recorded_at);
)";

struct RecordedConsent {
  Consent consent;
  std::string recorded_at;
  static const json::Record record;
};

// latest_consent fills both from one optional, so `recorded` is false exactly when `latest` is
// empty.
struct ConsentStatus {
  bool recorded = false;
  std::optional<RecordedConsent> latest;
  static const json::Record record;
};

const json::Record RecordedConsent::record{
    "RecordedConsent",
    json::flat(&RecordedConsent::consent),
    json::field("recorded_at", &RecordedConsent::recorded_at),
};
const json::Record ConsentStatus::record{
    "ConsentStatus",
    json::field("recorded", &ConsentStatus::recorded),
    json::field("latest", &ConsentStatus::latest),
};

// recorded_at is a TEXT column, so the newest row is the one whose text sorts highest. The index
// has the same three columns in the same order as this search.
ConsentStatus latest_consent(const Connection& db, const std::string& account, const std::string& type) {
  const auto latest = db.first(
      "SELECT consent_type, consent_version, consent_text_hash, app_version, platform, recorded_at FROM "
      "consents "
      "WHERE account = ? AND consent_type = ? ORDER BY recorded_at DESC",
      [](const Row& row) {
        // Goes by position: the SELECT list, these numbers and the order of Consent's members must
        // change together.
        return RecordedConsent{{row.text(0), row.text(1), row.text(2), row.text(3), row.text(4)},
                               row.text(5)};
      },
      account, type);
  return {latest.has_value(), latest};
}

}  // namespace

const json::Record Consent::record{
    "Consent",
    json::field("consent_type", &Consent::consent_type),
    json::field("consent_version", &Consent::consent_version),
    json::field("consent_text_hash", &Consent::consent_text_hash),
    json::field("app_version", &Consent::app_version),
    json::field("platform", &Consent::platform),
};

// Agreeing twice to the same version adds two rows. The time is taken here and not from the
// request.
void record_consent(const Connection& db, const std::string& account, const Consent& consent) {
  db.run(
      "INSERT INTO consents (account, consent_type, consent_version, consent_text_hash, app_version, "
      "platform, "
      "recorded_at) VALUES (?, ?, ?, ?, ?, ?, ?)",
      account, consent.consent_type, consent.consent_version, consent.consent_text_hash, consent.app_version,
      consent.platform, stored_now());
}

void record_consent_on_page(const Connection& db, const std::string& account) {
  // In English, whatever language the page has spoken.
  constexpr const char* kSentence = "I agree to the Terms of Service and the Privacy Policy.";
  // The hash covers the exact bytes of kSentence, so even a changed full stop gives another hash.
  // The version is kept beside it and is no part of it.
  record_consent(db, account, {"terms_of_service", kTermsVersion, hex(sha256(kSentence)), "", "web"});
}

void add_consent_calls(Server& server, Office& office) {
  // Runs at every start; IF NOT EXISTS leaves recorded rows alone.
  Connection(office.database).batch(kTables);
  server.post("/api/consent/", [&](const Request& request) {
    const std::string account = office.caller(request).id;
    const auto consent = request.read<Consent>();
    // Stored before the lookup, so that the reply can already show this choice.
    record_consent(office.database, account, consent);
    return json_reply(latest_consent(office.database, account, consent.consent_type));
  });
  server.get("/api/consent/", [&](const Request& request) {
    const std::string account = office.caller(request).id;
    const auto type = request.query.find("consent_type");
    // Only a missing type is refused. A type that was never recorded gets a normal reply with
    // `recorded` false.
    if (type == request.query.end()) throw Refusal(400, "This request does not tell which consent it means.");
    return json_reply(latest_consent(office.database, account, type->second));
  });
}

}  // namespace quorva::service
