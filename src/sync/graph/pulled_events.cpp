/*
 * Brings a list of pulled events into the entities and relationships tables. Each event has its
 * stamp checked, is then applied or skipped, and then moves the entry of its device in the team's
 * vector clock, even when it was skipped. Relationships are compared and written here, while
 * entities go to PulledEntities together with their stamps. After the last event the newest stamp
 * is handed to the local clock, the entities are settled, and the vector clock is stored if it
 * moved.
 */
#include "sync/graph/pulled_events.h"

#include <algorithm>
#include <set>

#include "base/clock.h"
#include "base/log.h"
#include "knowledge/graph/hlc.h"
#include "knowledge/graph/pulled_entities.h"
#include "sync/line/failures.h"

namespace quorva::sync {
namespace {

struct LocalRow {
  HlcStamp stamp;
  bool is_live = false;
};

// A stamp that cannot be read counts as made now, so a relationship with such a stamp holds its
// ground against events stamped earlier. A tombstone that is NULL does not count as live.
LocalRow read_local_row(const Row& row) {
  return {parse_if_hlc(row.text(0)).value_or(hlc_now("unknown")), row.maybe_integer(1) == 0};
}

class PulledEvents {
 public:
  PulledEvents(const Connection& db, const TeamDevice& device) : db_(db), device_(device) {}

  ApplyCounts apply(const std::vector<SyncEvent>& events) {
    for (const SyncEvent& event : events) {
      const auto stamp = accepted_stamp(event);
      if (!stamp) {
        ++counts_.skipped;
        continue;
      }
      apply_event(event, *stamp);
      note_as_handled(*stamp);
    }
    hlc_receive(db_, newest_);  // First: a merge makes stamps of its own.
    entities_.settle();
    if (counts_.has_moved) store_vector_clock(db_, device_.team, clock_);
    return counts_;
  }

 private:
  // An unreadable stamp names no device, so it holds nothing else back. One too far ahead holds
  // back its device for the rest of the list: if the second event of a device is refused, its
  // third is left out too, even with a good stamp. Otherwise the third would lift the clock entry
  // above the second, which then would not come again.
  std::optional<HlcStamp> accepted_stamp(const SyncEvent& event) {
    HlcStamp stamp;
    try {
      stamp = parse_hlc(event.hlc);
    } catch (const Error& error) {
      return refuse(event, error.sentence());
    }
    if (held_back_.contains(stamp.node)) return std::nullopt;
    const auto refusal = skew_refusal(stamp);
    if (!refusal) return stamp;
    held_back_.insert(stamp.node);
    return refuse(event, *refusal);
  }

  std::nullopt_t refuse(const SyncEvent& event, const Sentence& reason) {
    const auto [refusal, is_new] = counts_.refused.insert_or_assign(
        event.id, Sentence(kChangeRefused, {{"id", event.id}, {"reason", reason}}));
    log_warn("{}", refusal->second.text);
    return std::nullopt;
  }

  void note_as_handled(const HlcStamp& stamp) {
    newest_ = std::max(newest_, stamp);
    if (stamp.node == device_.node) return;  // That entry tells what was pushed.
    std::string& entry = clock_[stamp.node];
    // An entry that cannot be read gives an empty optional, which is below every stamp, and is
    // replaced. Otherwise the entry only rises.
    if (stamp <= parse_if_hlc(entry)) return;
    entry = stamp.text();
    counts_.has_moved = true;
  }

