#include "sort/planners/without_model/given_folders.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/text.h"
#include "files/paths/file_names.h"
#include "sort/plan/customers.h"
#include "sort/plan/folder_paths.h"
#include "sort/plan/folder_templates.h"
#include "sort/plan/reasons.h"

namespace quorva::without_model {
namespace {

// "invoice" is in the name, too, when "invoices" are asked for.
bool is_same_word(std::string_view one, std::string_view other) {
  constexpr std::string_view kPlurals[] = {"", "s", "es", "e", "n", "en"};
  if (one.size() > other.size()) std::swap(one, other);
  return other.starts_with(one) && (one.size() > 3 || one == other) &&
         std::ranges::find(kPlurals, other.substr(one.size())) != std::end(kPlurals);
}

// Chinese and Korean put no spaces between the words of a name.
bool may_stand_inside(std::string_view word) {
  return word.size() > 3 && static_cast<unsigned char>(word.front()) >= 0xE3;
}

bool has_word(const std::vector<std::string>& words, std::string_view wanted) {
  return std::ranges::any_of(words, [&](const std::string& word) {
    return is_same_word(word, wanted) || (may_stand_inside(wanted) && word.find(wanted) != std::string::npos);
  });
}

}  // namespace

GivenFolders::GivenFolders(const FolderConstraint& given)
    : allowed_(given), there_(given.there), fallback_(given.fallback) {
  for (const std::string& path : given.folders) {
    Folder folder{path, {}, {}};
    const std::string_view to_make = there_.part_to_make(path);
    for (const std::string_view name : folder_segments(path)) {
      const bool is_there = name.data() < to_make.data();
      const bool is_date = !is_there && is_template_segment(name);
      const std::string text = is_date ? text_beside_date(name) : std::string(name);
      if (is_date && name_words(text).empty()) continue;
      folder.kind = kind_meant_by(trim(text));
      std::ranges::move(name_words(text), std::back_inserter(folder.words));
    }
    folders_.push_back(std::move(folder));
  }
}

Place GivenFolders::place_of(const FileToPlace& file) const {
  if (is_at_home(file)) return {"", Sentence(kAlreadyFiled)};
  const std::vector<std::string> words = name_words(name_stem(file.name));
  const auto by_kind = [&](const Folder& folder) {
    if (!file.fits(folder.kind)) return 0.0;
    return (folder.kind == file.kind ? 1 : 0) + 1.0 / folder.words.size();
  };
  const auto by_name = [&](const Folder& folder) {
    const bool fits =
        std::ranges::all_of(folder.words, [&](const auto& word) { return has_word(words, word); });
    return fits ? folder.words.size() : 0;
  };
  const auto by_date = [&](const Folder& folder) {
    return folder.words.empty() && path_has_template_segment(there_.part_to_make(folder.path));
  };

  if (file.kind != FileKind::kOther) {
    if (auto path = find_best(file, by_kind)) return {*path, why_by_type(file.name)};
  }
  if (auto path = find_best(file, by_name)) return {*path, kNameSaysSo};
  if (auto path = find_best(file, by_date)) return {*path, why_by_type(file.name, file.year())};
  return {fill_in(fallback_, file).value_or(""), Sentence(kNoFolderFits)};
}

// "Photos/YEAR" is "Photos/2019" for a file of that year. Nothing when the file doesn't tell what is missing:
// neither a client nor a date is ever guessed.
std::optional<std::string> GivenFolders::fill_in(std::string_view folder, const FileToPlace& file) const {
  if (path_has_brace_segment(there_.part_to_make(folder))) return std::nullopt;
  return with_dates(folder, there_, file.date);
}

// The one folder that fits best. Nothing when two are equally good.
template <class Score>
std::optional<std::string> GivenFolders::find_best(const FileToPlace& file, Score score_of) const {
  std::optional<std::string> best;
  double best_score = 0;
  for (const Folder& folder : folders_) {
    const double score = score_of(folder);
    if (score == 0 || score < best_score) continue;
    auto path = fill_in(folder.path, file);
    if (!path) continue;
    best = score > best_score ? std::move(path) : std::nullopt;
    best_score = score;
  }
  return best;
}

// Whoever has put it into a folder of the list knew more, unless the folder is for another kind of files.
bool GivenFolders::is_at_home(const FileToPlace& file) const {
  if (file.dir.empty() || !is_allowed_folder(file.dir, allowed_, false)) return false;
  if (same_name_ignoring_slashes(fallback_, file.dir) || is_path_under(fallback_, file.dir)) return false;
  return std::ranges::all_of(folder_segments(file.dir), [&](std::string_view name) {
    return file.fits(kind_meant_by(name).value_or(file.kind));
  });
}

}  // namespace quorva::without_model
