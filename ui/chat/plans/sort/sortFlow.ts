// From a wish to the card of a sort, or to the safer ways that are offered in its place.
import { analytics } from "../../../analytics/analytics";
import { call } from "../../../bridge/bridge";
import type { Folder, SortOptions } from "../../model/blocks";
import { relativeFolder } from "../../model/folders";
import { say, sayNote, untilStopped, type TurnContext } from "../../model/turn";
import { extensionOf, folderKind, isPhoto, isProgramLike } from "../../safety/fileKinds";
import { ai } from "../../../state/ai.svelte";
import { say as sayCore } from "../../../text/say";
import { isCatalogNear } from "../../safety/photoCatalog";
import { clauses, list } from "../../../text/language.svelte";
import { ifAny, t } from "../../words/words";
import { runDuplicates } from "../cleanup/duplicatesFlow";
import { showAlternatives, showCard, showSafetyStop, type Alternative } from "../live/cards";
import { Refusal } from "../live/plan";
import { untickedIn } from "../live/registry";
import { StepsCard, withSteps } from "../live/steps";
import { isRenamed } from "../live/treeSummary";
import { renameByDate, safeRenameCount } from "../rename/renameFlow";
import { NeedsModel, NeedsReading, planSort, type SortJob, type SortPlanResult } from "./planning";
import { sortPlan, type PlanEdits, type SortPlan } from "./sortPlan";

export async function runSort(turn: TurnContext, job: SortJob): Promise<void> {
  const again = (turn: TurnContext) => runSort(turn, job);
  let needsModel = false;
  await withSteps(turn, job.folder, again, async (steps) => {
    const sort = await planSort(turn, steps, job).catch((failure: unknown) => {
      needsModel = failure instanceof NeedsModel;
      if (failure instanceof NeedsReading) return failure;
      throw failure;
    });
    if (!sort) {
      steps.finish();
      return answerEmpty(turn, job);
    }
    if (sort instanceof NeedsReading) {
      steps.leave();
      say(turn, sort.message);
      return offerReading(turn, job, true);
    }
    const excluded = untickedIn(turn.conversation.id, job.folder.path);
    const { removesEmptied } = sort;
    const plan = planFor(turn, sort, { excluded, included: new Map(), removesEmptied });
    steps.check(plan.verdict);
    steps.notes.push(
      ifAny("chatHome.sort.note.keptEdits", [...plan.skipped].filter((key) => excluded.has(key)).length),
    );
    steps.finish(plan.safety.tripped);
    if (plan.safety.tripped) await stopForSafety(turn, plan);
    else await showSort(turn, plan);
  });
  if (needsModel) (job.staysInPlace ? offerDates : offerByType)(turn, job);
}

export function planFor(turn: TurnContext, sort: SortPlanResult, edits: PlanEdits): SortPlan {
  return sortPlan(sort, edits, { conversationId: turn.conversation.id, replan });
}

// An option of the card was switched.
async function replan(
  old: SortPlan,
  turn: TurnContext,
  option: keyof SortOptions,
  on: boolean,
  isOverridden: boolean,
) {
  const { folder, instruction, ownWords, options, allowedFolders, namesOnly, withoutModel, removesEmptied } =
    old.sort;
  const naming = option === "rename" ? "chosen" : old.sort.naming;
  const steps = new StepsCard();
  const sort = await planSort(turn, steps, {
    folder,
    instruction,
    ownWords,
    allowedFolders,
    namesOnly,
    withoutModel,
    removesEmptied,
    naming,
    options: { ...options, [option]: on },
  });
  if (!sort) throw new Refusal(t("chatHome.sort.error.toggleEmpty"));
  const hasChosen = old.edits.removesEmptied !== removesEmptied; // The person, whether emptied folders go.
  const plan = planFor(turn, sort, {
    ...old.edits,
    lastChange: undefined,
    removesEmptied: (hasChosen ? old.edits : sort).removesEmptied,
  });
  if (plan.safety.tripped && !isOverridden) {
    say(turn, t("chatHome.sort.toggle.tripped"));
    await stopForSafety(turn, plan);
    return undefined;
  }
  const takenIn = [...old.edits.included.keys()].filter(
    (key) => sort.leftOut.has(key) && !plan.skipped.has(key),
  );
  for (const note of [...steps.notes, ifAny("chatHome.sort.note.keptIncludes", takenIn.length)])
    say(turn, note);
  if (option === "rename" && on && sort.message && !plan.kept.some(isRenamed))
    sayNote(turn, t("chatHome.sort.toggle.noNewNames"));
  return plan;
}

