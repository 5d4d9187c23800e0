#include "search/index/query_words.h"

#include <algorithm>
#include <span>
#include <utility>

#include "base/characters.h"
#include "base/text.h"

namespace quorva::search {
namespace {

constexpr size_t kMostCharacters = 2000;

// Of other languages without accents, as the index has them. Words that mean something in another of them are
// missing: "war", "son", "todo".
constexpr std::string_view kSearchStopWords[] = {
    "a", "an", "and", "any", "are", "as", "at", "be", "by", "for", "from", "i", "in", "is", "it", "me", "my",
    "of", "on", "or", "our", "that", "the", "their", "them", "there", "these", "this", "to", "was", "were",
    "with", "your", "all", "everything", "find", "get", "give", "list", "locate", "look", "mentioning",
    "mentions", "need", "please", "pull", "search", "see", "show", "want", "where", "which", "attachment",
    "attachments", "doc", "docs", "document", "documents", "file", "files", "folder", "folders", "item",
    "items", "pdf", "stuff",
    // German
    "das", "dem", "den", "der", "des", "die", "ein", "eine", "einem", "einen", "einer", "eines", "und",
    "oder", "am", "auf", "aus", "bei", "fur", "im", "ist", "mit", "nach", "uber", "vom", "von", "zu", "zum",
    "zur", "mein", "meine", "meinem", "meinen", "meiner", "wo", "welche", "alle", "finde", "suche", "zeige",
    "datei", "dateien", "dokument", "dokumente", "ordner",
    // Spanish
    "al", "con", "de", "del", "el", "en", "es", "esta", "este", "la", "las", "lo", "los", "mi", "mis", "para",
    "por", "que", "se", "su", "sus", "un", "una", "y", "donde", "busca", "buscar", "encuentra", "muestra",
    "archivo", "archivos", "carpeta", "carpetas", "documento", "documentos",
    // French
    "au", "aux", "avec", "d", "dans", "du", "est", "et", "l", "le", "les", "ma", "mes", "mon", "ou", "pour",
    "une", "cherche", "montre", "trouve", "dossier", "dossiers", "fichier", "fichiers",
    // Korean
    "내", "제", "좀", "줘", "주세요", "찾아", "찾아줘", "찾아주세요", "보여줘", "어디", "있는", "있어",
    "있어요", "관련", "모든", "파일", "파일들", "문서", "문서들", "폴더",
    // Chinese
    "文件", "文档", "文件夹", "檔案", "資料夾"};

constexpr std::string_view kTimeWords[] = {
    "ago", "autumn", "last", "latest", "month", "months", "newest", "previous", "recent", "recently",
    "spring", "summer", "today", "week", "weeks", "year", "years", "winter", "yesterday",
    // German
    "fruhjahr", "fruhling", "herbst", "sommer", "gestern", "heute", "jahr", "jahren", "jahres", "letzte",
    "letztem", "letzten", "letzter", "letztes", "monat", "monaten", "monats", "neueste", "neuesten",
    "neulich", "vorige", "vorigen", "voriges", "woche", "wochen",
    // Spanish
    "ano", "anos", "anterior", "ayer", "hace", "hoy", "mes", "meses", "pasada", "pasado", "reciente",
    "primavera", "verano", "otono", "invierno", "semana", "semanas", "ultima", "ultimo",
    // French
    "annee", "annees", "automne", "ete", "hiver", "printemps", "ans", "dernier", "derniere", "hier", "mois",
    "recente", "semaine", "semaines",
    // Korean
    "작년", "지난", "지난달", "지난주", "지난해", "어제", "오늘", "올해", "여름", "가을", "겨울", "최근",
    // Chinese
    "去年", "今年", "昨天", "今天", "最近", "上个月", "上個月", "春天", "夏天", "秋天", "冬天", "上周",
    "上週"};

// What stands in front of a Chinese word and tells nothing, and the particle between two words.
constexpr std::string_view kBeforeChinese[] = {"我们的", "我們的", "我的", "关于", "關於", "有关", "有關"};
constexpr std::string_view kBetweenChinese = "的";
constexpr size_t kShortestChinese = 2 * kBetweenChinese.size();  // Two letters: 目的 is one word.

// Which of two particles follows a noun depends on the sound that it ends with.
enum class After : uint8_t { kAny, kConsonant, kVowel };
constexpr std::pair<std::string_view, After> kParticles[] = {
    {"에서", After::kAny},     {"까지", After::kAny},       {"부터", After::kAny},
    {"하고", After::kAny},     {"으로", After::kConsonant}, {"을", After::kConsonant},
    {"은", After::kConsonant}, {"과", After::kConsonant},   {"를", After::kVowel},
    {"는", After::kVowel},     {"가", After::kVowel},       {"와", After::kVowel},
    {"의", After::kAny},       {"에", After::kAny},         {"도", After::kAny},
    {"로", After::kAny}};

constexpr UChar32 kFirstSyllable = 0xAC00;
constexpr UChar32 kLastSyllable = 0xD7A3;
constexpr int kEndings = 28;  // Of each syllable that begins alike; the first has no last consonant.

bool is_syllable(UChar32 character) {
  return character >= kFirstSyllable && character <= kLastSyllable;
}

bool is_listed(std::string_view word, std::span<const std::string_view> list) {
  const auto has = [&](std::string_view word) { return std::ranges::find(list, word) != list.end(); };
  return has(word) || has(without_particle(word));
}

}  // namespace

std::string_view searched_part(std::string_view query) {
  return first_characters(query, kMostCharacters);
}

std::vector<std::string> unique_query_tokens(std::string_view text) {
  std::vector<std::string> tokens;
  for (const std::string_view word : words(searched_part(text))) {
    std::string token = to_lower(word);
    if (std::ranges::find(tokens, token) == tokens.end()) tokens.push_back(std::move(token));
  }
  return tokens;
}

bool is_stop_word(std::string_view word) {
  return is_listed(word, kSearchStopWords);
}

bool is_time_word(std::string_view word) {
  return is_listed(word, kTimeWords);
}

std::string_view without_particle(std::string_view word) {
  for (const auto& [particle, after] : kParticles) {
    if (!word.ends_with(particle)) continue;
    const std::string_view noun = word.substr(0, word.size() - particle.size());
    std::string_view rest = noun;
    const UChar32 last = rest.empty() ? 0 : take_last_character(rest);
    // One syllable is rather the first half of another word: "회의".
    if (rest.empty() || !is_syllable(last)) continue;
    const bool has_consonant = (last - kFirstSyllable) % kEndings != 0;
    if (after == After::kAny || has_consonant == (after == After::kConsonant)) return noun;
  }
  return {};
}

std::vector<std::string_view> words_around_particles(std::string_view text) {
  for (const std::string_view start : kBeforeChinese) {
    if (text.starts_with(start) && text.size() > start.size()) text.remove_prefix(start.size());
  }
  std::vector<std::string_view> words;
  size_t begin = 0;
  for (size_t place = 0; (place = text.find(kBetweenChinese, place)) != text.npos;) {
    const size_t next = place + kBetweenChinese.size();
    if (place - begin >= kShortestChinese && text.size() - next >= kShortestChinese) {
      words.push_back(text.substr(begin, place - begin));
      begin = next;
    }
    place = next;
  }
  words.push_back(text.substr(begin));
  return words;
}

std::vector<std::string> drop_stopwords(std::vector<std::string> words) {
  std::erase_if(words, is_stop_word);
  return words;
}

}  // namespace quorva::search
