// What Quorva is asked about, so that it can answer without a model. The first topic that fits counts.
import { isAny, kActions, type Parts } from "./parts";
import type { Utterance } from "./sentence";

const kTopics = {
  services:
    /\b(?:clio|zotero|drive|dropbox|onedrive|icloud)\b|integra[ctz]|intégration|드라이브|연동|[云雲][盘端]|雲端|整合|集成/iu,
  price:
    /\b(?:free(?! up)|costs?|price|pay|paid|subscription|preis|bezahl\w*|abo|precio|pagar|pago|prix|payer|payant)\b|koste|gratis|umsonst|cuesta|gratuit|coût|무료|유료|가격|얼마|요금|돈|收[费費]|免[费費]|付[费費]|多少[钱錢]|[要花][钱錢]/iu,
  deletes: /delet|lösch|\bborra|elimin|supprim|effac|삭제|지우|지워|[删刪]/iu,
  privacy:
    /upload|internet|offline|trust|vertrau|confiar|confiance|privacy|private|my data|\bsen[dt]\b|\bsafe\b|secure|cloud|hochl[aä]d|l[aä]dst .* hoch|hochgeladen|datenschutz|meine daten|sicher|privacidad|mis datos|segur|\bnube\b|\bsubes\b|confidenti|mes données|sécurité|envoie|인터넷|업로드|개인정보|전송|안전|클라우드|上[传傳]|互联网|网络|[离離][线線]|網際網路|网上|網路|[隐隱]私|安全/iu,
  model: /\b(?<!')(?:ai|ki|ia)\b|model|intelligen|inteligen|künstlich|modèle|인공지능|모델|模型|人工智/iu,
  settings:
    /setting|language|dark|password|account|einstellung|sprache|dunkel|passwort|konto|config|ajustes|idioma|oscuro|contraseña|cuenta|paramètre|langue|sombre|mot de passe|compte|설정|언어|어두운|다크|비밀번호|계정|[设設]置|[设設]定|[语語]言|深色|密[码碼]|[账帳]/iu,
  contents:
    /\bread\b|inside|contents?\b|\bsays?\b|inhalt|\blies|\bsteht\b|contenido|\blee[rs]?\b|\bdice\b|contenu|\blire\b|\blis\b|내용|읽|内容|內容|[读讀]/iu,
  rules: ["rule", "always"],
  undo: ["undo", "back", "before"],
  abilities: [...kActions, "find", "lost", "agree"], // "What happens when I press Apply?"
} satisfies Record<string, RegExp | Parts>;

export type Topic = keyof typeof kTopics;

export function topicOf(sentence: Utterance): Topic | undefined {
  const { text, tokens } = sentence;
  const isAbout = (said: RegExp | Parts) =>
    said instanceof RegExp ? said.test(text) : tokens.some((token) => isAny(token, said));
  const topic = (Object.keys(kTopics) as Topic[]).find((topic) => isAbout(kTopics[topic]));
  // "What can you do?", but not "Why?"
  const isShort = tokens.filter(({ sign }) => !sign).length < 2;
  const isGeneral = !isShort && sentence.isOnly(["ask", "you", "polite", "agree", "small"]);
  return topic ?? (isGeneral ? "abilities" : undefined);
}
