// What the sort page tells after it has sorted.
#include "base/clock.h"
#include "service/usage/calls.h"

namespace quorva::service {
namespace {

// There is no key over account or answer, so every answer adds a row, and sending one twice stores
// it twice. Rows go with their account. Only the account, the answer and the time are required;
// the other columns may be NULL.
constexpr const char* kTables = R"(
  CREATE TABLE IF NOT EXISTS next_step_answers (
    account TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
    answer TEXT NOT NULL,
    detail TEXT,
    note TEXT,
    files_moved INTEGER,
    engine TEXT,
    app_version TEXT,
    platform TEXT,
    answered_at TEXT NOT NULL
  );
  CREATE INDEX IF NOT EXISTS next_step_answers_of_account ON next_step_answers (account);
)";

// What happens to the sorted files next.
struct NextStepAnswer {
  // Stored as it comes: no list of allowed answers is checked here, so whoever reads the table
  // must expect other values.
  std::string answer;
  std::optional<std::string> detail;
  std::optional<std::string> note;
  // Optional, so that "not told" stays distinct from 0 files.
  std::optional<int64_t> files_moved;
  std::optional<std::string> engine;
  std::optional<std::string> app_version;
  std::optional<std::string> platform;
  static const json::Record record;
};

const json::Record NextStepAnswer::record{
    "NextStepAnswer",
    json::field("answer", &NextStepAnswer::answer),
    json::field("detail", &NextStepAnswer::detail),
    json::field("note", &NextStepAnswer::note),
    json::field("files_moved", &NextStepAnswer::files_moved),
    json::field("engine", &NextStepAnswer::engine),
    json::field("app_version", &NextStepAnswer::app_version),
    json::field("platform", &NextStepAnswer::platform),
};

}  // namespace

// Makes the table before the call is registered, so the first answer already finds it. The handler
// keeps `office` by reference, which must outlive it.
void add_sort_calls(Server& server, Office& office) {
  Connection(office.database).batch(kTables);
  server.post("/api/v2/next-step/answers", [&](const Request& request) {
    // Needs an account, unlike the usage events, which a device alone may send. It comes before
    // the body is read, so a caller who is not signed in is refused first.
    const std::string account = office.caller(request).id;
    const auto given = request.read<NextStepAnswer>();
    Connection(office.database)
        .run(
            "INSERT INTO next_step_answers (account, answer, detail, note, files_moved, engine, app_version, "
            "platform, answered_at) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)",
            account, given.answer, given.detail, given.note, given.files_moved, given.engine,
            given.app_version, given.platform, stored_now());
    return Reply{.body = R"({"status":"kept"})"};
  });
}

}  // namespace quorva::service
