#include "spaces/watching/status.h"

namespace quorva::spaces {

const json::Record WatcherStatus::record{
    "WatcherStatus",
    json::field("active_spaces", &WatcherStatus::active_spaces),
    json::field("queue_depth", &WatcherStatus::queue_depth),
    json::field("currently_indexing", &WatcherStatus::currently_indexing),
    json::field("files_indexed_since_launch", &WatcherStatus::files_indexed_since_launch),
    json::field("events_dropped_since_launch", &WatcherStatus::events_dropped_since_launch),
    json::field("unwatched", &WatcherStatus::unwatched).omit_empty(),
};

const json::Record RenamedFile::record{
    "RenamedFile",
    json::field("old_path", &RenamedFile::old_path),
    json::field("new_path", &RenamedFile::new_path),
    json::field("space_id", &RenamedFile::space_id),
};

}  // namespace quorva::spaces
