/*
 * Puts together the questions that ask a model for a plan: one for a batch of files, and one that
 * has a misshapen answer written again. sort_batch_prompt first works out facts about the batch
 * and then appends the text blocks that fit them. Some facts are read from the finished entry
 * lines by their JSON keys, so that the rules speak of what the model really gets to see. Both
 * requests share the system prompt and ask for JSON.
 */
#include "sort/planners/plan_prompts.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <filesystem>
#include <set>
#include <utility>

#include "base/local_date.h"
#include "base/paths.h"
#include "base/text.h"
#include "sort/plan/customers.h"
#include "sort/plan/folder_templates.h"
#include "sort/plan/input_files.h"
#include "sort/plan/requirements.h"
#include "sort/planners/companions.h"
#include "sort/planners/file_dates.h"
#include "sort/planners/left_in_place.h"
#include "sort/planners/prompt_entries.h"

namespace quorva {
namespace {

constexpr std::string_view kSystem =
    R"(You are a file organization assistant. You sort a person's files as their sorting prompt says. Echo each input fileId exactly in the output file field for both sortingPlan and leftInPlace; identical basenames in different folders are different files. Respond with valid JSON only.)";
// Starts with a space because it goes on in the same paragraph as kSystem.
constexpr std::string_view kLanguageRule =
    R"( IMPORTANT: write reasons and the names of folders that you make up in {0}, also common ones such as Documents or Invoices. A folder that the sorting prompt names keeps that name as it is written there, in whatever language, and so do existing folders and files.)";

constexpr std::string_view kBegin =
    R"(Sort these files as the sorting prompt says.
Files:
)";

constexpr std::string_view kOwnWords =
    R"(
The sorting prompt retells what the person wrote themselves, the newest last: {}
- Wherever it has lost something that they say of these files, such as an exception or a name, their own words hold. What they say of other folders or other wishes is no part of this sort.
)";

constexpr std::string_view kEarlierWish =
    R"(
The last sort of this folder was asked for so: {}. That is what the sorting prompt means by "before".
)";

// Each of these stands in a question only where it is true of the sort, and none may contradict another.
constexpr std::string_view kWhoDecides =
    R"(
The sorting prompt decides. What follows holds where it says nothing else.
- Each file stands in your answer once. Files that the prompt isn't about, or leaves alone, stay as they are: list them in "leftInPlace" with the reason. All others go into "sortingPlan".)";
constexpr std::string_view kOwnFolders =
    R"(
- If the prompt says how to organize ("by client", "by type and project"), build exactly these levels, in this order, the first one on top. Choose categories of your own only if it names none.)";
// No space stands before the slot, since each line that lines_of puts there begins with its own
// line break.
constexpr std::string_view kKnownFolders =
    R"(
- These folders are there already, or planned for other files:{}
  Use one, written exactly as here, wherever it is what the prompt asks for, unless the prompt wants it gone. Name new ones in their style.)";

constexpr std::string_view kGivenFolders =
    R"(
- Put files only into these folders, written exactly as here:{})";
// The slot takes "one level " for an explicit list and nothing otherwise, which allows folders at
// greater depth.
constexpr std::string_view kFoldersBelow =
    R"(
- You may also use folders {}below them, such as "People/Children" for "People".)";
constexpr std::string_view kFallback =
    R"(
- What fits none of them goes into "{}".)";
constexpr std::string_view kNoFallback =
    R"(
- What fits none of them stays, too: list it in "leftInPlace".)";
constexpr std::string_view kFolderNotes =
    R"(
- What a folder is for counts more than its name.)";
constexpr std::string_view kDateFolders =
    R"(
- Words for a date in these folders stand for the file's own date, in digits: a file of March 2024 goes into {}.)";
constexpr std::string_view kDateFolder = R"("{}" for "{}")";
// "{Client}" is meant literally, so this block must be appended as it is. In fmt::format the
// braces would be taken for a named argument.
constexpr std::string_view kNamedFolders =
    R"(
