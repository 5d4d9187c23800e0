// Models write Markdown, and the chats show text.

const kTableLine = /^[|:\s-]+$/; // "|---|:--|", below a table's head.
const kCellEnd = /\|(?![^[\]]{0,500}\]\])/; // Not the one in "[[navigate:/sort|Sort]]".

const isTableLine = (line = "") => line.includes("|") && line.includes("-") && kTableLine.test(line);

function rowOf(line: string): string {
  const cells = line.split(kCellEnd).map((cell) => cell.trim());
  return cells.filter(Boolean).join(" · ");
}

// The lengths are bounded so that no answer, however odd, makes a pattern slow.
const kSmallMarks: [pattern: RegExp, plain: string][] = [
  [/(?<!\[)\[([^[\]\n]{1,500})\]\((https?:\/\/[^)\s]{1,2000})\)/g, "[[external:$2|$1]]"],
  [/(?<!\[)\[([^[\]\n]{1,500})\]\((\/[^)\s]{0,2000})\)/g, "[[navigate:$2|$1]]"],
  [/`([^`\n]{1,500})`/g, "$1"],
  // Only around whole words: "my_tax_return.pdf" and "_Duplicates" are names.
  [/(?<![\w*])([*_])(?=[^\s*_])([^\n]{0,500}?[^\s*_])\1(?![\w*])/g, "$2"],
];
const kOnlyMarks = /^[ \t]*(?:```.*|(?:[-*_][ \t]*){3,})$/; // Around code, and between chapters.

const replaceAll = (text: string, marks: typeof kSmallMarks) =>
  marks.reduce((text, [pattern, plain]) => text.replace(pattern, plain), text);

// Without the marks of Markdown, but for those that the assistant's panel draws: bold text, and links as we write them.
export function plainLines(markdown: string): string {
  const lines = replaceAll(markdown, kSmallMarks)
    .split("\n")
    .filter((line) => !kOnlyMarks.test(line));
  const texts: string[] = [];
  let isInTable = false;
  for (const [i, line] of lines.entries()) {
    isInTable = isTableLine(line) || (isInTable && line.includes("|"));
    if (isTableLine(line)) continue;
    const isHead = line.includes("|") && isTableLine(lines[i + 1]);
    if (isInTable || isHead || /^\|.*\|$/.test(line.trim())) texts.push(rowOf(line));
    else
      texts.push(line.replace(/^ {0,3}(?:#{1,6}[ \t]+|>[ \t]?)/, "").replace(/^([ \t]*)[*+][ \t]+/, "$1- "));
  }
  return texts.join("\n").replace(/\n{3,}/g, "\n\n");
}

const kOtherMarks: typeof kSmallMarks = [
  [/\[\[navigate:([^\]|\n]{0,500})\|([^\]\n]{0,500})\]\]/g, "[$2]($1)"],
  [/\[\[external:([^\]|\n]{0,2000})\|([^\]\n]{0,500})\]\]/g, "$2 ($1)"],
  [/(?<![\w*])(\*\*|__)(?=[^\s*_])([^\n]{0,500}?[^\s*_])\1(?![\w*])/g, "$2"],
];

// Without any marks but links to Quorva's own pages, as `pageLinks.ts` reads them.
export function plainText(markdown: string): string {
  const text = replaceAll(plainLines(markdown), kOtherMarks);
  let previous = "";
  const isNew = (line: string) => {
    const isRepeated = line !== "" && line === previous && !line.startsWith("- ");
    previous = line || previous;
    return !isRepeated;
  };
  return text
    .split("\n")
    .filter((line) => isNew(line.trim()))
    .join("\n")
    .trim();
}
