#include "sort/plan/plan_reply.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <deque>
#include <iterator>
#include <map>
#include <optional>
#include <ranges>
#include <set>
#include <span>
#include <tuple>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "base/characters.h"
#include "base/patterns.h"
#include "base/text.h"
#include "files/paths/file_names.h"
#include "llm/protocol/reply.h"
#include "sort/plan/folder_paths.h"
#include "sort/plan/known_folders.h"
#include "sort/plan/reasons.h"
#include "sort/plan/reply_mentions.h"
#include "sort/plan/reply_words.h"
#include "sort/plan/requirements.h"

namespace quorva {
namespace {

constexpr std::string_view kAskedKey = "target folder";
constexpr std::string_view kAbove = "↑";         // The keys above a file are one clue.
constexpr UChar32 kFirstWithoutBlanks = 0x2E80;  // Chinese, Japanese and Korean words follow each other.

constinit const FixedPattern kYear(R"((?<!\d)(19|20)\d\d(?!\d))");
constinit const FixedPattern kUnchanged(
    R"(^(keep|kept|none)$|behalt|^gard|^mant|保留|保持|유지|chang|änder|cambi|modif|invari|planned|geplant|prévu|变|變|변경|그대로)");

// "🎵 Letters", "1. Letters", "Folder: Letters", "Letters (5 files)", "Letters (new)", "Letters (or Home,
// perhaps)". A year in brackets is more than a mark.
constinit const FixedPattern kMarked(
    R"(^(?:[\p{So}\p{Sk}\x{FE0F}\x{200D}\s•→]|[-*#>]\s)*(\d{1,3}(?:[.):]\s|\x{FE0F}?\x{20E3})\s*)?(?:([^:：]+)(?::\s+|：\s*))?)"
    R"((.+?)(?:\s*[(\[](?:(\d{1,3})(?:\s[^()\[\]\d]*)?|([^()\[\]\d]+))[)\]])?[\p{So}\p{Sk}\x{FE0F}\x{200D}\s]*$)");

// Reasons that take back the folder beside them. "Updated list of the garden" doesn't.
constinit const FixedPattern kTakesBack(
    R"(^((oh|hm+|no|nein|non) )*(wait|warte|attends|espera|aspetta|czekaj|corre(c|z|cc)[it]+on|korrektur|等等|更正)\b|second thought)");

// "Delete?", "(laisser ici)", "I can't tell what this is."
constinit const FixedPattern kRemark(R"(\?|？$|^\(.*\)$|^（.*）$|。$|，|( .*){3}[.!]$|^.{81})");

// "leave the notes", but "into keep and toss"
constinit const FixedPattern kGoesOn(R"(^ (?!(and|or|und|oder|et|ou|y|o|e)\b))");

constinit const FixedPattern kQuoted(R"(^[^«„“"]+[«„“"]([^»”“"]+)[»”“"]$)");

// "2023", "May 2023", "05"
bool has_date(std::string_view name) {
  return kYear->matches(name) || (!name.empty() && name.find_first_not_of("0123456789-. ") == name.npos);
}

// "about the flat" and "sort_files" are no folders either, unless their key says so.
bool is_sentence(std::string_view text) {
  return text.size() > 80 || (is_small(text) && text.find_first_of(" _") != text.npos) ||
         text.ends_with('.') || text.ends_with("。") || text.ends_with('!');
}

// "**Letters**" and "📁 Letters" are Letters. For other marks see hear().
std::string_view without_marks(std::string_view folder) {
  folder = trim(folder);
  for (const std::string_view mark : {"**", "*", "__", "\"", "'", "`"}) {
    if (folder.size() > 2 * mark.size() && folder.starts_with(mark) && folder.ends_with(mark))
      return without_marks(folder.substr(mark.size(), folder.size() - 2 * mark.size()));
  }
  for (const std::string_view picture : {"📁", "📂"})
    if (folder.starts_with(picture)) return without_marks(folder.substr(picture.size()));
  return folder;
}

// "Work > Letters" and "Work/Letters/" are Work/Letters.
std::string as_path(std::string_view written) {
  std::string folder(without_marks(written));
  while (folder.ends_with('/')) folder.pop_back();
  for (const std::string_view mark : {" > ", " → ", " -> ", " › ", " » "})
    for (size_t at; (at = folder.find(mark)) != std::string::npos;) folder.replace(at, mark.size(), "/");
  return folder;
}

// The same for all ways to write it, accents aside.
std::string plain_key(std::string_view text) {
  return without_accents(folder_key(text));
}

// "Stays in" for "Stays in Downloads".
std::string without_name(std::string_view text, std::string_view name) {
  std::string words = fmt::format(" {} ", text);
  const size_t at = words.find(fmt::format(" {} ", name));
  return at == words.npos ? words : words.erase(at, name.size() + 1);
}

// "—", "?" and "❌", but neither "." nor "/".
bool is_sign(std::string_view text) {
  return text.find_first_not_of("./\\") != text.npos && count_characters(text, is_letter_or_digit) == 0;
}

// In whole words, unlike "Art" in "start"; or at the begin of one.
bool has_words(std::string_view text, std::string_view words, bool may_go_on = false) {
  const auto is_in_word = [](UChar32 c) { return is_letter_or_digit(c) && c < kFirstWithoutBlanks; };
  for (size_t at = 0; !words.empty() && (at = text.find(words, at)) != text.npos; ++at) {
    std::string_view before = text.substr(0, at), begin = words;
    std::string_view end = words, after = text.substr(at + words.size());
    const bool begins =
        before.empty() || !is_in_word(take_last_character(before)) || !is_in_word(take_character(begin));
    if (begins && (may_go_on || after.empty() || !is_in_word(take_character(after)) ||
                   !is_in_word(take_last_character(end))))
      return true;
  }
  return false;
}

std::string_view last_name(std::string_view path) {
  return path.substr(path.find_last_of("/\\") + 1);
}

// What the model lists as it was asked to: new folders, and what stays.
struct OwnLists {
  std::set<std::string> new_folders = {};
  bool has_new_folders = false;  // Perhaps an empty list.
  bool has_left_in_place = false;
  bool has_plan = false;  // Perhaps an empty one.

