/*
 * Turns the folders and names of a plan into relative paths, and finds the files on disk that its
 * rows mean. A target folder is cut into parts, and only those that count as names are joined
 * again, without drive or root. resolve_source_path() tries a row's references in turn by way of a
 * FileNameIndex, which holds the shared state: the sorted folder as given and with links resolved,
 * the result of one scan made on demand, and the folders judged so far. Whatever it reports as
 * found has passed find_inside(), so it lies in the sorted folder and is spelled with the path
 * that was given for it.
 */
#include "sort/plan/folder_paths.h"

#include <algorithm>
#include <set>
#include <span>
#include <system_error>
#include <utility>

#include "base/log.h"
#include "base/paths.h"
#include "base/text.h"
#include "files/paths/file_names.h"
#include "files/read/folder_scan.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;

bool same_folder_name(std::string_view one, std::string_view other) {
  return one == other || to_lower(one) == to_lower(other);
}

std::vector<std::string> names_of_path(std::string_view path) {
  std::vector<std::string> names;
  for (const PathPart& part : path_parts(path)) {
    if (part.kind == PathPart::Kind::kName) names.emplace_back(part.text);
  }
  return names;
}

// Both slashes separate in a folder that somebody wrote.
std::vector<std::string> names_of_target(std::string_view target) {
  std::string text(target);
  std::erase(text, '\0');  // The system would cut a name there, and "..\0x" would lead up.
  // "C:\a" has a drive in front, and "a:b" is a name.
  if (text.size() > 2 && text[1] == ':' && text[2] != '/' && text[2] != '\\') text.insert(0, 1, '/');
  // The first character picks the separator, so that path_parts() meets only one kind: "/A\B"
  // becomes "/A/B", and "A/B\C" becomes "A\B\C".
  return names_of_path(text.starts_with('/') ? replace_each(text, '\\', '/') : replace_each(text, '/', '\\'));
}

bool has(std::string_view text, char c) {
  return text.find(c) != std::string_view::npos;
}

fs::path join(std::span<const std::string> names) {
  fs::path path;
  for (const std::string& name : names) path /= name;
  return path;
}

// How many names in front of the target say again where the sorted folder lies.
size_t repeated_names(const std::vector<std::string>& root, const std::vector<std::string>& target) {
  // The longest overlap has to be tried first. With the root "/a/a" and the target "a/a/b" it is 2
  // and leaves "b"; counting upwards would stop at 1 and leave "a/b".
  for (size_t count = std::min(root.size(), target.size()); count > 0; --count) {
    if (std::equal(root.end() - count, root.end(), target.begin(), same_folder_name)) return count;
  }
  return 0;
}

std::string folder_key(std::string_view folder) {
  const std::string text = replace_each(folder, '\\', '/');
  // Spaces go before slashes, or a space at the end would hide the slash in front of it: " /A\B/ "
  // gives "a/b".
  return to_lower(without_outer_slashes(trim(text)));
}

const std::vector<fs::path>& files_at(const std::map<std::string, std::vector<fs::path>>& files,
                                      const std::string& key) {
  // Callers get a reference, so the answer for an unknown key must outlive the call.
  static const std::vector<fs::path> none;
  const auto found = files.find(key);
  return found == files.end() ? none : found->second;
}

}  // namespace

bool has_unreadable_part(std::string_view path) {
  return to_valid_utf8(path).find("\uFFFD") != std::string::npos;
}

std::string_view without_outer_slashes(std::string_view folder) {
  while (folder.starts_with('/')) folder.remove_prefix(1);
  while (folder.ends_with('/')) folder.remove_suffix(1);
  return folder;
}

bool same_name_ignoring_slashes(std::string_view one, std::string_view other) {
  const std::string key = folder_key(one);
  return !key.empty() && key == folder_key(other);
}

bool is_path_under(std::string_view parent, std::string_view child) {
  const std::string above = folder_key(parent);
  // The added slash keeps "Ab" from lying under "A", and a folder from lying under itself.
  return !above.empty() && folder_key(child).starts_with(above + "/");
}

std::vector<std::string> folder_paths_with_ancestors(std::span<const std::string> folders) {
  std::set<std::string> paths;
  for (const std::string& folder : folders) {
    const std::string_view path = without_outer_slashes(folder);
    // Each slash ends one ancestor: "A/B/C" gives "A" and "A/B" here, and the whole path is added
    // after the loop. The set drops repeats and puts a folder before those below it.
    for (size_t end = path.find('/'); end != std::string_view::npos; end = path.find('/', end + 1))
      paths.emplace(path.substr(0, end));
    if (!path.empty()) paths.emplace(path);
  }
  return {paths.begin(), paths.end()};
}

fs::path sanitize_target_folder(const fs::path& root, std::string_view target) {
  const std::vector<std::string> names = names_of_target(target);
  return join(std::span(names).subspan(repeated_names(names_of_path(root.native()), names)));
}

