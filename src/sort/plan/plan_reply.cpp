#include "sort/plan/plan_reply.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <iterator>
#include <map>
#include <optional>
#include <ranges>
#include <set>
#include <span>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "base/characters.h"
#include "base/composed.h"
#include "base/patterns.h"
#include "base/text.h"
#include "files/paths/file_names.h"
#include "llm/protocol/reply.h"
#include "sort/plan/folder_paths.h"
#include "sort/plan/kept_names.h"
#include "sort/plan/known_folders.h"
#include "sort/plan/reasons.h"
#include "sort/plan/reply_mentions.h"
#include "sort/plan/reply_words.h"
#include "sort/plan/requirements.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;

constexpr std::string_view kAskedKey = "target folder";
constexpr std::string_view kAbove = "↑";  // The keys above a file are one column, too.

constinit const FixedPattern kDate(R"((?<!\d)(19|20)\d\d(?!\d)|^[\d. -]+$)");  // "2023", "May 2023", "05"

// "about the flat" and "sort_files" are no folders, unless their key says so.
constinit const FixedPattern kSentence(R"(^\p{Ll}.*[ _]|[.!。]$|^.{81})");

// "Letters", "Home/Old letters"; but neither "Letters (3)" nor "for the letters".
constinit const FixedPattern kPlain(
    R"(^[^\s/()\[\]{}<>:;!?"*→]+$|^((?!\p{Ll}[^/]* )[^/()\[\]{}<>:;!?"*→]+(/(?!$)|$)){2,}$)");

// "—", "Delete?", "(laisser ici)", "I can't tell what this is."; but neither "." nor "/".
constinit const FixedPattern kRemark(
    R"(^(?![./\\]*$)[^\p{L}\p{N}]+$|\?|？$|^\(.*\)$|^（.*）$|。$|，|( .*){3}[.!]$|^.{81})");

// "**Letters**", "📁 Letters"
constinit const FixedPattern kBare(R"(^(?:📁|📂|\s)*([*_"'`]*)(?:📁|📂|\s)*(.+?)\s*\1\s*$)");

// "🎵 Letters", "1. Letters", "Folder: Letters", "Letters (5 files)", "Letters (new)", "Letters (or Home,
// perhaps)". A year in brackets is more than a mark.
constinit const FixedPattern kMarked(
    R"(^(?:[\p{So}\p{Sk}\x{FE0F}\x{200D}\s•→]|[-*#>]\s)*(\d{1,3}(?:[.):]\s|\x{FE0F}?\x{20E3})\s*)?(?:([^:：]+)(?::\s+|：\s*))?)"
    R"((.+?)(?:\s*[(\[](?:(\d{1,3})(?:\s[^()\[\]\d]*)?|([^()\[\]\d]+))[)\]])?[\p{So}\p{Sk}\x{FE0F}\x{200D}\s]*$)");
constinit const FixedPattern kQuoted(R"(^[^«„“"]+[«„“"]([^»”“"]+)[»”“"]$)");  // "Папка «Рецепты»"

// Reasons that take back the folder beside them. "Updated list of the garden" doesn't.
constinit const FixedPattern kTakesBack(
    R"(^((oh|hm+|no|nein|non) )*(wait|warte|attends|espera|aspetta|czekaj|corre(c|z|cc)[it]+on|korrektur|等等|更正)\b|second thought)");

// In a change to a plan, this is about the plan.
constinit const FixedPattern kAsPlanned(
    R"(^(keep|kept|none)$|behalt|^gard|^mant|保留|保持|유지|chang|änder|cambi|modif|invari|planned|geplant|prévu|变|變|변경|그대로)");

constinit const FixedPattern kClauseEnd("[，。、；：！？]");

// "leave the notes", but "into keep and toss"
constinit const FixedPattern kGoesOn(R"(^ (?!(and|or|und|oder|et|ou|y|o|e)\b))");

// The same for all ways to write it, accents aside.
std::string plain_key(std::string_view text) {
  return composed(without_accents(folder_key(text)));  // Else 나 would be two letters.
}

// In whole words, unlike "Art" in "start"; or at the begin of one.
bool has_words(std::string_view text, std::string_view said, bool may_go_on = false) {
  constexpr UChar32 kFirstWithoutBlanks = 0x2E80;  // Chinese, Japanese and Korean words follow each other.
  std::string_view rest = said;
  if (said.empty() || take_character(rest) >= kFirstWithoutBlanks)
    return !said.empty() && text.find(said) != text.npos;
  const std::string wanted = fmt::format(" {}", fmt::join(words(said), " "));
  return fmt::format(" {} ", fmt::join(words(text), " ")).find(may_go_on ? wanted : wanted + " ") !=
         std::string::npos;
}

std::string_view last_name(std::string_view path) {
  return path.substr(path.find_last_of("/\\") + 1);
}

std::string top_of(std::string_view folder) {
  return std::string(folder.substr(0, folder.find('/')));
}

bool ends_like(std::string_view text, std::string_view file) {
  const std::string extension = to_lower(name_extension(file));
  return !extension.empty() && to_lower(name_extension(last_name(text))) == extension;
}

// "Work > Letters" and "Work/Letters/" are Work/Letters.
std::string as_path(std::string_view written) {
  const auto bare = kBare->find(written);
  std::string folder(bare ? bare->groups[2] : written);
  while (folder.ends_with('/')) folder.pop_back();
  for (const std::string_view mark : {" > ", " → ", " -> ", " › ", " » "})
    for (size_t at; (at = folder.find(mark)) != std::string::npos;) folder.replace(at, mark.size(), "/");
  return folder;
}

// What the model lists as it was asked to: new folders, and what stays.
struct OwnLists {
  std::set<std::string> new_folders = {};
  bool has_new_folders = false;  // Perhaps an empty list.
  bool has_left_in_place = false;
  bool has_plan = false;                          // Perhaps an empty one.
  std::map<std::string, std::string> codes = {};  // {"legend": {"F": "Bills", "-": "stays"}}

  void read(const LooseJson& value) {
    for (const auto& [key, member] : value.members) {
      const std::string word = reply_key(key);
      has_plan |= word == "sorting plan" || word == "left in place";
      has_left_in_place |= word == "left in place" && !member.members.empty();
      has_new_folders |= word == "new folders";
      constexpr size_t kLongestCode = 3;
      if (member.is_text() && key.size() <= kLongestCode) codes.emplace(key, member.text);
      if (word != "new folders")
        read(member);
      else
        std::ranges::copy(listed_folders(member), std::inserter(new_folders, new_folders.end()));
    }
  }
};

// What the texts of a reply mean where a folder may stand.
class FolderTexts {
 public:
  struct Meaning {
    std::string folder;      // Its path, without marks around names.
    bool is_known = false;   // It lies there, was listed or stands in the reply's own list,
    bool is_wished = false;  // or the person has named it.
    bool stays = false;      // It is none: the file stays.
  };

  FolderTexts(const FileRefIndex& files, const KnownBefore& known, OwnLists& lists)
      : files_(files),
        known_before_(known),
        lists_(lists),
        wish_(plain_key(kClauseEnd->replace_all(known.wish, [](auto&) { return ". "; }))) {
    for (const std::string& folder : known.folders) know(folder);
    for (const std::string& folder : sort_requirements(known.wish).roots) know(folder);
    for (const std::string& word : known.doubtful) know(word);
    for (const std::string& written : std::exchange(lists.new_folders, {}))
      lists.new_folders.insert(of(written).folder);
    for (const std::string& folder : lists.new_folders) know(folder);
    meanings_.clear();
  }

  const Meaning& of(const std::string& text) const {
    const auto [known, is_new] = meanings_.try_emplace(text);
    if (!is_new) return known->second;
    Meaning meaning{text, true};
    if (!is_known(text)) {
      const std::string path = as_path(text);
      std::vector<std::string> names;
      for (const std::string_view written : split(path, '/')) {
        std::string& name = names.emplace_back(plain(written));
        const auto named = is_small(name) && name.find(' ') == name.npos ? as_named(name) : std::nullopt;
        if (named) name = *named;  // "papers" for "Contracts go into Papers".
      }
      meaning.folder = fmt::format("{}", fmt::join(names, "/"));
      meaning.is_known = is_known(names.back());
      meaning.stays = !meaning.is_known && leaves(path);
      meaning.is_wished = !meaning.is_known && !meaning.stays && is_wished(names.back());
    }
    // But whoever says "Without date" again means it.
    const bool is_word = may_say_it_stays(text) && !kSentence->matches(text);
    if (known_before_.doubtful.contains(text) && !is_word && !lists_.new_folders.contains(text))
      meaning.stays = true;
    return meanings_[text] = std::move(meaning);
  }

  bool is_code(const std::string& text) const {
    const auto code = lists_.codes.find(text);
    return code != lists_.codes.end() && !files_.named(code->second);
  }
  bool is_known(std::string_view name) const { return known_.contains(plain_key(name)); }
  bool is_folder(const std::string& text) const { return of(text).is_known || of(text).is_wished; }
  bool is_in_wish(std::string_view text, bool may_go_on = false) const {
    return has_words(wish_, plain_key(text), may_go_on);
  }
  // "by year", "για κάθε ποιητή": its words have other endings there.
  bool is_asked_for(std::string_view key) const {
    const size_t letters = count_characters(key, is_letter);
    return (letters > 2 || key.size() > 4) &&
           is_in_wish(letters > 5 ? first_characters(key, letters - 2) : key, true);
  }
  // As a folder is: "the finances go into Finances".
  bool is_named_in_wish(std::string_view text) const { return as_named(text) && is_in_wish(text); }
  bool is_uppermost(const std::string& text) const {
    const auto known = only_one(top_of(of(text).folder));
    return known && known->find('/') == known->npos;
  }
  bool is_as_planned(const std::string& text) const {
    return !known_before_.places.empty() && kAsPlanned->matches(to_lower(text)) && of(text).stays;
  }

  // Whether the text names a known folder other than this one.
  bool names_other(std::string_view text, std::string_view folder) const {
    return std::ranges::any_of(known_, [&](const auto& any) {
      const std::string& known = any.first;
      return known.find(folder) == known.npos && folder.find(known) == known.npos && has_words(text, known);
    });
  }

  // Known, or at least a name: no "Letters (3)", "goes into Letters" or "nobody in the house". Nor "Geen"
  // where the reply lists others as new, or "Bills" where there is "Home/Bills" and "Work/Bills".
  bool is_clear(const std::string& text) const {
    const std::string key = plain_key(text);
    if (text.empty() || says_left_here(text)) return true;
    if (is_known(text)) return only_one(text).has_value();
    const auto is_near = [&](const auto& known) { return differ_by_ending(known.first, key); };
    if (std::ranges::any_of(known_, is_near)) return true;
    const auto longer = known_.lower_bound(key + " ");
    const bool goes_on = longer != known_.end() && longer->first.starts_with(key + " ");
    const auto file = files_.named(last_name(text));
    return !goes_on && kPlain->matches(text) && !(file && file->is_exact) &&
           (lists_.new_folders.empty() || text.find('/') != text.npos);
  }

  // Rows may call a folder a little otherwise than the reply's own list: "Czech" for "Recipes/Czech",
  // "Protocol" for "Protocols", "Wedding" for "Wedding of Ann". Names of people are as close, so there no row
  // may name the one on the list. Where only "Home/Bills" is there, "Bills" is that one when the reply lists
  // its new folders without it, or when the wish speaks of "Home". Else it is a new folder: "Ann/Bills" may
  // be Ann's alone. Returns what is no folder: the model was asked once more, and its list of new ones lacks
  // it.
  std::set<std::string> name_as_known(std::vector<SortingPlan>& rows, const fs::path& sorted_folder) const {
    std::map<std::string, std::string> written, meant, perhaps;  // By what the rows name.
    for (const SortingPlan& row : rows)
      if (!written.contains(row.target_folder) && row.target_folder.find("..") == std::string::npos)
        written[row.target_folder] = sanitize_target_folder(sorted_folder, row.target_folder);
    const std::vector<std::string> roots = sort_requirements(known_before_.wish).roots;
    std::set<std::string> unknown;
    for (const auto& [name, folder] : written) {
      const auto top = only_one(top_of(folder)), same = only_one(folder);
      const bool is_wished = std::ranges::find(roots, folder) != roots.end();
      const auto is_near = [&](const std::string& listed) {
        const bool goes_on = listed.starts_with(folder + " ") && !listed.starts_with(folder + " (");
        return (goes_on && !is_wished) ||
               (differ_by_ending(folder, listed) &&
                std::ranges::none_of(written, [&](const auto& row) { return row.second == listed; }));
      };
      std::vector<std::string> near;
      std::ranges::copy_if(lists_.new_folders, std::back_inserter(near), is_near);
      const bool is_number = folder.find_first_not_of("0123456789-_. ") == folder.npos;
      if (folder.empty()) continue;
      if (same && plain_key(*same) == plain_key(folder)) {
        meant[name] = *same;
      } else if (near.size() == 1) {
        meant[name] = near.front();
      } else if (top && !is_number && !is_wished) {
        if (top->find('/') == top->npos) continue;
        const std::string one = *top + folder.substr(top_of(folder).size());
        (lists_.new_folders.contains(*top) ? meant : perhaps)[name] = one;
      } else if (!is_wished) {
        unknown.insert(name);
      }
    }
    // Small models often forget some, or list none.
    const bool is_sure = known_before_.was_asked_again && !lists_.new_folders.empty();
    const bool lists_all = is_sure || (lists_.has_new_folders && unknown.empty());
    for (const auto& [name, folder] : perhaps)
      if (lists_all || has_words(wish_, plain_key(top_of(folder)), true)) meant[name] = folder;
    for (SortingPlan& row : rows)
      if (const auto one = meant.find(row.target_folder); one != meant.end()) row.target_folder = one->second;
    return is_sure ? unknown : std::set<std::string>();
  }

  // Models have a word for "it stays" in every language, and it looks like a new folder. But often it reads
  // like a remark.
  std::set<std::string> odd_ones(const std::vector<SortingPlan>& rows) const {
    std::set<std::string> folders, small, odd;
    for (const SortingPlan& row : rows) folders.insert(row.target_folder);
    const bool has_capitals =
        std::ranges::any_of(folders, [](const std::string& folder) { return to_lower(folder) != folder; });
    const auto knows = [&](std::string_view name) { return !name.empty() && is_known(name); };
    for (const std::string& folder : folders) {
      if (folder.empty() || std::ranges::any_of(split(folder, '/'), knows)) continue;
      // "Τα άλλα μένουν", "其他的不动": so the model may say, too, in a form of its own.
      const bool is_left = wished(top_of(folder)) == Wished::kLeft;
      const bool may_be_word = to_lower(folder) == folder && (is_small(folder) || is_left);
      const bool may_be_verb = may_be_word && known_before_.was_asked_again;
      if (is_in_wish(folder) && !is_left && !may_be_verb) continue;
      if (may_be_verb || (may_be_word && has_capitals)) small.insert(folder);
      if ((!lists_.has_left_in_place && may_say_it_stays(folder)) ||
          (has_capitals && kSentence->matches(folder)))
        odd.insert(folder);
    }
    if (small.size() == 1) odd.merge(small);
    return odd;
  }

 private:
  // Those above it are there, too.
  void know(const std::string& folder) {
    for (const std::string& path : folder_paths_with_ancestors(std::span(&folder, 1)))
      for (const std::string_view name : {std::string_view(path), last_name(path)})
        known_[plain_key(name)].insert(path);
  }

  // The known folder that this path or last name means, if no other has it.
  std::optional<std::string> only_one(std::string_view name) const {
    const auto known = known_.find(plain_key(name));
    if (known == known_.end()) return std::nullopt;
    const auto is_it = [&](const std::string& path) { return plain_key(path) == known->first; };
    const auto path = std::ranges::find_if(known->second, is_it);
    if (path != known->second.end()) return *path;
    return known->second.size() == 1 ? std::optional(*known->second.begin()) : std::nullopt;
  }

  // Marks around a name go when what is left is known, or when they say nothing; but "1. Class" and
  // "2. Class" are two.
  std::string plain(std::string_view written) const {
    const auto bare = kBare->find(written);
    const std::string name(bare ? bare->groups[2] : written);
    if (is_known(name) || is_wished(name) || wish_.find("emoji") != wish_.npos) return name;
    if (const auto quoted = kQuoted->find(name); quoted && is_known(quoted->groups[1]))
      return std::string(quoted->groups[1]);
    const auto match = kMarked->find(name);
    if (!match || match->groups[3].size() == name.size()) return name;
    const std::string left = plain(match->groups[3]);
    const std::string_view title = trim(match->groups[2]);  // "Theme 1" of "Theme 1: House"
    if (!title.empty()) return is_heading(title) || says(reply_key(title), ReplyWord::kFolder) ? left : name;
    const std::string_view number = match->groups[1], remark = match->groups[5];
    const bool is_there = is_known(left) || (is_wished(left) && known_before_.wish.find(left) != name.npos);
    const bool says_little = remark.find_first_of(",?") != remark.npos ||
                             (has_only_small_words(remark) && !says_left_here(remark));
    return (number.empty() || is_there) && (remark.empty() || says_little) ? left : name;
  }

  // The wish's word that this one is, or begins with, where that is written as a name.
  std::optional<std::string_view> as_named(std::string_view text) const {
    std::optional<std::string_view> named;
    const std::string_view wish = known_before_.wish;
    const std::string first = plain_key(text.substr(0, text.find(' ')));
    for_each_run(wish, is_letter_or_digit, [&](std::string_view word) {
      const std::string_view before = trim(wish.substr(0, word.data() - wish.data()));
      const bool begins = before.empty() || std::string_view(".!?:").find(before.back()) != before.npos;
      if (!begins && !is_small(word) && plain_key(word) == first) named = word;
    });
    return named;
  }

  bool is_wished(std::string_view name) const {
    return is_in_wish(name) && !kSentence->matches(name) && !leaves(name);
  }

  // "into Keep, Delete and Other" names three folders, "der Rest bleibt" leaves what such a word means. But
  // "everything else stays where it is" names none.
  enum class Wished { kNotNamed, kFolder, kLeft };
  Wished wished(std::string_view name) const {
    const std::string key = plain_key(name);
    const size_t at = name.empty() || !is_in_wish(name) ? wish_.npos : wish_.find(key);
    if (at == wish_.npos) return Wished::kNotNamed;
    constexpr std::string_view kEnds = ",.;:!?\n&\"";  // "&" is "and" there.
    const size_t begin = wish_.find_last_of(kEnds, at) + 1,
                 after = wish_.find_first_of(kEnds, at + key.size());
    const std::string clause =
        wish_.substr(begin, at - begin) + wish_.substr(at + key.size(), after - at - key.size());
    if (std::ranges::any_of(split(clause, ' '), says_it_stays)) return Wished::kLeft;
    const bool is_written_so = known_before_.wish.find(name) != std::string::npos;
    const bool is_verb =
        is_small(name) && says_it_stays(name) && kGoesOn->matches(wish_.substr(at + key.size()));
    return is_written_so && !is_verb && !says_left_here(name) ? Wished::kFolder : Wished::kNotNamed;
  }

  // Of a text that is no known folder.
  bool leaves(std::string_view text) const {
    const Wished as_wished = wished(text);
    if (as_wished == Wished::kFolder) return false;
    const bool is_doubtful =
        known_before_.was_asked_again || has_only_small_words(text) || kSentence->matches(text);
    if (as_wished == Wished::kLeft && text.size() > 1 && is_doubtful) return true;
    return kRemark->matches(text) || names_file(text) ||
           // Whoever lists apart what stays may well have a folder "Keep" or "Without date".
           (lists_.has_left_in_place ? says_left_here(text) : says_it_stays(text));
  }

  // "same folder as rent.pdf"
  bool names_file(std::string_view text) const {
    const size_t last = text.rfind(' ') + 1;
    const auto file =
        last == 0 || name_extension(text).empty() ? std::nullopt : files_.named(text.substr(last));
    return file && file->is_exact && has_only_small_words(text.substr(0, last));
  }

  const FileRefIndex& files_;
  const KnownBefore& known_before_;
  const OwnLists& lists_;
  const std::string wish_;                              // By plain_key(), as the keys of the next.
  std::map<std::string, std::set<std::string>> known_;  // Paths, by these and by their last names.
  mutable std::unordered_map<std::string, Meaning> meanings_;
};

// What the rows of a list say under one key.
using Column = std::vector<std::pair<const FileMention*, std::string>>;

// One way to read a list: that this column tells its folders.
struct Reading {
  Listing listing;
  Column column = {};
  int score = 0;              // How surely. 0 when nothing tells folders.
  bool is_told = false;       // Its key says so, or nothing stands between the folders and their files.
  std::string name_key = {};  // What tells new names.
};

class PlanReader {
 public:
  PlanReader(const FileRefIndex& files, const KnownBefore& known, const FolderTexts& texts)
      : files_(files), known_before_(known), texts_(texts) {}

  PlanReply read(const ReplyMentions& mentions) {
    std::vector<Reading> readings;
    size_t most = 0;
    for (Listing& listing : listings_of_plan(mentions)) {
      most = std::max(most, listing.size());
      readings.push_back(best_reading(std::move(listing)));
    }
    // What is said last holds. A remark is about a few; but so is a correction.
    const auto is_about_most = [&](const Reading& reading) { return 2 * reading.listing.size() > most; };
    const auto rank = [&](const Reading& reading) {
      return std::tuple(reading.score > 0, is_about_most(reading), reading.score,
                        reading.listing.front()->number);
    };
    std::ranges::sort(readings, std::greater(), rank);
    for (const Reading& reading : readings) {
      const auto corrects = [](const std::string& title) {
        return says(reply_key(title), ReplyWord::kCorrection);
      };
      if (&reading == &readings.front() ||
          (!is_about_most(reading) && std::ranges::any_of(reading.listing.front()->above, corrects)))
        place(reading);
      for (const FileMention* mention : reading.listing) {
        if (const Clue* const name = clue_of(*mention, reading.name_key)) names_[mention->file] = name->text;
        if (mention->new_name) names_[mention->file] = *mention->new_name;
      }
    }
    PlanReply plan;
    plan.unknown = mentions.unknown_files();
    plan.is_as_asked = is_as_asked(mentions);
    add_rows(plan, mentions);
    add_others(plan, mentions);
    return plan;
  }

 private:
  struct Place {
    const FileMention* mention;
    std::string folder;  // Empty when the file keeps its own.
    bool is_told;
    std::optional<std::string> new_name = {};
    std::string why = {};  // It stays.
  };

  static bool most(const Column& column, auto is_so) {
    const auto says_so = [&](const auto& said) { return is_so(*said.first, said.second); };
    return 2 * std::ranges::count_if(column, says_so) > std::ssize(column);
  }

  static const Clue* clue_of(const FileMention& mention, std::string_view key) {
    const auto clue = std::ranges::find(mention.clues, key, &Clue::key);
    return clue == mention.clues.end() ? nullptr : &*clue;
  }

  static bool is_name_key(std::string_view key) { return key == "name" || says(key, ReplyWord::kTitle); }

  std::string_view own_name(const FileMention& mention) const {
    return last_name(files_.name_at(mention.file));
  }

  // {"reasons": {"a.txt": "It is a letter"}}, {"draft": {"Letters": ["a.txt"]}}; but {"Drafts": ["a.txt"]}.
  bool is_remark(const FileMention& mention) const {
    return std::ranges::any_of(mention.above, [&](const std::string& key) {
      const std::string word = reply_key(key);
      return (!mention.clues.empty() || &key != &mention.above.back()) && !texts_.of(key).is_known &&
             (says(word, ReplyWord::kBeside) || says(word, ReplyWord::kReason));
    });
  }

  std::vector<Listing> listings_of_plan(const ReplyMentions& mentions) const {
    std::unordered_set<size_t> planned;
    for (const FileMention& mention : mentions.all())
      if (!is_remark(mention)) planned.insert(mention.file);
    std::vector<Listing> listings = mentions.listings();
    for (Listing& listing : listings) {
      std::erase_if(listing, [&](const FileMention* mention) {
        return planned.contains(mention->file) && is_remark(*mention);
      });
    }
    std::erase_if(listings, [](const Listing& listing) { return listing.empty(); });
    return listings;
  }

  // "unsure" over folders only parts them.
  bool stays(const FileMention& mention) const {
    const std::string said = mention.says_stay.value_or("");
    if (mention.says_stay && (!texts_.is_as_planned(said) || texts_.is_in_wish(said))) return true;
    for (size_t i = 0; i < mention.above.size(); ++i) {
      const bool parts = says_unsure(mention.above[i]) &&
                         !std::ranges::all_of(mention.above | std::views::drop(i + 1), is_heading);
      if (texts_.of(mention.above[i]).stays && !parts) return true;
    }
    return false;
  }

  // --- Which column tells the folders ---

  // The signs that a column tells the folders. Each outweighs all above it.
  enum Sign {
    kTellsApart = 1,
    kSaysMore = 2,  // Than the kind of a list, or a word over names.
    kSaysGroup = 4,
    kIsKnown = 8,
    kSaysFolder = 16,
    kIsAsked = 32,
    kIsNew = 64,  // The files don't lie there already.
  };

  Reading best_reading(Listing listing) const {
    std::map<std::string, Column> columns;
    Listing moving;  // {"stays": {"a.txt": "I can't tell"}}
    std::ranges::copy_if(listing, std::back_inserter(moving),
                         [&](auto* mention) { return !stays(*mention); });
    for (const FileMention* mention : moving)
      for (const Clue& clue : mention->clues) columns[clue.key].emplace_back(mention, clue.text);
    if (Column above = folders_above(moving); !above.empty()) columns[std::string(kAbove)] = std::move(above);
    Reading best{std::move(listing)};
    Column* told = nullptr;
    std::string told_by;
    bool is_unclear = false;  // Another column may tell the folders as well.
    for (auto& [key, column] : columns) {
      const bool has_names = most(column, [&](const FileMention& mention, std::string_view text) {
        return ends_like(text, own_name(mention)) && last_name(text) == text;
      });
      const int score = has_names ? 0 : score_of(key, column, moving.size());
      if (has_names) best.name_key = key;
      if (score == 0 || score < best.score) continue;
      is_unclear = score == best.score && score < kIsKnown;
      best.score = score;
      told = &column;
      told_by = key;
    }
    const auto title = columns.find(std::string(kOwnTitle));
    if (title != columns.end() && told != &title->second) best.name_key = kOwnTitle;
    if (is_unclear) best.score = 0;
    if (best.score == 0) return best;
    best.column = std::move(*told);
    best.is_told =
        (best.score & (kSaysFolder | kSaysGroup)) != 0 || told_by == kAbove || is_name_key(told_by);
    return best;
  }

  int score_of(std::string_view key, const Column& column, size_t rows) const {
    std::set<std::string> texts;
    for (const auto& [mention, text] : column)
      if (text != own_name(*mention)) texts.insert(text);
    if (texts.empty() || says(key, ReplyWord::kBeside)) return 0;
    std::map<std::string_view, std::set<std::string_view>> titles;  // Below the keys above.
    const bool is_above = key == kAbove;
    bool has_clues = false;
    for (const auto& [mention, text] : column) {
      has_clues |= is_above && !mention->clues.empty();
      for (const Clue& clue : mention->clues)
        if (is_above && clue.is_title) titles[text].insert(clue.text);
    }
    const bool is_over_names =
        std::ranges::any_of(titles, [](const auto& title) { return title.second.size() > 1; });
    if (has_clues) std::erase_if(texts, may_say_it_stays);
    // {"clients": [{"client": "Ann", "file": "a.txt"}]} for "a folder for each of my clients"
    const bool is_action = says(key, ReplyWord::kAction);  // "move", for "Move the letters"
    const bool may_be_wished = !is_action && !(has_clues && texts.size() == 1);
    const auto is_there = [&](const std::string& text) {
      return !text.empty() && (may_be_wished ? texts_.is_folder(text) : texts_.of(text).is_known);
    };
    const bool is_known = std::ranges::any_of(texts, is_there) &&
                          most(column, [&](const FileMention&, const std::string& text) {
                            return text.empty() || is_there(text) || texts_.of(text).stays;
                          });
    int score = kTellsApart + kSaysMore * (key != kKindOfList && key != kOwnTitle && !is_over_names) +
                kSaysGroup * says(key, ReplyWord::kGroup) + kIsKnown * is_known +
                kSaysFolder * says(key, ReplyWord::kFolder) + kIsAsked * (key == kAskedKey);
    if (score >= kIsKnown) return score + kIsNew * (key == kAskedKey || !tells_places(column));
    if (texts.size() == 1 && texts.contains("") && is_heading(key)) return kTellsApart;  // {"topic": null}
    const bool is_about_few = 2 * column.size() < rows;
    const bool is_one = texts.size() == 1 && (rows > 1 || is_above);  // It may mean anything.
    const bool has_sentences =
        !is_above && most(column, [](const FileMention&, auto text) { return kSentence->matches(text); });
    return is_about_few || is_one || has_sentences || is_action ? 0 : score;
  }

  // "ancien dossier" beside "nouveau dossier": where all files lie already is no place for them.
  bool tells_places(const Column& column) const {
    return std::ranges::all_of(column, [&](const auto& said) {
      const std::string& path = files_.path_at(said.first->file);
      const std::string written(without_outer_slashes(texts_.of(said.second).folder));
      const std::string folder = folder_key("/" + (written == "." ? "" : written));
      const auto place = known_before_.places.find(path);
      return (place != known_before_.places.end() && folder_key("/" + place->second) == folder) ||
             folder_key(path.substr(0, path.rfind('/'))).ends_with(folder);
    });
  }

  // --- Which of the keys above files name folders ---

  using Keys = std::vector<std::string>;

  bool is_frame(const std::string& key) const {
    return !texts_.of(key).is_known && says(reply_key(key), ReplyWord::kFrame);
  }

  // The upper levels may be headings: then what stands beside names, and is none, has no folder.
  Column folders_above(const Listing& listing) const {
    std::vector<Keys> all;
    std::set<std::string> ends;
    std::set<Keys> over_ends;
    for (const FileMention* mention : listing) {
      Keys& keys = all.emplace_back(mention->above);
      while (!keys.empty() && !texts_.of(keys.back()).is_known &&
             (is_frame(keys.back()) || (keys.size() > 1 && is_heading(keys.back()))))
        keys.pop_back();
      if (keys.size() < 2) continue;
      keys.erase(std::remove_if(keys.begin() + 1, keys.end(), [&](auto& key) { return is_frame(key); }),
                 keys.end());
      ends.insert(keys.back());
      over_ends.insert({keys.begin(), keys.end() - 1});
    }
    // {"Letters": {"Einträge": […]}, "Bills": {"Einträge": […]}}
    const bool end_alike = ends.size() == 1 && over_ends.size() > 1 && !is_name(*ends.begin());
    for (Keys& keys : all)
      if (end_alike && keys.size() > 1) keys.pop_back();
    size_t first = 0;
    while (has_headings(all, first)) ++first;
    const auto is_in_plan = [&](const Keys& keys) { return !keys.empty() && is_frame(keys.front()); };
    const bool has_plan = first > 0 && std::ranges::any_of(all, is_in_plan);
    Column column;
    for (size_t i = 0; i < all.size(); ++i) {
      if (has_plan && !is_in_plan(all[i]))
        continue;  // {"plan": {"Letters": […]}, "残り": [{"ファイル": "a.txt"}]}
      const bool is_known = !all[i].empty() && texts_.of(all[i].back()).is_known;
      const size_t begin = is_known ? std::min(first, all[i].size() - 1) : first;
      std::string folder = fmt::format("{}", fmt::join(all[i] | std::views::drop(begin), "/"));
      if (!folder.empty()) column.emplace_back(listing[i], std::move(folder));
    }
    return column;
  }

  bool is_named(const std::string& key) const {
    return !is_frame(key) && !is_heading(key) && texts_.is_named_in_wish(key);
  }
  bool is_name(const std::string& key) const { return texts_.is_folder(key) || kDate->matches(key); }

  // {"sure": {"Letters": […]}}, {"My plan": {"Letters": […], "Bills": […]}}; but neither
  // {"Photos": {"2023": […]}} nor {"Clients": {"Ann": […]}, "Own": […]}.
  bool has_headings(const std::vector<Keys>& all, size_t level) const {
    std::set<std::string> upper, lower, beside;
    for (const Keys& keys : all) {
      if (keys.size() > level + 1) {
        upper.insert(keys[level]);
        lower.insert(keys[level + 1]);
      } else if (keys.size() == level + 1 && !kSentence->matches(keys[level])) {
        beside.insert(keys[level]);
      }
    }
    if (!std::ranges::all_of(lower, is_small))
      std::erase_if(beside, is_small);  // {"Plan": {"A": […]}, "doubts": […]}
    const auto is_sure = [&](const std::string& key) {
      return texts_.of(key).is_known || kDate->matches(key) || is_named(key);
    };
    if (upper.empty() || std::ranges::any_of(upper, is_sure)) return false;
    return std::ranges::any_of(lower, [&](auto& key) { return texts_.is_uppermost(key); }) ||
           std::ranges::all_of(upper, has_only_small_words) ||
           std::ranges::any_of(upper, [&](auto& key) { return is_frame(key); }) ||
           (upper.size() == 1 &&
            (beside.empty() || may_be_heading(*upper.begin()) ||
             (is_small(*upper.begin()) && std::ranges::none_of(lower, is_small))) &&
            !std::ranges::all_of(lower, [](auto& key) { return kDate->matches(key); }));
  }

  // --- Where each file goes ---

  // Of several rows in one list the first holds, as models name their best idea first; unless a later one
  // says that it corrects that.
  void place(const Reading& reading) {
    const bool has_new_names = most(reading.column, [&](const FileMention& mention, std::string_view text) {
      return ends_like(text, own_name(mention)) && last_name(text) != own_name(mention);
    });
    const size_t said_before = places_.size();
    for (const auto& [mention, text] : reading.column) {
      if (texts_.is_as_planned(text)) continue;
      Place place{mention, text, reading.is_told};
      if (texts_.of(text).stays)
        place.why = std::exchange(place.folder, {});
      else
        take_name(place, has_new_names);
      const auto [known, is_new] = place_of_.try_emplace(mention->file, places_.size());
      if (is_new || mention->file >= files_.size())
        places_.push_back(std::move(place));
      else if (known->second < said_before ||
               says(reply_key(mention->reason.value_or("")), ReplyWord::kCorrection))
        places_[known->second] = std::move(place);
    }
  }

  // "Home/Letter.pdf" for rent.pdf. A file without extension may well go into a folder of its own name: there
  // the other rows tell.
  void take_name(Place& place, bool has_new_names) const {
    const std::string_view own = own_name(*place.mention);
    const std::string name(last_name(place.folder));
    const bool is_new = has_new_names && name_extension(own).empty() && name != place.folder;
    if (name != own && !is_new && !ends_like(name, own)) return;
    place.folder.resize(place.folder.size() - name.size());
    while (place.folder.ends_with('/') || place.folder.ends_with('\\')) place.folder.pop_back();
    if (name != own) place.new_name = name;
  }

  // {"folder": "Home", "corrected_folder": "Work"}, "Home → Work", "wait, no: it belongs in Work": a row that
  // names two known folders may mean either.
  bool names_another(const Place& place) const {
    const std::string folder = folder_key(texts_.of(place.folder).folder);
    const std::string why = reply_key(place.mention->reason.value_or(""));
    const bool is_path = place.folder.find_first_of("/\\") != std::string::npos;
    return leaves_out_name(place) || texts_.is_code(place.folder) ||
           (!is_path && folder.find('/') != folder.npos &&
            texts_.is_uppermost(std::string(last_name(folder)))) ||
           (kTakesBack->matches(why) && !has_words(why, last_name(folder)) &&
            texts_.names_other(why, folder));
  }

  // {"Ann": [{"file": "a.txt", "kind": "Bills"}]}, {"folder": "Customers", "customer": "Ann"}: whoever reads
  // only one of two names puts the papers of all customers together.
  bool leaves_out_name(const Place& place) const {
    const FileMention& mention = *place.mention;
    const std::string& folder = texts_.of(place.folder).folder;
    const std::string new_name = place.new_name.value_or(std::string(own_name(mention)));
    const auto may_be_name = [&](const std::string& text) {
      return !text.empty() && !is_small(text) && !kSentence->matches(text);
    };
    const auto may_be_level = [&](const std::string& text) {
      return may_be_name(text) && !has_only_small_words(text) && !said_of_all_.contains(text);
    };
    const bool is_above =
        std::ranges::any_of(mention.above, [&](auto& key) { return !is_beside(key, folder); });
    const auto is_key_out = [&](const std::string& key) {
      return is_beside(key, folder) && !is_frame(key) && !is_heading(key) &&
             ((!is_above && may_be_level(key)) || texts_.is_named_in_wish(key));
    };
    const auto is_clue_out = [&](const Clue& clue) {
      const auto& [key, text, is_lower, is_title] = clue;
      const bool is_kind = key == "kind" || key == "type" || key == kKindOfList;
      const bool is_remark = key == kOwnTitle || (says(key, ReplyWord::kBeside) && !is_kind) ||
                             says(key, ReplyWord::kAction) || ends_like(text, new_name) ||
                             text.ends_with(new_name);
      const bool is_longer = !is_beside(folder, text) && text.find('/') == text.npos;
      if (is_remark || is_longer || !may_be_name(text) || !is_beside(text, folder)) return false;
      if (says(key, ReplyWord::kFolder) && texts_.of(text).is_known) return !tells_places({{&mention, text}});
      return ((!place.is_told || (is_title && is_name_key(key))) && !is_kind && may_be_level(text)) ||
             texts_.is_asked_for(key) || key == kBesideFile || says(key, ReplyWord::kGroup) ||
             std::ranges::any_of(split(text, '/'), [&](auto name) { return texts_.is_in_wish(name); });
    };
    return !folder.empty() && (std::ranges::any_of(mention.above, is_key_out) ||
                               std::ranges::any_of(mention.clues, is_clue_out));
  }
  // What the reply says of all files alike. Of one file nobody knows.
  std::set<std::string> said_of_all() const {
    std::set<std::string> common;
    for (const Place& place : places_) {
      std::set<std::string> said(place.mention->above.begin(), place.mention->above.end());
      for (const Clue& clue : place.mention->clues) said.insert(clue.text);
      if (&place == &places_.front()) common = said;
      std::erase_if(common, [&](const std::string& text) { return !said.contains(text); });
    }
    return files_.size() > 1 ? common : std::set<std::string>();
  }
  bool is_beside(const std::string& text, const std::string& folder) const {
    std::string name = plain_key(texts_.of(text).folder);
    std::erase(name, '*');  // {"**Home": {"Rent**": […]}}
    return plain_key(folder).find(name) == folder.npos;
  }

  // What the model has said in place of a folder is better than nothing. But that may be one after all, and
  // the reason one for moving it.
  std::optional<Sentence> why_it_stays(const FileMention& mention, std::string_view said) const {
    if (known_before_.doubtful.contains(std::string(said))) return Sentence(kNoFolderNamed);
    if (mention.reason) return Sentence(*mention.reason);
    if (said.empty()) return std::nullopt;
    const bool is_for_people = !says_nothing(said) && !is_heading(said) && said.find('_') == said.npos;
    return is_for_people ? Sentence(std::string(said)) : Sentence(kNoFolderNamed);
  }

  // {"Letters": ["a.txt"], "second look": [{"file": "a.txt", "but": "Bills"}]}: another of the folders. And
  // {"Letters": {"yes": ["a.txt"]}, "Bills": {"no": ["a.txt"]}}.
  std::unordered_set<size_t> doubted(const ReplyMentions& mentions) const {
    std::set<std::string> folders;
    for (const Place& place : places_) folders.insert(texts_.of(place.folder).folder);
    std::unordered_set<size_t> doubted;
    for (const FileMention& mention : mentions.all()) {
      const auto known = place_of_.find(mention.file);
      if (known == place_of_.end() || is_remark(mention)) continue;
      const Place& place = places_[known->second];
      if (place.mention == &mention) continue;
      const std::string& folder = texts_.of(place.folder).folder;
      const auto is_other = [&](const std::string& key, const std::string& text) {
        const std::string& other = texts_.of(text).folder;
        return !other.empty() && !ends_like(text, own_name(mention)) &&
               (folders.contains(other) || texts_.is_folder(text)) && is_beside(other, folder) &&
               is_beside(folder, other) && !says(key, ReplyWord::kBeside) && !says(key, ReplyWord::kReason);
      };
      const auto is_named_above = [&](const std::string& key) {  // But "notes" is no "Notes".
        return texts_.of(key).folder == key && !is_frame(key) && !is_heading(key) &&
               is_other(reply_key(key), key);
      };
      const bool is_later = mention.number > place.mention->number;
      if ((is_later &&
           std::ranges::any_of(mention.clues, [&](auto& clue) { return is_other(clue.key, clue.text); })) ||
          ((is_later || known_before_.was_asked_again) && std::ranges::any_of(mention.above, is_named_above)))
        doubted.insert(mention.file);
    }
    return doubted;
  }

  void add_rows(PlanReply& plan, const ReplyMentions& mentions) {
    said_of_all_ = said_of_all();
    const std::unordered_set<size_t> doubted = this->doubted(mentions);
    for (Place& place : places_) {
      const FileMention& mention = *place.mention;
      const auto name = names_.find(mention.file);
      if (mention.file >= files_.size())
        place.new_name = mention.new_name;
      else if (name != names_.end())
        place.new_name = name->second;
      if (mention.file < files_.size() && (doubted.contains(mention.file) || names_another(place)))
        plan.unclear.emplace(files_.path_at(mention.file), kNoFolderNamed);
      else
        plan.rows.push_back({mention.written,
                             texts_.of(place.folder).folder,
                             std::move(place.new_name),
                             why_it_stays(mention, place.why),
                             {},
                             mention.source_path});
    }
  }

  std::string names_above(const FileMention& mention) const {
    Keys names = mention.above;
    std::erase_if(names, [&](const std::string& key) { return is_frame(key); });
    return fmt::format("{}", fmt::join(names, "/"));
  }

  // Files that only a list beside the plan names stay. For some nobody knows why they were named.
  void add_others(PlanReply& plan, const ReplyMentions& mentions) {
    std::unordered_set<std::string> lists;  // That place files.
    for (const Place& place : places_) lists.insert(names_above(*place.mention));
    std::unordered_set<size_t> told;
    for (const FileMention& mention : mentions.all()) {
      const bool is_placed = place_of_.contains(mention.file);
      const bool is_asked = !mention.above.empty() && reply_key(mention.above.back()) == "left in place";
      const bool is_beside = !lists.empty() && !lists.contains(names_above(mention)) && !is_remark(mention);
      if (std::ranges::any_of(mention.above, [&](auto& key) { return texts_.is_as_planned(key); })) continue;
      if (is_asked || (!is_placed && (stays(mention) || is_beside))) {
        const Clue* const beside = clue_of(mention, kBesideFile);
        std::string_view why =
            is_asked || mention.above.empty() ? "" : std::string_view(mention.above.back());
        if (beside && beside->text.find(' ') != std::string::npos) why = beside->text;
        plan.left_in_place.push_back({mention.written, why_it_stays(mention, why), mention.source_path});
        told.insert(mention.file);
      } else if (const auto name = names_.find(mention.file); !is_placed && name != names_.end()) {
        plan.only_names.push_back({mention.written, "", name->second, {}, {}, mention.source_path});
      }
    }
    for (const FileMention& mention : mentions.all()) {
      const bool is_known = place_of_.contains(mention.file) || names_.contains(mention.file) ||
                            told.contains(mention.file) || !known_before_.places.empty();
      if (!is_known && mention.file < files_.size())
        plan.unclear.emplace(files_.path_at(mention.file), kNoFolderNamed);
    }
  }

  // Whether each row names one file and its folder, and nothing else places files.
  bool is_as_asked(const ReplyMentions& mentions) const {
    std::set<std::string> lists;
    std::map<size_t, std::string> placed;
    for (const FileMention& mention : mentions.all()) {
      const std::string list = mention.above.empty() ? "" : reply_key(mention.above.back());
      const bool stays = list == "left in place";
      if (!stays) lists.insert(list);
      std::vector<std::string> places;
      for (const Clue& clue : mention.clues)
        if (says(clue.key, ReplyWord::kFolder) || says(clue.key, ReplyWord::kGroup))
          places.push_back(clue.text);
      const bool is_row = mention.above.size() < 2 && std::ranges::none_of(mention.clues, &Clue::is_title) &&
                          (stays || (places.size() == 1 && texts_.is_clear(places[0])));
      const std::string place = stays || places.empty() ? "" : places[0];
      const bool is_same = placed.emplace(mention.file, place).first->second == place;
      if (!is_row || !is_same || leaves_out_name({&mention, place, true})) return false;
    }
    const bool may_mean_others = mentions.unknown_files() > 0 && placed.size() < files_.size();
    return !placed.empty() && lists.size() < 2 && !may_mean_others;
  }

  const FileRefIndex& files_;
  const KnownBefore& known_before_;
  const FolderTexts& texts_;
  std::vector<Place> places_;
  std::unordered_map<size_t, size_t> place_of_;    // Of each file, in `places_`.
  std::unordered_map<size_t, std::string> names_;  // New ones.
  std::set<std::string> said_of_all_;
};

// A file keeps its name where the new one is that, or the one by which the model calls the file.
void keep_names(std::vector<SortingPlan>& rows, bool is_about_spelling) {
  const auto name_in = [](std::string_view path) { return path.substr(path.rfind('/') + 1); };
  for (SortingPlan& row : rows) {
    if (!row.rename || !row.source_path) continue;
    const std::string_view own = name_in(*row.source_path);
    const auto is_kept = [&](std::string_view known) {
      return is_kept_name(name_in(*row.rename), known, is_about_spelling);
    };
    if (is_kept(own) || is_kept(name_in(row.file))) row.rename = own;
  }
}

// "N/A" is no name, nor is one for all, unless the person has asked for it.
void drop_empty_names(std::vector<SortingPlan>& rows, const FolderTexts& texts) {
  const auto name_of = [](const SortingPlan& row) { return to_lower(name_stem(row.rename.value_or(""))); };
  std::unordered_map<std::string, std::unordered_set<std::string>> files;  // By their folder and name.
  for (const SortingPlan& row : rows) {
    // "IMG_5.CR2", "IMG_5.JPG" and "IMG_5.JPG.xmp" may share their name.
    const std::string& file = row.source_path ? *row.source_path : row.file;
    const size_t dot = file.find('.', file.rfind('/') + 2);
    if (row.rename) files[row.target_folder + '/' + name_of(row)].insert(file.substr(0, dot));
  }
  for (SortingPlan& row : rows) {
    if (!row.rename) continue;
    const std::string name = name_of(row);
    if ((says_it_stays(name) || files[row.target_folder + '/' + name].size() > 2) && !texts.is_in_wish(name))
      row.rename.reset();
  }
}

std::string_view sorted_folder(const FileRefIndex& files) {
  if (files.size() == 0) return {};
  const std::string_view path = files.path_at(0), name = files.name_at(0);
  return path.ends_with(name) ? path.substr(0, std::max<size_t>(path.size() - name.size(), 1) - 1)
                              : std::string_view();
}

}  // namespace

