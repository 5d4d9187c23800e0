// Puts one of the person's files somewhere else. Whatever happens on the way, it lies whole at its old place
// or whole at its new one, and nothing else is replaced. If the program dies while a file goes to another
// volume, there may be two equal ones; `clean_up_unfinished_move` then takes the new one away.
//
// Only history/ledger_run calls this: nothing moves that History doesn't know.
//
//   while (const auto target = claim_destination_name(file, wanted)) {
//     ...                                                         // The ledger keeps `target`.
//     const std::error_code error = move_file_with_retry(file, *target, run);
//     if (error != std::errc::file_exists) return error;          // Else somebody took the name meanwhile.
//   }
#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <system_error>

#include "base/clock.h"
#include "base/phrase.h"
#include "base/task.h"
#include "os/file_facts.h"

namespace quorva {

// Whether two paths lead to one and the same file: through a linked folder, or in another letter case on a
// volume that ignores it. Two hard links are two files.
bool same_file_path(const std::filesystem::path& one, const std::filesystem::path& other);

inline constexpr Phrase kNoFreeName{"files.no_free_name", "no free name was found for {file}",
                                    Fixed("could not find a free name for {file} after {tries} attempts")};

// The name that a file can have there: the wanted one, else "name (1).pdf" and so on. Nothing when it lies
// there already. The name isn't kept for anybody: the move finds out whether it is still free. `is_promised`
// tells names that other files will get before this one moves. Whoever asks for many files keeps the
// `last_number` of each wanted name, and gets those behind it. Throws Error when all names are taken.
std::optional<std::filesystem::path> claim_destination_name(
    const std::filesystem::path& source, const std::filesystem::path& destination,
    const std::function<bool(const std::filesystem::path&)>& is_promised = {}, int* last_number = nullptr);

// The same where more is known than the disk tells, as before a plan is carried out.
std::optional<std::filesystem::path> find_free_name(
    const std::filesystem::path& source, const std::filesystem::path& destination,
    const std::function<bool(const std::filesystem::path&)>& is_free, int* last_number = nullptr);

// Moves a file, or a folder within its volume, to a free name: `file_exists` when it isn't free. A file that
// another program uses gets a retry for a second. A stop ends a long copy: `operation_canceled`. Whoever has
// just looked at the source tells what was `seen`.
[[nodiscard]] std::error_code move_file_with_retry(const std::filesystem::path& source,
                                                   const std::filesystem::path& destination,
                                                   const Run& run = {},
                                                   const std::optional<FileFacts>& seen = {});

// The same for a file that shall take the place of another one, in one step. Folders are never replaced.
[[nodiscard]] std::error_code replace_file_with_retry(const std::filesystem::path& source,
                                                      const std::filesystem::path& destination,
                                                      const Run& run = {});

// For the first start after the program died, when the file still lies at its source: takes away what the
// move had made at its destination. What isn't the same, byte for byte and in its time, or was there before
// the move was planned, belongs to the person and stays.
[[nodiscard]] std::error_code clean_up_unfinished_move(const std::filesystem::path& source,
                                                       const std::filesystem::path& destination,
                                                       WallTime planned);

}  // namespace quorva
