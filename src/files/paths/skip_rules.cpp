/*
 * Answers whether a folder or file is to be left alone, from the text of a name or path and for a
 * few questions from the disk. Fixed tables hold the names; small tests compare one name with a
 * table, and any_name_of puts such a test to the parts of a path, so one rule serves names and
 * paths alike. On these rest check_scan_root, which refuses a folder where a search would begin,
 * and classify_walk_folder, which decides on a folder met on the way. Nothing is kept between
 * calls, so an answer from the disk holds only for that moment.
 */
#include "files/paths/skip_rules.h"

#include <fmt/format.h>
#include <sys/stat.h>

#include <algorithm>
#include <span>
#include <vector>

#include "base/error.h"
#include "base/paths.h"
#include "base/text.h"
#include "files/paths/file_names.h"
#include "files/paths/file_paths.h"
#include "files/paths/protected_folders.h"
#include "os/file_facts.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

using Names = std::span<const std::string_view>;

// Without their dot, since is_package_extension compares them with what name_extension returns.
constexpr std::string_view kPackages[] = {
    "app",        "appex",        "framework",   "bundle",        "plugin",       "kext",
    "xpc",        "prefpane",     "qlgenerator", "mdimporter",    "saver",        "component",
    "wdgt",       "pkg",          "mpkg",        "photoslibrary", "photolibrary", "migratedphotolibrary",
    "aplibrary",  "musiclibrary", "tvlibrary",   "imovielibrary", "theater",      "rcproject",
    "fcpbundle",  "fcpxmld",      "lrlibrary",   "lrdata",        "logicx",       "band",
    "rtfd",       "pages",        "numbers",     "key",           "scriv",        "mbox",
    "abbu",       "graffle",      "oo3",         "scptd",         "nib",          "dtbase2",
    "dtsparse",   "cocatalog",    "cosessiondb", "xcodeproj",     "xcworkspace",  "xcarchive",
    "playground", "dsym",         "docarchive",  "sparsebundle",  "backupbundle", "vmwarevm",
    "pvm",        "utm",
};
// Whoever adds or removes an extension has to change this number too, or the build stops here.
static_assert(std::size(kPackages) == 56);

// They have no ending that tells it.
constexpr std::string_view kLibraries[] = {"Backups.backupdb", "Photo Booth Library"};

// Whole names, compared in any case: "Build" counts, "build-2024" doesn't.
constexpr std::string_view kSystemFolders[] = {
    "node_modules", ".git",         "__pycache__",
    ".DS_Store",    "target",       "build",
    ".quorva_undo", "$RECYCLE.BIN", "System Volume Information",
    "Windows.old",  "$WINDOWS.~BT", "$WINDOWS.~WS",
    "Recovery",     "MSOCache",     "PerfLogs",
    "Config.Msi",
};

constexpr std::string_view kProgramFolders[] = {
    "steamapps",     "steamlibrary",  "steam library",         "epic games",  "gog games",    "gog galaxy",
    "riot games",    "battle.net",    "ubisoft game launcher", "ea games",    "origin games", "xboxgames",
    "windowsapps",   "program files", "program files (x86)",   "programdata", "appdata",      "node_modules",
    "site-packages", "dist-packages", "__pycache__",           "venv",
};

// Keep these in lower case: is_set_aside_folder_name lowers the name it gets and then compares
// byte for byte, so an entry with a capital would never match.
constexpr std::string_view kSetAsideFolders[] = {"_old files", "_set aside", "_large files"};

constexpr std::string_view kCheckoutMarks[] = {".git", ".hg", ".svn"};

constexpr std::string_view kJunkFiles[] = {"thumbs.db",    "desktop.ini",  "hiberfil.sys",
                                           "swapfile.sys", "pagefile.sys", "DumpStack.log.tmp"};

// With their dot, unlike the extensions below, because they are compared with the end of the whole
// name.
constexpr std::string_view kUnfinishedEndings[] = {".crdownload", ".opdownload", ".part",
                                                   ".partial",    ".download",   ".tmp"};

constexpr std::string_view kProgramLibraries[] = {"so",  "dll", "sys",  "ocx",   "drv",   "cpl",
                                                  "mui", "pyd", "node", "dylib", "jnilib"};

constexpr std::string_view kPhotoCatalogs[] = {"lrcat", "lrcat-wal", "lrcat-shm", "lrcat-journal",
                                               "cosessiondb"};

bool is_one_of(std::string_view name, Names names) {
  return std::ranges::any_of(names, [&](std::string_view one) { return equal_but_ascii_case(name, one); });
}

// Puts the test to each part of the path that is a name; parts of another kind don't count. It
// reads the text alone, so the path needn't exist and links in it aren't followed.
bool any_name_of(std::string_view path, bool (*is_it)(std::string_view)) {
  const std::vector<PathPart> parts = path_parts(path);
  return std::ranges::any_of(
      parts, [&](const PathPart& part) { return part.kind == PathPart::Kind::kName && is_it(part.text); });
}

// lstat looks at the entry itself, so a link counts even when its target is gone. Other failures,
// such as a folder that may not be searched, also read as "not there".
bool exists_itself(const fs::path& path) {
  struct stat facts {};
  return lstat(path.c_str(), &facts) == 0;
}

}  // namespace

bool is_duplicates_folder_name(std::string_view name) {
  return equal_but_ascii_case(name, "_Duplicates");
}

