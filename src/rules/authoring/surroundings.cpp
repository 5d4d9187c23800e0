/*
 * Builds the text that follows a person's wish in the question to the model: the date, names of
 * files with their first words, and folders that may serve as destinations. known_files is called
 * first and supplies the newest indexed files and, where contents may be read, a function for
 * first words; surroundings then puts the text together. Sizes are capped by the constants below.
 * A folder or file that can't be read is mostly left out, so that the wish can still be sent.
 */
#include "rules/authoring/surroundings.h"

#include <fmt/format.h>

#include <algorithm>
#include <cctype>
#include <functional>
#include <string_view>
#include <vector>

#include "base/composed.h"
#include "base/error.h"
#include "base/local_date.h"
#include "base/paths.h"
#include "base/text.h"
#include "base/thread.h"
#include "documents/text/readable_types.h"
#include "files/read/folder_browsing.h"
#include "files/read/walk.h"
#include "json/record.h"
#include "knowledge/reading/permission.h"
#include "os/file_facts.h"
#include "rules/language/folders.h"
#include "rules/run/file_text.h"
#include "rules/run/special_folders.h"

namespace quorva::rules {
namespace {

// Caps both the names taken from one folder and the rows taken from the index.
constexpr size_t kMostFiles = 60;
constexpr size_t kMostFolders = 400;
constexpr uint32_t kDeepest = 4;
constexpr size_t kMostFirstWords = 120;  // In characters.
// One child run with this limit is made in known_files and shared by all files, so it isn't 20
// seconds for each.
constexpr std::chrono::seconds kLongestReading{20};

// Runs of blanks and control characters become one space, and none is kept at the start: "\n
// Invoice\r\n\tNo. 5" gives "Invoice No. 5". Without the cast, bytes of UTF-8 letters could be
// negative and count as blanks.
std::string on_one_line(std::string_view text) {
  std::string line;
  for (const char sign : text) {
    if (static_cast<unsigned char>(sign) > ' ') {
      line += sign;
    } else if (!line.empty() && line.back() != ' ') {
      line += ' ';
    }
  }
  return line;
}

// Starts with a line break, so that results can simply be joined. No names, no title. As JSON, a
// name with a quote or a line break in it stays within its own string.
std::string line(std::string_view title, const std::vector<std::string>& names) {
  return names.empty() ? "" : fmt::format("\n{}: {}", title, json::to_json_string(names));
}

// A type whose text can be taken out directly is no picture here, even if it can also go through
// OCR.
bool is_picture(const std::string& file) {
  return is_ocr_candidate(file) && !is_text_extractable(file);
}

// Only what lies directly in the folder, without entries that failed and names that begin with a
// dot. The walk stops at the file that fills the limit.
std::vector<std::string> some_files_in(const std::string& folder) {
  std::vector<std::string> files;
  walk(folder, {.max_depth = 1}, [&](const WalkEntry& entry) {
    if (!entry.error && entry.kind == FileKind::kFile && !entry.name().starts_with('.'))
      files.push_back(entry.path.native());
    return files.size() < kMostFiles ? WalkStep::kOn : WalkStep::kStop;
  });
  return files;
}

std::string told_files(std::string title, std::vector<std::string> files, const KnownFiles& known) {
  // Photos take long, and say nothing. A few pictures among papers are scans.
  const bool are_photos = 2 * std::ranges::count_if(files, is_picture) > std::ssize(files);
  // Each task writes only to its own place in `files`, so no lock is needed. `are_photos` has to
  // be worked out before, while those places still have paths. Of 60 files, 31 pictures make it
  // true (62 > 60) and 30 don't; even then, files that aren't pictures are read.
  share_work("rule-words", files.size(), [&](size_t i) {
    const bool is_read = known.first_words && !(are_photos && is_picture(files[i]));
    const std::string words = is_read ? known.first_words(files[i]) : "";
    std::string name(search_name(files[i]));
    files[i] = name.append(words.empty() ? "" : ": ").append(words);
  });
  return line(title.append(known.first_words ? ", with their first words" : ""), files);
}

std::string folders_below(const std::string& folder, std::string_view called) {
  try {
    return line(fmt::format("Folders in {}", called), list_folder_tree(folder, kDeepest, kMostFolders));
  } catch (const Error&) {  // It is missing, or nobody may look into it.
    return "";
  }
}

// Not within a word: "Art" isn't meant by "start".
bool is_named_in(std::string_view words, std::string_view name) {
  const auto is_within_word = [&](size_t place) {
    return place < words.size() && std::isalnum(static_cast<unsigned char>(words[place]));
  };
  // Going on from `at + 1` finds a later hit after a bad one: in "start with art", the "art" at 2
  // follows a letter and is passed over, the one at 11 counts. Both texts must be in lower case
  // already.
  for (size_t at = words.find(name); at != words.npos; at = words.find(name, at + 1))
    if (!(at > 0 && is_within_word(at - 1)) && !is_within_word(at + name.size())) return true;
  return false;
}

// Of the person's home, beside those that the desktop knows.
std::vector<std::string> named_folders_at(const std::string& home, const std::string& words,
                                          const std::function<bool(const std::string& path)>& is_told) {
  std::vector<std::string> folders;
  // The try is around the whole loop: a folder that can't be listed ends the search, and what was
  // found until then is kept.
  try {
    for (const std::string& name : list_folder_tree(home, 1, kMostFolders)) {
      const std::string path = path_in(home, name);
      if (is_told(path) || !is_named_in(words, to_lower(composed(name)))) continue;
      // "~/" is one of the beginnings that a destination may have, so the model can use these
      // names as they stand.
      folders.push_back("~/" + name);
      for (const std::string& inner : list_folder_tree(path, kDeepest, kMostFolders))
        folders.push_back("~/" + name + "/" + inner);
    }
  } catch (const Error&) {  // Nobody may look into one of them.
  }
  return folders;
}

}  // namespace

KnownFiles known_files(Database& db, OcrService& ocr, const Run& run) {
  std::vector<std::string> read = Connection(db).all_readable(
      "SELECT file_path FROM file_index ORDER BY mtime_epoch DESC LIMIT ?",
      [](const Row& row) { return row.text(0); }, static_cast<int64_t>(kMostFiles));
  // The names are given all the same. The empty function is what tells told_files to read nothing.
  if (!is_content_analysis_enabled(db)) return {{}, std::move(read)};
  // `db` and `ocr` are held by reference and must outlive the KnownFiles returned here. told_files
  // calls this from shared work, so several calls may run at once.
  const auto first_words = [&db, &ocr,
                            run = run.child(kLongestReading)](const std::string& file) -> std::string {
    if (!is_text_extractable(file) && !is_ocr_candidate(file)) return "";
    const auto read_scan = [&](const std::string& scan) { return text_of_scan(db, &ocr, scan, run); };
    try {
      const auto facts = file_facts(file);
      const auto text = load_rule_file_content(file, facts ? facts->size : 0, read_scan, run);
      // Blanks are joined before the cut, so that empty lines don't use up the 120 characters.
      return std::string(first_characters(on_one_line(text.value_or("")), kMostFirstWords));
    } catch (const Error&) {
      return "";  // It is damaged or locked.
    } catch (const Stopped&) {
      return "";  // The model waits no longer.
    }
  };
  return {first_words, std::move(read)};
}

std::string surroundings(const std::string& wish, const std::optional<std::string>& folder,
                         const KnownFiles& known) {
  std::string told;
  if (folder) {
    // "{path.applied}" goes through as an argument and not as a format, so the model sees it with
    // its braces, just as it has to write it.
    told += told_files("Some files in {path.applied}", some_files_in(*folder), known) +
            folders_below(*folder, "{path.applied}");
  } else {
    told += told_files("Some of the person's files, from any folder", known.read, known);
  }
  const std::string words = to_lower(composed(wish));
  const auto own_folders = special_folders();
  const auto home = own_folders.find("HOME");  // Stands for each that the desktop doesn't have.
  // A folder is told when the wish has its token or its own name, so "documents" finds DOCUMENTS
  // whatever the folder is called on disk. The title gives the token in braces, the form in which
  // a destination begins.
  for (const auto& [token, path] : own_folders) {
    const auto is_named = [&](std::string_view name) {
      return !name.empty() && words.find(to_lower(composed(name))) != std::string::npos;
    };
    if (path != home->second && path != folder && (is_named(token) || is_named(search_name(path))))
      told += folders_below(path, fmt::format("{{{}}}", token));
  }
  // Keeps named_folders_at from listing a folder twice. Without a `folder`, the first comparison
  // is simply false.
  const auto is_told = [&](const std::string& path) {
    return path == folder ||
           std::ranges::any_of(own_folders, [&](const auto& known) { return known.second == path; });
  };
  if (home != own_folders.end())
    told += line("Folders in the home folder", named_folders_at(home->second, words, is_told));
  // The heading goes in only when something follows it. The date is always given, since a wish may
  // speak of "this year".
  if (!told.empty()) told.insert(0, " What is there now; use these folders where they fit:");
  return fmt::format("\n\nToday is {}.{}", local_date_today(), told);
}

}  // namespace quorva::rules
