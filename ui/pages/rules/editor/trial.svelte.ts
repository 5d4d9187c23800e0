// Trying the rules of the editor on a real folder: a preview of the drafts, a run, and the undo of that.
import { sayFailure } from "../../../text/say";
import { codeOf } from "../../../bridge/failure";
import { pickFolder } from "../../../bridge/pickFolder";
import { toast } from "../../../components/toast.svelte";
import type { RuleDryRunResult, RuleRunResult } from "../../../generated/commands";
import { latest } from "../../../lib/latest";
import { FinishedRun } from "../../../rules/finishedRun.svelte";
import {
  hasTagAction,
  runRulesAndTrack,
  runRulesWithConfirmation,
  type RuleRun,
} from "../../../rules/runRule.svelte";
import { FolderTooLarge, listRunFiles, runScope } from "../../../rules/runScope.svelte";
import { RunStop } from "../../../rules/runStop.svelte";
import { tellOutcome } from "../../../rules/tellOutcome";
import { t } from "../../../text/language.svelte";
import type { TextKey } from "../../../text/tables";
import type { Editor } from "./editor.svelte";

export class Trial {
  folder = $state(""); // From which the rule's destinations count.
  alsoIn = $state.raw<readonly string[]>([]); // Further folders with files for the same run.
  files = $state.raw<string[]>([]);
  listing = $state<"picking" | "scanning" | null>(null);
  previews = $state.raw<RuleDryRunResult[]>([]); // One for each rule.
  finished = $state.raw<FinishedRun>();
  isPageOpen = true;
  readonly stop = new RunStop();

  readonly #editor: Editor;
  readonly #newestPreview = latest();
  readonly #newestScan = latest();
  #reachesSubfolders = $state<boolean>(); // Only here: watched folders go by the setting.

  constructor(editor: Editor) {
    this.#editor = editor;
  }

  get folders(): string[] {
    return this.folder ? [this.folder, ...this.alsoIn] : [];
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
    this.previews = [];
  }

  async chooseFolder() {
    if (!this.isIdle) return;
    this.listing = "picking";
    const folder = await pickFolder().catch((failure) => tell(failure, "autoCreate.error.scanFailed"));
    this.listing = null;
    if (folder) await this.useFolder(folder);
  }

  async useFolder(folder: string, alsoIn: readonly string[] = []) {
    [this.folder, this.alsoIn] = [folder, alsoIn];
    this.finished = undefined;
    await this.#scan("autoCreate.error.scanFailed");
    if (this.folder) void this.#editor.suggestTagsOf(folder);
  }

  get withSubfolders(): boolean {
    return this.#reachesSubfolders ?? runScope.includeSubfolders;
  }

  async setIncludeSubfolders(value: boolean) {
    this.#reachesSubfolders = value;
    await this.#scan();
  }

  async reachSubfolders() {
    if (this.withSubfolders) return;
    this.#reachesSubfolders = true;
    await this.#scan();
  }

  async previewDraft() {
    const editor = this.#editor;
    if (!this.canStart || !editor.validate()) return;
    await editor.perform("previewing", "autoCreate.error.dryRunFailed", async () => {
      this.previews = [];
      const isNewest = this.#newestPreview();
      await this.#listAgain();
      const asked = { rules: editor.rules, filePaths: this.files, rootPath: this.folder };
      const previews = await this.stop.follow("execute_rule_drafts_dry_run", asked);
      if (previews && isNewest()) [this.previews, this.finished] = [previews, undefined];
    });
  }

  async runForReal() {
    const editor = this.#editor;
    if (!this.canStart || !editor.draft.enabled || !editor.validate()) return;
    await editor.perform("running", "autoCreate.error.executionFailed", async () => {
      await editor.store(editor.isOnce);
      await this.#listAgain();
      const asksAlways = editor.isOnce; // Nobody has chosen its files by hand.
      const run = { ...this.#runOf(this.files, this.folder, "create_page_test"), asksAlways };
      const running = runRulesWithConfirmation(run).finally(() => editor.isOnce && editor.forget());
      if (await this.#outcome(running)) await this.#scan();
    });
  }

  // On the last stage, on any folder.
  async runSaved() {
    const editor = this.#editor;
    if (!editor.draft.id || !this.isIdle) return;
    await editor.perform("running", "uiux.rules.copy.autoCreate.done.failed", async () => {
      const rootPath = await pickFolder();
      if (!rootPath) return;
      const filePaths = await listRunFiles(rootPath, this.withSubfolders);
      const run = { ...this.#runOf(filePaths, rootPath, "create_page"), asksAlways: true };
      await this.#outcome(runRulesAndTrack(run, { include_subfolders: this.withSubfolders }));
    });
  }

  async undo(run: FinishedRun) {
    await run.undo("automation_create");
    await this.#scan();
  }

  #runOf(filePaths: string[], rootPath: string, source: string): RuleRun {
    const { rules } = this.#editor;
    const ruleIds = rules.flatMap(({ id }) => id ?? []);
    return { ruleIds, filePaths, rootPath, source, alsoTags: rules.some(hasTagAction), stop: this.stop };
  }

  // Whoever has left the page meanwhile hears of the end by a toast.
  async #outcome(running: Promise<RuleRunResult[] | null>) {
    const { withSubfolders } = this;
    const results = await running.catch((failure) => {
      if (!this.isPageOpen) tell(failure, "autoCreate.error.executionFailed");
      throw failure;
    });
    if (results) this.finished = new FinishedRun(results, withSubfolders);
    if (results && this.finished && !this.isPageOpen) tellOutcome(this.finished.result);
    return results;
  }

  // Files may have come or gone since the folder was chosen.
  async #listAgain() {
    this.files = await this.#listFiles();
  }

  // Of several folders, one may not exist: not everybody has a Desktop.
  async #listFiles(): Promise<string[]> {
    const list = (folder: string) =>
      listRunFiles(folder, this.withSubfolders).catch((failure) => {
        if (this.alsoIn.length > 0 && codeOf(failure) === "folder.gone") return [];
        throw failure;
      });
    return [...new Set((await Promise.all(this.folders.map(list))).flat())];
  }

  async #scan(failed: TextKey = "autoCreate.error.rescanFailed") {
    if (!this.folder) return;
    this.listing = "scanning";
    this.files = [];
    this.dropPreview();
    const isNewest = this.#newestScan();
    try {
      const files = await this.#listFiles();
      if (isNewest()) this.files = files;
    } catch (failure) {
      if (isNewest()) this.folder = "";
      tell(failure, failed);
    }
    if (isNewest()) this.listing = null;
  }
}

function tell(failure: unknown, text: TextKey): undefined {
  toast.error(failure instanceof FolderTooLarge ? failure.message : t(text, { error: sayFailure(failure) }));
}
