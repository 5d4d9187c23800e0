/*
 * Ties the members of a Space to their JSON keys; the saved list nests this record, so the keys
 * are part of the file format.
 */
#include "spaces/list/space.h"

namespace quorva::spaces {

// The date must survive the round trip: it orders the list and decides which of two Spaces on one
// folder outlives a load.
const json::Record Space::record{
    "Space",
    json::field("id", &Space::id),
    json::field("name", &Space::name),
    json::field("folderPath", &Space::folder_path),
    json::field("prompt", &Space::prompt),
    json::field("ruleIds", &Space::rule_ids).defaulted(),
    json::field("dateCreated", &Space::date_created),
    json::field("lastUsed", &Space::last_used),
    json::field("includeFileContent", &Space::include_file_content),
    json::field("enableFileRenaming", &Space::enable_file_renaming),
    json::field("kgIngest", &Space::kg_ingest).defaulted(),
    json::field("visibility", &Space::visibility).defaulted(),
    json::field("paused", &Space::paused).defaulted(),
    json::field("autoSort", &Space::auto_sort).defaulted(),
    json::field("autoRunOnChange", &Space::auto_run_on_change).defaulted(),
    json::field("extractionHints", &Space::extraction_hints).defaulted().omit_empty(),
};

}  // namespace quorva::spaces