async function showSort(turn: TurnContext, plan: SortPlan, isOverridden = false) {
  const { kept, rows, sort } = plan;
  if (sort.message) sayNote(turn, sort.message);
  if (kept.length === 0) {
    say(turn, whyNothingMoves(plan));
    const { folder, instruction, ownWords, options, copies } = sort;
    // Then a card of their own offers to set the copies aside.
    if (copies?.duplicateFiles)
      return runDuplicates(turn, { folder, instruction, subfolders: options.subfolders });
    const count = await countBelow(turn, sort);
    return offerBelow(turn, { folder, instruction, ownWords, options }, count - sort.scan.files.length);
  }
  showCard(turn, plan, isOverridden ? t("chatHome.sort.text.anywayIntro") : plan.intro(), isOverridden);
  analytics.trackFunnel("sort", "preview_shown", { source: "chat_home" });
  if (sort.message || ai.lacksModel) return; // No model listens, so other words would change nothing.
  if (sort.isReadingOff) offerReading(turn, sort, false);
  const hasPdfs = rows.some(({ file }) => extensionOf(file) === "pdf");
  const example = kept.some(({ file }) => isPhoto(file)) ? "photos" : hasPdfs ? "pdfs" : "fewer";
  say(turn, t("chatHome.sort.text.after", { example: t(`chatHome.sort.text.example.${example}`) }));
}

// Files that were held back for a reason are not "in the right place".
function whyNothingMoves({ rows }: SortPlan): string {
  const held = rows.filter(
    ({ reason, reasonPhrase }) => reason && reasonPhrase?.code !== "sort.already_filed",
  );
  const files = new Map(held.map((row) => [sayCore(row.reason ?? "", row.reasonPhrase), row.file]));
  const reasons = [...files]
    .slice(0, 3)
    .map(([reason, file]) => (files.size > 1 ? `${file}: ${reason}` : reason));
  if (reasons.length) return t("chatHome.sort.text.allHeld", { reason: clauses(reasons) });
  return ifAny("chatHome.sort.text.nothingToMove", rows.length) || t("chatHome.sort.text.nothingPlanned");
}

export async function stopForSafety(turn: TurnContext, plan: SortPlan) {
  const [sorts, renames] = await untilStopped(
    turn,
    Promise.all([looseWays(plan), renameWay(plan, turn.home)]),
  );
  const ways = [...sorts, ...renames];
  if (ways[0]) ways[0].recommended ??= true;
  const label = t("chatHome.sort.alt.anyway", { count: plan.safety.movingFiles });
  showSafetyStop(turn, plan, ways, { label, run: async (turn) => showSort(turn, plan, true) });
}

// Sorts that leave the person's folders as they are.
async function looseWays({ sort, safety }: SortPlan): Promise<Alternative[]> {
  const { folder, instruction, ownWords } = sort;
  const loose = sort.scan.files.filter(({ path }) => !relativeFolder(path, folder.path));
  if (loose.length === 0) return [];
  const job = { folder, instruction, ownWords, options: { ...sort.options, subfolders: false } };
  const allowedFolders = (await foldersAtTop(folder)).filter((name) => !isProgramLike(name));
  const arePhotos = loose.every(({ name }) => isPhoto(name));
  const names = list([
    ...allowedFolders.slice(0, 3),
    ifAny("chatHome.sort.alt.moreFolders", allowedFolders.length - 3),
  ]);
  const existing: Alternative = {
    id: "existing",
    title: t("chatHome.sort.alt.existing.title"),
    detail: t("chatHome.sort.alt.existing.detail", { folders: names }),
    icon: "folder",
    run: (turn) => runSort(turn, { ...job, allowedFolders }),
  };
  const onlyLoose: Alternative = {
    id: "loose",
    title: t(`chatHome.sort.alt.loose.title${arePhotos ? "Photos" : ""}`, {
      count: loose.length,
      folder: folder.name,
    }),
    detail:
      ifAny("chatHome.sort.alt.loose.detail", safety.folderCount) ||
      t("chatHome.sort.alt.loose.detailNoFolders"),
    icon: arePhotos ? "image" : "file",
    run: (turn) => runSort(turn, job),
  };
  return allowedFolders.length > 0 ? [existing, onlyLoose] : [onlyLoose];
}

