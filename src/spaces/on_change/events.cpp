/*
 * Ties the members of each event to their JSON keys, and builds the two events that tell of a
 * failure or of a stopped loop. Both senders fill their structs by position, so a member that is
 * moved in the header changes what goes out under each key.
 */
#include "spaces/on_change/events.h"

#include <utility>

#include "base/paths.h"
#include "json/sentence.h"
#include "spaces/on_change/loop_table.h"

namespace quorva::spaces {

// The key is `space_id` here but `spaceId` in the other records, so listeners depend on both
// spellings.
const json::Record WatchedFile::record{
    "WatchedFile",
    json::field("path", &WatchedFile::path),
    json::field("space_id", &WatchedFile::space_id),
};

// `earlierSessionIds` is left out when the burst has a single entry, so a listener must read a
// lacking key as an empty list.
const json::Record AutomationRan::record{
    "AutomationRan",
    json::field("spaceId", &AutomationRan::space_id),
    json::field("spaceName", &AutomationRan::space_name),
    json::field("sessionId", &AutomationRan::session_id),
    json::field("filesProcessed", &AutomationRan::files_processed),
    json::field("ruleCount", &AutomationRan::rule_count),
    json::field("fileCount", &AutomationRan::file_count),
    json::field("earlierSessionIds", &AutomationRan::earlier_session_ids).omit_empty(),
    json::field("filePath", &AutomationRan::file_path),
    json::field("areRenamed", &AutomationRan::are_renamed),
};

// Both error keys come from the one member and so can't disagree.
const json::Record AutomationFailed::record{
    "AutomationFailed",
    json::field("spaceId", &AutomationFailed::space_id),
    json::field("spaceName", &AutomationFailed::space_name),
    json::field("fileName", &AutomationFailed::file_name),
    json::field("error", &AutomationFailed::error),
    json::phrase_field("errorPhrase", &AutomationFailed::error),
};

const json::Record AutomationLoopStopped::record{
    "AutomationLoopStopped",
    json::field("spaceId", &AutomationLoopStopped::space_id),
    json::field("spaceName", &AutomationLoopStopped::space_name),
    json::field("fileName", &AutomationLoopStopped::file_name),
    json::field("passes", &AutomationLoopStopped::passes),
};

void emit_automation_failed(Events& events, const Space& space, const std::string& path, Sentence error) {
  events.send(kAutomationFailed, {space.id, space.name, std::string(search_name(path)), std::move(error)});
}

// Sends the limit itself, 3, and not the count from the verdict.
void emit_automation_loop_stopped(Events& events, const Space& space, const std::string& path) {
  events.send(kAutomationLoopStopped, {space.id, space.name, std::string(search_name(path)), kMostPasses});
}

}  // namespace quorva::spaces
