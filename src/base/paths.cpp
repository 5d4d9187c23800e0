/*
 * Cuts the text of a path into parts and answers questions from them. path_parts() finds the drive
 * or share, then the root, and leaves the names behind them to add_names(). last_name() and
 * is_within() have a shorter way for paths of this system, which must agree with what the parts
 * would say. Parts and names are views into the caller's text, except for the root, which is a
 * constant; so that text must outlive them.
 */
#include "base/paths.h"

#include <algorithm>

namespace quorva {
namespace {

using Kind = PathPart::Kind;

constexpr std::string_view kVerbatim = R"(\\?\)";
constexpr std::string_view kVerbatimShare = R"(\\?\UNC\)";
constexpr size_t kMostAncestors = 64;

bool is_native(std::string_view path) {
  return path.starts_with('/');
}

bool is_letter(char c) {
  return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z');
}

// Where the next separator stands, from `begin` on; the end of the path when there is none.
size_t end_of_name(std::string_view path, size_t begin, std::string_view separators) {
  return std::min(path.find_first_of(separators, begin), path.size());
}

// The length of "server\share" from `begin` on; 0 when one of them is missing.
size_t share_length(std::string_view path, size_t begin, std::string_view separators) {
  const size_t server = end_of_name(path, begin, separators);
  if (server == begin || server == path.size()) return 0;
  // For "server\share\a" this finds 12, the end of "share". With nothing behind "server\" it finds
  // the place where it began, and the share counts as missing.
  const size_t share = end_of_name(path, server + 1, separators);
  return share == server + 1 ? 0 : share - begin;
}

size_t prefix_length(std::string_view path, std::string_view separators) {
  // This test must come before the one for kVerbatim, which fits these paths too and would end the
  // prefix behind "UNC".
  if (path.starts_with(kVerbatimShare)) {
    return kVerbatimShare.size() + share_length(path, kVerbatimShare.size(), separators);
  }
  if (path.starts_with(kVerbatim)) return end_of_name(path, kVerbatim.size(), separators);
  if (path.size() >= 2 && path.substr(0, 2).find_first_not_of(separators) == std::string_view::npos) {
    const size_t share = share_length(path, 2, separators);
    return share ? 2 + share : 0;
  }
  return path.size() >= 2 && path[1] == ':' && is_letter(path[0]) ? 2 : 0;
}

void add_names(std::vector<PathPart>& parts, std::string_view path, size_t begin,
               std::string_view separators) {
  // A "." counts only as the very first name with no root before it: ".\a\.\b" gives ".", "a",
  // "b". It also stays behind a drive alone, as in "C:.\a".
  bool first_of_relative = parts.empty() || parts.back().kind != Kind::kRoot;
  while (begin < path.size()) {
    const size_t end = end_of_name(path, begin, separators);
    const std::string_view name = path.substr(begin, end - begin);
    if (name == "..") {
      parts.push_back({Kind::kUp, name});
    } else if (name == ".") {
      if (first_of_relative) parts.push_back({Kind::kHere, name});
    } else if (!name.empty()) {
      parts.push_back({Kind::kName, name});
    }
    first_of_relative = false;
    begin = end + 1;
  }
}

// Takes the first name off a native path. Empty at its end.
std::string_view take_name(std::string_view& path) {
  // Skips runs of "/" and each ".", as add_names() does for a path with a root.
  for (;;) {
    path.remove_prefix(std::min(path.find_first_not_of('/'), path.size()));
    const std::string_view name = path.substr(0, path.find('/'));
    path.remove_prefix(name.size());
    if (name != ".") return name;
  }
}

}  // namespace

std::string strip_verbatim_prefix(std::string_view path) {
  if (is_native(path)) return std::string(path);
  std::string form;
  if (path.starts_with(kVerbatimShare)) {
    form = R"(\\)" + std::string(path.substr(kVerbatimShare.size()));
  } else {
    if (path.starts_with(kVerbatim)) path.remove_prefix(kVerbatim.size());
    form = path;
  }
  std::replace(form.begin(), form.end(), '/', '\\');
  return form;
}

std::string kg_path::key(std::string_view path) {
  if (is_native(path)) return std::string(path);
  std::string key = strip_verbatim_prefix(path);
  std::replace(key.begin(), key.end(), '\\', '/');
  // Only the drive's letter changes its case: "C:/Docs" gives "c:/Docs".
  if (key.size() >= 2 && key[1] == ':' && key[0] >= 'A' && key[0] <= 'Z') key[0] += 'a' - 'A';
  return key;
}

std::vector<PathPart> path_parts(std::string_view path) {
  std::vector<PathPart> parts;
  // Enough for a path of this system: "/a/b" has two separators and three parts. Others may make
  // the list grow.
  parts.reserve(std::ranges::count(path, '/') + 1);
  if (is_native(path)) {
    parts.push_back({Kind::kRoot, "/"});
    add_names(parts, path, 1, "/");
    return parts;
  }
  // Behind the verbatim prefix "/" is part of a name.
  const std::string_view separators = path.starts_with(kVerbatim) ? R"(\)" : R"(\/)";
  const size_t prefix = prefix_length(path, separators);
  if (prefix) parts.push_back({Kind::kPrefix, path.substr(0, prefix)});
  // "C:a" lies in whatever folder that drive is at; a share has a root.
  const bool drive_alone = prefix <= 2;
  // In "C:\a" the first separator stands at 2, right behind the prefix, so there is a root; in
  // "C:a" there is none. Longer prefixes get one even when nothing follows.
  if (!drive_alone || path.find_first_of(separators, prefix) == prefix)
    parts.push_back({Kind::kRoot, R"(\)"});
  add_names(parts, path, prefix, separators);
  return parts;
}

std::optional<std::string_view> last_name(std::string_view path) {
  // Without a "/" rfind() gives npos, and adding 1 makes that 0, so the whole text is taken. A
  // path such as "/a/b/" leaves nothing here and goes on to the parts, which give "b".
  const std::string_view last = path.substr(path.rfind('/') + 1);  // Asked for thousands of files, too.
  if (is_native(path) && !last.empty() && last != "." && last != "..") return last;
  const auto parts = path_parts(path);
  if (parts.empty() || parts.back().kind != Kind::kName) return std::nullopt;
  return parts.back().text;
}

std::string_view search_name(std::string_view path) {
  return last_name(path).value_or(path);
}

std::vector<std::string_view> folder_ancestors(std::string_view path) {
  std::vector<PathPart> parts = path_parts(path);
  std::vector<std::string_view> ancestors;
  ancestors.reserve(std::min(parts.size(), kMostAncestors));
  if (!parts.empty()) parts.pop_back();
  for (; !parts.empty() && ancestors.size() < kMostAncestors; parts.pop_back()) {
    const auto& [kind, name] = parts.back();
    // The name lies within `path`, so its end tells how long the front is: in "/a/b/c" the "b"
    // ends at 4, which gives "/a/b". The text of a root lies elsewhere and must not be measured
    // this way.
    if (kind == Kind::kName) ancestors.push_back(path.substr(0, name.data() + name.size() - path.data()));
  }
  return ancestors;
}

bool is_within(std::string_view path, std::string_view folder) {
  if (is_native(path) && is_native(folder)) {  // Asked for thousands of files, so without lists of names.
    for (;;) {
      const std::string_view name = take_name(folder);
      // All names of the folder have been found in the path; for "/" that is so at once. A path
      // that ends earlier gives an empty name below, which differs.
      if (name.empty()) return true;
      if (take_name(path) != name) return false;
    }
  }
  const auto parts = path_parts(path);
  const auto above = path_parts(folder);
  // A folder without parts would otherwise hold every path. The sizes are compared first because
  // equal() reads as many parts of the path as the folder has.
  return !above.empty() && above.size() <= parts.size() &&
         std::equal(above.begin(), above.end(), parts.begin());
}

}  // namespace quorva
