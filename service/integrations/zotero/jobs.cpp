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
    CREATE TABLE IF NOT EXISTS zotero_papers (
      account TEXT NOT NULL REFERENCES accounts (id) ON DELETE CASCADE,
      user TEXT NOT NULL,
      local_path TEXT NOT NULL,
      size INTEGER NOT NULL,
      item_key TEXT NOT NULL,
      attachment_key TEXT NOT NULL,
      PRIMARY KEY (account, user, local_path)
    );
    DROP TABLE IF EXISTS zotero_unfinished;  -- Of older versions, until a job had ended.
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

void keep_keys(const Connection& db, const std::string& account, const ZoteroJob& job) {
  db.transaction([&] {
    for (const PlannedPaper& paper : job.plan.items) {
      db.run(
          "INSERT OR REPLACE INTO zotero_papers (account, user, local_path, size, item_key, attachment_key)"
          " VALUES (?, ?, ?, ?, ?, ?)",
          account, job.user, paper.local_path, paper.size, paper.item_key, paper.attachment_key);
    }
  });
}

std::map<std::string, KeptKeys> kept_keys(const Connection& db, const Grant& grant,
                                          const std::vector<PaperFile>& files) {
  std::map<std::string, KeptKeys> kept;
  for (const PaperFile& file : files) {
    const auto keys = db.first(
        "SELECT item_key, attachment_key FROM zotero_papers"
        " WHERE account = ? AND user = ? AND local_path = ? AND size = ?",
        [](const Row& row) {
          return KeptKeys{row.text(0), row.text(1)};
        },
        grant.account, grant.user, file.local_path, file.size);
    if (keys) kept.emplace(file.local_path, *keys);
  }
  return kept;
}

}  // namespace quorva::service::integrations
