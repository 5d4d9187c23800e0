/*
 * Writes the prompt that asks a model for a folder tree, and measures the files to tell how large
 * that tree should be. taxonomy_design_prompt() joins fixed blocks of text with the list of files,
 * the request, the digest and the folders that exist. The size rules come from measure_corpus() by
 * way of range_of(), and photos weigh less there than documents. The requirements read from the
 * request choose between the variants of the catch-all rule and of the reply rules. The blocks
 * rely on each other's line breaks and point to each other with "above" and "below", so their
 * order is part of the text.
 */
#include "sort/planners/taxonomy_prompt.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <set>
#include <vector>

#include "base/text.h"
#include "sort/plan/input_files.h"
#include "sort/plan/requirements.h"
#include "sort/plan/taxonomy.h"
#include "sort/planners/left_in_place.h"
#include "sort/planners/prompt_entries.h"

namespace quorva {
namespace {

constexpr std::string_view kBegin =
    R"(Below is EVERY file in a folder a user wants organized. Design the complete folder taxonomy for it — do NOT assign files yet.

Files: )";

// The request goes into the first gap and the fixed folders, as JSON, into the second.
constexpr std::string_view kRequiredRoots =
    R"({}

The request fixes the top folders: {}. Every folder of your tree is one of these, or lies below one.)";

constexpr std::string_view kExistingFolders =
    R"(These folders ALREADY EXIST in this location, from an earlier sort or from the user's own filing:
)";
constexpr std::string_view kExistingFolderRules =
    R"(

Extend this structure, do not replace it:
- REUSE an existing path character-for-character whenever it already describes a group in this corpus. A folder that exists and fits is always better than a new one that fits slightly better.
- Keep the existing top level. Do not re-parent existing folders under a new root, do not rename them, and do not introduce a parallel folder for a category that already has one.
- ADD new folders only for groups the existing structure genuinely cannot hold.
- Match the existing naming style and depth when you add.

)";

constexpr std::string_view kRules =
    R"(Rules:
- Cover the whole corpus: every file must have an obvious home in your tree.
- If the user's request says how to organize (e.g. "by client, then project") or names the folders to use, that IS the structure: build it with exactly those levels, in that order, using the user's own folder names, and add no levels the user did not ask for. Design only what the request leaves open. A tidy tree on a different axis than the one asked for is a wrong answer.
)";
// The first gap takes the true count of files, the second the whole phrase that size_rules() makes
// from the weighted count.
constexpr std::string_view kSize =
    R"(- This corpus has {} files: {}. Nest with "/" where a category has clear sub-groups, and count each leaf path, so "Clients/Acme" and "Clients/Globex" are two.
)";
constexpr std::string_view kSizeWithPhotos =
    R"(- Photos and videos from one event, trip or subject belong together in ONE folder, however many there are; do not split an event by count. A folder of documents should not hold more than about {} files.)";
constexpr std::string_view kSizeOfFolders =
    R"(- No folder should end up holding more than about {} files. If a category would, split it into sub-folders.)";
// "Above" is the list that taxonomy_design_prompt() writes before the rules. The number is that of
// the leaves, so it can be lower than the number of lines there.
constexpr std::string_view kExistingFoldersCount =
    R"(
- The {} existing folders listed above that hold files count toward that number. Keep every one of them, except a folder the request describes as unsorted, temporary or to be emptied: its files are the ones to place, so it is not part of the tree. Dropping any other existing folder forces its files to move.)";
constexpr std::string_view kTwoLevels =
    R"(
- A corpus this size does not fit a flat list of folders. Use two levels ("Category/Sub-category"), and where a category is mostly distinguished by date, give it a date level using the placeholder described below rather than inventing more top-level categories.)";
// Appended as it stands and never formatted, because fmt would take {year} or {Client} for
// arguments.
constexpr std::string_view kPlaceholders =
    R"(
- For a per-file date level, do NOT enumerate every year as its own path. Write one literal "YEAR" segment where the dates go (e.g. "Medical Records/YEAR"), spelled exactly that way — not YYYY, not {year} — and it is expanded per file when the files are assigned. Put it LAST, under the category ("Medical Records/YEAR", never "YEAR/Medical Records").
- For a level that holds one folder per client, project, property or person, when there are too many of them to list within the folder count above: do NOT list them, split them by letter ("A-C") or sort them into groups of your own. Write that level as ONE segment naming it in curly braces, e.g. "Clients/{Client}/{Project}/Reports". Each file's own client or project name is filled in when the files are assigned, and the path counts as one path. Only do this for names the files themselves carry in their names or contents, never for categories you would invent.
)";
constexpr std::string_view kCatchAll =
    R"(- Include exactly one catch-all folder named "Uncategorized" for files whose names carry no usable signal.)";
