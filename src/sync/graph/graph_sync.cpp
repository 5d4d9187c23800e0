/*
 * Syncs the graph in one run: a pull, then a push if the pull ended without an error. Both steps
 * go round by round, and what is stored after a round, above all the team's vector clock, decides
 * what the next one asks for or sends. Errors other than those of the database are gathered in the
 * result instead of ending the run.
 */
#include "sync/graph/graph_sync.h"

#include <algorithm>
#include <utility>

#include "base/clock.h"
#include "base/log.h"
#include "db/settings.h"
#include "json/sentence.h"
#include "sync/graph/own_events.h"
#include "sync/graph/pulled_events.h"
#include "sync/line/failures.h"

namespace quorva::sync {
namespace {

constexpr CallTexts kPushTexts{"Push failed: {why}", "Push failed: {why}", "Push failed: {why}"};
constexpr CallTexts kPullTexts{"Pull failed: {why}", "Pull failed: {why}", "Pull failed: {why}"};

class GraphSync {
 public:
  GraphSync(Database& database, const ServiceLine& line, const std::string& device_id)
      : database_(database), line_(line), device_{line.team_id, device_id} {}

  KgSyncResult run() {
    try_step(&GraphSync::pull);
    // Only now, also with what the pull has merged: new events would hide that the service lacks older ones.
    if (result_.errors.empty()) try_step(&GraphSync::push);
    // Added after the push on purpose: refused events of others don't keep this device's own from
    // being sent, but they do keep the time of the last sync from being written.
    for (const auto& [event, reason] : refused_) result_.errors.push_back(reason);
    if (result_.errors.empty()) write_setting(database_, kLastKgSyncKey, time_text(wall_now()));
    return result_;
  }

 private:
  void try_step(void (GraphSync::*step)()) {
    try {
      (this->*step)();
    } catch (const DatabaseError&) {
      // Must stand before the catch of Error, or a broken database would be noted like a failed
      // call and the run would go on.
      throw;
    } catch (const Error& error) {
      log_warn("{}", error.what());
      result_.errors.push_back(error.sentence());
    }
  }

  void push() {
    bool has_renewed = false;
    while (true) {
      const SyncPushRequest request{device_.node, pending_sync_events(database_, device_),
                                    load_vector_clock(database_, device_.team)};
      if (request.events.empty()) return;
      const auto reply = line_.post<SyncPushResponse>("/api/v2/sync/push/", request, kPushTexts);
      // The service tells how many it took, counted from the front. The min keeps a count above
      // what was sent from reaching past the end of the list.
      const size_t accepted = std::min<size_t>(reply.accepted, request.events.size());
      // Of 10 sent and 7 accepted, the event at place 6 is marked, and the next round starts with
      // the three left. With none accepted there is no such place, hence the check.
      if (accepted > 0) mark_as_pushed(database_, device_, request.events[accepted - 1]);
      result_.pushed += accepted;
      if (accepted == request.events.size()) continue;
      // Only after a refusal: on a clock that is far behind, good stamps look early too.
      if (!std::exchange(has_renewed, true) && renew_early_stamps(database_, device_.node)) continue;
      const size_t refused = request.events.size() - accepted;
      // Reached when no stamp could be renewed, or when the service refuses again after that. What
      // was accepted before stays marked and counted.
      throw Error(kChangesRefused, {{"count", refused}});
    }
  }

  void pull() {
    while (true) {
      const std::string query =
          write_query({{"team_id", device_.team},
                       {"device_id", device_.node},
                       {"vector_clock", json::to_json_string(load_vector_clock(database_, device_.team))}});
      const auto reply = line_.get<SyncPullResponse>("/api/v2/sync/pull/?" + query, kPullTexts);
      // Before anything else, since a service that lost events of this device must get them again:
      // this moves the mark back, and the push that follows finds them waiting.
      go_back_to(database_, device_, reply.server_vector_clock);
      if (reply.events.empty()) return;
      ApplyCounts counts = apply_remote_sync_events(database_, device_, reply.events);
      log_info("Applied remote events: applied={}, conflicts={}, skipped={}", counts.applied,
               counts.conflicts, counts.skipped);
      result_.pulled += counts.applied;
      result_.conflicts += counts.conflicts;
      // merge() leaves an event that is already known as it is, so the first reason stays.
      refused_.merge(counts.refused);
      // The query is built from the stored clock. If that has not moved, the next call would ask
      // the same again, and the loop might not end.
      if (!reply.has_more || !counts.has_moved) return;
    }
  }

  Database& database_;
  const ServiceLine& line_;
  const TeamDevice device_;
  std::map<std::string, Sentence> refused_;  // Each is named once, though every reply brings it again.
  KgSyncResult result_;
};

}  // namespace

KgSyncResult sync_knowledge_graph(Database& database, const ServiceLine& line, const std::string& device_id) {
  return GraphSync(database, line, device_id).run();
}

const json::Record KgSyncResult::record{
    "KgSyncResult",
    json::field("pushed", &KgSyncResult::pushed),
    json::field("pulled", &KgSyncResult::pulled),
    json::field("conflicts", &KgSyncResult::conflicts),
    json::field("errors", &KgSyncResult::errors),
    json::phrase_field("errorPhrases", &KgSyncResult::errors),
};

}  // namespace quorva::sync