  void read(const LooseJson& value) {
    for (const auto& [key, member] : value.members) {
      const std::string word = reply_key(key);
      has_plan |= word == "sorting plan" || word == "left in place";
      has_left_in_place |= word == "left in place" && !member.members.empty();
      if (word != "new folders") {
        read(member);
        continue;
      }
      has_new_folders = true;
      for (const std::string& folder : listed_folders(member)) new_folders.insert(as_path(folder));
    }
  }
};

class PlanReader {
 public:
  PlanReader(const FileRefIndex& files, const KnownBefore& known)
      : files_(files), known_before_(known), wish_(plain_key(known.wish)) {
    for (const std::string& word : known.doubtful) {
      know(word);
      // But whoever says "Without date" again means it.
      if (is_sentence(word) || is_small(word) || !may_say_it_stays(word)) stays_.insert(folder_key(word));
    }
    for (const std::string& word : known.no_folders) stays_.insert(folder_key(word));
    for (const std::string& folder : known.folders) know(folder);
    for (const std::string& folder : sort_requirements(known.wish).roots) know(folder);
  }

  std::string meant(const std::string& written) const {
    if (known_.contains(folder_key(written))) return written;
    const std::string path = as_path(written);
    std::vector<std::string> names;
    for (const std::string_view name : split(path, '/')) names.push_back(plain(name));
    return fmt::format("{}", fmt::join(names, "/"));
  }

  void know(std::string_view folder) {
    uppermost_.insert(folder_key(folder.substr(0, folder.find('/'))));
    while (!folder.empty()) {  // Those above it are there, too.
      known_.insert(folder_key(folder));
      known_.insert(folder_key(last_name(folder)));
      folder = folder.substr(0, folder.size() - last_name(folder).size());
      while (folder.ends_with('/') || folder.ends_with('\\')) folder.remove_suffix(1);
    }
  }

  // Whoever lists apart what stays may well have a folder "Keep" or "Without date".
  void know_lists(OwnLists& lists) {
    lists_what_stays_ = lists.has_left_in_place;
    hear(lists.new_folders);
    for (const std::string& written : std::exchange(lists.new_folders, {})) {
      const std::string& folder = *lists.new_folders.insert(meant(written)).first;
      stays_.erase(folder_key(folder));
      know(folder);
    }
    means_stay_.clear();
  }

  // Marks around a folder's name go when what is left is known. But "1. Class" and "2. Class" are two.
  void hear(const auto& folders) {
    if (wish_.find("emoji") != wish_.npos) return;
    std::map<std::string, std::string> plain;             // What is left of each name.
    std::map<std::string, std::set<std::string>> marked;  // The names, by the key of what is left.
    for (const std::string& folder : folders) {
      for (const std::string_view written : split(folder, '/')) {
        const std::string name(without_marks(written));
        if (is_folder(name)) continue;
        if (const auto quoted = kQuoted->find(name); quoted && is_known(quoted->groups[1]))
          plain_.emplace(name, quoted->groups[1]);  // "Папка «Рецепты»"
        const auto match = kMarked->find(name);
        if (!match || match->groups[3].size() == name.size()) continue;
        const std::string left(match->groups[3]);
        marked[folder_key(left)].insert(name);
        std::string_view title = trim(match->groups[2]);  // "Theme 1" of "Theme 1: House"
        if (title.size() > 2 && title[title.size() - 2] == ' ') title.remove_suffix(2);  // Also "Theme B".
        const std::string_view count = match->groups[4], remark = match->groups[5];
        const bool is_new = has_only_small_words(remark) && !says_left_here(remark);
        const bool is_doubt = remark.find_first_of(",?") != remark.npos;
        const bool is_there = remark.empty() && (is_folder(left) || folders.contains(left));
        const bool has_title = is_heading(title) || says(reply_key(title), ReplyWord::kFolder);
        if (title.empty() ? is_new || is_doubt || is_there || !count.empty() : has_title)
          plain.emplace(name, left);
      }
    }
    for (const auto& [name, left] : plain)
      if (marked[folder_key(left)].size() == 1) plain_.emplace(name, left);
  }

  bool is_known(std::string_view written) const {
    return known_.contains(folder_key(plain(last_name(as_path(written)))));
  }

  // Models have a word for "it stays" in every language, and it looks like a new folder. But often it reads
  // like a remark.
  std::set<std::string> odd_folders(const std::vector<SortingPlan>& rows) const {
    std::set<std::string> folders, small, odd;
    for (const SortingPlan& row : rows) folders.insert(row.target_folder);
    const bool has_capitals =
        std::ranges::any_of(folders, [](const std::string& folder) { return to_lower(folder) != folder; });
    const auto knows = [&](std::string_view name) { return !name.empty() && is_known(name); };
    for (const std::string& folder : folders) {
      if (folder.empty() || std::ranges::any_of(split(folder, '/'), knows)) continue;
      if (is_in_wish(folder) && wished(folder) != Wished::kLeft) continue;
      if (has_capitals && is_small(folder)) small.insert(folder);
      if ((!lists_what_stays_ && may_say_it_stays(folder)) || (has_capitals && is_sentence(folder)))
        odd.insert(folder);
    }
    if (small.size() == 1) odd.merge(small);
    return odd;
  }

