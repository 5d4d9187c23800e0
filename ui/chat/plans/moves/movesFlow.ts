// Moves whole files and folders within a folder, as the agent proposes them.
import { call } from "../../../bridge/bridge";
import { sayFailure } from "../../../text/say";
import type { DirectoryEntry } from "../../../generated/commands";
import { folderOf, joinPath, nameOf } from "../../../lib/paths";
import { skippedTogether } from "../../../plan/planReview";
import type { AskedMove, Folder } from "../../model/blocks";
import { say, untilStopped, type TurnContext } from "../../model/turn";
import { anyName, folderKind, isInCatalog, isPackage } from "../../safety/fileKinds";
import { isReservedFolder } from "../../safety/measures";
import { isCatalogNear } from "../../safety/photoCatalog";
import { judgeMoves } from "../../safety/verdicts";
import { bulleted, examples, ifAny, t } from "../../words/words";
import { showCard, showSafetyStop } from "../live/cards";
import { applyMoves } from "../live/outcomes";
import { keptRows, Refusal, type Plan } from "../live/plan";
import { refuseInPackage } from "../live/scan";
import { withSteps } from "../live/steps";
import { countNewFolders, notCovered, summariseTree, topFolders } from "../live/treeSummary";
import { checkMoves, foldersAsked, type Entry, type Move, type Place } from "./checkMoves";
import { leaveHeldFolders } from "./heldFolders";

export interface MovesRequest {
  folder: Folder;
  instruction: string;
  moves: AskedMove[];
}

interface Findings {
  request: MovesRequest;
  moves: readonly Move[];
  entries: readonly Entry[];
  existing: ReadonlySet<string>;
  appData: ReadonlySet<string>;
  isCatalogNear: boolean;
  scannedAt: number;
}

export async function runMoves(
  turn: TurnContext,
  request: MovesRequest,
  isOverridden = false,
): Promise<void> {
  const { folder } = request;
  const again = (turn: TurnContext) => runMoves(turn, request);
  await withSteps(turn, folder, again, async (steps) => {
    const scannedAt = Date.now();
    steps.start("scan", t("chatHome.sort.moves.step.read.running", { folder: folder.name }));
    refuseInPackage(folder);
    const top = await untilStopped(turn, listTop(folder));
    const place: Place = { folder, entries: top, home: turn.home };
    place.entries = await untilStopped(turn, listBelow(place, request.moves));
    const { moves: possible, refused } = checkMoves(request.moves, place);
    const existing = new Set(place.entries.flatMap(({ way, kind }) => (kind === "folder" ? way : [])));
    const sources = new Set(["", ...possible.map(({ way }) => folderOf(way))]);
    const entries = place.entries.filter(({ way }) => sources.has(folderOf(way)));
    const { free, appData, texts } = await untilStopped(turn, leaveHeldFolders(possible));
    const moves = await untilStopped(turn, withCompanions(free, place));
    steps.end("scan", t("chatHome.sort.moves.step.read.done", { count: top.length, folder: folder.name }));

    steps.start("check", t("chatHome.sort.step.check.running"));
    const hasCatalog =
      entries.some(({ path }) => isInCatalog(path)) ||
      (await untilStopped(turn, isCatalogNear(folder.path, turn.home)));
    const plan = movesPlan({
      request,
      moves,
      entries,
      existing,
      appData,
      isCatalogNear: hasCatalog,
      scannedAt,
    });
    const isTripped = plan.verdict.problem !== undefined && !isOverridden;
    const lines = refused.map(({ item, to, problem }) =>
      t(`chatHome.sort.moves.problem.${problem}`, { item: nameOf(item), to, folder: folder.name }),
    );
    steps.notes.push(bulleted(ifAny("chatHome.sort.moves.text.leftOut", lines.length), lines), ...texts);
    steps.check(plan.verdict);
    steps.finish(isTripped);

    if (moves.length === 0)
      return say(
        turn,
        t(`chatHome.sort.moves.text.${request.moves.length > 0 ? "nothingLeft" : "nothingToMove"}`),
      );
    if (!isTripped)
      return showCard(
        turn,
        plan,
        isOverridden ? t("chatHome.sort.text.anywayIntro") : introOf(plan),
        isOverridden,
      );
    const label = t("chatHome.sort.moves.anyway", { count: moves.length });
    showSafetyStop(
      turn,
      plan,
      [],
      { label, run: (turn) => runMoves(turn, request, true) },
      "chatHome.sort.moves.safety.after",
    );
  });
}

async function listTop(folder: Folder): Promise<Entry[]> {
  const entries = await call("browse_directory", { path: folder.path, showHidden: false }).catch(
    (failure) => {
      throw new Refusal(
        t("chatHome.sort.moves.error.read", { folder: folder.name, error: sayFailure(failure) }),
      );
    },
  );
  return movableIn("", entries);
}