  void apply_event(const SyncEvent& event, const HlcStamp& stamp) {
    const bool is_entity = event.target_type == "entity" && (event.is_edit() || event.is_deletion());
    if (!is_entity && event.target_type != "relationship") return void(++counts_.skipped);
    if (!event.payload && !event.is_deletion()) return;
    const std::string other = event.payload_text("joined_to");
    if (is_entity && event.is_deletion() && !other.empty()) {
      return void(++(entities_.join(event.target_id, other) ? counts_.applied : counts_.skipped));
    }
    // Read before anything is written, so that the counts tell what was here before. An entity
    // that was joined to another is looked up under the other's id.
    const auto local =
        db_.first(is_entity ? "SELECT hlc, tombstone FROM entities"
                              " WHERE id = (SELECT COALESCE(joined_to, id) FROM entities WHERE id = ?)"
                            : "SELECT hlc, tombstone FROM relationships WHERE id = ?",
                  read_local_row, event.target_id);
    // An equal stamp is the same change come again. Entities are not compared here, since their
    // stamp goes on to PulledEntities with the change.
    if (!is_entity && local && stamp <= local->stamp) return void(++counts_.skipped);

    if (event.is_deletion()) {
      if (is_entity && !remove_entity(event)) return void(++counts_.skipped);
      if (!is_entity) remove_relationship(event);
      // Deleting what is absent or already deleted raises no count.
      if (local && local->is_live) ++counts_.applied;
    } else if (is_entity ? write_entity(event) : has_both_ends(event)) {
      if (!is_entity) write_relationship(event);
      ++(local ? counts_.conflicts : counts_.applied);
    } else {
      ++counts_.skipped;
    }
  }

  bool remove_entity(const SyncEvent& event) {
    if (!event.payload) return entities_.remove_perhaps_merged(event.target_id, event.hlc);
    const std::string fingerprint = event.payload_text("name_fingerprint");
    if (!fingerprint.empty()) entities_.forget_read(event.payload_text("kind"), fingerprint, event.hlc);
    return entities_.remove(event.target_id, event.hlc);
  }

  bool write_entity(const SyncEvent& event) {
    const std::string file = event.payload_text("source_file_path");
    return entities_.write({.id = event.target_id,
                            .hlc = event.hlc,
                            .kind = event.payload_text("kind"),
                            .name = event.payload_text("name"),
                            .former_name = event.payload_text("former_name"),
                            .properties = event.payload_properties(),
                            .changed = changed_fields(event),
                            .source_file_path = file.empty() ? std::nullopt : std::optional(file),
                            .created_by = event.payload_text("created_by")});
  }

  // No list gives nullopt, but an empty list gives an empty set. Entries that are not texts are
  // dropped. The event must have a payload, which apply_event ensures for edits.
  static std::optional<std::set<std::string>> changed_fields(const SyncEvent& event) {
    const json::Value* listed = event.payload->find("changed");
    const auto* fields = listed ? listed->get<json::Value::Array>() : nullptr;
    if (!fields) return std::nullopt;
    std::set<std::string> changed;
    for (const json::Value& field : *fields) {
      if (const std::string* name = field.get<std::string>()) changed.insert(*name);
    }
    return changed;
  }

  bool has_both_ends(const SyncEvent& event) const {
    return db_.exists("SELECT 1 FROM entities source, entities target WHERE source.id = ? AND target.id = ?",
                      event.payload_text("source_entity_id"), event.payload_text("target_entity_id"));
  }

  void write_relationship(const SyncEvent& event) {
    // The tombstone is not among the columns, so a replaced row gets that column's default and not
    // its old value. The creation time is this device's, as of now.
    db_.run(R"sql(
      INSERT OR REPLACE INTO relationships (id, source_entity_id, target_entity_id, kind, properties, created_by,
                                            created_at, hlc)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?))sql",
            event.target_id, event.payload_text("source_entity_id"), event.payload_text("target_entity_id"),
            event.payload_text("kind"), event.payload_properties(), event.payload_text("created_by"),
            time_text(wall_now()), event.hlc);
  }

  // The row stays and takes the deletion's stamp, so that an older edit that comes later is
  // skipped.
  void remove_relationship(const SyncEvent& event) {
    db_.run("UPDATE relationships SET tombstone = 1, hlc = ? WHERE id = ?", event.hlc, event.target_id);
  }

  const Connection& db_;
  const TeamDevice& device_;
  PulledEntities entities_{db_, device_.team, device_.node};
  VectorClock clock_ = load_vector_clock(db_, device_.team);
  HlcStamp newest_;
  std::set<std::string> held_back_;  // Devices whose entry must stay below a refused event.
  ApplyCounts counts_;
};

}  // namespace

ApplyCounts apply_remote_sync_events(const Connection& db, const TeamDevice& device,
                                     const std::vector<SyncEvent>& events) {
  // PulledEvents loads the vector clock when it is built, so the clock is read and stored in the
  // same transaction.
  return db.transaction([&] { return PulledEvents(db, device).apply(events); });
}

}  // namespace quorva::sync
