// From "Preview changes" to the plan. Checks come first; each may have a question, and its answer goes on from
// there. Stop is there all the time and leads back to the setup.
import { codeOf, lacksModel } from "../../../bridge/failure";
import { toast } from "../../../components/toast.svelte";
import type {
  PromptRecommendation,
  PromptValidation,
  SentFileMetadata,
  SortPreflightResult,
  SortScope,
} from "../../../generated/commands";
import { analytics } from "../../../analytics/analytics";
import { latest } from "../../../lib/latest";
import { goesByContents, isPending, toldToChecks, withoutContents } from "../../../plan/contents";
import { duplicatesError, withCopiesTold, withoutCopies } from "../../../plan/duplicates";
import { folderForTheRest } from "../../../plan/folderPaths";
import { reviewPlan, type ScannedFile } from "../../../plan/planReview";
import { foldersBeside, sayIfOutside } from "../../../plan/outsidePlace";
import { homeFolder, isInside, joinPath, nameOf } from "../../../lib/paths";
import { runTask, type Task } from "../../../bridge/runTask";
import { readPrompt } from "../../../plan/sortPrompt";
import { ai } from "../../../state/ai.svelte";
import { t } from "../../../text/language.svelte";
import { say } from "../../../text/say";
import type { FolderConstraint } from "../logic/destinations";
import { kDefaultPrompt } from "../logic/quickPrompts";
import type { SortParts } from "./parts.svelte";
import { plan, watchModel } from "./planner";
import { isRateLimit, modelTrouble, recoveryKind, type RecoveryKind } from "../../../plan/recovery";
import type { Structure } from "../logic/structureTree";

// What the person decides before there is a plan.
export type Question =
  | { kind: "validation"; reply: PromptValidation; folderWithBoth?: string | undefined } // That could be sorted instead.
  | { kind: "subfolders" }
  | { kind: "suggestion"; reply: PromptRecommendation }
  | { kind: "recommendation"; reply: SortPreflightResult };

export interface Recovery {
  kind: RecoveryKind;
  error?: string;
}

const kFewestForChoice = 150;
const kPatience = 5_000; // ms

class EmptyPlan extends Error {
  override message = "The plan is empty"; // For usage events.
}

// What has a say in a sort. `allowFilenameOnly`: names will do, so nothing is read for it.
const kByFacts = { contentRequired: false, allowFilenameOnly: false };
const kByNames = { contentRequired: false, allowFilenameOnly: true };
const kByContents = { contentRequired: true, allowFilenameOnly: false };

export class Planning {
  question = $state.raw<Question>();
  recovery = $state.raw<Recovery>();
  isCheckSlow = $state(false); // A model of this computer may need a minute for each.
  startedAt = 0;

  readonly #sort: SortParts;
  // Settled once for each request:
  #root = ""; // The files stay within it: their folder, or one around it.
  #choice: Structure | "any" | undefined; // Among suggested folders. "any": the planner names them.
  #scope: SortScope | undefined; // Which files the wish is about.
  #onlyExisting = false; // It wants no new folders.
  #removesEmptied = false; // Folders that the plan leaves empty shall go.
  #isByFacts = false; // Types and dates decide: no model is asked for the plan.
  #ignoresPrompt = false; // Only a model could follow it, and none is asked.
  #ignored = ""; // The prompt then.
  #basis = kByFacts;
  #isBasisSettled = false;
  #startsOver = false;
  #running: Promise<unknown> | undefined;
  #skipsReading = false;
  #skipsChecks = false; // One was too slow: so would the others be.
  #skipCheck = () => {};
  readonly #newestSuggestion = latest();

  constructor(sort: SortParts) {
    this.#sort = sort;
  }

