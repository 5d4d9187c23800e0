/*
 * Judges planned rows one at a time and gives the sentence that tells why a file stays, or nothing
 * when the row stands. The constructor collects what the prompt requires and which customers are
 * known; the call operator then runs its checks in a fixed order, and the first that objects gives
 * the reason. The sort is held by reference and must outlive the object.
 */
#include "sort/planners/left_in_place.h"

#include <algorithm>
#include <string>
#include <utility>

#include "base/patterns.h"
#include "base/text.h"
#include "documents/text/readable_types.h"
#include "sort/plan/folder_paths.h"
#include "sort/plan/folder_templates.h"
#include "sort/plan/input_files.h"
#include "sort/plan/reasons.h"
#include "sort/prepare/missing_text.h"

namespace quorva {
namespace {

// The user asks to group photos by who is in them, or by how they look.
constinit const FixedPattern FACE_GROUPING_REQUEST_RE(
    R"((?i)\b(?:face[- ]?(?:similarity|based|grouping|groups?|recognition|matche?[sd]?|matching|clusters?|clustering)|facial|same (?:person|face|people)|person clusters?|(?:first|second|third|fourth|another|different|new) person\b|visual(?:ly)?[- ]similar\w*|similar[- ]looking|looks? (?:alike|similar)|look-?alike|who(?:'s| is) in (?:the|this|these|each)))");

bool claims_to_see(const SortingPlan& row) {
  return row.reason && is_photo_or_video_name(row.file) &&
         FACE_GROUPING_REQUEST_RE->matches(row.reason->text);
}

// Gathers all text in which the file may name its customer: its key, the entities and summary of
// its context, and its own summary. Without a context the key and the own summary remain.
std::string evidence_of(const InputFile& file, const FilePromptContext* context) {
  std::string text = relative_ref_key(file);
  if (context) {
    for (const PromptEntityRef& entity : context->entities) text.append("\n").append(entity.name);
    text += context->summary.value_or("");
  }
  return text.append(file.summary());
}

}  // namespace

WhyItStays::WhyItStays(const SortToPlan& sort, std::span<const SortingPlan> plan)
    : sort_(sort),
      required_(sort_requirements(sort.prompt)),
      customers_(sort.prompt),
      there_(sort.existing_folders) {
  // All rows are taken in before one is judged, so a customer whose folder first appears in the
  // last row counts for the first row too.
  for (const SortingPlan& row : plan) customers_.know(row.target_folder);
  for (const std::string& folder : sort.existing_folders) customers_.know(folder);
}

std::optional<Sentence> WhyItStays::operator()(const SortingPlan& row, const InputFile& file) const {
  if (has_unreadable_part(file.path())) return kNameIsNoText;
  if (claims_to_see(row)) return kUnseen;
  // Comes before the test for an empty folder, so that a mere new name for an unread file is
  // turned down as well.
  if (auto reason = why_unread(file)) return reason;
  if (row.target_folder.empty()) return std::nullopt;
  // The sorted folder itself is accepted at once, unless the prompt fixes top folders: then the
  // row goes on to the test of the roots.
  if (row.target_folder == kTopFolder && required_.roots.empty()) return std::nullopt;
  // A wish such as "Clients/{Client}" is copied by small models as it stands.
  if (path_has_blank(there_.part_to_make(row.target_folder)) ||
      !meets_required_roots(required_, row.target_folder))
    return kOtherRoots;
  if (is_photo_or_video_name(row.file)) return std::nullopt;
  const std::string evidence = evidence_of(file, context_of(file, sort_.contexts));
  const auto customer = customers_.mistaken(row.target_folder, evidence);
  if (!customer) return std::nullopt;
  return Sentence(kOtherCustomer, {{"customer", *customer}});
}

std::optional<Sentence> WhyItStays::why_unread(const InputFile& file) const {
  const bool is_needed =
      file.flag("contentRequired", required_.content_required) && !file.flag("allowFilenameOnly", false);
  const bool is_known =
      context_of(file, sort_.contexts) || file.flag("hasContent", false) || !trim(file.summary()).empty();
  if (!is_needed || is_known || has_no_text(file)) return std::nullopt;  // The model knows, and has chosen.
  const std::string_view why = text_of(file.facts(), "readinessReason");
  const bool is_cloud_only = why == "cloud_only", is_analysis_off = why == "analysis_disabled";
  // A picture may hold a text only as long as nobody has looked.
  const bool may_be_scan = is_cloud_only || is_analysis_off || why == "not_read";
  // An extractable type is reported whatever the reason. A picture fit for OCR is reported just
  // for "cloud_only", "analysis_disabled" or "not_read"; with another reason its missing text is
  // no ground to hold it back.
  if (!is_text_extractable(file.path()) && !(may_be_scan && is_ocr_candidate(file.path())))
    return std::nullopt;
  return is_cloud_only ? kCloudOnly : is_analysis_off ? kAnalysisOff : kNoContent;
}

bool is_photo_or_video_name(std::string_view file) {
  constexpr std::string_view kExtensions[] = {"jpg",  "jpeg", "png", "gif", "bmp", "tif", "tiff", "heic",
                                              "heif", "webp", "raw", "cr2", "nef", "arw", "dng",  "mp4",
                                              "m4v",  "mov",  "avi", "mkv", "wmv", "mts", "3gp",  "webm"};
  // The last dot decides: "a.jpg.txt" is no picture, and neither is a name without a dot.
  const size_t dot = file.rfind('.');
  return dot != std::string_view::npos && std::ranges::any_of(kExtensions, [&](std::string_view extension) {
           return equal_but_ascii_case(file.substr(dot + 1), extension);
         });
}

}  // namespace quorva
