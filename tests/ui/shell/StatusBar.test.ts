import { render, screen } from "@testing-library/svelte";
import { expect, test } from "vitest";
import StatusBar from "../../../ui/shell/StatusBar.svelte";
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
