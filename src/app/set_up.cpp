#include "app/set_up.h"

#include <chrono>
#include <exception>
#include <future>
#include <optional>
#include <string>
#include <vector>

#include "account/commands.h"
#include "account/device.h"
#include "account/event_upload.h"
#include "account/sign_in.h"
#include "ai_step/ai_step.h"
#include "analytics/telemetry_choice.h"
#include "analytics/track.h"
#include "app/launch_tasks.h"
#include "app/removal.h"
#include "app/update/install.h"
#include "base/log.h"
#include "base/panic.h"
#include "clio/integration.h"
#include "db/engine/damage.h"
#include "db/engine/rescue.h"
#include "db/ledger/sort_sessions.h"
#include "db/rules.h"
#include "db/settings.h"
#include "documents/ocr/installation.h"
#include "documents/ocr/scratch_folder.h"
#include "documents/pdf/pdf_text.h"
#include "documents/text/readable_types.h"
#include "files/backup/backups.h"
#include "files/move/new_file.h"
#include "handoff/staged_file.h"
#include "history/ledger/recovery.h"
#include "knowledge/cards/ask_for_cards.h"
#include "knowledge/commands.h"
#include "knowledge/graph/duplicate_entities.h"
#include "knowledge/reading/missing_facts.h"
#include "knowledge/reading/missing_words.h"
#include "llm/catalog.h"
#include "llm/language.h"
#include "llm/settings.h"
#include "os/autostart.h"
#include "os/folders.h"
#include "os/private_dir.h"
#include "relay/relay.h"
#include "search/index/paper_words.h"
#include "spaces/spaces.h"
#include "sync/rules/canonical_rules.h"

namespace quorva {
namespace {

constexpr int kOpenAttempts = 6;
constexpr std::chrono::milliseconds kOpenPause{750};

}  // namespace

class SetUp {
 public:
  explicit SetUp(App& app) : app_(app) {}
  void run();

 private:
  struct Step {
    const char* name;
    void (SetUp::*run)();
  };
  static const Step kSteps[];

  std::optional<std::string> setting(const char* key) const;
  bool may_tell_usage() const;

  void start_log();
  void find_text_recognition();
  void make_data_folder();
  void open_database();
  void open_database_file();
  void offer_new_database();
  void choose_language();
  void start_pdf_quarantine();
  void start_text_recognition();
  void recover_moves();
  void close_interrupted_sorts();
  void canonicalize_rules();
  void offer_database();
  void offer_search();
  void close_private_folder();
  void take_up_sign_in();
  void prepare_sync();
  void prepare_models();
  void prepare_reading();
  void start_analytics();
  void track_repairs();
  void offer_analytics();
  void take_up_clio_uploads();
  void load_spaces();
  void start_ai_step();
  void start_watchers();
  void start_relay();
  void renew_start_at_login();
  void stay_hidden_after_login();
  void install_templates();
  void listen_for_file_dialogs();
  void set_up_tray();
  void show_main_window();
  void set_up_shortcut();
  void set_up_links();
  void answer_calls();

