// Folders whose names nearly say the same, such as "Invoice" and "Invoices", become one.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "json/record.h"

namespace quorva {

struct FolderCluster {
  std::vector<std::string> folders;
  std::vector<uint64_t> file_counts;  // Of the folders, in their order.
  std::vector<std::string> sample_names;
  std::string suggested_canonical;
  uint64_t canonical_index = 0;  // Which of the folders takes in the others.
  static const json::Record record;
};

struct FolderConsolidationPlan {
  std::vector<FolderCluster> clusters;
  static const json::Record record;
};

struct ConsolidationResult {
  uint32_t clusters_merged = 0;
  uint32_t files_moved = 0;
  uint32_t folders_removed = 0;
  std::string status_message;
  std::string session_id;
  static const json::Record record;
};

}  // namespace quorva
