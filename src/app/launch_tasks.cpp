#include "app/launch_tasks.h"

#include "analytics/track.h"
#include "base/log.h"
#include "base/panic.h"
#include "db/settings.h"
#include "json/record.h"

namespace quorva {
namespace {

constexpr const char* kCutOffSorts = "cut_off_sorts";  // The setting that ui/shell/CutOffSorts.svelte reads.

}  // namespace

void look_after_search_index(search::IndexKeeper& index, const Run& run) {
  const search::SearchIndexReport report = index.look_after();
  const json::Value health = json::to_json_value(report.status);
  const std::string& status = *health.get<std::string>();
  if (report.status != SearchIndexHealth::kHealthy) {
    log_warn("[search-index] health={} content_rows={} indexed_rows={}", status, report.content_rows,
             report.indexed_rows);
  }
  using Facts = json::Value::Object;
  analytics_track(
      run, "search_index_health",
      Facts{
          {"status", health}, {"content_rows", report.content_rows}, {"indexed_rows", report.indexed_rows}});
}

void note_cut_off_sorts(Database& database, const std::vector<CutOffSort>& sorts) {
  if (sorts.empty()) return;
  const auto untold = json::parse_if_json(read_setting(database, kCutOffSorts).value_or(""));
  const auto* earlier = untold ? untold->get<json::Value::Array>() : nullptr;
  json::Value::Array all = earlier ? *earlier : json::Value::Array();
  for (const CutOffSort& sort : sorts) {
    all.emplace_back(
        json::Value::Object{{"sessionId", sort.session_id}, {"folder", sort.folder}, {"count", sort.files}});
  }
  write_setting(database, kCutOffSorts, json::to_json_string(all));
}

void report_last_panic(const Run& run) {
  const auto panic = take_last_panic();
  if (!panic) return;
  analytics_track(run, "panic", json::Value::Object{{"error", *panic}, {"source", "core"}});
}

void keep_waiting_events(AnalyticsService& analytics) {
  const std::filesystem::path file = event_queue_file();
  if (!std::filesystem::exists(file.parent_path())) return;  // Who has deleted all data wants none anew.
  try {
    analytics.load_queue(file);
  } catch (const Error& error) {
    log_warn("The usage events of an earlier run are lost: {}", error.what());
  }
  analytics.save_queue(file);
}

}  // namespace quorva
