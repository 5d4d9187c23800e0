// The filters of plan_set_aside. What is wrong with them is told so that a model can do better.
import type { SetAsideFilters } from "../../model/blocks";
import { kKindExtensions, midnightOf, wantedExtensions } from "../../plans/cleanup/filters";
import { Declined, textOf, type Arguments } from "./tool";

const wrong = (message: string) => new Declined({ message });

// A filter that cannot be read is refused, never dropped: without it more files would match.
const isGiven = (value: unknown) => value !== undefined && value !== null && value !== "";
const itemsOf = (value: unknown): unknown[] => (isGiven(value) ? [value].flat() : []);

export function setAsideFilters(given: Arguments): SetAsideFilters {
  const filters = {
    modifiedBefore: isGiven(given["modified_before"]) ? dayIn(given["modified_before"]) : null,
    largerThanMb: isGiven(given["larger_than_mb"]) ? megabytesIn(given["larger_than_mb"]) : null,
    kinds: [...new Set(itemsOf(given["kinds"]).map(kindIn))],
    extensions: [...new Set(itemsOf(given["extensions"]).map(extensionIn))],
  };
  const types = wantedExtensions(filters);
  if (!filters.modifiedBefore && !filters.largerThanMb && !types) {
    throw wrong(
      "Give at least one of modified_before, larger_than_mb, kinds and extensions: plan_set_aside never sets aside every file.",
    );
  }
  if (types?.length === 0) {
    throw wrong(
      "A file is set aside only when it matches every filter, and none of these extensions is one of those kinds. To set aside several types, give them all as kinds, or all as extensions.",
    );
  }
  return filters;
}

function dayIn(value: unknown): string {
  const day = textOf(value);
  const midnight = midnightOf(day);
  if (midnight === undefined)
    throw wrong(`modified_before must be a date as YYYY-MM-DD, not ${JSON.stringify(value)}.`);
  if (midnight > Date.now()) throw wrong(`modified_before ${day} is after today: give a date in the past.`);
  return day;
}

function megabytesIn(value: unknown): number {
  if (typeof value === "number" && Number.isFinite(value) && value >= 1) return Math.round(value);
  throw wrong("larger_than_mb must be a whole number of megabytes, 1 or more.");
}

function kindIn(value: unknown) {
  const kinds = Object.keys(kKindExtensions) as SetAsideFilters["kinds"];
  const kind = kinds.find((kind) => kind === textOf(value));
  if (!kind) throw wrong(`Unknown kind ${JSON.stringify(value)}: use ${kinds.join(", ")}.`);
  return kind;
}

function extensionIn(value: unknown): string {
  const extension = textOf(value).replace(/^\.+/, "").toLowerCase();
  if (/^[a-z0-9][a-z0-9_-]{0,15}$/.test(extension)) return extension;
  throw wrong('extensions are file extensions without the dot, such as "mp3".');
}
