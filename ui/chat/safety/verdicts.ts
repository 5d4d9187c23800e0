// The safety check of each kind of plan, and what it says. A plan with a `problem` is not offered: only the person
// can override that, and is asked once more before anything moves.
import { folderOf, isInside, nameOf } from "../../lib/paths";
import type { SetAsideScanResult } from "../../generated/commands";
import type { TextKey } from "../../text/tables";
import type { Folder, ItemKind, Safety } from "../model/blocks";
import { list, sentences } from "../../text/language.svelte";
import { examples, t } from "../words/words";
import * as kinds from "./fileKinds";
import { areTooManyLeaving, measureSetAside, SafetyThresholds, type SortSafety } from "./measures";

export interface Verdict {
  reasons: string[];
  problem?: Safety | undefined; // That of the first reason.
  passed: string; // What is said when there is none.
}

type Finding = { reason: string } & Omit<Safety, "footnote">;

export const isYear = (name: string) => /^(?:19|20)\d{2}$/.test(name);

// `topFolders`: those into which the plan's files go.
export function judgeSort(safety: SortSafety, folder: Folder, topFolders: readonly string[]): Verdict {
  const { filesLeavingFolders: count, filesInFolders: total, emptiedFolders, programFiles } = safety;
  const emptied = emptiedFolders.length;
  const into =
    topFolders.length <= 3
      ? list(topFolders)
      : topFolders.every(isYear) && t("chatHome.sort.dest.yearFolders");
  const whereTo = into && t("chatHome.sort.safety.body.into", { destination: into });
  const moving = meter("chatHome.sort.safety.meter.moving", safety.movingFiles, safety.totalFiles);
  const meters = [moving, meter("chatHome.sort.safety.meter.emptied", emptied, safety.folderCount)];

  const findings = {
    programFiles: () => ({
      title: t("chatHome.sort.safety.title.programFiles", { count: programFiles.length }),
      body: t("chatHome.sort.safety.body.programFiles", { examples: examples(programFiles.map(nameOf)) }),
      meters: [
        moving,
        meter("chatHome.sort.safety.meter.programFiles", programFiles.length, safety.programFilesTotal),
      ],
    }),
    emptiesFolders: () => ({
      title: t("chatHome.sort.safety.title.emptiesFolders", { count: emptied }),
      body: sentences([
        t(`chatHome.sort.safety.body.${count === total ? "emptiesAll" : "emptiesSome"}`, {
          count,
          total,
          emptied,
          examples: examples(emptiedFolders),
        }),
        whereTo,
      ]),
      meters,
    }),
    filesLeaveFolders: () => ({
      title: t("chatHome.sort.safety.title.filesLeaveFolders", { count }),
      body: sentences([
        t("chatHome.sort.safety.body.filesLeave", {
          count,
          total,
          examples: examples(safety.leavingFolders),
        }),
        whereTo,
      ]),
      meters,
    }),
    outside: () => ({
      title: t("chatHome.sort.safety.title.outside", { count: safety.outsideFiles, folder: folder.name }),
      body: t("chatHome.sort.safety.body.outside", { folder: folder.name }),
      meters: [moving],
    }),
  };
  const passed = count === 0 ? "passed" : emptied > 0 ? "passedLeavingEmptied" : "passedLeaving";
  return verdict(
    t(`chatHome.sort.safetyLine.${passed}`, { count, emptied }),
    safety.reasons.map((reason) => ({ reason, ...findings[reason]() })),
  );
}

// `areNamed`: each file was asked for by its name, not by a rule for many.
export function judgeRename(
  all: readonly { relDir: string; from: string; goesWith?: string }[],
  candidates: number,
  isCatalogNear: boolean,
  areNamed = false,
): Verdict {
  const rows = all.filter(({ goesWith }) => !goesWith);
  const others = rows
    .filter(({ relDir, from }) => !areNamed && relDir && !kinds.isPhoto(from) && !kinds.isVideo(from))
    .map(({ relDir, from }) => `${relDir}/${from}`);
  const meters = [meter("chatHome.sort.renameSafety.meter.renamed", rows.length, candidates)];
  if (others.length)
    meters.push(meter("chatHome.sort.renameSafety.meter.otherFiles", others.length, rows.length));
  const finding = (reason: string, key: "catalog" | "otherFiles" | "tooMany", count: number) => ({
    reason,
    title: t(`chatHome.sort.renameSafety.title.${key}`, { count }),
    body: t(`chatHome.sort.renameSafety.body.${key}`, { examples: examples(others) }),
    meters,
  });
  return verdict(t("chatHome.sort.safetyLine.rename"), [
    isCatalogNear &&
      rows.some(({ from }) => kinds.isCatalogued(from)) &&
      finding("photoCatalog", "catalog", 0),
    others.length > 0 && finding("otherFilesInFolders", "otherFiles", others.length),
    rows.length > SafetyThresholds.maxRenames && finding("tooMany", "tooMany", all.length),
  ]);
}

