// The write-ahead log (-wal) that a killed program has left beside its database. SQLite lets it end at the
// first damaged frame, whatever was written after that. Here all other frames are kept: its index (-shm)
// still tells which page each of them holds.
#pragma once

#include <filesystem>

namespace quorva {

// Asked before anybody opens the file. What a damaged frame held is missing afterwards, as if that page of
// the database itself were damaged, and this is noted (damage.h). Answers false when the index is gone, too,
// as after a power cut: then the log does end there, and the newest changes are lost. Throws Error when the
// mended log can't be written; all is as it was then.
bool mend_log(const std::filesystem::path& database);

}  // namespace quorva
