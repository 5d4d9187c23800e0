#include "service/integrations/zotero/jobs.h"

#include "base/bytes.h"
#include "base/clock.h"

namespace quorva::service::integrations {

void create_zotero_tables(const Connection& db) {
  db.batch(R"(
    CREATE TABLE IF NOT EXISTS zotero_jobs (
      id TEXT PRIMARY KEY,
      account TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
      user TEXT NOT NULL,
      plan TEXT NOT NULL,  -- JSON, with the keys of all objects. The papers' texts are not kept.
      created_at TEXT NOT NULL
    );
    CREATE TABLE IF NOT EXISTS zotero_unfinished (
      item_key TEXT PRIMARY KEY,
      attachment_key TEXT NOT NULL,
      local_path TEXT NOT NULL,
      job TEXT NOT NULL REFERENCES zotero_jobs (id) ON DELETE CASCADE
    );
  )");
}

std::string add_zotero_job(const Connection& db, const Grant& grant, const PaperPlan& plan) {
  const std::string id = random_uuid();
  db.run("DELETE FROM zotero_jobs WHERE created_at < ?", time_text(wall_now() - std::chrono::weeks(1)));
  db.run("INSERT INTO zotero_jobs (id, account, user, plan, created_at) VALUES (?, ?, ?, ?, ?)", id,
         grant.account, grant.user, json::to_json_string(plan), stored_now());
  return id;
}

ZoteroJob find_zotero_job(const Connection& db, const std::string& account, const std::string& id) {
  auto job = db.first(
      "SELECT user, plan FROM zotero_jobs WHERE account = ? AND id = ?",
      [&](const Row& row) {
        return ZoteroJob{id, row.text(0), json::from_json<PaperPlan>(row.text(1))};
      },
      account, id);
  if (!job) throw Refusal::as_error(404, refusals::kNoZoteroPlan);
  return std::move(*job);
}

void note_begun(const Connection& db, const ZoteroJob& job) {
  db.transaction([&] {
    for (const PlannedPaper& paper : job.plan.items) {
      db.run(
          "INSERT OR REPLACE INTO zotero_unfinished (item_key, attachment_key, local_path, job) VALUES (?, "
          "?, ?, ?)",
          paper.item_key, paper.attachment_key, paper.local_path, job.id);
    }
  });
}

void note_finished(const Connection& db, const ZoteroJob& job) {
  db.run("DELETE FROM zotero_unfinished WHERE job = ?", job.id);
}

void take_over_unfinished(const Connection& db, const Grant& grant, PaperPlan& plan) {
  for (PlannedPaper& paper : plan.items) {
    const auto take_keys = [&](const Row& row) {
      paper.item_key = row.text(0);
      paper.attachment_key = row.text(1);
    };
    db.each(
        "SELECT item_key, attachment_key FROM zotero_unfinished JOIN zotero_jobs ON id = job"
        " WHERE account = ? AND user = ? AND local_path = ?",
        take_keys, grant.account, grant.user, paper.local_path);
  }
}

}  // namespace quorva::service::integrations