  // "N/A" is no name, nor is one for all, unless the person has asked for it.
  void drop_empty_names(std::vector<SortingPlan>& rows) const {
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
      constexpr size_t kLongestWord = 12;
      const bool is_word = says_left_here(name) || (name.size() <= kLongestWord && says_it_stays(name));
      if ((is_word || files[row.target_folder + '/' + name].size() > 2) && !is_in_wish(name))
        row.rename.reset();
    }
  }

  std::string_view sorted_folder() const {
    if (files_.size() == 0) return {};
    const std::string_view path = files_.path_at(0), name = files_.name_at(0);
    return path.ends_with(name) ? path.substr(0, std::max<size_t>(path.size() - name.size(), 1) - 1)
                                : std::string_view();
  }

  // Its rows may still mean the same file.
  PlanReply read(const ReplyMentions& mentions) const {
    std::vector<Judged> all;
    size_t most = 0;
    for (Listing& listing : listings_of_plan(mentions)) {
      most = std::max(most, listing.size());
      all.push_back(judge(std::move(listing)));
    }
    for (Judged& judged : all)
      judged.sureness.has_most = 2 * judged.listing.size() > most;  // A remark is about a few.
    Places places;
    const auto best = std::ranges::max_element(all, {}, &Judged::rank);
    if (best != all.end()) place(*best, places);
    std::unordered_map<size_t, std::string> names;
    for (const Judged& judged : all) {
      if (judged.corrects()) place(judged, places);
      for (const FileMention* mention : judged.listing) {
        if (const Clue* const name = clue_of(*mention, judged.name_key)) names[mention->file] = name->text;
        if (mention->new_name) names[mention->file] = *mention->new_name;
      }
    }

    PlanReply plan;
    plan.rows.reserve(places.all.size());
    std::unordered_set<std::string> lists;  // That place files.
    for (auto& [mention, place] : places.all) {
      const bool has_name = mention->file < files_.size() && names.contains(mention->file);
      if (has_name || mention->new_name)
        place.new_name = has_name ? names.at(mention->file) : mention->new_name;
      lists.insert(names_above(*mention));
      if (mention->file < files_.size() && names_another_place(*mention, place.folder))
        plan.unclear.emplace(files_.path_at(mention->file), kNoFolderNamed);
      else
        plan.rows.push_back(row_of(*mention, std::move(place)));
    }
    std::unordered_set<size_t> told;
    for (const FileMention& mention : mentions.all()) {
      const bool is_placed = places.of_file.contains(mention.file);
      const bool is_asked = !mention.above.empty() && reply_key(mention.above.back()) == "left in place";
      const bool is_beside = !lists.empty() && !lists.contains(names_above(mention)) && !is_remark(mention);
      if (std::ranges::any_of(mention.above, [&](const std::string& key) { return is_as_planned(key); }))
        continue;
      if (is_asked || (!is_placed && (stays(mention) || is_beside))) {
        const Clue* const beside = clue_of(mention, kBesideFile);
        std::string_view why =
            is_asked || mention.above.empty() ? "" : std::string_view(mention.above.back());
        if (beside && beside->text.find(' ') != std::string::npos) why = beside->text;
        plan.left_in_place.push_back({mention.written, why_it_stays(mention, why), mention.source_path});
        told.insert(mention.file);
      } else if (!is_placed && names.contains(mention.file)) {
        plan.only_names.push_back(row_of(mention, {"", names.at(mention.file)}));
      }
    }
    for (const FileMention& mention : mentions.all()) {  // They were named, but nobody knows for what.
      const bool is_known = places.of_file.contains(mention.file) || names.contains(mention.file) ||
                            told.contains(mention.file) || !known_before_.places.empty();
      if (!is_known && mention.file < files_.size())
        plan.unclear.emplace(files_.path_at(mention.file), kNoFolderNamed);
    }
    return plan;
  }

 private:
  // How surely a clue tells the folders. The first that differs decides.
  struct Sureness {
    bool has_most = false;
    bool is_new = false;  // They don't lie there already.
    bool is_asked = false;
    bool says_folder = false;
    bool is_known = false;
    bool says_group = false;
    auto operator<=>(const Sureness&) const = default;
    bool is_sure() const { return is_asked || says_folder || is_known; }
  };

  // The keys above some files, and which folder they name.
  struct TitledList {
    std::vector<std::string_view> keys = {};  // That may still be names.
    std::string folder = {};
    std::set<std::string_view> titles = {};  // Of the objects around its files,
    bool has_name = false;                   // and whether these are names.
  };
  using TitledLists = std::map<std::vector<std::string>, TitledList>;

  struct Judged {
    Listing listing;
    std::string key = {};  // Of the clue that tells the folders.
    bool is_path = false;  // With the file's own name, or its new one.
    bool has_new_names = false;
    std::string name_key = {};  // Of the clue that tells new names.
    TitledLists lists = {};
    Sureness sureness = {};

    const FileMention* first() const { return *std::ranges::min_element(listing, {}, &FileMention::number); }
    std::tuple<bool, Sureness, size_t> rank() const { return {!key.empty(), sureness, first()->number}; }
    bool corrects() const {
      return !sureness.has_most && std::ranges::any_of(first()->above, [](const std::string& title) {
        return says(reply_key(title), ReplyWord::kCorrection);
      });
    }
  };

  struct Place {
    std::string folder;
    std::optional<std::string> new_name;
    std::string why = {};  // It stays.
  };

