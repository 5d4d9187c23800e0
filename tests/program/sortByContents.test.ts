// The sort page reads files, in the real program. Only the language model is a stand-in.
import { expect, test } from "vitest";
import { useBrowser } from "./browser";
import { write } from "./folder";
import type { ModelReply } from "./modelServer";
import { byLetter, isClear, isFine, openFolder, press, startSorting } from "./sorting";

const newProfile = useBrowser();

const kPages = {
  "a.html": "invoice from Kestrel Mining Ltd to Ann Lee",
  "b.html": "letter from Bob Ray, on nothing much",
};
const needsContents: ModelReply = {
  contains: "content_depth",
  text: '{"content_depth": {"level": "full", "confidence": "high", "reason": "inside"}, "metadata_signals": []}',
  always: true,
};
const checks = [needsContents, isFine, isClear, byLetter];

async function start(endpoints = "") {
  const started = await startSorting(newProfile, [], { endpoints });
  write(started.folder, kPages);
  await started.quorva.call("save_setting", { key: "tos_accepted", value: "true" });
  return started;
}

test("without a model the words are read and sorts go by names; with one the same button brings the people", async () => {
  const started = await start("ollama=http://127.0.0.1:1;lmstudio=http://127.0.0.1:1");
  const { quorva, page, folder } = started;
  await quorva.call("save_llm_settings", { request: { strategy: "cloud" } });
  await openFolder(started);
  await page.getByRole("button", { name: "Content analysis" }).click();
  await press(page, "Analyze contents");
  await page.getByText("These files can now be searched by name and text.").waitFor();
  expect(await quorva.call("typeahead_search", { query: "kestrel" })).toMatchObject([{ fileName: "a.html" }]);
  expect(await quorva.call("get_spaces", {})).toMatchObject([{ folderPath: folder, kgIngest: true }]);
  await press(page, "Done");

  write(folder, { "c.pdf": "nothing that could be read" });
  await openFolder(started);
  await page.getByRole("textbox").fill("Sort them by their actual contents");
  await press(page, "Preview changes");
  await press(page, "Group by type instead"); // No model can follow those words.
  await page.getByText("3 of 3 files will be moved").waitFor();
  expect(quorva.events.map(({ event }) => event)).not.toContain("sort-prep-progress");

  await quorva.call("save_llm_settings", { request: { strategy: "byok" } });
  await openFolder(started);
  await page.getByRole("button", { name: "Content analysis" }).click();
  // The folder is watched: c.pdf may have been tried already.
  await page.getByRole("button", { name: /^(Read the rest \(2 of 3 read\)|Contents analyzed)$/ }).click();
  await page.getByText(/^Analyzed \d+ files?\.$/).waitFor(); // Without people it would say so.
  await press(page, "Contents analyzed"); // Though c.pdf can't be read.
  await page.getByText("has been read already").waitFor();
});

test("a sort by contents asks, reads what is missing first, and tells the planner", async () => {
  const started = await start();
  const { models, page } = started;
  await models.play(checks);
  await openFolder(started);
  await press(page, "Preview changes");
  await press(page, "Sort with recommended");
  await page.getByText("2 of 2 files will be moved").waitFor();
  expect(models.requests().find(({ body }) => body.includes("CONTEXT: Batch"))!.body).toContain("Bob Ray");
});

test("while the model is silent, Cancel goes back and Sort now places the unread by their names", async () => {
  const started = await start();
  const { models, page, folder } = started;
  write(
    folder,
    Object.fromEntries([..."cdefghijkl"].map((name) => [`${name}.rtf`, `{\\rtf1 ${kPages["b.html"]}}`])),
  );
  await models.play([{ contains: "===== FILE", wait: "for ever", always: true }, ...checks]);
  await openFolder(started);
  for (const button of ["Cancel", "Sort now"]) {
    await press(page, "Preview changes");
    if (button === "Cancel") await press(page, "Sort with recommended"); // From then on contents may be read.
    await page.getByText("Reading your files…").waitFor();
    await press(page, button);
  }
  await page.getByText("12 of 12 files will be moved").waitFor();
  await page.getByText("12 files were placed by filename only").waitFor();
});

test("what can't be read goes by its name, and the plan says so", async () => {
  const started = await start();
  const { models, page, folder } = started;
  write(folder, { "c.pdf": "nothing that could be read", "d.pdf": "nor this" });
  await models.play(checks);
  await openFolder(started);
  await press(page, "Preview changes");
  await press(page, "Sort with recommended");
  await page.getByText("4 of 4 files will be moved").waitFor();
  await page.getByText("2 files were placed by filename only").waitFor();
  expect(models.requests().find(({ body }) => body.includes("CONTEXT: Batch"))!.body).toContain(
    "does not open",
  );
});
