// Reads again the words of files of which the search knows only the excerpt: after an update from a version
// whose index held no more, and after a repair. No model is asked, cards stay as they are, and nothing is
// held against a file that can't be read.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>

#include "base/task.h"
#include "db/engine/database.h"

namespace quorva {

// At most so many files, of one folder or of all. Returns within a moment when `run` is stopped. While
// content analysis is off no file is opened: only excerpts that are known already enter the index. A file
// that is gone or was edited waits: it may come back, or is read as a new one.
void read_missing_words(Database& database, std::string_view folder, size_t most, const Run& run);

}  // namespace quorva
