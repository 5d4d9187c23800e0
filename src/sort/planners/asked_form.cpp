#include "sort/planners/asked_form.h"

#include <algorithm>
#include <iterator>
#include <map>
#include <optional>
#include <set>
#include <utility>

#include "base/log.h"
#include "base/text.h"
#include "files/paths/file_names.h"
#include "llm/protocol/reply.h"
#include "llm/protocol/thoughts.h"
#include "sort/plan/folder_paths.h"
#include "sort/plan/known_folders.h"
#include "sort/plan/plan_reply.h"
#include "sort/plan/reply_mentions.h"
#include "sort/plan/reply_words.h"
#include "sort/plan/requirements.h"
#include "sort/planners/plan_prompts.h"

namespace quorva {
namespace {

constexpr size_t kMostFiles = 60;  // A batch has fewer.
constexpr std::string_view kOddSigns = "/()[]{}<>:;!?\"*";

// Where the rows of a reply put files, and whether that can't be misread.
class PlainRows {
 public:
  PlainRows(const std::vector<LooseJson>& values, const FileRefIndex& files,
            const std::vector<std::string>& folders)
      : files_(files) {
    for (const std::string& folder : folders) know(folder);
    for (const LooseJson& value : values) know_new_folders(value);
    const ReplyMentions mentions(values, files);
    std::set<std::string> lists;  // That place files.
    for (const FileMention& mention : mentions.all()) {
      const std::string list = mention.above.empty() ? "" : reply_key(mention.above.back());
      const bool stays = list == "left in place";
      if (!stays) lists.insert(list);
      std::vector<std::string> places;
      for (const Clue& clue : mention.clues)
        if (says(clue.key, ReplyWord::kFolder) || says(clue.key, ReplyWord::kGroup))
          places.push_back(clue.text);
      const std::string place = stays || places.empty() ? "" : places.front();
      const bool is_row = mention.above.size() < 2 && mention.titles == 0 && (stays || places.size() == 1);
      const bool is_same = placed_.emplace(mention.file, place).first->second == place;
      is_plain_ = is_plain_ && is_row && is_same;  // Else it changes its mind.
    }
    const bool may_mean_others = mentions.unknown_files() > 0 && placed_.size() < files.size();
    is_plain_ = is_plain_ && !placed_.empty() && lists.size() < 2 && !may_mean_others;
  }

  bool has_asked_form() const {
    return is_plain_ && std::ranges::all_of(placed_, [&](const auto& row) { return is_folder(row.second); });
  }

  bool has_folder_in(std::string_view text) const {
    return std::ranges::any_of(placed_, [&](const auto& row) {
      return row.second.size() > 2 && text.find(row.second) != text.npos;
    });
  }

  // What it has read in place of folders: phrases in small letters that nobody knows.
  std::set<std::string> no_folders() const {
    std::set<std::string> found;
    for (const auto& [_, text] : placed_) {
      const bool is_phrase = text.find(' ') != text.npos && is_small(text);
      if (is_phrase && !is_known(text).value_or(false) && text.find_first_of(kOddSigns) == text.npos)
        found.insert(text);
    }
    return found;
  }

 private:
  void know_new_folders(const LooseJson& reply) {
    for (const auto& [key, list] : reply.members) {
      if (reply_key(key) != "new folders") continue;
      for (const std::string& folder : listed_folders(list)) know(folder);
      lists_new_ = lists_new_ || !list.members.empty();
    }
  }

  static std::string key_of(std::string_view folder) { return without_accents(folder_key(folder)); }

  // A row may name "Finance" or "Bills" where the list has "Finance/Bills".
  void know(const std::string& folder) {
    for (const std::string& path : folder_paths_with_ancestors(std::span(&folder, 1))) {
      folders_[key_of(path)].insert(key_of(path));
      folders_[key_of(std::string_view(path).substr(path.rfind('/') + 1))].insert(key_of(path));
    }
  }

  // False for "Bills" where there is "Home/Bills" and "Work/Bills", or only "Bills and taxes".
  std::optional<bool> is_known(const std::string& text) const {
    const std::string key = key_of(text);
    if (const auto known = folders_.find(key); known != folders_.end())
      return known->second.size() == 1 || known->second.contains(key);
    if (std::ranges::any_of(folders_, [&](const auto& any) { return differ_by_ending(any.first, key); }))
      return true;
    const auto longer = folders_.lower_bound(key + " ");
    return longer != folders_.end() && longer->first.starts_with(key + " ") ? std::optional(false)
                                                                            : std::nullopt;
  }

  // Known, or at least a name: no "Letters (3)", "goes into Letters" or "nobody in the house". Nor "Geen"
  // where the reply lists others as new.
  bool is_folder(const std::string& text) const {
    if (text.empty() || says_left_here(text)) return true;
    if (const auto known = is_known(text)) return *known;
    const bool has_levels = text.find('/') != text.npos;
    return (has_levels || !lists_new_) && std::ranges::all_of(split(text, '/'), [&](std::string_view name) {
             const auto file = files_.named(name);
             const bool is_phrase = name.find(' ') != name.npos && (!has_levels || is_small(name));
             return !name.empty() && !is_phrase && !(file && file->is_exact) &&
                    name.find_first_of(kOddSigns) == name.npos && name.find("→") == name.npos;
           });
  }

