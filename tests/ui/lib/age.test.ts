import { expect, test } from "vitest";
import { ageOf } from "../../../ui/lib/age";

test.each([
  [59, { unit: "seconds", count: 59 }, { unit: "seconds", count: 59 }],
  [90, { unit: "minutes", count: 1 }, { unit: "minutes", count: 2 }],
  [3_599, { unit: "minutes", count: 59 }, { unit: "hours", count: 1 }],
  [86_399, { unit: "hours", count: 23 }, { unit: "days", count: 1 }],
  [6.5 * 86_400, { unit: "days", count: 6 }, { unit: "days", count: 7 }],
])("%i seconds fill a unit, or come near it", (seconds, filled, near) => {
  expect(ageOf("1970-01-01T00:00:00Z", seconds * 1000)).toEqual(filled);
  expect(ageOf(0, seconds * 1000, Math.round)).toEqual(near);
});

test("what is no time has no age", () => {
  expect(ageOf("", 0)).toBeUndefined();
});
