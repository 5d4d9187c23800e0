// From a folder and a wish to the rows of a sort: look, ask about the wish, find copies, read, plan, review.
import { auth, requireSignIn } from "../../../account/account.svelte";
import { analytics } from "../../../analytics/analytics";
import { call } from "../../../bridge/bridge";
import { isOn } from "../../../bridge/isOn";
import { isServerOff, lacksModel } from "../../../bridge/failure";
import { runTask } from "../../../bridge/runTask";
import type { DuplicateScanResult, Json, SortProgress } from "../../../generated/commands";
import { withoutContents, withSignals } from "../../../plan/contents";
import { duplicatesError, scanDepth, withCopiesTold, withoutCopies } from "../../../plan/duplicates";
import { folderForTheRest } from "../../../plan/folderPaths";
import { reviewPlan, unreadDocuments, type ReviewedPlan, type ScannedFile } from "../../../plan/planReview";
import { isRateLimit, modelTrouble, recoveryKind } from "../../../plan/recovery";
import { kDefaultPrompt } from "../../../plan/sortPrompt";
import { engineOf, type Engine } from "../../../state/ai.svelte";
import { contentLanguageName } from "../../../text/language.svelte";
import { say as sayCore } from "../../../text/say";
import type { Folder, SortOptions } from "../../model/blocks";
import { relativeFolder } from "../../model/folders";
import { follow, untilStopped, type TurnContext } from "../../model/turn";
import { isInCatalog } from "../../safety/fileKinds";
import { listTree } from "../../safety/photoCatalog";
import { ifAny, t } from "../../words/words";
import { keptRows, Refusal } from "../live/plan";
import { scanFolder, type Scan } from "../live/scan";
import type { StepsCard } from "../live/steps";
import { movingRows, topFolders } from "../live/treeSummary";
import { readContents } from "./contents";
import { checkPrompt, type Needs } from "./promptChecks";

export interface SortJob {
  folder: Folder;
  instruction: string; // Empty when a folder was only pressed.
  ownWords?: string | undefined; // What the person wrote, when a model has retold it.
  options: SortOptions;
  naming?: "guessed" | "chosen" | undefined; // New names: by single words of the wish, or by the person's switch.
  allowedFolders?: string[] | undefined;
  namesOnly?: boolean | undefined; // The person wants no file read for it.
  staysInPlace?: boolean | undefined; // It shall only give new names.
  withoutModel?: boolean | undefined; // By type and date.
  removesEmptied?: boolean | undefined; // Folders that it leaves empty shall go, unless the person unticks that.
}

export interface SortPlanResult extends SortJob, ReviewedPlan {
  prompt: string;
  engine: Engine;
  scan: Scan;
  copies: DuplicateScanResult | undefined;
  existingFolders: string[];
  from: string[] | undefined; // The subfolders that the wish names for files to leave.
  needsContent: boolean;
  isReadingOff: boolean; // What is in the files would help, but they may not be read.
  message: string; // What the planner says about the whole plan.
}

const kSource = { source: "chat_home" };
const kUnanswered: readonly unknown[] = ["sort.no_answer", "sort.no_folder_named", "sort.not_meant"];