  // "Preview changes"
  preview = () => this.previewWithin(this.#sort.folder.path);

  previewWithin = (root: string) => {
    const { setup, review } = this.#sort;
    if (setup.lacksFolders) return void (setup.openTab = "destinations"); // It says there what is missing.
    return this.#run(async () => {
      this.#root = root;
      this.#skipsChecks = false;
      setup.fixRename();
      review.scan = undefined;
      this.#choice = undefined;
      this.#isBasisSettled = this.#ignoresPrompt = false;
      this.#onlyExisting = this.#removesEmptied = this.#isByFacts = false;
      this.#scope = undefined;
      this.#basis = readPrompt(setup.prompt).contentRequired ? kByContents : kByFacts;
      if ((await this.#isPromptFine()) && !(await this.#hasSuggestion())) await this.#plan();
    });
  };

  // Nobody has pressed anything: no check holds it up, and no file is read. A better prompt waits in the setup.
  previewAtOnce = () =>
    this.#run(async () => {
      this.#root = this.#sort.folder.path;
      this.#basis = kByFacts;
      this.#ignoresPrompt = false;
      this.#isBasisSettled = this.#skipsReading = true;
      const pending = this.#sort.folder.files.filter(isPending).length;
      analytics.trackSort("prep_exempted", { pending, reason: "auto_sort", source: "sort_page" });
      void this.#suggestMeanwhile();
      await this.#plan().finally(() => (this.#skipsReading = false));
    });

  // Whatever the first check has said.
  previewAnyway = () =>
    this.#run(async () => {
      if (!(await this.#hasSuggestion())) await this.#plan();
    });

  // With other options.
  planAnew = () =>
    this.#ignoresPrompt && this.#ignored === this.#sort.setup.prompt
      ? this.planWithoutPrompt()
      : this.preview();

  // From behind the checks.
  plan = () => this.#run(() => this.#plan());

  // "Sort with recommended", and "Read contents and retry".
  planByContents = async () => {
    if (!(await this.#sort.contents.turnOn())) return;
    this.#basis = kByContents;
    this.#sort.preparation.forget();
    await this.plan();
  };

  // Once subfolders are included: there may be more to read.
  planBelow = () => {
    this.#isBasisSettled = false;
    return this.plan();
  };

  planByNames = () => {
    this.#basis = kByNames;
    return this.plan();
  };

  // "Group by type instead", where no model answers.
  planWithoutPrompt = () => {
    this.#basis = kByFacts;
    this.#ignoresPrompt = this.#isBasisSettled = true;
    this.#ignored = this.#sort.setup.prompt;
    this.#scope = undefined;
    return this.plan();
  };

  // What an earlier try has planned doesn't count.
  startOver = async () => {
    await this.#sort.work.stop();
    await this.#running;
    this.#startsOver = true;
    await this.plan();
    this.#startsOver = false;
  };

  // Goes on as if the checks had nothing to say.
  skipCheck = () => this.#skipCheck();

  planWith = (choice: Structure | "any") => {
    this.#choice = choice;
    return this.plan();
  };

  clear() {
    this.#newestSuggestion();
    this.question = this.recovery = undefined;
  }

  async #run(steps: () => Promise<void>) {
    const { work, folder, provider, hasLeft } = this.#sort;
    if (hasLeft || work.isRunning || folder.isScanning || folder.files.length === 0) return;
    this.clear();
    this.#sort.error = undefined;
    this.#sort.state = "scanning";
    try {
      const running = work.run(async () => {
        if (await work.ask(provider.confirm())) await steps();
        else this.#sort.state = "selected";
      });
      this.#running = running.catch(() => {});
      const isDone = await running;
      if (!isDone) this.#sort.state = "selected";
    } catch (failure) {
      this.#explain(failure);
    }
  }

  #ask(question: Question) {
    this.question = question;
    this.#sort.state = "selected";
  }

  #explain(failure: unknown) {
    const { provider, folder } = this.#sort;
    const { engine } = provider;
    this.#sort.state = "selected";
    if (codeOf(failure) === "task.stopped") return;
    analytics.trackSortError(failure, { stage: "preview", engine, file_count: folder.fileCount });
    const reason = failure instanceof EmptyPlan ? t("sort.error.emptyPlan") : modelTrouble(failure, engine);
    if (lacksModel(failure)) {
      this.recovery = { kind: "no_model" };
    } else if (isRateLimit(failure)) {
      this.#sort.error = { text: reason };
    } else if (provider.isCloud) {
      // A new account begins with Quorva Cloud: whoever it fails hears where others can be chosen.
      this.#sort.error = { text: t("sort.error.previewFailed", { error: reason }), leadsTo: "ai" };
    } else {
      this.recovery = { kind: recoveryKind(engine, failure), error: reason };
      const facts = { engine, kind: this.recovery.kind, source: "sort_page" };
      analytics.track("provider_recovery_shown", facts);
    }
  }

  async #isPromptFine(): Promise<boolean> {
    const { setup, folder } = this.#sort;
    const { prompt } = setup;
    if (!setup.isCustomPrompt) return true;
    const home = await homeFolder();
    const reason = sayIfOutside(prompt, this.#root, home);
    const { names: beside, both } = await foldersBeside(prompt, this.#root, home);
    const asked = { prompt, fileCount: folder.fileCount, choices: { ...this.#choices, beside } };
    const reply = reason
      ? { valid: false, category: "outside", reason, suggestedPrompt: null }
      : await this.#check(() => runTask("validate_sort_prompt", asked), true);
    if (!reply || reply.valid || (reply.category === "duplicates" && setup.setAsideDuplicates)) return true;
    if (reply.category === "needs_content") {
      // Where they may not be read, the next check says whether names tell enough after all.
      this.#isBasisSettled = this.#sort.contents.isOn;
      if (this.#isBasisSettled) this.#basis = kByContents;
      return true;
    }
    // The folders that the person has chosen are counted from this one.
    this.#ask({ kind: "validation", reply, folderWithBoth: setup.constraint ? undefined : both });
    return false;
  }

  async #hasSuggestion(): Promise<boolean> {
    if (!this.#sort.setup.prompt.trim()) return false;
    const suggestion = suggestionIn(await this.#check(this.#findSuggestion));
    if (suggestion) this.#ask(suggestion);
    return suggestion !== undefined;
  }

  async #suggestMeanwhile() {
    const isCurrent = this.#newestSuggestion();
    const reply = await this.#findSuggestion().result.catch(() => undefined); // The plan does not need one.
    if (isCurrent()) this.question = suggestionIn(reply) ?? this.question;
  }

  readonly #findSuggestion = () => {
    const { setup, folder } = this.#sort;
    const files = withoutContents(folder.files) as SentFileMetadata[];
    return runTask("analyze_prompt", { files, userPrompt: setup.prompt, choices: this.#choices });
  };

  // One that fails for technical reasons has nothing to say. When it was to tell whether contents matter, they are
  // taken to; but where there is no model at all, nobody could make use of them.
  async #check<Reply>(begin: () => Task<Reply>, isAboutContents = false): Promise<Reply | undefined> {
    if (this.#skipsChecks) return undefined;
    const { work, contents } = this.#sort;
    const check = begin();
    const timer = setTimeout(() => (this.isCheckSlow = true), kPatience);
    const skipped = new Promise<undefined>((skip) => {
      this.#skipCheck = () => {
        this.#skipsChecks = true;
        skip(undefined);
        void check.stop("skip").catch(() => {}); // It may just have ended.
      };
    });
    try {
      return await Promise.race([skipped, work.follow(check)]);
    } catch (failure) {
      if (work.signal.aborted) throw failure;
      console.warn("[sort] a check failed:", failure);
      await work.ask(contents.looked);
      if (lacksModel(failure)) this.#basis = kByNames;
      else if (isAboutContents && contents.pending) this.#basis = kByContents;
      return undefined;
    } finally {
      clearTimeout(timer);
      this.isCheckSlow = false;
    }
  }

  async #plan(): Promise<void> {
    const { folder, setup, review, provider, work, tip, contents } = this.#sort;
    const prompt = this.#prompt;
    const { engine } = provider;
    if (!(await this.#settleBasis())) return;
    const { renameFiles } = setup;
    review.clear();
    review.removesEmptied = this.#removesEmptied;
    tip.clear();
    const placesCopies = Boolean(this.#scope?.copies_to);
    const setsCopiesAside = setup.setAsideDuplicates && !placesCopies;
    if (!setup.setAsideDuplicates && !placesCopies) review.scan = undefined;
    else if (!(await this.#findCopies())) return;
    const files = await this.#filesToPlan();
    if (!files) return void (this.#sort.state = "selected");
    let scanned = folder.files;
    if (placesCopies) {
      scanned = withCopiesTold(scanned, review.scan?.groups ?? []);
      review.scan = undefined; // The plan has them.
    }

    this.startedAt = Date.now();
    const has_prompt = prompt !== "";
    const facts = { file_count: files.length, engine, source: "sort_page" };
    analytics.trackSortStarted({ ...facts, has_prompt, analyze_content: contents.isOn });
    analytics.trackFunnel("sort", "sort_started", { source: "sort_page" });
    if (setup.mergesFolders) void review.findMerges(folder.path);

    if (!(await this.#settleStructure(files))) return;
    const wish = { folder: this.#root, prompt, renameFiles, ...this.#basis };
    const request = {
      ...wish,
      files,
      constraint: this.#constraint,
      isScoped: this.#isScoped,
      onlyExisting: this.#onlyExisting,
      withoutCopies: setsCopiesAside,
      startOver: this.#startsOver,
      withoutModel: this.#ignoresPrompt,
    };
    const isWatched = provider.isCloud && !ai.lacksModel && !this.#isByFacts && !this.#ignoresPrompt;
    const answer = isWatched ? await watchModel(request, work) : undefined;
    const planned = await plan(request, work, answer);
    const leftAlone = this.#leftAlone;
    if (!planned.sortingPlan.length && leftAlone.length) {
      this.#scope = { ...this.#scope!, from: [] }; // The check has misread the wish.
      return this.#plan();
    }
    const leftInPlace = [...(planned.leftInPlace ?? []), ...leftAlone];
    const reviewed = reviewPlan({ ...planned, leftInPlace }, files, wish, contents.areSignalsKnown);
    const isAnswered =
      planned.sortingPlan.length > 0 ||
      planned.leftInPlace?.some(({ reasonPhrase }) => reasonPhrase?.code !== "sort.no_answer");
    if (files.length && !(isAnswered && reviewed.rows.length)) throw new EmptyPlan();
    performance.mark("quorva:plan-checked"); // From here to the painted review is measured in bench/.
    const askedFolders = this.#structure?.folders ?? [];
    const mustBeRead = wish.contentRequired && !wish.allowFilenameOnly;
    const unread = mustBeRead ? files.filter(({ hasContent }) => !hasContent) : [];
    review.open({
      ...reviewed,
      folder: this.#root,
      scanned: folder.path,
      prompt,
      byNames: wish.allowFilenameOnly && !wish.contentRequired,
      message: say(planned.message ?? "", planned.messagePhrase),
      askedFolders,
      files: scanned,
      copiesTo: this.#scope?.copies_to,
      neverEmpty: folder.neverEmpty,
      constraint: request.constraint,
      unread,
      options: this.#sort.options,
    });
    if (review.counts.selected === 0 && review.copies.length) review.tab = "duplicates";
    this.#sort.state = "preview";

    const { leftInPlace: left_in_place, nameOnly: name_only } = review.counts;
    const outcome = {
      left_in_place,
      name_only,
      photos_kept: reviewed.photosKept,
      content_analysis: contents.isOn,
      streaming: answer !== undefined,
    };
    analytics.trackSort("preview_generated", { ...facts, ...outcome });
    analytics.trackFunnel("sort", "preview_shown", { source: "sort_page" });
    const options = {
      content_analysis: contents.isOn,
      rename_files: renameFiles,
      recursive_scan: folder.includeSubfolders,
    };
    if (provider.isCloud) void tip.request(files, planned.sortingPlan, { prompt, options });
  }

  // Asks once for each request what the wish is about, and whether contents decide. Answers false while the person
  // says whether they may.
  async #settleBasis(): Promise<boolean> {
    const { folder, setup, contents, work } = this.#sort;
    const choices = this.#choices;
    const isSettled = this.#isBasisSettled;
    this.#isBasisSettled = true;
    if (isSettled) return true;
    if (!this.#hasWish) {
      // Whoever says nothing more gets the best order there is: by what may be read.
      if (contents.isOn && !ai.lacksModel) this.#basis = kByContents;
      return true;
    }
    const files = withoutContents(folder.files) as SentFileMetadata[];
    const asked = { files, userPrompt: setup.prompt.trim() || kDefaultPrompt, choices };
    const reply = await this.#check(() => runTask("analyze_sort_settings", asked), true);
    if (!reply) return true;

    if (reply.new_names ?? (await work.ask(this.#asksForNewNames()))) setup.renameForThisWish();
    this.#removesEmptied = reply.remove_emptied;
    this.#onlyExisting = reply.only_existing ?? false;
    this.#isByFacts = reply.by_facts && !setup.renameFiles;
    this.#scope = reply.scope ?? undefined;
    if (this.#isScoped)
      analytics.trackSort("scoped_request_detected", { file_count: folder.fileCount, source: "sort_page" });
    const isByContents = goesByContents(reply);
    const isSure = (reply.content_depth.confidence || "low") !== "low";
    if (isByContents) await work.ask(contents.looked);
    if (isByContents && (isSure || contents.isOn)) this.#basis = kByContents;
    if (reply.in_subfolders && !folder.includeSubfolders && (await work.ask(folder.hasSubfolders()))) {
      this.#ask({ kind: "subfolders" });
      return false;
    }
    if (!isByContents || !isSure || contents.isOn) return true;
    this.#ask({ kind: "recommendation", reply });
    analytics.trackFunnel("sort", "sort_preflight_shown", { source: "sort_page" });
    return false;
  }

  async #asksForNewNames(): Promise<boolean> {
    const { setup, folder } = this.#sort;
    const { wantsNewNames } = await import("../../../chat/requests/reader");
    return wantsNewNames(setup.prompt, nameOf(folder.path));
  }

  // Without the extra copies, and with what they say where that counts. Nothing when their reading is cancelled.
  async #filesToPlan(): Promise<readonly ScannedFile[] | undefined> {
    const { folder, setup, review, contents, preparation, work } = this.#sort;
    const withCopies = this.#scope?.copies_to ? withCopiesTold : withoutCopies;
    const kept = (files: readonly ScannedFile[]) =>
      withCopies(files, review.scan?.groups ?? []).filter(this.#isMeant);
    if (!this.#basis.contentRequired && !setup.renameFiles) return withoutContents(kept(folder.files));

    const refresh = () => contents.refresh().then((files) => files && kept(files));
    if (!this.#skipsReading && !this.#basis.allowFilenameOnly) {
      const choice = await preparation.run(refresh, work.signal);
      if (choice === "cancel") return undefined;
      // What has been read counts, and for the rest their names will do.
      if (choice === "sortNow" || !this.#hasWish) this.#basis = { ...this.#basis, allowFilenameOnly: true };
    }
    return preparation.withTried((await work.ask(refresh())) ?? kept(folder.files));
  }

  // Answers false when the sort cannot go on.
  async #findCopies(): Promise<boolean> {
    const { folder, review, work } = this.#sort;
    if (review.scan) return true;
    work.copies = "starting";
    const scan = runTask(
      "scan_duplicates",
      { basePath: folder.path, maxDepth: folder.depth },
      { "duplicates-progress": (progress) => (work.copies = progress) },
    );
    try {
      review.scan = await work.follow(scan);
      review.untickedCopies = new Set();
      analytics.trackSort("duplicates_excluded_from_plan", {
        groups: review.scan.groups.length,
        extra_copies: review.scan.duplicateFiles,
        excluded: folder.files.length - withoutCopies(folder.files, review.scan.groups).length,
        source: "sort_page",
      });
      return true;
    } catch (failure) {
      if (work.signal.aborted) throw failure;
      this.#sort.error = { text: duplicatesError(failure) };
      this.#sort.state = "selected";
      return false;
    } finally {
      work.copies = undefined;
    }
  }

  // Answers false while the person chooses.
  async #settleStructure(files: readonly ScannedFile[]): Promise<boolean> {
    const { setup, provider, structures, work } = this.#sort;
    const isSettled = this.#structure || this.#choice || setup.constraint;
    const needsNone = this.#isScoped || this.#onlyExisting || this.#isByFacts;
    if (isSettled || needsNone || !provider.isCloud || files.length < kFewestForChoice) return true;

    this.#sort.state = "choosing";
    const told = files.map((file) => ({ ...file, ...this.#basis }));
    const options = await work.ask(structures.design(told, this.#prompt, work.signal));
    if (options && options.length > 1) {
      structures.offer(options);
      return false;
    }
    this.#sort.state = "scanning";
    const only = options?.[0];
    this.#choice = only ? { folders: only.folders, notes: {} } : "any";
    if (only) structures.noteChosen(only, true);
    // The planner without a model offers none on purpose, when the wish already says how to sort.
    if (options?.length === 0 && !ai.lacksModel) toast.info(t("sort.structure.toast.noOptions"), 6_000);
    return true;
  }

  // What the checks are told beside the wish.
  get #choices() {
    const { contents, folder } = this.#sort;
    const { allowed_folders: folders = [], folder_notes: folderNotes = {} } = this.#constraint ?? {};
    const choices = { sortedFolder: this.#root, folders, folderNotes, mayRead: contents.isOn };
    return toldToChecks(folder.files, choices);
  }

  get #hasWish(): boolean {
    return Boolean(this.#sort.setup.prompt.trim() || this.#constraint?.folder_notes);
  }

  get #isScoped(): boolean {
    return this.#scope?.kind === "scoped_subset";
  }

  // A wish about some subfolders has nothing read or planned outside of them.
  readonly #isMeant = ({ path }: ScannedFile): boolean => {
    const { from = [] } = this.#scope ?? {};
    return !from.length || from.some((folder) => isInside(path, joinPath(this.#root, folder)));
  };

  get #leftAlone() {
    const reasonPhrase = { code: "sort.not_meant", facts: {} } as const;
    const reason = say("", reasonPhrase);
    return this.#sort.folder.files
      .filter((file) => !this.#isMeant(file))
      .map(({ name, path }) => ({ file: name, sourcePath: path, reason, reasonPhrase }));
  }

  get #prompt(): string {
    return this.#ignoresPrompt ? "" : this.#sort.setup.prompt.trim();
  }

  // The folders that are fixed: by the wish itself, by hand, or by a choice among suggested ones.
  get #structure(): Structure | undefined {
    const { setup } = this.#sort;
    const { roots } = readPrompt(this.#prompt);
    if (roots.length) return { folders: roots, notes: {} };
    return setup.structure ?? (this.#choice === "any" ? undefined : this.#choice);
  }

  get #constraint(): FolderConstraint | undefined {
    const { setup } = this.#sort;
    const structure = this.#structure;
    if (setup.constraint || !structure) return setup.constraint;
    const { folders, notes } = structure;
    const { roots, reviewFolder } = readPrompt(this.#prompt);
    const fallback = reviewFolder ?? folderForTheRest(folders);
    return {
      allowed_folders: folders,
      ...(Object.keys(notes).length ? { folder_notes: notes } : {}),
      ...(fallback ? { unmatched_fallback: fallback } : { leave_unmatched: true }),
      strict_subfolder_match: false,
      constraint_source: roots.length ? "prompt" : "explicit",
    };
  }
}

function suggestionIn(reply: PromptRecommendation | undefined): Question | undefined {
  return reply?.shouldSuggest && reply.suggestedPrompt ? { kind: "suggestion", reply } : undefined;
}
