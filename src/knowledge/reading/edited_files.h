// Files that were edited while nobody watched: until they are read again, only what they said before finds
// them.
#pragma once

#include <string>

#include "base/clock.h"
#include "base/task.h"
#include "knowledge/reading/ingestion.h"

namespace quorva {

// Reads the words of those below the folder that were edited before that time, and asks no model. Files that
// the index has never read are not opened. Never fails, and returns within a moment when `run` is stopped.
void read_edited_files(Ingestion& ingestion, const std::string& folder, WallTime before,
                       const ReadingOrder& order, const Run& run);

}  // namespace quorva