- Names in curly braces stand for the file's own: a report for Acme Pty Ltd under "Clients/{Client}/Reports" goes into "Clients/Acme Pty Ltd/Reports". {Client} is the client that the file is for, never a site, a project or a document. Each is one folder, with the whole name, written the same way for all its files. A file that doesn't say the name does not fit there.)";

constexpr std::string_view kNoCopies =
    R"(
- Exact copies have been found by their contents, and are set aside already: no file here is a copy of another, whatever its name says. If the prompt asks for that, it is done.)";
constexpr std::string_view kCopies =
    R"(
- "copyOf" names the file of which this one is an exact copy. What the prompt says of duplicates is about the copy alone.)";
constexpr std::string_view kClients =
    R"(
- A client's folder is for files that are for or about that client, as the file itself says: never for another one in the same trade or country, nor for somebody who is only mentioned. A file that names no client fits no client's folder.)";
constexpr std::string_view kContents =
    R"(
- "contentSnippet" and "entities" tell what a file says. Go by them first, and by its name where they are missing.)";
// The slot takes kElseStays, or nothing when a fallback folder takes what fits nowhere.
constexpr std::string_view kNoText =
    R"(
- "noText" tells why a file's words are not known. That decides if the prompt speaks of such files. Else go by the name{}.)";
constexpr std::string_view kElseStays = ", and leave the file where it is if that doesn't tell enough";
constexpr std::string_view kNamesAlone =
    R"(
- These files have not been read. If the prompt asks for something that a file's name doesn't tell ("scan0023.pdf"), the file stays: list it in "leftInPlace" with the reason "name doesn't tell".)";
constexpr std::string_view kCompanions =
    R"(
- What belongs to another file by its name (edits of a photo, subtitles, parts of a map) goes where that one goes.)";
constexpr std::string_view kPictures =
    R"(
- Nobody has seen what pictures and videos show. Go by what is known of them, such as day, place, camera and name{}.)";
// Has no line break and no dash in front because it continues the point of kPictures, and so must
// be appended right after it.
constexpr std::string_view kUndatedPictures =
    R"( Where no date taken is known, take the one in the name, or else "modifiedAt", which may only be the day of a copy.)";
constexpr std::string_view kFiledFiles =
    R"(
- "relativeDir" is the folder in which a file lies now. If that is the right one, or lies below the right one, the file is filed already: list it in "leftInPlace" with the reason "already filed"{}.)";
constexpr std::string_view kToTop =
    R"(
- A file that shall leave its folder and lie right in the sorted folder{} gets "." as its "targetFolder".)";
constexpr std::string_view kNewNames =
    R"(
- In "rename" each file in "sortingPlan" gets a better name, short and clear, with its extension; one whose name is good keeps it. New names are in the language of the document, unless the prompt asks for another; the person's own is {}. A person's name in it is that of the one whom the document is about (the patient, the client, the holder of an ID), not of who issued or signed it, unless the prompt asks for the sender. "contentSnippet" tells who that is; if you can't tell, leave the name out.
- Whoever asks for names only wants no file moved. A file that keeps its folder and gets a new name stands in "sortingPlan", too, with an empty "targetFolder".)";

constexpr std::string_view kReplyRules =
    R"(
- "reason" says in a few words why the file goes there, and addresses nobody. Folders are written from the sorted folder on, with "/" between their levels.

Respond with JSON in this format:
)";
// The braces are JSON, so this text is appended or passed as an argument, never used as a format.
// Models may echo the example values: meant_places.cpp drops "folder1" and "folder2" by
// kExampleFolders and "new_name" by kNoName. Whoever changes the examples here must change them
// there, too.
constexpr std::string_view kReplyWithNames =
    R"({"newFolders":["folder1","folder2"],"sortingPlan":[{"file":"name","targetFolder":"folder1","rename":"new_name","reason":"why"}],"leftInPlace":[{"file":"name","reason":"why it stays"}]})";
constexpr std::string_view kReply =
    R"({"newFolders":["folder1","folder2"],"sortingPlan":[{"file":"name","targetFolder":"folder1","reason":"why"}],"leftInPlace":[{"file":"name","reason":"why it stays"}]})";

