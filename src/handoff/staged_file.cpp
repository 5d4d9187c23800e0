#include "handoff/staged_file.h"

#include "analytics/track.h"
#include "base/error.h"
#include "base/log.h"
#include "base/text.h"
#include "db/handoff_store.h"

namespace quorva::handoff {
namespace {

constexpr std::chrono::seconds kFreshFor{30};

// Titles alone would miss "Export", and every other language.
bool is_for_saving(const dialogs::FileDialog& dialog) {
  return dialog.shows_text_box || to_lower(dialog.title).find("save") != std::string::npos;
}

}  // namespace

std::unique_ptr<dialogs::DialogHook> start_dialog_hook(Database& database, const Run& run) {
  try {
    auto hook = std::make_unique<dialogs::DialogHook>([&database, run](const dialogs::FileDialog& dialog) {
      return note_dialog_and_take_staged(database, dialog, run);
    });
    log_info("[handoff] listening for file dialogs");
    return hook;
  } catch (const Error& error) {
    log_warn("[handoff] dialog hook not started: {}", error.what());
    return nullptr;
  }
}

std::optional<std::string> note_dialog_and_take_staged(Database& database, const dialogs::FileDialog& dialog,
                                                       const Run& run) {
  const bool saves = is_for_saving(dialog);
  const char* kind = saves ? "save" : "open";
  analytics_track(run, "file_dialog_opened",
                  json::Value::Object{{"app_id", dialog.program}, {"kind", kind}, {"source", "hook"}});

  std::optional<std::string> path = saves ? std::nullopt : take_staged_handoff_file(database, kFreshFor);
  if (path && !dialogs::survives_a_dialog(*path)) path.reset();
  log_info("[handoff] file dialog ({}): {}", kind, path ? "gets the staged file" : "left as it is");
  return path;
}

}  // namespace quorva::handoff
