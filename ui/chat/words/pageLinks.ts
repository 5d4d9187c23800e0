// "[Rules](/automations)" in an answer leads to that page of Quorva, "/settings#ai" to a part of it, and none with a
// query. Models also make up pages: of such a link only its text is left.
import { pageHelp } from "../../state/pageHelp";

const kLink = /\[([^[\]]+)\]\((\/[^()\n]*)\)/;

export function withPageLinks(text: string): { text: string; page?: string }[] {
  // Between two links stands what is neither the text nor the page of one.
  const parts = text.split(kLink);
  return parts.flatMap((part, place) => {
    if (place % 3 === 2) return [];
    const page = place % 3 === 1 ? parts[place + 1]! : "";
    return Object.hasOwn(pageHelp, page.replace(/#[a-z-]+$/, "")) ? { text: part, page } : { text: part };
  });
}

export const withoutPageLinks = (text: string) =>
  withPageLinks(text)
    .map(({ text }) => text)
    .join("");
