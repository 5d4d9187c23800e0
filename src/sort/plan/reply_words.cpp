/*
 * Judges the keys and short remarks of a model's reply by their words, in several languages. A key
 * is matched against one pattern for each ReplyWord. A text is cut into words, each is looked up
 * in a table made from kLanguages, and the bits found are joined into one number. all_in gives
 * that number with kSaysMore for words that aren't known, while parts_in gives nothing at all once
 * there is one such word. The public functions differ in which of the two they ask, and in the
 * bits they want or refuse. The table is built once, at the first question.
 */
#include "sort/plan/reply_words.h"

#include <algorithm>
#include <string>
#include <unordered_map>

#include "base/characters.h"
#include "base/composed.h"
#include "base/patterns.h"
#include "base/text.h"
#include "llm/protocol/reply.h"

namespace quorva {
namespace {

// Indexed by the value of ReplyWord, so the patterns must stand in the order of the enum, one for
// each. Short words such as "to" or "new" are bound to the whole key, or they would be found
// within "total" or "renewal"; longer stems such as "folder" may stand anywhere in it.
constinit const FixedPattern kWords[] = {
    FixedPattern(
        R"(^(file ?(id|name)?|name|path|id|datei(name)?|fichier|archivo|文件|檔案|파일|document|source|from)$)"),
    FixedPattern(R"(folder|target|dest|director|ordner|ziel|dossier|carpeta|cartell|文件夹|資料夾|폴더|)"
                 R"(^((move )?to|into|nach|vers|hacia|(new )?path|new|suggestion)$)"),
    FixedPattern(
        R"(categor|kategor|catégor|分[类類]|카테고리|^(groupe?|gruppe|gruppo|grupo|location|place)( name)?$)"),
    FixedPattern(R"(^(rename.*|(new|neue?r?|nouveau|nuevo|suggested|better|clear(er)?) (file ?|datei)?)"
                 R"((name|title|titel|titre|nom|nombre))$)"),
    FixedPattern(R"(^(title|titel|titre|título|标题|標題|제목)$)"),
    FixedPattern(
        R"(^(reason|why|explan|purpose|warum|grund|begründ|zweck|pourquoi|raison|por ?qu|razón|perch|motiv|原因|理由|为什么|為什麼|왜|이유|)"
        R"((note|remark|comment|nota)\b|hinweis|opmerk|bemerk|anmerk|remarque|coment|comment|备注|備註|비고))"),
    FixedPattern(
        R"(^((old|from|von|desde|alt|alter|draft|step ?1|parent|type|kind)\b|)"
        R"(current|previous|actual|actuel|before|bisher|existing|original|similar|descri|beschr|说明|說明|説明|설명|описан|açıkla|analys|statisti|content|summary))"
        R"(|alternat|second(?! (look|pass|thought))|possib)"),
    FixedPattern(
        R"(^(op|actie|action|status|handling|treatment|decision|operation|aktion|umgang|entscheidung|acción|estado|decisión|)"
        R"(opération|statut|état|décision|azione|stato|decisione|操作|处理|處理|状态|狀態|작업|처리|상태)$)"),
    FixedPattern(R"(corre[ctz]|korr|corrig|revis|änder|update|actuali|aggiorn|modif|更正|修正|更新|수정)"),
    FixedPattern(
        R"(^(directly|direkt|directement|directamente|direttamente|直接|직접)|)"
        R"(^(files?( id)?|dateien|fichiers|archivos|bestanden|文件|檔案|파일|(new |sub ?)?folders?( ?1)?|director(y|ies)|root|(sorting )?plan|rows|)"
        R"(ordner|dossiers?|carpetas?|文件夹|資料夾|폴더|)"
        R"(items|results?|data|arguments|parameters|input|new name|renames?|children|moves|output|response|why it stays|left in place|)"
        R"(((step|batch|phase) ?)?\d{1,3})$)")};

// Helping words may come before the verb in any number, so "should be moved" counts like "move".
// The end is left open for what follows.
constinit const FixedPattern kMoves(
    R"(^((should|to|will|needs|is|be) )*(mov(e|ed|ing)|relocat|match|relevant|applicable|verschieb|verschoben|déplac|mover|移动|移動|이동))");

// Bound at both ends: "no" is an answer, "no clear topic" isn't.
constinit const FixedPattern kNo("^(false|no|nein|non|否|不|아니요?)$");

// "The notes stay where they are", "nicht verschieben"; but neither "no clear topic" nor "unchanged", which
// may be about a plan.
constinit const FixedPattern kLeaves(
    R"(\b(leave|left|stay|remain).* (where|in place|here|alone|untouched|as is)( |$)|)"
    R"(\b(bleib|lass|blij|laten).* (wo|hier|liegen|liggen)( |$)|liegen lassen|)"
    R"(\b(laiss|rest|riman|lasci|qued|dej).* (en place|où|ici|dove|qui|donde|en su|aquí)( |$)|)"
    R"(\b(not|don t) (be )?(move|touch)|\b(nicht|pas|no|non) (anfassen|verschieb|déplac|touch|toca|mov|spost)|)"
    R"(原[位地处處]|不[动動移]|그대로)");

// "leave it here", "nicht verschieben", "留在原处": there are countless ways to say that a file stays, but
// they have the same few parts. "keep*" stands for all that begins so, and "=안" only for a
// whole word. Accents are left out.
struct Language {
  // Each list becomes one bit of Part, and a word may stand in several: "stay" is in stays and in
  // here, so it says both. The words in others decide nothing, but they must be known, or a single
  // "the" would make a whole remark count as unknown.
  std::string_view stays, unsure, headings, here, others;
};
// All languages go into one table, and a word gets the bits of each list that has it: "es" is
// kSaysHere from the German and kSaysLittle from the Spanish, together 24. Entries are single
// words without accents, since the text loses its accents before it is looked up. A stem with "*"
// needs at least four bytes before the star, as in_word tries no shorter ones.
constexpr Language kLanguages[] = {
    {R"(none null no not never leave leaves leaving left keep keeps keeping kept stay stays staying
         remain remains remaining nothing nowhere unchanged unmoved untouched skip* ignore* omit*
         exclude* delete deleted discard* already cannot)",
     R"(same root unclear unsure uncertain* unknown undecided undetermined maybe perhaps possibly tbd
         tba tbc ask decided decision undecidable needs wait verify confirm clarify ambiguous)",
     R"(file files entries folder folders subfolder* director* plan sorted sorting result* proposal* proposed
         suggest* structure* categor* group* list* overview topic* theme* type* step* batch* phase*
         confidence certainty priority certain sure high medium low move moves moved go goes assign*
         organi*)",
     R"(none null know no not never nothing nowhere stay stays ask tbd tba tbc maybe perhaps possibly staying remain remains
         remaining unchanged unmoved untouched here place* position move moves moved change* same root
         touch* n is it alone)",
     R"(rest later pending check review the a an in at on to of for by with its are be as this that
         there where now yet just current* original right correct own user me you your my i we please
         if or and do does ca wo can clear tell should could would may need* more info* any all
         location level action* require* relevant applicable decide* determine* match* fit fits
         suitable they them these asked requested said told target new exist* documents part moving manual* input one anywhere anything into put)"},
    {R"(lassen lass lasst gelassen liegen liegenlassen bleib* belassen behalten unverandert* kein*
         nicht nichts nirgends* nirgendwo ohne loschen geloscht* ubersp* ignorieren ignoriert* schon
         bereits hauptordner)",
     R"(unklar* unsicher* unbekannt* unentschieden unbestimmt* ungewiss* vielleicht entscheiden
         entscheidung weiss weiß fragen nachfragen ruckfrage* prufen uberprufen klaren)",
     R"(datei dateien eintrag* ordner unterordner verzeichnis* vorschlag vorschlage sortier* ergebnis* struktur*
         kategorie* gruppe* liste* ubersicht* thema themen schritt* hohe niedrige* sicher sichere
         sicherheit zuordnung* aufteilung* einteilung* verschieben verschoben)",
     R"(bleib* unverandert* nirgends* liegen kein* nicht nichts nachfragen vielleicht liegenlassen belassen hier ort
         stelle platz verschieben verschoben bewegen anfassen andern anderung* gleich* hauptordner so
         es)",
     R"(rest restliche* spater der die das den dem des ein eine* im am auf zu zum zur sie ist sind wird
         werden soll wie da dort wo jetzt aktuell* bisherig* richtig* selb* bitte benutzer* nutzer*
         muss noch mehr geandert zugeordnet zuzuordnen betroffen notig bestimmen passt und oder von mit
         mir nach mein* fur passend* eindeutig* art neu neue* bestehende* vorhandene* dokumente
         mittlere* teil)"},
    {R"(laisser laisse laissez garder garde gardez reste rester restent restant* conserver conserve
         maintenir pas non aucun aucune rien inchange* sans supprimer ignorer ignore* deja racine)",
     R"(incertain* inconnu* indetermine* indecis* doute* demander verifier voir sais definir determiner
         decider confirmer preciser tard peut)",
     R"(fichier* elements theme themes dossier* proposition* classement resultat* categorie* groupe* etape* confiance surs
         deplacer deplace*)",
     R"(rester restent inchange* aucun pas rien demander determiner peut aucune ici endroit emplacement deplacer
         deplace* bouge* toucher changement* racine tel telle quel)",
     R"(le la les l un une des du de d en dans au aux avec sur ce cet cette est sont comme ou et
         utilisateur actuel* bon bonne meme plus changer modifi* concerne* classer besoin faire adapte*
         je s il elle qu que y ils elles ne c se sera etre pour par mon ma mes vous origine haute moyenne faible
         nouveau* nouvelle* existant* sous)"},
    {R"(dejar deja dejalo dejarlo dejado queda quedan quedar quedarse mantener mantiene conservar
         permanece* sin ningun ninguno ninguna nada eliminar borrar omitir omitido* ignorar ignorado*
         ya igual raiz)",
     R"(incierto* dudoso* desconocido* indefinido* indeterminado* preguntar consultar revisar decidir
         verificar aclarar luego despues quiza quizas tarde vez)",
     R"(archivo* elementos entradas carpeta* subcarpeta* propuesta* resultado* estructura* categoria* grupo* tema* tipo*
         paso* confianza seguro* mover movido* clasificacion organizacion)",
     R"(queda quedan quedar quedarse permanece* ninguno ningun preguntar quiza quizas ninguna nada aqui sitio
         lugar ubicacion mover cambio* tocar mismo misma igual raiz tal asi)",
     R"(resto pendiente el los las lo del al su es esta estan este esto ahi donde usuario mi por para o
         mas cambiar accion clasificar con hay como adecuad* encaja hacer requiere* necesita* alta
         media baja nuevo* nueva* existente* documentos parte)"},
    {R"(lasciare lascia lasciato lasciati resta restano restare rimane rimangono rimanere mantenere
         conservare non nessun nessuno nessuna niente invariat* senza eliminare cancellare saltare
         ignorare ignorat* gia radice)",
     R"(incert* sconosciut* dubbio indefinit* indeterminat* chiedere verificare controllare decidere
         definire confermare chiarire dopo forse tardi)",
     R"(argomenti argomento cartell* sottocartell* proposta proposte risultat* struttura* categori*
         gruppo gruppi elenco temi tipi fiducia sicuro sicuri spostare spostat* organizzazione elementi)",
     R"(resta restano restare rimane rimangono rimanere invariat* nessuno non nessun chiedere forse nessuna niente
         qui qua posto posizione spostare toccare modific* stess* radice cosi)",
     R"(e lo gli uno di della dei nel nella alla da si sono com li dove attual* giust* utente che adatt*
         fare so all dov piu serve azione bassa nuov* esistent* documenti piano)"},
    {R"(不 未 无 無 没 沒 勿 别 別 留 保持 保留 原位 原地 原处 原處 原样 原樣 仍 已 跳过 跳過 略过 略過 忽略 删除 刪除 删掉 刪掉 排除 根目录 根目錄)",
     R"(待 不确定 不確定 不清楚 不明 未知 问 問 询问 詢問 确认 確認 稍后 稍後 以后 以後 再说 再說 可能 也许 也許 暂 暫 决定 決定 放着 放著)",
     R"(文件 文件夹 檔案 資料夾 目录 目錄 方案 计划 計劃 建议 建議 整理 结果 結果 分类 分類 类别 類別 结构 結構 列表 清单 清單 主题 主題 类型 類型 步骤 步驟 置信度 确定
         確定 移动 移動)",
     R"(原位 原地 原处 原處 原样 原樣 位置 不 没 沒 问 問 询问 詢問 可能 也许 也許 再说 再說 移动 移動 动 動 变 變 变更 變更 改变 改變 这里 這裡 根目录 根目錄)",
     R"(未分类 未分類 其余 其餘 剩余 剩餘 在 的 原 原来 原來 处 處 地方 改 更改 需要 需 要 用 须 当前 當前 目前 现在 現在 此 放 让 讓 请 請 用户 用戶 使用者 着 著
         知道 清楚 判断 判斷 归类 歸類 合适 合適 匹配 任何 操作 维持 維持 再 时 時 先 处理 處理 能 可以 法 可 到 有 是 于 於 您 你 我 作 定 明 识别 識別 高 低
         新 现有 現有)"},
    {R"(그대로 유지 제자리 =안 =마 않 없 보류 남기 남김 남겨 남은 둠 두기 두세요 놔두 건너 제외 삭제 지우 지워 무시 루트)",
     R"(미정 미확인 확인 나중 모름 모르 문의 물어 불명 불확실 불분명 애매 아마)",
     R"(파일 폴더 계획 제안 정리 결과 분류 카테고리 구조 목록 주제 테마 유형 단계 신뢰도 확실 이동)",
     R"(그대로 제자리 여기 모름 모르 없 문의 물어 아마 자리 위치 이동 옮기 옮김 건드리 변경 루트)",
     R"(나머지 그냥 어요 아요 해요 중 잘 겠 하 함 한 할 합 해 해야 됨 된 되 음 기 지 고 게 을 를 은 는 이 가 의 에 에게 로 으로 에서 도 세요 주세요 요 있 곳
         것 현재 원래 상태 필요 사용자 보기 결정 다 니다 습니다 임 적합 맞 알 수 때 새 기존 높음 낮음 뛰)"},
};

