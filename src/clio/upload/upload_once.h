// Puts one file into a matter, and never twice: when the audit knows the file, or an earlier try ended with a
// kill or a lost answer, Clio is asked what it has before anything is sent. The caller has the turn for this
// content (see upload/uploader.h).
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>

#include "base/clock.h"
#include "clio/api/client.h"
#include "clio/upload/open_file.h"
#include "db/engine/database.h"
#include "json/record.h"

namespace quorva::clio {

struct Upload {
  std::string file_path;
  int64_t matter_id = 0;
  std::optional<float> confidence = {};  // That it belongs there. Only for the description and the audit log.
  std::optional<int64_t> category_id = {};
  std::optional<std::string> document_name = {};  // Without one it is the file's.
  std::string time = time_text(wall_now());
  // Stored in one transaction with the audit row.
  std::function<void(const Connection& db, int64_t clio_doc_id)> with_audit = {};
};

struct ClioUploadResult {
  int64_t id = 0;
  std::string name;
  int64_t matter_id = 0;
  bool fully_uploaded = false;
  std::string latest_document_version_uuid;
  static const json::Record record;
};

struct Uploaded {
  ClioUploadResult document;
  // Why the audit doesn't know it yet. It is whole in Clio all the same, and the next try finds it there.
  std::optional<Sentence> audit_error;
};

class AlreadyUploaded : public Error {
 public:
  explicit AlreadyUploaded(int64_t matter_id);
};

// Throws AlreadyUploaded, ClioError, another Error when the audit can't be asked, or Stopped.
Uploaded upload_once(Database& db, Client& clio, const Upload& upload, const OpenFile& file,
                     const std::string& hash);

// Writes the failure into the audit log, and answers what the person reads: "upload failed: ...", or
// "upload not confirmed: ..." when Clio may have the document all the same.
Error log_failed_upload(const Upload& upload, const ClioAuth& auth, const std::string& hash,
                        const ClioError& error);

}  // namespace quorva::clio
