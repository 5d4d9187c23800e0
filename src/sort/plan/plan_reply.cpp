#include "sort/plan/plan_reply.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <iterator>
#include <map>
#include <optional>
#include <ranges>
#include <set>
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

constinit const FixedPattern kDateOrShare(R"(^\d{4}-\d\d-\d\d|^\d+([.,]\d+)? ?%$)");

// "🎵 Letters", "1. Letters", "Folder: Letters", "Letters (5 files)". A year in brackets is more than a mark.
constinit const FixedPattern kMarked(
    R"(^(?:[\p{So}\p{Sk}\x{FE0F}\x{200D}\s•→]|[-*#>]\s)*(\d{1,3}(?:[.):]\s|\x{FE0F}?\x{20E3})\s*)?(?:([^:]+):\s+)?)"
    R"((.+?)(?:\s*[(\[]\d{1,3}(?:\s[^()\[\]\d]*)?[)\]])?[\p{So}\p{Sk}\x{FE0F}\x{200D}\s]*$)");

// As words and keys do, unlike names: "about the flat", "sortedFiles".
bool is_small(std::string_view text) {
  return !text.empty() && u_islower(take_character(text));
}

// "about the flat" and "sort_files" are no folders either, unless their key says so.
bool is_sentence(std::string_view text) {
  return text.size() > 80 || (is_small(text) && text.find_first_of(" _") != text.npos) ||
         text.ends_with('.') || text.ends_with("。") || text.ends_with('!');
}

// "Ska stanna kvar", unlike "Home insurance" and "Letters from Ann".
bool is_phrase(std::string_view text) {
  const std::string_view rest = text.substr(std::min(text.find(' '), text.size()));
  return std::ranges::count(text, ' ') > 1 && to_lower(rest) == rest;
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
  for (size_t at; (at = folder.find(" > ")) != std::string::npos;) folder.replace(at, 3, "/");
  return folder;
}

// The same for all ways to write it, accents aside.
std::string plain_key(std::string_view text) {
  return without_accents(folder_key(text));
}

// "—", "?" and "❌", but neither "." nor "/".
bool is_sign(std::string_view text) {
  return text.find_first_not_of("./\\") != text.npos && count_characters(text, is_letter_or_digit) == 0;
}

std::string_view last_name(std::string_view path) {
  return path.substr(path.find_last_of("/\\") + 1);
}

class PlanReader {
 public:
  PlanReader(const FileRefIndex& files, const KnownBefore& known)
      : files_(files), wish_(plain_key(known.wish)) {
    for (const std::string& word : known.doubtful) {
      know(word);
      stays_.insert(folder_key(word));
    }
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
    known_.insert(folder_key(folder));
    known_.insert(folder_key(last_name(folder)));
    uppermost_.insert(folder_key(folder.substr(0, folder.find('/'))));
  }
  void know_as_new(std::string_view folder) {
    if (!is_known(folder)) new_.insert(folder_key(folder));
    stays_.erase(folder_key(folder));
    know(folder);
  }

  // Marks around a folder's name go when what is left is known. But "1. Class" and "2. Class" are two.
  void hear(const std::set<std::string>& folders) {
    if (wish_.find("emoji") != wish_.npos) return;
    std::map<std::string, std::map<std::string, std::string>> marked;  // What is written, by what is left.
    for (const std::string& folder : folders) {
      for (const std::string_view name : split(folder, '/')) {
        const auto match = is_folder(name) ? std::nullopt : kMarked->find(name);
        if (!match || match->groups[3].size() == name.size() || !is_folder(match->groups[3])) continue;
        const std::string word = reply_key(match->groups[2]);
        if (!word.empty() && !says(word, ReplyWord::kFolder) && !says(word, ReplyWord::kGroup)) continue;
        const std::string key = folder_key(match->groups[3]);
        marked[key].emplace(name, match->groups[3]);
        if (!match->groups[1].empty() && !is_known(key)) numbered_.insert(key);
      }
    }
    for (const auto& [key, names] : marked)
      if (names.size() == 1 && (numbered_.size() > 1 || !numbered_.contains(key)))
        plain_.insert(*names.begin());
  }