// The six slots are filled by position: the fault, the files, the wish, the answer, the folders
// that are there, and the form of the reply. A slot that is moved here needs its argument moved in
// asked_form_request.
constexpr std::string_view kOnceMore =
    R"(You were asked where these files shall go, and have answered in a form of your own: {}. Write your answer once more, in the form below.
Files: {}
What the person had asked for: {}
Your answer:
{}

- Change no decision. Where your answer changes its mind, what it says last holds.
- "targetFolder" is the path of a folder, from the sorted folder on, with "/" between its levels: without counts, marks or remarks, and without headings that are no folders. If your answer tells the levels apart, such as year and kind, join them as the person wants.{}
- Files that your answer leaves where they are stand in "leftInPlace", each by its name, also where it speaks of "all others". Leave out those of which it says nothing.

Respond with JSON in this format:
{})";
constexpr std::string_view kThereAlready =
    R"( These are there already, and written exactly as here where your answer means one of them: {}.)";

bool has_folder(const InputFile& file) {
  return !file.relative_dir().empty();
}

// Gives one entry for each file, in the order of the files. sort_batch_prompt relies on that when
// it pairs entries[i] with batch.files[i], so no file may be skipped here.
std::vector<std::string> entries_of(const SortToPlan& sort, std::span<const InputFile> files) {
  const auto entry = sort.rename ? file_prompt_entry_with_preview : file_prompt_entry;
  std::vector<std::string> lines;
  for (const InputFile& file : files) lines.push_back(entry(file, context_of(file, sort.contexts)));
  return lines;
}

// Quotes and colon belong to the search, so that the bare word "entities" in a file's name doesn't
// pass for the key.
bool tells_contents(std::string_view entry) {
  const auto has = [&](std::string_view key) { return entry.find(key) != std::string_view::npos; };
  return has(R"("contentSnippet":)") || has(R"("entities":)");
}

bool some_tell(std::span<const std::string> entries, std::string_view key) {
  return std::ranges::any_of(entries,
                             [&](const std::string& entry) { return entry.find(key) != entry.npos; });
}

// Owners are sought among the files passed in, which are those of one batch. A subtitle whose film
// is in another batch doesn't bring up the rule.
bool has_companions(std::span<const InputFile> files) {
  std::vector<std::filesystem::path> paths;
  for (const InputFile& file : files) paths.emplace_back(file.path());
  return std::ranges::any_of(owners_of_companions(paths),
                             [](const auto& owner) { return owner.has_value(); });
}

// What the person says about it.
std::string_view note_on(const std::string& folder, const FolderConstraint* given) {
  // Without a list the iterator is a mere placeholder that must not be compared or read, so the
  // return tests given first. The view that comes back points into the notes and lives no longer
  // than they do.
  const auto note = given ? given->notes.find(folder) : std::map<std::string, std::string>::const_iterator();
  return given && note != given->notes.end() ? trim(note->second) : std::string_view();
}

// One line for each that there is room for: "Work" is for pay and taxes, holds "payslip May.pdf"
std::string lines_of(std::span<const std::string> folders, const FolderConstraint* given,
                     const SortToPlan& sort, const PromptBatch& batch) {
  // Names of files that lie in a folder are told just when the batch has the full allowance of
  // folders. A batch with a smaller one gets shorter lines as well as fewer of them.
  const bool has_room = batch.most_folders == kMostFoldersToTell;
  std::string lines;
  for (const std::string& folder :
       folders_to_tell({folders.begin(), folders.end()}, batch.files, sort.contexts, batch.most_folders)) {
    lines += "\n  " + json::json_quote_text(folder);
    const std::string_view note = note_on(folder, given);
    if (!note.empty()) lines += fmt::format(" is for {}", note);
    const auto files = sort.earlier_places.find(folder);
    if (!has_room || files == sort.earlier_places.end()) continue;
    std::vector<std::string> names;
    for (const std::string& name : files->second) names.push_back(json::json_quote_text(name));
    lines += fmt::format("{} holds {}", note.empty() ? "" : ",", fmt::join(names, ", "));
  }
  return lines;
}

