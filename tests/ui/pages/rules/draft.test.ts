import { expect, test } from "vitest";
import type { Json } from "../../../../ui/generated/commands";
import {
  draftAction,
  draftGroup,
  newDraft,
  newGroup,
  ruleOf,
  type DraftCondition,
} from "../../../../ui/pages/rules/logic/draft";
import { draftProblems } from "../../../../ui/pages/rules/logic/validation";
import { joinList } from "../../../../ui/lib/splitList";
import { withTags } from "../../../../ui/rules/words/actions";
import { Dice } from "../../../program/walk/dice";

const action = (actionType: string, params: Json) =>
  draftAction({ actionType, params, continueOnError: false, orderIndex: 0 });
const groupOf = (comparator: string, value: Json, field = "file.name") =>
  draftGroup({ operator: "all", conditions: [{ field, comparator, value }] });

test.each<[string, Json, Partial<DraftCondition>, Json]>([
  ["IN", ["Smith, Jones", "Lee"], {}, ["Smith, Jones", "Lee"]],
  ["in", ["Smith, Jones"], { comparator: "not_in" }, ["Smith, Jones"]],
  ["in", ["a"], { value: " a, ,b " }, ["a", "b"]],
  ["in", ["a", "b"], { comparator: "equals" }, "a, b"],
  ["equals", "a, b", { comparator: "in" }, ["a", "b"]],
  ["gt", 5, {}, 5],
  ["between", { min: 1, max: 5 }, {}, { min: 1, max: 5 }],
  ["between", { min: 1, max: 5 }, { value: '{"min":2,"max":5}' }, { min: 2, max: 5 }],
  ["between", [1, 5], { value: "1, 9" }, ["1", "9"]],
])("%s %j, edited with %j, is saved as %j", (comparator, value, edit, saved) => {
  const conditions = groupOf(comparator, value);
  Object.assign(conditions.conditions[0]!, edit);
  expect(ruleOf({ ...newDraft(), conditions }, "").conditions.conditions).toEqual([
    { field: "file.name", comparator: edit.comparator ?? comparator.toLowerCase(), value: saved },
  ]);
});

test.each([
  ["between", "1,2 MB, 3,4 MB", ["1,2 MB", "3,4 MB"]],
  ["between", "1MB,5MB", ["1MB", "5MB"]],
  ["between", "1,2 MB, 3,4 MB, 5 MB", ["1,2 MB", "3,4 MB", "5 MB"]], // The core refuses it.
  ["in", '"1,2 MB", 3 MB', ["1,2 MB", "3 MB"]],
])("the sizes of %s %j are saved as %j, and shown without quotation marks", (comparator, typed, saved) => {
  const conditions = groupOf(comparator, ["1 MB"], "file.size");
  conditions.conditions[0]!.value = typed;
  expect(ruleOf({ ...newDraft(), conditions }, "").conditions.conditions![0]!.value).toEqual(saved);
  expect(groupOf(comparator, saved, "file.size").conditions[0]!.value).toBe(saved.join(", "));
});

// A rule that shall leave some names alone, edited at one of them, must not forget the others.
test("a list of odd names is read back as it was shown, but for the one that was edited", () => {
  const kParts = [",", "，", "、", '"', "“", "”", " ", "\n", "", "春茶", "Smith", "b.txt", ".", "(1)", "\\"];
  for (let seed = 1; seed <= 300; ++seed) {
    const dice = new Dice(seed);
    const name = () => Array.from({ length: 1 + dice.roll() * 5 }, () => dice.pick(kParts)).join("");
    const names = Array.from({ length: 2 + dice.roll() * 4 }, (_, place) => `${name()}${place}${name()}`);
    const conditions = groupOf(dice.pick(["in", "not_in", "contains"]), names);
    const edited = Math.floor(dice.roll() * names.length);
    const shown = names.map((_, place) => joinList(place === edited ? ["new"] : [names[place]!]));
    conditions.conditions[0]!.value = shown.join(dice.pick([", ", ",", "、", " ，"])).replaceAll("\n", "");
    const saved = ruleOf({ ...newDraft(), conditions }, "").conditions.conditions![0]!.value;
    expect(saved, `SEED=${seed}`).toEqual(names.with(edited, "new"));
  }
});

test("what is loaded comes into one form, and loses nothing", () => {
  expect(
    draftGroup({ operator: "", children: [{ operator: "ANY", children: [{ operator: "ALL" }] }] }),
  ).toEqual(newDraft().conditions);
  expect(action("move", { destination: " ", target_folder: "Bills", own: 1 }).params).toEqual({
    destination: "Bills",
    own: 1,
  });
  const red = { name: "Red", color: 6 };
  expect(withTags({ tags: [red, "Old"] }, "New, ,Red")).toEqual({ tags: ["New", red] });
});

test.each<[string, Json, string?]>([
  ["regex", "(?i)^img_(?P<n>\\d+)"],
  ["regex", "(?<=a)b<c>"],
  ["regex", "[a", "invalidRegex"],
  ["in", " , ", "conditionValue"],
  ["equals", " ", "conditionValue"],
  ["contains", " "],
  ["contains", "", "conditionValue"],
  ["equals", 0],
  ["not_exists", null],
])("the condition %s %j has the problem %s", (comparator, value, problem) => {
  const conditions = groupOf(comparator, null);
  conditions.conditions[0]!.value = String(value ?? "");
  const problems = draftProblems({ ...newDraft(), conditions, actions: [action("MOVE", { to: "a" })] });
  expect(problems.map(({ key }) => key.split(".").at(-1))).toEqual(problem ? [problem] : []);
});

test("problems are numbered through the whole tree", () => {
  const conditions = {
    ...groupOf("equals", "a"),
    children: [{ ...newGroup(), children: [newDraft().conditions] }],
  };
  const actions = [
    action("RENAME", { find: " " }),
    action("RENAME", {}),
    action("TAG", { mode: "replace" }),
    action("TAG", { tags: [" "] }),
    action("COPY", { to: "a" }),
  ];
  expect(
    draftProblems({ ...newDraft(), conditions, actions }).map(
      ({ key, n }) => `${key.split(".").at(-1)} ${n}`,
    ),
  ).toEqual(["conditionValue 2", "emptyGroup 2", "needs_pattern 2", "tagsEmpty 4", "unknown_action 5"]);
});
