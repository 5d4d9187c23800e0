/*
 * Finds tags that fit the files of a folder, and writes chosen ones to the files. suggest_tags
 * walks the folder, reads the tags that each eligible file has and scores it against the profiles
 * of the corpus; a file without a fitting tag is dropped. The list can be narrowed before it goes
 * to apply_tag_suggestions, which uses only the path and the names in `suggestions`, so that an
 * emptied list of suggestions skips the file. Errors while tagging are gathered per file instead
 * of ending the run.
 */
#include "knowledge/tags/tag_suggestions.h"

#include <algorithm>

#include "base/log.h"
#include "base/text.h"
#include "files/paths/skip_rules.h"
#include "files/read/walk.h"
#include "os/file_tags.h"

namespace quorva {
namespace {

constexpr uint64_t kMostFiles = 500;
constexpr size_t kMostTags = 8;
constexpr double kThreshold = 0.15;

// The Jaccard index: the words that both have, of those that either has.
double share_of_keywords(const std::vector<std::string>& keywords, const TagProfile& tag) {
  // With 3 keywords in the file's name, 4 in the tag and 2 in both, the share is 2 / (3 + 4 - 2) =
  // 0.4. Nothing shared is answered separately, which also avoids 0 / 0 when both sides are empty.
  const size_t shared = std::ranges::count_if(tag.keyword_distribution, [&](const auto& entry) {
    return std::ranges::count(keywords, entry.first) > 0;
  });
  return shared == 0 ? 0
                     : double(shared) / double(keywords.size() + tag.keyword_distribution.size() - shared);
}

// The part of the tag's files that have this type: with 3 PDFs and 1 Word file, a Word file gets 1
// / 4 = 0.25. A missing type equals no known one and gives 0, as does an empty distribution,
// before anything is divided.
double share_of_type(std::optional<std::string_view> type, const TagProfile& tag) {
  uint64_t alike = 0, all = 0;
  for (const auto& [known, count] : tag.mime_distribution) {
    all += count;
    if (type == known) alike = count;
  }
  return alike == 0 ? 0 : double(alike) / double(all);
}

// The smaller size divided by the larger, so the order doesn't matter: 200 against an average of
// 1000 gives 0.2. A tenth or less counts as no likeness, so 50 against 1000 gives 0.
double likeness_of_size(uint64_t size, const TagProfile& tag) {
  if (size == 0 || tag.avg_size == 0) return 0;
  const double ratio = double(std::min(size, tag.avg_size)) / double(std::max(size, tag.avg_size));
  return ratio > 0.1 ? ratio : 0;
}

std::vector<SuggestedTag> score_file_against_corpus(const TagSuggestion& file, const TagCorpus& corpus) {
  const std::vector<std::string> keywords = filename_keywords(file.file_name);
  const auto type = office_mime_for_tags(file.file_name);
  const uint64_t size = file_facts(file.file_path).value_or(FileFacts()).size;
  std::vector<SuggestedTag> fitting;
  for (const TagProfile& tag : corpus.tags) {
    if (std::ranges::count(file.current_tags, tag.tag_name) > 0) continue;
    const double shared = share_of_keywords(keywords, tag);
    if (shared == 0) continue;  // Type and size alone say nothing of what a file is about.
    // Shares of 0.4, 0.25 and 0.2 give 0.24 + 0.0625 + 0.03 = 0.3325, which passes. Type and size
    // can reach 0.4 together, well over the threshold, so only the check for shared words above
    // keeps them from suggesting a tag by themselves.
    const double score = 0.6 * shared + 0.25 * share_of_type(type, tag) + 0.15 * likeness_of_size(size, tag);
    if (score < kThreshold) continue;
    fitting.push_back({tag.tag_name, tag.color, float(std::min(score, 1.0)), SuggestionSource::kHeuristic});
  }
  // Must come before the cut, or the surest could be lost. Equal scores keep the order of the
  // corpus.
  std::ranges::stable_sort(fitting, std::greater(), &SuggestedTag::confidence);
  // The minimum matters for short lists, too: a plain resize to 8 would fill them up with empty
  // suggestions.
  fitting.resize(std::min(kMostTags, fitting.size()));
  return fitting;
}

// Answers how many were new to the file.
size_t tag_file(const TagSuggestion& file) {
  // Stands outside the try block, so that this error keeps its own phrase and isn't wrapped in
  // kFileNotTagged.
  if (!file_facts(file.file_path)) throw Error(kTaggedFileGone, {{"file", file.file_path}});
  std::vector<std::string> names;
  for (const SuggestedTag& tag : file.suggestions) names.push_back(tag.name);
  try {
    std::vector<std::string> tags = add_file_tags(file.file_path, names);
    const size_t before = tags.size();
    for (const std::string& name : names) {
      // The name joins the list at once, so one that comes twice counts once. If the list has
      // "Work", the names "Work", "Tax" and " Tax" count as one new tag.
      if (std::ranges::count(tags, trim(name)) == 0) tags.emplace_back(trim(name));
    }
    return tags.size() - before;
  } catch (const Error& error) {
    throw Error(kFileNotTagged, {{"file", file.file_path}, {"cause", error.sentence()}});
  }
}

}  // namespace

std::vector<TagSuggestion> suggest_tags(const std::string& folder, const TagCorpus& corpus,
                                        uint64_t max_files, bool only_untagged) {
  std::vector<TagSuggestion> files;
  walk(folder, {.max_depth = 1}, [&](const WalkEntry& entry) {
    // Counts the files kept, not those seen: files that are skipped or have no fitting tag don't
    // use up the limit. A larger max_files is cut to 500, and 0 stops at the first entry.
    if (files.size() >= std::min(max_files, kMostFiles)) return WalkStep::kStop;
    if (entry.error || entry.kind != FileKind::kFile) return WalkStep::kOn;
    if (entry.name().starts_with('.') || is_system_junk_file(entry.name())) return WalkStep::kOn;
    TagSuggestion file{entry.path.native(), std::string(entry.name()), read_file_tags(entry.path), {}, {}};
    if (only_untagged && !file.current_tags.empty()) return WalkStep::kOn;
    file.suggestions = score_file_against_corpus(file, corpus);
    if (!file.suggestions.empty()) files.push_back(std::move(file));
    return WalkStep::kOn;
  });
  return files;
}

TagApplyResult apply_tag_suggestions(const std::vector<TagSuggestion>& files) {
  TagApplyResult result;
  for (const TagSuggestion& file : files) {
    if (file.suggestions.empty()) continue;
    ++result.files_processed;
    try {
      // When tag_file throws, neither this sum nor files_tagged has changed, so processed stays
      // the sum of tagged and failed. A file that had all the tags already counts as tagged and
      // adds 0.
      result.tags_applied += tag_file(file);
      ++result.files_tagged;
    } catch (const Error& error) {
      ++result.files_failed;
      result.errors.push_back(error.sentence());
    }
  }
  log_info("apply_tag_suggestions: processed={}, tagged={}, failed={}, tags_applied={}",
           result.files_processed, result.files_tagged, result.files_failed, result.tags_applied);
  return result;
}

const json::Record SuggestedTag::record{
    "SuggestedTag",
    json::field("name", &SuggestedTag::name),
    json::field("color", &SuggestedTag::color).omit_empty(),
    json::field("confidence", &SuggestedTag::confidence),
    json::field("source", &SuggestedTag::source),
};

const json::Record TagSuggestion::record{
    "TagSuggestion",
    json::field("filePath", &TagSuggestion::file_path),
    json::field("fileName", &TagSuggestion::file_name),
    json::field("currentTags", &TagSuggestion::current_tags),
    json::field("suggestions", &TagSuggestion::suggestions),
    json::field("reason", &TagSuggestion::reason).omit_empty(),
};

// The errors go out twice from the same vector, once as a plain field and once as a phrase field.
const json::Record TagApplyResult::record{
    "TagApplyResult",
    json::field("filesProcessed", &TagApplyResult::files_processed),
    json::field("filesTagged", &TagApplyResult::files_tagged),
    json::field("filesFailed", &TagApplyResult::files_failed),
    json::field("tagsApplied", &TagApplyResult::tags_applied),
    json::field("errors", &TagApplyResult::errors),
    json::phrase_field("errorPhrases", &TagApplyResult::errors),
};

}  // namespace quorva
