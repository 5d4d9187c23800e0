/*
 * Writes the question that asks a model for changes to a plan. write() puts it together in one
 * pass: the wish, the folders, the files, then the rules and the reply format. The files are
 * chosen first, because their order follows the words of the wish and the folders that are told
 * depend on them. Both parts are cut by the same byte budget, and each file that is told lands in
 * a shared list whose size is returned with the text.
 */
#include "sort/preview/change_question.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <numeric>
#include <set>
#include <utility>
#include <vector>

#include "base/local_date.h"
#include "base/text.h"
#include "json/value.h"
#include "sort/plan/customers.h"
#include "sort/plan/input_files.h"
#include "sort/planners/folders_to_tell.h"
#include "sort/planners/prompt_entries.h"

namespace quorva {
namespace {

using json::json_quote_text;

constexpr size_t kBytesForFolder = 120;  // Of the room, so that the files have most of it.

constexpr std::string_view kBegin =
    R"(Today is {}. A person looks at a plan that puts their files into folders. Nothing has moved yet. They want this changed:
{}
)";
constexpr std::string_view kPlanWish = R"(
The plan was made for this wish: {}
)";
constexpr std::string_view kLast = R"(
The change before this one, which is in the plan already: {}
)";

constexpr std::string_view kFolders = R"(
The folders, and how many files go there:
)";
constexpr std::string_view kAllowedFolders = R"(
The folders that may be used, and how many files go there. Use others only if the person names them now:
)";

constexpr std::string_view kRules = R"(
Answer only with what changes. Whatever you don't name stays exactly as it is planned, so change nothing that the person doesn't speak of.
- "sortingPlan" has a row for each file that changes. "targetFolder" is its whole folder, from the sorted folder on; "." is the sorted folder itself. "rename" stands there only when the person asks for another name.
- "leftInPlace" has the files that shall now stay where they lie. A folder there stands for all files that were to go into it.
- "folderChanges" is for a whole folder that gets another name, or becomes one with another: all its files go along, also those that aren't listed here, and need no rows. Both are named with their whole path.
- If the person wants everything sorted in another way, such as "by year instead", answer only {"newPlan":"..."} with their whole wish as it is now, in their language.
- "message" tells the person, in one sentence and in the language of their words, what you can't do, such as deleting a file, or what they ask for and the plan does already. Else leave it out.)";
constexpr std::string_view kCopiesRule = R"(
- {} exact copies of files aren't listed: they go to the folder "_Duplicates". If the person wants them elsewhere, answer only {{"newPlan":"..."}} with their whole wish, which names the folder for duplicates.)";
constexpr std::string_view kUnfinishedRule = R"(
- These downloads aren't finished. They aren't listed, and stay where they are until they are whole: {}. If the person speaks of them, say that in "message".)";
constexpr std::string_view kUndoRule = R"(
- If the change before this one shall be taken back, answer {"undo":true}, without its files.)";
constexpr std::string_view kReply = R"(

Respond with JSON in this format, and leave out what is empty:
{"sortingPlan":[{"file":"fileId","targetFolder":"folder1","reason":"why"}],"leftInPlace":[{"file":"fileId","reason":"why it stays"}],"folderChanges":[{"from":"folder1","to":"folder2"}],"message":"what can't be done, and why, or what is so already"})";

// Trims a second time because the cut after kLongestWish characters may fall right behind a space.
std::string short_wish(std::string_view wish) {
  return std::string(trim(first_characters(trim(wish), kLongestWish)));
}

// Words that say something. Two letters say nothing, but two signs of Chinese do.
std::set<std::string> words_in(std::string_view text) {
  std::set<std::string> words;
  // size() counts bytes. A two-letter Latin word has 2 and is dropped, while a Chinese sign alone
  // takes 3 in UTF-8 and is kept.
  for (std::string& word : name_words(text))
    if (word.size() > 2) words.insert(std::move(word));
  return words;
}

// Serves one question: write() fills told_, so a second call on the same object would tell the
// files twice. The references must outlive it.
class Question {
 public:
  Question(const SortToPlan& sort, const ShownPlaces& places, const ChangeWish& wish, size_t room)
      : sort_(sort), places_(places), wish_(wish), room_(room) {
    // Counts all files of the sort, also those without a shown place, so that with_clear_name()
    // finds any name it looks up.
    for (const InputFile& file : sort.files) ++files_by_name_[std::string(file.name())];
  }

