/*
 * Makes the operations of Spaces callable by name through a CommandTable. add_commands registers
 * the events, then the phrases, then each command with the names of its arguments and the function
 * that answers it. Most of these functions hand straight over to Spaces. Two do more: create_space
 * builds a Space from what the caller sent, and trigger_space_sort picks the error that explains
 * why no sorting starts.
 */
#include "spaces/commands.h"

#include "spaces/spaces.h"
#include "spaces/watching/why_unwatched.h"

namespace quorva::spaces {
namespace {

constexpr Phrase kSpacePaused{"spaces.paused", "The folder “{space}” is paused.",
                              Fixed("Space '{space}' is paused")};
constexpr Phrase kNotSortedByItself{
    "spaces.not_sorted_by_itself",
    "Quorva doesn’t sort the folder “{space}” by itself. Run its rules, or sort it on the Sort page.",
    Fixed("Automatic sorting of Space '{space}' is not implemented. Open the Space and run its automations, "
          "or sort the folder from the Sort page.")};

// What a caller may set when creating a space. It is a type of its own, so the other members of
// Space can't be set from outside and begin with their own defaults. A new space is private unless
// the caller says otherwise.
struct NewSpace {
  std::string name;
  std::string folder_path;
  std::string prompt;
  std::vector<std::string> rule_ids;
  bool include_file_content = false;
  bool enable_file_renaming = false;
  bool kg_ingest = false;
  std::string visibility = "private";
  std::optional<std::string> extraction_hints;
  static const json::Record record;
};

// Name, folder and prompt are the ones that are neither marked as defaulted nor optional.
const json::Record NewSpace::record{
    "NewSpace",
    json::field("name", &NewSpace::name),
    json::field("folderPath", &NewSpace::folder_path),
    json::field("prompt", &NewSpace::prompt),
    json::field("ruleIds", &NewSpace::rule_ids).defaulted(),
    json::field("includeFileContent", &NewSpace::include_file_content).defaulted(),
    json::field("enableFileRenaming", &NewSpace::enable_file_renaming).defaulted(),
    json::field("kgIngest", &NewSpace::kg_ingest).defaulted(),
    json::field("visibility", &NewSpace::visibility).defaulted(),
    json::field("extractionHints", &NewSpace::extraction_hints),
};

// Copies member by member, so a new setting needs a line in NewSpace, in its record and here;
// without the last one the caller's value would be dropped silently. The answer is the Space that
// Spaces gives back, not the one built here.
Space create_space(Spaces& spaces, const NewSpace& wanted) {
  Space space;
  space.name = wanted.name;
  space.folder_path = wanted.folder_path;
  space.prompt = wanted.prompt;
  space.rule_ids = wanted.rule_ids;
  space.include_file_content = wanted.include_file_content;
  space.enable_file_renaming = wanted.enable_file_renaming;
  space.kg_ingest = wanted.kg_ingest;
  space.visibility = wanted.visibility;
  space.extraction_hints = wanted.extraction_hints;
  return spaces.create_space(std::move(space));
}

// Ends with an error in every case. The space is looked up first because both phrases name it, and
// its paused flag chooses between them: a paused space is reported as paused, any other as not
// sorted by itself.
void trigger_space_sort(Spaces& spaces, const std::string& id) {
  const Space space = spaces.list().get(id);
  throw Error(space.paused ? kSpacePaused : kNotSortedByItself, {{"space", space.name}});
}

void add_events(CommandTable& table) {
  table.event(kStatusChanged);
  table.event(kFileIndexed);
  table.event(kFileRemoved);
  table.event(kFileRenamed);
  table.event(kRulesRan);
  table.event(kAutomationRan);
  table.event(kAutomationFailed);
  table.event(kAutomationLoopStopped);
}

}  // namespace

// Phrases come from several headers and from the top of this namespace. One that is newly thrown
// by a command here belongs in these lists as well.
void add_commands(CommandTable& table) {
  add_events(table);
  table.phrases({kListUnread, kListNotSaved, kSpaceGone, kIsListed, kSpaceRefused, kOtherFolder, kSpacePaused,
                 kNotSortedByItself});
  // Takes the whole array, so a reason added to kWhyUnwatched is registered without a change here.
  table.phrases({std::begin(kWhyUnwatched), std::end(kWhyUnwatched)});
  table.phrases({kKeptOrganized, kFirstFiled, kThisWeek, kFiledThisWeek});
  table.quick("get_spaces", {"spaces"}, [](Spaces& spaces) { return spaces.list().all(); });
  // No quick ones: the disk of the folder may be slow, and a large folder takes the index a while to forget.
  table.task("create_space", {"spaces", "..."}, &create_space);
  // Takes the Space by value and answers with that same object after update_space has had it,
  // whereas delete_space answers nothing.
  table.task("update_space", {"spaces", "space"}, [](Spaces& spaces, Space space) {
    spaces.update_space(space);
    return space;
  });
  table.task("delete_space", {"spaces", "spaceId"},
             [](Spaces& spaces, std::string id) { spaces.delete_space(id); });
  // Pausing and resuming are the same call with the flag turned round, so a change to one usually
  // concerns the other.
  table.task("pause_space", {"spaces", "spaceId"},
             [](Spaces& spaces, std::string id) { spaces.set_paused(id, true); });
  table.task("resume_space", {"spaces", "spaceId"},
             [](Spaces& spaces, std::string id) { spaces.set_paused(id, false); });
  // Registered as a disk_task, unlike the other commands here, which are quick ones or plain
  // tasks.
  table.disk_task("missed_files", {"spaces", "spaceId"},
                  [](Spaces& spaces, std::string id) { return spaces.missed_files(id); });
  table.task("forget_missed_files", {"spaces", "spaceId"},
             [](Spaces& spaces, std::string id) { spaces.forget_missed_files(id); });
  // Takes no spaceId, unlike the two commands above, so the choice of spaces is left to Spaces.
  table.task("file_missed_files", {"spaces"}, [](Spaces& spaces) { spaces.file_missed_files(); });
  table.task("trigger_space_sort", {"spaces", "spaceId"}, &trigger_space_sort);
  // This and the next one take no id either, and hand out what Spaces reports about itself.
  table.quick("get_watcher_status", {"spaces"}, [](Spaces& spaces) { return spaces.watcher_counters(); });
  table.quick("get_early_filing", {"spaces"}, [](Spaces& spaces) { return spaces.early_news(); });
}

}  // namespace quorva::spaces
