/*
 * Finds the input file that a row of a plan means, though the row may give its name or path in
 * another spelling. The constructor numbers the distinct paths, and those ids index paths_,
 * stamps_, names_ and claimed_ alike. find tries exact keys first and leaves the rest to
 * find_inexact. claim then picks the one candidate that is still free and marks it as taken, so
 * the order of claims matters. claim_files therefore lets the clear rows go first and returns to
 * the unclear ones afterwards.
 */
#include "sort/plan/file_refs.h"

#include <algorithm>
#include <functional>
#include <set>
#include <utility>

#include "base/patterns.h"
#include "base/text.h"
#include "files/paths/file_names.h"
#include "sort/plan/folder_paths.h"
#include "sort/plan/input_files.h"

namespace quorva {
namespace {

// Letter case, accents and spaces stay, as these keys are for exact lookups.
std::string normalize_ref_key(std::string_view reference) {
  while (reference.starts_with("./")) reference.remove_prefix(2);
  return std::string(reference);
}

std::string name_ref_key(std::string_view reference) {
  return std::string(reference.substr(reference.rfind('/') + 1));
}

// "3. Café.PDF", in backquotes, becomes "cafe.pdf".
std::string inexact_key(std::string_view reference) {
  reference = trim(reference);
  // Quotation marks go in pairs, one layer after another. The size check keeps a single mark from
  // counting as both ends of a pair.
  while (reference.size() > 1 && reference.front() == reference.back() &&
         std::string_view("\"'`").find(reference.front()) != std::string_view::npos) {
    reference = reference.substr(1, reference.size() - 2);
  }
  return to_lower(without_accents(normalize_ref_key(with_plain_slashes(trim(reference)))));
}

// Letters and digits alone, and the same for "Müller", "Mueller" and "Muller".
std::string letters_key(std::string_view key) {
  std::string letters = letters_and_digits(key);
  // "mueller" becomes "muller", and both "strasse" and "straße" become "strase". Words like "blue"
  // lose a letter too, which does no harm as long as both sides of a comparison go through here.
  for (const std::string_view written : {"ae", "oe", "ue", "ß", "ss"}) {
    for (size_t at; (at = letters.find(written)) != letters.npos;) {
      // "ß" takes two bytes in UTF-8: the first becomes "s" and the second is erased below. Each
      // round shortens the text, so the loop ends.
      if (written == "ß") letters[at] = 's';
      letters.erase(at + 1, 1);
    }
  }
  return letters;
}

// "3. ", "- " or "(3) ", as lists begin.
constinit const FixedPattern kListMark(R"(^[\s*_`"']*(?:[-*•–]|#\d+|[(\[#]?\d+[.:)\]])\s+(?=\S))");

std::string_view without_list_mark(std::string_view name) {
  const auto mark = kListMark->find(name);
  // A number needs a mark and a space behind it, so "3. Notes.pdf" loses its start and "2024
  // report.pdf" doesn't.
  return mark ? name.substr(mark->end) : name;
}

// Of a name or a path; empty where nothing can be left out.
std::string_view stem_of(std::string_view file) {
  const size_t dot = file.rfind('.');
  const size_t name = file.rfind('/') + 1;
  // A dot in a folder is no ending: in "v1.2/notes" the dot is at 2 and the name starts at 5. A
  // dot that begins the name, as in ".profile", is none either.
  return dot == std::string_view::npos || dot <= name ? std::string_view() : file.substr(0, dot);
}

using Table = std::unordered_map<std::string, std::vector<size_t>>;

void add(Table& table, std::string key, size_t id) {
  if (key.empty()) return;
  std::vector<size_t>& ids = table[std::move(key)];
  // Ids come in rising order, so a look at the last one is enough to list a file once under a key,
  // even when its path and its relative name are the same.
  if (ids.empty() || ids.back() != id) ids.push_back(id);
}

// "notes" is notes.txt, unless there is a file "notes".
Table by_letters(const std::vector<std::string>& files, auto part) {
  Table whole, stems;
  whole.reserve(2 * files.size());
  stems.reserve(files.size());
  for (size_t id = 0; id < files.size(); ++id) {
    const std::string key = inexact_key(part(files[id]));
    add(whole, letters_key(key), id);
    add(stems, letters_key(stem_of(key)), id);
  }
  // merge moves only keys that `whole` doesn't have yet, so a stem never joins or replaces the
  // files that have this as their full name.
  whole.merge(stems);
  return whole;
}

}  // namespace

FileRefIndex::FileRefIndex(std::span<const InputFile> files) {
  std::set<std::string_view> known;
  for (const InputFile& file : files) {
    const std::string_view path = file.path();
    // Files without a path get no id, and of several with the same path only the first counts.
    if (path.empty() || !known.insert(path).second) continue;
    const size_t id = paths_.size();
    paths_.emplace_back(path);
    stamps_.push_back(file.stamp());
    const std::string_view name = file.name();
    add(by_name_, name_ref_key(name.empty() ? path : name), id);
    add(by_path_, normalize_ref_key(path), id);
    names_.push_back(relative_ref_key(file));
    // A reference may be the full path or the one below the shared folders, so both lead to the
    // same id.
    add(by_path_, normalize_ref_key(names_.back()), id);
  }
  claimed_.resize(paths_.size());
}

// The span points into the index's own tables and must not outlive them.
std::span<const size_t> FileRefIndex::find(std::string_view file,
                                           const std::optional<std::string>& source_path) const {
  const bool has_path = source_path && !source_path->empty();
  const std::string_view reference = has_path ? *source_path : file;
  // The keys go from the reference as written to plain slashes and then to trimmed ends, so the
  // most exact spelling wins.
  std::vector<std::string> keys{normalize_ref_key(reference)};
  if (std::string plain = normalize_ref_key(with_plain_slashes(reference)); plain != keys[0])
    keys.push_back(std::move(plain));
  if (std::string bare(trim(keys.back())); bare != keys.back()) keys.push_back(std::move(bare));
  for (const std::string& key : keys) {
    // A reference that began with "./" counts as a path even though its key has lost that start.
    // "a\b.pdf" is first looked up as a name and then, with plain slashes, as the path "a/b.pdf".
    const bool is_path = has_path || reference.starts_with("./") || key.find('/') != std::string::npos;
    const auto found = is_path ? by_path_.find(key) : by_name_.find(name_ref_key(key));
    if (found != (is_path ? by_path_ : by_name_).end()) return found->second;
  }
  return find_inexact(reference, has_path);
}

std::span<const size_t> FileRefIndex::find_inexact(std::string_view reference, bool is_path) const {
  // The tables are built when an exact lookup first fails, and kept for later calls.
  if (!inexact_) {
    const auto last_name = [](std::string_view file) { return name_ref_key(file); };
    inexact_ = {.by_name = by_letters(names_, last_name), .by_path = by_letters(names_, std::identity())};
  }
  // The reference is tried with its list mark first, as a file may really be called "3.
  // Notes.pdf".
  std::vector<std::string> keys{inexact_key(reference)};
  if (std::string plain = inexact_key(without_list_mark(reference)); plain != keys[0])
    keys.push_back(std::move(plain));
  const auto find_in = [&](const Table& table, std::string_view key) {
    const auto found = table.find(letters_key(key));
    return found == table.end() ? std::span<const size_t>() : closest(found->second, key);
  };
  for (const std::string& key : keys) {
    const bool has_folder = is_path || key.find('/') != std::string::npos;
    const auto ids = find_in(has_folder ? inexact_->by_path : inexact_->by_name, key);
    if (!ids.empty()) return ids;
  }
  // The folders before it may be others, when only one file has the name.
  const std::string& key = keys.back();
  const size_t slash = key.rfind('/');
  // "../" leads out of the folder, so what follows it says too little about which file is meant.
  if (slash == std::string::npos || key.find("../") != std::string::npos) return {};
  const std::string name = key.substr(slash + 1);
  const auto ids = find_in(inexact_->by_name, name);
  if (ids.size() != 1) return {};
  const std::string path = inexact_key(paths_[ids.front()]);
  // The inexact tables hold relative names only, so a full path in another spelling is recognised
  // here.
  if (letters_key(path) == letters_key(key)) return ids;
  const bool is_its_name = letters_key(name_ref_key(path)) == letters_key(name);
  // A row's own source path must not lead to another folder. Without one, other folders are
  // forgiven, but the name has to match with its ending, not just by its stem.
  return !is_path && is_its_name ? ids : std::span<const size_t>();
}

// "a-b.txt" is no "a b.txt" where there are both. Many are namesakes in other folders.
std::span<const size_t> FileRefIndex::closest(const Ids& alike, std::string_view key) const {
  constexpr size_t kMostSpellings = 20;
  if (alike.size() == 1 || alike.size() > kMostSpellings) return alike;
  const auto is_written_so = [&](size_t id) {
    const std::string path = inexact_key(paths_[id]);
    return path.ends_with(key) || stem_of(path).ends_with(key);
  };
  const auto written_so = std::ranges::find_if(alike, is_written_so);
  const bool is_one = std::ranges::count_if(alike, is_written_so) == 1;
  // Unless exactly one is written like the key, all of them go back, and resolve decides by what
  // is still free.
  return is_one ? std::span(written_so, 1) : std::span(alike);
}

std::optional<size_t> FileRefIndex::resolve(std::span<const size_t> candidates, bool allow_claimed) const {
  std::optional<size_t> found;
  for (const size_t id : candidates) {
    if (!allow_claimed && claimed_[id]) continue;
    // Two free candidates give nothing rather than a guess. Claimed ones don't count, so a name
    // may become clear once its namesakes are taken.
    if (found) return std::nullopt;
    found = id;
  }
  return found;
}

std::optional<size_t> FileRefIndex::claim(std::string_view file,
                                          const std::optional<std::string>& source_path, bool again) {
  const auto candidates = find(file, source_path);
  std::optional<size_t> id = resolve(candidates, false);
  // This helps only when every candidate is taken and there is just one: if two free ones were in
  // the way before, they still are.
  if (!id && again) id = resolve(candidates, true);
  if (id) claimed_[*id] = true;
  return id;
}

std::optional<std::string> FileRefIndex::claim_file_ref(std::string_view file,
                                                        const std::optional<std::string>& source_path,
                                                        bool again) {
  const std::optional<size_t> id = claim(file, source_path, again);
  return id ? std::optional(paths_[*id]) : std::nullopt;
}

bool FileRefIndex::claim_for(SortingPlan& row, const std::optional<std::string>& source_path) {
  const std::optional<size_t> id = claim(row.file, source_path, false);
  if (!id) return false;
  row.source_path = paths_[*id];
  // A stamp that the row already carries is kept.
  if (!row.file_stamp) row.file_stamp = stamps_[*id];
  return true;
}

std::vector<std::string> FileRefIndex::unclear(std::string_view file) const {
  std::vector<std::string> paths;
  for (const size_t id : find(file, std::nullopt)) {
    if (!claimed_[id]) paths.push_back(paths_[id]);
  }
  // A single free file is not unclear, since claim would take it.
  return paths.size() > 1 ? paths : std::vector<std::string>();
}

const std::string& FileRefIndex::name_of(const std::string& path) const {
  // The path has to be one that the index holds, spelled as the file gave it: at throws for an
  // unknown key. The key may list several files, as one file's relative name can be another's
  // path, so the one with this very path is picked.
  const Ids& ids = by_path_.at(normalize_ref_key(path));
  return names_[*std::ranges::find(ids, path, [&](size_t id) { return paths_[id]; })];
}

bool FileRefIndex::contains(std::string_view file) const {
  // The name alone is enough, whatever folders stand before it and however many files share it.
  return by_name_.contains(name_ref_key(with_plain_slashes(file))) || !find(file, std::nullopt).empty();
}

void claim_files(std::span<SortingPlan> rows, FileRefIndex& files) {
  std::vector<std::pair<SortingPlan*, std::optional<std::string>>> unclear;
  for (SortingPlan& row : rows) {
    // The row's path is taken out first, so a row that finds no file ends up without one instead
    // of keeping an unconfirmed path.
    std::optional<std::string> named = std::exchange(row.source_path, {});
    if (!files.claim_for(row, named)) unclear.emplace_back(&row, std::move(named));
  }
  // With "a/scan.pdf" and "b/scan.pdf", a row for "scan.pdf" has to wait. Once another row has
  // claimed "a/scan.pdf", only the one in "b" is free, and the waiting row gets it.
  for (const auto& [row, named] : unclear) files.claim_for(*row, named);
}

}  // namespace quorva
