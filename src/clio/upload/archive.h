// Sets a file aside after its upload: "Smith/a.pdf" in the folder that it was picked from goes to
// "Quorva Uploaded/2026-03-14/Smith/a.pdf" there. It moves through the ledger, so it replaces nothing and
// History can put it back.
//
//   const Archiving archiving = plan_archiving(db, file, folder, facts, run);
//   const auto moving = begin_file_operation(db, FileOperationKind::kMove);
//   archive(db, archiving, job_id, run);
//
// Both throw Error, and the file is where it was; or Stopped.
#pragma once

#include <filesystem>
#include <optional>
#include <string>

#include "base/task.h"
#include "db/engine/database.h"
#include "os/file_facts.h"

namespace quorva::clio {

struct Archiving {
  std::filesystem::path root;  // All three without symlinks.
  std::filesystem::path from;
  std::filesystem::path to;
  FileFacts facts;  // It moves only while they hold.
};

// Refuses a file that no longer holds what was uploaded from its path. With its facts from before the upload,
// an untouched one need not be read again.
Archiving plan_archiving(Database& db, const std::string& file, const std::string& source_root,
                         const std::optional<FileFacts>& as_sent, const Run& run);

// All files with the same id share one entry of History. Answers the file's new path.
std::string archive(Database& db, const Archiving& archiving, const std::string& history_id, const Run& run);

bool was_archived(Database& db, const std::string& file, const std::string& history_id);

// A file that the pages name, with an entry of its own.
std::string archive_uploaded_file(Database& db, const std::string& file, const std::string& source_root,
                                  const Run& run);

}  // namespace quorva::clio
