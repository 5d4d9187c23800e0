// The AI step of a watched folder in the real program and on its page. Only the language model is a stand-in.
import { mkdirSync } from "node:fs";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import type { AiStepConfigInput } from "../../ui/generated/commands";
import { useBrowser } from "./browser";
import { look, write } from "./folder";
import { startModelServer } from "./modelServer";
import { makeHome, startQuorva, startSignedIn, type Quorva } from "./quorva";
import { byLetter, press } from "./sorting";
import { addSpace, filesIn, moveTo, saveRule } from "./watchedFolder";

const newProfile = useBrowser();

const kOn = { enabled: true, prompt: "By first letter" };
const see = (page: Page, text: string) => page.getByText(text).first().waitFor();

// A Space that files PDFs by a rule as they come.
async function startSpace(files: string[] = [], { hasModel = true } = {}) {
  const home = makeHome();
  const folder = `${home}/Downloads/in`;
  const put = (names: string[]) =>
    write(folder, Object.fromEntries(names.map((name) => [name, `It is ${name}`])));
  mkdirSync(folder, { recursive: true });
  put(files);
  const models = await startModelServer();
  await models.play([byLetter]);
  const endpoints = hasModel ? models.endpoints : "";
  let quorva = await startSignedIn(home, { endpoints });
  if (hasModel)
    await quorva.call("save_llm_settings", { request: { strategy: "byok", openaiApiKey: "sk-1" } });

  const ruleId = await saveRule(quorva, ["pdf"], { name: "Bills", actions: [moveTo("Bills")] });
  const { id: spaceId } = await addSpace(quorva, folder, { name: "In", ruleIds: [ruleId] });
  const status = () => quorva.call("get_ai_step_status", { spaceId });

  return {
    ...{ folder, models, spaceId, status },
    get quorva(): Quorva {
      return quorva;
    },
    files: () => filesIn(folder),
    set: (config: AiStepConfigInput) => quorva.call("set_ai_step_config", { spaceId, config }),
    flush: () => quorva.call("flush_ai_step_queue", { spaceId }),
    async arrive(names: string[], queued: number) {
      put(names);
      await expect.poll(async () => (await status()).queued).toBe(queued);
    },
    async killAndStart() {
      await quorva.kill();
      quorva = await startQuorva(home, { endpoints });
    },
    async openPage() {
      const page = await (await newProfile()).newPage();
      await page.goto(quorva.url.replace("/?", `/spaces?id=${spaceId}&`));
      return page;
    },
  };
}

test("leftovers wait for a review, and after one approved batch they are filed unasked within the day's limit", async () => {
  const space = await startSpace();
  const page = await space.openPage();
  await page.getByRole("switch", { name: "AI step" }).click();
  await see(page, "Write an instruction for the AI before turning the step on.");
  await page.getByLabel("Instruction for the AI").fill("By first letter");
  await page.getByRole("switch", { name: "AI step" }).click();
  await see(page, "0 of 500 files today");
  expect(await page.getByLabel("Apply background runs without asking").isDisabled()).toBe(true);

  await space.arrive(["ann.txt", "bill.pdf", "carl.txt"], 2);
  await see(page, "2 new files are waiting for the AI step.");
  await page.getByRole("link", { name: "Activity" }).click();
  await space.flush();
  expect(space.files()).toEqual(["Bills/bill.pdf", "ann.txt", "carl.txt"]);
  await see(page, "In: 2 new files are ready for your review.");
  await press(page, "Review");
  await page.getByRole("checkbox", { name: "ann.txt" }).press("ArrowDown");
  await page.keyboard.press("Space");
  await page.getByRole("button", { name: "Approve 1 file" }).dblclick();
  await see(page, "1 file changed: 0 by rules, 1 by the AI.");
  expect(space.files()).toEqual(["A/ann.txt", "Bills/bill.pdf", "carl.txt"]);

  await page.getByLabel("Apply background runs without asking").check();
  await page.getByLabel("Files per day").fill("3");
  await press(page, "Save");
  await see(page, "AI step settings saved.");
  await space.arrive(["dora.txt"], 1);
  await space.arrive(["emil.txt"], 2);
  await space.flush();
  expect(space.files()).toEqual(["A/ann.txt", "Bills/bill.pdf", "D/dora.txt", "carl.txt", "emil.txt"]);
  const notice = page.getByText("In: “dora.txt” is now in the folder “D”").locator("..");
  await notice.getByRole("button", { name: "Undo" }).click();
  await see(page, "1 file restored");

  await press(page, "Sort them now");
  await see(page, "Today's file limit for the AI step is used up.");
  await space.arrive(["fred.txt"], 2); // The file that was put back would have come before this one.
  expect(space.files()).toEqual([
    "A/ann.txt",
    "Bills/bill.pdf",
    "carl.txt",
    "dora.txt",
    "emil.txt",
    "fred.txt",
  ]);
});

test("a full batch comes up for review without anybody asking", async () => {
  const space = await startSpace();
  await space.set(kOn);
  write(space.folder, Object.fromEntries(Array.from({ length: 25 }, (_, n) => [`${n}.txt`, `Number ${n}`])));
  await expect.poll(space.status).toMatchObject({ queued: 0, pendingReviews: 1, usageToday: { files: 25 } });
});

