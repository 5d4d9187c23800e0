#include "sort/plan/reply_words.h"

#include "base/patterns.h"

namespace quorva {
namespace {

constinit const FixedPattern kWords[] = {
    FixedPattern(R"(^(file ?(id|name)?|name|path|id)$)"),
    FixedPattern(R"(folder|target|dest|director|ordner|ziel|dossier|carpeta|文件夹|資料夾|폴더|)"
                 R"(^((move )?to|into|nach|vers|hacia|new( path)?|suggestion)$)"),
    FixedPattern(R"(categor|kategor|catégor|分[类類]|카테고리|^(group|location|place)( name)?$)"),
    FixedPattern(R"(^(rename.*|(new|neue?r?|nouveau|nuevo|suggested|better|clear(er)?) (file ?|datei)?)"
                 R"((name|title|titel|titre|nom|nombre))$)"),
    FixedPattern(R"(^(title|titel|titre|título|标题|標題|제목)$)"),
    FixedPattern(R"(^(reason|why|explan|grund|begründ|raison|razón|motiv|原因|理由|이유))"),
    FixedPattern(
        R"(^((old|from|von|desde|alt|alter|draft|step ?1|parent|type|kind|note|remark|comment)\b|)"
        R"(current|previous|actual|actuel|before|bisher|existing|original|similar|descri|beschr|说明|說明|説明|설명|описан|açıkla|analys|statisti|content|summary))"
        R"(|alternat|second|possib)"),
    FixedPattern(
        R"(^(none|null|n a|root|hauptordner|same|no folder|current folder|left|keep|kept|leave|reste|keine?r?|)"
        R"(aucun|ningun[oa]|无|無|없음)( files?)?$|)"
        R"(^(stay|left (in place|alone)|leave (in place|alone)|keep in place|remain|skip|ignor|omit|)"
        R"(exclu|un(changed|touched|moved)|bleib|belassen|unverändert|übersprungen|inchangé|restant)|)"
        R"(\b(no change|not? (move|match|applicable|relevant|needed|assigned|action)|don t move|where it is|nicht (versch|zugeord|betroff)|(pas|non) (déplac|concern)|sin cambi|sin mover)|)"
        R"(保留|保持|不[动動]|跳过|略過|그대로|유지)"),
    FixedPattern(
        R"(^(zosta[jw]|pozosta|bez (zmian|změn|zmien|promj)|nie przen|blij[fv]|ongewijz|rimane|rimang|lascia|)"
        R"(invariat|permanece|inalterad|manter|fica\b|(ska )?(stanna|lämna)|oförändr|forbl|bliver|u[ae]ndret|)"
        R"(pysyy|jätä|jää|zůst|zostáva|ponech|marad\b|változatlan|rămâne|neschimb|ostaje|ostavi|kal(sın|ır\b)|)"
        R"(değişmez|остав|оста[её]т|остаются|без изм|залиш|без змін|παραμέν|μένει|tetap\b|giữ nguyên|)"
        R"(そのまま|変更なし|移動しない|يبقى|נשאר|already\b|déjà\b|bereits\b))"),
    FixedPattern(R"(^(action|status|decision|operation|aktion|acción|opération|操作|작업)$)"),
    FixedPattern(R"(correct|korr|corrig|revis|更正|修正|수정)"),
    FixedPattern(
        R"(^(files?( id)?|(new |sub ?)?folders?( ?1)?|director(y|ies)|root|(sorting )?plan|rows|)"
        R"(ordner|dossiers?|carpetas?|文件夹|資料夾|폴더|)"
        R"(items|results?|data|arguments|parameters|input|new name|renames?|children|moves|output|response|why it stays|left in place|)"
        R"(((step|batch|phase) ?)?\d{1,3})$)")};

}  // namespace

bool says(std::string_view key, ReplyWord word) {
  return kWords[static_cast<size_t>(word)]->matches(key);
}

}  // namespace quorva