  bool is_known(std::string_view written) const {
    return known_.contains(folder_key(plain(last_name(as_path(written)))));
  }

  // Models have a word for "it stays" in every language, and it looks like a new folder. But it reads like a
  // remark, and their own list of new folders lacks it.
  std::optional<std::string> odd_folder(const std::vector<SortingPlan>& rows) const {
    std::map<std::string_view, size_t> folders;
    for (const SortingPlan& row : rows) ++folders[row.target_folder];
    bool has_list = false, has_capitals = false;
    for (const auto& [folder, count] : folders) {
      has_list |= new_.contains(folder_key(folder));
      has_capitals |= to_lower(folder) != folder;
    }
    std::vector<std::string_view> odd;
    for (const auto& [folder, count] : folders) {
      if (folder.empty() || is_in_wish(folder) || knows_part_of(folder)) continue;
      if (says(reply_key(folder), ReplyWord::kMayStay)) return std::string(folder);
      if ((has_capitals && is_small(folder)) || (has_list && count == 1 && is_phrase(folder)))
        odd.push_back(folder);
    }
    return odd.size() == 1 ? std::optional<std::string>(odd.front()) : std::nullopt;
  }

  // "N/A" is no name, nor is one for all, unless the person has asked for it.
  void drop_empty_names(std::vector<SortingPlan>& rows) const {
    const auto name_of = [](const SortingPlan& row) { return to_lower(name_stem(row.rename.value_or(""))); };
    std::map<std::pair<std::string, std::string>, std::set<std::string>> files;
    for (const SortingPlan& row : rows) {
      // "IMG_5.CR2", "IMG_5.JPG" and "IMG_5.JPG.xmp" may share their name.
      const std::string& file = row.source_path ? *row.source_path : row.file;
      const size_t dot = file.find('.', file.rfind('/') + 2);
      if (row.rename) files[{row.target_folder, name_of(row)}].insert(file.substr(0, dot));
    }
    for (SortingPlan& row : rows) {
      if (!row.rename) continue;
      const std::string name = name_of(row);
      constexpr size_t kLongestWord = 12;
      const bool is_word = name.size() <= kLongestWord && says(reply_key(name), ReplyWord::kStays);
      if ((is_word || files[{row.target_folder, name}].size() > 2) && !is_in_wish(name)) row.rename.reset();
    }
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
      plan.rows.push_back(row_of(*mention, std::move(place)));
    }
    for (const FileMention& mention : mentions.all()) {
      const bool is_placed = places.of_file.contains(mention.file);
      const bool is_asked = !mention.above.empty() && reply_key(mention.above.back()) == "left in place";
      const bool is_beside = !lists.empty() && !lists.contains(names_above(mention)) && !is_remark(mention);
      if (is_asked || (!is_placed && (stays(mention) || is_beside))) {
        const auto why = is_asked || mention.reason ? words_of(mention.reason) : Sentence(kNoFolderNamed);
        plan.left_in_place.push_back({mention.written, why, mention.source_path});
      } else if (!is_placed && names.contains(mention.file)) {
        plan.only_names.push_back(row_of(mention, {"", names.at(mention.file)}));
      }
    }
    return plan;
  }

 private:
  // How surely a clue tells the folders. The first that differs decides.
  struct Sureness {
    bool is_in_asked_list = false;
    bool has_most = false;
    bool is_asked = false;
    bool says_folder = false;
    bool is_known = false;
    bool says_group = false;
    auto operator<=>(const Sureness&) const = default;
  };

  struct Judged {
    Listing listing;
    std::string key = {};  // Of the clue that tells the folders.
    size_t rows = 0;       // With a clue of their own.
    bool is_path = false;  // With the file's own name, or its new one.
    bool has_new_names = false;
    bool is_sure = false;                     // By its key, or as most of these folders are known.
    bool is_unclear = false;                  // Another clue may tell them as well.
    std::string one_folder_key = {};          // Of a clue that may tell one folder for all of them.
    std::string name_key = {};                // Of the clue that tells new names.
    std::set<std::string> over_folders = {};  // See keys_over_folders().
    Sureness sureness = {};

    const FileMention* last() const { return *std::ranges::max_element(listing); }
    std::tuple<bool, Sureness, const FileMention*> rank() const { return {!key.empty(), sureness, last()}; }
    bool corrects() const {
      return !sureness.has_most && std::ranges::any_of(last()->above, [](const std::string& title) {
        return says(reply_key(title), ReplyWord::kCorrection);
      });
    }
  };

  struct Place {
    std::string folder;
    std::optional<std::string> new_name;
  };

  struct Places {
    std::vector<std::pair<const FileMention*, Place>> all;
    std::unordered_map<size_t, size_t> of_file;
  };

  // What is said last holds; but of several rows in one list the first, as models name their best idea first.
  void place(const Judged& judged, Places& places) const {
    const size_t said_before = places.all.size();
    for (const FileMention* mention : judged.listing) {
      auto place = stays(*mention) ? std::nullopt : place_of(*mention, judged);
      if (!place) continue;
      const auto [known, is_new] = places.of_file.try_emplace(mention->file, places.all.size());
      if (is_new || mention->file >= files_.size()) {
        places.all.emplace_back(mention, std::move(*place));
      } else if (auto& before = places.all[known->second]; known->second < said_before) {
        before = {mention, std::move(*place)};
      }
    }
  }

  std::string plain(std::string_view name) const {
    const auto known = plain_.find(std::string(name));
    return known == plain_.end() ? std::string(name) : known->second;
  }

  bool knows_part_of(std::string_view folder) const {
    return std::ranges::any_of(split(folder, '/'),
                               [&](std::string_view name) { return !name.empty() && is_known(name); });
  }

  // In whole words, unlike "Art" in "start".
  bool is_in_wish(std::string_view text) const {
    const auto is_in_word = [](UChar32 c) { return is_letter_or_digit(c) && c < kFirstWithoutBlanks; };
    const std::string key = plain_key(text);
    for (size_t at = 0; !key.empty() && (at = wish_.find(key, at)) != wish_.npos; ++at) {
      std::string_view before = std::string_view(wish_).substr(0, at);
      std::string_view begin = key, end = key, after = std::string_view(wish_).substr(at + key.size());
      const bool begins =
          before.empty() || !is_in_word(take_last_character(before)) || !is_in_word(take_character(begin));
      if (begins &&
          (after.empty() || !is_in_word(take_character(after)) || !is_in_word(take_last_character(end))))
        return true;
    }
    return false;
  }

  // Known, or one that the wish names: "type" and "files" there are no folders, nor is "no".
  bool is_folder(std::string_view written) const {
    if (is_known(written)) return true;
    const bool is_short = is_small(written) && written.size() < 4;
    if (is_short || is_sentence(written) || !is_in_wish(plain(last_name(as_path(written))))) return false;
    const std::string key = reply_key(written);
    return !says(key, ReplyWord::kFrame) && !says(key, ReplyWord::kBeside) && !says(key, ReplyWord::kStays);
  }

  SortingPlan row_of(const FileMention& mention, Place place) const {
    return {mention.written,    meant(place.folder), std::move(place.new_name), words_of(mention.reason), {},
            mention.source_path};
  }
  static std::optional<Sentence> words_of(const std::optional<std::string>& reason) {
    return reason ? std::optional(Sentence(*reason)) : std::nullopt;
  }

  bool means_stay(std::string_view written) const {
    const std::string_view folder = without_marks(written);
    const std::string word = reply_key(folder);
    return stays_.contains(folder_key(folder)) ||
           (!is_known(folder) && (is_sign(folder) || says(word, ReplyWord::kStays)));
  }
  bool stays(const FileMention& mention) const {
    return mention.says_stay ||
           std::ranges::any_of(mention.above, [&](const std::string& key) { return means_stay(key); });
  }

  bool may_stay(const FileMention& mention) const {
    return std::ranges::any_of(mention.above, [&](const std::string& key) {
      return !is_known(key) && says(reply_key(key), ReplyWord::kMayStay);
    });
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

  // Empty where the file doesn't lie below all of `over_folders`.
  std::string names_above(const FileMention& mention, const std::set<std::string>& over_folders = {}) const {
    const auto is_above = [&](const std::string& key) { return std::ranges::count(mention.above, key) > 0; };
    if (!std::ranges::all_of(over_folders, is_above)) return "";
    std::string names;
    for (const std::string& key : mention.above) {
      if (over_folders.contains(key) || (!is_known(key) && says(reply_key(key), ReplyWord::kFrame))) continue;
      if (is_heading(names, key)) names.clear();
      names.append(names.empty() ? "" : "/").append(key);
    }
    return names;
  }

  // "unsure" in {"unsure": {"Letters": […]}}, where Letters is there already.
  bool is_heading(std::string_view names, std::string_view folder) const {
    if (!is_small(names) || is_known(names) || is_in_wish(names)) return false;
    const std::string path = meant(std::string(folder));
    return !is_small(path) && uppermost_.contains(folder_key(path.substr(0, path.find('/'))));
  }

  // An empty folder means that the file keeps its own.
  std::optional<Place> place_of(const FileMention& mention, const Judged& judged) const {
    Place place;
    if (judged.key == kAbove) {
      place.folder = names_above(mention, judged.over_folders);
      return place.folder.empty() ? std::nullopt : std::optional(std::move(place));
    }
    const Clue* const clue = clue_of(mention, judged.key);
    if (!clue) return std::nullopt;
    place.folder = clue->text;
    take_name(place, mention, judged);
    if (means_stay(place.folder)) place.folder.clear();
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
    std::vector<std::pair<const FileMention*, std::string>> texts = {};
  };

  Judged judge(Listing listing) const {
    Judged judged{.listing = std::move(listing)};
    judged.over_folders = keys_over_folders(judged.listing);
    std::vector<Column> columns;
    std::unordered_map<std::string, size_t> places;
    std::unordered_set<size_t> files;
    for (const FileMention* mention : judged.listing) {
      files.insert(mention->file);
      judged.rows += !mention->clues.empty();
      const auto add = [&](const std::string& key, const std::string& text) {
        const auto [place, is_new] = places.try_emplace(key, columns.size());
        if (is_new) columns.push_back({key});
        if (!is_own_name(*mention, text)) columns[place->second].texts.emplace_back(mention, text);
      };
      for (const Clue& clue : mention->clues) add(clue.key, clue.text);
      const std::string above = stays(*mention) ? "" : names_above(*mention, judged.over_folders);
      if (!above.empty()) add(std::string(kAbove), above);
    }
    std::ranges::stable_partition(columns, [](const Column& column) { return column.key != kOwnTitle; });
    for (const Column& column : columns)
      if (!column.texts.empty()) judge(column, files.size(), judged);
    const bool may_be_one = !judged.one_folder_key.empty() && judged.one_folder_key != judged.key;
    if (judged.is_unclear || (may_be_one && !judged.is_sure)) judged.key.clear();
    return judged;
  }

  void judge(const Column& column, size_t files, Judged& judged) const {
    const std::string& key = column.key;
    const auto most = [&](auto is_so) {
      const auto count = std::ranges::count_if(
          column.texts, [&](const auto& said) { return is_so(*said.first, said.second); });
      return 2 * static_cast<size_t>(count) > column.texts.size();
    };
    const auto most_texts = [&](auto is_so) {
      return most([&](const FileMention&, const std::string& text) { return is_so(text); });
    };
    const bool is_above = key == kAbove;
    if (says(key, ReplyWord::kBeside) || says(key, ReplyWord::kAction)) return;
    // "2025-05-17 Wedding" is a folder where one is asked for.
    const bool says_folder = is_above || key == kAskedKey || says(key, ReplyWord::kFolder);
    if (!says_folder && most_texts([](const std::string& text) { return kDateOrShare->matches(text); }))
      return;
    const bool has_names = most([&](const FileMention& mention, const std::string& text) {
      return ends_like_file(mention, text) && last_name(text) == text;
    });
    if (has_names || (key == kOwnTitle && !judged.key.empty())) {
      judged.name_key = key;
      return;
    }
    std::set<std::string_view> texts;
    for (const auto& [mention, text] : column.texts) texts.insert(text);
    const bool differs = texts.size() > 1;
    // "documents" over all of them may mean anything.
    const bool is_wished =
        !differs && (is_above ? files < files_.size() : files > 1) && is_in_wish(*texts.begin());
    const auto is_folder_or_none = [&](const std::string& text) {
      return text.empty() || is_folder(text) || means_stay(text) ||
             says(reply_key(text), ReplyWord::kMayStay);
    };
    const Sureness sureness{
        .is_in_asked_list = most([](const FileMention& mention, const std::string&) {
          return std::ranges::find(mention.above, "sorting plan", reply_key) != mention.above.end();
        }),
        .is_asked = key == kAskedKey,
        .says_folder = says(key, ReplyWord::kFolder),
        .is_known = is_wished ||
                    (most_texts(is_folder_or_none) &&
                     std::ranges::any_of(
                         texts, [&](std::string_view text) { return !text.empty() && is_folder(text); })),
        .says_group = says(key, ReplyWord::kGroup)};
    const bool is_sure = sureness.is_asked || sureness.is_known || sureness.says_folder;
    const bool is_about_few = 2 * column.texts.size() < judged.rows;
    if (!is_sure && (is_about_few || (!is_above && most_texts(is_sentence)))) return;
    if (!differs && !is_sure) {
      if (!texts.contains("") && !most_texts(is_small)) judged.one_folder_key = key;
      if (files > 1 || is_above) return;
    }
    if (!judged.key.empty() && sureness <= judged.sureness) {
      judged.is_unclear |= is_sure ? !judged.is_sure : sureness == judged.sureness;
      return;
    }
    judged.is_unclear = judged.is_sure && !is_sure;
    judged.is_sure = is_sure;
    judged.key = key;
    judged.sureness = sureness;
    const auto ends_with_own_name = [&](const FileMention& mention, const std::string& text) {
      return is_own_name(mention, last_name(text));
    };
    judged.has_new_names = !most(ends_with_own_name);
    judged.is_path = !judged.has_new_names || most([&](const FileMention& mention, const std::string& text) {
      return ends_like_file(mention, text);
    });
  }

  // What stands over the folders, as "moves" in {"moves": {"Letters": […], "Bills": […]}, "rest": […]}. What
  // lies beside it stays.
  std::set<std::string> keys_over_folders(const Listing& listing) const {
    std::set<std::vector<std::string>> lists, staying;
    for (const FileMention* mention : listing) {
      if (names_above(*mention).empty()) continue;
      (stays(*mention) || may_stay(*mention) ? staying : lists).insert(mention->above);
    }
    std::set<std::string> over;
    // {"Letters": {"Dateien": […]}, "Bills": {"Dateien": […]}}
    const std::string last = lists.empty() ? "" : lists.begin()->back();
    const auto ends_so = [&](const std::vector<std::string>& keys) { return keys.back() == last; };
    if (std::ranges::all_of(lists, ends_so) && lists.size() + std::ranges::count_if(staying, ends_so) > 1 &&
        !is_known(last) && std::ranges::none_of(last, is_ascii_digit)) {
      over.insert(last);
      std::set<std::vector<std::string>> upper;
      for (const auto& keys : lists)
        if (keys.size() > 1) upper.emplace(keys.begin(), keys.end() - 1);
      lists = std::move(upper);
    }
    const std::set<std::string> over_known = keys_over_known(lists);
    over.insert(over_known.begin(), over_known.end());
    if (!over_known.empty() || lists.size() < 2) return over;
    // A wrapper that isn't over all lists must look like one: "Clients" may stand beside "Internal".
    const std::string first = lists.begin()->front();
    const bool is_wrapper = !is_folder(first) && !may_name_files(first);
    const auto add_common = [&](bool is_over_all) {
      const size_t before = over.size();
      for (const std::string& key : *lists.begin()) {
        const bool is_word = is_small(key) || says(reply_key(key), ReplyWord::kFrame);
        const auto has_key = [&](const auto& keys) { return std::ranges::count(keys, key) > 0; };
        if ((is_word || (is_over_all && is_wrapper && key == first)) && !is_known(key) &&
            std::ranges::all_of(lists, has_key))
          over.insert(key);
      }
      return over.size() > before;
    };
    const auto has_small_keys = [](const auto& keys) { return std::ranges::all_of(keys, is_small); };
    if (add_common(true) || std::ranges::all_of(lists, has_small_keys)) return over;
    std::erase_if(lists, [](const auto& keys) { return keys.size() < 2; });
    if (!lists.empty()) add_common(false);
    return over;
  }

  // {"Ergebnis": {"Letters": […], "Bills": […]}}. "2024" over them may be a folder, and so may "Ann" where a
  // file is called so.
  std::set<std::string> keys_over_known(const std::set<std::vector<std::string>>& lists) const {
    std::map<std::string, size_t> over;  // How many known folders each stands over.
    size_t known = 0;
    for (const std::vector<std::string>& keys : lists) {
      const auto folder = std::ranges::find_if(keys, [&](const std::string& key) { return is_folder(key); });
      known += folder != keys.end();
      if (folder != keys.end())
        for (const auto& key : std::set(keys.begin(), folder)) ++over[key];
    }
    std::set<std::string> common;
    for (const auto& [key, count] : over)
      if (count == known && 2 * known > lists.size() && (is_small(key) || !may_name_files(key)))
        common.insert(key);
    return common;
  }

  bool may_name_files(std::string_view key) const {
    if (std::ranges::any_of(key, is_ascii_digit)) return true;
    for (size_t file = 0; file < files_.size(); ++file)
      if (plain_key(files_.name_at(file)).find(plain_key(key)) != std::string::npos) return true;
    return false;
  }

  const FileRefIndex& files_;
  const std::string wish_;                              // By plain_key().
  std::unordered_set<std::string> known_;               // By folder_key(): whole paths, and last names.
  std::unordered_set<std::string> uppermost_;           // Their first names.
  std::unordered_set<std::string> new_;                 // Of known_, those that the reply calls new,
  std::unordered_set<std::string> stays_;               // and words that are none.
  std::unordered_map<std::string, std::string> plain_;  // Names without the marks around them: see hear().
  std::set<std::string> numbered_;                      // What is left of those with a number.
};

