// What a new conversation is called: its first message as it was typed, shortened.
const kLongest = 40; // Characters.

export function titleFor(text: string): string {
  const title = text.trim().replace(/\s+/g, " ");
  if ([...title].length <= kLongest) return title;
  const start = [...title].slice(0, kLongest).join("");
  const space = start.lastIndexOf(" ");
  return `${(space > kLongest / 2 ? start.slice(0, space) : start).replace(/[ ,;:.-]+$/, "")}…`;
}
