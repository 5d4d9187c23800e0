import { expect, test } from "vitest";
import { breaches } from "../../script/order.mjs";

const soundHouse = {
  "src/CMakeLists.txt": "quorva_room(base LINKS fmt::fmt)\nquorva_room(files USES base\n  LINKS zip)\n",
  "src/base/text.h": "",
  "src/files/read/walk.h": '#include "base/text.h"',
  "src/files/move/move.h": '#include "files/read/walk.h"',
  "src/files/commands.cpp": '#include "files/move/move.h"',
  "ui/shell/Shell.svelte": 'const page = import("../pages/sort/SortPage.svelte");',
};

test.each([
  ["a sound house", {}, []],
  ["an upward include", { "src/base/log.h": '#include "files/read/walk.h"' }, [/base don't allow/, /circle/]],
  ["a room named in vain", { "src/files/read/walk.h": "" }, [/files names base/]],
  ["two subfolders", { "src/files/read/scan.h": '#include "files/move/move.h"' }, [/circle/]],
  ["a subfolder and its room", { "src/files/read/scan.h": '#include "files/commands.h"' }, [/circle/]],
  ["pages", { "ui/pages/a/b.ts": 'import type { Page } from "../../shell/pages";' }, [/circle/]],
])("the order check: %s", (_, changes, expected) => {
  const files = new Map(Object.entries({ ...soundHouse, ...changes }));
  expect(breaches(files)).toEqual(expected.map((pattern) => expect.stringMatching(pattern)));
});