// Shows how date words are filled in, with three examples at most. Folders that the date leaves
// unchanged are passed over, since they would show nothing. The month must stay the one that
// kDateFolders speaks of, March 2024.
std::vector<std::string> examples_of_dates(const FolderConstraint& folders) {
  constexpr size_t kMostExamples = 3;
  std::vector<std::string> examples;
  for (const std::string& folder : folders.folders) {
    const auto dated = with_dates(folder, folders.there, "2024-03");
    if (dated && *dated != folder && examples.size() < kMostExamples)
      examples.push_back(fmt::format(kDateFolder, *dated, folder));
  }
  return examples;
}

// Describes the folders to choose from, and then adds a rule just where a folder of the list calls
// for it: notes, date words, names in braces. The last sentence says where the rest goes, and
// kNoMatchingFolder as fallback means that it stays.
std::string folder_rules(const FolderConstraint& folders, const SortToPlan& sort, const PromptBatch& batch) {
  const auto has_note = [&](const std::string& folder) { return !note_on(folder, &folders).empty(); };
  std::string rules = fmt::format(kGivenFolders, lines_of(folders.folders, &folders, sort, batch));
  if (std::ranges::any_of(folders.folders, has_note)) rules += kFolderNotes;
  if (!folders.strict) rules += fmt::format(kFoldersBelow, folders.explicit_list ? "one level " : "");
  // Tests the part of a path that is still to be made. A folder that is on the disk with such a
  // word in its name is used as it stands and needs no rule about blanks.
  const auto has_one = [&](bool (&is_one)(std::string_view)) {
    return std::ranges::any_of(folders.folders, [&](const std::string& folder) {
      return is_one(folders.there.part_to_make(folder));
    });
  };
  if (has_one(path_has_template_segment))
    rules += fmt::format(kDateFolders, fmt::join(examples_of_dates(folders), ", "));
  if (has_one(path_has_brace_segment)) rules += kNamedFolders;
  return rules += folders.fallback == kNoMatchingFolder ? std::string(kNoFallback)
                                                        : fmt::format(kFallback, folders.fallback);
}

// The folders of the batch, or the top ones that the wish itself fixes.
std::optional<FolderConstraint> given_folders(const SortToPlan& sort, const PromptBatch& batch) {
  // A list that comes with the batch goes before the roots in the prompt. Roots make a loose
  // constraint: strict and explicit_list are off, so folder_rules allows folders below them at any
  // depth. Nothing comes back when the prompt fixes no roots either, and then the question carries
  // kOwnFolders instead.
  if (batch.folders) return *batch.folders;
  const SortRequirements required = sort_requirements(sort.prompt);
  if (required.roots.empty()) return std::nullopt;
  return FolderConstraint{.folders = required.roots,
                          .fallback = required.review_root.value_or(std::string(kNoMatchingFolder)),
                          .notes = {},
                          .strict = false,
                          .explicit_list = false};
}

// Of a list, only those that it allows without naming them.
std::vector<std::string> known_folders(const PromptBatch& batch,
                                       const std::optional<FolderConstraint>& given) {
  std::vector<std::string> known;
  if (!batch.existing_folders) return known;
  known.assign(batch.existing_folders->begin(), batch.existing_folders->end());
  if (!given) return known;
  const AllowedFolders allowed(*given);
  // A folder on the list is told by folder_rules already and would stand in the question twice.
  // One that the list doesn't allow would contradict the rule to use the given folders alone.
  std::erase_if(known, [&](const std::string& folder) {
    return std::ranges::find(given->folders, folder) != given->folders.end() ||
           !is_allowed_folder(folder, allowed, given->strict);
  });
  return known;
}

// The wish, the given folders or those already known may bring up clients; one of the three is
// enough for the rule.
bool is_about_clients(std::string_view wish, const std::optional<FolderConstraint>& given,
                      std::span<const std::string> known) {
  return speaks_of_clients(wish) || std::ranges::any_of(known, speaks_of_clients) ||
         (given && std::ranges::any_of(given->folders, speaks_of_clients));
}

}  // namespace

