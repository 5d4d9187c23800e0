// What the words of a request say about how to sort or rename.
import { locale } from "../../text/language.svelte";
import type { DateSource, SortOptions } from "../model/blocks";
import { patternsOf } from "./everyday";
import { kDuplicates, kFolderVerb, kIntoFolders, kNegatedMove, normalise } from "./patterns";

// What the switch on the card says, in other words too.
const kNewNames = String.raw`(?:clearer|better|new) (?:file ?)?names\b`;

const kOptions: Record<keyof SortOptions, { off: RegExp[]; on: RegExp[] }> = {
  rename: {
    off: [
      new RegExp(
        String.raw`\b(?:don'?t|do not|never|no|not|without|skip|stop|quit|no more)\b[^.?!]{0,20}\b(?:renam|${kNewNames})`,
      ),
      /\bkeep (?:the |their |my )?(?:original )?(?:file ?)?names\b/,
    ],
    on: [
      /\brenam(?:e|es|ed|ing)\b/,
      /\b(?:add|put) (?:the )?dates?\b[^.?!]{0,40}\bnames?\b/,
      new RegExp(String.raw`\b${kNewNames}`),
    ],
  },
  duplicates: {
    off: [
      /\b(?:don'?t|do not|never|no|not|without|skip|ignore|leave|stop|quit|no more)\b[^.?!]{0,20}\b(?:duplicat|dupes?\b)/,
    ],
    on: [kDuplicates],
  },
  subfolders: {
    off: [
      /\b(?:only|just) (?:the )?(?:loose|top[- ]level)\b/,
      /\b(?:don'?t|do not|never)\b[^.?!]{0,20}\b(?:sub-?folders|inside (?:the )?folders)\b/,
      /\bleave (?:the |my )?(?:sub-?)?folders (?:alone|as they are)\b/,
    ],
    on: [
      /\b(?:sub-?folders?|subdirector(?:y|ies)|nested folders|inside (?:the |all |my )?(?:sub-?)?folders|everything inside|all (?:the |my )?folders|recursive(?:ly)?|including folders)\b/,
    ],
  },
};

// What is not mentioned stays absent, so that a refinement keeps the earlier choice.
export function readOptions(text: string): Partial<SortOptions> {
  const fits = (pattern: RegExp) => pattern.test(lower(text));
  const said = Object.entries(kOptions).flatMap(([name, { off, on }]) =>
    off.some(fits) ? [[name, false]] : on.some(fits) ? [[name, true]] : [],
  );
  return Object.fromEntries(said);
}

// Files shall go into folders, and not only get new names.
export function asksForFolders(text: string): boolean {
  const wanted = lower(text).replace(kNegatedMove, "");
  return [kFolderVerb, kIntoFolders, kDuplicates].some((pattern) => pattern.test(wanted));
}

// The other files shall stay as they are.
export function asksOnlyForCopies(text: string): boolean {
  const wanted = lower(text).replace(/\b(?:de-?dupe|deduplicate|set aside)\b/g, "");
  return readOptions(text).duplicates === true && !kFolderVerb.test(wanted) && !kIntoFolders.test(wanted);
}

const kWholeFolder =
  /\b(?:sort|(?:re)?organi[sz]e|clean ?up|tidy|declutter|arrange|group|categori[sz]e|de-?dupe|deduplicate)\b/;
const kSingleFiles =
  /\b(?:move|put|place|set aside|archive|merge|consolidate|split|older than|larger than|bigger than)\b|[^\s.]\.[a-z]\w{1,4}\b/;

// The request is for all that lies in a folder, and not for single files of it.
export function sortsWholeFolder(text: string): boolean {
  const wanted = lower(text);
  if (kSingleFiles.test(wanted)) return false;
  return kWholeFolder.test(wanted) || (patternsOf(locale.current)?.sort.test(text) ?? false);
}

const kRenaming = [
  /\bre-?nam(?:e|es|ed|ing)\b/,
  /\b(?:add|adding|put|putting|prefix|prepend|stamp|include|start|give)\w*\b[^.?!]{0,40}\bdates?\b[^.?!]{0,40}\b(?:file ?names?|names?)\b/,
];
// In all languages of the pages: what is typed need not be in that of the page.
const kDate =
  /\b(?:dates?|dated|day|taken|timestamps?|yyyy|fechas?|jour)\b|datum|(?<!\p{L})(?:tag|día)(?!\p{L})|날짜|일자|촬영일|日期|拍[摄攝]/iu;
const kAnd =
  /(?<!\p{L})(?:and|plus|und|sowie|y|et)(?!\p{L})|[&+]|(?<=\p{L})[와과] |그리고|및|和|与|與|及|跟/iu;
const kPhotosAndVideos =
  /(?:photos?|pictures?|images?|fotos?|bilder|im[aá]genes|사진|照片|图片|圖片) ?(?:and|und|y|et|&|[와과]|및|和|与|與) ?(?:my |meine |mis |mes |les |los )?(?:videos?|v[ií]deos?|clips|filme|films|동영상|비디오|영상|视频|影片|視訊)/giu;

// New names shall have a date, and nothing else is named. In doubt it's more, which a model then reads.
export function asksOnlyForDates(instruction: string): boolean {
  const wanted = normalise(instruction).replace(kPhotosAndVideos, " ");
  return kDate.test(wanted) && !kAnd.test(wanted);
}

export type Media = "photo" | "video" | "both";

// A folder that is called "Pictures" does not ask for pictures.
export function mediaOf(instruction: string, folderName: string): Media | undefined {
  const text = lower(instruction).replaceAll(folderName.toLowerCase(), "");
  const words = patternsOf(locale.current);
  const hasPhotos =
    /\b(?:photos?|pictures?|pics|images?|screenshots?|selfies?)\b/.test(text) || words?.photos.test(text);
  const hasVideos = /\b(?:videos?|movies|clips|recordings?)\b/.test(text) || words?.videos.test(text);
  return hasPhotos && hasVideos ? "both" : hasPhotos ? "photo" : hasVideos ? "video" : undefined;
}

export function dateSourceOf(instruction: string): DateSource | undefined {
  const text = lower(instruction);
  if (/\b(?:taken|shot|captured|exif|camera)\b/.test(text) || patternsOf(locale.current)?.taken.test(text))
    return "taken";
  return /\b(?:created|creation|file date|date created|modified|downloaded|added)\b/.test(text)
    ? "created"
    : undefined;
}

// Those of a sort for which nobody has chosen.
export function defaultOptions(instruction: string, renamesByDefault: boolean): SortOptions {
  const text = lower(instruction);
  const keepsNames = /\b(?:don['’]?t|do not|never|without|no)\s+(?:re-?nam\w*)/.test(text);
  const keepsCopies = /\b(?:don['’]?t|do not|without|no|ignore)\b[^.?!]{0,20}\b(?:duplicates?|dupes)\b/.test(
    text,
  );
  return {
    rename: !keepsNames && (renamesByDefault || kRenaming.some((pattern) => pattern.test(text))),
    duplicates: !keepsCopies && /\b(?:duplicates?|dupes|extra copies)\b/.test(text),
    subfolders: false,
  };
}

function lower(text: string): string {
  return normalise(text).toLowerCase();
}
