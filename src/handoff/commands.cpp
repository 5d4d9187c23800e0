/*
 * Enters the handoff commands in the table and ties each to its handler. The names listed with a
 * command stand in the order of the handler's parameters, so the two must change together.
 * Handlers fill in some missing values and leave the work to other functions.
 */
#include "handoff/commands.h"

#include "analytics/track.h"
#include "db/egress_log.h"
#include "db/handoff_store.h"
#include "handoff/egress.h"

namespace quorva::handoff {

void add_commands(CommandTable& table) {
  using Text = std::optional<std::string>;

  table.task("handoff_stage", {"db", "path"},
             [](Database& db, std::string path) { stage_handoff_file(db, path); });
  table.task("note_file_dialog_opened", {"", "appId", "kind"}, [](Run run, Text app_id, Text kind) {
    // Tells which program and what kind of dialog, but no path.
    analytics_track(
        run, "file_dialog_opened",
        json::Value::Object{{"app_id", app_id.value_or("unknown")}, {"kind", kind.value_or("open")}});
  });
  table.task("handoff_install_native_host", {"extensionId"}, [](std::string) {
    // Throws for any extension, so no caller can take this for a success.
    throw ProgramError("The browser extension's native host is not part of Quorva. Nothing was installed.");
  });

  table.task("handoff_record_egress", {"db", "path", "destApp", "destHost", "surface"},
             [](Database& db, std::string path, Text app, Text host, Text surface) {
               // Only the surface has a fallback; a missing program or host is passed on as
               // missing.
               record_egress(db, {path, app, host, surface.value_or("picker")});
             });
  table.task("handoff_egress_digest", {"db", "since"},
             [](Database& db, std::string since) { return egress_totals_since(db, since); });
  table.task("handoff_egress_digest_report", {"db", "since", "periodLabel"},
             [](Database& db, std::string since, Text period) {
               // The label is only printed; `since` alone chooses the sends.
               return egress_digest_report(db, since, period.value_or("this period"));
             });
}

}  // namespace quorva::handoff
