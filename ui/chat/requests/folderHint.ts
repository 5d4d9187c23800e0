// The folder that a request speaks of.

export interface FolderHint {
  folderHint: string; // A path, or a name.
  folderPlace: boolean; // It is where files shall go: "move them into Documents".
}

const kQuotedPath = /(["'])((?:~|\/[^\s/"'])[^"']*?)\1/;
const kBarePath = /(?<=^|[\s(])(?:~(?=$|[\s/?!,;:.)])(?:\/[^\s"'?!,;()]*)?|\/[^\s/"'?!,;()][^\s"'?!,;()]*)/;
const kStandard = "downloads?|desktop|documents|pictures|music|movies|videos";
const kStandardPhrase = new RegExp(
  String.raw`\b(?:(my|the|in|from|on|of|inside|under|into|to) (?:the )?(${kStandard})\b( folder)?|(${kStandard}) folder)`,
  "gi",
);
const kPutting =
  /\b(?:put|puts|putting|move|moves|moving|keep|keeps|keeping|place|file|send|save|store|go|goes|end up|land|leave|drop|copy)\b(?:\s+[\w'-]+){0,4}\s*$/i;

// `text` is normalised, and has its letter case.
export function readFolderHint(text: string, folderNames: readonly string[]): FolderHint | undefined {
  return pathIn(text) ?? knownFolderIn(text, folderNames) ?? standardFolderIn(text);
}

function pathIn(text: string): FolderHint | undefined {
  const quoted = kQuotedPath.exec(text);
  const found = quoted ?? kBarePath.exec(text);
  if (!found) return undefined;
  const path = quoted ? quoted[2]!.trim() : found[0].replace(/[.:]+$/, "");
  const word = /\w*(?=\s*$)/.exec(text.slice(0, found.index))?.[0];
  return { folderHint: path.replace(/(?<=.)\/+$/, ""), folderPlace: isPlace(found, word) };
}

function knownFolderIn(text: string, names: readonly string[]): FolderHint | undefined {
  const isStandard = new RegExp(`^(?:${kStandard})$`, "i");
  for (const name of names.toSorted((a, b) => b.length - a.length)) {
    if (name.length < 3 || isStandard.test(name)) continue;
    const plain = name.replace(/[\\^$.*+?()[\]{}|]/g, "\\$&");
    const phrase = String.raw`\b(in|from|inside|of|on|under) (?:the |my )?${plain}(?!\w)|(?<!\w)${plain} folder\b`;
    const found = new RegExp(phrase, "i").exec(text);
    if (found) return { folderHint: name, folderPlace: isPlace(found, found[1]) };
  }
  return undefined;
}

function standardFolderIn(text: string): FolderHint | undefined {
  // "Download" alone is a verb more often than a folder.
  const phrases = [...text.matchAll(kStandardPhrase)].filter(
    ([, word, name, folder]) => name?.toLowerCase() !== "download" || folder || word?.toLowerCase() === "my",
  );
  const found = phrases.find(([, word = ""]) => !/^(?:in)?to$/i.test(word)) ?? phrases[0];
  if (!found) {
    const name = /\b(?:Downloads|Desktop|Documents|Pictures|Music|Movies|Videos)\b/.exec(text)?.[0];
    return name ? { folderHint: name, folderPlace: false } : undefined;
  }
  const name = (found[2] ?? found[4]!).toLowerCase().replace(/^download$/, "downloads");
  const folderPlace = !found[3] && isPlace(found, found[1]);
  return { folderHint: name[0]!.toUpperCase() + name.slice(1), folderPlace };
}

// "Put the PDFs in Downloads", but not "Put the PDFs in Downloads into a folder of their own".
function isPlace({ 0: found, index, input }: RegExpExecArray, preposition = ""): boolean {
  if (/^(?:in)?to$/i.test(preposition)) return true;
  const before = input.slice(0, index).replace(/\bin\s*$/i, "");
  return (
    /^in$/i.test(preposition) &&
    kPutting.test(before) &&
    !/^\s*(?:folder\s+)?into\b/i.test(input.slice(index + found.length))
  );
}
