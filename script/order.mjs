// The order of the house, as the code has it. Every #include and import of src/, service/ and ui/ must keep
// two rules:
//   - a room includes exactly the rooms that its USES names in src/CMakeLists.txt;
//   - no folders use each other in a circle. The files that lie in a folder itself count as one more of its
//     subfolders.
import { posix } from "node:path";

/** `files` maps paths to their texts. Answers a sentence for each breach. */
export function breaches(files) {
  const uses = [...files].flatMap(([from, text]) => targets(from, text).map((to) => ({ from, to })));
  return [...undeclaredRooms(uses, declaredRooms(files.get("src/CMakeLists.txt"))), ...circles(uses)];
}

function targets(file, text) {
  const all = (pattern) => [...text.matchAll(pattern)].map((match) => match[1]);
  if (/\.(h|cpp)$/.test(file)) {
    const fromTop = (path) => (/^(service|tests)\//.test(path) ? path : posix.join("src", path));
    return all(/^\s*#\s*include "(.+?)"/gm).map(fromTop);
  }
  if (!/\.(ts|svelte)$/.test(file)) return [];
  return all(/\b(?:from|import)[\s(]*"(\.\.?\/.+?)"/g).map((path) => posix.join(posix.dirname(file), path));
}

function declaredRooms(cmake) {
  const rooms = new Map();
  for (const [, name, rest] of cmake.matchAll(/^quorva_room\((\w+)([^)]*)\)/gm)) {
    rooms.set(name, new Set(/USES([a-z_\s]+)/.exec(rest)?.[1].match(/\w+/g)));
  }
  return rooms;
}

// Nothing for pages and for src/main.cpp, which may use every room.
function roomOf(path) {
  return /^(?:src\/|(?=service\/|tests\/))(\w+)\//.exec(path)?.[1];
}

function* undeclaredRooms(uses, rooms) {
  const used = new Set();
  for (const { from, to } of uses) {
    const [room, other] = [roomOf(from), roomOf(to)];
    if (!room || room === other) continue;
    used.add(`${room} ${other}`);
    if (!rooms.get(room)?.has(other)) yield `${from} includes ${to}, which the USES of ${room} don't allow`;
  }
  for (const [room, others] of rooms) {
    for (const other of others) {
      if (!used.has(`${room} ${other}`)) yield `${room} names ${other} in its USES and never includes it`;
    }
  }
}

// The two folders at which the paths part ways: "ui/pages/" and "ui/shell/", or "ui/." for a file in ui/.
function parting(from, to) {
  const [a, b] = [from, to].map((path) => [...posix.dirname(path).split("/"), "."]);
  const depth = a.findIndex((part, place) => part !== b[place]);
  return depth < 0 ? undefined : [a, b].map((parts) => parts.slice(0, depth + 1).join("/"));
}

function* circles(uses) {
  const arrows = new Map(); // Folder, folder that it uses, and one line of code that says so.
  for (const { from, to } of uses) {
    const [a, b] = parting(from, to) ?? [];
    if (a) arrows.set(a, (arrows.get(a) ?? new Map()).set(b, `${from} uses ${to}`));
  }
  const seen = new Set();
  function* follow(way) {
    const here = way.at(-1);
    if (seen.has(here)) return;
    seen.add(here);
    for (const next of arrows.get(here)?.keys() ?? []) {
      if (!way.includes(next)) {
        yield* follow([...way, next]);
        continue;
      }
      const circle = way.slice(way.indexOf(next));
      const lines = circle.map((folder, place) => arrows.get(folder).get(circle[place + 1] ?? next));
      yield `A circle between ${circle.join(", ")}:\n  ${lines.join("\n  ")}`;
    }
  }
  for (const folder of arrows.keys()) yield* follow([folder]);
}
