// Why moving files was refused or broken off. Pages get it as a record with a phrase, everybody else as a
// line of text.
//
//   throw apply_error(ApplyInternalError{kOtherRootsThanAsked});
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <system_error>
#include <variant>

#include "bridge/command_table.h"
#include "history/ledger/ledger_run.h"
#include "json/record.h"
#include "json/sentence.h"

namespace quorva {

struct ApplyPermissionDenied {
  Sentence message;
  std::string operation;  // The step that failed: "stat", "create_dir", "rename".
  std::optional<int32_t> os_error;
  std::string path;
  std::string platform = "linux";
  static const json::Record record;
};

struct ApplyNotFound {
  Sentence message;
  std::string path;
  static const json::Record record;
};

struct ApplyIoError {
  Sentence message;
  std::string operation;
  std::optional<int32_t> os_error;
  std::string path;
  static const json::Record record;
};

struct ApplyInternalError {
  Sentence message;
  static const json::Record record;
};

struct ApplyBackupFailed {  // Nothing was moved.
  Sentence message;
  static const json::Record record;
};

using ApplyError =
    std::variant<ApplyPermissionDenied, ApplyNotFound, ApplyIoError, ApplyInternalError, ApplyBackupFailed>;
template <>
inline constexpr auto json::choices_of<ApplyError> = json::choices<ApplyError>(
    "ApplyError", "kind", {"permission_denied", "not_found", "io", "internal", "backup_failed"});

RecordError apply_error(const ApplyError& error);  // To be thrown.

// What the system said about a step, and where.
ApplyError apply_error_from_io(std::error_code error, const std::filesystem::path& path,
                               std::string operation);
// The same for a move that failed, with the step that failed.
ApplyError apply_error_from_move(const LedgerMove& move, const LedgerMoveResult& result);
bool is_access_denied(std::error_code error);

}  // namespace quorva
