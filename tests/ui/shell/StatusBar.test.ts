import { render, screen } from "@testing-library/svelte";
import { expect, test } from "vitest";
import StatusBar from "../../../ui/shell/StatusBar.svelte";
import { earlierFiles, watchIndexing } from "../../../ui/state/indexing.svelte";
import { watchAi } from "../../../ui/state/ai.svelte";
import { setLocale } from "../../../ui/text/language.svelte";
import { startCore } from "../core";

test("the speed of the local model is written as the language does", async () => {
  startCore({
    save_setting: () => null,
    get_llm_settings: () => ({ strategy: "ollama", ollamaModel: "llama3.2" }),
    get_ollama_tokens_per_sec: () => 41.26,
    get_spaces: () => [],
    check_ollama_status: () => ({ running: true }),
  });
  await setLocale("fr");
  void watchAi();
  render(StatusBar);
  expect((await screen.findByText(/jetons/)).textContent).toBe("41,3 jetons/s");
});

test("a reading in several passes is counted as one", async () => {
  const { send } = startCore({ get_spaces: () => [] });
  await setLocale("en");
  await watchIndexing();
  render(StatusBar);
  const progress = { directory: "/home/ann/In", processed: 0, currentFile: "a.txt" };
  send("ingestion-progress", { ...progress, total: 500, remaining: 56 });
  await screen.findByText(/1\/556/);
  earlierFiles.set("/home/ann/In", 500);
  send("ingestion-progress", { ...progress, total: 56, remaining: 0 });
  await screen.findByText(/501\/556/);
});
