// Which folders and files the program leaves alone when it looks for something to sort, to move or to read:
// told by their names. "Any case" means that the case of ASCII letters doesn't count.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include "base/phrase.h"

namespace quorva {

// --- Names ---

// Where exact copies are set aside: "_Duplicates", any case.
bool is_duplicates_folder_name(std::string_view name);
inline constexpr std::string_view kUploadedFolder = "Quorva Uploaded";  // Where files go that Clio has.
// One of these two, any case. Only what fills it and the undo move files into it or out of it.
bool is_reserved_folder_name(std::string_view name);
// A folder that a desktop shows as one item: "Photos.photoslibrary". Never with an "@" in it, because
// "ann@example.app" is a person.
bool is_package_extension(std::string_view name);
// The same, or a library that is known by its whole name: "Photo Booth Library".
bool is_app_library_name(std::string_view name);
// What systems and tools keep for themselves: "node_modules", "$RECYCLE.BIN".
bool is_protected_system_folder(std::string_view name);
// Where programs and games are installed, or the parts of one: "steamapps", "venv".
bool is_program_folder_name(std::string_view name);
// Where files were put by a clean-up: "_Old files".
bool is_set_aside_folder_name(std::string_view name);
// What makes its folder a checkout: ".git"
bool is_checkout_mark(std::string_view name);

// "Thumbs.db", "~$budget.xlsx"
bool is_system_junk_file(std::string_view name);
// A download that isn't finished: "film.mp4.part"
bool is_hidden_or_junk_name(std::string_view name);
// Where there is one, a program lives: "engine.so"
bool is_program_library_file(std::string_view name);
// The heart of a photo collection: "Holidays.lrcat"
bool is_catalog_database_file(std::string_view name);

// --- Paths, by their text alone ---

// Any part of the path counts, also the last.
bool path_is_in_reserved_folder(std::string_view path);
// Whether the folder or one above it is a package, or a library that an app keeps as one item.
bool is_app_library_folder(const std::filesystem::path& path);
bool has_program_folder_component(const std::filesystem::path& path);

// --- Folders on the disk ---

// The same, also for the place to which links lead.
bool path_has_program_folder(const std::filesystem::path& path);

// A working copy of git, Mercurial or Subversion. Whoever works in one wants its files to stay together.
bool is_checkout(const std::filesystem::path& folder);

inline constexpr Phrase kFolderGone{"folder.gone", "There is no folder {folder}.",
                                    Fixed("Directory does not exist: {folder}")};
inline constexpr Phrase kIsNoFolder{"folder.is_none", "{folder} is not a folder.",
                                    Fixed("Path is not a directory: {folder}")};

// Throws one of these where there is nothing, or no folder. A link to one is fine.
void check_folder_exists(const std::filesystem::path& folder);

inline constexpr Phrase kPackageFolder{"protected.package", "a package or library folder"};

// How a search for files to move refuses a folder. Each gets its name as `folder`. The folder may be a link,
// as "Documents" often is to a second disk.
struct ScanRefusals {
  Phrase not_found;
  Phrase is_protected;  // Gets what the folder is as `reason`.
  Phrase inside_duplicates;
};
void check_scan_root(const std::filesystem::path& folder, const ScanRefusals& refusals);  // Throws them.

// What such a search does with a folder that it meets.
enum class WalkFolder {
  kEnter,
  kSkip,
  kSkipPackage,  // Skipped, and the person hears how many there were.
};
WalkFolder classify_walk_folder(const std::filesystem::path& folder);

// Whether a folder above the file is reserved. Of a file in `folder` only what lies between them counts:
// whoever sorts such a folder itself means the files in it.
bool lies_in_reserved_folder(const std::filesystem::path& path, const std::filesystem::path& folder);

}  // namespace quorva
