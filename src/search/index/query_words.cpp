/*
 * Turns a query into the words to search for, and tests texts against them. typed_words() comes
 * first: it keeps each date together and cuts the rest into words. telling_words(),
 * without_time_words() and with_compounds_apart() each take such a list and return a new one, and
 * ask the caller's IsKnown functions which words exist. The first two give back the whole list
 * rather than an empty one. has_words() and has_only_greater_amount() then compare the words with
 * a text.
 */
#include "search/index/query_words.h"

#include <unicode/brkiter.h>

#include <algorithm>
#include <iterator>
#include <map>
#include <memory>
#include <span>
#include <utility>

#include "base/characters.h"
#include "base/text.h"

namespace quorva::search {
namespace {

// Characters, not bytes. What comes after them in a query is not read.
constexpr size_t kMostCharacters = 2000;
constexpr size_t kMostWords = 64;  // A whole page may have been pasted.
constexpr int kMostAsked = 120;    // How often it is asked whether a file has a word.
constexpr size_t kLeastWord = 2;   // Letters, in scripts without gaps.
// The longest piece that KnownWords::split() tries, so each place in a text costs at most seven
// questions: pieces of eight letters down to two.
constexpr size_t kLongestWord = 8;
constexpr size_t kLeastOfCompound = 4;  // Letters of each part.
constexpr size_t kLeastAlone = 8;       // Of one, when the other may be missing.

// "the", "find", "files" and the like, which many queries have. Without accents, as in the index. Words that
// mean something in another language are missing: "war", "son", "todo".
const std::vector<std::string_view>& stop_words() {
  static const auto kAll = words(
      "a an and any are as at be by for from i in is it me my of on or our that the their them there "
      "these this to was were with your all everything find get give list locate look mentioning "
      "mentions need please pull search see show want where which attachment attachments doc docs "
      "document documents file files folder folders item items pdf stuff about can did do does got had "
      "has have he her his how if into its many much not sent she they us we what when who wrote you "
      // German
      "das dem den der des die ein eine einem einen einer eines und oder am auf aus bei fur im ist mit "
      "nach uber vom von zu zum zur mein meine meinem meinen meiner wo welche alle finde suche zeige "
      "datei dateien dokument dokumente ordner er es gibt hab habe haben hat hatte ich ihr ins kann mir "
      "muss nicht sie sind uns unser unsere viel viele wann was wer wie wieviel wieviele wir wurde "
      "geschickt geschrieben schickte schrieb "
      // Spanish
      "al con de del el en es esta este la las lo los mi mis para por que se su sus un una y donde busca "
      "buscar encuentra muestra archivo archivos carpeta carpetas documento documentos como cual cuando "
      "cuanta cuanto cuantos envio escribio fue hay nos nuestra nuestro quien sobre tengo yo "
      // French
      "au aux avec d dans du est et l le les ma mes mon ou pour une cherche montre qu trouve dossier "
      "dossiers fichier fichiers ai c ce ces cette combien comment des elle il j je n nos notre nous ont "
      "quand quel quelle qui s sont sur ecrit envoye "
      // Korean
      "내 제 좀 줘 주세요 찾아 찾아줘 찾아주세요 보여줘 어디 있는 있어 있어요 관련 모든 파일 파일들 문서 "
      "문서들 폴더 나의 누구 무엇 언제 얼마 우리 에서 까지 부터 하고 에게 한테 "
      // Chinese
      "文件 文档 文件夹 檔案 資料夾 什么 什麼 多少 时候 時候 怎么 怎麼 哪里 哪裡 我们 我們 ");
  return kAll;
}

// Left out by without_time_words(). Without accents, like the stop words, because they are
// compared with `plain`.
const std::vector<std::string_view>& time_words() {
  static const auto kAll = words(
      "ago autumn last latest month months newest previous recent recently spring summer today week "
      "weeks year years winter yesterday "
      // German
      "fruhjahr fruhling herbst sommer gestern heute jahr jahren jahres letzte letztem letzten letzter "
      "letztes monat monaten monats neueste neuesten neulich vorige vorigen voriges woche wochen "
      // Spanish
      "ano anos anterior ayer hace hoy mes meses pasada pasado reciente primavera verano otono invierno "
      "semana semanas ultima ultimo "
      // French
      "annee annees automne ete hiver printemps ans dernier derniere hier mois recente semaine semaines "
      // Korean
      "작년 지난 지난달 지난주 지난해 어제 오늘 올해 여름 가을 겨울 최근 "
      // Chinese
      "去年 今年 昨天 今天 最近 上个月 上個月 春天 夏天 秋天 冬天 上周 上週 ");
  return kAll;
}

// Beside a number they say no more than "€", and a bill has that sign, or "EUR".
const std::vector<std::string_view>& currencies() {
  static const auto kAll = words(
      "eur euro euros usd dollar dollars dolar dolares gbp pound pounds pfund libras chf franken francs "
      "jpy yen yenes cny rmb yuan krw 유로 달러 파운드 엔 위안 원 欧元 歐元 美元 英镑 英鎊 日元 日圓 人民币 "
      "人民幣 元 块 塊 ");
  return kAll;
}

// Which of two particles follows a noun depends on the sound that it ends with.
enum class After : uint8_t { kAny, kConsonant, kVowel };
// The order of the groups matters: "집으로" must lose "으로" in the first one, before "로" in the last
// could leave "집으".
constexpr std::pair<After, std::string_view> kParticles[] = {
    {After::kConsonant, "으로 을 은 과"},
    {After::kVowel, "를 는 가 와"},
    {After::kAny, "에서 까지 부터 하고 의 에 도 로"}};

// Unicode has the Korean syllables in one block, ordered by their first consonant, then the vowel,
// then the last consonant. So the remainder by kEndings tells the last consonant, and 0 means
// none.
constexpr UChar32 kFirstSyllable = 0xAC00;
constexpr UChar32 kLastSyllable = 0xD7A3;
constexpr int kEndings = 28;  // Of each syllable that begins alike; the first has no last consonant.

bool is_syllable(UChar32 character) {
  return character >= kFirstSyllable && character <= kLastSyllable;
}

// A word counts as listed with a particle, too: "파일을" is found as "파일".
bool is_listed(std::string_view word, std::span<const std::string_view> list) {
  const auto has = [&](std::string_view word) { return std::ranges::find(list, word) != list.end(); };
  return has(word) || has(without_particle(word));
}

// What was read as a date stays, even if its letters are in the list.
bool is_stop_word(const SearchWord& word) {
  return word.dates.empty() && is_listed(word.plain, stop_words());
}

bool is_number(const SearchWord& word) {
  return std::ranges::all_of(word.plain, [](char sign) { return '0' <= sign && sign <= '9'; });
}

// Cuts at the sign only if a stop word stands before it: "l'assurance" becomes "assurance", but
// "O'Brien" stays whole, since "o" is not in the list.
std::string_view without_article(std::string_view word) {
  for (const std::string_view sign : {"'", "\u2019", "\u02BC"}) {
    const size_t end = word.find(sign);
    if (end != word.npos && is_listed(to_lower(word.substr(0, end)), stop_words()))
      return word.substr(end + sign.size());
  }
  return word;
}

// Code points, not bytes: "병원" has a length of two and a size of six.
size_t length_of(std::string_view letters) {
  return count_characters(letters, [](UChar32) { return true; });
}

// Where ICU's dictionaries see words. Names are none for them: their letters, which come one by one, stay
// together.
std::vector<std::string> by_dictionary(std::string_view letters) {
  UErrorCode error = U_ZERO_ERROR;
  const std::unique_ptr<icu::BreakIterator> breaks(
      icu::BreakIterator::createWordInstance(icu::Locale::getRoot(), error));
  // Without the dictionaries the letters stay whole, and cut() goes on as it does for Korean.
  if (U_FAILURE(error)) return {std::string(letters)};
  const auto text =
      icu::UnicodeString::fromUTF8(icu::StringPiece(letters.data(), static_cast<int>(letters.size())));
  breaks->setText(text);
  std::vector<std::string> found;
  bool was_single = false;
  for (int32_t begin = 0, end; (end = breaks->next()) != icu::BreakIterator::DONE; begin = end) {
    // countChar32() is needed because a rare Chinese letter takes two units of UTF-16 and would
    // otherwise look like a pair.
    const bool is_single = text.countChar32(begin, end - begin) == 1;
    // A new piece begins unless this letter and the one before both stand alone. Three single
    // letters in a row so become one name, not three pieces.
    if (!is_single || !was_single) found.emplace_back();
    text.tempSubStringBetween(begin, end).toUTF8String(found.back());
    was_single = is_single;
  }
  return found;
}

// Cuts letters without gaps into words that files have.
class KnownWords {
 public:
  // Keeps a reference, so the function must outlive this object.
  explicit KnownWords(const IsKnown& is_known) : is_known_(is_known) {}

