import { expect, test } from "vitest";
import { errorText } from "../../../ui/bridge/failure";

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
