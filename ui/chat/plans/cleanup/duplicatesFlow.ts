// Sets exact copies aside. One copy of each file stays where it is.
import { codeOf, isAnswerLost } from "../../../bridge/failure";
import { runTask } from "../../../bridge/runTask";
import type { DuplicateGroup, DuplicateMoveResult, DuplicateScanResult } from "../../../generated/commands";
import { folderOf, isInside, joinPath, nameOf } from "../../../lib/paths";
import { rollBack } from "../../../plan/applyPlan";
import { copiesIn, duplicatesError, scanDepth, selectCopies } from "../../../plan/duplicates";
import { formatBytes } from "../../../text/bytes";
import { say } from "../../../text/say";
import type { Folder } from "../../model/blocks";
import { finish, follow, type TurnContext } from "../../model/turn";
import { programFileTest } from "../../safety/fileKinds";
import { kDuplicatesFolder } from "../../safety/measures";
import { judgeDuplicates } from "../../safety/verdicts";
import { ifAny, t } from "../../words/words";
import { changedSince } from "../live/apply";
import { cutOff, notPutBack } from "../live/outcomes";
import { Refusal, type Outcome } from "../live/plan";
import type { StepsCard } from "../live/steps";
import { refuseProgramsOwn, runCleanup, scanRefusal, spaceOf, type CleanupRow, type Found } from "./cleanup";
import { sentences as joined } from "../../../text/language.svelte";

export interface DuplicatesRequest {
  folder: Folder;
  instruction: string;
  subfolders?: boolean | undefined; // Yes, unless it says no.
  keep?: string; // The folder, or a file's name, whose copies stay where there is a choice.
}

type Row = CleanupRow & { key: string; groupId: number };

export function runDuplicates(turn: TurnContext, request: DuplicatesRequest): Promise<void> {
  const { folder, instruction } = request;
  const scan = (turn: TurnContext, steps: StepsCard, subfolders: boolean) =>
    findCopies(turn, steps, { ...request, subfolders });
  const cleanup = {
    kind: "duplicates",
    folder,
    instruction,
    into: kDuplicatesFolder,
    request: { duplicates: true },
    scan,
  } as const;
  return runCleanup(turn, cleanup, request.subfolders !== false);
}

async function findCopies(
  turn: TurnContext,
  steps: StepsCard,
  request: DuplicatesRequest & { subfolders: boolean },
): Promise<Found<Row>> {
  const { folder, subfolders } = request;
  const args = { basePath: folder.path, maxDepth: scanDepth(subfolders) };
  const programs = await follow(turn, runTask("scan_program_folders", args), (failure) =>
    scanRefusal(folder, failure),
  );
  refuseProgramsOwn(folder, programs);
  const scan = await follow(
    turn,
    runTask("scan_duplicates", args),
    (failure) => new Refusal(duplicatesError(failure)),
  );

  const isProgramFile = programFileTest(
    scan.rootPath,
    scan.groups.flatMap(({ files }) => files.map(({ path }) => path)),
  );
  const touchesProgram = ({ files }: DuplicateGroup) =>
    files.some(
      ({ path, relPath }) => isProgramFile(path) || programs.folders.some((held) => isInside(relPath, held)),
    );
  const groups = scan.groups
    .filter((group) => !touchesProgram(group))
    .map((group) => withKeeper(group, request.keep));
  const rows = groups.flatMap((group) => rowsOf(group, scan.rootPath));
  const dropped = scan.groups.length - groups.length;

  const { filesScanned } = scan;
  steps.end(
    "scan",
    ifAny("chatHome.sort.duplicates.step.scan.done", rows.length, { files: filesScanned }) ||
      t("chatHome.sort.duplicates.step.scan.none", { count: filesScanned }),
  );
  steps.notes.push(
    ifAny("chatHome.sort.duplicates.text.programs", dropped),
    ifAny("chatHome.sort.duplicates.text.cloudOnly", scan.skippedCloudOnly),
  );
  const facts = {
    folder: folder.name,
    files: groups.length,
    space: spaceOf(rows),
  };
  const nothing =
    dropped > 0 ? "" : t(`chatHome.sort.duplicates.text.${subfolders ? "none" : "noneTop"}`, facts);
  return {
    rows,
    text:
      ifAny(
        `chatHome.sort.duplicates.text.intro${groups.length === 1 ? "OneFile" : ""}`,
        rows.length,
        facts,
      ) || nothing,
    judge: (moving, isCatalogNear) => judgeDuplicates(moving, filesScanned, isCatalogNear),
    keepers: (kept) => new Set(kept.map(({ groupId }) => groupId)).size,
    apply(turn, kept) {
      const ticked = new Set(kept);
      const unticked = new Set(rows.filter((row) => !ticked.has(row)).map(({ key }) => key));
      return moveCopies(turn, request, { ...scan, groups }, unticked);
    },
  };
}

function withKeeper(group: DuplicateGroup, keep = ""): DuplicateGroup {
  const wanted = nameOf(keep).toLowerCase();
  const isMeant = ({ relPath }: { relPath: string }) => relPath.toLowerCase().split("/").includes(wanted);
  const keeperIndex = wanted ? group.files.findIndex(isMeant) : -1;
  return keeperIndex < 0 ? group : { ...group, keeperIndex };
}

function rowsOf(group: DuplicateGroup, root: string): Row[] {
  return copiesIn([group]).map(({ key, name, relPath, keptRelPath, size }) => ({
    key,
    size,
    groupId: group.id,
    file: name,
    sourcePath: joinPath(root, relPath),
    targetFolder: folderOf(joinPath(kDuplicatesFolder, relPath)),
    reason: t("duplicates.copyOf", { path: keptRelPath }),
  }));
}

async function moveCopies(
  turn: TurnContext,
  { folder, instruction }: DuplicatesRequest,
  { scanId, groups }: DuplicateScanResult,
  unticked: ReadonlySet<string>,
): Promise<Outcome> {
  let result: DuplicateMoveResult;
  try {
    result = await finish(
      turn,
      runTask("move_duplicates", {
        scanId,
        selections: selectCopies(groups, unticked),
        prompt: instruction || null,
      }),
    );
  } catch (failure) {
    if (isAnswerLost(failure)) return cutOff();
    if (codeOf(failure) === "duplicates.scan_expired") return changedSince({ folder });
    return { status: "failed", error: duplicatesError(failure) };
  }
  const { sessionId, moved: count, failed } = result;
  const applied = { sessionId: sessionId ?? "", filesMoved: count, filesRenamed: 0, failed };
  if (result.cancelled || turn.signal.aborted) {
    const isPutBack = !sessionId || (await rollBack(sessionId).catch(() => undefined));
    if (isPutBack === undefined) return cutOff();
    return isPutBack ? { status: "ready", text: t("chatHome.sort.applied.stopped") } : notPutBack();
  }
  if (count === 0) {
    const [first] = result.errors;
    const error = first
      ? t("core.sort.with_failures", { count: failed, cause: say(first.message, first.messagePhrase) })
      : t("chatHome.sort.duplicates.applied.noneMoved");
    return { status: "failed", error };
  }
  const facts = {
    count,
    folder: folder.name,
    space: formatBytes(result.bytesMoved),
  };
  const sentences = [
    t("chatHome.sort.duplicates.applied.done", facts),
    ifAny("chatHome.sort.duplicates.applied.changed", result.skippedChanged),
    ifAny("chatHome.sort.duplicates.applied.failed", failed),
  ];
  return { status: "applied", applied, text: joined(sentences) };
}