constexpr std::string_view kReviewRoot =
    R"(- Use {} as the only review destination. Do not add an Uncategorized root.)";
constexpr std::string_view kNoCatchAll =
    R"(- Do not add a catch-all root. Uncertain files must stay unchanged for review.)";
constexpr std::string_view kNames =
    R"(
- Folder names should be specific to THIS corpus (use the project/company/case names you see), not generic.
- Write folder names in )";

constexpr std::string_view kOptions =
    R"(Design {} DIFFERENT taxonomies for this same corpus, so the user can choose. )";
constexpr std::string_view kOptionsDiffer =
    R"(If the user's request already says how to organize, every option must keep that structure, differ only in what the request leaves open, and be labelled by that difference. Otherwise they must differ in ORGANIZING PRINCIPLE, not merely in wording — for example one grouped by subject, one by the people or organizations involved, one by document kind or life area. Do not return {} variations of the same tree.)";
constexpr std::string_view kOptionsKeepRoots =
    R"(Preserve the required roots and hierarchy order in every option. Vary only levels the user left unspecified.)";
// Holds JSON with single braces, so it is appended to the formatted blocks and not run through
// fmt::format() with them.
constexpr std::string_view kOptionsReply =
    R"( Each must independently satisfy every rule above.

Give each one a `label` of 2-4 plain words naming its organizing principle (e.g. "By subject", "By family member", "By document type").

Respond ONLY with valid JSON: {"options": [{"label": "...", "folders": ["folder1", "folder2/subfolder", ...]}, ...]})";
constexpr std::string_view kReply =
    R"(Respond ONLY with valid JSON: {"folders": ["folder1", "folder2/subfolder", ...]})";

// Rounds up, so a rest gets a whole unit: 101 by 50 is 3, and 0 stays 0. `by` must not be 0.
uint64_t divide_up(uint64_t count, uint64_t by) {
  return (count + by - 1) / by;
}

struct FolderRange {
  uint64_t least;
  uint64_t most;
};

// How many folders a tree for so many files should have, when it has `existing` ones already.
FolderRange range_of(uint64_t files, uint64_t existing) {
  FolderRange range{2, 12};
  if (files > kFewFiles) {
    // The range starts at 1.2 times this number and ends at 1.8 times, each rounded up. With 20
    // full folders that is 24 to 36. With 3 it would be 4 to 6, and the floors make it 8 to 14.
    const uint64_t full = divide_up(files, kFullFolder);
    // One folder for 50 files, held between 100 and 400. The upper end of the range may reach
    // 17/20 of it, thus 85 to 340.
    const uint64_t limit = std::min<uint64_t>(std::max<uint64_t>(divide_up(files, 50), 100), 400);
    range.least = std::max<uint64_t>(8, divide_up(6 * full, 5));
    range.most = std::min(std::max(divide_up(9 * full, 5), range.least + 6), 17 * limit / 20);
    // The cap can fall below the lower end: 400 full folders give a least of 480 against a cap of
    // at most 340. Both ends are then 480, and size_rules() writes "about 480" unless existing
    // folders raise the upper end.
    range.most = std::max(range.least, range.most);
  }
  // Folders that are there must fit, with room for two more: 30 leaves turn 2-12 into 2-32.
  if (existing > 0) range.most = std::max(range.most, existing + 2);
  return range;
}

// Those that have no other one below them.
uint64_t count_leaves(std::span<const std::string> folders) {
  // The slash keeps "Tax" from counting as the parent of "Taxes". Of "Clients", "Clients/Acme" and
  // "Tax", two are leaves. Folders are compared in pairs, so the work can grow with the square of
  // their number.
  return std::ranges::count_if(folders, [&](const std::string& folder) {
    return std::ranges::none_of(folders,
                                [&](const std::string& other) { return other.starts_with(folder + '/'); });
  });
}

std::string size_rules(const CorpusMeasure& corpus, uint64_t existing) {
  // Photos shrink the range through the weighted count, while the text below names the true count.
  const FolderRange range = range_of(corpus.weighted_count, existing);
  const std::string folders = range.most > range.least
                                  ? fmt::format("design {}-{} folders", range.least, range.most)
                                  : fmt::format("design about {} folders", range.least);
  std::string rules = fmt::format(kSize, corpus.file_count, folders);
  rules += corpus.is_mostly_photos() ? fmt::format(kSizeWithPhotos, kFullFolder)
                                     : fmt::format(kSizeOfFolders, kFullFolder);
  if (existing > 0) rules += fmt::format(kExistingFoldersCount, existing);
  // Then even a tree at the upper end of the range would hold more than kFewFiles weighted files
  // in a folder on average.
  if (corpus.weighted_count > kFewFiles * range.most) rules += kTwoLevels;
  return rules;
}

