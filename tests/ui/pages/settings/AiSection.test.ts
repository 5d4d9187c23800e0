import { fireEvent, render, screen, waitFor, within } from "@testing-library/svelte";
import { expect, onTestFinished, test } from "vitest";
import AiSection from "../../../../ui/pages/settings/ai/AiSection.svelte";
import type { Commands } from "../../../../ui/generated/commands";
import { ai, chooseAiMode } from "../../../../ui/state/ai.svelte";
import { loadTeamPolicy } from "../../../../ui/account/teamPolicy.svelte";
import { startCore } from "../../core";

const kSaved = {
  strategy: "cloud",
  byokProvider: "openai",
  openaiKeyPreview: "",
  anthropicKeyPreview: "sk-...wxyz",
  openrouterKeyPreview: "",
  ollamaModel: "",
  openaiModel: "",
  anthropicModel: "",
  openrouterModel: "",
  lmstudioHost: "",
  lmstudioModel: "",
};

const core = {
  get_llm_settings: () => kSaved,
  check_cloud_status: () => ({ running: true }),
  check_ollama_status: () => ({ running: true }),
  check_lmstudio_status: () => ({ running: true }),
  fetch_ollama_models: () => [{ name: "llama3.2:latest", parameterSize: "3B" }, { name: "qwen3:8b" }],
  fetch_lmstudio_models: () => [{ name: "gemma-3-12b" }],
  test_byok_key: () => "ok",
  track_event: () => {},
};

const button = (name: string) => screen.findByRole<HTMLButtonElement>("button", { name });
const press = async (name: string) => fireEvent.click(await button(name));
const mayUse = async () => !(await button("Use this provider")).disabled;

test("a provider can be used only as it was checked", async () => {
  const { calls } = startCore({
    ...core,
    save_llm_settings: () => ({ ...kSaved, strategy: "ollama", ollamaModel: "qwen3:8b" }),
  });
  render(AiSection);
  await press("Set up: Local AI");
  const models = await screen.findByRole<HTMLSelectElement>("combobox", { name: "Model" });
  expect(models.value).toBe("llama3.2"); // As good as "llama3.2:latest".
  await press("Check connection");
  await waitFor(async () => expect(await mayUse()).toBe(true));

  await fireEvent.input(models, { target: { value: "qwen3:8b" } });
  await fireEvent.change(models, { target: { value: "qwen3:8b" } });
  expect(await mayUse()).toBe(false);
  await press("Check connection");
  await waitFor(async () => expect(await mayUse()).toBe(true));
  await press("Use this provider");
  await screen.findByText("Your provider settings are saved and active.");
  expect(calls.find(({ command }) => command === "save_llm_settings")!.args).toEqual({
    request: { strategy: "ollama", ollamaModel: "qwen3:8b" },
  });
  expect(ai.label).toBe("Local (qwen3)");
});

test.each([
  ["cloud", "qwen3:8b"],
  ["ollama", "llama3.2"], // It is in use, so its lack is told.
])("while %s is in use, setting up Ollama begins with %s", async (strategy, model) => {
  startCore({
    ...core,
    get_llm_settings: () => ({ ...kSaved, strategy, ollamaModel: "llama3.2" }),
    fetch_ollama_models: () => [{ name: "qwen3:8b" }],
  });
  render(AiSection);
  await press("Set up: Local AI");
  const models = await screen.findByRole<HTMLSelectElement>("combobox", { name: "Model" });
  expect(models.value).toBe(model);
});

test("a check that ends after a change says nothing about the new draft", async () => {
  let accept = () => {};
  startCore({ ...core, test_byok_key: () => new Promise<void>((resolve) => (accept = resolve)) });
  render(AiSection);
  await press("Set up: Your API key");
  const key = await screen.findByLabelText("OpenAI API Key");
  await fireEvent.input(key, { target: { value: "sk-old" } });
  await press("Check connection");
  await button("Checking…");
  await fireEvent.input(key, { target: { value: "sk-new" } });
  accept();
  await button("Check connection");
  expect(await mayUse()).toBe(false);
});

test("a key is needed, typed or saved; what is saved is not sent again", async () => {
  const { calls } = startCore(core);
  const tested = () => calls.filter(({ command }) => command === "test_byok_key").map(({ args }) => args);
  render(AiSection);
  await press("Set up: Your API key");
  await press("Check connection");
  await screen.findByText(/^Enter an API key/);
  expect(tested()).toEqual([]);

  await fireEvent.click(screen.getByLabelText("Anthropic"));
  await press("Check connection");
  await screen.findByText(/accepted this API key/);
  expect(tested()).toEqual([{ provider: "anthropic", apiKey: null }]);
});

