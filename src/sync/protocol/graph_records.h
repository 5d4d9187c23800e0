// What a device and the service tell each other about a team's graph: POST /api/v2/sync/push/,
// GET /api/v2/sync/pull/ and GET /api/v2/teams/<id>/search/.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "json/record.h"
#include "knowledge/graph/sync_status.h"

namespace quorva::sync {

// A push or a pull ends with the event that reaches one of these. The service takes no body above 8 MiB.
inline constexpr size_t kMostEvents = 1000;
inline constexpr size_t kMostPayloadBytes = 4 << 20;

// The words are texts: a newer device may send some that this one does not know.
struct SyncEvent {
  std::string id;
  std::string hlc;
  std::string operation;    // "create", "update" or "delete".
  std::string target_type;  // "entity" or "relationship".
  std::string target_id;
  std::optional<json::Value> payload;  // All fields of the target as they are now; none for a deletion.
  static const json::Record record;

  bool is_deletion() const { return operation == "delete"; }
  bool is_edit() const { return operation == "create" || operation == "update"; }
  std::string payload_text(std::string_view key) const;  // Empty when there is no such text.
  std::string payload_properties() const;                // As JSON.
};

// Collects the events of one push or pull from rows with the columns of SyncEvent, in its order.
class EventBatch {
 public:
  void add(const Row& row);
  bool is_full() const { return events.size() >= kMostEvents || bytes_ >= kMostPayloadBytes; }
  std::vector<SyncEvent> events;

 private:
  size_t bytes_ = 0;
};

struct SyncPushRequest {
  std::string device_id;
  std::vector<SyncEvent> events;  // In the order of their stamps.
  VectorClock vector_clock;
  static const json::Record record;
};

struct SyncPushResponse {
  uint32_t accepted = 0;  // So many from the beginning.
  uint32_t rejected = 0;
  std::string server_hlc;
  static const json::Record record;
};

struct SyncPullResponse {
  std::vector<SyncEvent> events;
  bool has_more = false;
  VectorClock server_vector_clock;
  static const json::Record record;
};

struct RemoteEntity {
  std::string id;
  std::string name;
  std::string kind;
  json::Value properties;
  std::optional<std::string> source_file_path;
  static const json::Record record;
};

struct RemoteSearchResponse {
  std::vector<RemoteEntity> entities;
  static const json::Record record;
};

}  // namespace quorva::sync
