// The paths in a plan: where a planned folder lies, and which file a row means.
//
// People and models write folders with "/" or "\", with a drive in front, or with the path of the sorted
// folder repeated. What comes out of here always lies in the sorted folder.
#pragma once

#include <filesystem>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace quorva {

// On its way through the pages a name that is not valid UTF-8 loses its bytes: U+FFFD stands in their place.
bool has_unreadable_part(std::string_view path);

std::string_view without_outer_slashes(std::string_view folder);

// The sorted folder itself, in the answers of models. Without any folder a file stays where it is.
inline constexpr std::string_view kTopFolder = ".";

// Whether it is the same folder, or one below it, whatever the slashes and the letter case. The sorted folder
// itself, which has no name, is neither.
bool same_name_ignoring_slashes(std::string_view one, std::string_view other);
bool is_path_under(std::string_view parent, std::string_view child);

// The folders and all above them, each once: "A/B" gives "A" and "A/B".
std::vector<std::string> folder_paths_with_ancestors(std::span<const std::string> folders);

// The planned folder as a path below the sorted one; empty when that folder itself is meant. Names in front
// that only repeat the end of the sorted folder's path are left out: "Downloads/Invoices" is "Invoices" in
// "/home/t/Downloads".
std::filesystem::path sanitize_target_folder(const std::filesystem::path& root, std::string_view target);
// The same with such names kept.
std::filesystem::path plain_target_folder(std::string_view target);

// The name that a file gets when the plan calls it `rename`. Only the last part of that counts, and the file
// keeps its extension, which models forget. Its own name when the plan has no other.
std::string planned_name(const std::optional<std::string>& rename, const std::string& current_name);

// A file's path as other systems write it: "C:\in\a.txt" gives "/in/a.txt". For references to a file that fit
// nothing as they stand, because here "\" may belong to a name.
std::string with_plain_slashes(std::string_view file);

// Where files of a name lie in the sorted folder, among those that a scan shows. Looks when it is first
// asked, and only then. Throws what scan_folder() does.
class FileNameIndex {
 public:
  explicit FileNameIndex(std::filesystem::path root);

  const std::filesystem::path& root() const { return root_; }
  const std::vector<std::filesystem::path>& files_named(const std::string& name);
  // Pages see U+FFFD where a name is no text, so that several files may have one path there. Answers none for
  // other paths.
  const std::vector<std::filesystem::path>& files_shown_as(const std::string& path);
  // The file under the sorted folder's path as it was given, or nothing when it is no regular file inside
  // that folder. Links on the way are followed, the file itself is none.
  std::optional<std::filesystem::path> find_inside(const std::filesystem::path& file);

 private:
  using Files = std::map<std::string, std::vector<std::filesystem::path>>;
  void look();
  const std::optional<std::filesystem::path>& find_folder_inside(const std::filesystem::path& folder);

  std::filesystem::path root_;
  std::filesystem::path real_root_;
  std::unordered_map<std::string, std::optional<std::filesystem::path>>
      folders_;  // As they were found inside.
  bool has_looked_ = false;
  Files by_name_;
  Files unreadable_;  // By the paths that pages see.
};

struct SourceLookup {
  std::optional<std::filesystem::path> found;
  std::vector<std::filesystem::path> ambiguous;  // Or else all files that could be meant.
};

// The file that a row of a plan means: the one at its source path, or else the one that `file` names. A bare
// name that fits two files is never guessed.
SourceLookup resolve_source_path(const std::string& file, const std::optional<std::string>& source_path,
                                 FileNameIndex& files);

}  // namespace quorva