fs::path plain_target_folder(std::string_view target) {
  return join(names_of_target(target));
}

std::string planned_name(const std::optional<std::string>& rename, const std::string& current_name) {
  if (!rename || rename->empty() || *rename == current_name) return current_name;
  // Takes the last name alone: "Old/b.pdf" gives "b.pdf". When that is the name the file has
  // already, it is returned as it stands.
  const std::string name = plain_target_folder(*rename).filename();
  return name == current_name ? name : build_renamed_file_name(name, current_name);
}

std::string with_plain_slashes(std::string_view file) {
  const std::vector<PathPart> parts = path_parts(file);
  if (!parts.empty() && parts.front().kind == PathPart::Kind::kPrefix) {
    file.remove_prefix(parts.front().text.size());
  }
  return replace_each(file, '\\', '/');
}

FileNameIndex::FileNameIndex(fs::path root) : root_(std::move(root)) {
  std::error_code missing;
  // On failure this is an empty path and not an exception; find_folder_inside() then accepts no
  // folder.
  real_root_ = fs::canonical(root_, missing);
}

void FileNameIndex::look() {
  if (has_looked_) return;
  has_looked_ = true;
  WalkErrorSummary errors;  // What can't be read holds nothing that a row could mean.
  ScanOptions whole_depth;
  whole_depth.max_depth = UINT32_MAX;
  scan_folder(root_, whole_depth, errors, [&](const WalkEntry& file) {
    // The key is the name's exact bytes. In unreadable_ it is the whole path after conversion, so
    // a bad name in a folder above counts too, and two files can share one key.
    by_name_[std::string(file.name())].push_back(file.path);
    std::string shown = to_valid_utf8(file.path.native());
    if (has_unreadable_part(shown)) unreadable_[std::move(shown)].push_back(file.path);
  });
}

const std::vector<fs::path>& FileNameIndex::files_named(const std::string& name) {
  look();
  return files_at(by_name_, name);
}

const std::vector<fs::path>& FileNameIndex::files_shown_as(const std::string& path) {
  // Every key of unreadable_ has such a part, so other paths are answered without the cost of a
  // scan.
  if (has_unreadable_part(path)) look();
  return files_at(unreadable_, path);
}

std::optional<fs::path> FileNameIndex::find_inside(const fs::path& file) {
  std::error_code error;
  // A null byte would end the path early for the system, and another file would be checked than
  // the one answered. symlink_status() does not follow the last part, so a link is turned down
  // here, as is a file that is missing.
  if (has(file.native(), '\0') || !fs::is_regular_file(fs::symlink_status(file, error))) return std::nullopt;
  const auto& folder = find_folder_inside(file.parent_path());
  if (folder) return *folder / file.filename();
  log_warn("Ignoring a source file outside the sorted folder");
  return std::nullopt;
}

const std::optional<fs::path>& FileNameIndex::find_folder_inside(const fs::path& folder) {
  // The new entry starts out empty, so a folder that fails is remembered as well and not resolved
  // again. References to elements stay valid when an unordered_map grows.
  const auto [known, is_new] = folders_.try_emplace(folder);
  if (!is_new) return known->second;
  std::error_code error;
  const fs::path real = fs::canonical(folder, error);
  if (!error && !real_root_.empty() && is_within(real.native(), real_root_.native())) {
    // Puts the given root back in front: if "/data" links to "/mnt/d", the folder "/data/in"
    // resolves to "/mnt/d/in", has "in" below the real root and is answered as "/data/in".
    known->second = real == real_root_ ? root_ : root_ / real.lexically_relative(real_root_);
  }
  return known->second;
}

SourceLookup resolve_source_path(const std::string& file, const std::optional<std::string>& source_path,
                                 FileNameIndex& files) {
  if (source_path) {
    const std::vector<fs::path>& alike = files.files_shown_as(*source_path);
    if (alike.size() > 1) return {std::nullopt, alike};
    auto found = files.find_inside(alike.empty() ? fs::path(*source_path) : alike.front());
    // One that is gone is gone: a namesake in another folder is another file.
    if (found || is_within(*source_path, files.root().native())) return {std::move(found), {}};
  }
  // Joining an absolute path replaces the root, so `file` may be a whole path too; find_inside()
  // still checks where it lies.
  if (auto found = files.find_inside(files.root() / file)) return {std::move(found), {}};
  if (!has(file, '/')) {
    const std::vector<fs::path>& same_name = files.files_named(file);
    if (same_name.size() == 1) return {files.find_inside(same_name.front()), {}};  // It may have moved since.
    if (!same_name.empty()) return {std::nullopt, same_name};
  }
  const std::string plain = with_plain_slashes(file);
  // Tries once more with "in\a.txt" read as "in/a.txt", after the literal spelling has failed. The
  // source path has had its turn and is left out. The recursion ends when the conversion changes
  // nothing.
  return plain == file ? SourceLookup{} : resolve_source_path(plain, std::nullopt, files);
}

}  // namespace quorva
