// The stored plans for Zotero.
#pragma once

#include <map>
#include <string>
#include <vector>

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

// The keys that a person's papers have in their library, or would have: kept from the moment when a job
// begins. So what has arrived is known for as long as the library has it, also after an answer was lost.
struct KeptKeys {
  std::string item;
  std::string attachment;
};
void keep_keys(const Connection& db, const std::string& account, const ZoteroJob& job);
// By their paths. A file of another size has only taken that name.
std::map<std::string, KeptKeys> kept_keys(const Connection& db, const Grant& grant,
                                          const std::vector<PaperFile>& files);

}  // namespace quorva::service::integrations
