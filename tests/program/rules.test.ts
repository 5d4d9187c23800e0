// Rules on their pages in the real program. Only the language model is a stand-in.
import { existsSync, readFileSync } from "node:fs";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { useBrowser } from "./browser";
import { look, write } from "./folder";
import { makeHome, startQuorva, startSignedIn, type Quorva } from "./quorva";
import { press, startSorting } from "./sorting";

const newProfile = useBrowser();

const open = (page: Page, quorva: Quorva, path: string, query = "") =>
  page.goto(quorva.url.replace("/?", `${path}?${query}&`));
const see = (page: Page, text: string) => page.getByText(text).first().waitFor();

async function startWithoutModel(files: string[], { slowDisk = false } = {}) {
  const home = makeHome();
  const folder = `${home}/Downloads/in`;
  write(folder, Object.fromEntries(files.map((file) => [file, `This is ${file}`])));
  const quorva = await startSignedIn(home, {
    endpoints: "ollama=http://127.0.0.1:1;lmstudio=http://127.0.0.1:1",
    slowDisk,
  });
  const page = await (await newProfile()).newPage();
  return { home, folder, quorva, page };
}

const extensionIs = (value: string) => ({
  conditions: [{ field: "file.extension", comparator: "equals", value }],
});
const moveTo = (destination: string) => [{ actionType: "MOVE", params: { destination } }];

test("without a model a rule is built by hand, previewed, run and undone", async () => {
  const { folder, quorva, page } = await startWithoutModel(["a.pdf", "b.pdf", "notes.txt"]);
  const before = look(folder);
  await open(page, quorva, "/automations/create", "prompt=Move%20PDFs");
  await press(page, "Generate Rule");
  await page.getByRole("alert").getByRole("link", { name: "AI processing settings" }).waitFor();
  expect(await page.getByRole("alert").innerText()).toContain(
    "No language model is set up yet. Without a model, Quorva can't write a rule from your words. You can still build one by hand.",
  );

  await press(page, "Or build manually");
  await press(page, "Add condition");
  await press(page, "Save Rule");
  await see(page, "Condition 1 (File extension) has no value. Add at least one action.");
  await page.getByLabel("Condition value").fill(".pfd");
  await press(page, "Add action");
  await page.getByLabel("Destination folder").fill("Papers");
  await quorva.chooseFolder(folder);
  await page.getByRole("button", { name: "Browse" }).last().click();
  await press(page, "Preview rule");
  await see(page, "0 of 3 files");
  expect(await page.getByText("Seen:").innerText()).toContain(".pdf");

  await page.getByLabel("Condition value").fill(".pdf");
  await page.getByText("0 of 3 files").waitFor({ state: "detached" });
  await press(page, "Preview rule");
  await see(page, "2 files matched");
  expect(look(folder)).toEqual(before);
  expect(await quorva.call("get_rules", {})).toEqual([]);

  await page.getByRole("button", { name: "Save and Run" }).dblclick();
  await see(page, "3 evaluated · 2 matched · 2 processed · 0 failed");
  expect(readFileSync(`${folder}/Papers/a.pdf`, "utf8")).toBe("This is a.pdf");
  await press(page, "Undo this run");
  await see(page, "This run was undone");
  expect(look(folder)).toEqual(before);

  await press(page, "Save Changes");
  await see(page, "Rule saved");
  expect(await quorva.call("get_rules", {})).toMatchObject([{ name: "Untitled Rule" }]);
});

test("a large run asks first, and its undo waits while the person looks at another page", async () => {
  const { folder, quorva, page } = await startWithoutModel(
    Array.from({ length: 11 }, (_, n) => `old/${n}.pdf`).concat("a.txt"),
  );
  const before = look(folder);
  await quorva.call("create_rule", {
    rule: { name: "Papers", enabled: true, conditions: extensionIs(".pdf"), actions: moveTo("Papers") },
  });
  await open(page, quorva, "/automations");
  await quorva.chooseFolder(folder);
  await press(page, "Run now");
  await press(page, "Run");
  await press(page, "Include subfolders and run again");
  await see(page, "12 files will be evaluated");
  await press(page, "Run");
  await see(page, "11 files would move into 1 folder.");
  await press(page, "Not now");
  expect(look(folder)).toEqual(before);

  await quorva.chooseFolder(folder);
  for (const button of ["Run now", "Run", "Move 11 files"]) await press(page, button);
  await see(page, "11 processed");
  expect(existsSync(`${folder}/Papers/10.pdf`)).toBe(true);
  await page.getByRole("link", { name: "Activity" }).click();
  await page.goBack();
  await press(page, "Undo this run");
  await see(page, "This run was undone");
  expect(look(folder)).toEqual(before);

  await open(page, quorva, "/sort", `folder=${encodeURIComponent(`${folder}/old`)}`);
  for (const button of ["Use a saved rule instead", "Papers", "Run rule on 11 files", "Move 11 files"])
    await press(page, button);
  await see(page, "11 evaluated, 11 matched, 11 processed");
  expect(existsSync(`${folder}/old/Papers/0.pdf`)).toBe(true);
});

