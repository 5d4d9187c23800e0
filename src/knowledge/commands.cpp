#include "knowledge/commands.h"

#include "knowledge/graph_commands.h"
#include "knowledge/reading/content_signals.h"

namespace quorva {

void add_knowledge_commands(CommandTable& table) {
  add_graph_commands(table);
  table
      .disk_task("get_file_content_signals", {"db", "paths"},
                 [](Database& database, std::vector<std::string> paths) {
                   return get_file_content_signals(database, paths);
                 })
      .breaks_with("content signals task failed: {}");
}

}  // namespace quorva
