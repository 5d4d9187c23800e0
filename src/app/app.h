// The program behind its windows. It holds what commands work with, starts everything up in order, and
// answers the pages. Whoever draws the windows runs it like this:
//
//   App app(desktop, launch);
//   app.start();                                 // Returns at once. Calls wait until the set-up is over.
//   app.commands().call(name, arguments, reply);
//   const int code = desktop.run();              // Until somebody calls desktop.quit(code).
//   app.end(code);
#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "account/commands.h"
#include "account/tokens.h"
#include "analytics/analytics.h"
#include "app/deep_links.h"
#include "app/desktop.h"
#include "app/launch.h"
#include "base/task.h"
#include "bridge/command_table.h"
#include "clio/integration.h"
#include "db/engine/database.h"
#include "db/index/search_index.h"
#include "documents/ocr/ocr_service.h"
#include "files/paths/watched_folders.h"
#include "knowledge/reading/ingestion.h"
#include "llm/service.h"
#include "os/dialogs/dialog_hook.h"
#include "rules/run/automation_guard.h"
#include "search/index/index_keeper.h"
#include "sort/templates/saved_templates.h"
#include "sync/device_sync.h"

namespace quorva {

namespace ai_step {
class AiStep;
}
namespace relay {
class Relay;
}
namespace spaces {
class Spaces;
}

inline constexpr Phrase kCannotRestart{"program.cannot_restart", "Quorva cannot start again: {cause}"};

class App {
 public:
  App(Desktop& desktop, Launch launch);
  ~App();  // For tests. The program itself goes by end() or restart().

  CommandTable& commands() { return commands_; }  // Complete from the beginning, also before start().
  void start();

  // Runs beside everything else until it is done or the run is stopped. The name has at most 15 bytes.
  void in_background(std::string name, std::function<void(const Run&)> body);

  // The program was started a second time, and that one has handed over what it was started with.
  void launched_again(const Launch& second);

  // Something that a clean end must do, before whatever was asked earlier: that may still be in use. It has
  // to be quick: the person has already said goodbye.
  void before_end(std::function<void()> last);
  [[noreturn]] void end(int code);  // Whatever still runs is cut off.
  void restart();                   // Ends cleanly and begins anew. Throws Error when its file is gone.
  static constexpr int kFatalEnd = 101;
  void give_up(Sentence reason);  // Tells the person why the program ends, and then ends it.

  const std::filesystem::path& program() const { return program_; }

 private:
  friend class SetUp;

  void do_last_things();

  Desktop& desktop_;
  const Launch launch_;
  const std::filesystem::path program_;  // Asked at the start: an update may put another file in its place.

  AnalyticsService analytics_;  // First: the runs of all others carry its tracker.

  // What commands work with.
  std::shared_ptr<Database> database_;
  SearchIndexGate search_index_;
  std::unique_ptr<OcrService> ocr_;
  std::unique_ptr<search::IndexKeeper> index_keeper_;
  std::unique_ptr<Tokens> tokens_;
  std::unique_ptr<sync::DeviceSync> sync_;
  std::unique_ptr<LLMService> models_;
  std::unique_ptr<Ingestion> ingestion_;
  std::unique_ptr<clio::Integration> clio_;
  std::unique_ptr<TemplateState> templates_;
  std::unique_ptr<dialogs::DialogHook> dialog_hook_;
  PendingSignIns pending_sign_ins_;
  DeepLinks links_;
  WatchedFolders watched_folders_;
  rules::AutomationGuards automation_guards_;
  std::unique_ptr<ai_step::AiStep> ai_step_;  // Outlives the watcher, which hands it files.
  std::unique_ptr<spaces::Spaces> spaces_;
  std::unique_ptr<relay::Relay> relay_;

  // Stopped when this object goes, and with it all that runs in the background.
  Run life_{analytics_.tracker()};

  std::mutex mutex_;
  std::vector<std::function<void()>> last_things_;
  std::vector<std::thread> background_;

  CommandTable commands_;  // Last: its calls use all of the above until they end.
};

}  // namespace quorva
