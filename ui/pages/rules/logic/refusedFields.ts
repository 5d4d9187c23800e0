// What the core has refused in a draft. A field stays marked until its condition or action is changed.
import type { Draft, DraftAction, DraftCondition, DraftGroup } from "./draft";

export interface RefusedField {
  part: DraftAction | DraftCondition;
  param: string; // Of an action: "destination". Empty for a condition.
  was: string;
}

// `places`: "actions/0/destination conditions/children/0/conditions/1".
export function refusedFields(draft: Draft, places: string): RefusedField[] {
  return places.split(" ").flatMap((place) => {
    const { part, param } = partAt(draft, place.split("/"));
    return part ? [{ part, param, was: JSON.stringify(part) }] : [];
  });
}

function partAt({ actions, conditions }: Draft, [root, ...words]: string[]) {
  if (root === "actions") return { part: actions[Number(words[0])], param: words[1] ?? "" };
  let group: DraftGroup | undefined = conditions;
  while (words[0] === "children") group = group?.children[Number(words.splice(0, 2)[1])];
  return { part: group?.conditions[Number(words.at(-1))], param: "" };
}

export function isRefused(fields: readonly RefusedField[] | undefined, part: object, param = ""): boolean {
  return !!fields?.some(
    (field) => field.part === part && field.param === param && field.was === JSON.stringify(part),
  );
}
