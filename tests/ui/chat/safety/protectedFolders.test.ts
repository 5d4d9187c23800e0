import { expect, test } from "vitest";
import { kProtected, protectionOf, scopeOf } from "../../../../ui/chat/safety/protectedFolders";
import { phrases } from "../../../../ui/generated/commands";
import { cases } from "../../cases";

test.each(
  cases<{ home: string; folder: string; is: string }>("protected_folders", "classify_protected_folder"),
)("$folder is judged as the core judges it", ({ home, folder, is }) => {
  const protection = protectionOf(folder, home);
  expect(protection ? phrases[protection] : "").toBe(is);
  expect(protection ? kProtected[protection] : "").toBe(is);
});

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