test("a sentence becomes a rule, which is repaired, refined and saved", async () => {
  const { models, quorva, page } = await startSorting(newProfile, []);
  const says = (conditions: object, actions: object = moveTo("Papers")) => ({
    text: JSON.stringify({
      success: true,
      rule: { name: "Papers", conditions, actions, trigger_type: "on_change" },
    }),
  });
  const idleRename = says(extensionIs(".pdf"), [{ type: "RENAME", params: { pattern: "{file.stem}" } }]);
  const refine = async (words: string) => {
    await page.getByLabel("Describe how to refine this rule").fill(words);
    await page.keyboard.press("Enter");
  };

  await models.play([says({}), says(extensionIs(".pdf"))]);
  await open(page, quorva, "/automations/create");
  await page.getByLabel("Describe what you want to automate").fill("PDFs go to Papers");
  await page.keyboard.press("Control+Enter");
  expect(await page.getByLabel("Condition value").inputValue()).toBe(".pdf");
  expect(await page.getByRole("alert").count()).toBe(0);

  await models.play([idleRename, idleRename]);
  await refine("Give them better names");
  await see(page, "That rename would leave every file name exactly as it is");
  expect(await page.getByLabel("Destination folder").inputValue()).toBe("Papers");

  await models.play([says({}), says({})]);
  await refine("All the others too");
  await see(page, "This rule applies to every file");

  const names = { conditions: [{ field: "file.stem", comparator: "in", value: ["Smith, Jones", "Lee"] }] };
  await models.play([says(names)]);
  await refine("Only those of my clients");
  const value = page.getByLabel("Condition value");
  const isInView = () =>
    value.evaluate((field) => {
      const { top, bottom } = field.getBoundingClientRect();
      return top >= 0 && bottom <= innerHeight;
    });
  await expect.poll(isInView).toBe(true);
  await press(page, "Save Rule");
  await see(page, "save again to keep the rule like this"); // The model has chosen that it runs by itself.
  await press(page, "Save Rule");
  await see(page, "Rule saved");
  expect(await quorva.call("get_rules", {})).toMatchObject([{ conditions: names, triggerType: "on_change" }]);
});

test("a run tells how far it is, and can still be stopped when the editor is left", async () => {
  const files = Array.from({ length: 150 }, (_, number) => `${number}.pdf`);
  const { home, folder, quorva, page } = await startWithoutModel(files, { slowDisk: true });
  const rule = {
    id: "a",
    name: "A",
    enabled: true,
    conditions: extensionIs(".pdf"),
    actions: moveTo("Papers"),
  };
  await quorva.call("create_rule", { rule });
  await open(page, quorva, "/automations/create", "edit=a");
  quorva.chooseFolder(folder);
  await page.getByRole("button", { name: "Browse" }).last().click();
  await press(page, "Save and Run");
  write(home, { crawl: "" });
  await press(page, "Move 150 files");
  await page.getByText(/Done with \d+ of 150 files/).waitFor();

  await page.getByRole("link", { name: "Activity" }).click();
  await see(page, "Your rules are still at work.");
  await page.goBack();
  await page.getByText(/Done with \d+ of 150 files/).waitFor();
  await page.getByText("Your rules are still at work.").waitFor({ state: "detached" });
  await page.getByRole("link", { name: "Activity" }).click();
  await press(page, "Stop");
  await page.getByRole("alert").filter({ hasText: "stopped" }).waitFor();
  expect(files.filter((file) => existsSync(`${folder}/${file}`))).not.toEqual([]);
  await page.getByText("Your rules are still at work.").waitFor({ state: "detached" });
});