// Dates in the names give an order, too: of all files if that is safe, else of photos and videos.
async function renameWay({ sort }: SortPlan, home: string): Promise<Alternative[]> {
  const { folder, options } = sort;
  const scan = { ...sort.scan, hasCatalog: sort.scan.hasCatalog || (await isCatalogNear(folder.path, home)) };
  for (const media of [undefined, "both"] as const) {
    const count = safeRenameCount(folder, scan, { source: "taken", format: "YYYY-MM-DD", media });
    if (count === 0) continue;
    const key = media ? "renameMedia" : "rename";
    const job = {
      folder,
      instruction: "",
      subfolders: options.subfolders,
      dateSource: "taken",
      media,
      scan,
    } as const;
    const texts = {
      title: t(`chatHome.sort.alt.${key}.title`),
      detail: t(`chatHome.sort.alt.${key}.detail`, { count }),
    };
    return [
      {
        id: "rename",
        icon: "pencil",
        ...texts,
        ...(!media && { recommended: false }),
        run: (turn) => renameByDate(turn, job),
      },
    ];
  }
  return [];
}

// Turns content analysis on, and plans anew. `hasNoPlan`: then the names alone are offered, too.
function offerReading(turn: TurnContext, job: SortJob, hasNoPlan: boolean) {
  const { folder, instruction, ownWords, options, allowedFolders } = job;
  const again = { folder, instruction, ownWords, options, allowedFolders };
  const read: Alternative = {
    id: "read",
    title: t("chatHome.sort.alt.read.title"),
    detail: t("chatHome.sort.alt.read.detail"),
    icon: "file",
    run: async (turn) => {
      await untilStopped(turn, call("save_setting", { key: "content_analysis_enabled", value: "true" }));
      await runSort(turn, again);
    },
  };
  const byNames: Alternative = {
    id: "names",
    title: t("chatHome.sort.alt.names.title"),
    detail: t("chatHome.sort.alt.subfolders.detail"),
    icon: "folder",
    run: (turn) => runSort(turn, { ...again, namesOnly: true }),
  };
  showAlternatives(turn, folder, hasNoPlan ? [read, byNames] : [read]);
}

function offerByType(turn: TurnContext, job: SortJob) {
  const texts = {
    title: t("sort.recovery.groupByType"),
    detail: t("chatHome.sort.alt.subfolders.detail"),
  };
  const run = (turn: TurnContext) =>
    runSort(turn, { ...job, instruction: "", ownWords: undefined, withoutModel: true });
  showAlternatives(turn, job.folder, [{ id: "byType", icon: "folder", ...texts, run }]);
}

// The only new names that need no model.
function offerDates(turn: TurnContext, { folder, options }: SortJob) {
  const texts = {
    title: t("chatHome.sort.rename.prompt"),
    detail: t("chatHome.sort.rename.subtitle", { folder: folder.name }),
  };
  const job = { folder, instruction: "", subfolders: options.subfolders };
  const run = (turn: TurnContext) => renameByDate(turn, job);
  showAlternatives(turn, folder, [{ id: "rename", icon: "pencil", ...texts, run }]);
}

async function answerEmpty(turn: TurnContext, job: SortJob) {
  const { folder } = job;
  const [count, atTop] = await Promise.all([countBelow(turn, job), untilStopped(turn, foldersAtTop(folder))]);
  const howMany = (kind: string) => atTop.filter((name) => folderKind(name) === kind).length;
  const items = list([
    ifAny("chatHome.engine.count.folders", howMany("folder")),
    ifAny("chatHome.engine.count.apps", howMany("app")),
    ifAny("chatHome.engine.count.others", howMany("package")),
  ]);
  say(
    turn,
    t(`chatHome.sort.text.${count > 0 ? "noLooseFiles" : "emptyFolder"}`, { folder: folder.name, count }),
    items && t("chatHome.sort.text.stillAtTop", { folder: folder.name, items }),
  );
  offerBelow(turn, job, count);
}

// How many files a sort that also looks into subfolders would find; none when it has looked there.
async function countBelow(turn: TurnContext, { folder, options }: Pick<SortJob, "folder" | "options">) {
  if (options.subfolders) return 0;
  const counting = call("count_files_fast", { path: folder.path, maxDepth: 10, fileCap: null });
  return (
    (
      await untilStopped(
        turn,
        counting.catch(() => undefined),
      )
    )?.total ?? 0
  );
}

function offerBelow(turn: TurnContext, job: SortJob, count: number) {
  if (count <= 0) return;
  const { folder, options } = job;
  const texts = {
    title: t("chatHome.sort.alt.subfolders.title", { count }),
    detail: t("chatHome.sort.alt.subfolders.detail"),
  };
  const run = (turn: TurnContext) => runSort(turn, { ...job, options: { ...options, subfolders: true } });
  showAlternatives(turn, folder, [{ id: "subfolders", icon: "folder", recommended: true, ...texts, run }]);
}

function foldersAtTop({ path }: Folder): Promise<string[]> {
  return call("list_top_level_subdirs", { path }).catch(() => []);
}
