// Sets aside the files that are old, large or of some kinds.
import { call } from "../../../bridge/bridge";
import { sayFailure } from "../../../text/say";
import { runTask } from "../../../bridge/runTask";
import type { SetAsideCriteria, SetAsideMatch } from "../../../generated/commands";
import { nameOf } from "../../../lib/paths";
import type { Folder, SetAsideFilters } from "../../model/blocks";
import { follow, say, type TurnContext } from "../../model/turn";
import { judgeSetAside } from "../../safety/verdicts";
import { sentences } from "../../../text/language.svelte";
import { ifAny, t } from "../../words/words";
import { changedSince } from "../live/apply";
import { applyMoves } from "../live/outcomes";
import { Refusal, type Outcome } from "../live/plan";
import { safeName } from "../live/safeName";
import type { StepsCard } from "../live/steps";
import { refuseProgramsOwn, runCleanup, scanRefusal, spaceOf, type CleanupRow, type Found } from "./cleanup";
import { criteriaOf, describeFilters } from "./filters";

export interface SetAsideRequest {
  folder: Folder;
  instruction: string;
  filters: SetAsideFilters;
  subfolders?: boolean | undefined;
  to?: string | undefined; // The name of the folder that takes them.
  unwanted?: boolean | undefined; // The person wants to get rid of them, and is told how.
}

type Criteria = SetAsideCriteria & { intoFolder: string };

export async function runSetAside(turn: TurnContext, request: SetAsideRequest): Promise<void> {
  const { folder, instruction, filters, to = "", unwanted = false } = request;
  let criteria: Criteria;
  try {
    criteria = criteriaOf(filters, to);
  } catch (failure) {
    if (failure instanceof Refusal) return say(turn, failure.message);
    throw failure;
  }
  const scan = (turn: TurnContext, steps: StepsCard, includeSubfolders: boolean) =>
    findMatches(turn, steps, request, { ...criteria, includeSubfolders });
  const cleanup = {
    kind: "setAside",
    folder,
    instruction,
    into: criteria.intoFolder,
    request: { setAside: { ...filters, to, unwanted } },
    scan,
  } as const;
  await runCleanup(turn, cleanup, request.subfolders === true);
}

async function findMatches(
  turn: TurnContext,
  steps: StepsCard,
  request: SetAsideRequest,
  criteria: Criteria,
): Promise<Found<CleanupRow>> {
  const { folder, filters } = request;
  const { intoFolder: into, includeSubfolders } = criteria;
  const task = runTask("scan_set_aside", { basePath: folder.path, criteria });
  const scan = await follow(turn, task, (failure) => scanRefusal(folder, failure));
  refuseProgramsOwn(folder, scan);
  const { matches, totalMatches, filesScanned } = scan;
  const rows = matches.flatMap((match) => rowOf(match, into));

  steps.end(
    "scan",
    ifAny("chatHome.sort.setAside.step.scan.done", totalMatches, { files: filesScanned }) ||
      t("chatHome.sort.setAside.step.scan.none", { count: filesScanned }),
  );
  steps.notes.push(
    totalMatches > matches.length
      ? t("chatHome.sort.setAside.text.more", { count: totalMatches, shown: matches.length })
      : "",
    ifAny("chatHome.sort.setAside.text.programs", scan.skippedPrograms),
    ifAny("chatHome.sort.setAside.text.cloudOnly", matches.filter(({ cloudOnly }) => cloudOnly).length),
    ifAny("chatHome.sort.setAside.text.unplaceable", matches.length - rows.length),
  );
  const facts = {
    folder: folder.name,
    into,
    what: describeFilters(filters),
    space: spaceOf(rows),
  };
  const intro = ifAny("chatHome.sort.setAside.text.intro", rows.length, facts);
  return {
    rows,
    text: intro
      ? sentences([intro, howToGetSpaceBack(request, into)])
      : t(`chatHome.sort.setAside.text.${includeSubfolders ? "none" : "noneTop"}`, facts),
    judge: (moving, isCatalogNear) => judgeSetAside(moving, scan, into, isCatalogNear),
    apply: (turn, kept) => moveAside(turn, request, criteria, kept),
  };
}

const howToGetSpaceBack = ({ unwanted }: SetAsideRequest, into: string) =>
  unwanted ? t("chatHome.sort.setAside.getSpaceBack", { into }) : "";

// None for a file in a folder whose name cannot be made again.
function rowOf({ path, relPath, size, cloudOnly }: SetAsideMatch, into: string): CleanupRow[] {
  const names = relPath.split("/").slice(0, -1).map(safeName);
  if (names.includes("")) return [];
  return [
    {
      file: nameOf(path),
      sourcePath: path,
      targetFolder: [into, ...names].join("/"),
      size: cloudOnly ? 0 : size,
    },
  ];
}

const kWording = {
  failed: "chatHome.sort.setAside.error.applyFailed",
  stoppedKept: "chatHome.sort.setAside.applied.stoppedKept",
  nothing: "chatHome.sort.applied.noneMoved",
} as const;

// A file that was worked on since the card was made may no longer be old.
async function moveAside(
  turn: TurnContext,
  request: SetAsideRequest,
  criteria: Criteria,
  kept: CleanupRow[],
): Promise<Outcome> {
  const paths = kept.map(({ sourcePath }) => sourcePath);
  let matching: Set<string>;
  try {
    matching = new Set(await call("recheck_set_aside", { basePath: request.folder.path, criteria, paths }));
  } catch (failure) {
    return { status: "failed", error: t(kWording.failed, { error: sayFailure(failure) }) };
  }
  const rows = kept.filter(({ sourcePath }) => matching.has(sourcePath));
  if (rows.length === 0) return changedSince(request);
  if (turn.signal.aborted) return { status: "ready", text: t("chatHome.sort.applied.stopped") };
  const facts = {
    into: criteria.intoFolder,
    space: spaceOf(rows),
  };
  return applyMoves(turn, request, rows, kWording, ({ movedItems: count, skippedItems, failedItems }) => [
    t(`chatHome.sort.setAside.applied.${count === rows.length ? "done" : "doneSome"}`, { ...facts, count }),
    howToGetSpaceBack(request, criteria.intoFolder),
    ifAny("chatHome.sort.setAside.applied.changed", kept.length - rows.length),
    ifAny("chatHome.sort.setAside.applied.skipped", skippedItems),
    ifAny("chatHome.sort.moves.applied.failed", failedItems),
  ]);
}