  struct Places {
    std::deque<std::pair<const FileMention*, Place>> all;
    std::unordered_map<size_t, size_t> of_file;
  };

  // {"file": "a.txt", "folder": "Letters", "reason": "Correction: it is a letter"}
  static bool corrects(const FileMention& mention) {
    return mention.reason && says(reply_key(*mention.reason), ReplyWord::kCorrection);
  }

  // {"folder": "Home", "corrected_folder": "Work"}, "Home → Work", "wait, no: it belongs in Work": a row that
  // names two known folders may mean either.
  bool names_another_place(const FileMention& mention, const std::string& written) const {
    const std::string folder = folder_key(meant(written)), why = reply_key(mention.reason.value_or(""));
    const auto is_other = [&](const std::string& known) {
      return folder.find(known) == folder.npos && known.find(folder) == known.npos;
    };
    const auto names_other = [&](const Clue& clue) {
      return says(clue.key, ReplyWord::kFolder) && !says(clue.key, ReplyWord::kBeside) &&
             is_known(clue.text) && is_other(folder_key(meant(clue.text))) &&
             !tells_places({clue.key, {{&mention, clue.text}}});
    };
    const auto is_in_reason = [&](const std::string& known) {
      return is_other(known) && has_words(why, known);
    };
    return (!known_.contains(folder) && written.find_first_of("/\\") == written.npos &&
            is_uppermost(last_name(folder))) ||
           std::ranges::any_of(mention.clues, names_other) ||
           (kTakesBack->matches(why) && !has_words(why, last_name(folder)) &&
            std::ranges::any_of(known_, is_in_reason));
  }

  // What is said last holds; but of several rows in one list the first, as models name their best idea first.
  void place(const Judged& judged, Places& places) const {
    const size_t said_before = places.all.size();
    for (const FileMention* mention : judged.listing) {
      auto place = stays(*mention) ? std::nullopt : place_of(*mention, judged);
      if (!place) continue;
      const auto [known, is_new] = places.of_file.try_emplace(mention->file, places.all.size());
      if (is_new || mention->file >= files_.size()) {
        places.all.emplace_back(mention, std::move(*place));
      } else if (auto& before = places.all[known->second];
                 known->second < said_before || corrects(*mention)) {
        before = {mention, std::move(*place)};
      }
    }
  }

  std::string plain(std::string_view name) const {
    const auto known = plain_.find(std::string(without_marks(name)));
    return std::string(without_marks(known == plain_.end() ? name : known->second));
  }

  bool is_in_wish(std::string_view text) const { return has_words(wish_, plain_key(text)); }

  // Known, or one that the wish names: "type" and "files" there are no folders, nor is "no".
  bool is_folder(std::string_view written) const {
    if (is_known(written)) return true;
    const bool is_short = is_small(written) && written.size() < 4;
    if (is_short || is_sentence(written) || !is_in_wish(plain(last_name(as_path(written))))) return false;
    const std::string key = reply_key(written);
    return !says(key, ReplyWord::kFrame) && !says(key, ReplyWord::kBeside) && !means_stay(written);
  }

  SortingPlan row_of(const FileMention& mention, Place place) const {
    return {mention.written,
            meant(place.folder),
            std::move(place.new_name),
            why_it_stays(mention, place.why),
            {},
            mention.source_path};
  }

  // What the model has said in place of a folder is better than nothing. But that may be one after all, and
  // the reason one for moving it.
  std::optional<Sentence> why_it_stays(const FileMention& mention, std::string_view said) const {
    if (!mention.reason && said.empty()) return std::nullopt;
    if (stays_.contains(folder_key(said)) && !may_say_it_stays(said)) return Sentence(kNoFolderNamed);
    if (mention.reason) return Sentence(*mention.reason);
    const bool is_for_people = !says_nothing(said) && !is_heading(said) && said.find('_') == said.npos;
    return is_for_people ? Sentence(std::string(said)) : Sentence(kNoFolderNamed);
  }

  static bool is_remark_by_form(std::string_view text) {
    const size_t remark = text.find(" (");  // "Unsorted (leave as is)"
    return kRemark->matches(text) || (remark != text.npos && says_left_here(text.substr(remark)));
  }

  // "into Keep, Delete and Other" names three folders, "der Rest bleibt" leaves what such a word means. But
  // "everything else stays where it is" names none.
  enum class Wished { kNotNamed, kFolder, kLeft };
  Wished wished(std::string_view name) const {
    const std::string key = plain_key(name);
    const size_t at = name.empty() || !is_in_wish(name) ? wish_.npos : wish_.find(key);
    if (at == wish_.npos) return Wished::kNotNamed;
    constexpr std::string_view kEnds = ",.;:!?\n&\"";  // "&" is "and" there.
    const size_t before = wish_.find_last_of(kEnds, at), after = wish_.find_first_of(kEnds, at + key.size());
    const size_t begin = before == wish_.npos ? 0 : before + 1;
    const std::string clause = wish_.substr(begin, after - begin);
    if (std::ranges::any_of(split(clause, ' '), [&](std::string_view word) {
          return key.find(word) == key.npos && says_it_stays(word);
        }))
      return Wished::kLeft;
    const bool is_written_so = known_before_.wish.find(name) != std::string::npos;
    const bool is_verb =
        is_small(name) && says_it_stays(name) && kGoesOn->matches(wish_.substr(at + key.size()));
    return is_written_so && !is_verb && !says_left_here(name) ? Wished::kFolder : Wished::kNotNamed;
  }

