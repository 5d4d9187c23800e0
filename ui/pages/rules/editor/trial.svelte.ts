// Trying the rule of the editor on a real folder: a preview of the draft, a run, and the undo of that.
import { sayFailure } from "../../../text/say";
import { pickFolder } from "../../../bridge/pickFolder";
import { toast } from "../../../components/toast.svelte";
import type { RuleDryRunResult, RuleRunResult } from "../../../generated/commands";
import { latest } from "../../../lib/latest";
import { FinishedRun } from "../../../rules/finishedRun.svelte";
import { hasTagAction, runRuleAndTrack, runRuleWithConfirmation } from "../../../rules/runRule.svelte";
import {
  FolderTooLarge,
  listRunFiles,
  runScope,
  saveIncludeSubfolders,
} from "../../../rules/runScope.svelte";
import { RunStop } from "../../../rules/runStop.svelte";
import { tellOutcome } from "../../../rules/tellOutcome";
import { t } from "../../../text/language.svelte";
import type { TextKey } from "../../../text/tables";
import type { Editor } from "./editor.svelte";

export class Trial {
  folder = $state("");
  files = $state.raw<string[]>([]);
  listing = $state<"picking" | "scanning" | null>(null);
  preview = $state.raw<RuleDryRunResult | null>(null);
  finished = $state.raw<FinishedRun | null>(null);
  isPageOpen = true;
  readonly stop = new RunStop();

  readonly #editor: Editor;
  readonly #newestPreview = latest();

  constructor(editor: Editor) {
    this.#editor = editor;
  }

  get isIdle(): boolean {
    return runScope.isLoaded && !this.listing && !this.#editor.work && !this.finished?.isUndoing;
  }

  get canStart(): boolean {
    return this.isIdle && this.files.length > 0;
  }

  // Also one that is still on its way.
  dropPreview() {
    this.#newestPreview();
    this.preview = null;
  }

  async chooseFolder() {
    if (!this.isIdle) return;
    this.listing = "picking";
    const folder = await pickFolder().catch((failure) => tell(failure, "autoCreate.error.scanFailed"));
    this.listing = null;
    if (!folder) return;
    this.folder = folder;
    this.finished = null;
    await this.#scan("autoCreate.error.scanFailed");
    if (this.folder) void this.#editor.suggestTagsOf(folder);
  }

  async setIncludeSubfolders(value: boolean) {
    saveIncludeSubfolders(value);
    await this.#scan();
  }

  async previewDraft() {
    const editor = this.#editor;
    if (!this.canStart || !editor.validate()) return;
    await editor.perform("previewing", "autoCreate.error.dryRunFailed", async () => {
      this.preview = null;
      const isNewest = this.#newestPreview();
      const asked = { rule: editor.rule, filePaths: this.files, rootPath: this.folder };
      const preview = await this.stop.follow("execute_rule_draft_dry_run", asked);
      if (isNewest()) this.preview = preview;
    });
  }

  async runForReal() {
    const editor = this.#editor;
    if (!this.canStart || !editor.draft.enabled || !editor.validate()) return;
    await editor.perform("running", "autoCreate.error.executionFailed", async () => {
      const ruleId = await editor.storeDraft();
      const run = {
        ruleId,
        filePaths: this.files,
        rootPath: this.folder,
        alsoTags: hasTagAction(editor.draft),
        stop: this.stop,
      };
      const result = await this.#outcome(runRuleWithConfirmation({ ...run, source: "create_page_test" }));
      if (result) await this.#scan();
    });
  }

  // On the last stage, on any folder.
  async runSaved() {
    const editor = this.#editor;
    const ruleId = editor.draft.id;
    if (!ruleId || !this.isIdle) return;
    await editor.perform("running", "uiux.rules.copy.autoCreate.done.failed", async () => {
      const rootPath = await pickFolder();
      if (!rootPath) return;
      const filePaths = await listRunFiles(rootPath);
      const run = {
        ruleId,
        filePaths,
        rootPath,
        source: "create_page",
        alsoTags: hasTagAction(editor.draft),
        stop: this.stop,
      };
      await this.#outcome(runRuleAndTrack(run, { include_subfolders: runScope.includeSubfolders }));
    });
  }

  async undo() {
    await this.finished?.undo("automation_create");
    await this.#scan();
  }

  // Who has left the page meanwhile hears of the end by a toast.
  async #outcome(running: Promise<RuleRunResult | null>) {
    const withSubfolders = runScope.includeSubfolders;
    const result = await running.catch((failure) => {
      if (!this.isPageOpen) tell(failure, "autoCreate.error.executionFailed");
      throw failure;
    });
    if (result) this.finished = new FinishedRun(result, withSubfolders);
    if (result && !this.isPageOpen) tellOutcome(result);
    return result;
  }

  async #scan(failed: TextKey = "autoCreate.error.rescanFailed") {
    if (!this.folder) return;
    this.listing = "scanning";
    this.files = [];
    this.dropPreview();
    try {
      this.files = await listRunFiles(this.folder);
    } catch (failure) {
      this.folder = "";
      tell(failure, failed);
    }
    this.listing = null;
  }
}

function tell(failure: unknown, text: TextKey): undefined {
  toast.error(failure instanceof FolderTooLarge ? failure.message : t(text, { error: sayFailure(failure) }));
}