// A missing wish and one of blanks both mean English, so the sentence in kNewNames always names a
// language.
std::string folder_language(const std::optional<std::string>& wish) {
  const std::string_view language = wish ? trim(*wish) : std::string_view();
  return language.empty() ? "English" : std::string(language);
}

// English, in whatever case, and a blank language need no further rule, and the system prompt
// stays kSystem alone.
std::string sort_system_prompt(std::string_view language) {
  language = trim(language);
  if (language.empty() || equal_but_ascii_case(language, "english")) return std::string(kSystem);
  return std::string(kSystem) + fmt::format(kLanguageRule, language);
}

// Writes the files first, then the wish with its context, then the rules, and last the form of the
// reply. Folders, entries and flags are worked out before any text is added, because several rules
// depend on more than one of them and must not contradict each other.
std::string sort_batch_prompt(const SortToPlan& sort, const PromptBatch& batch) {
  const std::optional<FolderConstraint> given = given_folders(sort, batch);
  const std::vector<std::string> known = known_folders(batch, given);
  const std::vector<std::string> entries = entries_of(sort, batch.files);
  const bool some_are_filed = std::ranges::any_of(batch.files, has_folder);
  const bool has_contents = std::ranges::any_of(entries, tells_contents);
  const bool has_no_text = some_tell(entries, R"("noText":)");
  bool some_are_unseen = false, some_are_undated = false, has_documents = false;
  for (size_t i = 0; i < entries.size(); ++i) {
    // A picture whose entry tells contents, such as a scan that was read, is neither unseen nor a
    // document and sets none of the three flags. A date is asked for just with unseen pictures, so
    // some_are_undated implies some_are_unseen.
    const bool is_unseen = is_photo_or_video_name(batch.files[i].name()) && !tells_contents(entries[i]);
    some_are_unseen |= is_unseen;
    has_documents |= !is_photo_or_video_name(batch.files[i].name());
    some_are_undated |= is_unseen && date_taken(batch.files[i]).empty();
  }

  std::string prompt = fmt::format("{}{}", kBegin, fmt::join(entries, "\n"));
  // The wish goes in as an argument. Joined to the format string, a wish such as
  // "Clients/{Client}" would make fmt fail on its braces.
  prompt += fmt::format(
      "\nSorting Prompt: {}\n\nCONTEXT: Batch {} of {}. Sorting {} files out of {} total. Today is {}.\n",
      sort.prompt, batch.number, batch.total, batch.files.size(), sort.files.size(), local_date_today());
  if (!sort.own_words.empty()) prompt += fmt::format(kOwnWords, json::json_quote_text(sort.own_words));
  if (!sort.earlier_wish.empty())
    prompt += fmt::format(kEarlierWish, json::json_quote_text(sort.earlier_wish));
  prompt += kWhoDecides;
  prompt += given ? folder_rules(*given, sort, batch) : std::string(kOwnFolders);
  // No constraint is passed here, so these lines carry no notes, though they may still name files
  // that the folders hold.
  if (!known.empty()) prompt += fmt::format(kKnownFolders, lines_of(known, nullptr, sort, batch));
  if (sort.without_copies) prompt += kNoCopies;
  if (some_tell(entries, R"("copyOf":)")) prompt += kCopies;
  if (is_about_clients(sort.prompt, given, known)) prompt += kClients;
  if (has_contents) prompt += kContents;
  // A fallback folder takes whatever fits nowhere. Blocks that tell the model to leave unclear
  // files in place would contradict it, so this flag shortens kNoText and keeps kNamesAlone out.
  const bool has_place_for_rest = given && given->fallback != kNoMatchingFolder;
  if (has_no_text) prompt += fmt::format(kNoText, has_place_for_rest ? "" : kElseStays);
  const bool may_stay = sort.has_wish && !has_place_for_rest;
  // Speaks for a batch in which no entry has contents or a reason for their absence. As soon as
  // one entry has "noText", kNoText covers the unread files instead.
  if (has_documents && !has_contents && !has_no_text && may_stay) prompt += kNamesAlone;
  if (has_companions(batch.files)) prompt += kCompanions;
  if (some_are_unseen)
    prompt += fmt::format(kPictures, sort.rename ? ", and name them after that alone" : "");
  if (some_are_undated) prompt += kUndatedPictures;
  // With renaming, a file in its right folder may still need a row for its new name. Without this
  // exception the rule would send it to "leftInPlace", where a row has no "rename".
  if (some_are_filed) prompt += fmt::format(kFiledFiles, sort.rename ? ", unless it gets a new name" : "");
  // Left out when folders are given, since "." is none of them and the rules allow no others.
  if (some_are_filed && !given) {
    const auto name = last_name(sort.folder);  // The person may call it by its name.
    prompt += fmt::format(kToTop, name ? fmt::format(" ({})", json::json_quote_text(*name)) : "");
  }
  if (sort.rename) prompt += fmt::format(kNewNames, folder_language(sort.language));
  return prompt.append(kReplyRules).append(sort.rename ? kReplyWithNames : kReply);
}