std::set<std::string> possible_folders(const ReplyMentions& mentions) {
  std::set<std::string> texts;
  for (const FileMention& mention : mentions.all()) {
    texts.insert(mention.above.begin(), mention.above.end());
    for (const Clue& clue : mention.clues)
      if (!is_sentence(clue.text)) texts.insert(as_path(clue.text));
  }
  return texts;
}

// The model's own list of new folders.
void add_new_folders(const LooseJson& value, std::set<std::string>& folders) {
  for (const auto& [key, member] : value.members) {
    if (reply_key(key) != "new folders") {
      add_new_folders(member, folders);
      continue;
    }
    for (const auto& [none, folder] : member.members)
      if (folder.is_text() && !folder.text.empty()) folders.insert(as_path(folder.text));
  }
}

// A row may name a folder a little otherwise than the reply's own list: "Czech" for "Recipes/Czech", or
// "Protocol" for "Protocols". Names of people are as close as the latter, so there the one on the list must
// be one that no row names.
void name_as_listed(std::vector<SortingPlan>& rows, const std::set<std::string>& new_folders,
                    const std::vector<std::string>& existing) {
  std::set<std::string> known, named, unlisted;  // The first two by folder_key().
  for (const std::string& folder : existing) known.insert(folder_key(folder));
  for (const std::string& folder : new_folders) known.insert(folder_key(folder));
  for (const SortingPlan& row : rows) named.insert(folder_key(row.target_folder));
  for (const SortingPlan& row : rows)
    if (!known.contains(folder_key(row.target_folder))) unlisted.insert(row.target_folder);
  constexpr size_t kMostSlips = 20;
  if (unlisted.size() > kMostSlips) return;  // The list is about others.
  for (const std::string& folder : unlisted) {
    const bool may_be_end =
        folder.find_first_not_of("0123456789-_. ") != std::string::npos;  // Unlike "2024".
    std::vector<std::string> near;
    std::ranges::copy_if(new_folders, std::back_inserter(near), [&](const std::string& other) {
      const std::string key = folder_key(other);
      return (may_be_end && key.ends_with("/" + folder_key(folder))) ||
             (!named.contains(key) && differ_by_ending(folder, other));
    });
    if (near.size() != 1) continue;
    for (SortingPlan& row : rows)
      if (row.target_folder == folder) row.target_folder = near.front();
  }
}

}  // namespace

