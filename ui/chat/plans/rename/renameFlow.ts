// From a wish for new names to the rename card.
import { call } from "../../../bridge/bridge";
import { folderOf, joinPath } from "../../../lib/paths";
import type { DateFormat, DateSource, Folder, GivenName } from "../../model/blocks";
import { relativeFolder } from "../../model/folders";
import { say, untilStopped, type TurnContext } from "../../model/turn";
import { readNaming, type Media } from "../../requests/reader";
import { isPackage, isPhoto, isVideo } from "../../safety/fileKinds";
import { isCatalogNear } from "../../safety/photoCatalog";
import { judgeRename } from "../../safety/verdicts";
import { list } from "../../../text/language.svelte";
import { bulleted, ifAny, t } from "../../words/words";
import { ask, showCard, showSafetyStop, type Alternative } from "../live/cards";
import { Refusal, type Plan } from "../live/plan";
import { scanFolder, type Scan } from "../live/scan";
import { StepsCard, withSteps } from "../live/steps";
import {
  buildDateNames,
  buildGivenNames,
  dateTaken,
  plainPath,
  type Dating,
  type RenameBuild,
} from "./names";
import { renamePlan } from "./renamePlan";
import { sentences as joined } from "../../../text/language.svelte";

export interface RenameJob {
  folder: Folder;
  instruction: string;
  subfolders: boolean;
  dateSource?: DateSource | undefined;
  dateFormat?: DateFormat | undefined;
  media?: Media | undefined;
  scan?: Scan; // When the folder was just looked at.
  isOverridden?: boolean;
}

export async function renameByDate(turn: TurnContext, job: RenameJob): Promise<void> {
  const { folder, instruction, isOverridden } = job;
  const said = readNaming(instruction, folder.name);
  if ((job.media ?? said.media) && !(job.dateSource ?? said.dateSource)) return askWhichDate(turn, job);

  const again = (turn: TurnContext) => renameByDate(turn, job);
  await withSteps(turn, folder, again, async (steps) => {
    let found = await look(turn, steps, job);
    // "Rename my photos" is also about those that lie deeper, when none is left above.
    const isTopOnly = job.subfolders || job.scan || said.subfolders === false;
    if (found.build.rows.length === 0 && !isTopOnly)
      found = await look(turn, steps, { ...job, subfolders: true });
    const { plan, build, dating, scan, subfolders } = found;
    const isTripped = plan.verdict.problem !== undefined && !isOverridden;

    tellSteps(steps, plan, build, dating);
    steps.finish(isTripped);
    if (build.rows.length === 0) return say(turn, whyNoRows(folder, build, dating.media));
    if (!isTripped) return showCard(turn, plan, explanation(build, dating.source), isOverridden);
    const same = { ...job, scan, subfolders, dateSource: dating.source };
    stopForSafety(turn, plan, saferWays(same, dating), (turn) =>
      renameByDate(turn, { ...same, isOverridden: true }),
    );
  });
}

interface Found {
  plan: Plan;
  build: RenameBuild;
  dating: Dating;
  scan: Scan;
  subfolders: boolean;
}

async function look(turn: TurnContext, steps: StepsCard, job: RenameJob): Promise<Found> {
  const { folder, instruction, subfolders } = job;
  const said = readNaming(instruction, folder.name);
  const scan = job.scan ?? (await scanForRename(turn, steps, job));
  const dating: Dating = {
    source: job.dateSource ?? said.dateSource ?? (scan.files.some(dateTaken) ? "taken" : "created"),
    media: job.media ?? said.media,
    format: job.dateFormat ?? "YYYY-MM-DD",
  };
  const build = buildDateNames(folder.path, scan.files, dating);
  const lookAgain = async (turn: TurnContext, subfolders: boolean, dateFormat: DateFormat) => {
    const { scan: _, ...others } = job;
    const found = await look(turn, new StepsCard(), { ...others, subfolders, dateFormat });
    if (found.build.rows.length === 0) throw new Refusal(whyNoRows(folder, found.build, dating.media));
    return found.plan;
  };
  const plan = renamePlan({ folder, instruction, subfolders, scan, build, dating, lookAgain });
  return { plan, build, dating, scan, subfolders };
}

