import { expect, test } from "vitest";
import { placeHint, type Box, type Position } from "../../../ui/components/tooltip.svelte";

const hint = { width: 100, height: 20 };
const middle: Box = { left: 400, top: 300, width: 40, height: 30 };
const dialog: Box = { left: 300, top: 200, width: 200, height: 150 };

// The window of these tests is 1024 by 768.
test.for<[string, Position, Box, Box | undefined, { left: number; top: number }]>([
  ["above", "top", middle, undefined, { left: 370, top: 274 }],
  ["below", "bottom", middle, undefined, { left: 370, top: 336 }],
  ["to the left", "left", middle, undefined, { left: 294, top: 305 }],
  ["to the right", "right", middle, undefined, { left: 446, top: 305 }],
  ["inside the window's left edge", "top", { ...middle, left: 0 }, undefined, { left: 8, top: 274 }],
  ["inside the window's right edge", "top", { ...middle, left: 1000 }, undefined, { left: 916, top: 274 }],
  ["inside the window's top edge", "top", { ...middle, top: 10 }, undefined, { left: 370, top: 8 }],
  ["inside the dialog's left edge", "left", { ...middle, left: 320 }, dialog, { left: 312, top: 305 }],
  ["inside the dialog's right edge", "right", middle, dialog, { left: 388, top: 305 }],
  ["inside the dialog's top edge", "top", { ...middle, top: 210 }, dialog, { left: 370, top: 212 }],
  ["inside the dialog's bottom edge", "bottom", middle, dialog, { left: 370, top: 318 }],
])("a hint stands %s", ([, position, target, within, place]) => {
  expect(placeHint(target, hint, position, within)).toEqual(place);
});