test("a draft waits for a person who leaves the editor, and only Cancel drops it", async () => {
  const { quorva, page } = await startWithoutModel([]);
  const [name, describe] = [
    page.getByLabel("Name", { exact: true }),
    page.getByLabel("Describe what you want"),
  ];
  const search = async () => {
    await page.getByRole("heading", { name: /rule$/ }).click(); // Out of the fields.
    await page.keyboard.press("/");
    await page.getByRole("heading", { name: "Search", exact: true }).waitFor();
  };
  const openRules = () => page.getByRole("link", { name: "Rules", exact: true }).first().click();
  const edit = async () => {
    await openRules();
    await page.getByRole("link", { name: "Edit" }).click();
  };

  await open(page, quorva, "/automations/create", "prompt=Move%20PDFs");
  await press(page, "Or build manually");
  await name.fill("Papers");
  await search();
  await openRules();
  await page.getByRole("link", { name: "New rule" }).first().click();
  expect(await name.inputValue()).toBe("Papers");
  await page.getByText("Your changes are not saved yet.").waitFor();
  await press(page, "Add action");
  await page.getByLabel("Destination folder").fill("Papers");
  await press(page, "Save Rule");
  await see(page, "Rule saved");

  await edit();
  await name.fill("Letters");
  await search();
  const [rule] = await quorva.call("get_rules", {});
  await quorva.call("update_rule", { rule: { ...rule!, enabled: false } });
  await edit();
  expect(await name.inputValue()).toBe("Letters");
  await see(page, "This rule is turned off."); // As it is stored now.
  await page.getByRole("link", { name: "Cancel" }).click();
  await edit();
  await see(page, "This rule is turned off.");
  expect(await name.inputValue()).toBe("Papers");
  await edit();
  expect(await name.inputValue()).toBe("Papers");
  expect(await page.getByText("Your changes are not saved yet.").count()).toBe(0);

  await openRules();
  await page.getByRole("link", { name: "New rule" }).click();
  expect(await describe.inputValue()).toBe("");
});

test("the rules that the help suggests can be saved", async () => {
  const quorva = await startSignedIn(makeHome());
  const examples = [
    ...readFileSync("src/assistant/help/automations.md", "utf8").matchAll(/^### (.+)\n((?:- .+\n)+)/gm),
  ];
  expect(examples).toHaveLength(5);
  for (const [, name, lines] of examples) {
    const parts = [...lines!.matchAll(/^- (\w+) (\S+) (?:(\w+) )?`(.+)`$/gm)];
    expect(parts).toHaveLength(lines!.trim().split("\n").length);
    const conditions = parts
      .filter(([, word]) => word === "If")
      .map(([, , field, comparator, value]) => ({ field: field!, comparator: comparator!, value }));
    const actions = parts
      .filter(([, word]) => word !== "If")
      .map(([, type, , , text]) => ({
        actionType: type!,
        params: { [{ Move: "destination", Rename: "pattern" }[type!] ?? "tags"]: text! },
      }));
    const { warnings } = await quorva.call("create_rule", {
      rule: { name: name!, enabled: true, conditions: { conditions }, actions },
    });
    expect(warnings, name).toEqual([]);
  }
});

test("a rule that shall not be kept is gone after a kill during its run, and the run stays in Activity", async () => {
  const home = makeHome();
  const folder = `${home}/Downloads`;
  const files = Array.from({ length: 200 }, (_, n) => `${n}.pdf`);
  write(folder, Object.fromEntries(files.map((file) => [file, file])));
  write(home, { crawl: "" }); // Else a busy computer has moved all before the kill.
  const quorva = await startQuorva(home, { slowDisk: true });
  const rule = { name: "Papers", enabled: true, triggerType: "once" as const, description: null };
  const { rule: stored } = await quorva.call("create_rule", {
    rule: { ...rule, conditions: extensionIs(".pdf"), actions: moveTo("Papers") },
  });
  const filePaths = files.map((file) => `${folder}/${file}`);
  void quorva.call("execute_rules", { ruleIds: [stored.id!], filePaths, rootPath: folder });
  await expect.poll(() => existsSync(`${folder}/Papers/5.pdf`)).toBe(true);
  await quorva.kill();

  const next = await startQuorva(home);
  expect(await next.call("get_rules", {})).toEqual([]);
  const { sessions } = await next.call("get_sort_history", {});
  expect(sessions).toMatchObject([{ wasCutOff: true }]);
});