export async function renameAsGiven(turn: TurnContext, job: RenameJob, names: GivenName[]): Promise<void> {
  const { folder, instruction, subfolders, isOverridden } = job;
  const again = (turn: TurnContext) => renameAsGiven(turn, job, names);
  await withSteps(turn, folder, again, async (steps) => {
    const scan = job.scan ?? (await scanForRename(turn, steps, job));
    const folders = await untilStopped(turn, foldersNamed(folder, names, scan));
    const { refused, ...build } = buildGivenNames(folder.path, [...scan.files, ...folders], names);
    const plan = renamePlan({ folder, instruction, subfolders, scan, build, names });
    const isTripped = plan.verdict.problem !== undefined && !isOverridden;

    steps.end(
      "scan",
      t("chatHome.sort.rename.step.found", { count: scan.files.length, folder: folder.name }),
    );
    steps.check(
      plan.verdict,
      ifAny("chatHome.sort.rename.step.checkGiven", refused.length) ||
        t("chatHome.sort.rename.step.checkNone"),
    );
    steps.finish(isTripped);
    if (build.rows.length === 0) say(turn, t("chatHome.sort.rename.text.givenNone"));
    const lines = refused.map(({ why, from, to }) =>
      t(`chatHome.sort.rename.given.why.${why}`, { from, to }),
    );
    say(turn, bulleted(ifAny("chatHome.sort.rename.given.leftOut", lines.length), lines));
    if (build.rows.length === 0) return;
    if (!isTripped) return showCard(turn, plan, t("chatHome.sort.rename.text.given"), isOverridden);
    stopForSafety(turn, plan, [], (turn) => renameAsGiven(turn, { ...job, scan, isOverridden: true }, names));
  });
}

// A folder can get another name, too.
async function foldersNamed({ path: root }: Folder, names: readonly GivenName[], { files }: Scan) {
  const known = new Set(files.map(({ path }) => path));
  const paths = names.map(({ from }) => joinPath(root, plainPath(from))).filter((path) => !known.has(path));
  const above = [...new Set(paths.map(folderOf))];
  const listed = above.map((path) => call("browse_directory", { path, showHidden: false }).catch(() => []));
  return (await Promise.all(listed))
    .flat()
    .filter(({ isDirectory, name }) => isDirectory && !isPackage(name))
    .map(({ name, path }) => ({ name, path, isFolder: true }));
}

// How many files a rename by date would take; 0 when its safety check would stop it.
export function safeRenameCount(folder: Folder, scan: Scan, dating: Dating): number {
  const { rows, candidates } = buildDateNames(folder.path, scan.files, dating);
  return judgeRename(rows, candidates.length, scan.hasCatalog).problem ? 0 : rows.length;
}

function askWhichDate(turn: TurnContext, job: RenameJob) {
  say(turn, t("chatHome.sort.rename.ask.intro"));
  const options = [
    {
      id: "taken",
      label: t("chatHome.sort.rename.ask.taken"),
      hint: t("chatHome.sort.rename.ask.recommended"),
    },
    { id: "created", label: t("chatHome.sort.rename.ask.created") },
  ];
  ask(turn, job.folder, { prompt: t("chatHome.sort.rename.ask.prompt"), options }, (turn, choice) =>
    renameByDate(turn, { ...job, dateSource: choice === "created" ? "created" : "taken" }),
  );
}

async function scanForRename(
  turn: TurnContext,
  steps: StepsCard,
  { folder, subfolders }: RenameJob,
): Promise<Scan> {
  const scan = await scanFolder(turn, steps, {
    folder,
    subfolders,
    scanMode: "aiLocal",
    overflowNote: "overflowRename",
  });
  return {
    ...scan,
    hasCatalog: scan.hasCatalog || (await untilStopped(turn, isCatalogNear(folder.path, turn.home))),
  };
}

