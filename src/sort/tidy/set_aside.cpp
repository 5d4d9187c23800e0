/*
 * Searches a folder for files that fit a person's criteria, and later checks picked paths against
 * the same criteria. Search walks once, gathering matches, file counts by folder and signs of
 * programs. Then it drops what belongs to programs, adds up the totals and sorts the matches, in
 * that order. recheck_set_aside does not walk: it tests each given path by its name, place and
 * present facts. Both use Criteria, so they agree on what fits.
 */
#include "sort/tidy/set_aside.h"

#include <algorithm>
#include <iterator>
#include <map>
#include <set>
#include <string_view>
#include <utility>

#include "base/clock.h"
#include "base/paths.h"
#include "base/text.h"
#include "files/paths/file_names.h"
#include "files/paths/skip_rules.h"
#include "files/read/walk.h"
#include "os/file_facts.h"
#include "sort/tidy/program_folders.h"

namespace quorva {
namespace fs = std::filesystem;

const json::Record SetAsideCriteria::record{
    "SetAsideCriteria",
    json::field("modifiedBeforeMs", &SetAsideCriteria::modified_before_ms),
    json::field("largerThanBytes", &SetAsideCriteria::larger_than_bytes),
    json::field("extensions", &SetAsideCriteria::extensions),
    json::field("includeSubfolders", &SetAsideCriteria::include_subfolders).defaulted(),
    json::field("intoFolder", &SetAsideCriteria::into_folder),
};

const json::Record SetAsideMatch::record{
    "SetAsideMatch",
    json::field("path", &SetAsideMatch::path),
    json::field("relPath", &SetAsideMatch::rel_path),
    json::field("size", &SetAsideMatch::size),
    json::field("modifiedMs", &SetAsideMatch::modified_ms),
    json::field("cloudOnly", &SetAsideMatch::cloud_only),
};

const json::Record SetAsideFolder::record{
    "SetAsideFolder",
    json::field("relDir", &SetAsideFolder::rel_dir),
    json::field("files", &SetAsideFolder::files),
};

const json::Record SetAsideScanResult::record{
    "SetAsideScanResult",
    json::field("rootPath", &SetAsideScanResult::root_path),
    json::field("filesScanned", &SetAsideScanResult::files_scanned),
    json::field("filesInSubfolders", &SetAsideScanResult::files_in_subfolders),
    json::field("matches", &SetAsideScanResult::matches),
    json::field("totalMatches", &SetAsideScanResult::total_matches),
    json::field("totalBytes", &SetAsideScanResult::total_bytes),
    json::field("localBytes", &SetAsideScanResult::local_bytes),
    json::field("folders", &SetAsideScanResult::folders),
    json::field("skippedPrograms", &SetAsideScanResult::skipped_programs),
    json::field("rootLibraries", &SetAsideScanResult::root_libraries),
    json::field("skippedPackages", &SetAsideScanResult::skipped_packages),
    json::field("skippedUnreadable", &SetAsideScanResult::skipped_unreadable),
    json::field("cancelled", &SetAsideScanResult::cancelled),
    json::field("durationMs", &SetAsideScanResult::duration_ms),
};

namespace {

constexpr uint32_t kMostLevels = 10;
// Limits the list of matches, not the totals: with 6000 matches, 5000 are listed and total_matches
// stays 6000.
constexpr size_t kMostMatches = 5000;  // That pages get.

// What they may wish: "pdf", ".PDF"
std::vector<std::string> normalize_extension_list(const std::vector<std::string>& extensions) {
  std::vector<std::string> normal;
  for (std::string_view extension : extensions) {
    extension = trim(extension);
    // ".pdf" and "..pdf" both become "pdf". For "" or "." find_first_not_of answers npos, and min
    // brings it down to the size, as substr throws on a start beyond the end.
    normal.emplace_back(extension.substr(std::min(extension.find_first_not_of('.'), extension.size())));
  }
  return normal;
}

// Conditions that are set must all hold, and one that isn't set lets everything through. It keeps
// a reference to the criteria, which therefore have to outlive it.
class Criteria {
 public:
  explicit Criteria(const SetAsideCriteria& wanted) : wanted_(wanted) {
    if (wanted.extensions) extensions_ = normalize_extension_list(*wanted.extensions);
  }

  bool match(std::string_view name, uint64_t size, int64_t modified_ms) const {
    // Both limits are exclusive: with larger_than_bytes at 1000, a file of 1000 bytes fails and
    // one of 1001 passes. A file changed exactly at modified_before_ms fails too.
    if (wanted_.larger_than_bytes && size <= *wanted_.larger_than_bytes) return false;
    if (wanted_.modified_before_ms && modified_ms >= *wanted_.modified_before_ms) return false;
    const std::string_view extension = name_extension(name);
    // No list accepts any name, while an empty list accepts none. A file without an extension
    // fails as soon as there is a list, even if an entry in it was reduced to "".
    return !extensions_ || (!extension.empty() && std::ranges::any_of(*extensions_, [&](const auto& one) {
      return equal_but_ascii_case(one, extension);
    }));
  }

