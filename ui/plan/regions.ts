// What people name folders by when they sort by place.
import { countries } from "../generated/countries";

const kOthers = "apac; anz; anz apac; emea; europe; asia; america; africa; netherlands; usa; uk; png; macau";

const wordsOf = (text: string) =>
  text
    .toLowerCase()
    .match(/[a-z]+/g)
    ?.join(" ") ?? "";

const regions = new Set([...kOthers.split(";"), ...Object.entries(countries).flat()].map(wordsOf));

// Of the words of a folder's name, joined by single spaces: "new zealand", "nz".
export function isRegion(words: string): boolean {
  return regions.has(words);
}
