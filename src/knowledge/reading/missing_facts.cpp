/*
 * Hands the index the two readers it needs to fill in facts, for a folder in portions or for a
 * single file.
 */
#include "knowledge/reading/missing_facts.h"

#include "db/index/file_index.h"
#include "documents/facts/index_metadata.h"

namespace quorva {

namespace {
const FactReaders kReaders{[](const std::string& path) { return read_index_metadata(path); },
                           content_created_date};
}

void read_missing_facts(Database& database, const std::string& folder, const Run& run) {
  constexpr int64_t kMost = 20'000;  // At a time.
  fill_missing_facts(database, folder, kMost, kReaders, run);
}

void read_facts_of(Database& database, const std::string& file) {
  // With a Run of its own, so no caller's stop reaches it.
  fill_facts(database, {file}, kReaders, Run());
}

}  // namespace quorva
