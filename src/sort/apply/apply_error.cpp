#include "sort/apply/apply_error.h"

#include <unistd.h>

#include <utility>

#include "base/text.h"
#include "os/system_error.h"
#include "sort/apply/stay_reasons.h"

namespace quorva {
namespace {

struct Told {
  Sentence operator()(const ApplyPermissionDenied& error) const {
    return {kApplyDenied, {{"place", error.path}, {"cause", error.message}}};
  }
  Sentence operator()(const ApplyNotFound& error) const {
    return {kApplyNotFound, {{"place", error.path}, {"cause", error.message}}};
  }
  Sentence operator()(const ApplyIoError& error) const {
    return {kApplyIoFailed, {{"place", error.path}, {"cause", error.message}}};
  }
  Sentence operator()(const ApplyInternalError& error) const { return error.message; }
  Sentence operator()(const ApplyBackupFailed& error) const {
    return {kApplyNoBackup, {{"cause", error.message}}};
  }
};

}  // namespace

const json::Record ApplyPermissionDenied::record{
    "ApplyPermissionDenied",
    json::field("message", &ApplyPermissionDenied::message),
    json::phrase_field("messagePhrase", &ApplyPermissionDenied::message),
    json::field("operation", &ApplyPermissionDenied::operation),
    json::field("os_error", &ApplyPermissionDenied::os_error),
    json::field("path", &ApplyPermissionDenied::path),
    json::field("platform", &ApplyPermissionDenied::platform),
};
const json::Record ApplyNotFound::record{
    "ApplyNotFound",
    json::field("message", &ApplyNotFound::message),
    json::phrase_field("messagePhrase", &ApplyNotFound::message),
    json::field("path", &ApplyNotFound::path),
};
const json::Record ApplyIoError::record{
    "ApplyIoError",
    json::field("message", &ApplyIoError::message),
    json::phrase_field("messagePhrase", &ApplyIoError::message),
    json::field("operation", &ApplyIoError::operation),
    json::field("os_error", &ApplyIoError::os_error),
    json::field("path", &ApplyIoError::path),
};
const json::Record ApplyInternalError::record{
    "ApplyInternalError",
    json::field("message", &ApplyInternalError::message),
    json::phrase_field("messagePhrase", &ApplyInternalError::message),
};
const json::Record ApplyBackupFailed::record{
    "ApplyBackupFailed",
    json::field("message", &ApplyBackupFailed::message),
    json::phrase_field("messagePhrase", &ApplyBackupFailed::message),
};

RecordError apply_error(const ApplyError& error) {
  return RecordError(std::visit(Told{}, error), error);
}

ApplyError apply_error_from_io(std::error_code error, const std::filesystem::path& path,
                               std::string operation) {
  const std::string place = to_valid_utf8(path.native());
  if (error == std::errc::no_such_file_or_directory) return ApplyNotFound{sentence_of(error), place};
  if (is_access_denied(error)) {
    return ApplyPermissionDenied{sentence_of(error), std::move(operation), error.value(), place};
  }
  return ApplyIoError{sentence_of(error), std::move(operation), error.value(), place};
}

ApplyError apply_error_from_move(const LedgerMove& move, const LedgerMoveResult& result) {
  const std::filesystem::path folder = move.to.parent_path();
  if (!result.error) return ApplyInternalError{result.reason};
  if (result.step == LedgerMoveResult::Step::kMakeFolder) {
    // Rights are a matter of the folder that is there, not of the one that could not be made in it.
    std::filesystem::path told = folder;
    while (is_access_denied(result.error) && access(told.c_str(), F_OK) != 0 && told.has_relative_path()) {
      told = told.parent_path();
    }
    return apply_error_from_io(result.error, told, "create_dir");
  }
  // The system doesn't tell which of the two folders it minds.
  const bool is_about_target = is_access_denied(result.error) && access(folder.c_str(), W_OK) != 0;
  return is_about_target ? apply_error_from_io(result.error, folder, "create")
                         : apply_error_from_io(result.error, move.from, "rename");
}

bool is_access_denied(std::error_code error) {
  return error == std::errc::permission_denied || error == std::errc::operation_not_permitted;
}

}  // namespace quorva
