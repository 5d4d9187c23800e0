// The small files of the program itself: sign-in, queues, records. Writes are atomic (temporary file, fsync,
// rename): each is there whole or not at all, whatever happens while it is written, and only its owner may
// read it. All of these throw Error with the system's reason.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <system_error>

namespace quorva {

// Puts the file in place of an older one once all of it is safe on disk. Makes missing folders.
void write_file(const std::filesystem::path& file, std::string_view content);

// Nothing when there is no such file.
std::optional<std::string> read_file(const std::filesystem::path& file);

void remove_file(const std::filesystem::path& file);  // Fine when there is none.

// For a file that cannot be understood: renames it, so that a new one can be written and nothing is lost.
// Answers its new place.
std::filesystem::path keep_aside(const std::filesystem::path& file);

// To an open file, behind what was written before.
[[nodiscard]] std::error_code write_all(int file, std::string_view content);

std::filesystem::path folder_of(const std::filesystem::path& file);  // "." for a bare name.

// Until new names in the folder are safe on the disk. Without this
// they may be forgotten when the power fails.
[[nodiscard]] std::error_code flush_folder(const std::filesystem::path& folder);

}  // namespace quorva
