#include "knowledge/reading/missing_facts.h"

#include "db/index/file_index.h"
#include "documents/facts/index_metadata.h"

namespace quorva {

void read_missing_facts(Database& database, const std::string& folder, const Run& run) {
  constexpr int64_t kMost = 20'000;  // At a time.
  const auto whole_file = [](const std::string& path) { return read_index_metadata(path); };
  fill_missing_facts(database, folder, kMost, {whole_file, content_created_date}, run);
}

}  // namespace quorva