  const FileRefIndex& files_;
  std::map<std::string, std::set<std::string>> folders_;  // Their paths, by these and by their last names.
  std::map<size_t, std::string> placed_;                  // Where each file goes; empty if it stays.
  bool lists_new_ = false;
  bool is_plain_ = true;
};

// {"folder": "Customers", "customer": "Ann"} for "one folder for each customer": only one of them would be
// read.
// So it is for {"papers": [{"file": "a.txt", "year": 2025}]} where the person speaks of "Papers".
std::set<std::string> levels_apart(std::string_view reply, const FileRefIndex& files, std::string_view wish) {
  std::set<std::string> found;
  const ReplyMentions mentions(loose_values_in_reply(reply), files);
  const std::string wished = to_lower(wish);
  for (const FileMention& mention : mentions.all()) {
    std::set<std::string> levels;
    std::string title;
    for (std::string key : mention.above) {
      const std::string written = key;
      if (!key.empty() && key[0] >= 'a' && key[0] <= 'z') key[0] -= 'a' - 'A';
      if (key.size() > 3 && wish.find(key) != wish.npos) levels = {title = written};
    }
    bool has_place = false, has_wished = false;
    for (const Clue& clue : mention.clues) {
      const bool is_place = says(clue.key, ReplyWord::kFolder) || says(clue.key, ReplyWord::kGroup);
      const bool is_wished = !is_place && clue.key.size() > 3 && wished.find(clue.key) != wished.npos &&
                             !is_small(clue.text) && !to_lower(title).starts_with(clue.key.substr(0, 4));
      const auto has_it = [text = to_lower(clue.text)](const std::string& level) {
        return to_lower(level).find(text) != level.npos || text.find(to_lower(level)) != text.npos;
      };
      if (!is_wished && (!is_place || std::exchange(has_place, true))) continue;
      if (std::ranges::any_of(levels, has_it)) continue;
      levels.insert(clue.text);
      has_wished |= is_wished;
    }
    if (levels.size() > 1 && has_wished) found.merge(levels);
  }
  return found;
}

bool names_some(std::string_view reply, const FileRefIndex& files) {
  for (size_t file = 0; file < files.size(); ++file) {
    const std::string_view stem = name_stem(files.name_at(file));
    if (stem.size() > 2 && reply.find(stem) != reply.npos) return true;
  }
  return false;
}

}  // namespace

bool has_asked_form(std::string_view reply, const FileRefIndex& files,
                    const std::vector<std::string>& folders) {
  return has_asked_form(loose_values_in_reply(reply), files, folders) && !has_second_thoughts(reply, files);
}

bool has_asked_form(const std::vector<LooseJson>& values, const FileRefIndex& files,
                    const std::vector<std::string>& folders) {
  return values.size() == 1 && PlainRows(values, files, folders).has_asked_form();
}

bool has_second_thoughts(std::string_view reply, const FileRefIndex& files) {
  const std::vector<LooseJson> values = loose_values_in_reply(reply);
  if (values.size() != 1) return values.size() > 1;
  const std::string said = without_thoughts(reply);
  const std::string_view behind = std::string_view(said).substr(said.find_last_of("}]") + 1);
  return names_some(behind, files) || PlainRows(values, files, {}).has_folder_in(behind);
}

std::string AskedForm::of(const std::string& reply, std::span<const InputFile> files, KnownBefore& known) {
  const FileRefIndex refs(files);
  const bool may_ask = files.size() <= kMostFiles && names_some(reply, refs);
  const bool is_plain = levels_apart(reply, refs, sort_.prompt).empty();
  if (!may_ask || (is_plain && has_asked_form(reply, refs, known.folders))) return reply;
  const std::string answer = is_in_vain_ ? reply : once_more(reply, files, known.folders);
  known.was_asked_again = true;
  std::vector<std::string> folders = known.folders;
  std::ranges::copy(sort_requirements(sort_.prompt).roots, std::back_inserter(folders));
  known.no_folders = PlainRows(loose_values_in_reply(answer), refs, folders).no_folders();
  known.no_folders.merge(levels_apart(answer, refs, sort_.prompt));
  return answer;
}

std::string AskedForm::once_more(const std::string& reply, std::span<const InputFile> files,
                                 const std::vector<std::string>& folders) {
  log_info("Sort: the answer about {} files has a form of its own; asking the model to write it as asked",
           files.size());
  try {
    std::string again = models_.llm_generate(asked_form_request(sort_, files, folders, reply), run_).content;
    if (!find_in_reply(again, {"sortingPlan"}).is_null() && names_some(again, FileRefIndex(files)))
      return again;
  } catch (const LLMError& error) {
    log_warn("Sort: the answer is read as it is: {}", loggable_text(error));
  }
  is_in_vain_ = true;
  return reply;
}

}  // namespace quorva
