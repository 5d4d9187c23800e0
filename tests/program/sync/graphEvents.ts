// What devices should know after they have told each other all their corrections.
import { expect } from "vitest";
import type { Device } from "./device";

export interface GraphEvent {
  stamp: string; // Sorts as stamps do.
  id: string;
  team: string | null;
  // `changed` names the fields that are new. Of a deletion, only `kind`. One that says `joined_to` is a join of two entities that turned out to be one.
  edit: {
    name?: string;
    former_name?: string;
    kind?: string;
    properties?: { mark?: string };
    joined_to?: string;
    changed?: string[];
  } | null;
}

export function graphEventsOf(device: Device): GraphEvent[] {
  return device
    .select<{
      hlc: string;
      target_id: string;
      team: string | null;
      payload: string | null;
    }>("SELECT hlc, target_id, team, payload FROM sync_events")
    .map(({ hlc, target_id: id, team, payload }) => ({
      stamp: hlc.replace(/^(\d+):(\d+)/, (_, ms, n) => ms + n.padStart(10, "0")),
      id,
      team,
      edit: JSON.parse(payload ?? "null"),
    }));
}

// Of all that were joined, the newest correction of each field counts.
export function newestEntities(events: GraphEvent[]) {
  const groups = new Map<string, Set<string>>();
  const groupOf = (id: string) => groups.get(id) ?? new Set([id]);
  for (const { id, edit } of events) {
    if (!edit?.joined_to) continue;
    expectSameName(events, groupOf(id), groupOf(edit.joined_to));
    const all = new Set([...groupOf(id), ...groupOf(edit.joined_to)]);
    for (const one of all) groups.set(one, all);
  }
  const told = new Map<Set<string> | string, GraphEvent[]>();
  for (const event of events.filter(({ edit }) => !edit?.joined_to)) {
    const key = groups.get(event.id) ?? event.id;
    told.set(key, [...(told.get(key) ?? []), event]);
  }
  return [...told.values()]
    .flatMap((events) => {
      events.sort((a, b) => (a.stamp < b.stamp ? 1 : -1));
      if (!events[0]!.edit?.name) return [];
      const edits = events.flatMap(({ edit }) => (edit?.name ? [edit] : []));
      const newest = (field: "name" | "kind" | "properties") =>
        (edits.find(({ changed }) => changed!.includes(field)) ?? edits.at(-1)!)[field]!;
      return { name: newest("name"), kind: newest("kind"), properties: JSON.stringify(newest("properties")) };
    })
    .sort((a, b) => (a.name < b.name ? -1 : 1));
}

// Nothing else is a reason to join two.
function expectSameName(events: GraphEvent[], one: Set<string>, other: Set<string>) {
  if (one === other) return;
  const namesOf = (ids: Set<string>) =>
    events.flatMap(({ id, edit }) => (ids.has(id) && edit?.name ? [edit.name, edit.former_name] : []));
  const shared = namesOf(one).filter((name) => name && namesOf(other).includes(name));
  expect(shared, `why ${[...one]} and ${[...other]} are one`).not.toEqual([]);
}
