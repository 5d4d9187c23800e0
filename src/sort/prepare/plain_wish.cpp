#include "sort/prepare/plain_wish.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <charconv>
#include <cstdint>
#include <functional>
#include <map>
#include <numeric>
#include <set>
#include <string>
#include <vector>

#include "base/characters.h"
#include "base/patterns.h"
#include "base/text.h"
#include "files/paths/sidecars.h"
#include "json/value.h"
#include "texts/embedded_languages.h"

namespace quorva::without_model {
namespace {

// What pages ask for when the person has said nothing.
constexpr std::string_view kDefaultPrompts[] = {
    "Organize these files logically",
    "Organize these files by type and purpose",
    "Organize these files into a clean, logical folder structure based on their names and types. Use "
    "meaningful categories like Financial, Legal, Medical, Receipts, etc.",
};

constinit const FixedPattern kEntry("[^, ](?:(?!, ).)*");
constinit const FixedPattern kOptional(R"(\(\?<?[=!][^()]*\)|\(\?:[^()]*\)\?|[^)]\?(?!:))");
constinit const FixedPattern kSign("[~'ß-ÿœ]");
constinit const FixedPattern kApostrophe("[‘’ʼ]");
constinit const FixedPattern kClauseEnds("^ *[,.!，。！]");
constinit const FixedPattern kQuoteEnds("^ ?[\"'”“»」』]");
constinit const FixedPattern kInWord(R"(^[\p{Latin}\d])");
constinit const FixedPattern kWord(R"(^[\p{L}\p{N}]+)");
constinit const FixedPattern kClauseBegins(R"(^[\n.,;:!?。，；：！？])");

using Parts = std::set<std::string, std::less<>>;

// Parts of a sentence that ask for nothing in particular: "Sort these files".
const Parts kPlain{"polite", "agree",   "sort",    "files",     "small",      "and",   "in",
                   "from",   "folder",  "desktop", "downloads", "subfolders", "loose", "always",
                   "too",    "instead", "stop",    "cancel",    "wrong"};
// So do these beside one that sorts: "put in order". "Put all files into one folder" is a wish of its own.
const Parts kMoving{"put", "into", "only"};
// Only beside a type or a date.
const Parts kLinking{"by", "folders", "taken", "created"};
const Parts kCriteria{"type", "date", "year", "month"};
const Parts kDates{"date", "year", "month"};
const Parts kArticles{"small", "files"};
// "Restore a bit of order"
const Parts kRestoring{"undo", "back"};
// What may stand in a clause about an option: "and please don't rename anything".
const Parts kBesideOption{"polite", "agree", "small", "files", "and", "too", "only"};
// Other words may ask for something: "useless" is a small one.
const Parts kSure{"polite",    "sort",  "files", "in",      "from",       "folder", "desktop",
                  "downloads", "my",    "and",   "folders", "subfolders", "put",    "into",
                  "by",        "taken", "type",  "date",    "year",       "month",  "only"};
// A folder for each day is none for each month, and a file's name may tell another date than that of its
// creation.
const Parts kUnsure{"day", "created"};
const Parts kOtherFolders{"desktop", "downloads"};
// Folders of the desktop whose names may also mean a kind of files.
const Parts kKinds{"documents", "pictures", "videos", "music"};
// What all files may be called when they are of one kind.
const std::map<FileKind, Parts> kWordsForKinds{{FileKind::kImages, {"photos", "pictures"}},
                                               {FileKind::kVideos, {"videos", "clips"}},
                                               {FileKind::kMusic, {"music"}},
                                               {FileKind::kDocuments, {"documents"}}};
// The words of a wish for some kinds of files alone, each as a letter: "sort the photos in Downloads by
// month" is "sakifbc".
const std::pair<char, Parts> kLetters[] = {{'k', {"photos", "pictures", "videos", "music", "documents"}},
                                           {'f', {"desktop", "downloads", "folder"}},
                                           {'i', {"in", "from"}},
                                           {'s', {"sort"}},
                                           {'c', kCriteria},
                                           {'b', {"by", "taken"}},
                                           {'a', {"my"}},
                                           {'&', {"and"}},
                                           {'p', {"polite"}}};
constinit const FixedPattern kArticle(
    "^(?:the|all|only|die|den|der|alle|nur|les?|la|toutes|las|los|el|todas|s[oó]lo|把|[을를])$");
constinit const FixedPattern kOf("^(?:of|del?|des|du|의)$");
// The kinds, and beside them a verb, a place and a way to group, each once at most. So "all but the photos"
// is none. A polite word right behind a kind may be another: "fotos buenas".
constinit const FixedPattern kKindsAlone(
    "^(?=.*[sc])(?!.*(?:s.*s|c.*c|i.*i))[p,]*(a*s|ia*f+|a*f+i|b?a*cb?)*a*k(?:[&,]+a*k)*(?1)*(?:(?<!k)p|,)*$");
// What else a folder may be called, and still be meant by its name.
const Parts kNouns{"documents", "pictures", "videos", "music", "photos", "clips", "kinds", "topic"};
const Parts kWays{"by", "type", "date", "year", "month"};
const Parts kBeforeName{"sort", "in", "from"};

bool have_common(const Parts& some, const Parts& others) {
  return std::ranges::any_of(some, [&](const std::string& part) { return others.contains(part); });
}

// What begins a text: the longest known words, with every part of a sentence that lists them.
struct Known {
  size_t length = 0;
  Parts parts;
};

// A table of ui/text/wishes. The pages read it in the same way, in ui/chat/requests/words.ts.
class Words {
 public:
  std::string_view language;  // "/wishes/en.json" gives "en".

