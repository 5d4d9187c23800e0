import { expect, test } from "vitest";
import { protectedReason, scopeOf } from "../../../../ui/chat/safety/protectedFolders";
import { cases } from "../../cases";

test.each(
  cases<{ home: string; folder: string; is: string }>("protected_folders", "classify_protected_folder"),
)("$folder is judged as the core judges it", ({ home, folder, is }) =>
  expect(protectedReason(folder, home) ?? "").toBe(is),
);

test.each([
  ["/home/ann/Work", "ok"],
  ["/home/ann/Work/2024", "ok"],
  ["/home/ann/work", "outside"],
  ["/home/ann/Workshop", "outside"],
  ["/home/ann/Work/../Diary", "outside"],
  ["/home/ann/Diary", "outside"],
  ["/home/ann/.ssh", "protected"],
])("with Work and the home folder as roots, %s is %s", (folder, kind) => {
  expect(scopeOf(folder, ["/home/ann/Work", "/home/ann"], "/home/ann").kind).toBe(kind);
});
