#include "search/index/file_matches.h"

#include <fmt/format.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <functional>
#include <map>
#include <set>
#include <unordered_map>
#include <unordered_set>

#include "base/characters.h"
#include "base/paths.h"
#include "base/text.h"
#include "db/engine/snapshot.h"
#include "db/engine/word_cut.h"
#include "documents/text/readable_types.h"
#include "files/paths/skip_rules.h"
#include "os/file_facts.h"
#include "os/folders.h"
#include "search/index/failures.h"
#include "search/index/notes.h"
#include "search/index/paper_words.h"
#include "search/index/query_words.h"
#include "search/index/word_forms.h"

namespace quorva::search {
namespace {

constexpr int64_t kMostRanked = 2000;
constexpr int64_t kHighestFile = INT64_MAX / 256;
constexpr size_t kPathsAtOnce = 60;
constexpr size_t kRoomForPapers = 3;
constexpr size_t kPlaceOfPaper = 2;                   // Counted from 0.
constexpr size_t kMostForPapers = 10 * kPathsAtOnce;  // That are looked at to find papers among them.
constexpr size_t kMostTogether = 8;                   // Words that are looked for in all places together.
constexpr int kMostTried = 300;
constexpr double kSaidByModel = 2.0 / 3;  // Of what a typed word counts.
// What a word counts that stands somewhere in a book, and in a short text; in a name it counts 1.
constexpr double kInBook = 0.15;
constexpr double kInText = 0.85;
constexpr double kBegins = 0.5;     // What a word counts that only begins another one, or is a part of it.
constexpr double kOnlyThen = 0.2;   // What a file counts that has nothing but the year or month.
constexpr double kBehind = 0.99;    // Of the score of the one before it.
constexpr int kGrades = 4;          // Matches of one grade are equal.
constexpr double kInPassing = 0.3;  // Of a note's score. A paper with less only mentions the words.
// Letters that begin a word of a text. With fewer, most words would do.
constexpr size_t kLeastBeginning = 3;

enum class Form {
  kTyped,
  kLastBegins,
  kWhole,         // Each word may have another form.
  kAny,           // That, or begin another one.
  kOtherLetters,  // That, or stand there in simplified Chinese letters instead of traditional ones, or in
                  // those.
  kInside,        // That, or be a part of a word in a name, or another language's word.
};

// A search goes on without them.
struct Facts {
  int64_t modified = 0;
  std::string kind;  // As a model has told it.
};
Facts facts_if_known(const Connection& db, const std::string& path) {
  const auto known = db.all_readable(
      "SELECT mtime_epoch, COALESCE(doc_type, '') FROM file_index WHERE file_path = ?",
      [](const Row& row) {
        return Facts{row.integer(0), row.text(1)};
      },
      path);
  return known.empty() ? Facts() : known.front();
}

struct Match {
  int64_t file = 0;  // Its id in file_search.
  double score = 0;
  bool tells = true;  // False when only the way to the home folder has the words.
  FileMatches::Match share{~uint64_t{0}, 1, true};
  double by_typed = 0;  // What of the score the typed words give.
};

// The names of folders down to the person's own stand in nearly all paths, and say nothing of a file.
struct WayHome {
  std::string path;  // With a slash at its end.
  int64_t words = 0;

  WayHome() {
    try {
      path = home_folder() / "";
    } catch (const Error&) {
      return;  // All names count.
    }
    cut_text(path, [&](std::string_view, bool beside) { words += beside ? 0 : 1; });
  }
};

std::string phrase(const std::string& words, bool begins) {
  return fmt::format("\"{}\"{}", words, begins ? "*" : "");
}

// One text for one question, so that its answer is known again.
std::string joined(const std::vector<std::string>& expressions, std::string_view by) {
  return expressions.size() == 1 ? expressions.front() : fmt::format("({})", fmt::join(expressions, by));
}
std::string either(const std::vector<std::string>& expressions) {
  return joined(expressions, " OR ");
}
std::string both(const std::vector<std::string>& expressions) {
  return joined(expressions, " AND ");
}

// Of very many matches the newest files come first, so many at once.
struct Stretch {
  const Connection& db;
  int64_t below = kHighestFile;  // Only files with a lower id.
  int64_t rest = 0;              // Below this one more may match; 0 when there are none.
};

std::vector<Match> names_with(Stretch& files, const std::string& expression) {
  const WayHome home;
  std::vector<Match> matches = files.db.all(
      "SELECT rowid, closeness(file_names_fts, 10.0, 1.0), stands_after(file_names_fts, 1, ?) OR NOT EXISTS"
      "  (SELECT 1 FROM file_search WHERE id = file_names_fts.rowid AND substr(path, 1, length(?2)) = ?2)"
      " FROM file_names_fts WHERE file_names_fts MATCH ? AND rowid < ? ORDER BY rowid DESC LIMIT ?",
      [](const Row& row) {
        return Match{row.integer(0), row.real(1), row.integer(2) != 0};
      },
      home.words, home.path, expression, files.below, kMostRanked);
  if (std::ssize(matches) == kMostRanked) files.rest = std::max(files.rest, matches.back().file);
  return matches;
}

// A long text has several rows; the best one tells.
std::vector<Match> texts_with(Stretch& files, const std::string& expression) {
  std::vector<Match> matches;
  int64_t rows = 0;
  files.db.each(
      "SELECT rowid / 256, closeness(file_texts_fts) FROM file_texts_fts WHERE file_texts_fts MATCH ?"
      " AND rowid < ? ORDER BY rowid DESC LIMIT ?",
      [&](const Row& row) {
        const Match match{row.integer(0), row.real(1)};
        ++rows;
        if (matches.empty() || matches.back().file != match.file) return matches.push_back(match);
        matches.back().score = std::max(matches.back().score, match.score);
      },
      expression, files.below * 256, kMostRanked);
  if (rows == kMostRanked) files.rest = std::max(files.rest, matches.back().file);
  return matches;
}

// What the index has answered in one search. Its steps have many questions in common.
class Answers {
 public:
  explicit Answers(Database& database) : database_(database) {}