  explicit Words(const EmbeddedFile& file) : language(file.path.substr(8, 2)) {
    const json::Value table = json::parse({file.begin, file.end});
    for (const auto& [part, entries] : *table.get<json::Value::Object>())
      patterns_.emplace_back(part, any_of(*entries.get<std::string>()));
  }

  Known at_start_of(std::string_view text) const {
    Known longest;
    for (const auto& [part, pattern] : patterns_) {
      const auto found = pattern.find(text);
      if (!found || found->end < longest.length) continue;
      if (found->end > longest.length) longest = {found->end, {}};
      longest.parts.insert(part);
    }
    return longest;
  }

 private:
  // The entry that matches more at least is tried first. One that ends in a Latin letter or a digit is a
  // whole word.
  static std::string any_of(std::string_view entries) {
    std::vector<std::string_view> words;
    for (const PatternMatch& word : kEntry->find_all(entries)) words.push_back(word.groups[0]);
    const auto length = [](std::string_view text) {
      return count_characters(text, [](UChar32) { return true; });
    };
    std::ranges::stable_sort(words, std::greater(), [&](std::string_view word) {
      const std::string least =
          kOptional->replace_all(word, [](const PatternMatch&) { return std::string(); });
      return std::pair(length(least), length(word));
    });
    const std::string any = kSign->replace_all(fmt::format("{}", fmt::join(words, "|")), typed);
    return fmt::format(R"(^(?:{})(?:(?<![\p{{Latin}}\d])|(?![\p{{Latin}}\d])))", any);
  }

  // "~" stands for any ending; accents and apostrophes may be left out.
  static std::string typed(const PatternMatch& sign) {
    static const std::map<std::string_view, std::string_view> signs{
        {"~", R"(\p{L}*)"}, {"'", "'?"},        {"ß", "(?:ß|ss)"}, {"œ", "(?:œ|oe)"},
        {"ä", "(?:ä|ae?)"}, {"ö", "(?:ö|oe?)"}, {"ü", "(?:ü|ue?)"}};
    const auto found = signs.find(sign.groups[0]);
    if (found != signs.end()) return std::string(found->second);
    return fmt::format("(?:{}|{})", sign.groups[0], without_accents(sign.groups[0]));
  }