export interface MovesToJudge {
  root: string;
  moves: readonly { name: string; path: string; kind: ItemKind; to: string }[];
  entries: readonly { path: string }[]; // What lies beside them.
  isCatalogNear: boolean;
  appData: ReadonlySet<string>; // Names of the folders that hold some.
}

export function judgeMoves({ root, moves, entries, isCatalogNear, appData }: MovesToJudge): Verdict {
  const { anyName, isProgramFolder, isLibrary, isAppData, isInCatalog, isCatalogued } = kinds;
  const isProgramFile = kinds.programFileTest(
    root,
    entries.map(({ path }) => path),
  );
  const programs = moves.filter(
    ({ name, path, to }) =>
      anyName(`${root}/${name}/${to}`, isProgramFolder) ||
      isLibrary(name) ||
      (isInside(folderOf(path), root) && isProgramFile(path)),
  );
  const ofApps = moves.filter(
    ({ name, kind }) => kind === "folder" && (isAppData(name) || appData.has(name)),
  );
  const catalogued = moves.filter(
    ({ name, kind }) => kind === "folder" || isInCatalog(name) || isCatalogued(name),
  );
  const finding = (reason: string, key: "programs" | "appData" | "catalog", items: typeof moves) =>
    items.length > 0 && {
      reason,
      title: t(`chatHome.sort.moves.safety.title.${key}`, { count: items.length }),
      body: t(`chatHome.sort.moves.safety.body.${key}`, {
        examples: examples(items.map(({ name }) => name)),
      }),
      meters: [meter("chatHome.sort.moves.safety.meter.moving", moves.length, entries.length)],
    };
  const passed = moves.every(({ kind }) => kind === "file") ? "passedFiles" : "passed";
  return verdict(t(`chatHome.sort.moves.safetyLine.${passed}`), [
    finding("programs", "programs", programs),
    finding(
      "appData",
      "appData",
      ofApps.filter((move) => !programs.includes(move)),
    ),
    isCatalogNear && finding("photoCatalog", "catalog", catalogued),
  ]);
}

export function judgeDuplicates(moving: readonly string[], scanned: number, isCatalogNear: boolean): Verdict {
  const meters = [meter("chatHome.sort.cleanup.safety.meter.moving", moving.length, scanned)];
  return verdict(t("chatHome.sort.duplicates.safetyLine.passed"), [
    isCatalogNear && catalogFinding(moving, meters),
  ]);
}

export function judgeSetAside(
  moving: readonly string[],
  scan: Pick<SetAsideScanResult, "rootPath" | "filesScanned" | "filesInSubfolders" | "folders">,
  into: string,
  isCatalogNear: boolean,
): Verdict {
  const { leaving, emptied } = measureSetAside(scan.rootPath, moving, scan.folders);
  const meters = [meter("chatHome.sort.cleanup.safety.meter.moving", moving.length, scan.filesScanned)];
  return verdict(t(`chatHome.sort.setAside.safetyLine.passed${leaving ? "" : "Top"}`, { folder: into }), [
    emptied.length >= SafetyThresholds.emptiedFolders && {
      reason: "emptiesFolders",
      title: t("chatHome.sort.cleanup.safety.title.emptiesFolders", { count: emptied.length }),
      body: t("chatHome.sort.cleanup.safety.body.emptiesFolders", { examples: examples(emptied), into }),
      meters,
    },
    areTooManyLeaving(leaving, scan.filesInSubfolders) && {
      reason: "filesLeaveFolders",
      title: t("chatHome.sort.cleanup.safety.title.filesLeave", { count: leaving }),
      body: t("chatHome.sort.cleanup.safety.body.filesLeave", { into }),
      meters: [
        ...meters,
        meter("chatHome.sort.cleanup.safety.meter.leaving", leaving, scan.filesInSubfolders),
      ],
    },
    isCatalogNear && catalogFinding(moving, meters),
  ]);
}

function catalogFinding(moving: readonly string[], meters: Safety["meters"]): Finding | false {
  return (
    moving.some(kinds.isCatalogued) && {
      reason: "photoCatalog",
      title: t("chatHome.sort.cleanup.safety.title.catalog"),
      body: t("chatHome.sort.cleanup.safety.body.catalog"),
      meters,
    }
  );
}

function verdict(passed: string, possible: (Finding | false)[]): Verdict {
  const findings = possible.filter((finding) => finding !== false);
  const [first] = findings;
  const footnote = t("chatHome.sort.safety.footnote");
  const problem = first && { title: first.title, body: first.body, meters: first.meters, footnote };
  return { reasons: findings.map(({ reason }) => reason), problem, passed };
}

function meter(label: TextKey, value: number, total: number) {
  return { label: t(label), value, total: Math.max(value, total) };
}
