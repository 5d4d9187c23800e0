#include "sort/planners/plan_prompts.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <utility>

#include "base/text.h"
#include "sort/plan/folder_templates.h"
#include "sort/plan/input_files.h"
#include "sort/plan/requirements.h"
#include "sort/planners/prompt_entries.h"

namespace quorva {
namespace {

constexpr std::string_view kSystem =
    R"(You are a file organization assistant. Given a list of files and a sorting prompt, categorize each file according to the prompt. Echo each input fileId exactly in the output file field for both sortingPlan and leftInPlace; identical basenames in different folders are different files. Respond with valid JSON only.)";
constexpr std::string_view kLanguageRule =
    R"( IMPORTANT: every new folder name you create MUST be written in {0}. Translate category names (for example Documents, Images, Invoices, Work, Personal) into {0}; do not leave them in English. Do NOT translate or change file names, file extensions, or the paths of folders that already exist.)";

constexpr std::string_view kBegin =
    R"(Given the following files, categorize each according to the sorting prompt.
Files:
)";
constexpr std::string_view kNewNames =
    R"(
Also suggest a more appropriate filename for each file. Ensure new filenames are descriptive, concise, and maintain their original file extensions. When a person's name belongs in a new filename, use the person the document is about (the child on a birth certificate, the holder of an ID, passport or license, the patient, the client, the employee), never someone who only issued, certified, registered, notarized, witnessed or signed it (a clerk, registrar, notary, doctor or other official). A file's 'contentSnippet' shows what it says and who it is about; go by it, not by 'entities', which list names without their roles. If you can't tell who a document is about, leave the name out.
)";
constexpr std::string_view kIndexedFiles =
    R"(
Indexed files include 'entities' extracted from their content (people, organizations, dates, topics) or a short 'contentSnippet' of it. Use this distilled signal — not filename alone — to make informed sorting decisions. Files without these fields are not yet indexed; fall back to filename, extension, and path.
)";
constexpr std::string_view kExistingFolders =
    R"(
EXISTING FOLDERS — already created by previous batches in this sort. Stay consistent across the whole sort:
)";
constexpr std::string_view kExistingFolderRules =
    R"(

Rules for choosing target folders in this batch:
- REUSE: If a file clearly belongs in an existing folder above (same project, topic, or category as the folder's name), use that EXACT path — character-for-character, no modifications, no added subfolders, no pluralization.
- DO NOT DEEPEN: Never create a subfolder of an existing folder. If "Projects/Alpha" exists, put ALL Alpha-project files in "Projects/Alpha" — do not create "Projects/Alpha/Drafts", "Projects/Alpha/Reports", or "Projects/Alpha/Notes".
- DO NOT DUPLICATE: Never create a parallel folder for a category that already exists. If "Archives/ZIP" exists, do not also create "Archives" or "Documents/ZIP".
- DO CREATE NEW (when warranted): If a file does NOT clearly belong in any existing folder, create a NEW top-level folder for it. Do not force a misfit by jamming the file into a vaguely-related folder. For example, a file tagged with project "Beta" with no existing "Projects/Beta" folder should go into a NEW "Projects/Beta" folder you create, NOT into an unrelated existing project folder like "Projects/Alpha". New folders must match the existing hierarchy's naming style and depth.
)";

// Where no folders are given.
constexpr std::string_view kOwnFolders =
    R"(

ORGANIZING AXIS: If the request names HOW to organize ("by client", "by file type and project", "by year"), that IS the structure. Build the tree on the named axis and nothing else, using the order given: "by file type and project" means the file type is the top level and the project is the level under it. Design your own categories ONLY when the request names no axis. A tidy tree built on a different axis than the one asked for is a wrong answer, however sensible it looks.

SCOPED REQUESTS: If the user's request restricts this sort to a SUBSET of the files (e.g. "put anything matching X into folder Y", "group the duplicates", "only sort the invoices"), then:
- Include ONLY the matching files in sortingPlan, and only create the folder(s) the request calls for.
- List every NON-matching file in "leftInPlace" with a brief reason. Those files stay exactly where they are — that is the correct outcome, not a failure.
- Do NOT reorganize, rename, or invent folders for files the user did not ask about. Forcing an unrelated file into the requested folder is worse than leaving it alone.
If the request is a general organize-these-files instruction, )";
constexpr std::string_view kEachFileOnceOrFiled =
    R"(every file appears exactly once: in sortingPlan, or in "leftInPlace" only when it is already filed (see ALREADY FILED below).)";