// Of other languages a few words are known, and what follows them isn't.
constinit const FixedPattern kStaysElsewhere(
    R"(^(zosta[jw]|pozosta|bez (zmian|zmen|zmien|promj)|nie przen|blij[fv]|laten\b|ongewijz|permanece|inalterad|manter|)"
    R"(fica[mr]?\b|(ska )?(stanna|lamna)|oforandr|forbl|bliver|u[ae]ndret|pysyy|jata|jaa|zust|ponech|marad\b|valtozatlan|)"
    R"(ramane|neschimb|ostaje|ostavi|kal(sın|sin|ır\b)|degismez|остав|оста[её]т|остаются|без изм|залиш|без змін|παραμεν|)"
    R"(μενει|tetap\b|giu nguyen)|そのまま|変更なし|移動しない|يبقى|נשאר)");

// Bits that are joined with |, so each value must stay a power of two.
enum Part {
  kNoPart = 0,
  kSaysStays = 1,
  kSaysUnsure = 2,
  kSaysHeading = 4,
  kSaysHere = 8,
  kSaysLittle = 16,
  // Never stands in the table; only in() sets it, for a word that can't be explained.
  kSaysMore = 32
};

// Looks words up in two ways: in_word takes a word whole or by its stem, and in_words cuts it into
// known pieces where the script has few blanks or none.
class Parts {
 public:
  Parts() {
    for (const Language& language : kLanguages) {
      add(language.stays, kSaysStays);
      add(language.unsure, kSaysUnsure);
      add(language.headings, kSaysHeading);
      add(language.here, kSaysHere);
      add(language.others, kSaysLittle);
    }
  }

