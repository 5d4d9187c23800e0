#include "app/service_choice.h"

#include "account/team_policy.h"
#include "base/error.h"
#include "base/log.h"
#include "base/text.h"
#include "net/endpoints.h"
#include "net/url.h"
#include "os/file_store.h"
#include "os/folders.h"

namespace quorva {
namespace {

std::optional<std::string> read_line(const std::filesystem::path& file) {
  std::error_code unknown;
  if (!std::filesystem::exists(file, unknown)) return std::nullopt;
  try {
    return std::string(trim(read_file(file).value_or("")));
  } catch (const Error& error) {
    throw Error(kChoiceUnreadable, {{"file", file.string()}, {"cause", error.sentence()}});
  }
}

void read_choice() {
  const std::filesystem::path file = private_folder() / "service_address";
  const auto line = read_line(file);
  if (!line) return;
  const auto address = safe_origin(*line);
  if (address) return choose_shared_service(*address);
  throw Error(line->starts_with("https://") ? kMoreThanHost : kUnsafeService, {{"file", file.string()}});
}

// The note is written last: after a kill in between, the next start signs out again.
void sign_out_of_earlier_service() {
  const std::filesystem::path note = private_folder() / "last_service";
  const auto earlier = read_line(note);
  if (earlier.value_or("") == which_service()) return;
  if (earlier || is_service_shared()) {
    log_info("The service is another than at the last start: signing out");
    remove_file(private_folder() / "auth.json");
    forget_team_policy();
  }
  write_file(note, which_service());
}

}  // namespace

void take_up_service_choice() {
  if (!is_service_elsewhere()) read_choice();
  sign_out_of_earlier_service();
}

}  // namespace quorva
