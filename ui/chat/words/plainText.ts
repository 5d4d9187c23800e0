// Models write Markdown, and the chat shows text.

// The lengths are bounded so that no answer, however odd, makes a pattern slow.
const kMarks: [pattern: RegExp, plain: string][] = [
  [/\[\[(?:navigate|external):[^\]|\n]{0,500}\|([^\]\n]{0,500})\]\]/g, "$1"],
  [/\[([^\]\n]{1,500})\]\((https?:\/\/[^)\s]{1,2000})\)/g, "$1 ($2)"],
  [/^ {0,3}#{1,6}[ \t]+/gm, ""],
  [/^([ \t]*)[*+][ \t]+/gm, "$1- "],
  [/`([^`\n]{1,500})`/g, "$1"],
  // Only around whole words: "my_tax_return.pdf" and "_Duplicates" are names.
  [/(?<![\w*])(\*\*|__|\*|_)(?=[^\s*_])([^\n]{0,500}?[^\s*_])\1(?![\w*])/g, "$2"],
  [/\n{3,}/g, "\n\n"],
];

export function plainText(markdown: string): string {
  const text = kMarks.reduce((text, [pattern, plain]) => text.replace(pattern, plain), markdown);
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
