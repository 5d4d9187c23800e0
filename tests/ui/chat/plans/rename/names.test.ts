import { expect, test } from "vitest";
import { buildDateNames, buildGivenNames } from "../../../../../ui/chat/plans/rename/names";

const noonOf = (year: number) => String(new Date(year, 2, 5, 12).getTime() / 1_000);

function rename(...files: [name: string, createdAt: string, modifiedAt?: string][]) {
  const scanned = files.map(([name, createdAt, modifiedAt = "0"]) => ({
    name,
    path: `/in/${name}`,
    createdAt,
    modifiedAt,
  }));
  return buildDateNames("/in", scanned, { source: "created", format: "YYYY-MM-DD" });
}

test('times come as decimal texts, and "0" is no day of 1970', () => {
  const { rows, noDate } = rename(
    ["a.txt", noonOf(2021), noonOf(2024)],
    ["b.txt", "0", noonOf(2024)],
    ["c.txt", "0"],
    ["copy.txt", noonOf(2024), noonOf(2019)],
  );
  expect(rows.map(({ to }) => to)).toEqual(["2021-03-05 a.txt", "2024-03-05 b.txt", "2019-03-05 copy.txt"]);
  expect(noDate).toBe(1);
});

test.each([
  ["IMG-20250303-WA0001.jpg", "2025-03-03 IMG-20250303-WA0001.jpg"],
  ["VID_20250303101112.mp4", "2025-03-03 VID_20250303101112.mp4"],
  ["Screenshot 2025-03-03 at 9.png", "2025-03-03 Screenshot 2025-03-03 at 9.png"],
  ["IMG_20251399.jpg", "2024-03-05 IMG_20251399.jpg"],
  ["IMG_120250303.jpg", "2024-03-05 IMG_120250303.jpg"],
  ["20250303_1.jpg", undefined], // It begins with its date.
])("without a recorded day, the one in the name of %j counts before that of the file", (name, to) => {
  const file = { name, path: `/in/${name}`, createdAt: noonOf(2024), modifiedAt: "0" };
  const { rows } = buildDateNames("/in", [file], { source: "taken", format: "YYYY-MM-DD" });
  expect(rows[0]?.to).toBe(to);
});

test("edits get the new name of their photo, whatever their own date", () => {
  const owners = {
    "a.jpg": null,
    "a.xmp": "a.jpg",
    "a.jpg.xmp": "a.jpg",
    "2024-03-05 b.jpg": "",
    "b.xmp": "b",
  };
  const files = Object.entries(owners).map(([name, owner]) => {
    const times = { createdAt: noonOf(owner ? 2026 : 2024), modifiedAt: "0" };
    return { name, path: `/in/${name}`, ...times, ...(owner && { belongsTo: `/in/${owner}` }) };
  });
  const dated = buildDateNames("/in", files, { source: "created", format: "YYYY-MM-DD" });
  const given = buildGivenNames("/in", files, [{ from: "a.jpg", to: "2024-03-05 a.jpg" }]);
  for (const { rows } of [dated, given])
    expect(rows.map(({ to }) => to)).toEqual([
      "2024-03-05 a.jpg",
      "2024-03-05 a.xmp",
      "2024-03-05 a.jpg.xmp",
    ]);
});

test("long names that are cut to the same are numbered, and still fit into 255 bytes", () => {
  const long = "ä".repeat(124);
  const { rows } = rename([`${long}1.txt`, noonOf(2024)], [`${long}2.txt`, noonOf(2024)]);
  expect(rows.map(({ to }) => to)).toEqual([
    `2024-03-05 ${"ä".repeat(120)}.txt`,
    `2024-03-05 ${"ä".repeat(118)} (2).txt`,
  ]);
});

test.each([
  ["a>b b>a", "a>b b>a"],
  ["a>b b>c c>a", "a>b b>c c>a"],
  ["a>b b>c", ""], // "c" stays, and so "b" does.
  ["a>b b>d", "a>b b>d"],
  ["a>d b>d", "a>d"],
])("of the files a, b and c, %j can be renamed: %j", (wanted, possible) => {
  const files = ["a", "b", "c"].map((name) => ({ name, path: `/in/${name}` }));
  const names = wanted.split(" ").map((pair) => ({ from: pair[0]!, to: pair[2]! }));
  const { rows, refused } = buildGivenNames("/in", files, names);
  expect(rows.map(({ from, to }) => `${from}>${to}`).join(" ")).toBe(possible);
  expect(refused.every(({ why }) => why === "taken")).toBe(true);
  expect(rows.length + refused.length).toBe(names.length);
});

test.each([
  ["two  blanks.txt", "two blanks.txt", "two blanks.txt", undefined],
  ["two  blanks.txt", "two  blanks.txt", "two  blanks.txt", undefined],
  ["CAPS Report.TXT", "Old/caps report", "caps report", undefined],
  ["why? 1:2.txt", "why? 1:2", "why? 1:2", undefined],
  ["two  blanks.txt", "two  blanks.txt", "two blanks.txt", "two blanks.txt"],
  ["CAPS Report.TXT", "CAPS Report.TXT", "caps report.txt", "caps report.txt"],
])("%j, which a model calls %j and then %j, becomes %j", (name, from, to, becomes) => {
  const files = [{ name, path: `/in/${from.startsWith("Old/") ? "Old/" : ""}${name}` }];
  const { rows, refused } = buildGivenNames("/in", files, [{ from, to }]);
  expect(rows[0]?.to).toBe(becomes);
  expect(refused[0]?.why).toBe(becomes ? undefined : "unchanged");
});
