/*
 * Binds the records of the graph sync to their JSON names and reads single values out of an
 * event's payload. Rows from the database become events in EventBatch, which also adds up the size
 * of their payloads.
 */
#include "sync/protocol/graph_records.h"

namespace quorva::sync {

// A value that is no text, such as a number, gives the same empty answer as a missing one, so
// callers cannot tell these apart.
std::string SyncEvent::payload_text(std::string_view key) const {
  const json::Value* value = payload ? payload->find(key) : nullptr;
  return value && value->get<std::string>() ? *value->get<std::string>() : "";
}

// Answers an empty object when there is no payload or no properties in it, so the result can be
// stored as JSON either way.
std::string SyncEvent::payload_properties() const {
  const json::Value* properties = payload ? payload->find("properties") : nullptr;
  return properties ? json::to_json_string(*properties) : "{}";
}

// The row is added whatever its size, and is_full tells only afterwards that a limit was reached.
// So a batch one byte below 4 MiB still takes a whole further payload. A payload that cannot be
// parsed adds to the size, but its event goes without one.
void EventBatch::add(const Row& row) {
  const std::string payload = row.maybe_text(5).value_or("");
  bytes_ += payload.size();
  events.push_back({row.text(0), row.text(1), row.text(2), row.text(3), row.text(4),
                    payload.empty() ? std::nullopt : json::parse_if_json(payload)});
}

const json::Record SyncEvent::record{
    "SyncEvent",
    json::field("id", &SyncEvent::id),
    json::field("hlc", &SyncEvent::hlc),
    json::field("operation", &SyncEvent::operation),
    json::field("targetType", &SyncEvent::target_type),
    json::field("targetId", &SyncEvent::target_id),
    json::field("payload", &SyncEvent::payload),
};

const json::Record SyncPushRequest::record{
    "SyncPushRequest",
    json::field("deviceId", &SyncPushRequest::device_id),
    json::field("events", &SyncPushRequest::events),
    json::field("vectorClock", &SyncPushRequest::vector_clock).defaulted(),
};

const json::Record SyncPushResponse::record{
    "SyncPushResponse",
    json::field("accepted", &SyncPushResponse::accepted),
    json::field("rejected", &SyncPushResponse::rejected),
    json::field("serverHlc", &SyncPushResponse::server_hlc),
};

const json::Record SyncPullResponse::record{
    "SyncPullResponse",
    json::field("events", &SyncPullResponse::events),
    json::field("hasMore", &SyncPullResponse::has_more),
    json::field("serverVectorClock", &SyncPullResponse::server_vector_clock),
};

const json::Record RemoteEntity::record{
    "RemoteEntity",
    json::field("id", &RemoteEntity::id),
    json::field("name", &RemoteEntity::name),
    json::field("kind", &RemoteEntity::kind),
    json::field("properties", &RemoteEntity::properties).defaulted(),
    json::field("sourceFilePath", &RemoteEntity::source_file_path),
};

const json::Record RemoteSearchResponse::record{
    "RemoteSearchResponse",
    json::field("entities", &RemoteSearchResponse::entities).defaulted(),
};

}  // namespace quorva::sync
