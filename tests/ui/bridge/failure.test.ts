import { expect, test } from "vitest";
import { errorText, splitCode } from "../../../ui/bridge/failure";

test.for([
  ["Template not found", "Template not found"],
  ["", ""],
  [new Error("no answer"), "no answer"],
  [{ kind: "io", message: "disk full" }, "disk full"],
  [{ message: 7 }, "[object Object]"],
  [null, "null"],
  [undefined, "undefined"],
  [404, "404"],
] as const)("%j reads %j", ([failure, text]) => {
  expect(errorText(failure)).toBe(text);
});

test.for([
  ["SORT_CANCELLED: stopped by the user", { code: "SORT_CANCELLED", text: "stopped by the user" }],
  ["AUTH_EXPIRED_401:", { code: "AUTH_EXPIRED_401", text: "" }],
  ["NO_MODEL: first line\nsecond line", { code: "NO_MODEL", text: "first line\nsecond line" }],
  ["Query: no such table", { text: "Query: no such table" }],
  ["A: too short for a code", { text: "A: too short for a code" }],
  ["cancelled", { text: "cancelled" }],
] as const)("the code in front of %j", ([text, parts]) => {
  expect(splitCode(text)).toEqual(parts);
});
