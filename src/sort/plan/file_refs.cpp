#include "sort/plan/file_refs.h"

#include <algorithm>
#include <set>
#include <tuple>
#include <utility>

#include "base/patterns.h"
#include "base/text.h"
#include "files/paths/file_names.h"
#include "sort/plan/folder_paths.h"
#include "sort/plan/input_files.h"

namespace quorva {
namespace {

std::string normalize_ref_key(std::string_view reference) {
  while (reference.starts_with("./")) reference.remove_prefix(2);
  return std::string(reference);
}

std::string name_ref_key(std::string_view reference) {
  return std::string(trim(reference.substr(reference.rfind('/') + 1)));
}

// "3. Café.PDF", in backquotes, becomes "cafe.pdf".
std::string inexact_key(std::string_view reference) {
  reference = trim(reference);
  while (reference.size() > 1 && reference.front() == reference.back() &&
         std::string_view("\"'`").find(reference.front()) != std::string_view::npos) {
    reference = reference.substr(1, reference.size() - 2);
  }
  return to_lower(without_accents(normalize_ref_key(with_plain_slashes(trim(reference)))));
}

// Letters and digits alone, and the same for "Müller", "Mueller" and "Muller".
std::string letters_key(std::string_view key) {
  std::string letters = letters_and_digits(key);
  for (const std::string_view written : {"ae", "oe", "ue", "ß", "ss"}) {
    for (size_t at; (at = letters.find(written)) != letters.npos;) {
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
  return mark ? name.substr(mark->end) : name;
}

// Of a name or a path; empty where nothing can be left out.
std::string_view stem_of(std::string_view file) {
  const size_t dot = file.rfind('.');
  const size_t name = file.rfind('/') + 1;
  return dot == std::string_view::npos || dot <= name ? std::string_view() : file.substr(0, dot);
}

void add(std::unordered_map<std::string, std::vector<size_t>>& table, std::string key, size_t id) {
  if (key.empty()) return;
  std::vector<size_t>& ids = table[std::move(key)];
  if (ids.empty() || ids.back() != id) ids.push_back(id);
}

}  // namespace

FileRefIndex::FileRefIndex(std::span<const InputFile> files) {
  std::set<std::string_view> known;
  for (const InputFile& file : files) {
    const std::string_view path = file.path();
    if (path.empty() || !known.insert(path).second) continue;
    const size_t id = paths_.size();
    paths_.emplace_back(path);
    stamps_.push_back(file.stamp());
    const std::string_view name = file.name();
    add(by_name_, name_ref_key(name.empty() ? path : name), id);
    add(by_path_, normalize_ref_key(path), id);
    names_.push_back(relative_ref_key(file));
    add(by_path_, normalize_ref_key(names_.back()), id);
  }
  claimed_.resize(paths_.size());
}

const FileRefIndex::Ids* FileRefIndex::find(std::string_view file,
                                            const std::optional<std::string>& source_path) const {
  const bool has_path = source_path && !source_path->empty();
  const std::string_view reference = has_path ? *source_path : file;
  for (const std::string& key :
       {normalize_ref_key(reference), normalize_ref_key(with_plain_slashes(reference))}) {
    const bool is_path = has_path || reference.starts_with("./") || key.find('/') != std::string::npos;
    const Table& table = is_path ? by_path_ : by_name_;
    if (const auto found = table.find(key); found != table.end()) return &found->second;
  }
  return find_inexact(reference, has_path);
}

const FileRefIndex::Ids* FileRefIndex::find_inexact(std::string_view reference, bool is_path) const {
  if (!inexact_) {
    inexact_.emplace();
    const auto add_all = [](Tables& tables, const Table& exact) {
      for (Table& table : tables) table.reserve(exact.size());
      for (const auto& [file, ids] : exact) {
        const std::string key = inexact_key(file), stem(stem_of(key));
        for (const size_t id : ids) {
          add(tables[0], key, id);
          add(tables[1], letters_key(key), id);
          add(tables[2], stem, id);
          add(tables[3], letters_key(stem), id);
        }
      }
    };
    add_all(inexact_->by_name, by_name_);
    add_all(inexact_->by_path, by_path_);
  }
  std::vector<std::string> keys{inexact_key(reference)};
  if (std::string plain = inexact_key(without_list_mark(reference)); plain != keys[0])
    keys.push_back(std::move(plain));
  const auto find_in = [](const Tables& tables, size_t way, const std::string& key) {
    const auto found = tables[way].find(way % 2 ? letters_key(key) : key);
    return found == tables[way].end() ? nullptr : &found->second;
  };
  for (size_t way = 0; way < std::tuple_size_v<Tables>; ++way) {
    for (const std::string& key : keys) {
      const bool has_folder = is_path || key.find('/') != std::string::npos;
      if (const Ids* ids = find_in(has_folder ? inexact_->by_path : inexact_->by_name, way, key)) return ids;
    }
  }
  if (is_path || keys.back().find("../") != std::string::npos) return nullptr;
  // The folders before it may be others, when only one file has the name.
  const std::string name = keys.back().substr(keys.back().rfind('/') + 1);
  for (const size_t way : {0, 1}) {
    if (const Ids* ids = find_in(inexact_->by_name, way, name); ids && ids->size() == 1) return ids;
  }
  return nullptr;
}

std::optional<size_t> FileRefIndex::resolve(const Ids* candidates, bool allow_claimed) const {
  std::optional<size_t> found;
  if (!candidates) return found;
  for (const size_t id : *candidates) {
    if (!allow_claimed && claimed_[id]) continue;
    if (found) return std::nullopt;
    found = id;
  }
  return found;
}

std::optional<size_t> FileRefIndex::claim(std::string_view file,
                                          const std::optional<std::string>& source_path, bool again) {
  const Ids* candidates = find(file, source_path);
  std::optional<size_t> id = resolve(candidates, false);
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
  if (!row.file_stamp) row.file_stamp = stamps_[*id];
  return true;
}

std::vector<std::string> FileRefIndex::unclear(std::string_view file) const {
  std::vector<std::string> paths;
  const Ids* const ids = find(file, std::nullopt);
  for (const size_t id : ids ? *ids : Ids()) {
    if (!claimed_[id]) paths.push_back(paths_[id]);
  }
  return paths.size() > 1 ? paths : std::vector<std::string>();
}

const std::string& FileRefIndex::name_of(const std::string& path) const {
  const Ids& ids = by_path_.at(normalize_ref_key(path));
  return names_[*std::ranges::find(ids, path, [&](size_t id) { return paths_[id]; })];
}

bool FileRefIndex::has_exactly(std::string_view file) const {
  for (const std::string& reference : {std::string(file), with_plain_slashes(file)}) {
    if (by_path_.contains(normalize_ref_key(reference)) || by_name_.contains(name_ref_key(reference)))
      return true;
  }
  return false;
}

std::optional<FileRefIndex::Named> FileRefIndex::named(std::string_view text) const {
  const auto [known, is_new] = named_.try_emplace(std::string(text));
  if (is_new) known->second = find_named(text);
  return known->second;
}

std::optional<FileRefIndex::Named> FileRefIndex::find_named(std::string_view text) const {
  const Ids* ids = trim(text).empty() ? nullptr : find(text, std::nullopt);
  if (!ids) return std::nullopt;
  const size_t file = ids->size() == 1 ? ids->front() : paths_.size() + ids->front();
  const std::string path = normalize_ref_key(with_plain_slashes(text));
  if (path.find('/') == std::string::npos) return Named{file, has_exactly(text), true};
  // "Downloads/a.txt" is the one in the sorted folder, if that is called so.
  const bool is_exact = by_path_.contains(path) || (ids->size() == 1 && paths_[file].ends_with("/" + path));
  return Named{file, is_exact, is_exact || find_inexact(text, true)};
}

bool FileRefIndex::contains(std::string_view file) const {
  return has_exactly(file) || find_inexact(file, false);
}

void claim_files(std::span<SortingPlan> rows, FileRefIndex& files) {
  std::vector<std::pair<SortingPlan*, std::optional<std::string>>> unclear;
  for (SortingPlan& row : rows) {
    std::optional<std::string> named = std::exchange(row.source_path, {});
    if (!files.claim_for(row, named)) unclear.emplace_back(&row, std::move(named));
  }
  for (const auto& [row, named] : unclear) files.claim_for(*row, named);
}

}  // namespace quorva
