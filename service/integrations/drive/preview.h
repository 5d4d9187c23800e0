// The plan for a folder in Drive, made from names and dates by the planner of small sorts.
#pragma once

#include <string>
#include <vector>

#include "service/integrations/drive/jobs.h"
#include "service/integrations/drive/plan_row.h"
#include "service/models/models.h"

namespace quorva::service::integrations {

struct PreviewWish {
  std::string folder_id;
  std::string prompt;
  bool rename_files = false;
  bool include_subdirectories = false;
  static const json::Record record;
};

struct StayingFile {
  std::string name;
  Sentence reason;  // Mostly the model's own words.
};

struct Preview {
  std::vector<PlanRow> rows;
  std::vector<JobFile> files;  // Of the rows.
  std::vector<StayingFile> staying;
  std::vector<std::string> present_folders;  // By their paths below the sorted folder.
  std::vector<std::string> subfolders_skipped;
  std::vector<Sentence> warnings;
};

// Throws Refusal when a model is there and nothing usable comes from it.
Preview preview_folder(Drive& drive, Models& models, const DriveFile& folder, const PreviewWish& wish,
                       const Run& run);

}  // namespace quorva::service::integrations
