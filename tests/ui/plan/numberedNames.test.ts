import { expect, test } from "vitest";
import { numberedNames } from "../../../ui/plan/numberedNames";

// Each row is "source > folder", perhaps with "> new name"; a "-" in front leaves it out.
test.each([
  [
    "equal names",
    ["a.txt > A", "x/a.txt > A", "y/a.txt > A"],
    { "x/a.txt": "a (1).txt", "y/a.txt": "a (2).txt" },
  ],
  ["equal names in two folders", ["a.txt > A", "x/a.txt > B"], {}],
  ["names that differ in case", ["a.txt > A", "x/A.txt > A"], {}],
  ["one that is left out", ["-a.txt > A", "x/a.txt > A"], {}],
  ["one that lies there already", ["a.txt > A", "A/a.txt > A"], { "a.txt": "a (1).txt" }],
  ["one that is left where the other goes", ["README > A", "-A/README > B"], { README: "README (1)" }],
  ["new names", ["1.pdf > A > Rent.pdf", "2.pdf > A > Rent.pdf"], { "2.pdf": "Rent (1).pdf" }],
  ["a number that is taken", ["a.gz > A", "a (1).gz > A", "x/a.gz > A"], { "x/a.gz": "a (2).gz" }],
])("%s", (_, lines, expected) => {
  const pathOf = (line: string) => `/in/${line.split(" > ")[0]!.replace(/^-/, "")}`;
  const rows = lines.map((line) => {
    const [file, targetFolder, rename = null] = line.split(" > ") as [string, string, string?];
    return { file, sourcePath: pathOf(line), targetFolder, rename };
  });
  const skipped = new Set(lines.filter((line) => line.startsWith("-")).map(pathOf));
  const names = [...numberedNames(rows, skipped, "/in")].map(([path, name]) => [path.slice(4), name]);
  expect(Object.fromEntries(names)).toEqual(expected);
});
