import { expect, test } from "vitest";
import { formatBytes, sizeIn } from "../../../ui/text/bytes";

test.for([
  [1, "1 byte"],
  [1023, "1,023 bytes"],
  [2 ** 20 - 1, "1,023 KB"],
  [2 ** 30 - 1, "1,023 MB"],
  [1.25 * 2 ** 30, "1.3 GB"],
  [5000 * 2 ** 40, "5,000.0 TB"],
] as const)("%d bytes are %s", ([bytes, text]) => {
  expect(formatBytes(bytes)).toBe(text);
});

test("a size in a given unit", () => {
  expect(sizeIn("kb", 1.5, 1)).toBe("1.5 KB");
});