  const std::vector<std::string>& forms(WordsOf where, const std::string& word) {
    const auto [known, is_new] = forms_.try_emplace({where, word});
    if (is_new) known->second = forms_of(database_, where, word);
    return known->second;
  }

  const std::vector<Match>& matches(Stretch& files, WordsOf where, const std::string& expression) {
    const auto [known, is_new] = found_.try_emplace({where, files.below, expression});
    Found& found = known->second;
    if (is_new) {
      Stretch asked{files.db, files.below};
      found.matches = (where == WordsOf::kNames ? names_with : texts_with)(asked, expression);
      found.rest = asked.rest;
    }
    files.rest = std::max(files.rest, found.rest);
    return found.matches;
  }

  // Whether more match than are ever ranked. That takes much less time than to measure so many.
  bool are_many(const Stretch& files, WordsOf where, const std::string& expression) const {
    if (const auto known = found_.find({where, files.below, expression}); known != found_.end())
      return known->second.rest > 0;
    return files.db.exists(
        where == WordsOf::kNames
            ? "SELECT 1 FROM file_names_fts WHERE file_names_fts MATCH ? AND rowid < ? LIMIT 1 OFFSET ?"
            : "SELECT 1 FROM file_texts_fts WHERE file_texts_fts MATCH ? AND rowid / 256 < ? LIMIT 1 OFFSET "
              "?",
        expression, files.below, kMostRanked - 1);
  }

 private:
  struct Found {
    std::vector<Match> matches;
    int64_t rest = 0;
  };
  Database& database_;
  std::map<std::pair<WordsOf, std::string>, std::vector<std::string>> forms_;
  std::map<std::tuple<WordsOf, int64_t, std::string>, Found> found_;
};

// The FTS5 expressions for the words of a query.
class Expressions {
 public:
  Expressions(Answers& index, std::vector<SearchWord> words) : index_(index), words_(std::move(words)) {}

  size_t size() const { return words_.size(); }
  const SearchWord& at(size_t number) const { return words_[number]; }
  bool has_same_words(const Expressions& other) const {
    return std::ranges::equal(words_, other.words_, {}, &SearchWord::plain, &SearchWord::plain);
  }

  // For one word, in names and folders or in texts.
  const std::string& word(size_t number, Form form, WordsOf where) {
    std::string& known = known_[{number, form, where}];
    if (known.empty()) known = make(words_[number], number + 1 == words_.size(), form, where);
    return known;
  }

  Expressions without_synonyms() const {
    std::vector<SearchWord> words = words_;
    for (SearchWord& word : words) word.synonyms.clear();
    return {index_, std::move(words)};
  }

  std::string all(Form form, WordsOf where, uint64_t numbers = ~uint64_t{0}) {
    std::vector<std::string> parts;
    for (size_t number = 0; number < words_.size(); ++number) {
      if (numbers >> number & 1) parts.push_back(word(number, form, where));
    }
    return both(parts);
  }

 private:
  std::string make(const SearchWord& word, bool is_last, Form form, WordsOf where) {
    std::vector<std::string> ways;
    if (!word.plain.empty()) ways = ways_to_write(word, is_last, form, where);
    const auto add = [&](const std::vector<std::vector<SearchWord>>& others, Form form) {
      for (const std::vector<SearchWord>& other : others) {
        std::vector<std::string> parts;
        for (const SearchWord& part : other) parts.push_back(make(part, false, form, where));
        ways.push_back(both(parts));
      }
    };
    add(word.synonyms, form);
    if (form == Form::kInside) add(word.translations, Form::kWhole);
    return either(ways);
  }