// Without fixed roots the tree gets "Uncategorized". With them such a root would break the rule
// that each folder lies in a fixed one, so uncertain files go to the review root if there is one,
// and otherwise stay where they are.
std::string catch_all_rule(const SortRequirements& required) {
  if (required.roots.empty()) return std::string(kCatchAll);
  if (!required.review_root) return std::string(kNoCatchAll);
  return fmt::format(kReviewRoot, json::json_quote_text(*required.review_root));
}

// The shape of the reply depends on the number: "folders" for one tree, "options" for several, and
// 0 counts as one. With fixed roots the options may differ only in the levels that are left open.
std::string reply_rules(const SortRequirements& required, uint32_t options) {
  if (options <= 1) return std::string(kReply);
  const std::string difference =
      required.roots.empty() ? fmt::format(kOptionsDiffer, options) : std::string(kOptionsKeepRoots);
  return fmt::format(kOptions, options) + difference + std::string(kOptionsReply);
}

// An empty request, or one of blanks, gets a stock phrase before the roots are looked at.
std::string request_of(std::string_view prompt, const SortRequirements& required) {
  prompt = trim(prompt);
  if (prompt.empty()) return "organize these files";
  if (required.roots.empty()) return std::string(prompt);
  return fmt::format(kRequiredRoots, prompt, json::to_json_string(required.roots));
}

std::string files_of(const SortToPlan& sort) {
  std::string lines;
  for (const InputFile& file : sort.files) {
    if (!lines.empty()) lines += ", ";
    lines += compact_file_line(file);
  }
  return lines;
}

std::set<std::string> collect_modified_years(std::span<const InputFile> files) {
  std::set<std::string> years;
  for (const InputFile& file : files) {
    // Files without a usable time add no year, and the set keeps each year once.
    if (const auto date = unix_secs_to_date(file.modified_at())) years.insert(date->substr(0, 4));
  }
  return years;
}

}  // namespace

std::string taxonomy_design_prompt(const SortToPlan& sort, std::span<const std::string> existing_folders,
                                   uint32_t options) {
  const SortRequirements required = sort_requirements(sort.prompt);
  // File names and the request go in as arguments, so braces in them are copied and not read as
  // gaps.
  std::string prompt =
      fmt::format("{}{}\nUser's request: {}\n\n", kBegin, files_of(sort), request_of(sort.prompt, required));
  if (const auto digest = content_digest_text(sort.contexts)) prompt += *digest + "\n\n";
  // A list that isn't empty has at least one leaf, so the size rule about folders "listed above"
  // appears exactly when this list does.
  if (!existing_folders.empty())
    prompt +=
        fmt::format("{}  {}{}", kExistingFolders, fmt::join(existing_folders, "\n  "), kExistingFolderRules);
  prompt += kRules;
  prompt += size_rules(measure_corpus(sort.files), count_leaves(existing_folders));
  // kPlaceholders ends with a line break because the catch-all rules begin without one. kNames
  // breaks off in the middle of a sentence, so the language must follow at once.
  prompt.append(kPlaceholders).append(catch_all_rule(required)).append(kNames);
  return prompt + sort.language + ".\n\n" + reply_rules(required, options);
}

CorpusMeasure measure_corpus(std::span<const InputFile> files) {
  CorpusMeasure corpus{.file_count = files.size()};
  // A file without a name is judged by its path.
  corpus.media_count = std::ranges::count_if(files, [](const InputFile& file) {
    const std::string_view name = file.name();
    return is_photo_or_video_name(name.empty() ? file.path() : name);
  });
  // Photos and videos weigh 12 hundredths, rounded up: 200 files with 150 photos weigh 50 + 18 =
  // 68. A single photo still weighs 1, so only an empty corpus weighs 0.
  corpus.weighted_count = corpus.file_count - corpus.media_count + divide_up(corpus.media_count * 12, 100);
  return corpus;
}

// Counts the years that occur, not the distance between them: 2015 and 2023 make 2.
uint64_t file_date_span(std::span<const InputFile> files) {
  return std::max<uint64_t>(1, collect_modified_years(files).size());
}

}  // namespace quorva
