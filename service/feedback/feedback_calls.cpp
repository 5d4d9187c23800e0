/*
 * Keeps feedback sessions and ratings of single answers in two tables, each row bound to an
 * account. A session begins with `start`, which hands out its id, and ends with the first message
 * or with a close, since both set is_open to 0. A rating is one call of its own and has no
 * session. The handlers learn the account from office.caller before they touch a table.
 */
#include "base/bytes.h"
#include "base/clock.h"
#include "base/text.h"
#include "json/sentence.h"
#include "net/refusals.h"
#include "service/feedback/calls.h"

namespace quorva::service {
namespace {

// Run each time the calls are added, hence IF NOT EXISTS. A table that is there already is not
// changed by it, so a column added here does not reach an existing database. The key of `ratings`
// allows one rating for each account and message.
constexpr const char* kTables = R"(
  CREATE TABLE IF NOT EXISTS feedback (
    id TEXT PRIMARY KEY,
    account TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    context TEXT NOT NULL,
    app_version TEXT,
    platform TEXT,
    locale TEXT,
    content TEXT,
    is_open INTEGER NOT NULL DEFAULT 1,
    started_at TEXT NOT NULL
  );
  CREATE INDEX IF NOT EXISTS feedback_of_account ON feedback (account);
  CREATE TABLE IF NOT EXISTS ratings (
    account TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    message_id TEXT NOT NULL,
    rating INTEGER NOT NULL,
    reason TEXT,
    rated_at TEXT NOT NULL,
    PRIMARY KEY (account, message_id)
  );
)";

// Sent with status 409 to a message that comes after the session has been completed or closed.
constexpr const char* kClosed = R"({"error":"feedback_closed","message":"This feedback session is closed."})";

// `record` ties the JSON names to the fields. The context may have any JSON shape and is stored as
// its text; the optional fields may be absent and are then stored as NULL.
struct FeedbackStart {
  json::Value context;  // The part of the window that it is about.
  std::optional<std::string> app_version;
  std::optional<std::string> platform;
  std::optional<std::string> locale;
  static const json::Record record;
};
const json::Record FeedbackStart::record{
    "FeedbackStart",
    json::field("context", &FeedbackStart::context),
    json::field("app_version", &FeedbackStart::app_version),
    json::field("platform", &FeedbackStart::platform),
    json::field("locale", &FeedbackStart::locale),
};

struct FeedbackMessage {
  std::string content;
  static const json::Record record;
};
const json::Record FeedbackMessage::record{"FeedbackMessage",
                                           json::field("content", &FeedbackMessage::content)};

struct Rating {
  std::string message_id;
  int32_t rating = 0;
  std::optional<std::string> reason;
  static const json::Record record;
};
const json::Record Rating::record{
    "Rating",
    json::field("message_id", &Rating::message_id),
    json::field("rating", &Rating::rating),
    json::field("reason", &Rating::reason),
};

Reply start(Office& office, const Request& request) {
  const std::string account = office.caller(request).id;
  const auto given = request.read<FeedbackStart>();
  // The id is made here and not by the database, because it is both the key of the row and the
  // answer. The columns content and is_open are not named in the insert, so a new session has no
  // content and is open.
  const std::string id = random_uuid();
  Connection(office.database)
      .run(
          "INSERT INTO feedback (id, account, context, app_version, platform, locale, started_at) "
          "VALUES (?, ?, ?, ?, ?, ?, ?)",
          id, account, json::to_json_string(given.context), given.app_version, given.platform, given.locale,
          stored_now());
  return {.body = json::to_json_string(json::Value(json::Value::Object{{"id", id}}))};
}

// The id in the path. That of another account is as unknown as one that never was.
const std::string& own_feedback(Office& office, const Request& request) {
  // Must run before any change to a session: the updates in take_message and close select by id
  // alone and rely on this check of the account. The result refers into the request and is valid
  // only as long as that is.
  const std::string account = office.caller(request).id;
  const std::string& id = request.parts[0];
  if (!Connection(office.database)
           .exists("SELECT 1 FROM feedback WHERE id = ? AND account = ?", id, account)) {
    throw Refusal(404, "There is no such feedback.");
  }
  return id;
}

// Nobody asks back, so the first message completes it.
Reply take_message(Office& office, const Request& request) {
  const std::string& id = own_feedback(office, request);
  const auto message = request.read<FeedbackMessage>();
  // Checked before the update, so a message of nothing but spaces leaves the session open for a
  // real one.
  if (trim(message.content).empty()) throw Refusal(400, "Message is empty");
  // The test of is_open and the closing are one statement. When two messages arrive at once, one
  // changes a row and the other changes none, and gets the 409; with a separate SELECT both could
  // be taken.
  const bool was_open = Connection(office.database)
                            .run("UPDATE feedback SET content = ?, is_open = 0 WHERE id = ? AND is_open",
                                 message.content, id) > 0;
  if (!was_open) return {.status = 409, .body = kClosed};
  const Sentence said(office.is_shared() ? refusals::kFeedbackStoredShared : refusals::kFeedbackStored);
  return {.body = json::to_json_string(json::Value(json::Value::Object{
              {"complete", true}, {"reply", said.text}, {"replyPhrase", json::phrase_value(said)}}))};
}

Reply close(Office& office, const Request& request) {
  const std::string& id = own_feedback(office, request);
  // Doesn't ask whether the session is still open, so closing twice gives the same answer. A
  // message that was taken before stays.
  Connection(office.database).run("UPDATE feedback SET is_open = 0 WHERE id = ?", id);
  return {.body = R"({"status":"closed"})"};
}

Reply rate(Office& office, const Request& request) {
  const std::string account = office.caller(request).id;
  const auto given = request.read<Rating>();
  // There is no neutral value: 0 is refused like any other number, and an earlier rating can only
  // be turned round.
  if (given.rating != 1 && given.rating != -1) throw Refusal(400, "A rating is 1 or -1.");
  Connection(office.database)
      .run(
          "INSERT OR REPLACE INTO ratings (account, message_id, rating, reason, rated_at) VALUES (?, ?, ?, "
          "?, ?)",
          account, given.message_id, given.rating, given.reason, stored_now());
  return {.body = R"({"status":"kept"})"};
}

}  // namespace

void add_feedback_calls(Server& server, Office& office) {
  // The tables must exist before the first call can be answered. In the paths below, `<id>` is
  // what own_feedback finds as parts[0].
  Connection(office.database).batch(kTables);
  server.post("/api/v2/feedback/", [&](const Request& request) { return start(office, request); });
  server.post("/api/v2/feedback/<id>/messages",
              [&](const Request& request) { return take_message(office, request); });
  server.post("/api/v2/feedback/<id>/close", [&](const Request& request) { return close(office, request); });
  server.post("/api/v2/chat/feedback", [&](const Request& request) { return rate(office, request); });
}

}  // namespace quorva::service