  std::vector<std::string> ways_to_write(const SearchWord& word, bool is_last, Form form, WordsOf where) {
    const bool is_number =
        std::ranges::all_of(word.plain, [](char sign) { return '0' <= sign && sign <= '9'; });
    const bool is_amount = word.is_amount();  // It is in no longer number.
    const bool may_begin = !is_amount && (form >= Form::kAny || (form == Form::kLastBegins && is_last));
    std::vector<std::string> ways;
    for (const std::vector<std::string>& phrases : word.spellings) {
      std::vector<std::string> wanted;
      for (const std::string& words : phrases) {
        // The index has "2022-10-24" also as "2022 10 20221024", which no "2022-10-20" is meant to begin.
        const bool is_row = is_number && words.find(' ') != words.npos;
        const bool begins = &words == &phrases.back() && may_begin && !is_row &&
                            (where == WordsOf::kNames || can_begin_in_text(words));
        wanted.push_back(phrase(words, begins || word.is_single_letter));
      }
      ways.push_back(both(wanted));
    }
    for (const WrittenDate& date : word.dates) {
      if (form >= Form::kAny)
        std::ranges::move(forms_of(date, form == Form::kInside), std::back_inserter(ways));
    }
    if (form >= Form::kAny && is_number && !is_amount && word.plain.size() == 2)
      ways.push_back(phrase("20" + word.plain, false));
    if (form >= Form::kWhole && word.has_gaps) {
      for (const std::string& other : index_.forms(where, word.plain)) ways.push_back(phrase(other, false));
    }
    if (form >= Form::kWhole && !word.has_gaps) {
      std::vector<std::string> others{std::string(without_particle(word.plain))};
      if (form >= Form::kOtherLetters)
        std::ranges::move(in_other_chinese(word.plain), std::back_inserter(others));
      for (const std::string& other : others) {
        for (const QueryWord& same : cut_query(other))
          ways.push_back(phrase(same.spellings[0][0], same.is_single_letter));
      }
    }
    if (form == Form::kInside && where == WordsOf::kNames && word.has_gaps && !is_amount) {
      for (const std::string& part : {name_part_word(word.plain), name_part_word(stem_of(word.plain))}) {
        if (!part.empty()) ways.push_back(phrase(part, true));
      }
    }
    return ways;
  }

  static bool can_begin_in_text(std::string_view words) {
    const std::string_view last = words.substr(words.rfind(' ') + 1);
    return count_characters(last, [](UChar32) { return true; }) >= kLeastBeginning;
  }

  Answers& index_;
  const std::vector<SearchWord> words_;
  std::map<std::tuple<size_t, Form, WordsOf>, std::string> known_;
};

// Files that have all words, each in the name, the folder or the text.
class TogetherSearch {
 public:
  TogetherSearch(Stretch& files, Answers& index, Expressions& words, Form form)
      : files_(files), index_(index), words_(words), form_(form) {}

  std::vector<Match> run() {
    look_at_names();
    const uint64_t all = (uint64_t{1} << words_.size()) - 1;
    std::set<uint64_t> missing{all, all & ~frequent_};
    for (const auto& [file, known] : in_names_) {
      if (missing.size() < kMostTexts) missing.insert(all & ~known.words);
      if (known.words == all) found_[file] = known.score;
    }
    missing.erase(0);
    for (const uint64_t in_text : missing) look_at_texts(in_text, all & ~in_text);
    std::vector<Match> matches;
    for (const auto& [file, score] : found_) matches.push_back({file, score});
    return matches;
  }

 private:
  static constexpr size_t kMostTexts = 12;  // Questions about texts.

  struct InName {
    uint64_t words = 0;  // A bit for each.
    double score = 0;
  };

  void look_at_names() {
    for (size_t word = 0; word < words_.size(); ++word) {
      Stretch with_word = files_;  // That more files have this one word doesn't matter.
      const std::vector<Match>& matches =
          index_.matches(with_word, WordsOf::kNames, words_.word(word, form_, WordsOf::kNames));
      if (std::ssize(matches) == kMostRanked) frequent_ |= uint64_t{1} << word;
      for (const Match& match : matches) {
        if (!match.tells) continue;
        InName& known = in_names_[match.file];
        known.words |= uint64_t{1} << word;
        known.score += match.score;
      }
    }
    // Each may be beyond the newest that have one of the words.
    if (frequent_ == 0) return;
    for (const Match& match : index_.matches(files_, WordsOf::kNames, words_.all(form_, WordsOf::kNames))) {
      if (match.tells) found_[match.file] = match.score;
    }
  }

  void look_at_texts(uint64_t in_text, uint64_t in_name) {
    const std::string expression = words_.all(form_, WordsOf::kTexts, in_text);
    for (const Match& match : index_.matches(files_, WordsOf::kTexts, expression)) {
      const auto known = in_names_.find(match.file);
      const InName name = known == in_names_.end() ? InName() : known->second;
      const uint64_t wanting = in_name & ~name.words;
      if (wanting & ~frequent_ || (wanting && !is_in_name(match.file, wanting))) continue;
      double& score = found_[match.file];
      score = std::max(score, match.score + name.score);
    }
  }

  // Asked only for words that very many names have, and of a few files.
  bool is_in_name(int64_t file, uint64_t wanting) {
    if (tried_++ >= kMostTried) return false;
    std::vector<SearchWord> wanted;
    for (size_t word = 0; word < words_.size(); ++word) {
      if (wanting >> word & 1) wanted.push_back(words_.at(word));
    }
    const auto path = files_.db.first(
        "SELECT path FROM file_search WHERE id = ?", [](const Row& row) { return row.text(0); }, file);
    const WayHome home;
    return path && has_words(path->substr(path->starts_with(home.path) ? home.path.size() : 0), wanted,
                             form_ != Form::kTyped);
  }

