import { expect, test } from "vitest";
import { layOutRows } from "../../../ui/components/rowLayout";

// Rows of 20, 10, 50 and 20.
const uneven = layOutRows(4, 20, (index) => [undefined, 10, 50][index]);
const even = layOutRows(4, 20);

test.each([
  [even, 80, [0, 20, 40, 60]],
  [uneven, 100, [0, 20, 30, 80]],
])("each row stands below the one before it", (layout, height, tops) => {
  expect(layout.height).toBe(height);
  expect(tops.map((_, index) => layout.top(index))).toEqual(tops);
  expect(tops.map((top) => layout.at(top))).toEqual([0, 1, 2, 3]);
  expect(tops.map((top) => layout.at(top - 1))).toEqual([0, 0, 1, 2]);
  expect(layout.at(1_000)).toBe(3);
});
