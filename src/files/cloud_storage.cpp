/*
 * Gives each field of CloudStorageCheck the name under which it stands in JSON.
 */
#include "files/cloud_storage.h"

namespace quorva {

// Whoever reads the JSON goes by these strings, so a member can be renamed freely but its string
// can't.
const json::Record CloudStorageCheck::record{
    "CloudStorageCheck",
    json::field("isCloudStorage", &CloudStorageCheck::is_cloud_storage),
    json::field("isExternalDrive", &CloudStorageCheck::is_external_drive),
    json::field("provider", &CloudStorageCheck::provider),
    json::field("totalFiles", &CloudStorageCheck::total_files),
    json::field("availableLocally", &CloudStorageCheck::available_locally),
    json::field("cloudOnlyFiles", &CloudStorageCheck::cloud_only_files),
    json::field("canProceed", &CloudStorageCheck::can_proceed),
    json::field("message", &CloudStorageCheck::message),
};

}  // namespace quorva