  Stretch& files_;
  Answers& index_;
  Expressions& words_;
  const Form form_;
  std::unordered_map<int64_t, InName> in_names_;
  uint64_t frequent_ = 0;
  int tried_ = 0;
  std::unordered_map<int64_t, double> found_;
};

std::vector<Match> together(Stretch& files, Answers& index, Expressions& words, Form form) {
  if (words.size() > kMostTogether) {
    std::vector<Match> matches = index.matches(files, WordsOf::kTexts, words.all(form, WordsOf::kTexts));
    std::ranges::copy(index.matches(files, WordsOf::kNames, words.all(form, WordsOf::kNames)),
                      std::back_inserter(matches));
    return matches;
  }
  return TogetherSearch(files, index, words, form).run();
}

IsKnown known_as(Database& database, Answers& index, Form form) {
  return [&database, &index, form](const SearchWord& word) {
    Expressions words(index, {word});
    const Connection db(database);
    const Snapshot snapshot(db);
    // What words begin with takes longer to look up than words.
    return std::ranges::any_of(std::set{Form::kTyped, form}, [&](Form form) {
      return db.exists("SELECT 1 FROM file_names_fts WHERE file_names_fts MATCH ? LIMIT 1",
                       words.word(0, form, WordsOf::kNames)) ||
             db.exists("SELECT 1 FROM file_texts_fts WHERE file_texts_fts MATCH ? LIMIT 1",
                       words.word(0, form, WordsOf::kTexts));
    });
  };
}

// What the word counts in each file that has it: a rare one most, and less where it only stands somewhere in
// a long text, since a book has them all. One that very many files have tells nothing, unless there is no
// other.
std::unordered_map<int64_t, double> files_with(Stretch& files, Answers& index, Expressions& words,
                                               size_t word, Form form, bool also_frequent) {
  const auto newest = files.db.first("SELECT COALESCE(MAX(id), 0) FROM file_search",
                                     [](const Row& row) { return row.integer(0); });
  const bool tells_when = words.at(word).tells_when();
  std::unordered_map<int64_t, double> found;
  int64_t count = 1;
  for (const auto& [where, most] : {std::pair(WordsOf::kNames, 1.0), {WordsOf::kTexts, kInText}}) {
    const std::string& expression = words.word(word, form, where);
    if (!also_frequent && index.are_many(files, where, expression)) {
      count += kMostRanked;
      continue;
    }
    for (const Match& match : index.matches(files, where, expression)) {
      if (!match.tells) continue;
      ++count;
      double& share = found[match.file];
      share = std::max(share, tells_when ? 1 : kInBook + (most - kInBook) * std::min(match.score, 1.0));
    }
  }
  const double rarity = std::log1p(static_cast<double>(newest.value_or(0)) / static_cast<double>(count));
  for (auto& [file, share] : found) share *= words.at(word).weight * rarity;
  return found;
}

// Unless nothing has the word as it was typed: then the model's are those that the files have.
void count_synonyms_less(std::unordered_map<int64_t, double>& all,
                         const std::unordered_map<int64_t, double>& as_typed) {
  if (as_typed.empty()) return;
  for (auto& [file, share] : all) {
    if (!as_typed.contains(file)) share *= kSaidByModel;
  }
}

// What a model says of a file may be one thought in several words. So these never lift it above another one
// that has the same typed words and more, if those tell as much there.
void keep_order_of_typed(std::unordered_map<int64_t, Match>& found, uint64_t typed) {
  std::map<uint64_t, std::pair<double, double>> best;  // For some typed words, what they and all words give.
  for (const auto& [file, match] : found) {
    auto& known = best[match.share.words & typed];
    known = std::max(known, {match.by_typed, match.score});
  }
  for (auto& [file, match] : found) {
    const uint64_t words = match.share.words & typed;
    for (const auto& [others, score] : best) {
      if (words && words != others && !(words & ~others) && score.first >= match.by_typed)
        match.score = std::min(match.score, kBehind * score.second);
    }
  }
}

// A file that has every thing of a wish stands above one that has only some, wherever the words stand. What
// no file has is no part of it.
void lift_whole_wish(std::unordered_map<int64_t, Match>& found, uint64_t things) {
  uint64_t known = 0;
  double best = 0;
  for (const auto& [file, match] : found) {
    known |= match.share.words & things;
    best = std::max(best, match.score);
  }
  if (std::popcount(known) < 2) return;
  for (auto& [file, match] : found) {
    if (!(known & ~match.share.words)) match.score += best;
  }
}

// A file counts for which of the words it has.
std::vector<Match> with_some_words(Stretch& files, Answers& index, Expressions& words) {
  Expressions typed_alone = words.without_synonyms();
  for (const bool also_frequent : {false, true}) {
    std::unordered_map<int64_t, Match> found;
    uint64_t typed = 0;
    uint64_t dates = 0;
    uint64_t stretches = 0;  // Years and months: many files have them, but few have a certain day.
    uint64_t told = 0;       // By the model, in several words or as they were typed.
    for (size_t word = 0; word < words.size(); ++word) {
      const bool tells_when = words.at(word).tells_when();
      const bool is_typed = words.at(word).weight == 1;
      if (is_typed) typed |= uint64_t{1} << word;
      if (tells_when) dates |= uint64_t{1} << word;
      if (tells_when && !words.at(word).tells_day()) stretches |= uint64_t{1} << word;
      if (words.at(word).is_told) told |= uint64_t{1} << word;
      const auto with = [&](Form form) {
        auto all = files_with(files, index, words, word, form, also_frequent);
        if (is_typed && !words.at(word).synonyms.empty())
          count_synonyms_less(all, files_with(files, index, typed_alone, word, form, also_frequent));
        return all;
      };
      auto with_word = with(tells_when ? Form::kAny : Form::kWhole);
      // "07/05/2023" may be a day of July, too.
      for (const auto& [file, counts] : with(Form::kInside)) {
        double& best = with_word[file];
        best = std::max(best, kBegins * counts);
      }
      for (const auto& [file, counts] : with_word) {
        Match& match = found.try_emplace(file, Match{.file = file, .share = {}}).first->second;
        match.score += counts;
        if (is_typed) match.by_typed += counts;
        match.share.words |= uint64_t{1} << word;
      }
    }
    if (found.empty()) continue;
    keep_order_of_typed(found, typed);
    lift_whole_wish(found, told);
    if (told) lift_whole_wish(found, typed);
    std::vector<Match> matches;
    double best = 0;
    for (auto& [file, match] : found) {
      match.share.is_then = match.share.words & dates;
      if (!(match.share.words & ~stretches)) match.score *= kOnlyThen;
      best = std::max(best, match.score);
      matches.push_back(match);
    }
    for (Match& match : matches) match.share.strength = match.score / best;
    return matches;
  }
  return {};
}

// For what holds no word, such as "%" or a picture of a cake.
std::vector<Match> names_with_signs(Stretch& files, std::string_view signs) {
  if (signs.empty()) return {};
  std::vector<Match> matches = files.db.all(
      "SELECT id FROM file_search WHERE instr(name, ?) > 0 AND id < ? ORDER BY id DESC LIMIT ?",
      [](const Row& row) {
        return Match{row.integer(0), 0};
      },
      signs, files.below, kMostRanked);
  if (std::ssize(matches) == kMostRanked) files.rest = matches.back().file;
  return matches;
}

// As in "electricity bill November".
bool has_month_of_any_year(const std::vector<SearchWord>& words) {
  return std::ranges::any_of(words, [](const SearchWord& word) {
    return std::ranges::any_of(word.dates, [](const WrittenDate& date) { return !date.year && !date.day; });
  });
}

struct Candidate : Match {
  std::string path;
  bool is_as_typed = false;  // Also in its signs: "C#" is not "C++".
  int64_t modified = 0;
  bool is_original = !path_is_in_reserved_folder(path);  // No copy that was set aside.
  bool is_meant = true;  // False for a note, unless one is looked for; then for all others.
};

// A note that names a paper comes behind it, unless that has the words only in passing.
void put_behind_meant(std::vector<Candidate>& candidates) {
  for (Candidate& one : candidates) {
    const double all = one.score;
    for (const Candidate& other : candidates) {
      const bool has_same = other.is_meant && !(one.share.words & ~other.share.words);
      if (!one.is_meant && has_same && other.score > kInPassing * all)
        one.score = std::min(one.score, kBehind * other.score);
    }
    if (one.score < all) one.share.strength *= one.score / all;
  }
}

class FileSearch {
 public:
  FileSearch(Database& database, std::string_view query, uint64_t limit,
             const std::vector<std::string>& models_words)
      : database_(database),
        query_(searched_part(query)),
        limit_(limit),
        words_(typed_words(query)),
        models_words_(models_words) {}

