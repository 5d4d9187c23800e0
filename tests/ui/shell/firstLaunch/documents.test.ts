import { expect, test } from "vitest";
import { commonestWord, isDocument, isWorthShowing } from "../../../../ui/shell/firstLaunch/documents";

test.each([
  ["person", "Ann Lee", true],
  ["document", "Lease agreement", true],
  ["document", "The May-Bill", false],
  ["topic", "2026", false],
  ["topic", "userName", false],
  ["topic", "user_name", false],
  ["topic", "Page", false],
  ["person", "ann@example.com", false],
])("the %s %s is shown: %s", (kind, name, isShown) => {
  expect(isWorthShowing({ kind, name }, "/in/may bill.pdf")).toBe(isShown);
});

test.each([
  [["Bill 2026.pdf", "2026 bill.pdf", "Lease lease lease 2026.pdf"], "bill"],
  [["01.pdf", "01 a.pdf"], "01"],
  [["a.pdf"], "a.pdf"],
])("the demonstration finds something among %j", (names, word) => {
  expect(commonestWord(names.map((name) => `/lease/${name}`))).toBe(word);
});

test("what people write is sorted, whatever office wrote it, and photos and programs aren't", () => {
  const files = ["/in/letter.RTF", "/in/costs.ods", "/in/bill.pdf", "/in/scan.tif", "/in/setup.zip"];
  expect(files.filter(isDocument)).toEqual(files.slice(0, 3));
});