function tellSteps(steps: StepsCard, plan: Plan, build: RenameBuild, { source, media }: Dating) {
  const { candidates } = build;
  const found = list([
    ifAny("chatHome.sort.count.photos", candidates.filter(({ name }) => isPhoto(name)).length),
    ifAny("chatHome.sort.count.videos", candidates.filter(({ name }) => isVideo(name)).length),
  ]);
  const key = !media ? "found" : found ? "foundMedia" : "foundNoMedia";
  steps.end(
    "scan",
    t(`chatHome.sort.rename.step.${key}`, {
      count: candidates.length,
      list: found,
      folder: plan.folder.name,
    }),
  );
  if (candidates.length === 0) return;
  const count = source === "taken" ? candidates.filter(dateTaken).length : candidates.length - build.noDate;
  steps.end("dates", t(`chatHome.sort.rename.step.${source}`, { count }));
  steps.check(
    plan.verdict,
    ifAny("chatHome.sort.rename.step.checkNumbered", build.numbered) ||
      t("chatHome.sort.rename.step.checkNone"),
  );
}

function whyNoRows(
  folder: Folder,
  { candidates, alreadyDated }: RenameBuild,
  media: Media | undefined,
): string {
  const key =
    candidates.length === 0
      ? media
        ? "noMedia"
        : "noFiles"
      : alreadyDated === candidates.length
        ? "allDated"
        : "noDates";
  return t(`chatHome.sort.rename.text.${key}`, { folder: folder.name });
}

const kScreenshot = /screen ?shot|bildschirmfoto|capture d.?écran|captura de pantalla/i;

function explanation({ rows, alreadyDated, noDate }: RenameBuild, source: DateSource): string {
  const fallbacks = rows.filter(({ fileDate }) => fileDate);
  const areScreenshots = fallbacks.filter(({ from }) => kScreenshot.test(from)).length > fallbacks.length / 2;
  const key = fallbacks.length === 0 ? source : areScreenshots ? "fallbackScreenshots" : "fallback";
  const sentences = [
    t(`chatHome.sort.rename.text.${key}`, { count: fallbacks.length }),
    ifAny("chatHome.sort.rename.text.alreadyDated", alreadyDated),
    ifAny("chatHome.sort.rename.text.noDate", noDate),
  ];
  return joined(sentences);
}

function saferWays(job: RenameJob & { scan: Scan }, dating: Dating): Alternative[] {
  const { folder, scan } = job;
  const loose = { ...scan, files: scan.files.filter(({ path }) => !relativeFolder(path, folder.path)) };
  const way = (
    id: "renameMediaOnly" | "renameLoose",
    icon: "image" | "file",
    count: number,
    change: Partial<RenameJob>,
  ) => {
    const facts = { count, folder: folder.name };
    const texts = {
      title: t(`chatHome.sort.alt.${id}.title`, facts),
      detail: t(`chatHome.sort.alt.${id}.detail`, facts),
    };
    return count > 0
      ? [{ id, icon, ...texts, run: (turn: TurnContext) => renameByDate(turn, { ...job, ...change }) }]
      : [];
  };
  const mediaCount = dating.media ? 0 : safeRenameCount(folder, scan, { ...dating, media: "both" });
  const looseCount = job.subfolders ? safeRenameCount(folder, loose, dating) : 0;
  return [
    ...way("renameMediaOnly", "image", mediaCount, { media: "both" }),
    ...way("renameLoose", "file", looseCount, { subfolders: false, scan: loose }),
  ].map((way, place) => ({ ...way, recommended: place === 0 }));
}

function stopForSafety(turn: TurnContext, plan: Plan, ways: Alternative[], run: Alternative["run"]) {
  showSafetyStop(turn, plan, ways, {
    label: t("chatHome.sort.alt.renameAnyway", { count: plan.rows.length }),
    run,
  });
}