  ChangeQuestion write() {
    const std::string files = files_to_tell();  // The folders that are told depend on them.
    // The new wish goes in whole. Only the plan's own wish and the last change are shortened,
    // since they have been carried out.
    std::string text = fmt::format(kBegin, local_date_today(), trim(wish_.words));
    if (!trim(wish_.plan_wish).empty()) text += fmt::format(kPlanWish, short_wish(wish_.plan_wish));
    if (!wish_.last.empty()) text += fmt::format(kLast, short_wish(wish_.last));
    // The rules are appended as they stand and not formatted, which is why their JSON examples
    // have single braces. kCopiesRule passes through fmt::format and must double them.
    text.append(folders_to_use()).append(files).append(kRules);
    if (wish_.copies > 0) text += fmt::format(kCopiesRule, wish_.copies);
    if (!wish_.unfinished.empty()) text += fmt::format(kUnfinishedRule, fmt::join(wish_.unfinished, ", "));
    if (!wish_.last.empty()) text += kUndoRule;
    return {text.append(kReply), told_.size()};
  }

 private:
  // The file must have a shown place, as the result of find() is used unchecked. in_order() lets
  // only such files through.
  const ShownPlace& place_of(const InputFile& file) const { return places_.find(file.path())->second; }

  // Gathers what a person might call the file by: its path, the planned folder and name, its
  // summary, and the summary and entities known from its contents. Each word counts once, however
  // often it occurs.
  std::set<std::string> words_of(const InputFile& file) const {
    const ShownPlace& place = place_of(file);
    std::string text = fmt::format("{} {} {} {}", relative_ref_key(file), place.folder,
                                   place.new_name.value_or(""), file.summary());
    if (const FilePromptContext* known = context_of(file, sort_.contexts)) {
      text.append(" ").append(known->summary.value_or(""));
      for (const PromptEntityRef& entity : known->entities) text.append(" ").append(entity.name);
    }
    return words_in(text);
  }

  // Those first that share words with the wish. A word says more, the fewer files have it.
  std::vector<const InputFile*> in_order() const {
    std::vector<const InputFile*> files;
    for (const InputFile& file : sort_.files)
      if (places_.contains(file.path())) files.push_back(&file);

    // "Payslips" means "payslip", and "Rechnung" is in "Stromrechnung".
    const std::set<std::string> asked = words_in(wish_.words);
    const auto is_asked = [&](const std::string& word) {
      return std::ranges::any_of(asked, [&](const std::string& other) {
        return word.find(other) != std::string::npos || other.find(word) != std::string::npos;
      });
    };
    std::map<std::string, std::vector<const InputFile*>> files_by_word;
    for (const InputFile* file : files) {
      for (const std::string& word : words_of(*file))
        if (is_asked(word)) files_by_word[word].push_back(file);
    }
    std::map<const InputFile*, double> weights;
    // Weights are negative so that an ascending sort puts the best match first. A word found in
    // one file gives it -1, a word found in four gives each -0.25; a file with both has -1.25 and
    // comes before one with only the first.
    for (const auto& [word, found] : files_by_word)
      for (const InputFile* file : found) weights[file] -= 1.0 / double(found.size());
    // Files without a shared word weigh 0 and so come after all matches. The sort is stable, so
    // files of equal weight keep the order they have in the sort.
    std::ranges::stable_sort(files, {}, [&](const InputFile* file) {
      const auto weight = weights.find(file);
      return weight == weights.end() ? 0 : weight->second;
    });
    return files;
  }

  // An answer names single files. So where others have the same name, the one at the top is "./plan.txt".
  InputFile with_clear_name(InputFile file) const {
    auto* facts = file.facts().get<json::Value::Object>();
    // The file came in by value, so the added "relativeDir" is seen in the question only and the
    // sort's own facts stay unchanged.
    if (facts && file.relative_dir().empty() && files_by_name_.at(std::string(file.name())) > 1)
      (*facts)["relativeDir"] = ".";
    return file;
  }

