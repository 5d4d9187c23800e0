// Applying a sort in Drive, and undoing it. Each move is stored before it is sent, and each file is looked at
// again before it is moved. So either can be killed or repeated at any point. Nothing is ever deleted.
//
// The caller holds the job's turn. A stop of `run` ends either between two files. A file that fails is
// counted; when Drive itself is gone, or the grant has ended, Refusal is thrown and the job stays partial.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "service/integrations/drive/jobs.h"
#include "service/integrations/drive/plan_row.h"

namespace quorva::service::integrations {

struct Applied {  // By all runs of the job.
  uint64_t moved = 0;
  uint64_t skipped = 0;
  uint64_t failed = 0;
  std::vector<std::string> failed_files;  // Their names.
  bool was_stopped = false;               // Before all rows had their turn. The job stays partial.
};
Applied apply_job(Database& db, Drive& drive, const DriveJob& job, std::span<const PlanRow> rows,
                  const Run& run);

struct Undone {
  uint64_t restored = 0;  // By this run.
  uint64_t restored_total = 0;
  std::vector<std::string> failed_files = {};  // Their first names.
  bool was_stopped = false;                    // While files were left. The job stays partly undone.
};
Undone undo_job(Database& db, Drive& drive, const DriveJob& job, const Run& run);

}  // namespace quorva::service::integrations
