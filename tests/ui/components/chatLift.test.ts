import { expect, test } from "vitest";
import { liftAbove } from "../../../ui/components/chatLift";

// In a window of 1000 by 800 the button covers 956 to 992 across and 718 to 754 down.
test.for<[string, [left: number, top: number, width: number, height: number][], number]>([
  ["nothing floats", [], 0],
  ["a bar lies under it", [[600, 740, 400, 60]], 22],
  [
    "the higher of two bars counts",
    [
      [600, 740, 400, 60],
      [600, 700, 400, 30],
    ],
    62,
  ],
  [
    "a card lies above the bar",
    [
      [600, 640, 380, 60],
      [600, 740, 400, 60],
    ],
    122,
  ],
  ["a bar ends well before it", [[0, 740, 900, 60]], 0],
  ["a bar comes as near as eight pixels", [[0, 740, 948, 60]], 0],
  ["a bar comes nearer than that", [[0, 740, 949, 60]], 22],
  ["a bar is not drawn", [[600, 740, 400, 0]], 0],
  ["a panel fills the window", [[0, 0, 1000, 800]], 664],
])("how far the chat button rises when %s", ([, boxes, lift]) => {
  const rectangles = boxes.map(([left, top, width, height]) => new DOMRect(left, top, width, height));
  expect(liftAbove(rectangles, 1000, 800)).toBe(lift);
});
