/*
 * Checks a folder before its items are moved: it must exist, be a folder once links are followed,
 * and be unprotected both as given and as it really lies. A refusal leaves as an exception, so a
 * returned path has passed every check.
 */
#include "sort/apply/base_folder.h"

#include "files/paths/protected_folders.h"
#include "os/file_facts.h"
#include "os/system_error.h"
#include "sort/apply/apply_error.h"
#include "sort/apply/stay_reasons.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

[[noreturn]] void refuse(const fs::path& folder, const Sentence& reason) {
  throw RecordError(reason, ApplyError(ApplyNotFound{reason, folder.native()}));
}

}  // namespace

fs::path check_base_folder(const fs::path& folder, const Phrase& refusal) {
  const auto facts = file_facts_behind_links(folder);
  if (!facts) throw apply_error(apply_error_from_io(last_error(), folder, "stat"));
  if (facts->kind != FileKind::kFolder) {
    refuse(folder, {kApplyToNoFolder, {{"folder", folder.native()}}});
  }

  std::error_code error;
  fs::path real = fs::canonical(folder, error);
  if (error) throw apply_error(apply_error_from_io(error, folder, "stat"));
  // A link can hide a protected place behind another name, so either path is enough to refuse.
  for (const fs::path& place : {folder, real}) {
    if (const auto reason = classify_protected_folder(place)) {
      refuse(folder, {refusal, {{"folder", folder.native()}, {"reason", *reason}}});
    }
  }
  return real;
}

}  // namespace quorva
