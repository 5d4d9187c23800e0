// The AI step of a Space, and its notices.

export function answers(core) {
  const root = "/home/ann/Downloads";
  core.aiStep = {
    ...{
      spaceId: "downloads",
      enabled: false,
      prompt: "",
      allowedFolders: [],
      fallbackFolder: "Needs Review",
    },
    ...{ autoApply: false, refineRuleFolders: false, ruleFoldersExclusive: true, approvedBatches: 0 },
    ...{ dailyFileCap: 500, dailyTokenCap: 250_000 },
  };
  core.aiStepWaits = { usageToday: { files: 0, tokens: 0 }, queued: 0 };
  core.aiStepPending = [];
  core.get_ai_step_status = () => ({ config: core.aiStep, ...core.aiStepWaits });
  core.list_rules_then_ai_runs = () => core.aiStepPending;

  const row = (kind, fileName, targetRelative, more) => ({
    ...{ rowId: fileName, kind, fileName, sourcePath: `${root}/${fileName}`, targetRelative },
    ...{ label: { rule: "Bills", ai: "AI", fallback: "Needs Review" }[kind], moves: true, ...more },
  });
  core.aiStepRun = {
    ...{ runId: "first", spaceId: "downloads", trigger: "manual", status: "pending", warnings: [] },
    createdAt: core.ago(12),
    counts: {
      ruleRows: 2,
      refinedRows: 1,
      aiRows: 3,
      fallbackRows: 1,
      skippedAlreadyFiled: 14,
      skippedAiOutput: 0,
    },
    aiStep: { ran: true, engine: "ollama", ms: 3_700 },
    rows: [
      row("rule", "Power bill March.pdf", "Invoices/2026", {
        ruleActions: [
          {
            description: "",
            descriptionPhrase: core.phrase("rules.would_add_tags", {
              count: 1,
              tags: "Unpaid",
              name: "Power bill March.pdf",
            }),
          },
        ],
      }),
      row("rule", "Dentist.pdf", "Invoices/2026/Health", {
        aiRefined: true,
        reason: "It is a dentist's bill.",
      }),
      row("ai", "Lease, signed by both parties, with all of its appendices.docx", "Home/Harbor Street 4", {
        reason: "It is the lease of the flat in Harbor Street.",
      }),
      row("ai", "Boarding pass.png", "Trips/Lisbon"),
      row("ai", "Hotel.txt", "Trips", { moves: false }),
      row("fallback", "scan0007.tif", "Needs Review", {
        reason: "The AI step was not sure about this file.",
        reasonPhrase: { code: "ai_step.not_sure", facts: {} },
      }),
    ],
  };
  core.get_rules_then_ai_run = () => ({ preview: core.aiStepRun, result: null });
  core.preview_rules_then_ai = () => core.aiStepRun;
  core.apply_rules_then_ai = () => ({
    ...{ status: "applied", ruleSessionIds: ["rules"], aiSessionId: "ai", ruleFilesProcessed: 2 },
    ...{ aiFilesMoved: 2, aiFilesFailed: 1, ruleFilesFailed: 0, filesMissing: 1, aiFilesSkipped: 0 },
  });
  core.turnAiStepOn = () => {
    Object.assign(core.aiStep, {
      enabled: true,
      prompt: "File each document under the matter it belongs to.",
    });
    core.aiStepWaits.usageToday = { files: 37, tokens: 161_300 };
    core.get_files_for_sorting = () => ({ files: [{ path: `${root}/a.txt` }] });
  };
}

const path = "/spaces?id=downloads";
const isOn = (core) => core.turnAiStepOn();

// The panel stands at the foot of its page.
const state = (name, core, steps = async () => {}, query = "") => ({
  name: `ai-step-${name}`,
  path: path + query,
  core,
  async steps(person) {
    await steps(person);
    const panel = person.page.getByRole("region", { name: person.text("aiStep.title"), exact: true });
    await panel.getByRole("switch").waitFor();
    await person.page.waitForTimeout(300);
    await panel.evaluate((element) => element.scrollIntoView({ block: "end" }));
  },
});

export const states = [
  state("off", () => {}),
  state(
    "set-up",
    (core) => core.lackModel(),
    ({ page, text }) => page.getByRole("switch", { name: text("aiStep.title") }).click(),
  ),
  state("waiting", (core) => {
    core.turnAiStepOn();
    core.aiStepWaits = { usageToday: { files: 500, tokens: 61_300 }, queued: 3 };
    const batch = { ...core.aiStepRun, runId: "second", trigger: "watcher", createdAt: core.ago(190) };
    core.aiStepPending = [core.aiStepRun, batch];
  }),
  state("tripped", (core) => {
    core.turnAiStepOn();
    Object.assign(core.aiStep, { enabled: false, trippedReason: "leftover_rate" });
  }),
  state(
    "thinking",
    (core) => {
      core.turnAiStepOn();
      core.preview_rules_then_ai = core.never;
    },
    ({ press }) => press("aiStep.run.preview"),
  ),
  state("preview", isOn, ({ press }) => press("aiStep.run.preview")),
  state(
    "model-failed",
    (core) => {
      core.turnAiStepOn();
      const error = "No language model answers on this computer. Choose a provider in Settings.";
      const { rows, counts } = core.aiStepRun;
      core.aiStepRun.rows = rows.slice(0, 1);
      core.aiStepRun.counts = { ...counts, ruleRows: 1, aiRows: 0, fallbackRows: 0 };
      const errorPhrase = { code: "llm.no_model", facts: {} };
      core.aiStepRun.aiStep = { ran: false, skippedReason: "failed", error, errorPhrase };
    },
    undefined,
    "&review=first",
  ),
  state("result", isOn, ({ press }) => press("aiStep.preview.apply", { count: 5 }), "&review=first"),
  {
    name: "ai-step-notices",
    path: "/spaces",
    async steps({ page, text }) {
      await page.getByText("Taxes and insurance").first().waitFor();
      await page.evaluate(() => {
        const space = { spaceId: "downloads", spaceName: "Downloads" };
        core.send("ai-step-review-ready", { ...space, runId: "first", fileCount: 6 });
        core.send("ai-step-applied", { ...space, sessionId: "ai", filesMoved: 1 });
        core.send("ai-step-capped", { ...space, cap: "tokens", waiting: 12 });
        core.send("ai-step-disabled", { ...space, reason: "failures" });
      });
      const [last] = text("aiStep.toast.disabled", { space: "Downloads", reason: "…" }).split("…");
      await page.getByText(last).waitFor();
    },
  },
];
