// The little markup that the panel draws: bold text and two kinds of links. A model wrote it, so a link leads only to
// a page of Quorva, and never with a query, which could start something; one that leads outside shows where to.

export type AnswerPart =
  | { kind: "text" | "bold"; text: string }
  | { kind: "page"; text: string; to: string }
  | { kind: "outside"; text: string; to: string; host: string };

const kMarkup =
  /\[\[navigate:(\/[^\]|]*)\|([^\]]+)\]\]|\[\[external:(https?:\/\/[^\]|]+)\|([^\]]+)\]\]|\*\*([^*]+)\*\*/g;

export function answerParts(
  answer: string,
  isPage: (path: string) => boolean,
  kind: "text" | "bold" = "text",
): AnswerPart[] {
  const parts: AnswerPart[] = [];
  let done = 0;
  for (const match of answer.matchAll(kMarkup)) {
    const [whole, page, pageLabel, address, addressLabel, bold] = match;
    parts.push({ kind, text: answer.slice(done, match.index) });
    if (page) parts.push(pageLink(page, pageLabel!, isPage));
    else if (address) parts.push(outsideLink(address, addressLabel!));
    else parts.push(...answerParts(bold!, isPage, "bold")); // A link within it stays one.
    done = match.index + whole.length;
  }
  parts.push({ kind, text: answer.slice(done) });
  return parts.filter((part) => part.text);
}

function pageLink(address: string, text: string, isPage: (path: string) => boolean): AnswerPart {
  const path = address.split(/[?#]/)[0]!;
  return isPage(path)
    ? { kind: "page", text, to: path + (/#.*/.exec(address)?.[0] ?? "") }
    : { kind: "text", text };
}

function outsideLink(address: string, text: string): AnswerPart {
  if (!URL.canParse(address)) return { kind: "text", text };
  const { href, host } = new URL(address);
  return { kind: "outside", text, to: href, host };
}