  FileMatches run() {
    if (limit_ == 0) return {};
    if (words_.empty() && models_words_.empty()) {
      add([&](Stretch& files) { return names_with_signs(files, trim(query_)); });
      found_.by_name = found_.hits.size();
      found_.has_all_words = !found_.hits.empty();
      return std::move(found_);
    }
    if (!words_.empty()) add_called_so();
    // A single word may stand in a text by chance.
    if (models_words_.empty() || found_.words.size() > 1) add_with_all_words();
    if (found_.has_all_words && models_words_.empty()) {
      // What names a paper may have all words, while the paper lacks one, or has it in another form.
      const bool is_one_word = found_.words.size() == 1 && found_.words.front().has_gaps;
      // Pictures name no paper.
      const bool are_pictures = std::ranges::all_of(found_.hits, [](const GraphFileHit& hit) {
        return text_format_of(hit.file_path) == TextFormat::kNone;
      });
      const bool is_clear = are_pictures || (is_one_word && found_.hits.size() >= limit_) ||
                            (has_meant_ && (found_.by_name > 0 || is_one_word));
      if (is_clear || is_note_meant_ || !has_room_for_papers()) return without_rest();
      adds_only_papers_ = true;
    }
    // Of letters without gaps a note may have all side by side, and the paper has them apart.
    const bool may_be_apart = have_notes_waited_ || found_.words.size() == 1;
    if (may_be_apart) found_.words = telling_words(words_, is_part_);
    const size_t with_all_words = found_.hits.size();
    add_with_some_words();
    if (adds_only_papers_) put_paper_forward(with_all_words);
    return without_rest();
  }