  // Letters that files have as they are stay whole. Otherwise the dictionary's words are cut again
  // in the same way, and single letters among them are dropped. Once the questions are used up,
  // everything that comes is returned uncut.
  std::vector<std::string> cut(std::string_view letters) {
    if (asked_ >= kMostAsked || has(letters)) return {std::string(letters)};
    const std::vector<std::string> words = by_dictionary(letters);
    std::vector<std::string> all;
    if (words.size() < 2) {  // Korean, which the dictionaries leave whole, or a name with a particle.
      // The results are stored by the size of the rest alone, so those of another text would be
      // taken for this one's.
      rests_.clear();
      all = with_rests(letters, split(letters).words);
      // Empty if not even a rest of two letters was found; then the dictionary's answer stands.
      return all.empty() ? words : all;
    }
    for (const std::string& word : words) {
      if (length_of(word) > 1) std::ranges::move(cut(word), std::back_inserter(all));
    }
    return all;
  }

 private:
  // Only letters that form a single word are asked about and counted. After the last permitted
  // question the answer is no.
  bool has(std::string_view letters) {
    const std::vector<QueryWord> words = cut_query(letters);
    return words.size() == 1 && ++asked_ <= kMostAsked && is_known_({words[0]});
  }

  // What is left between known words is one, too, unless it is a particle: "동물병원" is more than "병원".
  static std::vector<std::string> with_rests(std::string_view letters,
                                             const std::vector<std::string>& known) {
    std::vector<std::string> all;
    const auto add_rest = [&](std::string_view rest) {
      // A single letter is dropped here as a likely particle. Longer particles, such as "에서", pass
      // and are removed by telling_words() as stop words.
      if (length_of(rest) > 1) all.emplace_back(rest);
    };
    for (const std::string& word : known) {
      // The words come in the order of the text, and `letters` loses its front after each, so the
      // search goes on behind the last one found.
      const size_t begin = letters.find(word);
      add_rest(letters.substr(0, begin));
      all.push_back(word);
      letters.remove_prefix(begin + word.size());
    }
    add_rest(letters);
    return all;
  }