  // All that its parts say, with kSaysMore where it has other words.
  int in(std::string_view text) const {
    int found = kNoPart;
    std::string written(text);
    // The curly apostrophe has three bytes in UTF-8, hence the 3. It must become a plain one
    // first, or the next step wouldn't find "n’t".
    for (size_t at; (at = written.find("’")) != written.npos;) written.replace(at, 3, "'");
    // "don't" becomes "do not", "can't" becomes "ca not" and "won't" becomes "wo not", which is
    // why "ca" and "wo" are among the English words.
    for (size_t at; (at = written.find("n't")) != written.npos;) written.replace(at, 3, " not");
    const std::string key = composed(without_accents(reply_key(written)));
    for (const std::string_view word : split(key, ' ')) {
      const int alone = in_word(word);
      // The whole word goes first; it is cut into pieces only where it says nothing as it stands.
      const int said = alone ? alone : in_words(word);
      // One unknown word adds kSaysMore but doesn't end the loop, so that all_in can still tell
      // what the other words say.
      found |= said == kNoPart ? kSaysMore : said;
    }
    return found;
  }

 private:
  void add(std::string_view words, Part part) {
    // The raw strings hold line breaks and the indent of the source. Without the split into lines
    // and the trim, these would end up in the words.
    for (const std::string_view line : split(words, '\n'))
      for (const std::string_view word : split(trim(line), ' ')) parts_[std::string(word)] |= part;
  }
  int find(std::string_view part) const {
    const auto known = parts_.find(std::string(part));
    return known == parts_.end() ? kNoPart : known->second;
  }
  int in_word(std::string_view word) const {
    // Numbers of one or two digits say little, as in "step 3". A year such as "2024" is too long
    // for this and stays an unknown word, so it can still be a name. An empty word passes here
    // too, and so never reaches in_words, which reads the first byte.
    if (word.size() < 3 && word.find_first_not_of("0123456789") == word.npos) return kSaysLittle;
    // "=" marks entries for a whole word. in_words never asks for them, so "안" isn't taken for a
    // piece at the start of a longer word.
    int said = find(word) | find("=" + std::string(word));
    // The longest stem wins, and only if the exact word isn't known. "folders" has an entry of its
    // own, while "subfolders" is shortened by one letter and found as "subfolder*".
    for (size_t length = word.size(); length > 3 && said == kNoPart; --length)
      said = find(std::string(word.substr(0, length)) + "*");
    return said;
  }
  // Chinese has no blanks, and Korean few.
  int in_words(std::string_view words) const {
    // Needed for what is left after a cut: "步骤1" is "步骤" with kSaysHeading and then "1" with
    // kSaysLittle.
    if (words.size() < 3 && words.find_first_not_of("0123456789") == words.npos) return kSaysLittle;
    // Words that begin with an ASCII letter aren't cut, or "nota" would pass for "not" and "a".
    if (static_cast<unsigned char>(words.front()) < 0x80) return kNoPart;
    constexpr size_t kLongestPart = 15;  // Bytes.
    // Tries the longest piece first, and a shorter one if the rest can't be explained. Lengths go
    // down by bytes, but entries are whole characters, so a piece that is found never ends inside
    // one. "不移动" has no entry; "不" gives 9 and the rest "移动" gives 12, together 13: stays, heading
    // and here.
    for (size_t length = std::min(words.size(), kLongestPart); length > 0; --length) {
      const int said = find(words.substr(0, length));
      if (said == kNoPart) continue;
      if (length == words.size()) return said;
      if (const int more = in_words(words.substr(length))) return said | more;
    }
    // Pieces count only if they cover the word to its end; a known beginning alone says nothing.
    return kNoPart;
  }

