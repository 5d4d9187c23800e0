import { expect, test } from "vitest";
import { folderProblem, placedFolder } from "../../../ui/plan/folderPaths";
import { cases } from "../cases";

test.each(cases<{ root: string; target: string; is: string }>("folder_paths", "sanitize_target_folder"))(
  "$target in $root is $is",
  ({ root, target, is }) => expect(placedFolder(root, target)).toBe(is),
);

test.each([
  ["Letters/2024", undefined],
  ["/home/t/in/Letters", undefined],
  ["/etc", "elsewhere"],
  ["/home/t/inner", "elsewhere"],
  ["~/Letters", "elsewhere"],
  ["C:\\Letters", "elsewhere"],
  ["a:b*?", undefined],
  ["~old", undefined],
  ["Letters/.git", "hidden"],
  ["é".repeat(127), undefined],
])("%s typed as a folder: %s", (typed, problem) => {
  expect(folderProblem(typed, "/home/t/in")).toBe(problem);
});

test.each(cases<string>("folder_paths", "can_be_no_folder"))("nobody can type %s", (typed) =>
  expect(folderProblem(typed, "/home/t/in")).toBeDefined(),
);