constexpr std::string_view kEachFileOnce =
    R"(sortingPlan must cover every file and "leftInPlace" must be empty.)";

// Where some are.
constexpr std::string_view kGivenFolders =
    R"(

IMPORTANT - You MUST place every file into one of these EXACT folders. Do not invent or create any other folders.

Allowed folders: )";
constexpr std::string_view kFallback =
    R"(

If a file does not clearly fit any of the allowed folders, place it in: ")";
constexpr std::string_view kFolderNotes =
    R"(

The user described what belongs in these folders. Follow these descriptions over your own reading of the filenames:)";
constexpr std::string_view kYearFolders =
    R"(

One of the path segments above is the literal word "YEAR". That is a TEMPLATE, not a folder name. For each file, replace the "YEAR" segment with that file's 4-digit year (from its 'taken:' date if present, else 'created:', else 'modified:') and keep EVERY OTHER segment character-for-character as written. Example: a 2024 file for "Medical Records/YEAR" goes to "Medical Records/2024". Never emit the word "YEAR" in a target folder, never drop the year segment, and never move the year ahead of the category ("2024/Medical Records" is WRONG).)";
constexpr std::string_view kNamedFolders =
    R"(

Path segments in curly braces, like "{Client}", are TEMPLATES, not folder names. For each file, replace every {...} segment with that file's own name of exactly that kind, read from its name or contents, and keep EVERY OTHER segment character-for-character as written. Example: a report for Acme Pty Ltd under "Clients/{Client}/Reports" goes to "Clients/Acme Pty Ltd/Reports". A slot only takes what it is named for: {Client} takes the client the file is for, never a site, bore, project or document name. Each slot is exactly ONE folder holding the whole name, e.g. "Oak Hill Production Bore 3", never split into "Oak Hill/Production Bore 3", and add no levels of your own between the slots. Write each name in full (keep "Pty Ltd" and the like) and the same way for every file that belongs to it. If a file does not say what goes in a slot, do not guess and do not write a stand-in such as "Unknown" or "Other": put that file in the fallback folder above.)";
constexpr std::string_view kNoSubfolders =
    R"(

Do not nest under these folders. Use the exact folder name with no slashes ("/").)";
constexpr std::string_view kSubfolders =
    R"(

You MAY use subfolders under any allowed folder using "/" (e.g. "PEOPLE/CHILDREN").)";

constexpr std::string_view kAlreadyFiled =
    R"(

ALREADY FILED: a file's "relativeDir" value is the folder it sits in today, relative to the folder being sorted. If that folder is already the right home for the file under the requested organization (the folder you would choose for it, or a more specific subfolder of that folder), the file is already filed: list it in "leftInPlace" with the reason "already filed" and do NOT put it in sortingPlan. Never pull a file up out of a subfolder into its parent, and never move it sideways into a folder that means the same thing as the one it is in. Move a file only when its current folder is wrong for it. A file with no "relativeDir" sits loose in the folder being sorted and always needs a home.)";
constexpr std::string_view kReplyRules =
    R"(
For each file, include a brief 'reason' explaining why you chose that folder.
IMPORTANT: Only sort actual files (with extensions) - ignore folders.
Support nested folders using '/' as path separator.
Every folder you name is RELATIVE to the folder being sorted, which already exists. Never start a folder with the name of the folder the files are already in: a file's 'folder:' or "relativeDir" value says where it lives now, not a folder to create. Sorting a folder named "Probate" into "Probate/Estate of X" would create "Probate/Probate/Estate of X" on disk. Write "Estate of X".
Respond with JSON in this format:
)";
constexpr std::string_view kReplyWithNames =
    R"({"newFolders":["folder1","folder2"],"sortingPlan":[{"file":"name","targetFolder":"folder1","rename":"new_name","reason":"why"}],"leftInPlace":[{"file":"name","reason":"why it stays"}]})";
constexpr std::string_view kReply =
    R"({"newFolders":["folder1","folder2"],"sortingPlan":[{"file":"name","targetFolder":"folder1","reason":"why"}],"leftInPlace":[{"file":"name","reason":"why it stays"}]})";

constexpr std::string_view kInstruction =
    R"(]

The user wants to modify this plan with the following instruction:
)";
constexpr std::string_view kIterationReply =
    R"(

Please produce an updated sorting plan in the same JSON format.
Respond with JSON: {"newFolders":[...],"sortingPlan":[...]})";

bool has_folder(const InputFile& file) {
  return !file.relative_dir().empty();
}