  // From an entry, with its "*" or "=", to the joined bits of all lists that have it.
  std::unordered_map<std::string, int> parts_;
};

// A text of more than 100 bytes is taken for prose and gives kNoPart, not kSaysMore. For Chinese
// or Korean that is about 33 characters. The limit also bounds the work of in_words, which may try
// many cuts.
int all_in(std::string_view text) {
  static const Parts parts;
  constexpr size_t kLongestRemark = 100;
  return text.size() > kLongestRemark ? kNoPart : parts.in(text);
}

// "Keep" gives kSaysStays, but "Keep receipts" gives kNoPart, since "receipts" is unknown and the
// whole may be the name of a folder.
int parts_in(std::string_view text) {
  const int said = all_in(text);
  return said & kSaysMore ? kNoPart : said;
}

}  // namespace

// The wide test: one word that stays or is unsure is enough, so a lone "Keep" counts here though
// says_left_here refuses it.
bool says_it_stays(std::string_view text) {
  return says_left_here(text) || (parts_in(text) & (kSaysStays | kSaysUnsure)) != 0;
}

bool says_left_here(std::string_view text) {
  const int said = parts_in(text);
  // A remark rather than a name: it has a word of place or the like, or at least two blanks. "keep
  // for review" has none of the here words, but its two blanks make it a phrase.
  const bool is_phrase = (said & kSaysHere) != 0 || std::ranges::count(trim(text), ' ') > 1;
  const bool says_so = is_phrase && (said & (kSaysStays | kSaysUnsure)) != 0;
  // "n a" needs its own test, because "n" and "a" by themselves say neither that a file stays nor
  // that anything is unsure. The pattern of the other languages sees the text itself, so neither
  // the limit of length nor unknown words stop it.
  return says_so || reply_key(text) == "n a" ||
         kStaysElsewhere->matches(composed(without_accents(reply_key(text))));
}

