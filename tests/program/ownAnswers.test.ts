// What Quorva's own service answers in place of a language model, and with one that runs on this computer.
import { mkdirSync, utimesSync, writeFileSync } from "node:fs";
import { setTimeout as sleep } from "node:timers/promises";
import { expect, test } from "vitest";
import { kDefaultPrompt as kPagePrompt } from "../../ui/pages/sort/logic/quickPrompts";
import { kDefaultPrompt as kChatPrompt, kFirstLaunchPrompt } from "../../ui/plan/sortPrompt";
import { startModelServer } from "./modelServer";
import { makeHome, serviceOf, startQuorva } from "./quorva";

const question = {
  system_prompt: "",
  user_prompt: "Hello",
  max_tokens: 9,
  temperature: null,
  response_format: null,
};
const files = [
  { name: "Bill.pdf", extension: ".pdf", modifiedDate: "2024-05-01", parentFolder: "Documents" },
  {
    name: "Trip/1.jpg",
    extension: ".jpg",
    exifDate: "2019-06-21",
    parentFolder: "Trip",
    relativeDir: "Trip",
  },
];
const sort = { files, sorting_prompt: "By topic", rename_files: false, content_language: "German" };

// Asks as a device on which nobody has signed in yet.
async function startAsking(endpoints?: string) {
  const quorva = await startQuorva(makeHome(), { endpoints });
  const service = await serviceOf(quorva);
  const headers = { Authorization: `Bearer ${await quorva.call("create_device_jwt", { deviceId: "7" })}` };
  return (path: string, body: object, signal: AbortSignal | null = null) =>
    fetch(service + path, { method: "POST", headers, body: JSON.stringify(body), signal });
}

async function eventsOf(answer: Response) {
  const lines = (await answer.text()).split("\n").filter((line) => line.startsWith("data: {"));
  return lines.map((line) => JSON.parse(line.slice("data: ".length)));
}

test("without a model every question gets a plain sentence", async () => {
  const ask = await startAsking();
  const asked = { ...question, task_type: "search_parse" };
  for (const [path, body] of [
    ["/api/v2/llm/complete/", asked],
    ["/api/v2/llm/stream/", asked],
    ["/api/v2/llm/complete/", { ...question, task_type: "sort" }],
    ["/api/sorting-plan-stream/", sort],
  ] as const) {
    const answer = await ask(path, body);
    expect(answer.status, path).toBe(503);
    expect(await answer.text(), path).toContain(
      "No language model answers on this computer. Choose a provider in Settings.",
    );
  }
});

test("without a model a long sort is planned as well: freely, and into a chosen tree", async () => {
  const home = makeHome();
  const folder = `${home}/Downloads`;
  mkdirSync(folder);
  for (let n = 0; n < 160; ++n) {
    const file = `${folder}/${n}.${n % 3 ? "pdf" : "jpg"}`;
    writeFileSync(file, `${n}`);
    utimesSync(file, 0, Date.UTC(2020 + (n % 2), 5) / 1_000);
  }
  const quorva = await startQuorva(home);
  const { files } = await quorva.call("get_files_for_sorting", { path: folder });
  const foldersOf = async (prompt: string, more = {}, program = quorva) => {
    const plan = await program.call("preview_sort", { files, basePath: folder, prompt, ...more });
    expect(plan.message).toMatch(/^No language model was used/);
    expect(new Set(plan.sortingPlan.map(({ sourcePath }) => sourcePath)).size).toBe(160);
    return [...new Set(plan.newFolders)].sort();
  };
  const byYear = ["Documents/2020", "Documents/2021", "Images/2020", "Images/2021"];
  for (const prompt of [kPagePrompt, kChatPrompt, kFirstLaunchPrompt])
    expect(await foldersOf(prompt)).toEqual(byYear);
  await expect(quorva.call("preview_sort", { files, prompt: "By topic" })).rejects.toMatch(
    /^No language model answers/,
  );

  const trees = await quorva.call("plan_sort_taxonomies", { files, prompt: kPagePrompt });
  expect(trees.map(({ label }) => label)).toEqual(["By type", "By type and year", "By year"]);
  expect(await foldersOf(kPagePrompt, { allowedFolders: trees[0]!.folders })).toEqual([
    "Documents",
    "Images",
  ]);
  expect(await foldersOf(kPagePrompt, { allowedFolders: trees[2]!.folders })).toEqual(["2020", "2021"]);

  // For this one the service is far away, where models can think about all files at once.
  const other = await startQuorva(makeHome(), { endpoints: `service=${await serviceOf(quorva)}` });
  expect(await foldersOf(kPagePrompt, {}, other)).toEqual(byYear);
});

