// Puts a newer release in the place of the running one. It is unpacked and flushed beside the program's
// folder, and one rename (RENAME_EXCHANGE) swaps the two: whenever the program is killed, the old or the new
// one is there, whole, and program and service never differ.
#pragma once

#include <filesystem>
#include <string>

#include "base/task.h"
#include "bridge/events.h"

namespace quorva::update {

struct UpdateProgress {
  std::string event;  // "Started", "Progress", "Finished"; "Waiting" while files keep the restart waiting.
  static const json::Record record;
};
inline constexpr Event<UpdateProgress> kUpdateProgress{"update-progress"};

// Throws Error; the program is then as it was.
void download_and_install(const std::filesystem::path& program, const Run& run);

// For the next start: the old release, or the half of a new one.
void remove_leftovers(const std::filesystem::path& program);

}  // namespace quorva::update