  App& app_;
  int closed_items_ = 0;
  std::optional<std::vector<std::string>> unclear_runs_;  // Of which it isn't known what they did.
  std::optional<ReconciledSessions> interrupted_;
  std::string device_id_ = "unknown";
};

// In this order, each after the one before. What a room needs at the start is done here, in its place.
const SetUp::Step SetUp::kSteps[] = {
    {"log", &SetUp::start_log},
    {"text recognition folder", &SetUp::find_text_recognition},
    {"data folder", &SetUp::make_data_folder},
    {"database", &SetUp::open_database},
    {"language", &SetUp::choose_language},
    {"PDF quarantine", &SetUp::start_pdf_quarantine},
    {"text recognition", &SetUp::start_text_recognition},
    {"interrupted moves", &SetUp::recover_moves},
    {"interrupted sorts", &SetUp::close_interrupted_sorts},
    {"stored rules", &SetUp::canonicalize_rules},
    {"database for commands", &SetUp::offer_database},
    {"search", &SetUp::offer_search},
    {"private folder", &SetUp::close_private_folder},
    {"sign-in", &SetUp::take_up_sign_in},
    {"sync", &SetUp::prepare_sync},
    {"models", &SetUp::prepare_models},
    {"reading", &SetUp::prepare_reading},
    {"usage events", &SetUp::start_analytics},
    {"events of this start", &SetUp::track_repairs},
    {"usage events for commands", &SetUp::offer_analytics},
    {"Clio uploads", &SetUp::take_up_clio_uploads},
    {"Spaces", &SetUp::load_spaces},
    {"AI step", &SetUp::start_ai_step},
    {"watchers", &SetUp::start_watchers},
    {"relay", &SetUp::start_relay},
    {"start at login", &SetUp::renew_start_at_login},
    {"window after login", &SetUp::stay_hidden_after_login},
    {"templates", &SetUp::install_templates},
    {"dialog hook", &SetUp::listen_for_file_dialogs},
    {"tray", &SetUp::set_up_tray},
    {"main window", &SetUp::show_main_window},
    {"shortcut of the quick search", &SetUp::set_up_shortcut},
    {"links", &SetUp::set_up_links},
    {"ready", &SetUp::answer_calls},
};

void SetUp::run() {
  for (const Step& step : kSteps) {
    if (app_.life_.stopped()) return;
    try {
      (this->*step.run)();
    } catch (const Stopped&) {
      return;
    } catch (const std::exception& fault) {
      log_error("The program cannot start: its step \"{}\" failed", step.name);
      write_panic_log();  // The next start tells about it.
      const auto* error = dynamic_cast<const Error*>(&fault);
      return app_.give_up(error ? error->sentence() : ProgramError(fault.what()).sentence());
    }
  }
}

std::optional<std::string> SetUp::setting(const char* key) const {
  return read_setting_if_readable(app_.database_, key);
}

// Whoever can't be asked may have refused.
bool SetUp::may_tell_usage() const {
  try {
    return is_telemetry_wanted(read_setting(app_.database_, "privacy_telemetry_opt_in"));
  } catch (const DatabaseError&) {
    return false;
  }
}

void SetUp::start_log() {
  try {
    make_private_dir(log_folder());
    start_log_file((log_folder() / "Quorva.log").string());
  } catch (const Error& error) {
    log_warn("There is no log file: {}", error.what());
  }
}

void SetUp::find_text_recognition() {
  set_ocr_assets_dir(app_.program_.parent_path() / "ocr-assets");
  remove_left_scratch_folders();
}

void SetUp::make_data_folder() {
  try {
    make_private_dir(data_folder());
    harden_private_dir(data_folder());
  } catch (const Error&) {
    // The next step tells what that means.
  }
}

void SetUp::open_database() {
  Sentence reason;
  for (int attempt = 1; attempt <= kOpenAttempts; ++attempt) {
    if (attempt > 1 && !app_.life_.wait_for(kOpenPause)) return;
    try {
      open_database_file();
      if (attempt > 1) log_warn("database opened on attempt {} of {}", attempt, kOpenAttempts);
      return;
    } catch (const Error& error) {
      log_warn("database open attempt {} of {} failed: {}", attempt, kOpenAttempts, error.what());
      const auto* failure = dynamic_cast<const DatabaseError*>(&error);
      if (failure && says_damaged(*failure)) return offer_new_database();
      reason = failure ? failure->for_people() : error.sentence();
      if (attempt == 1) show_main_window();  // Its page waits, and the person sees that the program starts.
    }
  }
  log_error("failed to open database at {} after {} attempts", database_file().string(), kOpenAttempts);
  throw Error(kDatabaseNotOpened, {{"file", database_file().string()}, {"cause", reason}});
}

void SetUp::open_database_file() {
  const std::filesystem::path file = database_file();
  app_.database_ = open_or_rescue(file, [&](const std::optional<std::string>& key) {
    if (is_damage_noted(file)) {
      show_main_window();  // This takes a while.
      look_through(Database::open_bare(file, key));
      forget_damage(file);
    }
    auto database = Database::open(file, key, {merge_duplicate_entities, is_ocr_candidate});
    // What nobody may find damaged later: settings, rules, and how to put files back. 100,000 moves take 0.1
    // s.
    for (const char* table : {"settings", "rules", "sort_sessions", "file_operations"})
      look_through(database, table);
    note_lost_rows(database);
    return database;
  });
  // While the program is closed nothing stays in the log (-wal): there a bad page may cost all that follows
  // it.
  app_.before_end([closing = app_.database_->beside()] {
    Connection(closing).batch("PRAGMA busy_timeout = 2000; PRAGMA wal_checkpoint (TRUNCATE)");
  });
}

// It is no database, or has another key.
void SetUp::offer_new_database() {
  std::promise<bool> answer;
  app_.desktop_.ask(kNoDatabase, kStartAnew, [&](bool agrees) { answer.set_value(agrees); });
  if (!answer.get_future().get()) {
    app_.desktop_.quit(App::kFatalEnd);
    throw Stopped();
  }
  log_warn("The old database is now {}", set_database_aside(database_file()).string());
  open_database_file();
}

void SetUp::choose_language() {
  app_.desktop_.speak(setting("ui_locale").value_or(""));
}

void SetUp::start_pdf_quarantine() {
  pdf_crash_quarantine_init(app_.database_);
}

void SetUp::start_text_recognition() {
  app_.ocr_ = std::make_unique<OcrService>(*app_.database_);
  app_.commands_.manage(*app_.ocr_);
  app_.before_end([&ocr = *app_.ocr_] { ocr.stop(); });
}

void SetUp::recover_moves() {
  // Apart from the runs: what they had moved must come into History even if this fails at every start.
  for (const auto remove_leftovers : {remove_left_partial_files, remove_unfinished_backups}) {
    try {
      remove_leftovers();
    } catch (const Error& error) {
      log_warn("What a run that was cut off has left stays for now: {}", error.what());
    }
  }
  try {
    unclear_runs_ = recover_interrupted_runs(*app_.database_);
  } catch (const Error& error) {
    log_warn("Could not look for runs that were cut off: {}", error.what());
  }
}

void SetUp::close_interrupted_sorts() {
  if (!unclear_runs_) return;  // The next start does it.
  try {
    interrupted_ = reconcile_interrupted_sessions(app_.database_, *unclear_runs_);
    if (interrupted_->adopted.empty() && interrupted_->discarded == 0) return;
    log_warn(
        "Interrupted-sort reconcile: adopted {} session(s) (now undoable from History), discarded {} empty "
        "one(s)",
        interrupted_->adopted.size(), interrupted_->discarded);
    note_cut_off_sorts(*app_.database_, interrupted_->adopted);
  } catch (const DatabaseError& error) {
    log_warn("Could not reconcile interrupted sort sessions: {}", error.what());
  }
}

void SetUp::canonicalize_rules() {
  delete_rules_of_one_run(*app_.database_);
  sync::canonicalize_stored_rules_once(*app_.database_);
}

void SetUp::offer_database() {
  app_.commands_.manage(*app_.database_);
  app_.commands_.manage(app_.watched_folders_);
  app_.commands_.manage(app_.search_index_);
}

void SetUp::offer_search() {
  app_.index_keeper_ = std::make_unique<search::IndexKeeper>(*app_.database_, app_.search_index_);
  app_.commands_.manage(*app_.index_keeper_);
}

void SetUp::close_private_folder() {
  // The copies in backups come back with the rights that they have there.
  closed_items_ = harden_private_dir(private_folder(), backups_root_dir());
  if (closed_items_ > 0) log_warn("Tightened permissions on {} item(s) under ~/.quorva", closed_items_);
}

void SetUp::take_up_sign_in() {
  try {
    device_id_ = get_or_create_device_id();
  } catch (const Error& error) {
    log_warn("This device has no id: {}", error.what());
  }
  app_.tokens_ =
      std::make_unique<Tokens>(private_folder() / "auth.json", create_device_jwt(device_id_),
                               [device_id = device_id_](const std::string& refresh_token,
                                                        const std::string& auth_url, const Run& run) {
                                 return spend_refresh_token(refresh_token, auth_url, device_id, run);
                               });
  app_.commands_.manage(*app_.tokens_);
  try {
    app_.tokens_->load();
  } catch (const Error&) {
    // Nobody is signed in. The pages ask, too, and tell what that means.
  }
}

void SetUp::prepare_sync() {
  app_.sync_ = std::make_unique<sync::DeviceSync>(*app_.database_, *app_.tokens_);
  app_.commands_.manage(*app_.sync_);
}

void SetUp::prepare_models() {
  app_.models_ = std::make_unique<LLMService>(*app_.tokens_);
  use_stored_settings(*app_.models_, app_.database_);
  app_.models_->language = [&db = *app_.database_] { return content_language(db); };
  app_.models_->pages = [&db = *app_.database_] { return language_of_pages(db); };
  app_.commands_.manage(*app_.models_);
  app_.in_background("model-catalog",
                     [&app = app_](const Run& run) { refresh_model_catalog(*app.database_, run); });
}

void SetUp::prepare_reading() {
  app_.ingestion_ = std::make_unique<Ingestion>(*app_.database_, *app_.ocr_, asking_for_cards(*app_.models_));
  app_.commands_.manage(*app_.ingestion_);
}

void SetUp::start_analytics() {
  AnalyticsService& analytics = app_.analytics_;
  analytics.start(
      device_id_, QUORVA_VERSION,
      [&tokens = *app_.tokens_](const std::vector<AnalyticsEvent>& events, const std::string& token,
                                const Run& run) { upload_events(tokens, events, token, run); });
  analytics.set_token(app_.tokens_->access_token());
  analytics.set_processing_mode(processing_mode_label(setting("llm_strategy").value_or("cloud"),
                                                      setting("byok_provider").value_or("openai")));
  analytics.set_opt_in(may_tell_usage());
  app_.before_end([&analytics] { keep_waiting_events(analytics); });
}

void SetUp::track_repairs() {
  using Facts = json::Value::Object;
  if (closed_items_ > 0) {
    analytics_track(app_.life_, "private_dir_hardened", Facts{{"count", closed_items_}});
  }
  if (interrupted_) {
    analytics_track(app_.life_, "sort_sessions_reconciled",
                    Facts{{"adopted", interrupted_->adopted.size()}, {"discarded", interrupted_->discarded}});
  }
}

void SetUp::offer_analytics() {
  app_.commands_.manage(app_.analytics_);
}

void SetUp::take_up_clio_uploads() {
  app_.clio_ = std::make_unique<clio::Integration>(*app_.database_, *app_.tokens_, app_.desktop_);
  clio::Integration& clio = *app_.clio_;
  app_.commands_.manage(clio);
  app_.in_background("clio-queue", [&clio](const Run& run) { clio.queue.work(run); });
  app_.in_background("clio-index", [&clio](const Run& run) { clio.index.refresh_on_launch(run); });
}

void SetUp::load_spaces() {
  const spaces::WatcherTools tools{
      .db = *app_.database_,
      .ingestion = *app_.ingestion_,
      .guards = app_.automation_guards_,
      .events = app_.desktop_,
      .show_notification = std::bind_front(&Desktop::show_notification, &app_.desktop_),
      .device_id = device_id_,
      .life = app_.life_,
  };
  app_.spaces_ = std::make_unique<spaces::Spaces>(data_folder(), tools);
  app_.commands_.manage(*app_.spaces_);
  app_.watched_folders_.list = [&list = app_.spaces_->list()] {
    std::vector<WatchedFolder> folders;
    for (const spaces::Space& space : list.all())
      folders.push_back({space.folder_path, space.name, space.extraction_hints});
    return folders;
  };
}

void SetUp::start_ai_step() {
  const auto has_unread = [&spaces = *app_.spaces_](const std::string& id) {
    return spaces.has_unread_files(id);
  };
  app_.ai_step_ = std::make_unique<ai_step::AiStep>(*app_.database_, *app_.models_, app_.spaces_->list(),
                                                    has_unread, app_.automation_guards_, app_.desktop_);
  app_.commands_.manage(*app_.ai_step_);
  app_.spaces_->hand_leftovers_to(app_.ai_step_->leftover_taker(app_.life_));
  app_.in_background("ai-step", [&step = *app_.ai_step_](const Run& run) { step.keep_ticking(run); });
}

void SetUp::start_watchers() {
  app_.spaces_->start_watching(std::bind_front(&App::in_background, &app_));
  app_.before_end([&spaces = *app_.spaces_] { spaces.stop_watching(); });
}

void SetUp::start_relay() {
  const auto list_spaces = [&list = app_.spaces_->list()] {
    std::vector<relay::SpaceLite> lite;
    for (const spaces::Space& space : list.all()) lite.push_back({space.id, space.name, space.folder_path});
    return lite;
  };
  const relay::ToolSources sources{*app_.database_, *app_.index_keeper_, list_spaces};
  app_.relay_ = std::make_unique<relay::Relay>(sources, *app_.tokens_, app_.life_.tracker());
  app_.commands_.manage(*app_.relay_);
  app_.relay_->resume();
}

void SetUp::renew_start_at_login() {
  try {
    quorva::renew_start_at_login(app_.program_);
  } catch (const Error& error) {
    log_warn("Quorva may not start at the next login: {}", error.what());
  }
}

void SetUp::stay_hidden_after_login() {
  if (!app_.launch_.at_login()) return;
  app_.desktop_.hide_window("main");
  log_info("Launched at login: main window kept hidden");
}

void SetUp::install_templates() {
  app_.templates_ = std::make_unique<TemplateState>(data_folder());
  app_.commands_.manage(*app_.templates_);
}

void SetUp::listen_for_file_dialogs() {
  if (setting("handoff_enabled") != "true") return;
  app_.dialog_hook_ = handoff::start_dialog_hook(*app_.database_, app_.life_);
}

void SetUp::set_up_tray() {
  app_.desktop_.set_up_tray();
}

void SetUp::show_main_window() {
  if (!app_.launch_.at_login()) app_.desktop_.show_window("main");
}

void SetUp::set_up_shortcut() {
  app_.desktop_.set_up_shortcut();
}

void SetUp::set_up_links() {
  app_.desktop_.set_up_links();
}

void SetUp::answer_calls() {
  app_.commands_.open();
  app_.in_background("sign-in", [&app = app_](const Run& run) {
    app.tokens_->keep_fresh(run, [&] { app.desktop_.send(kAuthExpired); });
  });
  app_.in_background("usage-events", [&app = app_](const Run& run) {
    report_last_panic(run);
    app.analytics_.keep_sending(run);
  });
  app_.in_background("removal", [&app = app_](const Run& run) {
    quit_when_removed({app.program_, data_folder()}, run, [&] { app.desktop_.quit(0); });
  });
  app_.in_background("launch-tasks", [&app = app_](const Run& run) {
    search::learn_other_languages();
    app.search_index_.open_after([&] { app.index_keeper_->look_after(); });
    check_search_index(*app.index_keeper_, run);
    update::remove_leftovers(app.program_);
    read_missing_facts(*app.database_, "", run);
    for (;;) {
      read_missing_words(*app.database_, "", SIZE_MAX, run);
      if (!app.index_keeper_->wait_for_repair(run)) return;
      note_lost_rows(*app.database_);
      app.spaces_->read_what_is_lost();
    }
  });
  log_info("Quorva is ready");
}

void set_up(App& app) {
  SetUp(app).run();
}

}  // namespace quorva