bool is_reserved_folder_name(std::string_view name) {
  return is_duplicates_folder_name(name) || equal_but_ascii_case(name, kUploadedFolder);
}

// An "@" anywhere in the name rules it out, whatever the extension.
bool is_package_extension(std::string_view name) {
  return name.find('@') == std::string_view::npos && is_one_of(name_extension(name), kPackages);
}

bool is_app_library_name(std::string_view name) {
  return is_package_extension(name) || is_one_of(name, kLibraries);
}

bool is_protected_system_folder(std::string_view name) {
  return is_one_of(name, kSystemFolders);
}

bool is_program_folder_name(std::string_view name) {
  return is_one_of(name, kProgramFolders);
}

bool is_set_aside_folder_name(std::string_view name) {
  const std::string lower = to_lower(name);
  return std::ranges::find(kSetAsideFolders, lower) != std::end(kSetAsideFolders);
}

// Case counts here, unlike in the tests that use is_one_of: ".GIT" is no mark.
bool is_checkout_mark(std::string_view name) {
  return std::ranges::find(kCheckoutMarks, name) != std::end(kCheckoutMarks);
}

bool is_system_junk_file(std::string_view name) {
  return name.starts_with("~$") || is_one_of(name, kJunkFiles);
}

// The name must be longer than the ending. This keeps the subtraction from going below zero, and
// ".part" alone doesn't count. "film.mp4.part" has 13 bytes; less 5 for ".part" that leaves
// position 8, from where the two are compared.
bool is_hidden_or_junk_name(std::string_view name) {
  return std::ranges::any_of(kUnfinishedEndings, [&](std::string_view ending) {
    return name.size() > ending.size() &&
           equal_but_ascii_case(name.substr(name.size() - ending.size()), ending);
  });
}

bool is_program_library_file(std::string_view name) {
  return is_one_of(name_extension(name), kProgramLibraries);
}

bool is_catalog_database_file(std::string_view name) {
  return is_one_of(name_extension(name), kPhotoCatalogs);
}

bool path_is_in_reserved_folder(std::string_view path) {
  return any_name_of(path, is_reserved_folder_name);
}

bool is_app_library_folder(const fs::path& path) {
  return any_name_of(path.native(), is_app_library_name);
}

bool has_program_folder_component(const fs::path& path) {
  return any_name_of(path.native(), is_program_folder_name);
}

// The text is tried first; links are resolved only when it tells nothing.
bool path_has_program_folder(const fs::path& path) {
  return has_program_folder_component(path) || has_program_folder_component(resolve_links(path));
}

bool is_checkout(const fs::path& folder) {
  return std::ranges::any_of(kCheckoutMarks,
                             [&](std::string_view mark) { return exists_itself(folder / mark); });
}

void check_folder_exists(const fs::path& folder) {
  const auto facts = file_facts_behind_links(folder);
  if (!facts) throw Error(kFolderGone, {{"folder", folder.native()}});
  if (facts->kind != FileKind::kFolder) throw Error(kIsNoFolder, {{"folder", folder.native()}});
}

// Existence comes first, then protected places, duplicates and packages. The first that applies
// decides which refusal is thrown.
void check_scan_root(const fs::path& folder, const ScanRefusals& refusals) {
  const Fact name{"folder", folder.filename().native()};
  const auto facts = file_facts_behind_links(folder);
  if (!facts || facts->kind != FileKind::kFolder) throw Error(refusals.not_found, {name});
  // Both the path as given and the place it leads to are tested, so a link "Docs" to
  // "/data/_Duplicates/old" is refused although its own path shows nothing.
  const fs::path places[] = {folder, resolve_links(folder)};
  for (const fs::path& place : places) {
    if (const auto reason = classify_protected_folder(place))
      throw Error(refusals.is_protected, {name, {"reason", *reason}});
  }
  const auto holds_copies = [](const fs::path& place) {
    return any_name_of(place.native(), is_duplicates_folder_name);
  };
  if (std::ranges::any_of(places, holds_copies)) throw Error(refusals.inside_duplicates, {name});
  if (std::ranges::any_of(places, is_app_library_folder))
    throw Error(refusals.is_protected, {name, {"reason", kPackageFolder}});
}

// The tests of the bare name come first: a folder they catch isn't reported as a package, and the
// disk isn't asked for checkout marks. So a folder "Code" that holds ".git" gives kSkipPackage,
// but "node_modules" gives kSkip even if it holds one.
WalkFolder classify_walk_folder(const fs::path& folder) {
  const std::string name = folder.filename();
  if (name.starts_with('.') || is_protected_system_folder(name) || is_hidden_or_junk_name(name) ||
      is_reserved_folder_name(name)) {
    return WalkFolder::kSkip;
  }
  const bool is_whole = classify_protected_folder(folder) || is_app_library_name(name) || is_checkout(folder);
  return is_whole ? WalkFolder::kSkipPackage : WalkFolder::kEnter;
}

// For "/d/_Duplicates/a/b.txt" and the folder "/d/_Duplicates" only "/a" is left to test, so the
// answer is no; with the folder "/d" it is "/_Duplicates/a", so yes. The file's own name is cut
// off and never counts. A path that doesn't lie under the folder is tested from its root.
bool lies_in_reserved_folder(const fs::path& path, const fs::path& folder) {
  const fs::path from_there = relative_path_under(path, folder).value_or(path);
  return path_is_in_reserved_folder(("/" / from_there.parent_path()).native());
}

}  // namespace quorva
