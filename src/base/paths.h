// What can be said about a path from its text alone; nothing here touches the disk.
//
// A text that begins with "/" is a path of this system: only "/" separates, every other byte belongs to a
// name, and the stored forms leave it as it is. All other texts are read by the rules of Windows, where "\"
// and "/" both separate and a drive ("C:") or a share ("\\server\share") stands in front: so are paths that
// other computers stored, and the folders that people and models write.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace quorva {

namespace kg_path {
// The one form in which tables name a file, however its path was written: "\\?\C:\a" and "C:/a" give "c:/a".
std::string key(std::string_view path);
}  // namespace kg_path

// The form in which the history keeps paths: "\\?\C:\a" and "C:/a" give "C:\a".
std::string strip_verbatim_prefix(std::string_view path);

struct PathPart {
  enum class Kind {
    kPrefix,  // A drive or a share, as written.
    kRoot,    // "/" in a path of this system, else "\".
    kHere,    // "."; only in front of a relative path, elsewhere it is left out.
    kUp,      // ".."
    kName,
  };
  Kind kind;
  std::string_view text;

  bool operator==(const PathPart&) const = default;
};

// Runs of separators and one at the end make no empty parts.
std::vector<PathPart> path_parts(std::string_view path);

// The name of the file or folder itself; nothing for a root, a drive or a path that ends in "..".
std::optional<std::string_view> last_name(std::string_view path);

// What the search by name finds a file under: its last name, or the whole path when it has none.
std::string_view search_name(std::string_view path);

// The folders above it that have a name, nearest first, at most 64: "/a/b", "/a" for "/a/b/c". Each is the
// front of the path's text, which goes on with a separator.
std::vector<std::string_view> folder_ancestors(std::string_view path);

// Whether it is that folder or lies below it, by whole names and in the same letter case: "/a/Docs2" is not
// within "/a/Docs". A ".." is not resolved.
bool is_within(std::string_view path, std::string_view folder);

}  // namespace quorva