 private:
  const SetAsideCriteria& wanted_;
  std::optional<std::vector<std::string>> extensions_;
};

// macOS keeps a folder's custom icon in a file called "Icon" with a carriage return at the end,
// hence the odd name.
bool is_hidden_or_passing(std::string_view name) {
  return name.starts_with('.') || name == "Icon\r" || is_system_junk_file(name) ||
         is_hidden_or_junk_name(name);
}

// In lower case, as folders are compared with it.
std::optional<std::string> checked_folder_name(const std::optional<std::string>& wanted) {
  if (!wanted) return std::nullopt;
  const std::string_view name = trim(*wanted);
  // It has to be a single name, as it is compared with the names of folders and not with paths.
  // The error carries the text as it was given, untrimmed.
  if (name.empty() || name.starts_with('.') || name.find_first_of("/\\") != std::string_view::npos) {
    throw Error(kBadFolderName, {{"name", *wanted}});
  }
  return to_lower(name);
}

// "a/b" for "a/b/file", and "" for what lies right in the searched folder.
std::string_view folder_of(std::string_view path) {
  const size_t end = path.rfind('/');
  return path.substr(0, end == std::string_view::npos ? 0 : end);
}

// "", "a" and "a/b" for "a/b"
std::vector<std::string_view> folder_and_ancestors(std::string_view folder) {
  // The answers are views into the argument, so its string must live as long as they do.
  std::vector<std::string_view> folders{""};
  if (folder.empty()) return folders;
  // For "a/b/c" the slashes at 1 and 3 give "a" and "a/b"; the whole path has no slash after it
  // and is added below.
  for (size_t end = folder.find('/'); end != std::string_view::npos; end = folder.find('/', end + 1)) {
    folders.push_back(folder.substr(0, end));
  }
  folders.push_back(folder);
  return folders;
}

// Serves for one search: run moves the result out at the end. The folder, the criteria and the Run
// are held by reference and must outlive it.
class Search {
 public:
  Search(const fs::path& folder, const SetAsideCriteria& criteria, const Run& run)
      : folder_(folder),
        wanted_(criteria),
        criteria_(criteria),
        into_folder_(checked_folder_name(criteria.into_folder)),
        run_(run) {}

  SetAsideScanResult run() {
    result_.root_path = folder_;
    walk(folder_, {.max_depth = wanted_.include_subfolders ? kMostLevels : 1, .one_volume = true},
         [&](const WalkEntry& entry) {
           if (run_.stopped()) return WalkStep::kStop;
           if (entry.error)
             ++result_.skipped_unreadable;
           else if (entry.kind == FileKind::kFolder)
             return look_at_folder(entry);
           else if (entry.kind == FileKind::kFile)
             look_at_file(entry);
           return WalkStep::kOn;
         });
    // The order matters. Programs have to be gone before anything is counted, and the totals must
    // be taken before sort_matches cuts the list.
    leave_programs_out();
    count();
    sort_matches();
    result_.cancelled = run_.stopped();
    return std::move(result_);
  }

 private:
  WalkStep look_at_folder(const WalkEntry& folder) {
    const std::string_view name = folder.name();
    // Without a wanted folder into_folder_ is empty and equals no name. The test below applies to
    // folders right in the searched one; a deeper folder of the same name is judged like any
    // other.
    const bool was_set_aside = is_set_aside_folder_name(name) || into_folder_ == to_lower(name);
    if (folder.depth == 1 && was_set_aside) return WalkStep::kSkip;
    const WalkFolder kind = classify_walk_folder(folder.path);
    if (kind == WalkFolder::kSkipPackage) ++result_.skipped_packages;
    if (kind != WalkFolder::kEnter) return WalkStep::kSkip;
    if (!is_program_folder_name(name)) return WalkStep::kOn;
    // Notes the first part of the path: a program in "games/x" later takes all of "games" out,
    // including files that matched before the walk came to it.
    programs_.add_folder(folder.path_within(folder_));
    return WalkStep::kSkip;
  }

  void look_at_file(const WalkEntry& file) {
    const std::string_view name = file.name();
    const std::string_view path = file.path_within(folder_);
    // Hidden and passing files leave no trace in any count, unlike those skipped further down.
    if (is_hidden_or_passing(name)) return;
    if (is_program_library_file(name)) return programs_.add_library(path);
    if (is_catalog_database_file(name)) {
      ++result_.skipped_packages;
      return;
    }
    const auto facts = file_facts(file.path);
    if (!facts) {
      ++result_.skipped_unreadable;
      return;
    }
    // Counted before the criteria are tested, so files_scanned and the numbers of the folders
    // include files that don't match.
    ++files_in_[std::string(folder_of(path))];
    const int64_t modified = unix_millis(facts->modified);
    if (!criteria_.match(name, facts->size, modified)) return;
    result_.matches.push_back({.path = file.path,
                               .rel_path = std::string(path),
                               .size = facts->size,
                               .modified_ms = modified,
                               .cloud_only = is_cloud_placeholder(file.path)});
  }