  struct Cut {
    std::vector<std::string> words;
    size_t passed_over = 0;  // Letters that are in none of them.
  };

  // The cut that passes over the fewest letters, with the longest words first. No rest is tried twice,
  // however many ways lead to it.
  Cut split(std::string_view letters) {
    if (letters.empty() || asked_ >= kMostAsked) return {{}, length_of(letters)};
    // Each rest is an end of the same text, so its size is enough to tell which one it is.
    if (const auto known = rests_.find(letters.size()); known != rests_.end()) return known->second;
    // The worst case, in which nothing is known and all letters are passed over. Each cut below
    // has to beat it.
    Cut best{{}, length_of(letters)};
    std::string_view front = first_characters(letters, kLongestWord);
    for (; length_of(front) >= kLeastWord && best.passed_over > 0; take_last_character(front)) {
      if (!has(front)) continue;
      Cut cut = split(letters.substr(front.size()));
      // Equal is not better, so the longer first word, which was tried earlier, wins.
      if (cut.passed_over >= best.passed_over) continue;
      cut.words.emplace(cut.words.begin(), front);
      best = std::move(cut);
    }
    // Passing over one letter costs at least one, so it cannot beat a cut that misses only one. In
    // "동물병원" with only "병원" known, two such steps lead to the known word, and the cut ends with
    // two letters passed over.
    if (best.passed_over > 1) {
      Cut cut = split(letters.substr(first_characters(letters, 1).size()));
      if (++cut.passed_over < best.passed_over) best = std::move(cut);
    }
    return rests_[letters.size()] = best;
  }

