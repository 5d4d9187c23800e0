// Whether words claim that files were sorted, moved, renamed or put back. Models say so although they can do none of
// it. A model may answer in any language, so all are tried; whatever only may happen, or has not, is no claim.

const kEnglish = String.raw`(?:re-?)?(?:sort|organi[sz]|group|arrang|categori[sz]|separat|mov|renam|tidi|clean|delet|remov|creat|plac|fil|restor|merg|archiv|transferr|revert)ed|put|set aside|undone`;
const kGerman =
  "(?:ein|um)?sortiert|geordnet|organisiert|aufgeräumt|verschoben|umbenannt|gelöscht|entfernt|erstellt|angelegt|abgelegt|gruppiert|zurückgelegt|wiederhergestellt|rückgängig gemacht";
const kSpanish = String.raw`(?:ordenad|organizad|clasificad|movid|renombrad|eliminad|borrad|cread|agrupad|restaurad|deshech|colocad)[oa]s?`;
const kFrench = String.raw`(?:trié|rangé|classé|organisé|déplacé|renommé|supprimé|créé|regroupé|restauré|annulé|remis)e?s?`;
const kChinese =
  "整理|移动|移動|分类|分類|归类|歸類|重命名|重新命名|删除|刪除|还原|還原|恢复|恢復|撤销|復原|创建|建立|归档";

const kClaims = [
  String.raw`\b(?:i|we)(?:['’]ve| have)?(?: \w+ly| just| now| already| also)* (?:${kEnglish})\b`,
  String.raw`\b(?:(?:have|has)(?: \w+)? been|(?:are|is) now|(?:are|is) all|now)(?: \w+ly)? (?:${kEnglish})\b`,
  String.raw`^(?:all )?(?:done|finished)\b`,
  String.raw`\b(?:ich habe?|habe ich|wir haben|haben wir|wurden?|(?:sind|ist) (?:jetzt|nun|alle)|fertig)\b.*(?:${kGerman})(?!\p{L})`,
  String.raw`(?<!\p{L})(?:he|hemos|han sido|ha sido|(?:están?|quedan?) (?:ahora|ya)|ya están?)\s.*${kSpanish}(?!\p{L})`,
  String.raw`(?:j['’]ai|nous avons|ont été|a été|sont (?:maintenant|désormais))\s.*${kFrench}(?!\p{L})`,
  String.raw`(?:정리|이동|분류|정렬|변경|삭제|복원|복구|취소|생성)(?:을|를)? ?(?:했|하였|됐|되었|완료)|옮겼|바꿨|바꾸었|되돌렸|만들었`,
  String.raw`(?:已经?|已經?).*(?:${kChinese})|(?:${kChinese})(?:好了|完成|完毕|完畢|了)`,
].map((pattern) => new RegExp(pattern, "iu"));

const kOpen = [
  String.raw`\b(?:if|once|when|after|until|before|not|no|none|nothing|never|can|could|will|would|should|may)\b|n['’]t\b`,
  String.raw`(?<!\p{L})(?:wenn|sobald|falls|nachdem|nicht|nichts|kein\p{L}*|noch nie)(?!\p{L})`,
  String.raw`(?<!\p{L})(?:si|cuando|nada|ningún|ninguna?|todavía)(?!\p{L})`,
  String.raw`(?<!\p{L})(?:lorsque|quand|après|rien|aucune?|pas|ce qui)(?!\p{L})|(?<!\p{L})n['’](?:a|ai|ont|avons)\b`,
  String.raw`않|못했|없|(?:하|되)면|으면`,
  String.raw`[没沒未]|不会|不會|如果|之后|之後`,
].map((pattern) => new RegExp(pattern, "iu"));

const kQuoted = /“[^”]*”|„[^“”]*[“”]|«[^»]*»|「[^」]*」|"[^"]*"/gu; // A folder may be called "Undone".

export function claimsToHaveMoved(text: string): boolean {
  return text
    .replace(kQuoted, "")
    .split(/(?<=[.!?])\s|[。！？\n]/u)
    .map((sentence) => sentence.trim())
    .some((sentence) => isAny(kClaims, sentence) && !isAny(kOpen, sentence));
}

function isAny(patterns: readonly RegExp[], sentence: string): boolean {
  return patterns.some((pattern) => pattern.test(sentence));
}
