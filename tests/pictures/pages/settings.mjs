// The settings, section by section.

export function answers(core) {
  Object.assign(core, {
    get_profile: () => ({ first_name: "Ann", last_name: "Lee" }),
    get_autostart: () => false,
    get_ocr_status: () => ({ enabled: true, backendAvailable: true }),
    get_ocr_languages: () => ["de-DE", "en-US"],
    get_os_info: () => ({ os: "Linux", version: "12", arch: "x86_64" }),
    "plugin:app|version": () => "9.1.1",

    get_llm_settings: () => ({
      strategy: "cloud",
      byokProvider: "openai",
      openaiKeyPreview: "",
      anthropicKeyPreview: "",
      openrouterKeyPreview: "",
      ollamaModel: "",
      openaiModel: "",
      anthropicModel: "",
      openrouterModel: "",
      lmstudioHost: "",
      lmstudioModel: "",
    }),
    check_cloud_status: () => ({ running: true }),
    check_ollama_status: () => ({ running: true }),
    check_lmstudio_status: () => ({ running: false }),
    fetch_ollama_models: () => [{ name: "llama3.2:latest", parameterSize: "3B" }],
    test_byok_key: () => "ok",
  });
}

const setUp =
  (key) =>
  ({ press, text }) =>
    press("common.labelled", { label: text("uiux.ai.setUp"), text: text(key) });

export const states = [
  ...["account", "privacy", "appearance", "general", "language", "about"].map((section) => ({
    name: `settings-${section}`,
    path: `/settings#${section}`,
  })),
  {
    name: "settings-general-without-ocr",
    path: "/settings#general",
    core: (core) => (core.get_ocr_status = () => ({ enabled: false, backendAvailable: false })),
  },
  {
    name: "settings-not-saved",
    path: "/settings#general",
    core: (core) => (core.save_setting = () => core.refuse("system.disk_full")),
    steps: async ({ page, text }) =>
      page.getByRole("switch", { name: text("general.renameDefault.name") }).click(),
  },
  { name: "settings-ai", path: "/settings#ai", beginsAbove: { "main .card": 200 } },
  {
    name: "settings-ai-no-model",
    path: "/settings#ai",
    core: (core) => core.lackModel(),
    steps: async ({ page, text }) =>
      page.getByRole("button", { name: text("aiSwitcher.down.noModel") }).click(),
  },
  {
    name: "settings-ai-failed",
    path: "/settings#ai",
    core: (core) => (core.get_llm_settings = () => core.refuse("database.held")),
  },
  {
    name: "settings-ai-settled-by-team",
    path: "/settings#ai",
    core: (core) => (core.get_cached_policy = () => ({ locked_settings: ["ai_strategy"] })),
  },
  {
    name: "settings-ai-local",
    path: "/settings#ai",
    async steps(person) {
      await setUp("uiux.ai.localTitle")(person);
      await person.press("uiux.ai.check");
    },
  },
  {
    name: "settings-ai-no-engine",
    path: "/settings#ai",
    core: (core) => (core.check_ollama_status = () => ({ running: false })),
    steps: setUp("uiux.ai.localTitle"),
  },
  {
    name: "settings-ai-key",
    path: "/settings#ai",
    async steps(person) {
      await setUp("uiux.ai.yourKey")(person);
      await person.press("uiux.ai.check");
    },
  },
  {
    name: "settings-ai-and-files",
    path: "/settings#ai",
    steps: async ({ page, text }) => page.getByRole("button", { name: text("uiux.ai.aboutFiles") }).click(),
  },
];
