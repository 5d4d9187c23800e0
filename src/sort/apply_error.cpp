/*
 * Gives each kind of ApplyError its JSON record and its line of text. apply_error finds the text
 * by the kind that the variant holds and joins it to the error itself, so whoever catches it has a
 * line to print and fields to read.
 */
#include "sort/apply_error.h"

#include <fmt/format.h>

namespace quorva {
namespace {

// A new kind of error needs its own overload here, or std::visit doesn't compile. Apart from the
// internal error, the lines match the Fixed texts in stay_reasons.h and should change together
// with them.
struct Text {
  std::string operator()(const ApplyPermissionDenied& error) const {
    return fmt::format("permission denied at {}: {}", error.path, error.message);
  }
  std::string operator()(const ApplyNotFound& error) const {
    return fmt::format("not found at {}: {}", error.path, error.message);
  }
  std::string operator()(const ApplyIoError& error) const {
    return fmt::format("io error at {}: {}", error.path, error.message);
  }
  std::string operator()(const ApplyInternalError& error) const { return error.message; }
  std::string operator()(const ApplyBackupFailed& error) const {
    return fmt::format("pre-sort backup failed, nothing was moved: {}", error.message);
  }
};

}  // namespace

// The quoted names are what goes out in the record. A member can be renamed freely, but another
// string changes what readers of the record find.
const json::Record ApplyPermissionDenied::record{
    "ApplyPermissionDenied",
    json::field("message", &ApplyPermissionDenied::message),
    json::field("operation", &ApplyPermissionDenied::operation),
    json::field("os_error", &ApplyPermissionDenied::os_error),
    json::field("path", &ApplyPermissionDenied::path),
    json::field("platform", &ApplyPermissionDenied::platform),
};
const json::Record ApplyNotFound::record{
    "ApplyNotFound",
    json::field("message", &ApplyNotFound::message),
    json::field("path", &ApplyNotFound::path),
};
const json::Record ApplyIoError::record{
    "ApplyIoError",
    json::field("message", &ApplyIoError::message),
    json::field("operation", &ApplyIoError::operation),
    json::field("os_error", &ApplyIoError::os_error),
    json::field("path", &ApplyIoError::path),
};
const json::Record ApplyInternalError::record{
    "ApplyInternalError",
    json::field("message", &ApplyInternalError::message),
};
const json::Record ApplyBackupFailed::record{
    "ApplyBackupFailed",
    json::field("message", &ApplyBackupFailed::message),
};

std::string apply_error_text(const ApplyError& error) {
  return std::visit(Text{}, error);
}

RecordError apply_error(const ApplyError& error) {
  return RecordError(apply_error_text(error), error);
}

}  // namespace quorva
