#include "duplicates/records.h"

namespace quorva {

const json::Record DuplicateSelection::record{
    "DuplicateSelection",
    json::field("groupId", &DuplicateSelection::group_id),
    json::field("keeperIndex", &DuplicateSelection::keeper_index),
    json::field("skipIndexes", &DuplicateSelection::skip_indexes).defaulted(),
};

}  // namespace quorva
