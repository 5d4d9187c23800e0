#include "relay/commands.h"

#include "relay/relay.h"
#include "relay/tools/exclusions.h"

namespace quorva::relay {

void add_commands(CommandTable& table) {
  table.quick("relay_status", {"db"}, [](Database& db) { return relay_status(db); });
  table.task("relay_enroll", {"relay", ""}, [](Relay& relay, Run run) { return relay.enroll(run); });
  table.task("relay_disconnect", {"relay", ""}, [](Relay& relay, Run run) { relay.disconnect(run); });

  table.quick("relay_get_excluded", {"db", "entityId"},
              [](Database& db, const std::string& id) { return is_excluded(db, id); });
  table.quick("relay_set_excluded", {"db", "entityId", "excluded"},
              [](Database& db, const std::string& id, bool excluded) { set_excluded(db, id, excluded); });
}

}  // namespace quorva::relay