test("a preview of rules and AI goes on while another page is open, and is applied and undone as one", async () => {
  const space = await startSpace(["ann.txt", "bill.pdf"]);
  const before = look(space.folder);
  await space.set(kOn);
  await space.models.play([{ ...byLetter, wait: 1_500 }]);
  const page = await space.openPage();
  await page.getByRole("button", { name: "Preview rules, then AI" }).dblclick();
  await page.getByRole("link", { name: "Activity" }).click();
  await page.goBack();
  await see(page, "1 by a rule, 1 by the AI, 0 to review");

  await press(page, "Close the preview");
  await see(page, "1 batch waiting for your review");
  await press(page, "Review");
  await press(page, "Apply 2 files");
  await see(page, "2 files changed: 1 by rules, 1 by the AI.");
  expect(space.files()).toEqual(["A/ann.txt", "Bills/bill.pdf"]);
  await press(page, "Undo");
  await see(page, "Undone. Your files are back where they were.");
  expect(look(space.folder)).toEqual(before);
  await page.locator("[aria-label=Done]:focus").waitFor(); // Its button is gone.
});

test("a preview whose rule is edited before it is applied moves nothing, and the page offers a new one", async () => {
  const space = await startSpace(["bill.pdf"]);
  const page = await space.openPage();
  await press(page, "Preview rules");
  const apply = page.getByRole("button", { name: "Apply 1 file" });
  await apply.waitFor();
  const [rule] = await space.quorva.call("get_rules", {});
  await space.quorva.call("update_rule", { rule: { ...rule!, actions: [moveTo("Trash")] } });
  await apply.click();
  await see(page, "The rules have changed since this preview, so nothing was moved.");
  expect(space.files()).toEqual(["bill.pdf"]);

  await press(page, "Preview rules");
  await see(page, "Trash");
  await apply.click();
  await see(page, "1 file changed: 1 by rules, 0 by the AI.");
  expect(space.files()).toEqual(["Trash/bill.pdf"]);
});

test("a model that fails or talks nonsense moves nothing, and the step turns itself off and says so", async () => {
  const space = await startSpace(["ann.txt"]);
  await space.set(kOn);
  const first = { spaceId: space.spaceId, filePaths: [`${space.folder}/ann.txt`] };
  const { runId } = await space.quorva.call("preview_rules_then_ai", first);
  await space.quorva.call("apply_rules_then_ai", { runId });
  await space.set({ ...kOn, autoApply: true });

  const outside = { "up.txt": "../../Out", "root.txt": "/tmp/Out", "home.txt": "~/Out" };
  const sortingPlan = Object.entries(outside).map(([file, targetFolder]) => ({ file, targetFolder }));
  await space.models.play([{ text: JSON.stringify({ newFolders: [], sortingPlan }), always: true }]);
  await space.arrive(Object.keys(outside), 3);
  await space.flush();
  expect(space.files()).toHaveLength(4);

  const page = await space.openPage();
  await space.arrive(["carl.txt"], 1);
  const before = look(space.folder);
  await see(page, "1 new file is waiting");
  for (const reply of [
    { status: 400 },
    { text: "I would rather write a poem." },
    { text: '{"sortingPlan": [{"file": "other.txt", "targetFolder": "O"}]}' },
  ]) {
    await space.models.play([{ ...reply, always: true }]);
    await expect(space.flush()).rejects.toMatch(/^AI_STEP_FAILED/);
  }
  await see(page, "In: the AI step turned itself off. Three background runs in a row failed");
  expect(look(space.folder)).toEqual(before);

  await space.models.play([byLetter]);
  await press(page, "Turn it back on");
  await page.getByText("turned itself off").first().waitFor({ state: "detached" });
  await press(page, "Sort them now");
  await see(page, "1 file changed");
  expect(space.files()).toContain("C/carl.txt");
});

test("killed while the model thinks, the files still wait, and a batch outlives a kill", async () => {
  const space = await startSpace();
  await space.set(kOn);
  await space.arrive(["ann.txt"], 1);
  await space.models.play([{ wait: "for ever" }]);
  void space.flush();
  await expect.poll(() => space.models.requests().some(({ body }) => body.includes("ann.txt"))).toBe(true);
  await space.killAndStart();
  expect(await space.status()).toMatchObject({ queued: 1, pendingReviews: 0, usageToday: { files: 0 } });

  await space.models.play([byLetter]);
  const { runId } = (await space.flush())!;
  await space.killAndStart();
  await space.quorva.call("apply_rules_then_ai", { runId });
  expect(space.files()).toEqual(["A/ann.txt"]);
});

test("without a model the rules work, and the AI step says what is missing", async () => {
  const space = await startSpace(["old.pdf"], { hasModel: false });
  await space.set(kOn);
  const page = await space.openPage();
  await see(page, "the AI step can't follow your instruction");
  await space.arrive(["ann.txt", "bill.pdf"], 1);
  await press(page, "Sort them now");
  await see(page, "The AI step could not sort these files.");

  await press(page, "Preview rules, then AI");
  await see(page, "so only your rules are shown. No language model is set up yet.");
  await press(page, "Apply 1 file");
  await see(page, "1 file changed: 1 by rules, 0 by the AI.");
  await expect.poll(space.files).toEqual(["Bills/bill.pdf", "Bills/old.pdf", "ann.txt"]);
});
