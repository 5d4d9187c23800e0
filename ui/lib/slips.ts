// What is wrong with a typed word when it is nearly another one: a letter is missing, one is wrong or too much, or two
// have changed places. Short words have too many neighbours.
export type Slip = "missing" | "swapped" | "extra" | "wrong";

const kShortest = 6;

export function slipIn(typed: string, word: string, shortest = kShortest): Slip | undefined {
  if (word.length < shortest || Math.abs(typed.length - word.length) > 1 || typed === word) return undefined;
  let begin = 0;
  while (begin < typed.length && typed[begin] === word[begin]) ++begin;
  let end = 0;
  while (end < Math.min(typed.length, word.length) - begin && typed.at(-1 - end) === word.at(-1 - end)) ++end;
  const [had, wanted] = [typed, word].map((text) => text.slice(begin, text.length - end)) as [string, string];
  if (had.length === 2 && had === wanted.slice(1) + wanted.slice(0, 1)) return "swapped";
  if (had.length > 1 || wanted.length > 1) return undefined;
  return !had ? "missing" : wanted ? "wrong" : "extra";
}