test("a saved key is removed when that is confirmed, a pasted one loses its blanks, and a provider has a usual model", async () => {
  let settings = { ...kSaved, strategy: "byok", byokProvider: "anthropic", anthropicModel: "my-own" };
  const { calls } = startCore({
    ...core,
    get_llm_settings: () => settings,
    fetch_byok_models: () => ["claude-a", "claude-b"],
    save_llm_settings: ({ request }: Commands["save_llm_settings"]["args"]) => {
      if (request.anthropicApiKey === "") settings = { ...settings, anthropicKeyPreview: "" };
      return settings;
    },
  });
  const sent = (name: string) => calls.filter(({ command }) => command === name).map(({ args }) => args);
  render(AiSection);
  await press("Configure: Your API key");
  await press("Remove this key");
  const question = within(await screen.findByRole("alertdialog", { name: "Remove the Anthropic key?" }));
  question.getByText(/shows a key only once.*Quorva is using it/);
  await fireEvent.click(question.getByRole("button", { name: "Cancel" }));
  screen.getByText(/^Current:/);
  expect(sent("save_llm_settings")).toEqual([]);

  await press("Remove this key");
  await fireEvent.click(
    within(screen.getByRole("alertdialog")).getByRole("button", { name: "Remove this key" }),
  );
  await waitFor(() => expect(screen.queryByText(/^Current:/)).toBeNull());
  expect(sent("save_llm_settings")).toEqual([{ request: { strategy: "byok", anthropicApiKey: "" } }]);
  await press("Check connection");
  await screen.findByText(/^Enter an API key/);

  await fireEvent.input(screen.getByLabelText("Anthropic API Key"), { target: { value: " sk-new\n" } });
  await press("Refresh models");
  const models = await screen.findByRole<HTMLSelectElement>("combobox", { name: "Model" });
  await fireEvent.change(models, { target: { value: "" } });
  await press("Check connection");
  await waitFor(async () => expect(await mayUse()).toBe(true));
  expect(sent("test_byok_key")).toEqual([{ provider: "anthropic", apiKey: "sk-new" }]);
  expect(sent("fetch_byok_models")).toEqual([{ provider: "anthropic", apiKey: "sk-new" }]);
  await press("Use this provider");
  await waitFor(() => expect(sent("save_llm_settings")).toHaveLength(2));
  expect(sent("save_llm_settings")[1]).toEqual({
    request: { strategy: "byok", byokProvider: "anthropic", anthropicModel: "", anthropicApiKey: "sk-new" },
  });
});

test("what cannot be saved is told, and the choice of before still holds", async () => {
  startCore({ ...core, save_llm_settings: () => Promise.reject("The disk is full") });
  render(AiSection);
  await press("Set up: Local AI");
  await fireEvent.click(await screen.findByLabelText("LM Studio"));
  await screen.findByDisplayValue("gemma-3-12b");
  await press("Check connection");
  await waitFor(async () => expect(await mayUse()).toBe(true));
  await press("Use this provider");
  await screen.findByText(/The disk is full$/);
  await screen.findByRole("heading", { name: "Quorva Cloud" });
  expect(screen.queryByRole("dialog")).toBeNull();
});

test("what was chosen in the frame is set up as soon as the settings are here", async () => {
  startCore(core);
  chooseAiMode("byok");
  render(AiSection);
  await screen.findByRole("dialog", { name: /OpenAI/ });
});

test.each([
  ["ollama", false],
  ["unreadable", true], // Else the person would be left without any.
])("a team's lock keeps %s, unless nothing is chosen any more", async (strategy, mayChoose) => {
  startCore({
    ...core,
    get_llm_settings: () => ({ ...kSaved, strategy }),
    get_cached_policy: () => ({ locked_settings: ["ai_strategy", "ai_provider"] }),
  });
  await loadTeamPolicy();
  onTestFinished(async () => {
    startCore();
    await loadTeamPolicy();
  });
  render(AiSection);
  expect((await button("Use Quorva Cloud")).disabled).toBe(!mayChoose);
  expect(screen.queryByText("Your organization manages this choice.") === null).toBe(mayChoose);
  if (!mayChoose) return;
  await press("Set up: Your API key");
  await fireEvent.click(await screen.findByLabelText("Anthropic"));
  await press("Check connection");
  await waitFor(async () => expect(await mayUse()).toBe(true));
  expect(screen.queryByText(/remains active/)).toBeNull();
});

test("while content analysis is on, a change of the provider says who will get the texts", async () => {
  startCore({
    ...core,
    get_llm_settings: () => ({ ...kSaved, strategy: "ollama", ollamaModel: "llama3.2" }),
    get_setting: () => "true",
  });
  render(AiSection);
  await screen.findByText(/^Only a language model on this computer/);
  await press("Set up: Your API key");
  const dialog = within(await screen.findByRole("dialog"));
  await dialog.findByText(/OpenAI receives about 4 KB of each document/);
  await fireEvent.click(screen.getByLabelText("Anthropic"));
  await dialog.findByText(/Anthropic receives about 4 KB of each document/);
});