// Nothing when the folder has no files.
export async function planSort(
  turn: TurnContext,
  steps: StepsCard,
  job: SortJob,
): Promise<SortPlanResult | undefined> {
  const { folder, instruction } = job;
  const prompt = instruction || kDefaultPrompt;
  const engine = await untilStopped(turn, findEngine());
  const mayRead = await untilStopped(turn, isOn("content_analysis_enabled"));

  const scanMode = engine === "cloud" ? "ai" : "aiLocal";
  const scan = await scanFolder(turn, steps, {
    folder,
    subfolders: job.options.subfolders,
    scanMode,
    overflowNote: "overflow",
  });
  steps.end("scan", scanSummary(folder, scan));
  if (scan.files.length === 0) return undefined;

  const askIndex = () => untilStopped(turn, withSignals(scan.files));
  let known: ScannedFile[] | undefined = (await askIndex()) ?? (await askIndex());
  const wish = {
    folder: folder.path,
    instruction,
    prompt,
    files: known ?? scan.files,
    allowedFolders: job.allowedFolders,
    mayRead,
  };
  steps.start("wish", t("sort.status.checkingPrompt"));
  const needs = await checkPrompt(turn, wish, steps.notes);
  steps.drop("wish");
  const isReadingOff = !mayRead && !job.namesOnly && unreadDocuments(wish.files).length > 0;
  if (needs.content && isReadingOff) throw new NeedsReading();
  if (job.namesOnly) Object.assign(needs, { content: false, namesOnly: true });
  if (needs.duplicates && !job.options.duplicates && !needs.placesCopies)
    steps.notes.push(t("chatHome.sort.note.duplicatesOn"));
  const options = {
    ...job.options,
    duplicates: (job.options.duplicates || needs.duplicates) && !needs.placesCopies,
    rename: givesNewNames(job, needs),
  };
  const found = options.duplicates || needs.placesCopies ? await findCopies(turn, steps, job) : undefined;
  const copies = options.duplicates ? found : undefined;
  const withCopies = needs.placesCopies ? withCopiesTold<ScannedFile> : withoutCopies<ScannedFile>;
  let files = withCopies(known ?? scan.files, found?.groups ?? []);

  if (needs.content || options.rename) {
    // A folder that was only pressed gets its plan at once.
    if (instruction && !needs.namesOnly) known = await readContents(turn, steps, files);
    else known &&= files;
    files = known ?? files;
  } else {
    files = withoutContents(files);
  }
  const dated = options.rename ? files.filter(({ exifDatetimeOriginal }) => exifDatetimeOriginal).length : 0;
  if (dated > 0) steps.end("dates", t("chatHome.sort.step.dates.done", { count: dated }));

  analytics.trackSortStarted({
    ...kSource,
    engine,
    file_count: files.length,
    has_prompt: instruction !== "",
    analyze_content: needs.content,
  });
  analytics.trackFunnel("sort", "sort_started", kSource);
  const { answer, unanswered } = await askPlanner(turn, steps, {
    ...job,
    options,
    prompt,
    engine,
    files,
    needs,
  });
  const reading = {
    folder: folder.path,
    prompt,
    contentRequired: needs.content,
    allowFilenameOnly: needs.namesOnly,
    renameFiles: options.rename,
  };
  const reviewed = reviewPlan(answer, files, reading, known !== undefined);
  const moving = keptRows(reviewed.rows, reviewed.leftOut);
  if (unanswered > 0 && moving.length === 0) throw noAnswer(engine, unanswered, files.length);
  // Those that belong to another file may go with it.
  const staying = reviewed.rows.filter(({ reasonPhrase }) => kUnanswered.includes(reasonPhrase?.code));
  steps.notes.push(
    ifAny("chatHome.sort.note.aiSkipped", Math.min(unanswered, staying.length), { total: files.length }),
  );
  steps.end(
    "plan",
    ifAny("chatHome.sort.step.plan.done", topFolders(movingRows(moving, folder.path)).length) ||
      t("chatHome.sort.step.plan.doneNothing"),
  );
  analytics.trackSort("preview_generated", {
    ...kSource,
    engine,
    file_count: files.length,
    left_in_place: reviewed.leftOut.size,
    photos_kept: reviewed.photosKept,
  });

  const existingFolders = await untilStopped(turn, listTree(folder.path, 8));
  scan.hasCatalog ||= existingFolders.some(isInCatalog);
  const message = sayCore(answer.message ?? "", answer.messagePhrase);
  return {
    ...job,
    ...reviewed,
    options,
    removesEmptied: job.removesEmptied || needs.removesEmptied,
    prompt,
    engine,
    scan,
    copies,
    existingFolders,
    from: needs.from,
    needsContent: needs.content,
    isReadingOff: isReadingOff && needs.namesOnly && !answer.messagePhrase,
    message,
  };
}

// "Merge the folders that are the same under different names" speaks of names, and a model knows that it asks for none.
function givesNewNames({ options, naming }: SortJob, { newNames }: Needs): boolean {
  if (naming === "chosen" || newNames === undefined) return options.rename;
  return newNames || (options.rename && naming !== "guessed");
}

async function findEngine(): Promise<Engine> {
  const settings = await call("get_llm_settings").catch(() => undefined);
  if (!settings?.strategy) throw new Refusal(t("chatHome.sort.error.providerUnknown"));
  if (settings.strategy === "cloud" && (!auth.token || auth.token === "NOAK")) {
    requireSignIn("auth_required_401");
    throw new Refusal(t("chatHome.sort.gate.signIn"), "answer");
  }
  return engineOf(settings);
}

