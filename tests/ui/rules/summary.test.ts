import { expect, test } from "vitest";
import type { Action, Condition } from "../../../ui/generated/commands";
import { actionText } from "../../../ui/rules/summary/actionText";
import { conditionText } from "../../../ui/rules/summary/conditionText";

test.each<[Partial<Condition>, string]>([
  [{ comparator: "equals", value: ".pdf" }, "File extension equals “.pdf”"],
  [{ comparator: "in", value: ["pdf", "txt"] }, "File extension is one of “pdf, txt”"],
  [{ comparator: "exists" }, "File extension has a value"],
  [
    { field: "file.name", comparator: "contains", value: "{field}", negate: true, case_sensitive: true },
    "Not: File name contains “{field}” (case sensitive)",
  ],
  [
    { field: "file.created.year", comparator: "gt", value: 2020 },
    "Year of “Date created” greater than “2020”",
  ],
  [
    { field: "file.size", comparator: "between", value: ["1,2 MB", "3,4 MB"] },
    "File size is between “1,2 MB, 3,4 MB”",
  ],
  [{ field: "file.path", comparator: "regex", value: "^/in" }, "File path matches regex “^/in”"],
  [{ field: "file.mood", comparator: "feels", value: "odd" }, "file.mood feels “odd”"],
])("the condition %o reads %s", (condition, text) => {
  expect(conditionText({ field: "file.extension", comparator: "", value: null, ...condition })).toBe(text);
});

test.each<[string, Action["params"], string]>([
  ["MOVE", { target_folder: "Bills" }, "Move to “Bills”"],
  ["MOVE", {}, "Move to a folder that is not chosen yet"],
  ["RENAME", { pattern: "{stem} paid" }, "Rename to “{stem} paid”"],
  ["RENAME", { find: " copy", replace: "" }, "Remove “ copy” from the name"],
  ["RENAME", { find: "a", replace: "b" }, "Replace “a” with “b” in the name"],
  ["RENAME", {}, "Rename to a name that is not chosen yet"],
  ["TAG", { tags: ["red", { name: "blue" }], mode: "add" }, "Add the tags “red” and “blue”"],
  ["TAG", { tags: "red", mode: "remove" }, "Remove the tag “red”"],
  ["EMAIL", { to: "ann" }, "EMAIL: to: ann"],
])("the action %s with %o reads %s", (actionType, params, text) => {
  expect(actionText({ actionType, params } as Action)).toBe(text);
});