test("a model on this computer answers all calls, and is stopped when its caller hangs up", async () => {
  const models = await startModelServer();
  const ask = await startAsking(models.endpoints);
  const asked = { ...question, task_type: "search_parse" };
  await models.play([{ role: "ollama", text: ["Hel", "lo"], always: true }]);
  expect(await (await ask("/api/v2/llm/complete/", asked)).json()).toMatchObject({ content: "Hello" });
  const stream = await (await ask("/api/v2/llm/stream/", asked)).text();
  expect(stream).toBe('data: {"token":"Hel"}\n\ndata: {"token":"lo"}\n\ndata: [DONE]\n\n');
  const chat = { messages: [{ role: "user", content: "Where am I?" }], current_page: "/sort" };
  expect(await eventsOf(await ask("/api/v2/chat/stream/", chat))).toEqual([
    { token: "Hel" },
    { token: "lo" },
    { done: true, message_id: expect.any(String) },
  ]);
  expect(JSON.parse(models.requests().at(-1)!.body).prompt).toContain("Where am I?");

  await models.play([{ path: "/api/generate", wait: "for ever" }]);
  const caller = new AbortController();
  const before = models.requests().length;
  const answer = ask("/api/v2/llm/stream/", asked, caller.signal).catch(() => "gone");
  while (models.requests().length === before) await sleep(10);
  caller.abort();
  expect(await answer).toBe("gone");
  while (!models.requests().at(-1)!.closed) await sleep(10);
});

test("the sort page sees a model's plan grow, and never takes one that forgets a file or leads elsewhere", async () => {
  const models = await startModelServer();
  const ask = await startAsking(models.endpoints);
  const plan = (...rows: object[]) => JSON.stringify({ sortingPlan: rows });
  const bill = { file: "Bill.pdf", targetFolder: "Bills", reason: "It is one." };
  await models.play([
    { path: "/api/generate", text: '{"Bill.pdf": "Bills", "1.jpg": "Rome"}' }, // It has to write that as asked.
    { path: "/api/generate", text: plan(bill, { file: "1.jpg", targetFolder: "Rome" }) },
    { path: "/api/generate", text: plan(bill) },
    { path: "/api/generate", text: plan({ file: "1.jpg", targetFolder: "Paris" }) }, // Asked for once more.
    { path: "/api/generate", text: plan(bill) },
    { path: "/api/generate", text: plan() },
    { path: "/api/generate", text: plan(bill, { file: "1.jpg", targetFolder: "../Rome" }) },
    { path: "/api/generate", text: plan(bill, { file: "1.jpg", targetFolder: "Clients/Weber" }) },
  ]);
  const events = await eventsOf(await ask("/api/sorting-plan-stream/", sort));
  expect(events.length).toBeGreaterThan(2);
  expect(events.at(-2)).toEqual({ written: true }); // The page goes on from here by itself.
  expect(events.at(-1).result).toMatchObject({
    message: null,
    newFolders: ["Bills", "Rome"],
    sortingPlan: [bill, { file: "Trip/1.jpg" }],
  });
  const { prompt } = JSON.parse(models.requests().at(-1)!.body);
  expect(prompt).toContain("that you make up in German");
  expect(prompt).toContain("in a form of your own");

  expect((await eventsOf(await ask("/api/sorting-plan-stream/", sort))).at(-1).result).toMatchObject({
    sortingPlan: [bill, { file: "Trip/1.jpg", targetFolder: "Paris" }],
  });
  expect((await eventsOf(await ask("/api/sorting-plan-stream/", sort))).at(-1).result).toMatchObject({
    sortingPlan: [bill],
    leftInPlace: [{ file: "Trip/1.jpg", reasonPhrase: { code: "sort.no_answer" } }],
  });
  expect((await eventsOf(await ask("/api/sorting-plan-stream/", sort))).at(-1).result).toMatchObject({
    sortingPlan: [bill],
    leftInPlace: [{ file: "Trip/1.jpg" }],
  });
  const clients = { allowed_folders: ["Clients/{Client}"], existing_folders: ["Clients", "Clients/Weber"] };
  await eventsOf(await ask("/api/sorting-plan-stream/", { ...sort, ...clients }));
  expect(JSON.parse(models.requests().at(-1)!.body).prompt).toContain('\n  "Clients/Weber"');
  const many = Array.from({ length: 51 }, (_, n) => ({ ...files[0], name: `${n}.pdf` }));
  expect((await ask("/api/sorting-plan-stream/", { ...sort, files: many })).status).toBe(503);
});
