// An answer's text as paragraphs and lists.

export interface Paragraph {
  isList: boolean;
  lines: string[];
}

export function paragraphsOf(text: string): Paragraph[] {
  const paragraphs: Paragraph[] = [];
  let open: Paragraph | undefined;
  for (const line of text.split(/\r\n?|\n/)) {
    const item = /^\s*[-*•]\s+(.*)$/.exec(line)?.[1]?.trim();
    const isList = item !== undefined;
    if (!line.trim()) open = undefined;
    if (!line.trim() || item === "") continue;
    if (open?.isList !== isList) paragraphs.push((open = { isList, lines: [] }));
    open.lines.push(item ?? line.trimEnd());
  }
  return paragraphs;
}
