/*
 * Fills the command table with what pages may ask of the program. add_app_commands() is the way
 * in: it registers the groups written here, for settings, the database file, the system and the
 * installation, and then has the other parts of the program add theirs. An entry gives a name, the
 * names of its arguments and a lambda, which mostly just passes on to a function elsewhere. The
 * lambdas run long after this code has returned, so what they hold by reference must outlive the
 * table; the App does, because the table is its last member and goes first.
 */
#include "app/commands.h"

#include <fmt/format.h>

#include "ai_step/commands.h"
#include "app/installation.h"
#include "app/own_service.h"
#include "app/service_choice.h"
#include "app/set_up.h"
#include "app/single_instance.h"
#include "app/update/commands.h"
#include "assistant/commands.h"
#include "base/error.h"
#include "base/pattern_faults.h"
#include "bridge/commands.h"
#include "clio/commands.h"
#include "db/engine/encryption.h"
#include "db/engine/failures.h"
#include "db/engine/machine_key.h"
#include "db/engine/rescue.h"
#include "db/settings.h"
#include "documents/commands.h"
#include "duplicates/commands.h"
#include "files/commands.h"
#include "handoff/commands.h"
#include "history/commands.h"
#include "knowledge/commands.h"
#include "llm/commands.h"
#include "os/autostart.h"
#include "os/file_manager.h"
#include "os/file_tags.h"
#include "os/folders.h"
#include "os/open_address.h"
#include "os/system_error.h"
#include "os/system_facts.h"
#include "os/watch.h"
#include "relay/commands.h"
#include "search/commands.h"
#include "sort/commands.h"
#include "spaces/commands.h"
#include "sync/commands.h"

namespace quorva {

namespace {

constexpr Phrase kAlreadyEncrypted{"database.already_encrypted", "Database is already encrypted"};
constexpr Phrase kNoDiskAccessSettings{
    "system.no_disk_access_settings",
    "Failed to open settings: Linux has no settings page for access to the disk"};
constexpr Phrase kMovesOnMacOnly{"system.moves_on_mac_only",
                                 "Moving to Applications is only available on macOS"};

void add_setting_commands(CommandTable& table) {
  // read_setting() gives an optional, so a setting that is missing is not the same as one with an
  // empty text.
  table.quick("get_setting", {"db", "key"},
              [](Database& db, std::string key) { return read_setting(db, key); });
  table.quick("save_setting", {"db", "key", "value"},
              [](Database& db, std::string key, std::string value) { write_setting(db, key, value); });
}

void add_database_file_commands(CommandTable& table) {
  // Looks at the file on each call, not at a remembered flag, so the answer also holds after
  // encrypt_database_cmd has run.
  table.quick("is_database_encrypted", {}, [] { return database_file_is_encrypted(database_file()); });
  table.quick("encrypt_database_cmd", {"db"}, [](Database& db) {
    // Comes before the migration: a second call ends with this error and leaves the file as it is.
    if (database_file_is_encrypted(database_file())) throw Error(kAlreadyEncrypted);
    // The key is derived here and is neither an argument nor a result, so no page gets to see it.
    // When the migration throws, the rescue copy below is left alone.
    migrate_to_encrypted(database_file(), derive_machine_key());
    keep_for_rescue(db);  // In place of the plain copy.
  });
}

void add_system_commands(CommandTable& table) {
  table.phrases(system_phrases());
  table.phrases({kWrongAddress, kNothingOpensIt, kAddressNotOpened, kNoLongerThere, kFileGone, kFileNotShown,
                 kFileNotOpened, kFolderNotOpened, kTagWithoutName, kTagWithComma, kDiskWithoutTags,
                 kLinkWithTags, kAlreadyEncrypted, kNoDiskAccessSettings, kMovesOnMacOnly});
  table.phrases({kOpenInOtherSession, kOpenButSilent, kDataFolderUnusable, kChoiceUnreadable, kMoreThanHost,
                 kUnsafeService, kNoDatabase, kDatabaseNotOpened, kStartAnew, kCannotRestart});
  table.phrases({kFolderLimit, kWatcherLimit});
  // Passed as whole ranges, so a phrase that is added to one of these arrays is registered without
  // a change here.
  table.phrases({std::begin(kDatabasePhrases), std::end(kDatabasePhrases)});
  table.phrases({std::begin(kPatternFaults), std::end(kPatternFaults)});
  table.quick("get_os_info", {}, [] { return system_facts(); });
  // Has no result at all: the page gets the phrase as an error and can show it.
  table.quick("open_disk_access_settings", {}, [] { throw Error(kNoDiskAccessSettings); });
  // A browser may take a moment to start, and no other command waits for that.
  table.urgent("open_url", {"url"}, [](std::string url) { open_url(url); });
  table.urgent("reveal_in_file_manager", {"path"}, [](std::string path) { reveal_in_file_manager(path); });
  table.urgent("open_file", {"path"}, [](std::string path) { open_file(path); });
  table.quick("get_password_reset_url", {}, [] { return password_reset_url(); });
}

// Takes the App and not just its table, because set_autostart needs the path of the program.
void add_installation_commands(App& app) {
  CommandTable& table = app.commands();
  table.quick("is_app_store_build", {}, [] { return false; });
  // The defaults of the struct are the answer: no move is offered, the kind is "unsupported" and
  // the path is empty.
  table.quick("get_install_location", {}, [] { return InstallLocation{}; });
  table.task("move_to_applications", {}, [] { throw Error(kMovesOnMacOnly); });
  table.task("get_autostart", {}, [] { return starts_at_login(); });
  table.task("set_autostart", {"enabled"}, [&app](bool enabled) {
    // The path was noted when the App was made, so it still names the program's own place after an
    // update has put another file there. If this throws, the page gets the error and not the new
    // state.
    set_start_at_login(enabled, app.program());
    return enabled;
  });
}

}  // namespace

void add_app_commands(App& app) {
  CommandTable& table = app.commands();
  add_task_commands(table);
  add_setting_commands(table);
  add_database_file_commands(table);
  add_system_commands(table);
  add_installation_commands(app);
  // The update commands get the path and a callback, and so need not know the App. restart()
  // throws when the program's file is gone, and that error comes out of the callback.
  update::add_commands(table, app.program(), [&app] { app.restart(); });
  add_model_commands(table);
  add_file_commands(table);
  add_document_commands(table);
  add_knowledge_commands(table);
  search::add_commands(table);
  add_history_commands(table);
  handoff::add_commands(table);
  add_duplicate_commands(table);
  spaces::add_commands(table);
  add_assistant_commands(table);
  clio::add_commands(table);
  add_sort_commands(table);
  sync::add_commands(table);
  ai_step::add_commands(table);
  relay::add_commands(table);
}

}  // namespace quorva
