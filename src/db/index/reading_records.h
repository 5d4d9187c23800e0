// What the program remembers of having read a file, so that it reads none twice for nothing: recognised text,
// finished readings, failures and PDF files that brought the program down.
#pragma once

#include <cstdint>
#include <string_view>

#include "db/engine/database.h"

namespace quorva {

// The records follow a file that moved, and replace those of a file that was there before. Answers how many
// did; one that cannot follow only means that the file is read again.
int64_t rekey_reading_records(const Connection& db, std::string_view old_path, std::string_view new_path);

void forget_reading_records(const Connection& db, std::string_view path);

// The file was read after all, so its earlier failures no longer count.
void clear_ingest_failures(const Connection& db, std::string_view path);

}  // namespace quorva
