// What devices should know after they have told each other all their corrections.
import { expect } from "vitest";
import type { Device } from "./device";

export interface GraphEvent {
  stamp: string; // Sorts as stamps do.
  id: string;
  team: string | null;
  // Of a deletion, only `kind`. One that says `joined_to` is a join of two entities that turned out to be one.
  edit: {
    name?: string;
    former_name?: string;
    kind?: string;
    properties?: { mark?: string };
    joined_to?: string;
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

// Of all that were joined, the newest correction counts. `joinedHere`: those of which no team was told.
export function newestEntities(events: GraphEvent[], joinedHere: { id: string; joined_to: string }[] = []) {
  const groups = new Map<string, Set<string>>();
  const groupOf = (id: string) => groups.get(id) ?? new Set([id]);
  const join = (id: string, other: string) => {
    const all = new Set([...groupOf(id), ...groupOf(other)]);
    for (const one of all) groups.set(one, all);
  };
  for (const { id, joined_to } of joinedHere) join(id, joined_to);
  for (const { id, edit } of events) {
    if (!edit?.joined_to) continue;
    expectSameName(events, groupOf(id), groupOf(edit.joined_to));
    join(id, edit.joined_to);
  }
  const newest = new Map<Set<string> | string, GraphEvent>();
  for (const event of events.filter(({ edit }) => !edit?.joined_to)) {
    const key = groups.get(event.id) ?? event.id;
    if (event.stamp > (newest.get(key)?.stamp ?? "")) newest.set(key, event);
  }
  return [...newest.values()]
    .flatMap(({ id, edit }) =>
      edit?.name
        ? { id, name: edit.name, kind: edit.kind!, properties: JSON.stringify(edit.properties) }
        : [],
    )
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