// Unsure words don't count here: "Unknown date" is false, though "Unknown" alone passes
// says_it_stays.
bool may_say_it_stays(std::string_view text) {
  return (all_in(text) & kSaysStays) != 0;
}

// The key must come as reply_key() makes it, while the other text is brought into that form here.
bool says_stay(std::string_view key, std::string_view said) {
  const std::string text = reply_key(said);
  const bool is_action = says(key, ReplyWord::kAction) || key == "type";
  // A reason must name the staying outright, as kLeaves has it. For an action a bare word will do:
  // "unclear" as the action means that the file stays, but as the reason it only explains
  // something.
  if (is_action || says(key, ReplyWord::kReason))
    return kLeaves->matches(text) || (is_action && says_it_stays(said));
  // Either a key about moving is denied, or a key about staying is affirmed. {"unclear": true} is
  // left out, since doubt about a file doesn't yet say what becomes of it.
  return (kMoves->matches(key) && kNo->matches(text)) ||
         (text == "true" && says_it_stays(key) && !says_unsure(key));
}

// The mask holds both bits, so a text that also has a word for staying is not unsure but decided.
bool says_unsure(std::string_view text) {
  return (parts_in(text) & (kSaysStays | kSaysUnsure)) == kSaysUnsure;
}

bool is_heading(std::string_view text) {
  const int said = parts_in(text);
  // Unsure words may stand over a list too, but any word for staying rules out the first test:
  // "folder structure" is a heading, "leave folders" isn't. Keys of kFrame count in any case,
  // among them bare numbers of up to three digits.
  return ((said & (kSaysHeading | kSaysUnsure)) != 0 && (said & kSaysStays) == 0) ||
         says(reply_key(text), ReplyWord::kFrame);
}

// Unlike is_heading, it allows unknown words and isn't put off by words for staying, so it is only
// a hint.
bool may_be_heading(std::string_view text) {
  return (all_in(text) & kSaysHeading) != 0;
}

// False also for a text over the limit of all_in, even if all its words are small.
bool has_only_small_words(std::string_view text) {
  return parts_in(text) != kNoPart;
}

// Only the first character is looked at. Scripts without case, such as Chinese, are never small.
bool is_small(std::string_view text) {
  return !text.empty() && u_islower(take_character(text));
}

// A key can fit several words: "path" is both kFile and kFolder. Callers must therefore ask in the
// order that they prefer.
bool says(std::string_view key, ReplyWord word) {
  return kWords[static_cast<size_t>(word)]->matches(key);
}

}  // namespace quorva