  std::vector<std::pair<std::string, Pattern>> patterns_;
};

const std::vector<Words>& all_words() {
  static const std::vector<Words> words = [] {
    std::vector<Words> all;
    for (const EmbeddedFile& file : embedded_languages())
      if (file.path.starts_with("/wishes/")) all.emplace_back(file);
    return all;
  }();
  return words;
}

const Words& english_words() {
  static const Words& english = *std::ranges::find(all_words(), "en", &Words::language);
  return english;
}

std::string as_typed(std::string_view wish) {
  return kApostrophe->replace_all(to_lower(wish), [](const PatternMatch&) { return "'"; });
}

// How much of the text is the folder's name, or a path that ends in it.
size_t folder_at_start_of(std::string_view text, const std::string& name) {
  const bool is_path = text.starts_with('/') || text.starts_with('~');
  const size_t place = is_path ? text.find("/" + name) + 1 : 0;
  if (name.empty() || !text.substr(place).starts_with(name)) return 0;
  const std::string_view next = text.substr(place + name.size());
  return kInWord->matches(next) ? 0 : place + name.size();
}

using Tables = std::vector<const Words*>;  // A word that several know is the first one's.

Known known_at_start_of(std::string_view text, const Tables& tables) {
  Known longest;
  for (const Words* words : tables) {
    Known known = words->at_start_of(text);
    if (known.length > longest.length) longest = std::move(known);
  }
  return longest;
}

// Nothing where one of its words isn't known.
std::optional<Parts> parts_of(std::string_view name, const Tables& tables) {
  Parts all;
  while (!name.empty()) {
    const auto [length, parts] = known_at_start_of(name, tables);
    if (!length && is_letter_or_digit(take_character(name))) return std::nullopt;
    name.remove_prefix(length);
    all.insert(parts.begin(), parts.end());
  }
  return all;
}

std::optional<Grouping> grouping_by(const Parts& said, bool sorts) {
  const auto is_moving = [](const std::string& part) { return kMoving.contains(part); };
  if (!have_common(said, kCriteria))
    return (sorts || !said.contains("put")) && std::ranges::all_of(said, is_moving)
               ? std::optional(Grouping())
               : std::nullopt;
  const bool by_type = said.contains("type");
  if (said.contains("month")) return Grouping{by_type, Dates::kMonths};
  if (said.contains("year")) return Grouping{by_type, Dates::kYears};
  if (said.contains("date")) return Grouping{by_type, by_type ? Dates::kYears : Dates::kMonthsWhereMany};
  return by_type ? std::optional(Grouping{true, Dates::kNone}) : std::nullopt;
}

struct Reading : PlainWish {
  bool adds = false;  // To what was asked for before: "also by year", "and by year".
};

// "The", "mes", "一下"
bool is_short(std::string_view word) {
  const bool is_eastern = static_cast<unsigned char>(word.front()) >= 0xE3;
  return first_characters(word, is_eastern ? 2 : 3) == word;
}

// Nothing as soon as one word isn't known, or asks for more.
std::optional<Reading> read_with(const Tables& tables, std::string_view text, const std::string& folder,
                                 const Parts& words_for_all) {
  const std::optional<Parts> name_parts = parts_of(folder, tables);
  const Parts folder_parts = name_parts.value_or(Parts());
  // "Sort the folder By year by type": its name asks for nothing. But a way of sorting is no name elsewhere.
  const auto is_named = [&](const Known& known, const Parts& before, std::string_view after) {
    if (!name_parts || before.contains("folder") || kQuoteEnds->matches(after)) return true;
    if (known_at_start_of(trim(after), tables).parts.contains("folder")) return true;
    if (have_common(*name_parts, kWays)) return false;
    const bool is_criterion = before.contains("by") || before.contains("and");
    return folder.size() > known.length || have_common(before, kBeforeName) ||
           (have_common(known.parts, kNouns) && !is_criterion);
  };
  Parts said, last;
  bool is_called_so = false;
  bool sorts = false, refuses = false, is_by_date = false, has_criterion = false, says_more = false;
  bool restores = false, speaks_of_order = false;
  Reading reading;
  while (!text.empty()) {
    if (text.front() == '\n') is_by_date = has_criterion = false;
    const Known known = known_at_start_of(text, tables);
    const auto& [length, parts] = known;
    const size_t name = folder_at_start_of(text, folder);
    const bool is_name = name && name >= length && is_named(known, last, text.substr(name));
    if (length) last = parts;
    if (is_name) {
      is_called_so = true;
      text.remove_prefix(name);
    } else if (!length) {
      if (is_letter_or_digit(take_character(text))) return std::nullopt;
    } else {
      reading.is_sure &= !says_more || parts.contains("subfolders");  // "Including subfolders"
      const bool means_all = have_common(parts, words_for_all);
      says_more = !means_all && !have_common(parts, kSure) && !is_short(text.substr(0, length));
      reading.is_sure &= !have_common(parts, kUnsure);
      // Whoever names the year before the type wants years above.
      reading.is_sure &= !(is_by_date && parts.contains("type"));
      is_by_date |= have_common(parts, kDates);
      reading.in_subfolders |= parts.contains("subfolders");
      text.remove_prefix(length);
      // "No, by type" refuses what was there before.
      const bool answers = parts.contains("cancel") && !has_criterion && kClauseEnds->matches(text);
      has_criterion |= have_common(parts, kCriteria);
      if (parts.contains("not") && !answers) {
        refuses = true;
        continue;
      }
      // "Not the desktop, the documents" refuses no files.
      if (refuses && !have_common(parts, kArticles)) {
        if (!have_common(parts, kOtherFolders)) return std::nullopt;
        refuses = false;
      }
      sorts |= parts.contains("sort");
      speaks_of_order |= parts.contains("order");
      if (have_common(parts, kRestoring)) {
        restores = true;
        continue;
      }
      reading.adds |= parts.contains("too") || parts.contains("and");
      if (means_all || have_common(parts, kPlain) ||
          (have_common(parts, kKinds) && have_common(parts, folder_parts)))
        continue;
      for (const Parts& meant : {kMoving, kLinking, kCriteria})
        std::ranges::set_intersection(parts, meant, std::inserter(said, said.end()));
      if (!have_common(parts, said)) return std::nullopt;
    }
  }
  if (restores && !speaks_of_order) return std::nullopt;
  // "Sort the folder by year"
  if (is_called_so && !have_common(said, kCriteria))
    std::ranges::set_intersection(folder_parts, kCriteria, std::inserter(said, said.end()));
  const auto grouping = refuses ? std::nullopt : grouping_by(said, sorts);
  if (!grouping) return std::nullopt;
  const bool says_how_many = said.contains("only") && said.contains("folders");  // "Fewer folders"
  reading.is_sure &= !says_more && !says_how_many;
  reading.grouping = *grouping;
  return reading;
}

// Whether a clause, of which these are the words, asks for no more than what the sort does in any case.
bool says_only(const SettledOptions& settled, const std::vector<Parts>& clause) {
  const auto speaks_of = [&](const Parts& option) {
    return std::ranges::any_of(clause, [&](const Parts& word) { return have_common(word, option); });
  };
  const auto is_about = [&](const Parts& option, const Parts& beside) {
    return speaks_of(option) && std::ranges::all_of(clause, [&](const Parts& word) {
             return have_common(word, option) || have_common(word, beside) ||
                    have_common(word, kBesideOption);
           });
  };
  if (!speaks_of({"not"})) return settled.copies_aside && is_about({"copies"}, {"aside", "put"});
  return (settled.keeps_names && is_about({"rename", "names"}, {"not"})) ||
         (settled.keeps_subfolders && is_about({"subfolders"}, {"not", "put"}));
}

// "Sort Downloads and set duplicates aside" gives "Sort Downloads ".
std::string without_settled_clauses(std::string_view text, const Tables& tables,
                                    const SettledOptions& settled) {
  std::string rest;
  std::vector<Parts> clause;
  bool is_known = true, asks = false;
  size_t begin = 0, at = 0;
  const auto end_clause = [&] {
    if (!is_known || !says_only(settled, clause)) rest += text.substr(begin, at - begin);
    begin = at;
    clause.clear();
    is_known = true;
    asks = false;
  };
  while (at < text.size()) {
    const std::string_view here = text.substr(at);
    const auto [length, parts] = known_at_start_of(here, tables);
    const auto word = length ? std::nullopt : kWord->find(here);
    // "By type without renaming anything"
    if (parts.contains("and") || (asks && parts.contains("not")) || kClauseBegins->matches(here))
      end_clause();
    if (length) clause.push_back(parts);
    asks |= parts.contains("sort") || have_common(parts, kCriteria);
    is_known &= !word;
    std::string_view after = here;
    take_character(after);
    at += length ? length : word ? word->end : here.size() - after.size();
    if (text.substr(begin, at - begin).ends_with("고")) end_clause();  // A Korean verb, with more behind it.
  }
  end_clause();
  return rest;
}

// In each language, and in each with some English in between.
std::optional<Reading> read_in_any_language(std::string_view text, const std::string& folder,
                                            const Parts& words_for_all, const SettledOptions& settled) {
  const std::vector<Words>& all = all_words();
  std::optional<Reading> first;
  for (const Words& words : all) {
    const Tables tables{&words, &english_words()};
    auto reading = read_with(tables, text, folder, words_for_all);
    if (!reading) {
      reading = read_with(tables, without_settled_clauses(text, tables, settled), folder, words_for_all);
      if (reading) reading->is_sure = false;
    }
    if (!first) first = reading;
    // "Also" adds in English, and says nothing in German.
    if (!reading) continue;
    first->adds |= reading->adds;
    first->is_sure &= reading->is_sure;
  }
  return first;
}

// Each line is a wish that changes those before it: "by type", and then "by year instead".
Grouping last_grouping(std::string_view text, const std::string& folder, const Parts& words_for_all,
                       const SettledOptions& settled, const Grouping& all) {
  const std::vector<std::string_view> lines = split(text, '\n');
  for (auto line = lines.rbegin(); line != lines.rend(); ++line) {
    const auto wish = read_in_any_language(*line, folder, words_for_all, settled);
    if (!wish || wish->grouping == Grouping()) continue;  // It names no criterion.
    if (!wish->adds) return wish->grouping;
    if (wish->grouping.dates == Dates::kNone) continue;
    const bool are_years = all.by_type && wish->grouping.dates == Dates::kMonthsWhereMany;
    return {all.by_type, are_years ? Dates::kYears : wish->grouping.dates};
  }
  return all;
}

// "Sort the photos and videos in Downloads by month". Each word must be known, and stand where it can say
// nothing about other files.
std::optional<PlainWish> read_wish_for_kinds(std::string_view typed, const std::string& folder) {
  for (const Words& words : all_words()) {
    std::string letters;
    Parts criteria;
    std::set<FileKind> kinds;
    std::string_view text = typed;
    while (!text.empty()) {
      const auto [length, parts] = words.at_start_of(text);
      const size_t name = folder_at_start_of(text, folder);
      const std::string_view word = text.substr(0, std::max(length, name));
      if (word.empty()) {
        if (kWord->matches(text)) break;  // It may be another language.
        const UChar32 sign = take_character(text);
        if (sign != ' ') letters += sign == '\n' ? 'x' : ',';
        continue;
      }
      text.remove_prefix(word.size());
      const auto row =
          std::ranges::find_if(kLetters, [&](const auto& row) { return have_common(parts, row.second); });
      const auto kind = kind_meant_by(word);  // None for "selfies"
      const bool says_more =
          row == std::end(kLetters) || (row->first == 'k' && !kind) || have_common(parts, {"not", "day"});
      const bool is_folder = name > length || (name && letters.ends_with('i'));
      letters += is_folder                 ? 'f'
                 : kArticle->matches(word) ? 'a'
                 : kOf->matches(word)      ? 'i'
                 : says_more               ? 'x'
                                           : row->first;
      if (letters.back() == 'k') kinds.insert(*kind);
      if (letters.back() == 'c') criteria.insert(parts.begin(), parts.end());
    }
    if (!text.empty()) continue;
    if (!kKindsAlone->matches(letters)) return std::nullopt;
    PlainWish wish{.grouping = *grouping_by(criteria, true), .is_sure = false};
    wish.grouping.only = std::move(kinds);
    return wish;
  }
  return std::nullopt;
}

}  // namespace

std::optional<PlainWish> read_wish(std::string_view prompt, std::string_view sorted_folder,
                                   std::optional<FileKind> of_all_files, const SettledOptions& settled) {
  constexpr size_t kLongest = 300;  // Bytes. Whoever writes more has more to say.
  prompt = trim(prompt);
  if (std::ranges::count(kDefaultPrompts, prompt)) return PlainWish();
  if (prompt.size() > kLongest) return std::nullopt;
  const std::string text = as_typed(prompt);
  const std::string folder = to_lower(sorted_folder);
  const auto words = of_all_files ? kWordsForKinds.find(*of_all_files) : kWordsForKinds.end();
  const Parts words_for_all = words == kWordsForKinds.end() ? Parts() : words->second;
  std::optional<PlainWish> wish = read_in_any_language(text, folder, words_for_all, settled);
  if (!wish) return read_wish_for_kinds(text, folder);
  wish->grouping = last_grouping(text, folder, words_for_all, settled, wish->grouping);
  return wish;
}

bool are_of_few_days(std::span<const std::string_view> times, size_t files) {
  constexpr int64_t kDay = 24 * 60 * 60;
  constexpr size_t kFewDays = 5, kFewFiles = 2;
  std::map<int64_t, size_t> files_by_day;
  for (const std::string_view time : times) {
    int64_t seconds = 0;
    std::from_chars(time.data(), time.data() + time.size(), seconds);
    ++files_by_day[seconds / kDay];
  }
  std::vector<size_t> fullest;
  for (const auto& [day, count] : files_by_day)
    if (count > kFewFiles) fullest.push_back(count);
  std::ranges::sort(fullest, std::greater());
  fullest.resize(std::min(kFewDays, fullest.size()));
  return 2 * std::accumulate(fullest.begin(), fullest.end(), size_t{0}) > files;
}

std::optional<FileKind> kind_of_all(std::span<const std::string_view> names) {
  std::optional<FileKind> kind;
  for (const std::string_view name : names) {
    if (sidecar_of(name)) continue;
    const FileKind own = broader_kind(kind_of_file(name));
    if (own != kind.value_or(own)) return std::nullopt;
    kind = own;
  }
  return kind;
}

}  // namespace quorva::without_model
