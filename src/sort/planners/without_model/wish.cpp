/*
 * Reads a sorting request without a language model and answers the grouping it asks for, or
 * nothing when its words go beyond the lists below. read_wish() accepts the default prompts as
 * they stand, refuses long texts, and otherwise lower-cases the text and cuts out the folder's
 * name. read_in_any_language() then tries one language after another, each as a Sentence of
 * patterns built from a row of kWords. Last, last_dates() goes through the lines from the end, so
 * that a later line decides about the dates.
 */
#include "sort/planners/without_model/wish.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <string>
#include <vector>

#include "base/patterns.h"
#include "base/text.h"

namespace quorva::without_model {
namespace {

// What pages ask for when the person has said nothing.
constexpr std::string_view kDefaultPrompts[] = {
    "Organize these files logically",
    "Organize these files by type and purpose",
    "Organize these files into a clean, logical folder structure based on their names and types. Use "
    "meaningful categories like Financial, Legal, Medical, Receipts, etc.",
};

// All words that such a sentence may have, in one language. Each list is a part of a regular expression.
struct Words {
  const char* plain;  // "Sort these files": they ask for nothing in particular.
  const char*
      linking;  // Only beside one of those below. "Put all files into one folder" is a wish of its own.
  const char* type;
  const char* date;
  const char* year;
  const char* month;
  // False in the Chinese and Korean rows, where listed words touch one another. The patterns then
  // go without \b, which finds no boundary between two adjoining letters.
  bool has_spaces = true;
};
// Entries are in lower case because the text is lower-cased before matching. Where has_spaces is
// false, a longer word has to stand before one that it begins with: if 文件 were taken out of 文件夹,
// the 夹 would fit nothing, and only() doesn't go back.
constexpr Words kWords[] = {
    {"files in|into "
     "folders|please|can|could|you|help|me|sort|organi[sz]e|group|arrange|clean|tidy|up|desktop|everything|"
     "all|of|it|them|my|"
     "the|these|this|their|"
     "its|files?|and|also|with|includ(?:e|es|ing)|(?:sub[- ]?)?(?:folders?|director(?:y|ies))",
     "put|order|sorted|into|in|to|by|according|based|on|each|per|an?|one|for|created|creation"
     "|modified|modification|taken|instead|rather|now|again",
     "types?|kinds?|formats?|extensions?", "dates?|time", "years?", "months?"},
    {"dateien (?:in|im|aus|auf)|in ordner|bitte|kannst|können|du|sie|mir|sortier(?:e|en)?|ordnen?|ordnung(?: "
     "in)?|bring(?:e|en)?|gruppier(?:e|en)?|(?:auf)?räume?n?|auf|schreibtisch|alles?|meinen?|die|diesen?|den|"
     "das|dateien|und|auch"
     "|mit|samt|inklusive|einschließlich|(?:unter)?(?:ordnern?|verzeichnisse?n?)",
     "sortiert|nach|je|pro|in|im|de[rm]|ihre[mr]?|jeweils|eine[nrm]?|lieber|stattdessen|doch|jetzt|mal|noch|"
     "einmal|neu",
     "(?:datei)?(?:typ|typen|art|arten|formate?|endung|endungen)", "datum|zeit", "jahr|jahre|jahren",
     "monat|monate|monaten"},
    {"(?:archivos|carpeta) (?:en|de)|en carpetas|por favor|gracias|puedes?|podr[ií]as?|quiero|ay[uú]dame a"
     "|(?:ord[eé]n|organ[ií]z|clasif[ií]c|agr[uú]p|l[ií]mpi)a(?:r|me)?(?:l[ao]s?)?|reco[gj][ea]r?"
     "|pon(?:er)? orden en|me|escritorio|tod[oa]s?|esto|mis?|los|las|el|la|est[oae]s?|archivos?|ficheros?"
     "|cosas|(?:sub)?carpetas?|incluy(?:e|endo)|con|y",
     "por|en|según|su|de|mejor|ahora|lugar|otra|vez|una|cada|para|haz|crea|creación|modificación",
     "tipos?|formatos?|extensi(?:ón|ones)", "fechas?", "años?", "mes|meses"},
    {"fichiers (?:dans|de|du)|dans des dossiers|peux-tu|pouvez-vous|me|s['’]il (?:te|vous) "
     "pla[iî]t|svp|stp|bureau|tri(?:e|er|ez)|class(?:e|er|ez)|organis(?:e|er|ez)|rang(?:e|er|ez)"
     "|regroup(?:e|er|ez)|moi|ça|tout|tous|toutes?|mon|ma|mes"
     "|les?|la|ces?|fichiers?|(?:sous-)?dossiers?|y compris|avec|et",
     "dans|en|par|selon|leurs?|de|des|un|chaque|pour|création|modification|plutôt|maintenant|à|place",
     "types?|formats?|extensions?", "dates?", "années?|ans?", "mois"},
    {"桌面|请|請|麻烦|麻煩|谢谢|謝謝|帮忙|幫忙|帮|幫|可不可以|能不能|可以|能|你|您|把|将|將|整理|收拾|清理|"
     "排序"
     "|分类|分類|归类|歸類|所有|全部|我的|我|这些|這些|的|里面|裡面|里|裡|并|並|和|与|與|都|好|一下|吗|嗎|"
     "包括|包含|给|給|进行|進行|[太好很][乱亂]|了|啊|理一理|清一?下|归整|收纳|收納|分[个個][类類]|分门别类|"
     "归档|歸檔"
     "|子?(?:文件夹|資料夾|目录|目錄)|文件|檔案",
     "按照?|依照?|照|根据|根據|用|分成?|放?到不同|分开放?|分開放?|到|中|每[种種个個]?|(?<=[年月型类類])[建放]"
     "?一[个個]|创建|修改|改(?:为|為|成|用)?|换成|換成|比较好|比較好|还是|還是|重新|吧",
     "类型|類型|种类|種類|类别|類別|格式|扩展名|后缀名?|副檔名", "日期|时间|時間", "年份?", "月份?", false},
    {"바탕|화면|모든|내|이|을|를|정리|분류|정렬|해|줘|주세요|하세요|하기|와|과|포함|하위|폴더|파일",
     "별로|별|으로|로|에|따라|기준|대신|다시", "유형|종류|형식|확장자", "날짜", "연도|년도", "월", false},
};

// The patterns of one language. plain and whole cover the text from end to end, so a single
// unknown word makes them fail; the other four look for a word anywhere in it.
struct Sentence {
  Pattern plain, whole, type, date, year, month;

