// What a person looks for: "tax return" in "Where did my tax return go?"
import { normalise } from "./patterns";

const kAsking = [
  /\bwhere(?:'s| is| are| did| does| do| has| have| was| were| would| could| can| might| should)?\s+(?:i\s+(?:put|save|saved|leave|left|move|moved)\s+)?(.+?)(?:[?.!]|$)/gi,
  /\bwhat happened to\s+(.+?)(?:[?.!]|$)/gi,
  /\b(?:can'?t|cant|cannot|can not|couldn'?t|could not|unable to)(?: seem to)? (?:find|locate|see)\s+(.+?)(?:[?.!]|$)/gi,
  /\b(?:lost|misplaced)\s+(.+?)(?:[?.!]|$)/gi,
  /\b(?:find|locate|look for|looking for|search for|searching for|track down)\s+(.+?)(?:[?.!]|$)/gi,
  /^(.+?)\s+(?:is|are) (?:missing|gone)\b/gi,
];
const kLeading =
  /^(?:(?:my|the|a|an|that|this|those|these|our|your|some|all|of|file|document|called|named|titled)\s+)+/i;
const kOwnDoing =
  /(?:^|\s)(?:(?:that|which) )?(?:you|quorva|it|i|the sort) (?:moved|sorted|renamed|put|filed|had|made|saved|downloaded)\b.*$/i;
const kFiller =
  /(?:^|\s)(?:go|went|gone|get|got|end up|ended up|be|is|are|now|moved|put|land|landed|disappear|disappeared|end|anywhere|again|please|today|yesterday|at all|file|document)\s*$/i;
const kVague = new Set(
  "it, they, them, this, that, these, those, everything, stuff, things, something, anything, file, files, a file, the file, my file, my files, the files, document, documents, my documents, folder, folders, my folder, my stuff, all, all my files".split(
    ", ",
  ),
);

// Empty when the text names nothing.
export function findTerm(message: string): string {
  const text = normalise(message);
  const quoted = /"([^"]{2,160})"/.exec(text);
  if (quoted) return quoted[1]!.trim();
  const asked = kAsking.flatMap((pattern) => [...text.matchAll(pattern)]);
  return asked.map(([, words]) => withoutFiller(words!)).find(Boolean) ?? "";
}

export function withoutFiller(words: string): string {
  let term = normalise(words).replace(/^["'`]+|["'`]+$/g, "");
  for (let round = 0; round < 3; ++round) {
    term = term.replace(kLeading, "").replace(kOwnDoing, "");
    // Word by word: one pattern for all of them would try every way to split a long text.
    while (kFiller.test(term)) term = term.replace(kFiller, "");
    term = term.replace(/[?.!,;:]+$/, "").trim();
  }
  return kVague.has(term.toLowerCase()) ? "" : term;
}
