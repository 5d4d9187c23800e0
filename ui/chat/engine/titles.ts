// What a new conversation is called.
import { readWish, type ChatIntent } from "../requests/reader";
import { t } from "../words/words";

const kLongest = 40; // Characters.
const kMostRead = 300;

export function titleFor(text: string, { intent, term, isPlain }: ChatIntent, folderName?: string): string {
  if (intent === "undo" && isPlain)
    return folderName
      ? t("chatHome.engine.title.undoFolder", { folder: folderName })
      : t("chatHome.engine.title.undo");
  if (intent === "find" && isPlain && term && term.length <= 30)
    return t("chatHome.engine.title.find", { term });
  const sentences = text
    .slice(0, kMostRead)
    .replace(/\s+/g, " ")
    .trim()
    .split(/(?<=[.!?。！？]) /);
  const [first = ""] = [...sentences.filter((sentence) => !readWish(sentence).isPolite), ...sentences]; // Not "Hi!"
  const words = first
    .replace(/\.$/, "")
    .replace(/^(?:please|hey|hi|ok|okay|so)[, ]+/i, "")
    .replace(/\b(?:can|could|would) you (?:please )?/i, "")
    .replace(/\b[Mm]y (\p{Lu}[\p{L}\d]*)(?: folder\b)?|(?<=\s)(\p{Lu}[\p{L}\d]*) folder\b/gu, "$1$2");
  return shortened(words.replace(/^[¿¡]?./u, (start) => start.toUpperCase()));
}

function shortened(title: string): string {
  if ([...title].length <= kLongest) return title;
  const start = [...title].slice(0, kLongest).join("");
  const space = start.lastIndexOf(" ");
  return `${(space > kLongest / 2 ? start.slice(0, space) : start).replace(/[ ,;:.-]+$/, "")}…`;
}