function scanSummary(folder: Folder, { files }: Scan): string {
  const folders = new Set(files.map(({ path }) => relativeFolder(path, folder.path)).filter(Boolean)).size;
  const key =
    files.length === 0
      ? "doneEmpty"
      : folders === 0
        ? "done"
        : folders === 1
          ? "doneOneFolder"
          : "doneFolders";
  return t(`chatHome.sort.step.scan.${key}`, { folder: folder.name, count: files.length, folders });
}

async function findCopies(turn: TurnContext, steps: StepsCard, { folder, options }: SortJob) {
  steps.start("dups", t("chatHome.sort.step.dups.running"));
  const task = runTask("scan_duplicates", { basePath: folder.path, maxDepth: scanDepth(options.subfolders) });
  const copies = await follow(turn, task, (failure) => new Refusal(duplicatesError(failure)));
  steps.end(
    "dups",
    ifAny("chatHome.sort.step.dups.done", copies.duplicateFiles) || t("chatHome.sort.step.dups.none"),
  );
  return copies;
}

interface PlannerRequest extends SortJob {
  prompt: string;
  engine: Engine;
  files: readonly ScannedFile[];
  needs: Needs;
}

async function askPlanner(turn: TurnContext, steps: StepsCard, request: PlannerRequest) {
  const { files, needs, allowedFolders, engine } = request;
  let unanswered = 0;
  const show = ({ filesProcessed: done, totalFiles: total, skipped = 0 }: SortProgress) => {
    unanswered = Math.max(unanswered, skipped);
    if (total > 1) steps.progress("plan", t("chatHome.sort.step.plan.progress", { done, total }));
  };
  const forTheRest = folderForTheRest(allowedFolders ?? []);
  const args = {
    files: files.map(
      (file) => ({ ...file, contentRequired: needs.content, allowFilenameOnly: needs.namesOnly }) as Json,
    ),
    basePath: request.folder.path,
    prompt: request.prompt,
    ownWords: request.ownWords ?? null,
    renameFiles: request.options.rename || null,
    contentLanguage: contentLanguageName(),
    scoped: needs.isScoped || null,
    onlyExisting: needs.onlyExisting || null,
    withoutCopies: request.options.duplicates || null,
    withoutModel: request.withoutModel ?? null,
    ...(allowedFolders && {
      allowedFolders,
      unmatchedFallback: forTheRest ?? null,
      strictSubfolderMatch: true,
      leaveUnmatched: !forTheRest,
    }),
  };
  steps.start("plan", t("chatHome.sort.step.plan.running"));
  const task = runTask("preview_sort", args, { "sort-progress": show });
  const answer = await follow(turn, task, (failure) => whyNoPlan(engine, failure));
  performance.mark("quorva:chat-planned"); // From here to the painted card is measured in bench/.
  return { answer, unanswered };
}

const kProviderProblems = {
  ollama_down: "ollamaDown",
  ollama_timeout: "ollamaTimeout",
  lmstudio_down: "lmstudioDown",
  openrouter_topup: "openrouterTopup",
  invalid_key: "invalidKey",
  no_key: "noKey",
  provider_rejected: "rejected",
  provider_failed: "failed",
} as const;

// Only a model could follow the wish, and there is none, or it has to be started.
export class NeedsModel extends Refusal {}

// Only what is in the files tells where they go, and content analysis is off.
export class NeedsReading extends Refusal {
  constructor() {
    super(t("chatHome.sort.error.needsReading"), "answer");
  }
}

function whyNoPlan(engine: Engine, failure: unknown): Refusal {
  analytics.trackSortError(failure, { stage: "preview", engine });
  if (lacksModel(failure)) return new NeedsModel(t("chatHome.sort.error.needsModel"), "answer");
  const error = modelTrouble(failure, engine);
  if (isRateLimit(failure)) return new Refusal(error);
  if (engine === "cloud") return new Refusal(t("chatHome.sort.error.previewFailed", { error }));
  const text = t(`chatHome.sort.error.provider.${kProviderProblems[recoveryKind(engine, failure)]}`, {
    error,
  });
  return isServerOff(failure) ? new NeedsModel(text) : new Refusal(text);
}

function noAnswer(engine: Engine, count: number, total: number): Refusal {
  const model = engine === "ollama" || engine === "lmstudio" ? "noAnswerLocal" : "noAnswer";
  return new Refusal(t(`chatHome.sort.error.${model}.${count >= total ? "all" : "some"}`, { count, total }));
}