 private:
  bool is_full() const { return found_.hits.size() >= most_; }

  // Notes and mails may fill the list. While a word is still being typed, that is so for any.
  bool has_room_for_papers() {
    const bool are_words_whole =
        query_.ends_with(' ') || words_.back().tells_when() || is_word_(words_.back());
    if (is_full() && are_words_whole) most_ = found_.hits.size() + kRoomForPapers;
    return !is_full();
  }

  // The best paper of those with some words. However many mails name it, it comes third at the latest where
  // it has all words in other forms, or where nothing but plain text has them.
  void put_paper_forward(size_t place) {
    if (place == found_.hits.size()) return;
    const bool are_mentions = std::ranges::all_of(
        std::span(found_.hits).first(place),
        [](const GraphFileHit& hit) { return text_format_of(hit.file_path) == TextFormat::kPlain; });
    const size_t wanted = are_mentions || found_.matches[place].words == wanted_ ? kPlaceOfPaper : limit_ - 1;
    if (wanted >= place) return;
    move(place, wanted);
    found_.by_name = std::min(found_.by_name, wanted);
    number_hits();
  }

  void move(size_t from, size_t to) {
    const auto move_in = [&](auto& each) {
      const auto at = [&](size_t place) { return each.begin() + static_cast<ptrdiff_t>(place); };
      from < to ? std::rotate(at(from), at(from + 1), at(to + 1))
                : std::rotate(at(to), at(from), at(from + 1));
    };
    move_in(found_.hits);
    move_in(found_.matches);
    move_in(ranks_);
  }

  void number_hits() {
    for (size_t place = 0; place < found_.hits.size(); ++place)
      found_.hits[place].score = 1 / static_cast<double>(place + 1);
  }

  FileMatches without_rest() {
    if (found_.hits.size() > limit_) {
      found_.hits.resize(limit_);
      found_.matches.resize(limit_);
      found_.by_name = std::min<size_t>(found_.by_name, limit_);
    }
    return std::move(found_);
  }

  std::vector<SearchWord> telling(const std::vector<SearchWord>& words) {
    return telling_words(words, is_known_);
  }

  void add_called_so() {
    add([&](Stretch& files) {
      std::vector<Match> matches =
          index_.matches(files, WordsOf::kNames, phrase(whole_name_word(query_), false));
      for (Match& match : matches) match.score = 0;  // All are equal: the newest first.
      return matches;
    });
    Expressions all(index_, words_);
    add_names(all);
    found_.words = telling(words_);
    Expressions telling(index_, found_.words);
    if (!telling.has_same_words(all)) add_names(telling);
    found_.by_name = found_.hits.size();
  }

  void add_with_all_words() {
    Expressions telling(index_, found_.words);
    add_together(telling);
    found_.has_all_words = !found_.hits.empty();
    if (found_.has_all_words) return put_papers_before_notes(telling);
    Expressions lasting(index_, without_time_words(found_.words));
    if (!lasting.has_same_words(telling)) {
      add_names(lasting);
      found_.by_name = found_.hits.size();
      add_together(lasting);
    }
    if (found_.hits.empty()) add_with_known_words(understood(found_.words, is_word_));
  }

  // "The bill from the dentist" is also a "fattura", and "dentsit" a "dentist".
  std::vector<SearchWord> understood(const std::vector<SearchWord>& telling, const IsKnown& is_word) {
    std::vector<SearchWord> words = without_time_words(telling);
    for (SearchWord& word : words) {
      if (!word.has_gaps || !word.dates.empty() || is_known_(word)) continue;
      const Connection db(database_);
      for (const WordsOf where : {WordsOf::kNames, WordsOf::kTexts}) {
        for (std::string& other : nearly(db, where, word.plain)) word.spellings.push_back({std::move(other)});
      }
    }
    return with_other_languages(words, is_word);
  }

  // Without those that no file has, unless a model may know them.
  void add_with_known_words(std::vector<SearchWord> wanted) {
    const IsKnown is_known = known_as(database_, index_, Form::kInside);
    const size_t unknown = std::erase_if(wanted, [&](const SearchWord& word) { return !is_known(word); });
    if (unknown && (!models_words_.empty() || wanted.size() < 2)) return;
    Expressions words(index_, std::move(wanted));
    const size_t before = found_.hits.size();
    for (const Form form : {Form::kWhole, Form::kInside}) {
      if (found_.hits.size() == before) add_texts(words, form);
    }
  }

