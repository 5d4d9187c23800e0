// Names such as "IMG_0042.pdf" or "scan (3).pdf" say nothing. Where half of the documents have them, the person
// may want new ones.
import { nameOf } from "../../../lib/paths";
import { saysNothing } from "../../../plan/recordedNames";

const kMedia =
  /\.(jpe?g|png|heic|heif|gif|webp|bmp|tiff?|raw|cr2|nef|arw|dng|mp4|m4v|mov|avi|mkv|webm|wmv|3gp|mts)$/i;

export interface CodedNames {
  documents: number;
  coded: number;
  example: string;
}

// None while enough names speak for themselves.
export function findCodedNames(paths: readonly string[]): CodedNames | undefined {
  const documents = paths
    .map(nameOf)
    .filter((name) => name && !(name.lastIndexOf(".") > 0 && kMedia.test(name)));
  const coded = documents.filter(saysNothing);
  if (documents.length < 5 || coded.length * 2 < documents.length) return undefined;
  return { documents: documents.length, coded: coded.length, example: coded[0]! };
}
