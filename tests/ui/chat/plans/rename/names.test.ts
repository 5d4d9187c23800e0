import { expect, test } from "vitest";
import { buildDateNames } from "../../../../../ui/chat/plans/rename/names";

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
  );
  expect(rows.map(({ to }) => to)).toEqual(["2021-03-05 a.txt", "2024-03-05 b.txt"]);
  expect(noDate).toBe(1);
});

test("long names that are cut to the same are numbered, and still fit into 255 bytes", () => {
  const long = "ä".repeat(124);
  const { rows } = rename([`${long}1.txt`, noonOf(2024)], [`${long}2.txt`, noonOf(2024)]);
  expect(rows.map(({ to }) => to)).toEqual([
    `2024-03-05 ${"ä".repeat(120)}.txt`,
    `2024-03-05 ${"ä".repeat(118)} (2).txt`,
  ]);
});