  // A paper may come later only since it has another form of a word than the note that names it.
  void put_papers_before_notes(Expressions& all) {
    if (is_note_meant_) return;
    const bool was_full = is_full();
    if (!has_meant_ && has_room_for_papers()) {
      adds_only_papers_ = true;
      was_full ? add_texts(all, Form::kTyped) : add_papers_of_notes();
      adds_only_papers_ = false;
    }
    for (size_t note = ranks_.size(); note-- > found_.by_name;) {
      if (ranks_[note].is_meant) continue;
      size_t last = ranks_.size() - 1;
      while (last > note && !(ranks_[last].is_meant && ranks_[last].score > kInPassing * ranks_[note].score))
        --last;
      move(note, last);
    }
    number_hits();
  }

  // When only notes have the words as they were typed, the paper that they speak of may have others:
  // "Bescheid über Steuern" for "Steuerbescheid".
  void add_papers_of_notes() {
    const std::vector<SearchWord> wanted = understood(telling_words(words_, is_part_), is_part_);
    if (wanted.size() < 2) return;
    notes_wait_ = true;
    add_with_known_words(wanted);
  }

  void add_with_some_words() {
    std::vector<SearchWord> wanted = found_.hits.empty() && models_words_.empty()
                                         ? understood(found_.words, is_word_)
                                         : without_time_words(found_.words);
    const bool may_have_parts = have_notes_waited_ || adds_only_papers_;
    wanted = with_compounds_apart(wanted, may_have_parts ? is_part_ : is_known_, is_word_);
    for (const std::string& said : models_words_) add_said(wanted, said);
    wanted_ = wanted.empty() ? 0 : ~uint64_t{0} >> (64 - wanted.size());
    Expressions lasting(index_, std::move(wanted));
    add([&](Stretch& files) { return with_some_words(files, index_, lasting); });
    Expressions typed(index_, found_.words);
    if (!models_words_.empty() || typed.has_same_words(lasting)) return;
    add([&](Stretch& files) { return with_some_words(files, index_, typed); });
  }

  // "bill|invoice|rechnung" is one thing; of "sum due" each word counts for itself.
  void add_said(std::vector<SearchWord>& wanted, const std::string& said) {
    std::vector<std::vector<SearchWord>> ways;
    for (const std::string_view way : split(said, '|')) {
      if (const auto words = typed_words(way); !words.empty()) ways.push_back(telling(words));
    }
    const auto typed = [&](const std::vector<SearchWord>& words) {
      const auto stem = [](const SearchWord& word) { return stem_of(word.plain); };
      return std::ranges::find_first_of(wanted, words, {}, stem, stem);
    };
    if (ways.size() < 2) {
      for (SearchWord& word : ways.empty() ? std::vector<SearchWord>() : ways.front()) {
        word.weight = kSaidByModel;
        if (const auto same = typed({word}); same != wanted.end())
          same->is_told = true;
        else
          wanted.push_back(std::move(word));
      }
      return;
    }
    auto same = wanted.end();
    for (const auto& words : ways) same = std::min(same, typed(words));
    if (same == wanted.end()) {
      same = wanted.emplace(same);
      same->weight = kSaidByModel;
    }
    same->is_told = true;
    std::ranges::move(ways, std::back_inserter(same->synonyms));
  }

  // "Todo lease" is no lease. It is found with the texts.
  void add_names(Expressions& words) {
    skips_named_notes_ = true;
    std::set<std::string> tried;
    for (const Form form : {Form::kTyped, Form::kLastBegins, Form::kAny, Form::kOtherLetters}) {
      const auto [expression, is_new] = tried.insert("name : " + words.all(form, WordsOf::kNames));
      if (is_new) add([&](Stretch& files) { return index_.matches(files, WordsOf::kNames, *expression); });
    }
    skips_named_notes_ = false;
  }

  void add_together(Expressions& words) {
    for (const Form form :
         {Form::kTyped, Form::kLastBegins, Form::kAny, Form::kOtherLetters, Form::kInside}) {
      add_texts(words, form);
    }
  }

  void add_texts(Expressions& words, Form form) {
    skips_notes_ = notes_wait_;
    add([&](Stretch& files) { return together(files, index_, words, form); });
    skips_notes_ = false;
  }

  // What a step finds comes after what the steps before it have found. It goes on for those that are gone.
  template <class Find>
  void add(Find find) {
    int64_t below = kHighestFile;
    while (!is_full() && below > 0) {
      std::vector<Match> matches;
      {
        const Connection db(database_);
        const Snapshot snapshot(db);
        Stretch files{db, below};
        matches = find(files);
        below = files.rest;
      }
      const std::vector<Match> all = matches;
      add_new(std::move(matches));
      if (std::ranges::none_of(all, [&](const Match& match) { return gone_.contains(match.file); })) return;
    }
  }

  void add_new(std::vector<Match> matches) {
    std::erase_if(matches, [&](const Match& match) { return known_.contains(match.file); });
    if (is_newest_meant_) level(matches);
    std::ranges::stable_sort(matches, [](const Match& one, const Match& other) {
      return std::pair(one.score, one.file) > std::pair(other.score, other.file);
    });
    // Of thousands of notes nobody waits for the last.
    if (adds_only_papers_ && matches.size() > kMostForPapers) matches.resize(kMostForPapers);
    for (size_t begin = 0; begin < matches.size() && !is_full(); begin += kPathsAtOnce) {
      add_existing(std::span(matches).subspan(begin, std::min(kPathsAtOnce, matches.size() - begin)));
    }
  }

