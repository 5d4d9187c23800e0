// What pages show beside a chosen file: whether its content is known, and a few words of it.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "db/engine/database.h"
#include "json/record.h"
#include "knowledge/reading/content_status.h"

namespace quorva {

struct FileContentSignal {
  std::string path;
  std::optional<std::string> summary;  // Names that it mentions, or its first words.
  bool has_content = false;
  ContentReadiness readiness{};
  ContentReadinessReason readiness_reason{};
  static const json::Record record;
};

std::vector<FileContentSignal> get_file_content_signals(Database& database,
                                                        const std::vector<std::string>& paths);

}  // namespace quorva