// The caller sets the limit of the answer here, while asked_form_request works out its own with
// longest_plan.
LLMRequest sort_batch_request(const SortToPlan& sort, const PromptBatch& batch, uint32_t longest_answer) {
  LLMRequest request;
  request.task_type = TaskType::kSort;
  request.system_prompt = sort_system_prompt(sort.language);
  request.user_prompt = sort_batch_prompt(sort, batch);
  request.max_tokens = longest_answer;
  request.response_format = ResponseFormat::kJson;
  return request;
}

// Asks for the same decisions in the proper form, so the earlier answer is passed on in full along
// with the fault found in it. The files are given by key alone, without entries: nothing is to be
// judged anew, and their contents would invite just that.
LLMRequest asked_form_request(const SortToPlan& sort, std::span<const InputFile> files,
                              std::string_view answer, std::string_view fault) {
  const auto quoted = [](const std::vector<std::string>& texts) {
    std::vector<std::string> all;
    for (const std::string& text : texts) all.push_back(json::json_quote_text(text));
    return fmt::format("{}", fmt::join(all, ", "));
  };
  std::vector<std::string> names;
  for (const InputFile& file : files) names.push_back(relative_ref_key(file));
  // A set, because a folder may be both on the disk and on the list and should be named once.
  std::set<std::string> there(sort.existing_folders.begin(), sort.existing_folders.end());
  if (sort.folders) there.insert(sort.folders->folders.begin(), sort.folders->folders.end());
  // A quarter of the usual number, so 100 folders at most. They serve to get the spelling right,
  // and notes or files held are not told.
  const std::vector<std::string> known =
      folders_to_tell({there.begin(), there.end()}, files, sort.contexts, kMostFoldersToTell / 4);
  LLMRequest request;
  request.task_type = TaskType::kSort;
  request.system_prompt = sort_system_prompt(sort.language);
  // When no folder is known the whole sentence is left out, rather than ending in an empty list.
  request.user_prompt = fmt::format(kOnceMore, fault, quoted(names), sort.prompt, answer,
                                    known.empty() ? "" : fmt::format(kThereAlready, quoted(known)),
                                    sort.rename ? kReplyWithNames : kReply);
  request.max_tokens = longest_plan(files.size(), sort.rename);
  request.response_format = ResponseFormat::kJson;
  return request;
}

// Reckons with 110 tokens for each file, or 160 with a new name, and 1024 on top. For 50 files
// that makes 6524, or 9024 with renaming, unless kLongestPlan is lower. The minimum is taken in
// size_t, before the result is narrowed to 32 bits, so a huge number of files ends at the cap and
// doesn't wrap round in the conversion.
uint32_t longest_plan(size_t files, bool rename) {
  return std::min<size_t>(kLongestPlan, files * (rename ? 160 : 110) + 1024);
}

}  // namespace quorva