  // Of two bills, nobody means the one with a word less.
  static void level(std::vector<Match>& matches) {
    double best = 0;
    for (const Match& match : matches) best = std::max(best, match.score);
    for (Match& match : matches) match.score = best > 0 ? std::round(kGrades * match.score / best) : 0;
  }

  void add_existing(std::span<const Match> matches) {
    const std::string typed = to_lower(trim(query_));
    const bool may_have_amount = std::ranges::any_of(words_, &SearchWord::may_end_amount);
    std::vector<Candidate> candidates;
    {
      const Connection db(database_);
      const Snapshot snapshot(db);
      for (const Match& match : matches) {
        db.each(
            "SELECT path, octet_length(excerpt), CASE WHEN ? THEN excerpt END FROM file_search WHERE id = ?",
            [&](const Row& row) {
              const std::string path = row.text(0);
              const bool is_as_typed = to_lower(search_name(path)).find(typed) != typed.npos;
              const Facts facts = facts_if_known(db, path);
              candidates.push_back({match, path, is_as_typed, facts.modified});
              candidates.back().is_meant = is_note(path, facts.kind, row.integer(1)) == is_note_meant_;
              candidates.back().share.has_only_greater_amount =
                  may_have_amount && std::ranges::any_of(words_, [&](const SearchWord& word) {
                    return has_only_greater_amount(row.text(2), word);
                  });
            },
            may_have_amount, match.file);
      }
    }
    put_behind_meant(candidates);
    const bool are_only_notes =
        skips_notes_ && !has_meant_ && std::ranges::none_of(candidates, &Candidate::is_meant);
    std::ranges::stable_sort(candidates, [](const Candidate& one, const Candidate& other) {
      const auto rank = [](const Candidate& file) {
        return std::tuple(!file.share.has_only_greater_amount, file.score, file.is_original, file.is_as_typed,
                          file.modified);
      };
      return rank(one) > rank(other);
    });
    for (Candidate& candidate : candidates) {
      if (is_full()) return;
      known_.insert(candidate.file);
      if (adds_only_papers_ && !candidate.is_meant) continue;
      const bool is_named_note =
          skips_named_notes_ && !candidate.is_meant && speaks_of_notes(search_name(candidate.path));
      if (are_only_notes || is_named_note) {
        have_notes_waited_ |= are_only_notes;
        known_.erase(candidate.file);
        continue;
      }
      const auto facts = file_facts_behind_links(candidate.path);
      if (!facts) gone_.insert(candidate.file);
      // A file is found once, also when a link leads to its folder.
      if (!facts || !seen_.emplace(facts->volume, facts->number).second) continue;
      has_meant_ |= candidate.is_meant;
      const double place = static_cast<double>(found_.hits.size());
      found_.hits.push_back(file_hit(std::move(candidate.path), 1 / (place + 1)));
      found_.matches.push_back(candidate.share);
      ranks_.push_back({candidate.is_meant, candidate.score});
    }
  }

  Database& database_;
  Answers index_{database_};
  const std::string_view query_;
  const uint64_t limit_;
  uint64_t most_ = limit_;  // With papers that may come forward.
  const std::vector<SearchWord> words_;
  const std::vector<std::string>& models_words_;
  const bool is_newest_meant_ = has_month_of_any_year(words_);
  const bool is_note_meant_ = speaks_of_notes(query_);
  const IsKnown is_known_ = known_as(database_, index_, Form::kOtherLetters);
  const IsKnown is_word_ = known_as(database_, index_, Form::kTyped);
  const IsKnown is_part_ = [this](const SearchWord& word) {
    return !std::ranges::count(found_.words, word.plain, &SearchWord::plain) && is_word_(word);
  };
  FileMatches found_;
  struct Rank {
    bool is_meant;
    double score;
  };
  std::vector<Rank> ranks_;  // Of each hit.
  uint64_t wanted_ = 0;      // As bits, the words of which files have some.
  std::unordered_set<int64_t> known_;
  std::unordered_set<int64_t> gone_;
  bool has_meant_ = false;
  // Until the papers are found that they may speak of, by other words or by those of a model.
  bool notes_wait_ = !models_words_.empty();
  bool skips_notes_ = false;
  bool skips_named_notes_ = false;
  bool adds_only_papers_ = false;
  bool have_notes_waited_ = false;
  std::set<std::pair<uint64_t, uint64_t>> seen_;
};

}  // namespace

FileMatches::Match FileMatches::match_of(std::string_view path) const {
  const auto hit = std::ranges::find(hits, path, &GraphFileHit::file_path);
  return hit == hits.end() ? Match() : matches[hit - hits.begin()];
}

FileMatches match_files(Database& database, std::string_view query, uint64_t limit,
                        const std::vector<std::string>& models_words) {
  try {
    return FileSearch(database, query, limit, models_words).run();
  } catch (const DatabaseError& error) {
    throw Error(kFilesUnavailable, {{"cause", error.sentence()}});
  }
}

}  // namespace quorva::search