  explicit Sentence(const Words& words)
      : plain(only({words.plain}, words)),
        whole(only({words.plain, words.linking, words.type, words.date, words.year, words.month}, words)),
        type(any(words.type, words)),
        date(any(words.date, words)),
        year(any(words.year, words)),
        month(any(words.month, words)) {}

  // The finest date wins: "by type, year and month" gives types with months.
  std::optional<Grouping> read(std::string_view prompt) const {
    if (plain.matches(prompt)) return Grouping();
    if (!whole.matches(prompt)) return std::nullopt;
    const bool by_type = type.matches(prompt);
    if (month.matches(prompt)) return Grouping{by_type, Dates::kMonths};
    if (year.matches(prompt)) return Grouping{by_type, Dates::kYears};
    if (date.matches(prompt)) return Grouping{by_type, by_type ? Dates::kYears : Dates::kMonthsWhereMany};
    // "Put all files into one folder" ends here: each word is known, but none names a type or a
    // date, so the answer is nothing rather than a guess.
    return by_type ? std::optional(Grouping{true, Dates::kNone}) : std::nullopt;
  }

 private:
  static std::string any(std::string_view alternatives, const Words& words) {
    return words.has_spaces ? fmt::format(R"(\b(?:{})\b)", alternatives)
                            : fmt::format("(?:{})", alternatives);
  }
  // The possessive *+ keeps what each round has taken, so a text that doesn't fit fails without
  // trying other ways to split it. Zero rounds are enough, so an empty text counts as plain.
  static std::string only(std::vector<const char*> lists, const Words& words) {
    return fmt::format(R"(^(?:{}|[\s\p{{P}}])*+$)", any(fmt::format("{}", fmt::join(lists, "|")), words));
  }
};

// Also when its whole path is given: "sort /home/ann/Work".
std::string without_folder(std::string prompt, std::string_view folder) {
  const std::string name = to_lower(folder);
  const size_t place = name.empty() ? std::string::npos : prompt.find(name);
  if (place == std::string::npos) return prompt;
  size_t begin = place;
  if (place > 0 && prompt[place - 1] == '/') {
    // In "sort /data/work by type" the name is found at 11, after a slash. The last blank before
    // it is at 4, so the cut begins at 5 and takes the whole path.
    const size_t path = prompt.find_last_of(" \n\t", prompt.find_last_of("/", place - 1));
    begin = path == std::string::npos ? 0 : path + 1;
  }
  return prompt.replace(begin, place + name.size() - begin, " ");
}

std::optional<Grouping> read_in_any_language(std::string_view text) {
  static const std::vector<Sentence> sentences(std::begin(kWords), std::end(kWords));
  for (const Sentence& sentence : sentences) {
    if (const auto grouping = sentence.read(text)) return grouping;
  }
  return std::nullopt;
}

// Each line is a wish that changes those before it: "by month", and then "by year instead".
Dates last_dates(std::string_view text, const Grouping& all) {
  const std::vector<std::string_view> lines = split(text, '\n');
  for (auto line = lines.rbegin(); line != lines.rend(); ++line) {
    const auto wish = read_in_any_language(*line);
    // This relies on the order in which Dates is declared: whatever a line can name comes after
    // kWhereMany.
    if (!wish || wish->dates <= Dates::kWhereMany) continue;  // It names no date.
    // With "by type" and then "by date", the second line alone means kMonthsWhereMany. As the
    // whole text goes by type, it becomes kYears, just as in read().
    return all.by_type && wish->dates == Dates::kMonthsWhereMany ? Dates::kYears : wish->dates;
  }
  return all.dates;
}

}  // namespace

std::optional<Grouping> read_wish(std::string_view prompt, std::string_view sorted_folder) {
  constexpr size_t kLongest = 300;  // Bytes. Whoever writes more has more to say.
  prompt = trim(prompt);
  // This has to come before the word lists, which would refuse these prompts: "logically" and
  // "purpose" are in none of them.
  if (std::ranges::count(kDefaultPrompts, prompt)) return Grouping();
  if (prompt.size() > kLongest) return std::nullopt;
  const std::string text = without_folder(to_lower(prompt), sorted_folder);
  auto grouping = read_in_any_language(text);
  // For "by month" and then "by year instead", the text as a whole gives months, the finer date;
  // the last line turns that into years.
  if (grouping) grouping->dates = last_dates(text, *grouping);
  return grouping;
}

}  // namespace quorva::without_model
