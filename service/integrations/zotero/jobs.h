// The stored plans for Zotero.
#pragma once

#include <string>

#include "db/engine/database.h"
#include "service/integrations/grants/grants.h"
#include "service/integrations/zotero/plan.h"

namespace quorva::service::integrations {

struct ZoteroJob {
  std::string id;
  std::string user;  // Whose library it is for.
  PaperPlan plan;
};

void create_zotero_tables(const Connection& db);

// Answers its id. Jobs go after a week.
std::string add_zotero_job(const Connection& db, const Grant& grant, const PaperPlan& plan);
ZoteroJob find_zotero_job(const Connection& db, const std::string& account,
                          const std::string& id);  // Throws 404.

// After a failure, some people start over with a new preview. Its papers then take over the keys of the job
// that was begun and not finished, so that those which did arrive are not made again.
void note_begun(const Connection& db, const ZoteroJob& job);
void note_finished(const Connection& db, const ZoteroJob& job);
void take_over_unfinished(const Connection& db, const Grant& grant, PaperPlan& plan);

}  // namespace quorva::service::integrations
