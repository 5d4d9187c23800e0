#include "sort/planners/left_in_place.h"

#include <algorithm>
#include <map>
#include <string>
#include <utility>

#include "base/patterns.h"
#include "base/text.h"
#include "documents/text/readable_types.h"
#include "sort/plan/customers.h"
#include "sort/plan/file_refs.h"
#include "sort/plan/folder_paths.h"
#include "sort/plan/folder_templates.h"
#include "sort/plan/input_files.h"
#include "sort/plan/reasons.h"
#include "sort/plan/requirements.h"

namespace quorva {
namespace {

// The user asks to group photos by who is in them, or by how they look.
constinit const FixedPattern FACE_GROUPING_REQUEST_RE(
    R"((?i)\b(?:face[- ]?(?:similarity|based|grouping|groups?|recognition|matche?[sd]?|matching|clusters?|clustering)|facial|same (?:person|face|people)|person clusters?|(?:first|second|third|fourth|another|different|new) person\b|visual(?:ly)?[- ]similar\w*|similar[- ]looking|looks? (?:alike|similar)|look-?alike|who(?:'s| is) in (?:the|this|these|each)))");

using Reason = std::optional<Sentence>;

std::optional<LeftInPlaceItem> stays(const SortingPlan& row, Reason reason, std::optional<std::string> path) {
  if (!reason) return std::nullopt;
  return LeftInPlaceItem{row.file, std::move(reason), std::move(path)};
}

// Moves the rows for which `judge` answers an item over to the files that stay.
template <class Judge>
void leave(std::vector<SortingPlan>& plan, std::vector<LeftInPlaceItem>& left_in_place, Judge judge) {
  std::erase_if(plan, [&](const SortingPlan& row) {
    std::optional<LeftInPlaceItem> item = judge(row);
    if (item) left_in_place.push_back(std::move(*item));
    return item.has_value();
  });
}

bool claims_to_see(const SortingPlan& row) {
  return row.reason && is_photo_or_video_name(row.file) &&
         FACE_GROUPING_REQUEST_RE->matches(row.reason->text);
}

// What is known of the file that a row is about.
struct Known {
  const InputFile* file = nullptr;
  const FilePromptContext* context = nullptr;

  std::string_view summary() const { return file ? file->summary() : std::string_view(); }
  bool flag(std::string_view key, bool when_missing) const {
    return file ? file->flag(key, when_missing) : when_missing;
  }
  bool has_content() const { return context || flag("hasContent", false) || !trim(summary()).empty(); }

