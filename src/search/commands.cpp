/*
 * Binds the search functions to the names by which callers reach them. add_commands gives the
 * table the phrases first, then two helpers add the commands. Each entry lists one name for each
 * parameter of its lambda, in the same order. File searches run inside index.run, which hands them
 * the database.
 */
#include "search/commands.h"

#include <iterator>

#include "llm/service.h"
#include "search/index/entity_search.h"
#include "search/index/failures.h"
#include "search/index/file_matches.h"
#include "search/index/index_keeper.h"
#include "search/index/local_search.h"
#include "search/query/reasons.h"
#include "search/rank/candidates.h"
#include "search/recommendations.h"
#include "search/smart_search.h"

namespace quorva::search {
namespace {

using Limit = std::optional<uint64_t>;
using Text = const std::string&;

// What goes through IndexKeeper is a task; the two that take the database directly are quick.
// value_or fills in only a missing limit, so a limit of 0 stays 0.
void add_word_commands(CommandTable& table) {
  table.task("typeahead_search", {"index", "query", "limit"},
             [](IndexKeeper& index, Text query, Limit limit) {
               return index.run([&](Database& db) { return typeahead_files(db, query, limit.value_or(8)); });
             });
  table.task(
      "search_knowledge_graph", {"index", "query", "limit"}, [](IndexKeeper& index, Text query, Limit limit) {
        return index.run([&](Database& db) { return search_graph_and_files(db, query, limit.value_or(20)); });
      });
  table.quick("search_entities_cmd", {"db", "query", "limit"}, [](Database& db, Text query, Limit limit) {
    return search_entities(db, query, limit.value_or(50));
  });
  table.quick("get_search_recommendations", {"db", "limit"},
              [](Database& db, Limit limit) { return random_entity_examples(db, limit.value_or(5)); });
  table.task("search_index_health", {"index"}, [](IndexKeeper& index) { return index.health(); });
  table.task("repair_search_index", {"index"}, [](IndexKeeper& index) { return index.repair(); });
}

void add_plain_language_commands(CommandTable& table) {
  // The search is captured by value because the command outlives this call. Both searches must
  // take the same five arguments. The empty name stands at the place of run.
  const auto add = [&](const char* name, auto search) {
    table.task(name, {"index", "llm", "spaces", "query", "limit", ""},
               [search](IndexKeeper& index, LLMService& models, WatchedFolders& spaces, Text query,
                        Limit limit, Run run) {
                 return index.run([&](Database& db) {
                   return search(db, brief_questions(models, run, kPatientWait), query, limit, spaces);
                 });
               });
  };
  add("smart_search", smart_search);
  add("smart_search_explained", smart_search_explained);
  // Unlike the two above, this one passes no kPatientWait, and it hands on a missing limit as it
  // is.
  table.task("handoff_rank", {"index", "llm", "context", "limit", ""},
             [](IndexKeeper& index, LLMService& models, const HandoffContext& context, Limit limit, Run run) {
               return index.run([&](Database& db) {
                 return handoff_rank(db, brief_questions(models, run), context, limit);
               });
             });
}

}  // namespace

void add_commands(CommandTable& table) {
  // Failures are listed one by one, so a new one must be added here; the reasons come as a whole
  // array.
  table.phrases({kIndexUnavailable, kFilesUnavailable, kRepairFailed, kBeyondRepair});
  table.phrases({std::begin(kReasons), std::end(kReasons)});
  add_word_commands(table);
  add_plain_language_commands(table);
}

}  // namespace quorva::search
