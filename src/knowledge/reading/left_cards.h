// The cards of files that are gone. One that comes back, from the trash or to another folder, has its card
// again, and no model is asked. They are kept only as long as the program runs: nothing on the disk shall
// tell whom deleted files named. Any thread may call.
#pragma once

#include <cstdint>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <utility>

#include "db/engine/database.h"
#include "knowledge/cards/card.h"

namespace quorva {

class LeftCards {
 public:
  void keep(const Connection& db, const std::string& path);  // Before the index forgets the file.
  // Of a file with this content. Each that was kept is given once.
  std::optional<ExtractionCard> take(uint64_t size, const std::string& content_hash);

 private:
  std::mutex mutex_;
  std::multimap<std::pair<uint64_t, std::string>, ExtractionCard> cards_;
};

}  // namespace quorva
