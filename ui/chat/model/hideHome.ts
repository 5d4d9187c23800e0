// The model reads "~" for the home folder. "/home/anna" is not a part of "/home/annabel".
export function hideHome(text: string, home: string): string {
  if (home.length < 2 || !text.includes(home)) return text;
  const literal = home.replace(/[\\^$.*+?()[\]{}|/]/g, "\\$&");
  return text.replace(new RegExp(`(?<![\\p{L}\\p{N}_.~-])${literal}(?!\\.?[\\p{L}\\p{N}_~-])`, "gu"), "~");
}
