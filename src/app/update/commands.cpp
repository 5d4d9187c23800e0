/*
 * Connects the pages with the update code: one quick command tells whether this copy can update
 * itself, and three tasks look for a release, install it and restart. Installing leaves the
 * running program alone, so the restart is a command of its own, which first waits for file
 * operations to end.
 */
#include "app/update/commands.h"

#include "app/update/install.h"
#include "app/update/manifest.h"
#include "app/update/phrases.h"
#include "files/move/running_operations.h"

namespace quorva::update {
namespace {

constexpr std::chrono::milliseconds kLookAgain{200};

struct UpdateOffer {
  std::string version;
  std::string current_version;
  std::optional<std::string> body;
  std::optional<std::string> date;
  static const json::Record record;
};
const json::Record UpdateOffer::record{
    "UpdateOffer",
    json::field("version", &UpdateOffer::version),
    json::field("currentVersion", &UpdateOffer::current_version),
    json::field("body", &UpdateOffer::body),
    json::field("date", &UpdateOffer::date),
};

std::optional<UpdateOffer> check_for_update(const std::filesystem::path& program, const Run& run) {
  const std::optional<Release> release = release_of(program);
  // A program that belongs to no release gets the same answer as one that is up to date.
  const std::optional<Manifest> newer = release ? ask_for_newer(*release, run) : std::nullopt;
  if (!newer) return std::nullopt;
  return UpdateOffer{newer->version, QUORVA_VERSION, newer->notes, newer->date};
}

// Until what is returned goes, none begins to move.
std::shared_ptr<void> wait_while_files_move(const Run& run) {
  std::shared_ptr<void> closed = close_for_file_operations();
  // Reported once, before the first wait, and only when there is something to wait for.
  if (!closed) report(run, kUpdateProgress, {"Waiting"});
  for (; !closed; closed = close_for_file_operations()) {
    // A stop during the wait ends the task before restart is called.
    if (!run.wait_for(kLookAgain)) throw Stopped();
  }
  return closed;
}

}  // namespace

void add_commands(CommandTable& table, const std::filesystem::path& program, std::function<void()> restart) {
  table.event(kUpdateProgress);
  table.phrases({std::begin(kPhrases), std::end(kPhrases)});
  table.quick("can_self_update", {}, [program] { return check_self_update(program); });
  table.task("plugin:updater|check", {""}, [program](Run run) { return check_for_update(program, run); });
  table.task("plugin:updater|download_and_install", {""},
             [program](Run run) { download_and_install(program, run); });
  table.task("relaunch_for_update", {""}, [restart](Run run) {
    // Keep this in a variable: dropped before restart runs, it would let a new move begin in
    // between.
    const auto closed = wait_while_files_move(run);
    restart();
  });
}

}  // namespace quorva::update
