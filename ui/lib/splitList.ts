// A list as a person types it: with commas, also those of Chinese and Japanese keyboards, or one item a line.
export function splitList(text: string): string[] {
  return text
    .split(/[,，、\n]/)
    .map((item) => item.trim())
    .filter(Boolean);
}
