/*
 * Gives the pages their commands for syncing. Both kinds of sync and the retry go through
 * DeviceSync, which makes runs of one kind take turns. The team search, the status and the history
 * go straight to the database and wait for no such turn.
 */
#include "sync/commands.h"

#include "account/team_policy.h"
#include "knowledge/graph/edit_stamp.h"
#include "sync/device_sync.h"
#include "sync/graph/federated_search.h"
#include "sync/graph/graph_sync.h"
#include "sync/line/failures.h"
#include "sync/rules/rule_sync.h"
#include "sync/status.h"

namespace quorva::sync {

void add_commands(CommandTable& table) {
  table.phrases({kChangesRefused, kChangeRefused, kRuleNotMerged});
  using Text = const std::string&;
  // The names are matched with the handler's parameters by position, and the empty one at the end
  // stands for the Run. Changing a parameter means changing the list too.
  table.task("sync_rules", {"sync", "token", ""},
             [](DeviceSync& device, Text token, Run run) { return device.sync_rules(token, run); });
  table.task("retry_failed_syncs", {"sync", "token", ""},
             [](DeviceSync& device, Text token, Run run) { return device.retry_failed_syncs(token, run); });
  table.task("sync_knowledge_graph", {"sync", "token", "teamId", "deviceId", ""},
             [](DeviceSync& device, Text token, Text team_id, Text device_id, Run run) {
               return device.sync_knowledge_graph(token, team_id, device_id, run);
             });
  table.task("federated_search", {"db", "tokens", "token", "teamId", "query", "limit", ""},
             [](Database& db, Tokens& tokens, Text token, Text team_id, Text query,
                std::optional<uint64_t> limit, Run run) {
               // Without a limit from the page, up to 50 are asked for on each side.
               return federated_search(db, {tokens, token, run, team_id}, query, limit.value_or(50));
             });
  table.quick("get_sync_status", {"db", "tokens", "deviceId"},
              [](Database& db, Tokens& tokens, std::optional<std::string> device_id) {
                // The page may name the device, but the team and the node id are looked up here at
                // the moment of asking.
                return get_sync_status(db, tokens.account(), device_id, {present_team(), own_node_id()});
              });
  table.quick("get_sync_history", {"db", "limit"},
              [](Database& db, std::optional<int64_t> limit) { return get_sync_history(db, limit); });
}

}  // namespace quorva::sync