  // "same folder as rent.pdf"
  bool names_file(std::string_view text) const {
    const size_t last = text.rfind(' ') + 1;
    if (last == 0 || name_extension(text).empty()) return false;
    const auto file = files_.named(text.substr(last));
    return file && file->is_exact && has_only_small_words(text.substr(0, last));
  }

  bool means_stay(std::string_view written) const {
    const std::string_view folder = without_marks(written);
    const auto [known, is_new] = means_stay_.try_emplace(std::string(folder));
    if (!is_new) return known->second;
    const std::string_view own = last_name(sorted_folder());
    const std::string words = folder == own ? std::string(own) : without_name(folder, own);
    const Wished as_wished = wished(folder);
    return known->second = stays_.contains(folder_key(folder)) ||
                           (folder.size() > 1 && !is_known(folder) && as_wished == Wished::kLeft &&  // "A"
                            (has_only_small_words(folder) || is_sentence(folder))) ||
                           (!is_known(folder) && as_wished != Wished::kFolder &&
                            (is_sign(folder) || is_remark_by_form(folder) || names_file(folder) ||
                             (lists_what_stays_ ? says_left_here(words) : says_it_stays(words))));
  }

  // In a change to a plan, "unchanged" is about the plan.
  bool is_as_planned(std::string_view text) const {
    return !known_before_.places.empty() && kUnchanged->matches(to_lower(text)) && means_stay(text);
  }

  // "unsure" over folders only parts them, and so does it over rows with folders.
  bool stays(const FileMention& mention) const {
    const std::string said = mention.says_stay.value_or("");
    if (mention.says_stay && (!is_as_planned(said) || is_in_wish(said))) return true;
    const auto has_folder = [&](size_t key) {
      return std::ranges::any_of(std::span(mention.above).subspan(key + 1),
                                 [](const std::string& name) { return !is_heading(name); }) ||
             std::ranges::any_of(mention.clues, [&](const Clue& clue) {
               return says(clue.key, ReplyWord::kFolder) || (!clue.text.empty() && is_folder(clue.text));
             });
    };
    for (size_t key = 0; key < mention.above.size(); ++key) {
      const std::string& title = mention.above[key];
      if (means_stay(title) && !(says_unsure(title) && has_folder(key))) return true;
    }
    return false;
  }