// With what lies in the subfolders from which something shall move, and in its targets. One that can't be read has
// nothing to offer, and neither has a link to another place, or the inside of a package.
async function listBelow(place: Place, askedMoves: readonly AskedMove[]): Promise<readonly Entry[]> {
  const [first] = place.entries;
  const root = first ? folderOf(first.path) : place.folder.path;
  const list = async (way: string) => {
    if (anyName(way, isPackage)) return [];
    const path = joinPath(root, way);
    const entries = await call("browse_directory", { path, showHidden: false }).catch(() => []);
    return movableIn(
      way,
      entries.filter((entry) => folderOf(entry.path) === path),
    );
  };
  const listed = new Set<string>();
  let { entries } = place;
  for (;;) {
    const next = foldersAsked(askedMoves, { ...place, entries }).filter((way) => !listed.has(way));
    if (next.length === 0) return entries;
    for (const way of next) listed.add(way);
    entries = [...entries, ...(await Promise.all(next.map(list))).flat()];
  }
}

// Subtitles go with their film, and edits with their photo, whoever asked for them.
async function withCompanions(moves: readonly Move[], { folder, entries }: Place): Promise<Move[]> {
  const placeOf = ({ to, name }: Move) => joinPath(joinPath(folder.path, to), name);
  const companions = await call("find_companions", {
    moves: moves.map((move) => ({ from: move.path, to: placeOf(move) })),
  });
  const owners = new Map(companions.map(({ path, file }) => [path, file]));
  const others = entries.filter(({ path }) => owners.has(path));
  return moves.flatMap((move) => {
    if (owners.has(move.path)) return [];
    const own = others.filter(({ path }) => owners.get(path) === move.path);
    return [move, ...own.map((entry) => ({ ...move, ...entry, with: move.name }))];
  });
}

function movableIn(folder: string, entries: readonly DirectoryEntry[]): Entry[] {
  const stays = (name: string) => name.startsWith(".") || isReservedFolder(name);
  return entries
    .filter(({ name }) => !stays(name) && !anyName(folder, stays))
    .map(({ name, path, isDirectory }) => ({
      name,
      way: folder ? `${folder}/${name}` : name,
      path,
      kind: isDirectory ? folderKind(name) : "file",
    }));
}

function introOf({ rows }: Plan): string {
  const tops = topFolders(rows);
  const facts = { count: rows.length, total: tops.length, folders: examples(tops) };
  return t(
    `chatHome.sort.moves.text.intro.${tops.length === 1 ? "single" : tops.length <= 3 ? "few" : "many"}`,
    facts,
  );
}

const kWording = {
  failed: "chatHome.sort.moves.error.applyFailed",
  stoppedKept: "chatHome.sort.moves.applied.stoppedKept",
  nothing: "chatHome.sort.moves.applied.noneMoved",
} as const;

function movesPlan(findings: Findings, skipped: ReadonlySet<string> = new Set()): Plan {
  const { request, moves, entries, existing, scannedAt } = findings;
  const { folder, instruction } = request;
  const rows = moves.map(({ name, path, to, kind, with: file }) => ({
    file: name,
    sourcePath: path,
    targetFolder: to,
    kind,
    reasonPhrase: file ? ({ code: "sort.belongs_to", facts: { file } } as const) : null,
  }));
  const kept = keptRows(rows, skipped);
  const moving = moves.filter(({ path }) => !skipped.has(path));
  const touched = new Set([...moves.map(({ way }) => way.split("/")[0]!), ...topFolders(kept)]);
  const folders = new Set(kept.map(({ targetFolder }) => targetFolder)).size;
  const paths = new Set(moving.map(({ path }) => path));
  // Folders that nobody has asked about are told of by `notCovered`.
  const staying = entries.filter(
    ({ path, kind }) => !paths.has(path) && (kind === "file" || skipped.has(path)),
  );
  return {
    kind: "moves",
    folder,
    scannedAt,
    rows,
    skipped,
    knownFolders: [...existing].sort(),
    leaving: [],
    verdict: judgeMoves({ ...findings, root: folder.path, moves: moving }),
    content: () => ({
      title: t("chatHome.sort.plan.title", { folder: folder.name }),
      folder,
      counts: {
        moving: kept.length,
        newFolders: countNewFolders(kept, existing),
        renamed: 0,
        leftInPlace: staying.length,
      },
      renamedNoun: "files",
      tree: summariseTree(kept, instruction),
      options: [],
      notCovered: notCovered(entries.filter(({ name, way }) => way === name && !touched.has(name))),
      request: { instruction, options: {}, moves: request.moves },
    }),
    withSkipped: (keys) => movesPlan(findings, skippedTogether(rows, skipped, keys)),
    apply: ({ turn }) =>
      applyMoves(turn, request, kept, kWording, ({ movedItems: count, skippedItems, failedItems }) => [
        t(`chatHome.sort.moves.applied.${folders === 1 ? "doneOneFolder" : "done"}`, { count, folders }),
        ifAny("chatHome.sort.moves.applied.skipped", skippedItems),
        ifAny("chatHome.sort.moves.applied.failed", failedItems),
      ]),
  };
}