std::vector<std::string> listed_folders(const LooseJson& list) {
  const auto may_be_name = [](const LooseJson::Member& member) {
    const std::string key = reply_key(member.key);
    return member.value.is_text() && !says(key, ReplyWord::kBeside) && !says(key, ReplyWord::kReason);
  };
  std::vector<std::string> folders;
  for (const auto& [key, folder] : list.members) {
    const auto name = std::ranges::find_if(folder.members, may_be_name);
    if (folder.is_text()) {
      folders.push_back(key.empty() ? folder.text : key);
    } else if (key.empty() && folder.kind == LooseJson::kObject && name != folder.members.end()) {
      folders.push_back(name->value.text);
    }
  }
  std::erase(folders, "");
  return folders;
}

PlanReply read_plan_reply(std::string_view reply, FileRefIndex& files, const KnownBefore& known) {
  if (trim(reply).empty()) throw UnusableReply("empty response");
  std::vector<LooseJson> values = loose_values_in_reply(reply);
  if (values.empty()) throw UnusableReply("parse: there is no JSON in it");
  return read_plan_reply(std::move(values), files, known);
}

PlanReply read_plan_reply(std::vector<LooseJson> values, FileRefIndex& files, const KnownBefore& known) {
  OwnLists lists;
  for (const LooseJson& value : values) lists.read(value);
  FolderTexts texts(files, known, lists);
  // What it holds is copied. A long reply needs the room for what follows.
  const ReplyMentions mentions = mentions_in(std::exchange(values, {}), files);
  PlanReply plan = PlanReader(files, known, texts).read(mentions);
  claim_files(plan.rows, files);
  for (LeftInPlaceItem& item : plan.left_in_place)
    item.source_path = files.claim_file_ref(item.file, item.source_path);
  std::set<std::string_view> unmatched;
  for (SortingPlan& row : plan.rows) {
    // What stays by its path leaves a bare name to the other file.
    if (row.source_path || files.claim_for(row, std::nullopt)) continue;
    ++(files.contains(row.file) ? plan.repeated : plan.unknown);
    unmatched.insert(row.file);
  }
  for (const std::string_view file : unmatched)
    for (std::string& path : files.unclear(file)) plan.unclear.emplace(std::move(path), kUnmatched);
  claim_files(plan.only_names, files);
  // "all", "*": it may mean any of them.
  for (size_t file = 0; plan.is_empty() && plan.unknown > 0 && file < files.size(); ++file)
    plan.unclear.emplace(files.path_at(file), kUnmatched);
  const bool is_about_spelling = speaks_of_spelling(known.wish);
  keep_names(plan.rows, is_about_spelling);
  keep_names(plan.only_names, is_about_spelling);
  // People read its name as it is, not as the model wrote it.
  const auto name_files = [&](auto& rows) {
    std::erase_if(rows, [](const auto& row) { return !row.source_path; });
    for (auto& row : rows) row.file = files.name_of(*row.source_path);
  };
  name_files(plan.rows);
  name_files(plan.left_in_place);
  name_files(plan.only_names);
  if (plan.is_empty() && plan.only_names.empty() && plan.unknown == 0 && !lists.has_plan)
    throw UnusableReply("there is no plan in it");
  drop_empty_names(plan.rows, texts);
  drop_empty_names(plan.only_names, texts);
  std::erase_if(plan.only_names, [](const SortingPlan& row) { return !row.rename; });
  // {"a.txt": "Letter to Ann.txt"}
  if (known.wishes_names && plan.rows.empty()) plan.rows = std::exchange(plan.only_names, {});
  plan.doubtful = texts.odd_ones(plan.rows);
  const auto stays = [&](const SortingPlan& row) {
    plan.left_in_place.push_back({row.file, Sentence(kNoFolderNamed), row.source_path});
    return true;
  };
  std::erase_if(plan.rows, [&](const SortingPlan& row) {
    if (!plan.doubtful.contains(row.target_folder)) return false;
    if (known.was_asked_again && kSentence->matches(row.target_folder)) return stays(row);
    return plan.unclear.emplace(*row.source_path, kNoFolderNamed).second;
  });
  const std::set<std::string> no_folders = texts.name_as_known(plan.rows, sorted_folder(files));
  std::erase_if(plan.rows,
                [&](const SortingPlan& row) { return no_folders.contains(row.target_folder) && stays(row); });
  return plan;
}

}  // namespace quorva
