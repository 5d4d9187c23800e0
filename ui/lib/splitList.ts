// A list as a person types it: with commas, also those of Chinese and Japanese keyboards, or one item a line. What
// stands in quotation marks is one item: "Smith, Ann.pdf", notes.txt
const kItems = /\s*(?:"((?:[^"]|"")*)"|“([^”]*)”)\s*(?=[,，、\n]|$)|[^,，、\n]*[^,，、\n\s][^,，、\n]*/g;
const kNeedsQuotes = /^$|^[\s"“]|\s$|[,，、\n]/;

export function splitList(text: string): string[] {
  return [...text.matchAll(kItems)].map(
    ([item, quoted, curled]) => quoted?.replaceAll('""', '"') ?? curled ?? item.trim(),
  );
}

// The text that splitList reads as these items.
export function joinList(items: string[]): string {
  return items.map((item) => (kNeedsQuotes.test(item) ? `"${item.replaceAll('"', '""')}"` : item)).join(", ");
}
