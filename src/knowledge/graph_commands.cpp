/*
 * Registers the commands with which the graph is asked and edited, each a thin handler that passes
 * its arguments on and fills in a default limit. The handlers that list and count mostly read
 * through seen_graph(), which leaves out files in folders that are gone. That may wait up to a
 * second for each watched folder whose disk is silent, and those commands are the ones registered
 * with `task`. Those registered with `quick` use the database directly and ask no disk.
 */
#include "knowledge/graph_commands.h"

#include "account/team_policy.h"
#include "knowledge/graph/entity_edits.h"
#include "knowledge/graph/entity_relations.h"
#include "knowledge/graph/entity_views.h"
#include "knowledge/graph/file_views.h"
#include "knowledge/graph/graph_views.h"
#include "knowledge/graph/seen_graph.h"
#include "knowledge/graph/sync_status.h"

namespace quorva {
namespace {

using Limit = std::optional<uint64_t>;
using Text = const std::string&;

void add_entity_commands(CommandTable& table) {
  // The names in braces stand in the order of the handler's parameters; keep both in step when
  // adding one. What seen_graph() returns lives until the call is over, and with it the connection
  // that holds its temporary views.
  table.task("get_kg_stats_cmd", {"db", "spaces"},
             [](Database& db, WatchedFolders& spaces) { return kg_stats(seen_graph(db, spaces)); });
  // The default counts only where no limit was given: without one it is 2000, while a limit of 0
  // stays 0.
  table.task("get_all_entities_cmd", {"db", "spaces", "limit"},
             [](Database& db, WatchedFolders& spaces, Limit limit) {
               return all_entities(seen_graph(db, spaces), limit.value_or(2000));
             });
  table.task("get_top_entities_cmd", {"db", "spaces", "limit"},
             [](Database& db, WatchedFolders& spaces, Limit limit) {
               return top_entities(seen_graph(db, spaces), limit.value_or(8));
             });
  table.task("get_entity_cmd", {"db", "spaces", "id"}, [](Database& db, WatchedFolders& spaces, Text id) {
    return get_entity(seen_graph(db, spaces), id);
  });
  table.task(
      "get_entity_files_cmd", {"db", "spaces", "id"},
      [](Database& db, WatchedFolders& spaces, Text id) { return entity_files(seen_graph(db, spaces), id); });
  table.task("get_entity_relations_cmd", {"db", "spaces", "id"},
             [](Database& db, WatchedFolders& spaces, Text id) {
               return entity_relations(seen_graph(db, spaces), id);
             });
  table.task("get_graph_data_cmd", {"db", "spaces", "limit"},
             [](Database& db, WatchedFolders& spaces, Limit limit) {
               return graph_data(seen_graph(db, spaces), limit.value_or(60));
             });
  // `depth` has no default, unlike the limits, and can't be more than 255.
  table.task("get_ego_graph", {"db", "spaces", "entityId", "depth"},
             [](Database& db, WatchedFolders& spaces, Text id, uint8_t depth) {
               return ego_graph(seen_graph(db, spaces), id, depth);
             });
}

void add_file_view_commands(CommandTable& table) {
  table.task("get_kg_source_files_cmd", {"db", "spaces"},
             [](Database& db, WatchedFolders& spaces) { return kg_source_files(seen_graph(db, spaces)); });
  // Asks for one file by its path, so it answers from the database itself, also when the file's
  // folder is away.
  table.quick("get_file_entities_cmd", {"db", "filePath"},
              [](Database& db, Text path) { return file_entities(db, path); });
  table.task("get_related_files_cmd", {"db", "spaces", "filePath", "limit"},
             [](Database& db, WatchedFolders& spaces, Text path, Limit limit) {
               return related_files(seen_graph(db, spaces), path, limit.value_or(10));
             });
  // Reads `db` and not the seen graph, so activity in a folder that is gone still shows here,
  // although the counts above leave its files out.
  table.quick("get_recent_activity_cmd", {"db", "limit"},
              [](Database& db, Limit limit) { return recent_activity(db, limit.value_or(8)); });
  table.task("get_space_stats_cmd", {"db", "spaces", "folderPath"},
             [](Database& db, WatchedFolders& spaces, Text folder) {
               return space_stats(seen_graph(db, spaces), folder);
             });
  table.task("get_space_entities_cmd", {"db", "spaces", "folderPath"},
             [](Database& db, WatchedFolders& spaces, Text folder) {
               return space_entities(seen_graph(db, spaces), folder);
             });
  table.task("get_space_top_entities_cmd", {"db", "spaces", "folderPath", "limit"},
             [](Database& db, WatchedFolders& spaces, Text folder, Limit limit) {
               return space_top_entities(seen_graph(db, spaces), folder, limit.value_or(8));
             });
  // As with the recent activity of all folders, nothing is hidden for a folder that is away.
  table.quick("get_space_recent_activity_cmd", {"db", "folderPath", "limit"},
              [](Database& db, Text folder, Limit limit) {
                return space_recent_activity(db, folder, limit.value_or(10));
              });
}

void add_edit_commands(CommandTable& table) {
  // Edits go to the database itself, as the seen graph is only for reading. The handler takes a
  // whole EntityEdit, not single values.
  table.quick("update_entity_cmd", {"db", "..."},
              [](Database& db, const EntityEdit& edit) { return update_entity(db, edit); });
  // Answers with no value. The team may be missing, and is passed on as it came.
  table.quick("delete_entity_cmd", {"db", "id", "team"},
              [](Database& db, Text id, std::optional<std::string> team) { delete_entity(db, id, team); });
  // The device comes from the caller, but the team is looked up at each call, so the status
  // follows a change of team.
  table.quick("get_kg_sync_status", {"db", "deviceId"},
              [](Database& db, Text device) { return kg_sync_status(db, present_team(), device); });
}

}  // namespace

// The one entry point: a command that none of these three groups adds is not in the table from
// here.
void add_graph_commands(CommandTable& table) {
  add_entity_commands(table);
  add_file_view_commands(table);
  add_edit_commands(table);
}

}  // namespace quorva