  // Adds the plan to the file's facts: either "stays" or "plannedFolder", not both. A new name is
  // told only for a file that moves, as it wouldn't take effect otherwise.
  std::string entry_of(const InputFile& file) const {
    const ShownPlace& place = place_of(file);
    InputFile told = with_clear_name(file);
    if (auto* facts = told.facts().get<json::Value::Object>()) {
      if (place.stays)
        (*facts)["stays"] = true;
      else
        (*facts)["plannedFolder"] = place.folder;
      if (place.new_name && !place.stays) (*facts)["plannedName"] = *place.new_name;
    }
    return file_prompt_entry(told, context_of(file, sort_.contexts));
  }

  // Spends the room in two steps. With 32,000 bytes, full entries are written up to 16,000, then
  // bare names until about 32,000, and what is left is only counted. Both loops share one
  // iterator, so no file is told twice.
  std::string files_to_tell() {
    std::string text = "\nFiles:\n";
    const std::vector<const InputFile*> files = in_order();
    auto next = files.begin();
    for (; next != files.end(); ++next) {
      const std::string entry = entry_of(**next);
      // The first file is told in full even if its entry alone is larger than half the room, so
      // that a question with files has at least one entry.
      if (text.size() + entry.size() > room_ / 2 && !told_.empty()) break;
      text.append(entry).append("\n");
      told_.push_back(**next);
    }

    std::map<std::string, std::vector<std::string>> names_by_place;
    size_t length = text.size();
    for (; next != files.end() && length < room_; ++next) {
      const ShownPlace& place = place_of(**next);
      std::string name = json_quote_text(relative_ref_key(with_clear_name(**next)));
      // The 2 bytes are for the ", " between names. The folder labels aren't counted and the last
      // name may pass the limit, so the room is a measure and no exact bound.
      length += name.size() + 2;
      // Folders are quoted as JSON and "They stay" isn't, so a folder of that very name gets a
      // group of its own.
      names_by_place[place.stays ? "They stay" : json_quote_text(place.folder)].push_back(std::move(name));
      told_.push_back(**next);
    }
    if (!names_by_place.empty()) text += "More files, by the folder to which they go:\n";
    for (const auto& [place, names] : names_by_place)
      text += fmt::format("{}: {}\n", place, fmt::join(names, ", "));
    if (next != files.end()) text += fmt::format("{} more files are not listed.\n", files.end() - next);
    return text;
  }

  std::string folders_to_use() const {
    std::map<std::string, size_t> files_by_folder;
    // Files that stay don't count, and neither do those that go to the sorted folder itself, whose
    // folder is empty.
    for (const auto& [path, place] : places_)
      if (!place.stays && !place.folder.empty()) ++files_by_folder[place.folder];
    const std::vector<std::string>& usable = sort_.folders ? sort_.folders->folders : sort_.existing_folders;
    // Adds usable folders to which no file goes, with a count of 0. try_emplace leaves the counts
    // from above as they are.
    for (const std::string& folder : usable) files_by_folder.try_emplace(folder, 0);
    if (files_by_folder.empty()) return "";

    std::vector<std::string> folders;
    for (const auto& [folder, files] : files_by_folder) folders.push_back(folder);
    // With 32,000 bytes of room, 32,000 / 120 allows 266 folders at most, or kMostFoldersToTell if
    // that is less. Each halving of the room shortens this list, too.
    const size_t most = std::min(kMostFoldersToTell, room_ / kBytesForFolder);
    std::string text(sort_.folders ? kAllowedFolders : kFolders);
    for (const std::string& folder : folders_to_tell(std::move(folders), told_, sort_.contexts, most))
      text += fmt::format("  {}: {}\n", json_quote_text(folder), files_by_folder[folder]);
    return text;
  }

  const SortToPlan& sort_;
  const ShownPlaces& places_;
  const ChangeWish& wish_;
  const size_t room_;
  std::map<std::string, size_t> files_by_name_;
  // Full entries first, then those told by name. folders_to_tell() gets this list, and its size is
  // the `told` of the result.
  std::vector<InputFile> told_;
};

}  // namespace

ChangeQuestion change_question(const SortToPlan& sort, const ShownPlaces& places, const ChangeWish& wish,
                               size_t room) {
  return Question(sort, places, wish, room).write();
}

}  // namespace quorva
