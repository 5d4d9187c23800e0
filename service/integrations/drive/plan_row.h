// One file of a plan for Drive, as the page shows it and sends it back.
#pragma once

#include <optional>
#include <string>

#include "json/record.h"

namespace quorva::service::integrations {

struct PlanRow {
  std::string file_id;  // Names are not unique.
  std::string file;
  std::string target_folder;  // Below the sorted folder, which is "."; "/" nests. "" is the file's own.
  std::optional<std::string> renamed_file;
  static const json::Record record;
};
inline const json::Record PlanRow::record{
    "PlanRow",
    json::field("file_id", &PlanRow::file_id).defaulted(),
    json::field("file", &PlanRow::file).defaulted(),
    json::field("targetFolder", &PlanRow::target_folder).defaulted(),
    json::field("renamed_file", &PlanRow::renamed_file).omit_empty(),
};

}  // namespace quorva::service::integrations