  const IsKnown& is_known_;
  int asked_ = 0;
  std::map<size_t, Cut> rests_;  // Of a text, by their sizes.
};

// As which parts files may have a compound. With "pass" or "port" alone a file is about no passport, so it
// needs both; a long part tells enough by itself: "Nebenkosten" or "Bescheid" of "Nebenkostenbescheid".
std::vector<std::vector<std::string>> parts_of(std::string_view compound, const IsKnown& is_word) {
  const auto is_part = [&](std::string_view letters) {
    // Fewer than four letters count as a part, which is what ends both loops below. Such a result
    // is not used afterwards.
    return length_of(letters) < kLeastOfCompound || is_word({cut_query(letters).front()});
  };
  std::string_view front = compound;
  // The first letter is taken off before the test, so the front is never the whole compound.
  do take_last_character(front);
  while (!is_part(front));
  if (length_of(front) < kLeastOfCompound) front = {};
  // The end need not begin where the front stops: in "versicherungsnummer" the "s" between
  // "versicherung" and "nummer" is passed over. Without a front, the search starts from the whole
  // compound.
  std::string_view end = compound.substr(front.size());
  while (!is_part(end)) end.remove_prefix(first_characters(end, 1).size());

  std::vector<std::vector<std::string>> ways;
  if (!front.empty() && length_of(end) >= kLeastOfCompound)
    ways.push_back({std::string(front), std::string(end)});
  for (const std::string_view part : {front, end}) {
    // With eight letters or more a part is enough: "nebenkosten" has 11 and "bescheid" 8, so each
    // is a way of its own beside the pair. "pass" and "port" have only the pair.
    if (length_of(part) >= kLeastAlone) ways.push_back({std::string(part)});
  }
  return ways;
}

// The first of two words with the same `plain` stays, and words beyond kMostWords are dropped
// silently.
void add_word(std::vector<SearchWord>& words, SearchWord word) {
  const bool is_new = std::ranges::find(words, word.plain, &SearchWord::plain) == words.end();
  if (is_new && words.size() < kMostWords) words.push_back(std::move(word));
}

// Makes one word of a date, however many parts it has. The parts are joined with spaces into one
// phrase, which has_words() takes apart again and needs completely.
SearchWord date_word(const FoundDate& date) {
  const std::vector<QueryWord> parts = cut_query(date.text);
  SearchWord word{parts[0], date.readings};
  if (parts.size() == 1) return word;
  word.typed = date.text;
  word.plain = word.spellings[0][0];
  for (const QueryWord& part : std::span(parts).subspan(1)) word.plain += ' ' + part.spellings[0][0];
  word.spellings = {{word.plain}};
  // Set anew, since these were copied from the first part and must hold for the whole date.
  word.has_gaps = true;
  word.is_single_letter = false;
  return word;
}

constexpr auto kIsDigit = [](char sign) { return '0' <= sign && sign <= '9'; };

// "41260" for "412.6", and "41200" for "412". Empty for what is no number.
std::string in_cents(const QueryWord& word) {
  if (!std::ranges::all_of(word.plain, kIsDigit)) return "";
  std::string digits;
  std::ranges::copy_if(word.typed, std::back_inserter(digits), kIsDigit);
  // Fills up to two decimals. "412.6" has the digits "4126" and a `plain` of "412", so 3 + 2
  // places give "41260". The maximum keeps further decimals from being cut off.
  digits.resize(std::max(digits.size(), word.plain.size() + 2), '0');
  return digits;
}

}  // namespace

// More digits typed than `plain` has means that decimals were typed: five against three for
// "412.60", but three against three for "412".
bool SearchWord::is_amount() const {
  return std::ranges::all_of(plain, kIsDigit) && std::ranges::count_if(typed, kIsDigit) > std::ssize(plain);
}

// Three digits may be the last group of a larger number, as "250" is in "1,250".
bool SearchWord::may_end_amount() const {
  constexpr size_t kGroup = 3;
  return is_amount() || (plain.size() == kGroup && is_number(*this));
}

// Reads the typed text, in which date_word() keeps the whole date, so the year may stand in any
// part of it.
bool SearchWord::has_year() const {
  const auto date = read_date(typed);
  return date && date->year;
}

std::string_view searched_part(std::string_view query) {
  return first_characters(query, kMostCharacters);
}

std::vector<SearchWord> typed_words(std::string_view query) {
  query = searched_part(query);
  std::vector<SearchWord> words;
  // Takes the words between the start of `query` and `end`. Both must point into the same text,
  // which holds because the dates are views of it.
  const auto add_until = [&](const char* end) {
    for (QueryWord& word : cut_query({query.data(), end})) add_word(words, {std::move(word)});
  };
  for (const FoundDate& date : find_dates(query)) {
    add_until(date.text.data());
    add_word(words, date_word(date));
    // The date and what came before it are done, so the next round starts right behind it. This
    // needs the dates in the order of the text.
    query.remove_prefix(date.text.data() + date.text.size() - query.data());
  }
  add_until(query.data() + query.size());
  return words;
}

std::vector<SearchWord> telling_words(const std::vector<SearchWord>& words, const IsKnown& is_known) {
  std::vector<SearchWord> telling;
  // One object for the whole query, so that all its words share the limit of questions.
  KnownWords gapless(is_known);
  for (size_t place = 0; place < words.size(); ++place) {
    const SearchWord& word = words[place];
    // Neighbours are looked up in the full list, before anything is removed. In "412 euro" the
    // currency goes, but "euro" without a number beside it stays.
    const bool is_beside_number = (place > 0 && is_number(words[place - 1])) ||
                                  (place + 1 < words.size() && is_number(words[place + 1]));
    if (is_stop_word(word) || (is_beside_number && is_listed(word.plain, currencies()))) continue;
    if (!word.dates.empty()) {
      add_word(telling, word);
    } else if (word.has_gaps) {
      // Cut anew, so that `plain` and the spellings are those of the noun without its article.
      for (QueryWord& noun : cut_query(without_article(word.typed))) add_word(telling, {std::move(noun)});
    } else {
      for (const std::string& letters : gapless.cut(word.typed)) {
        // Tested again, because a stop word may appear only when the letters are cut.
        if (SearchWord part{cut_query(letters).front()}; !is_stop_word(part))
          add_word(telling, std::move(part));
      }
    }
  }
  // A query of nothing but stop words is searched as it was typed.
  return telling.empty() ? words : telling;
}

// "last year" alone would leave nothing, so then the words stay.
std::vector<SearchWord> without_time_words(const std::vector<SearchWord>& words) {
  std::vector<SearchWord> others = words;
  std::erase_if(others, [](const SearchWord& word) { return is_listed(word.plain, time_words()); });
  return others.empty() ? words : others;
}

// Replaces only the spellings of a compound that is_known does not accept. `plain` keeps the whole
// word, by which add_word() tells duplicates.
std::vector<SearchWord> with_compounds_apart(const std::vector<SearchWord>& words, const IsKnown& is_known,
                                             const IsKnown& is_word) {
  std::vector<SearchWord> apart;
  for (const SearchWord& word : words) {
    const bool may_be_compound = word.has_gaps && word.dates.empty() && !is_known(word);
    SearchWord compound = word;
    if (may_be_compound) {
      if (auto ways = parts_of(word.plain, is_word); !ways.empty()) compound.spellings = std::move(ways);
    }
    add_word(apart, std::move(compound));
  }
  return apart;
}

// Each wanted word needs one of its spellings, and a spelling needs all its phrases, with every
// word of them somewhere in the text. Their order there does not matter. With `may_begin`, "invo"
// is found in "invoice". An empty list is always fulfilled.
bool has_words(std::string_view text, const std::vector<SearchWord>& wanted, bool may_begin) {
  std::vector<std::string> words;
  cut_text(text, [&](std::string_view word, bool) { words.emplace_back(word); });
  const auto has = [&](std::string_view wanted) {
    return std::ranges::any_of(words, [&](const std::string& word) {
      return may_begin ? word.starts_with(wanted) : word == wanted;
    });
  };
  const auto has_phrase = [&](const std::string& phrase) {
    return std::ranges::all_of(split(phrase, ' '), has);
  };
  return std::ranges::all_of(wanted, [&](const SearchWord& word) {
    return std::ranges::any_of(word.spellings,
                               [&](const auto& phrases) { return std::ranges::all_of(phrases, has_phrase); });
  });
}

// True if the amount is in the text only as the end of larger ones. "412.60" becomes "41260",
// which ends the "141260" of "1,412.60". One equal amount anywhere makes it false.
bool has_only_greater_amount(std::string_view text, const SearchWord& word) {
  if (!word.may_end_amount()) return false;
  // Cents are compared only if the query had them. Otherwise `plain` is, so that "250" equals
  // "250.00". What is no number gives an empty text, which matches nothing.
  const auto amount_of = [has_cents = word.is_amount()](const QueryWord& number) {
    const std::string cents = in_cents(number);
    return has_cents || cents.empty() ? cents : number.plain;
  };
  const std::string wanted = amount_of(word);
  bool has_greater = false;
  for (const QueryWord& other : cut_query(text)) {
    const std::string amount = amount_of(other);
    if (amount == wanted) return false;
    has_greater |= amount.ends_with(wanted);
  }
  return has_greater;
}

// Returns the noun without its particle, or an empty view if there is none to take off.
std::string_view without_particle(std::string_view word) {
  for (const auto& [after, particles] : kParticles) {
    const auto all = split(particles, ' ');
    const auto particle =
        std::ranges::find_if(all, [&](std::string_view end) { return word.ends_with(end); });
    if (particle == all.end()) continue;
    const std::string_view noun = word.substr(0, word.size() - particle->size());
    // A copy, because take_last_character() shortens what it is given and `noun` is still needed.
    std::string_view rest = noun;
    const UChar32 last = rest.empty() ? 0 : take_last_character(rest);
    // One syllable is rather the first half of another word: "회의".
    if (rest.empty() || !is_syllable(last)) continue;
    // "원" is 6864 places after the first syllable, which leaves 4 by 28, so it has a last
    // consonant and "병원은" loses "은". "사" is at 5292, which leaves 0, so "의사는" loses "는".
    const bool has_consonant = (last - kFirstSyllable) % kEndings != 0;
    if (after == After::kAny || has_consonant == (after == After::kConsonant)) return noun;
  }
  return {};
}

}  // namespace quorva::search
