// What a new conversation is called.
import type { ChatIntent } from "../requests/reader";
import { t } from "../words/words";

const kLongest = 40; // Characters.
const kMostRead = 300;

export function titleFor(text: string, { intent, term }: ChatIntent, folderName?: string): string {
  if (intent === "undo")
    return folderName
      ? t("chatHome.engine.title.undoFolder", { folder: folderName })
      : t("chatHome.engine.title.undo");
  if (intent === "find" && term && term.length <= 30) return t("chatHome.engine.title.find", { term });
  const words = text
    .slice(0, kMostRead)
    .replace(/\s+/g, " ")
    .trim()
    .replace(/(?:([?!])|\.)(?: .*)?$/, "$1")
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
