/*
 * Deals with what earlier runs have left behind: cut-off sorts, rows lost from the database, a
 * panic and unsent usage events, and also checks the search index. What a person should hear of is
 * collected as a JSON array in a setting that a page reads. New entries join those still there, so
 * a loss isn't forgotten when the program ends before it was told. The state of the index and the
 * panic go to analytics, through the Run that is passed in.
 */
#include "app/launch_tasks.h"

#include <algorithm>
#include <map>

#include "analytics/track.h"
#include "base/log.h"
#include "base/panic.h"
#include "db/chat_store.h"
#include "db/engine/rescue.h"
#include "db/index/file_graph.h"
#include "db/settings.h"
#include "json/record.h"
#include "knowledge/reading/begun_readings.h"
#include "os/folders.h"
#include "sync/line/counterpart.h"

namespace quorva {
namespace {

constexpr const char* kCutOffSorts = "cut_off_sorts";  // The setting that ui/shell/CutOffSorts.svelte reads.

constexpr const char* kLostRows = "lost_rows";  // And this one ui/shell/LostRows.svelte.

// What people call the tables that nothing brings back. The others are made anew, mostly from the files.
const std::map<std::string_view, std::string> kToldLosses = {
    {"rules", "rules"},
    {"settings", "settings"},
    {"ai_step_config", "settings"},
    {"sort_sessions", "activity"},
    {"file_operations", "activity"},
    {"rule_execution_logs", "activity"},
    {"ai_step_runs", "activity"},
    {"egress_log", "activity"},
    {"chat_conversations", "chats"},
    {"chat_messages", "chats"},
    {"entities", "people"},
    {"relationships", "people"},
    {"entity_mentions", "people"},
    {"entity_words", "people"},
    {"team_entities", "people"},
    {"entity_former_names", "people"},
    {"clio_upload_audit", "uploads"},
    {"clio_unconfirmed_uploads", "uploads"},
    {"clio_upload_jobs", "uploads"},
    {"clio_upload_queue", "uploads"},
};

// A choice that is lost was made. So no model is asked, and nothing is told to anybody, until the person has
// chosen again.
void guard_again(const Connection& db, const std::vector<LostRow>& lost) {
  // Each key with the value that replaces it. "unreadable" is a mark and not written under the key
  // itself: it goes to "llm_strategy", whichever of the first three was lost.
  constexpr std::pair<std::string_view, std::string_view> kMostCareful[] = {
      {"llm_strategy", "unreadable"},        {"byok_provider", "unreadable"},
      {"lmstudio_host", "unreadable"},       {"privacy_telemetry_opt_in", "false"},
      {"privacy_analytics_opt_in", "false"}, {"privacy_marketing_opt_in", "false"},
  };
  for (const auto& [key, value] : kMostCareful) {
    // A row whose key is lost too could have been any setting, so it counts for each of these.
    const auto may_be_it = [&](const LostRow& row) { return !row.key || row.key == key; };
    if (std::ranges::none_of(lost, may_be_it)) continue;
    // If "byok_provider" is lost, "llm_strategy" becomes "unreadable", even when its own row has
    // survived. If "privacy_analytics_opt_in" is lost, that key itself becomes "false".
    write_setting(db, value == "unreadable" ? "llm_strategy" : key, value);
  }
}

}  // namespace

void check_search_index(search::IndexKeeper& index, const Run& run) {
  const search::SearchIndexReport report = index.health();
  const json::Value health = json::to_json_value(report.status);
  // Relies on the status being written to JSON as text. Log and analytics so use the same word.
  const std::string& status = *health.get<std::string>();
  if (report.status != SearchIndexHealth::kHealthy) {
    log_warn("[search-index] health={} content_rows={} indexed_rows={}", status, report.content_rows,
             report.indexed_rows);
  }
  using Facts = json::Value::Object;
  // A healthy index is reported as well; it is just not logged.
  analytics_track(
      run, "search_index_health",
      Facts{
          {"status", health}, {"content_rows", report.content_rows}, {"indexed_rows", report.indexed_rows}});
}

void note_cut_off_sorts(Database& database, const std::vector<CutOffSort>& sorts) {
  if (sorts.empty()) return;
  // A missing setting gives "", which is no JSON, and JSON other than an array gives no `earlier`.
  // In both cases the list begins empty.
  const auto untold = json::parse_if_json(read_setting(database, kCutOffSorts).value_or(""));
  const auto* earlier = untold ? untold->get<json::Value::Array>() : nullptr;
  json::Value::Array all = earlier ? *earlier : json::Value::Array();
  for (const CutOffSort& sort : sorts) {
    all.emplace_back(json::Value::Object{{"sessionId", sort.session_id},
                                         {"folder", sort.folder},
                                         {"count", sort.files},
                                         {"folders", sort.folders}});
  }
  write_setting(database, kCutOffSorts, json::to_json_string(all));
}

void note_lost_rows(const Connection& db) {
  const std::filesystem::path lost_accounts = data_folder() / "service" / "lost_accounts";  // By the service.
  // One transaction for taking the lost rows, the repairs and the new list. If a step throws, none
  // of it is kept, and a later call finds the losses again.
  db.transaction([&] {
    const auto untold = json::parse_if_json(read_setting(db, kLostRows).value_or(""));
    const auto* earlier = untold ? untold->get<json::Value::Array>() : nullptr;
    json::Value::Array all = earlier ? *earlier : json::Value::Array();
    for (const auto& [table, kind] : kToldLosses) {
      const std::vector<LostRow> lost = take_lost_rows(db, table);
      if (lost.empty()) continue;
      if (table == "settings") guard_again(db, lost);
      // So the next sync brings back those that the account has.
      if (table == "rules") db.run("DELETE FROM settings WHERE key = ?", sync::kWatermarkKey);
      if (table == "sort_sessions") restore_lost_sessions(db);
      if (table == "chat_conversations") restore_lost_conversations(db);
      // Either table is enough. The other tables told as "people" are reported without having
      // files read again.
      if (table == "entities" || table == "entity_mentions") {
        reread_files_without_entities(db);
        begin_wanted_readings_again(db);
      }
      // Several tables share a word: when "chat_conversations" and "chat_messages" have both lost
      // rows, "chats" is added once, and not at all when it still waits from an earlier run.
      if (std::ranges::find(all, json::Value(kind)) == all.end()) all.emplace_back(kind);
    }
    if (std::filesystem::exists(lost_accounts)) all.emplace_back("account");
    // Entries are added and never removed here, so comparing sizes shows whether anything is new.
    // With ["chats"] waiting and more chats lost, the size stays 1 and nothing is written.
    if (all.size() > (earlier ? earlier->size() : 0)) write_setting(db, kLostRows, json::to_json_string(all));
  });
  std::error_code ignored;  // Then it is told once more.
  // After the transaction: if the file went first and the transaction then failed, nobody would
  // hear of the lost account.
  std::filesystem::remove(lost_accounts, ignored);
}

void report_last_panic(const Run& run) {
  const auto panic = take_last_panic();
  if (!panic) return;
  analytics_track(run, "panic", json::Value::Object{{"error", *panic}, {"source", "core"}});
}

void keep_waiting_events(AnalyticsService& analytics) {
  const std::filesystem::path file = event_queue_file();
  if (!std::filesystem::exists(file.parent_path())) return;  // Whoever has deleted all data wants none anew.
  // Old events that can't be read cost a warning, not the start of the program.
  try {
    analytics.load_queue(file);
  } catch (const Error& error) {
    log_warn("The usage events of an earlier run are lost: {}", error.what());
  }
  // Follows the loading, so that waiting events are in the queue before their file can be written
  // again. It is also reached when the loading has failed.
  analytics.save_queue(file);
}

}  // namespace quorva
