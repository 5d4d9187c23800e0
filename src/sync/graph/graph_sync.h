// One sync of the knowledge graph with a team: pushes this device's hand edits until none waits, then pulls
// those of the others. Each reply is stored before the next call, so a run that breaks off loses nothing.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "db/engine/database.h"
#include "json/record.h"
#include "sync/line/service_line.h"

namespace quorva::sync {

struct KgSyncResult {
  uint32_t pushed = 0;
  uint32_t pulled = 0;     // Events that added or deleted something.
  uint32_t conflicts = 0;  // Events that replaced what was here.
  std::vector<Sentence> errors;
  static const json::Record record;
};

// With the team of the line. What fails stands in `errors`. Throws DatabaseError, or Stopped.
KgSyncResult sync_knowledge_graph(Database& database, const ServiceLine& line, const std::string& device_id);

}  // namespace quorva::sync
