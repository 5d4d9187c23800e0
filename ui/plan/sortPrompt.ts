// What the wish for a sort fixes in so many words: the top folders, and that contents decide. The core reads it
// in the same way, and refuses a plan that breaks it.

export interface PromptReading {
  roots: string[]; // None, or 2 to 20 different ones.
  reviewFolder?: string | undefined; // The one of them for what is unclear.
  contentRequired: boolean;
}

// For a sort about which the person has said nothing. Where there is no model, the core still knows these words:
// src/sort/prepare/plain_wish.cpp.
export const kDefaultPrompt = "Organize these files by type and purpose";
export const kFirstLaunchPrompt =
  "Organize these files into a clean, logical folder structure based on their names and types. Use meaningful categories like Financial, Legal, Medical, Receipts, etc.";

const kMostRoots = 20;
const kHeading =
  /(?:root|top[- ]level|primary)\s+(?:folders?|categories)|(?:folders?|categories)\s+(?:at\s+)?(?:the\s+)?(?:root|top[- ]level)/i;
const kForbids =
  /(?:do not|don.t|never)\s+(?:use|create|touch|modify|move|sort into)|off limits|forbidden|exclude/i;
const kItem = /^\s*(?:[-*+]\s+|\d+[.)]\s+)(.+?)\s*$/;
const kQuotes = /^[*`"'“”‘’]+|[*`"'“”‘’]+$/g;
const kReview = /review|unclassif|unsorted|uncategorized/i;
const kContents =
  /actual\s+contents|(?:analy[sz]e|read|examine|inspect)[^\n.!]{0,60}\bcontents?\b|(?:based on|by|using)\s+(?:the\s+)?(?:document\s+)?contents?\b|content[- ]based\s+(?:classif|sort|organi)/i;

export function readPrompt(prompt: string): PromptReading {
  const roots = findRoots(prompt.split("\n"));
  return {
    roots,
    reviewFolder: roots.find((root) => kReview.test(root)),
    contentRequired: kContents.test(prompt),
  };
}

// Whether a folder may stand in a plan: well formed, and one of the roots or below one.
export function fitsRoots({ roots }: Pick<PromptReading, "roots">, folder: string): boolean {
  const path = folder.replaceAll("\\", "/");
  if (path.split("/").some((name) => name === "" || name === "." || name === "..")) return false;
  return roots.length === 0 || roots.some((root) => path === root || path.startsWith(`${root}/`));
}

function findRoots(lines: string[]): string[] {
  for (const [place, line] of lines.entries()) {
    if (!kHeading.test(line) || kForbids.test(line)) continue;
    const roots = readList(lines.slice(place + 1));
    if (roots.length >= 2 && roots.length <= kMostRoots) return roots;
  }
  return [];
}

// One item more than are allowed at most.
function readList(lines: string[]): string[] {
  const items = new Set<string>();
  for (const line of lines) {
    if (!line.trim()) continue;
    const name = kItem.exec(line)?.[1]?.trim().replace(kQuotes, "").trim();
    if (!name || !canBeRoot(name)) break;
    if (items.add(name).size > kMostRoots) break;
  }
  return [...items];
}

function canBeRoot(name: string): boolean {
  return name.length <= 200 && name !== "." && name !== ".." && !/[/\\:\0]/.test(name);
}