  // {"reasons": {"a.txt": "It is a letter"}}, {"draft": {"Letters": ["a.txt"]}}; but {"Drafts": ["a.txt"]}.
  bool is_remark(const FileMention& mention) const {
    return std::ranges::any_of(mention.above, [&](const std::string& key) {
      const std::string word = reply_key(key);
      return (!mention.clues.empty() || &key != &mention.above.back()) && !is_known(key) &&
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

  static const Clue* clue_of(const FileMention& mention, std::string_view key) {
    const auto clue = std::ranges::find(mention.clues, key, &Clue::key);
    return clue == mention.clues.end() ? nullptr : &*clue;
  }

  bool is_frame(std::string_view key) const {
    return !is_known(key) && says(reply_key(key), ReplyWord::kFrame);
  }
  std::string names_above(const FileMention& mention) const {
    std::string names;
    for (const std::string& key : mention.above)
      if (!is_frame(key)) names.append(names.empty() ? "" : "/").append(key);
    return names;
  }

  // An empty folder means that the file keeps its own.
  std::optional<Place> place_of(const FileMention& mention, const Judged& judged) const {
    Place place;
    if (judged.key == kAbove) {
      place.folder = judged.lists.at(mention.above).folder;
      return place.folder.empty() ? std::nullopt : std::optional(std::move(place));
    }
    const Clue* const clue = clue_of(mention, judged.key);
    if (!clue) return std::nullopt;
    place.folder = clue->text;
    if (!means_stay(place.folder)) take_name(place, mention, judged);
    // {"targetFolder": "Home", "subfolder": "Bills"}
    for (const Clue& lower : mention.clues) {
      const bool is_level = lower.key == kLowerLevel || says(lower.key, ReplyWord::kFolder) ||
                            says(lower.key, ReplyWord::kGroup);
      if (lower.is_lower && is_level && !clue->is_lower && !place.folder.empty())
        place.folder = with_lower_level(place.folder, lower.text);
    }
    if (is_as_planned(place.folder)) return std::nullopt;
    if (means_stay(place.folder)) place.why = std::exchange(place.folder, {});
    return place;
  }

  // "Home/Letter.pdf" for rent.pdf. A file without extension may well go into a folder of its own name: there
  // the other rows tell.
  void take_name(Place& place, const FileMention& mention, const Judged& judged) const {
    const std::string name(last_name(place.folder));
    const bool is_own = is_own_name(mention, name);
    const bool has_extension = !name_extension(files_.name_at(mention.file)).empty();
    const bool is_new = judged.has_new_names && name != place.folder;
    if (has_extension ? !ends_like_file(mention, name) : !judged.is_path || !(is_own || is_new)) return;
    place.folder.resize(place.folder.size() - name.size());
    while (place.folder.ends_with('/') || place.folder.ends_with('\\')) place.folder.pop_back();
    if (!is_own) place.new_name = name;
  }

  bool is_own_name(const FileMention& mention, std::string_view text) const {
    return text == last_name(files_.name_at(mention.file));
  }

  bool ends_like_file(const FileMention& mention, std::string_view text) const {
    const std::string extension = to_lower(name_extension(files_.name_at(mention.file)));
    return !extension.empty() && to_lower(name_extension(last_name(text))) == extension;
  }

  // All that the rows of a list say under one key.
  struct Column {
    std::string key;
    std::vector<std::pair<const FileMention*, std::string_view>> texts = {};
  };

  bool tells_places(const Column& column) const {
    return std::ranges::all_of(column.texts, [&](const auto& said) {
      const std::string& path = files_.path_at(said.first->file);
      const std::string written(without_outer_slashes(meant(std::string(said.second))));
      const std::string folder = folder_key("/" + (written == "." ? "" : written));
      const auto place = known_before_.places.find(path);
      return (folder == "/" && files_.name_at(said.first->file).find('/') == std::string::npos) ||
             (place != known_before_.places.end() && folder_key("/" + place->second) == folder) ||
             folder_key(path.substr(0, path.rfind('/'))).ends_with(folder);
    });
  }

  static bool most(const Column& column, auto is_so) {
    const auto says_so = [&](const auto& said) { return is_so(*said.first, said.second); };
    return 2 * static_cast<size_t>(std::ranges::count_if(column.texts, says_so)) > column.texts.size();
  }

  Judged judge(Listing listing) const {
    Judged judged{.listing = std::move(listing)};
    judged.lists = lists_in(judged.listing);
    std::vector<Column> columns;
    std::unordered_map<std::string_view, size_t> places;
    std::unordered_set<size_t> files;
    size_t rows = 0;  // With a clue of their own.
    for (const FileMention* mention : judged.listing) {
      files.insert(mention->file);
      if (stays(*mention)) continue;  // {"stays": {"a.txt": "I can't tell"}}
      rows += !mention->clues.empty();
      const auto add = [&](std::string_view key, std::string_view text) {
        const auto [place, is_new] = places.try_emplace(key, columns.size());
        if (is_new) columns.push_back({std::string(key)});
        if (!is_own_name(*mention, text)) columns[place->second].texts.emplace_back(mention, text);
      };
      for (const Clue& clue : mention->clues) add(clue.key, clue.text);
      const std::string& above = judged.lists.at(mention->above).folder;
      if (!above.empty()) add(kAbove, above);
    }
    std::ranges::stable_partition(columns, [](const Column& column) { return column.key != kOwnTitle; });
    const Column* best = nullptr;
    bool is_unclear = false;  // Another clue may tell the folders as well.
    for (const Column& column : columns) {
      if (column.texts.empty() || says(column.key, ReplyWord::kBeside)) continue;
      const bool has_names = most(column, [&](const FileMention& mention, std::string_view text) {
        return ends_like_file(mention, text) && last_name(text) == text;
      });
      if (has_names || (column.key == kOwnTitle && best)) {
        judged.name_key = column.key;
        continue;
      }
      const auto sureness = sureness_of(column, files.size(), rows);
      if (!sureness || (best && *sureness < judged.sureness)) continue;
      is_unclear = best && *sureness == judged.sureness && !sureness->is_sure();
      if (best && *sureness == judged.sureness) continue;
      best = &column;
      judged.sureness = *sureness;
    }
    const auto says_none = [](const Column& column) {  // {"file": "a.txt", "topic": null}
      return is_heading(column.key) &&
             std::ranges::all_of(column.texts, [](const auto& said) { return said.second.empty(); });
    };
    if (const auto none = std::ranges::find_if(columns, says_none); !best && none != columns.end())
      best = &*none;
    if (!best || is_unclear) return judged;
    judged.key = best->key;
    judged.has_new_names = !most(*best, [&](const FileMention& mention, std::string_view text) {
      return is_own_name(mention, last_name(text));
    });
    judged.is_path =
        !judged.has_new_names || most(*best, [&](const FileMention& mention, std::string_view text) {
          return ends_like_file(mention, text);
        });
    return judged;
  }

  // Nothing where it tells no folders.
  std::optional<Sureness> sureness_of(const Column& column, size_t files, size_t rows) const {
    const std::string& key = column.key;
    const bool is_above = key == kAbove;
    std::set<std::string_view> texts;
    for (const auto& [mention, text] : column.texts) texts.insert(text);
    if (is_above && rows > 0) std::erase_if(texts, may_say_it_stays);
    // {"clients": [{"client": "Ann", "file": "a.txt"}]} for "a folder for each of my clients"
    const bool is_one_over_clues = is_above && rows > 0 && texts.size() == 1;
    const bool is_action = says(key, ReplyWord::kAction);  // "move", for "Move the letters"
    const auto is_there = [&](std::string_view text) {
      return !text.empty() && (is_one_over_clues || is_action ? is_known(text) : is_folder(text));
    };
    Sureness sureness{.is_asked = key == kAskedKey,
                      .says_folder = says(key, ReplyWord::kFolder),
                      .is_known = std::ranges::any_of(texts, is_there) &&
                                  most(column,
                                       [&](const FileMention&, std::string_view text) {
                                         return text.empty() || is_there(text) || means_stay(text);
                                       }),
                      .says_group = says(key, ReplyWord::kGroup)};
    if (sureness.is_sure()) {
      // "ancien dossier" beside "nouveau dossier": where all files lie already is no place for them.
      sureness.is_new = sureness.is_asked || !tells_places(column);
      return sureness;
    }
    const bool is_about_few = 2 * column.texts.size() < rows;
    const bool is_one = texts.size() == 1 && (files > 1 || is_above);  // It may mean anything.
    const bool has_sentences =
        !is_above && most(column, [](const FileMention&, auto text) { return is_sentence(text); });
    return is_about_few || is_one || has_sentences || is_action ? std::nullopt : std::optional(sureness);
  }

  // --- Which keys above files name folders ---

  TitledLists lists_in(const Listing& listing) const {
    TitledLists lists;
    for (const FileMention* mention : listing) {
      TitledList& list = lists[mention->above];
      if (mention->titles == 0) continue;
      const Clue& title = mention->clues[mention->titles - 1];
      list.titles.insert(title.text);
      list.has_name |= says(title.key, ReplyWord::kFile) || says(title.key, ReplyWord::kTitle) ||
                       (!mention->above.empty() && reply_key(mention->above.front()).starts_with(title.key));
    }
    std::vector<TitledList*> open;
    std::map<std::string_view, size_t> last;
    for (auto& [above, list] : lists) {
      const bool is_left = std::ranges::any_of(
          above, [&](const std::string& key) { return means_stay(key) && !says_unsure(key); });
      if (is_left) continue;
      list.keys.assign(above.begin(), above.end());
      if (above.size() > 1) ++last[above.back()];
      open.push_back(&list);
    }
    // {"Letters": {"Dateien": […]}, "Bills": {"Dateien": […]}}, {"Club": {"Bills": […], "directly in Club":
    // […]}}
    const bool end_alike = last.size() == 1 && last.begin()->second > 1;
    for (TitledList* list : open) {
      const auto says_files = [&](std::string_view key) {
        return !is_name(key) && ((end_alike && key == last.begin()->first) || is_frame(key) ||
                                 says(reply_key(key), ReplyWord::kFolderItself));
      };
      while (!list->keys.empty() && says_files(list->keys.back())) list->keys.pop_back();
    }
    name_folders(std::move(open));
    return lists;
  }

  // These lie in one folder so far. Keys side by side are of one kind: all are names, or none is that isn't
  // known as one. What lies right below the latter has no folder.
  void name_folders(std::vector<TitledList*> lists) const {
    while (!lists.empty()) {
      std::map<std::string_view, std::vector<TitledList*>> titles;
      for (TitledList* list : lists)
        if (!list->keys.empty()) titles[list->keys.front()].push_back(list);
      const auto is_over_names = [](const auto& title) { return title.second.front()->keys.size() > 1; };
      const auto is_named = [&](const auto& title) {
        return is_name(title.first, is_over_names(title) || !title.second.front()->titles.empty());
      };
      const bool is_one_over_names =
          lists.front()->folder.empty() && std::ranges::count_if(titles, is_over_names) == 1;
      const auto is_heading = [&](const auto& title) {
        // {"Ecco la struttura": {"Letters": […], "Bills": […]}, "others": […]}
        const bool is_only =
            title.second.size() == lists.size() ||
            (is_one_over_names && is_over_names(title) &&
             (may_be_heading(title.first) || (titles.size() == 2 && is_unlike_names(title, titles))));
        return !is_named(title) && stands_over_names(title.first, title.second, is_only);
      };
      const bool has_heading = std::ranges::any_of(
          titles, [&](const auto& title) { return is_over_names(title) && is_heading(title); });
      std::vector<TitledList*> below;
      for (const auto& title : titles) {
        const bool is_folder = has_heading ? is_named(title) : !is_heading(title);
        for (TitledList* list : title.second) {
          list->keys.erase(list->keys.begin());
          if (is_folder) list->folder = with_lower_level(list->folder, title.first);
          if (!is_folder) below.push_back(list);
        }
        if (is_folder) name_folders(title.second);
      }
      lists = std::move(below);
    }
  }

  // {"areas of life": {"Home": […], "Car": […]}, "fine where it is": […]}
  static bool is_unlike_names(const auto& title, const auto& titles) {
    const std::string_view below = title.second.front()->keys[1];
    return !is_small(below) && (is_small(title.first) || std::ranges::any_of(titles, [](const auto& any) {
                                  return is_sentence(any.first);
                                }));
  }

  // By itself, whatever stands around it.
  bool is_name(std::string_view key, bool is_over_others = false) const {
    return is_known(key) ||
           (!has_only_small_words(key) && ((!is_over_others && is_folder(key)) || has_date(key)));
  }

  // {"sure": {"Letters": […]}}, {"Letters": {"Items": […]}}; but {"Photos": {"2023": […], "2024": […]}}.
  bool stands_over_names(std::string_view key, const std::vector<TitledList*>& lists, bool is_only) const {
    // {"Gruppen": [{"Titel": "Letters", "Inhalt": […]}, {"Titel": "Bills", "Inhalt": […]}]}
    if (lists.front()->titles.size() > 1 || lists.front()->has_name) return true;
    const auto has_below = [&](auto is_so) {
      return std::ranges::any_of(lists, [&](const TitledList* list) {
        return std::ranges::any_of(std::span(list->keys).subspan(1), is_so);
      });
    };
    const bool is_over_files = !has_below([](std::string_view) { return true; });
    if (is_over_files || is_heading(key)) return is_heading(key) && (is_only || !is_over_files);
    return has_below([&](std::string_view name) { return is_uppermost(name); }) ||
           (is_only &&
            (has_only_small_words(key) || has_below([](std::string_view name) { return !has_date(name); })));
  }

  bool is_uppermost(std::string_view folder) const {
    const std::string path = meant(std::string(folder));
    return uppermost_.contains(folder_key(std::string_view(path).substr(0, path.find('/'))));
  }

  const FileRefIndex& files_;
  const KnownBefore& known_before_;
  const std::string wish_;                     // By plain_key().
  std::unordered_set<std::string> known_;      // By folder_key(): whole paths, and last names.
  std::unordered_set<std::string> uppermost_;  // Their first names.
  std::unordered_set<std::string> stays_;      // By folder_key(): words that are none.
  bool lists_what_stays_ = false;
  mutable std::unordered_map<std::string, bool> means_stay_;
  std::unordered_map<std::string, std::string> plain_;  // Names without the marks around them: see hear().
};

std::unordered_set<std::string> possible_folders(const ReplyMentions& mentions) {
  std::unordered_set<std::string> texts;
  for (const FileMention& mention : mentions.all()) {
    texts.insert(mention.above.begin(), mention.above.end());
    for (const Clue& clue : mention.clues)
      if (!is_sentence(clue.text)) texts.insert(as_path(clue.text));
  }
  return texts;
}

// Rows may call a folder a little otherwise than the reply's own list: "Czech" for "Recipes/Czech",
// "Protocol" for "Protocols". Names of people are as close as the latter, so there no row may name the one on
// the list. Where only "Home/Bills" is there, "Bills" is that one when the reply lists its new folders
// without it, or when the wish speaks of "Home". Else it is a new folder: "Ann/Bills" may be Ann's alone.
// Returns what is no folder: the model was asked once more, and its list of new ones lacks it.
std::set<std::string> name_as_known(std::vector<SortingPlan>& rows, const KnownBefore& known,
                                    const OwnLists& lists, const std::filesystem::path& sorted_folder) {
  const auto top_of = [](std::string_view folder) { return plain_key(folder.substr(0, folder.find('/'))); };
  std::map<std::string, std::string> by_key;  // The new ones; nothing for those that are there.
  std::set<std::string> tops, named;
  ListedFolders all;
  const auto know = [&](const std::string& folder, const std::string& name) {
    by_key.emplace(folder_key(folder), name);
    tops.insert(top_of(folder));
    all.add(folder);
  };
  for (const std::string& folder : folder_paths_with_ancestors(known.folders)) know(folder, "");
  for (const std::string& folder : lists.new_folders) know(folder, folder);
  const auto only_longer = [&](const std::string& key) {  // "Recipes of Ann" for "Recipes".
    const auto first = by_key.lower_bound(key + " "), end = by_key.lower_bound(key + "!");
    return first != end && std::next(first) == end && first->first[key.size() + 1] != '(' ? first->second
                                                                                          : "";
  };

  std::map<std::string, std::string> written, meant, perhaps;  // By what the rows name.
  for (const SortingPlan& row : rows) {
    const auto [folder, is_new] = written.try_emplace(row.target_folder);
    if (is_new) folder->second = sanitize_target_folder(sorted_folder, row.target_folder);
    named.insert(folder_key(folder->second));
  }
  const std::vector<std::string> roots = sort_requirements(known.wish).roots;
  std::set<std::string> unknown;
  size_t slips = 0;
  for (const auto& [name, folder] : written) {
    const std::string key = folder_key(folder);
    if (const auto same = by_key.find(key); folder.empty() || same != by_key.end()) {
      if (!folder.empty() && !same->second.empty()) meant[name] = same->second;
      continue;
    }
    constexpr size_t kMostSlips = 20;  // With more the list is about others.
    std::vector<std::string> near;
    if (++slips <= kMostSlips)
      std::ranges::copy_if(lists.new_folders, std::back_inserter(near), [&](const std::string& other) {
        return !named.contains(folder_key(other)) && differ_by_ending(folder, other);
      });
    if (near.size() == 1) meant[name] = near.front();
    const bool is_wished = std::ranges::find(roots, folder) != roots.end();
    if (near.size() == 1 || is_wished || tops.contains(top_of(folder))) continue;
    const bool is_number = folder.find_first_not_of("0123456789-_. ") == folder.npos;
    std::string one = is_number ? "" : all.only_one_meant(folder).value_or("");
    if (one.empty()) one = only_longer(key);
    if (one.empty())
      unknown.insert(name);
    else
      (lists.new_folders.contains(one) ? meant : perhaps)[name] = one;
  }
  // Small models often forget some, or list none.
  const bool is_sure = known.was_asked_again && !lists.new_folders.empty();
  const bool lists_all = is_sure || (lists.has_new_folders && unknown.empty());
  const std::string wish = plain_key(known.wish);
  for (const auto& [name, folder] : perhaps)
    if (lists_all || has_words(wish, top_of(folder), true)) meant[name] = folder;
  for (SortingPlan& row : rows)
    if (const auto one = meant.find(row.target_folder); one != meant.end()) row.target_folder = one->second;
  return is_sure ? unknown : std::set<std::string>();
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
  PlanReader reader(files, known);
  OwnLists lists;
  for (const LooseJson& value : values) lists.read(value);
  reader.know_lists(lists);
  // What it holds is copied. A long reply needs the room for what follows.
  const ReplyMentions mentions = mentions_in(std::exchange(values, {}), files);
  reader.hear(possible_folders(mentions));
  PlanReply plan = reader.read(mentions);
  plan.unknown = mentions.unknown_files();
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
  reader.drop_empty_names(plan.rows);
  reader.drop_empty_names(plan.only_names);
  std::erase_if(plan.only_names, [](const SortingPlan& row) { return !row.rename; });
  // {"a.txt": "Letter to Ann.txt"}
  if (known.wishes_names && plan.rows.empty()) plan.rows = std::exchange(plan.only_names, {});
  plan.doubtful = reader.odd_folders(plan.rows);
  std::erase_if(plan.rows, [&](const SortingPlan& row) {
    return plan.doubtful.contains(row.target_folder) &&
           plan.unclear.emplace(*row.source_path, kNoFolderNamed).second;
  });
  const std::set<std::string> no_folders = name_as_known(plan.rows, known, lists, reader.sorted_folder());
  std::erase_if(plan.rows, [&](const SortingPlan& row) {
    const bool stays = no_folders.contains(row.target_folder);
    if (stays) plan.left_in_place.push_back({row.file, Sentence(kNoFolderNamed), row.source_path});
    return stays;
  });
  return plan;
}

}  // namespace quorva