  std::string evidence(const SortingPlan& row) const {
    std::string text = row.file;
    if (context) {
      for (const PromptEntityRef& entity : context->entities) text.append("\n").append(entity.name);
      text += context->summary.value_or("");
    }
    return text.append(summary());
  }
};

Reason why_it_never_moves(const SortingPlan& row) {
  if (has_unreadable_part(row.file)) return Sentence(kNameIsNoText);
  return claims_to_see(row) ? Reason(Sentence(kUnseen)) : std::nullopt;
}

Reason why_it_stays(const SortingPlan& row, const Known& known, const SortRequirements& required,
                    const Customers& customers) {
  if (Reason reason = why_it_never_moves(row)) return reason;
  const bool needs_content = known.flag("contentRequired", required.content_required) &&
                             !known.flag("allowFilenameOnly", false) &&
                             (is_text_extractable(row.file) || is_ocr_candidate(row.file));
  if (needs_content && !known.has_content()) return Sentence(kNoContent);
  if (row.target_folder.empty()) return Sentence(kNoFolderNamed);
  // A wish such as "Clients/{Client}" is copied by small models as it stands.
  if (path_has_blank(row.target_folder) || !meets_required_roots(required, row.target_folder))
    return Sentence(kOtherRoots);
  if (is_photo_or_video_name(row.file)) return std::nullopt;
  const auto customer = customers.mistaken(row.target_folder, known.evidence(row));
  return customer ? Reason(Sentence(kOtherCustomer, {{"customer", *customer}})) : std::nullopt;
}

}  // namespace

void left_in_place_reason(std::vector<SortingPlan>& plan, std::vector<LeftInPlaceItem>& left_in_place,
                          std::span<const InputFile> files, const FileContexts& contexts,
                          std::string_view prompt, std::span<const std::string> existing_folders) {
  const SortRequirements required = sort_requirements(prompt);
  Customers customers(prompt);
  for (const SortingPlan& row : plan) customers.know(row.target_folder);
  for (const std::string& folder : existing_folders) customers.know(folder);
  const FileRefIndex index(files);
  std::map<std::string_view, const InputFile*> by_path;
  for (const InputFile& file : files) by_path[file.path()] = &file;

  leave(plan, left_in_place, [&](const SortingPlan& row) {
    std::optional<std::string> path = index.resolve_file_ref(row.file, row.source_path, true);
    Known known;
    if (path) {
      known.file = by_path.at(*path);
      if (const auto found = contexts.find(*path); found != contexts.end()) known.context = &found->second;
    }
    return stays(row, why_it_stays(row, known, required, customers), std::move(path));
  });
}

void leave_what_never_moves(std::vector<SortingPlan>& plan, std::vector<LeftInPlaceItem>& left_in_place) {
  leave(plan, left_in_place,
        [](const SortingPlan& row) { return stays(row, why_it_never_moves(row), row.source_path); });
}

void leave_unfilled(std::vector<SortingPlan>& plan, std::vector<LeftInPlaceItem>& left_in_place) {
  leave(plan, left_in_place, [](const SortingPlan& row) {
    return stays(row, path_has_blank(row.target_folder) ? Reason(Sentence(kNoFolderFits)) : std::nullopt,
                 row.source_path);
  });
}

bool is_photo_or_video_name(std::string_view file) {
  constexpr std::string_view kExtensions[] = {"jpg",  "jpeg", "png", "gif", "bmp", "tif", "tiff", "heic",
                                              "heif", "webp", "raw", "cr2", "nef", "arw", "dng",  "mp4",
                                              "m4v",  "mov",  "avi", "mkv", "wmv", "mts", "3gp",  "webm"};
  const size_t dot = file.rfind('.');
  return dot != std::string_view::npos && std::ranges::any_of(kExtensions, [&](std::string_view extension) {
           return equal_but_ascii_case(file.substr(dot + 1), extension);
         });
}

std::optional<size_t> leave_already_filed(std::vector<SortingPlan>& plan,
                                          std::vector<LeftInPlaceItem>& left_in_place,
                                          std::span<const InputFile> files,
                                          const FolderConstraint* constraint) {
  const std::map<std::string, std::string> dirs = relative_dir_by_path(files);
  if (dirs.empty()) return std::nullopt;
  const AllowedFolders allowed(constraint ? constraint->folders : std::vector<std::string>());

  // The list may say that the file's own folder is as good as the planned one.
  const auto is_filed = [&](const std::string& current, const std::string& target) {
    if (same_name_ignoring_slashes(current, target)) return true;
    if (!constraint || !is_allowed_folder(current, allowed, constraint->strict)) return false;
    return (!constraint->strict && is_path_under(target, current)) ||
           same_name_ignoring_slashes(target, constraint->fallback);
  };

  const FileRefIndex index(files);
  const size_t planned = plan.size();
  leave(plan, left_in_place, [&](const SortingPlan& row) {
    std::optional<std::string> path = index.resolve_file_ref(row.file, row.source_path, true);
    const auto dir = path ? dirs.find(*path) : dirs.end();
    const bool filed = dir != dirs.end() && is_filed(dir->second, row.target_folder);
    return stays(row, filed ? Reason(Sentence(kAlreadyFiled)) : std::nullopt, std::move(path));
  });
  return planned - plan.size();
}

}  // namespace quorva
