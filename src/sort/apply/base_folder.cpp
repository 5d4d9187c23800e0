#include "sort/apply/base_folder.h"

#include <fmt/format.h>

#include <string_view>

#include "files/paths/protected_folders.h"
#include "os/file_facts.h"
#include "os/system_error.h"
#include "sort/apply/apply_error.h"

namespace quorva {
namespace fs = std::filesystem;

fs::path check_base_folder(const fs::path& folder, const char* refusal) {
  const auto facts = file_facts_behind_links(folder);
  if (!facts) throw apply_error(apply_error_from_io(last_error(), folder, "stat"));
  if (facts->kind != FileKind::kFolder) {
    throw apply_error(
        ApplyNotFound{fmt::format("Base path is not a directory: {}", folder.native()), folder.native()});
  }

  std::error_code error;
  fs::path real = fs::canonical(folder, error);
  if (error) throw apply_error(apply_error_from_io(error, folder, "stat"));
  for (const fs::path& place : {folder, real}) {
    if (const auto reason = classify_protected_folder(place)) {
      throw apply_error(
          ApplyNotFound{fmt::format(fmt::runtime(refusal), folder.native(), reason->text), folder.native()});
    }
  }
  return real;
}

}  // namespace quorva
