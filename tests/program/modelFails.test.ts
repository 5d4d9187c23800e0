// A model that does not do its part: the sort page says what helps, and keeps what the person has written.
import { once } from "node:events";
import { connect, createServer, type AddressInfo } from "node:net";
import { expect, onTestFinished, test } from "vitest";
import { useBrowser } from "./browser";
import { write } from "./folder";
import { startModelServer, type ModelReply } from "./modelServer";
import { makeHome, startSignedIn } from "./quorva";
import { byLetter, isClear, isFine, openFolder, press, startSorting } from "./sorting";

const newProfile = useBrowser();

const plan = { contains: "CONTEXT: Batch", always: true };

test.each<[string, ModelReply, string]>([
  ["is down", { ...plan, body: "", end: "reset" }, "That sort didn't go through."],
  ["refuses the key", { ...plan, status: 401 }, "Your OpenAI API key was rejected."],
  ["wants money", { ...plan, status: 402 }, "Your credit is used up"],
  ["answers nonsense", { ...plan, text: "I like turtles." }, "It says: I like turtles."],
])("a model that %s is told, and the next try begins with the same words", async (_, answer, advice) => {
  const started = await startSorting(newProfile, ["ann.txt"]);
  const { models, page } = started;
  await models.play([isFine, isClear, answer]);
  await openFolder(started);
  await press(page, "Preview changes");
  await page.getByText(advice).waitFor();

  await page.getByRole("button", { name: "Settings", exact: true }).click();
  await page.getByRole("heading", { name: "AI processing" }).waitFor();
  await page.getByRole("link", { name: "Sort" }).click();
  expect(await page.getByLabel("How should these files be organized?").inputValue()).toBe("By first letter");
  await models.play([isFine, isClear, byLetter]);
  await press(page, "Preview changes");
  await page.getByText("1 of 1 files will be moved").waitFor();
});

test("who uses Ollama hears that it is not running, and goes on once it is", async () => {
  const address = "127.0.0.9"; // Of its own: other tests would soon take a port that is free on 127.0.0.1.
  const door = createServer().listen(0, address);
  await once(door, "listening");
  const { port } = door.address() as AddressInfo;
  door.close(); // From now on nobody is there.
  const endpoints = `ollama=http://${address}:${port}/ollama`;
  const started = await startSorting(newProfile, ["ann.txt"], { endpoints });
  const { models, quorva, page } = started;
  await quorva.call("save_llm_settings", { request: { strategy: "ollama", ollamaModel: "llama3.2" } });
  await models.play([isFine, isClear, byLetter]);
  await openFolder(started);
  await press(page, "Preview changes");
  await page.getByText("Ollama isn't reachable.").waitFor();

  const { port: place } = new URL(models.url("ollama"));
  const ollama = createServer((caller) => caller.pipe(connect(Number(place), "127.0.0.1")).pipe(caller));
  ollama.listen(port, address);
  onTestFinished(() => void ollama.close());
  await press(page, "Check Ollama & retry");
  await page.getByText("1 of 1 files will be moved").waitFor();
});

test("while a model is silent, whatever needs none goes on", async () => {
  const models = await startModelServer();
  await models.play([{ path: "/api/generate", wait: "for ever", always: true }]);
  const home = makeHome();
  const quorva = await startSignedIn(home, { endpoints: models.endpoints });
  await quorva.call("save_llm_settings", { request: { strategy: "ollama", ollamaModel: "llama3.2" } });
  for (const key of ["tos_accepted", "content_analysis_enabled"])
    await quorva.call("save_setting", { key, value: "true" });
  const basePath = `${home}/Papers`;
  write(basePath, { "a.txt": "A letter about the rent of the flat", "b.jpg": "B" });
  const { files } = await quorva.call("get_files_for_sorting", { path: basePath, maxDepth: 1 });
  const chat = { token: "", messages: [{ role: "user", content: "Hi" }], currentPage: "/" };
  const waiting = [
    quorva.call("chat_send_message", chat),
    quorva.call("chat_send_message_stream", chat),
    quorva.call("preview_sort", { files, basePath, prompt: "By customer" }),
    quorva.call("generate_rule_from_prompt", { prompt: "Bills into Bills" }),
    quorva.call("ingest_directory", { directory: basePath, deviceId: "this one" }),
  ];
  for (const each of waiting) each.catch(() => {}); // They fail when the program ends.
  const asked = () => models.requests().filter(({ path }) => path === "/api/generate").length;
  await expect.poll(asked).toBe(waiting.length);

  const plan = await quorva.call("preview_sort", { files, basePath, prompt: "By type" });
  await quorva.call("apply_sort", { plan: plan.sortingPlan, basePath, prompt: "By type" });
  const { sessions } = await quorva.call("get_sort_history", {});
  const undone = await quorva.call("execute_undo", { sessionId: sessions[0]!.id });
  expect(undone.filesRestored).toBe(2);
  const conditions = { conditions: [{ field: "file.extension", comparator: "equals", value: ".txt" }] };
  const actions = [{ actionType: "MOVE", params: { destination: "Texts" } }];
  const { rule } = await quorva.call("create_rule", {
    rule: { name: "Texts", enabled: true, conditions, actions },
  });
  const run = { ruleIds: [rule.id!], filePaths: [`${basePath}/a.txt`], rootPath: basePath };
  expect((await quorva.call("execute_rules", run)).results[0]!.filesProcessed).toBe(1);
  await quorva.call("typeahead_search", { query: "rent" });
  await quorva.call("save_llm_settings", { request: { strategy: "cloud" } });
  expect(models.requests().some(({ closed }) => closed)).toBe(false);
});
