// The firm's own record of every upload and every failure: one file of JSON Lines for each day (UTC), kept
// for 90 days. Unlike the program's log it names files and matters, so only its owner may read it. Any thread
// may write. Neither of these fails: the outcome of an upload does not hang on its line.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "json/record.h"

namespace quorva::clio {

enum class AuditAction { kUpload, kFail };

struct ClioAuditLogLine {
  std::string timestamp;
  std::string user_email;
  std::string region;
  int64_t matter_id = 0;
  std::string file_path;
  std::string file_hash;
  AuditAction action = AuditAction::kUpload;
  std::optional<int64_t> clio_doc_id = {};
  std::optional<std::string> error = {};
  std::optional<float> confidence = {};
  std::string quorva_version = {};  // It is filled in.
  static const json::Record record;
};

void append_clio_audit_log(ClioAuditLogLine line);
void prune_clio_audit_logs();

}  // namespace quorva::clio