PlanReply read_plan_reply(std::string_view reply, FileRefIndex& files, const KnownBefore& known) {
  if (trim(reply).empty()) throw UnusableReply("empty response");
  const std::vector<LooseJson> values = loose_values_in_reply(reply);
  if (values.empty()) throw UnusableReply("parse: there is no JSON in it");

  PlanReader reader(files, known);
  std::set<std::string> listed, new_folders;
  for (const LooseJson& value : values) add_new_folders(value, listed);
  reader.hear(listed);
  for (const std::string& folder : listed) new_folders.insert(reader.meant(folder));
  for (const std::string& folder : new_folders) reader.know_as_new(folder);
  PlanReply plan;
  std::unordered_set<size_t> named_later;
  // The last one first: what stands before it may be a draft, and a file has one row.
  for (const ReplyMentions& mentions : std::views::reverse(mentions_in(values, files))) {
    plan.unknown += mentions.unknown_files();
    const size_t again = std::ranges::count_if(
        mentions.all(), [&](const FileMention& mention) { return named_later.contains(mention.file); });
    if (2 * again > mentions.all().size()) continue;
    for (const FileMention& mention : mentions.all()) named_later.insert(mention.file);
    reader.hear(possible_folders(mentions));
    PlanReply found = reader.read(mentions);
    claim_files(found.rows, files);
    for (LeftInPlaceItem& item : found.left_in_place)
      item.source_path = files.claim_file_ref(item.file, item.source_path);
    std::set<std::string_view> unmatched;
    for (SortingPlan& row : found.rows) {
      // What stays by its path leaves a bare name to the other file.
      if (row.source_path || files.claim_for(row, std::nullopt)) continue;
      ++(files.contains(row.file) ? plan.repeated : plan.unknown);
      unmatched.insert(row.file);
    }
    for (const std::string_view file : unmatched)
      for (std::string& path : files.unclear(file)) plan.unclear.emplace(std::move(path), kUnmatched);
    claim_files(found.only_names, files);
    // People read its name as it is, not as the model wrote it.
    const auto take = [&](auto& all, auto& some) {
      std::erase_if(some, [](const auto& row) { return !row.source_path; });
      for (auto& row : some) row.file = files.name_of(*row.source_path);
      all.insert(all.end(), std::move_iterator(some.rbegin()), std::move_iterator(some.rend()));
    };
    take(plan.rows, found.rows);
    take(plan.left_in_place, found.left_in_place);
    take(plan.only_names, found.only_names);
  }
  std::ranges::reverse(plan.rows);
  std::ranges::reverse(plan.left_in_place);
  const auto names_plan = [&] {
    return !find_in_reply(reply, {"sortingPlan", "sorting_plan", "leftInPlace", "left_in_place"}).is_null();
  };
  if (plan.is_empty() && plan.only_names.empty() && plan.unknown == 0 && !names_plan())
    throw UnusableReply("there is no plan in it");
  reader.drop_empty_names(plan.rows);
  reader.drop_empty_names(plan.only_names);
  std::erase_if(plan.only_names, [](const SortingPlan& row) { return !row.rename; });
  name_as_listed(plan.rows, new_folders, known.folders);
  if (const auto odd = reader.odd_folder(plan.rows)) {
    plan.doubtful.insert(*odd);
    std::erase_if(plan.rows, [&](const SortingPlan& row) {
      return row.target_folder == *odd && plan.unclear.emplace(*row.source_path, kNoFolderNamed).second;
    });
  }
  return plan;
}

}  // namespace quorva