  // Some are only known by what lay deep in them.
  void leave_programs_out() {
    // Files right in the searched folder are kept under "", which is no program's name, so their
    // count stays.
    std::erase_if(files_in_, [&](const auto& entry) { return programs_.hold(entry.first); });
    std::erase_if(result_.matches,
                  [&](const SetAsideMatch& match) { return programs_.hold(match.rel_path); });
    result_.root_libraries = programs_.root_libraries();
    result_.skipped_programs = programs_.names().size() + programs_.root_libraries();
  }

  // With 2 files in "", 1 in "a" and 3 in "a/b", files_scanned is 6 and files_in_subfolders is 4.
  // files_below then holds 6 for "", 4 for "a" and 3 for "a/b".
  void count() {
    std::map<std::string_view, uint64_t> files_below;
    for (const auto& [folder, files] : files_in_) {
      result_.files_scanned += files;
      if (!folder.empty()) result_.files_in_subfolders += files;
      for (const std::string_view above : folder_and_ancestors(folder)) files_below[above] += files;
    }
    // Holds views into the rel_path of the matches, so these must not be moved or removed until
    // the folders are written out. The set also sorts them, which puts a folder before those in
    // it.
    std::set<std::string_view> shown;
    for (const SetAsideMatch& match : result_.matches) {
      ++result_.total_matches;
      result_.total_bytes += match.size;
      if (!match.cloud_only) result_.local_bytes += match.size;
      const std::string_view folder = folder_of(match.rel_path);
      // A folder goes in together with its ancestors, so if it is there, they are too.
      if (shown.contains(folder)) continue;
      for (const std::string_view above : folder_and_ancestors(folder)) shown.insert(above);
    }
    for (const std::string_view folder : shown)
      result_.folders.push_back({std::string(folder), files_below[folder]});
  }

  // The largest or the oldest first, as the person asked.
  void sort_matches() {
    // A size limit decides the order even if a date limit is set as well. Equal files are ordered
    // by path, so that the cut at kMostMatches doesn't depend on the order of the walk.
    const bool by_size = wanted_.larger_than_bytes.has_value();
    std::ranges::sort(result_.matches, [&](const SetAsideMatch& one, const SetAsideMatch& other) {
      if (by_size && one.size != other.size) return one.size > other.size;
      if (!by_size && one.modified_ms != other.modified_ms) return one.modified_ms < other.modified_ms;
      return one.rel_path < other.rel_path;
    });
    if (result_.matches.size() > kMostMatches) result_.matches.resize(kMostMatches);
  }

  const fs::path& folder_;
  const SetAsideCriteria& wanted_;
  const Criteria criteria_;
  const std::optional<std::string> into_folder_;
  const Run& run_;
  ProgramFolders programs_;
  std::map<std::string, uint64_t> files_in_;  // Of each folder.
  SetAsideScanResult result_;
};

}  // namespace

SetAsideScanResult scan_set_aside(const fs::path& folder, const SetAsideCriteria& criteria, const Run& run) {
  const SteadyTime start = steady_now();
  check_search_root(folder);
  // The constructor checks the name of the target folder, so a bad one throws before the walk
  // begins.
  SetAsideScanResult result = Search(folder, criteria, run).run();
  result.duration_ms = millis_since(start);
  return result;
}

// Keeps the order of the paths, and a path given twice comes back twice.
std::vector<std::string> recheck_set_aside(const fs::path& folder, const SetAsideCriteria& criteria,
                                           const std::vector<std::string>& paths) {
  const Criteria wanted(criteria);
  std::vector<std::string> good;
  std::ranges::copy_if(paths, std::back_inserter(good), [&](const std::string& text) {
    const fs::path path = text;
    const std::string name = path.filename();
    // A path can begin with the folder and still lead out of it: "/r/a/../../x" is "/x" once
    // normalized. Any path that normalizing changes is therefore dropped.
    const bool lies_within = is_within(text, folder.native()) && path.lexically_normal() == path;
    if (!lies_within || is_hidden_or_passing(name) || is_program_library_file(name) ||
        is_catalog_database_file(name))
      return false;
    // The facts are read anew, so a file that has since grown, changed or become something other
    // than a file is judged as it is now.
    const auto facts = file_facts(path);
    return facts && facts->kind == FileKind::kFile &&
           wanted.match(name, facts->size, unix_millis(facts->modified));
  });
  return good;
}

}  // namespace quorva