std::string entries_of(const SortToPlan& sort, std::span<const InputFile> files) {
  const auto entry = sort.rename ? file_prompt_entry_with_preview : file_prompt_entry;
  std::string lines;
  for (const InputFile& file : files) {
    if (!lines.empty()) lines += '\n';
    lines += entry(file, context_of(file, sort.contexts));
  }
  return lines;
}

std::string notes_on(const FolderConstraint& folders) {
  std::string lines;
  for (const auto& [folder, note] : folders.notes) {
    const bool is_listed = std::ranges::find(folders.folders, folder) != folders.folders.end();
    if (is_listed && !trim(note).empty()) lines += fmt::format("\n- \"{}\": {}", folder, trim(note));
  }
  return lines.empty() ? lines : std::string(kFolderNotes) + lines;
}

std::string folder_rules(const FolderConstraint& folders) {
  std::vector<std::string> list = folders.folders;
  if (folders.fallback == kNoMatchingFolder) list.push_back(folders.fallback);
  std::string rules =
      fmt::format("{}{}{}{}\"", kGivenFolders, json::to_json_string(list), kFallback, folders.fallback);
  rules += notes_on(folders);
  if (std::ranges::any_of(folders.folders, path_has_template_segment)) rules += kYearFolders;
  if (std::ranges::any_of(folders.folders, path_has_brace_segment)) rules += kNamedFolders;
  return rules.append(folders.strict ? kNoSubfolders : kSubfolders);
}

}  // namespace

std::string folder_language(const std::optional<std::string>& wish) {
  const std::string_view language = wish ? trim(*wish) : std::string_view();
  return language.empty() ? "English" : std::string(language);
}

std::string sort_system_prompt(std::string_view language) {
  language = trim(language);
  if (language.empty() || equal_but_ascii_case(language, "english")) return std::string(kSystem);
  return std::string(kSystem) + fmt::format(kLanguageRule, language);
}

std::string sort_batch_prompt(const SortToPlan& sort, const PromptBatch& batch) {
  std::string prompt(kBegin);
  prompt += entries_of(sort, batch.files);
  prompt += fmt::format("\nSorting Prompt: {}{}\n", sort.prompt,
                        requirement_prompt_text(sort_requirements(sort.prompt)));
  if (sort.rename) prompt += kNewNames;
  if (!sort.contexts.empty()) prompt += kIndexedFiles;
  if (batch.existing_folders && !batch.existing_folders->empty())
    prompt += fmt::format("{}  {}{}", kExistingFolders, fmt::join(*batch.existing_folders, "\n  "),
                          kExistingFolderRules);
  prompt += fmt::format("\nCONTEXT: Batch {} of {}. Sorting {} files out of {} total.\n", batch.number,
                        batch.total, batch.files.size(), sort.files.size());

  const bool some_are_filed = std::ranges::any_of(batch.files, has_folder);
  if (batch.folders) {
    prompt += folder_rules(*batch.folders);
  } else {
    prompt.append(kOwnFolders).append(some_are_filed ? kEachFileOnceOrFiled : kEachFileOnce);
  }
  if (some_are_filed) prompt += kAlreadyFiled;
  return prompt.append(kReplyRules).append(sort.rename ? kReplyWithNames : kReply);
}

LLMRequest sort_batch_request(const SortToPlan& sort, const PromptBatch& batch, uint32_t longest_answer) {
  LLMRequest request;
  request.task_type = TaskType::kSort;
  request.system_prompt = sort_system_prompt(sort.language);
  request.user_prompt = sort_batch_prompt(sort, batch);
  request.max_tokens = longest_answer;
  request.response_format = ResponseFormat::kJson;
  return request;
}

uint32_t longest_plan(size_t files, bool rename) {
  return std::min<size_t>(kLongestPlan, files * (rename ? 160 : 110) + 1024);
}

std::string plan_iteration_prompt(const ExistingPlan& plan, std::span<const InputFile> files,
                                  std::string_view instruction, const FileContexts& contexts) {
  std::vector<std::string> entries;
  for (const InputFile& file : files) entries.push_back(file_prompt_entry(file, context_of(file, contexts)));
  ExistingPlan shown = plan;
  for (SortingPlan& row : shown.sorting_plan) {
    row = with_plain_reason(std::move(row));
    row.file_stamp.reset();  // It says nothing about places.
  }
  return fmt::format("Here is an existing sorting plan:\n{}\n\nFiles: [{}{}{}{}",
                     json::to_json_string_indented(shown), fmt::join(entries, ", "), kInstruction,
                     instruction, kIterationReply);
}

}  // namespace quorva
