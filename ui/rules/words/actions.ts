// The types of action, and their parameters under one name each.
import type { Json } from "../../generated/commands";
import { splitList } from "../../lib/splitList";
import { valueText } from "./vocabulary";

export type Params = Record<string, Json>;

export const offeredActions = {
  MOVE: { label: "core.rules.move", icon: "move" },
  RENAME: { label: "core.rules.rename", icon: "edit" },
  TAG: { label: "core.rules.tag", icon: "tag" },
} as const;

export function isOffered(type: string): type is keyof typeof offeredActions {
  return Object.hasOwn(offeredActions, type);
}

export function defaultParams(type: string): Params {
  return { MOVE: { destination: "" }, RENAME: { pattern: "" }, TAG: { tags: [], mode: "add" } }[type] ?? {};
}

// The name that is kept comes first.
const kDestination = ["destination", "target_folder", "targetFolder", "folder", "target", "to", "path"];
const kPattern = ["pattern", "new_name", "newName", "name", "template", "rename_pattern", "new_filename"];

export function canonicalParams(type: string, given: Json | undefined): Params {
  const params: Params = given && typeof given === "object" && !Array.isArray(given) ? { ...given } : {};
  const names = type === "MOVE" || type === "COPY" ? kDestination : type === "RENAME" ? kPattern : undefined;
  if (!names) return params;
  const value = names.map((name) => params[name]).find((text) => typeof text === "string" && text.trim());
  for (const name of names) delete params[name];
  return { [names[0]!]: value ?? "", ...params };
}

export function tagNames(params: Params): string[] {
  return storedTags(params)
    .map(nameOfTag)
    .filter((name) => name.trim());
}

// A tag that stays keeps its colour, which other systems show.
export function withTags(params: Params, text: string): Params {
  const { tag: _, ...others } = params;
  const before = storedTags(params);
  return {
    ...others,
    tags: splitList(text).map((name) => before.find((tag) => nameOfTag(tag) === name) ?? name),
  };
}

export function tagMode(params: Params): "add" | "remove" | "replace" {
  const mode = valueText(params["mode"]).toLowerCase();
  return mode === "set" || mode === "replace" ? "replace" : mode === "remove" ? "remove" : "add";
}

function storedTags(params: Params): Json[] {
  const tags = params["tags"] ?? params["tag"];
  return Array.isArray(tags) ? tags : splitList(valueText(tags));
}

function nameOfTag(tag: Json): string {
  return valueText(tag && typeof tag === "object" && !Array.isArray(tag) ? tag["name"] : tag);
}
