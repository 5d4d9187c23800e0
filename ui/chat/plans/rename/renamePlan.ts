// A plan in which names change and nothing moves.
import { runTask } from "../../../bridge/runTask";
import { rowKey } from "../../../plan/planTree";
import {
  namedThings,
  type DateFormat,
  type Folder,
  type GivenName,
  type RenameContent,
} from "../../model/blocks";
import { finish, type TurnContext } from "../../model/turn";
import { judgeRename } from "../../safety/verdicts";
import { ifAny, t } from "../../words/words";
import { failureOf, outcomeOf, type Wording } from "../live/outcomes";
import type { ApplyRun, Plan } from "../live/plan";
import type { Scan } from "../live/scan";
import {
  buildDateNames,
  kDateFormats,
  writeDate,
  type Dating,
  type RenameBuild,
  type RenameRow,
} from "./names";

export interface Renaming {
  folder: Folder;
  instruction: string;
  subfolders: boolean;
  scan: Scan;
  build: RenameBuild;
  dating?: Dating; // Either this,
  lookAgain?: (turn: TurnContext, subfolders: boolean, format: DateFormat) => Promise<Plan>;
  names?: GivenName[]; // or these.
}

export function renamePlan(renaming: Renaming, without: ReadonlySet<string> = new Set()): Plan {
  const { folder, scan, build, dating, lookAgain } = renaming;
  const isKept = ({ sourcePath, goesWith = sourcePath }: RenameRow) => !without.has(goesWith);
  const kept = build.rows.filter(isKept);
  const skipped = new Set(build.rows.filter((row) => !isKept(row)).map(({ sourcePath }) => sourcePath));
  return {
    kind: "rename",
    folder,
    scannedAt: scan.scannedAt,
    rows: build.rows.map(({ from, to, relDir, sourcePath }) => ({
      file: from,
      rename: to,
      targetFolder: relDir || folder.name,
      sourcePath,
    })),
    skipped,
    knownFolders: [],
    verdict: judgeRename(kept, build.candidates.length, scan.hasCatalog, !dating),
    content: () => contentOf(renaming, kept),
    withSkipped: (keys) => renamePlan(renaming, keys),
    ...(dating && {
      withDateFormat(format) {
        const other = { ...dating, format };
        return renamePlan(
          { ...renaming, dating: other, build: buildDateNames(folder.path, scan.files, other) },
          skipped,
        );
      },
    }),
    ...(dating &&
      lookAgain && {
        async withOption(turn, _, on) {
          const plan = await lookAgain(turn, on, dating.format);
          return plan.withSkipped(new Set(plan.rows.map(rowKey).filter((key) => skipped.has(key))));
        },
      }),
    apply: (run) => apply(run, renaming, kept),
  };
}

// Of all that the plan has, whatever is skipped: what stays is counted in the same words.
function areFolders({ rows }: RenameBuild) {
  const folders = rows.filter(({ isFolder }) => isFolder).length;
  return folders > 0 && (folders === rows.length || "some");
}

function contentOf(
  { folder, instruction, subfolders, build, dating, names }: Renaming,
  kept: RenameRow[],
): Omit<RenameContent, "safety"> {
  const sample = kept.slice(0, 5);
  // Whoever is told that some have no date taken shall see one of them.
  const fallback = kept.find(({ fileDate }) => fileDate);
  if (fallback && !sample.includes(fallback)) sample[4] = fallback;
  const badge = { badge: t("chatHome.sort.rename.badge.fileDate") };
  const date = (kept[0] ?? build.rows[0])?.date ?? ([2025, 6, 14] as const);
  const formats = kDateFormats.map((value) => ({ value, label: writeDate(date, value) }));
  return {
    title: t(`chatHome.sort.rename.title${namedThings(areFolders(build))}`, { count: kept.length }),
    subtitle: t("chatHome.sort.rename.subtitle", { folder: folder.name }),
    folder,
    rows: sample.map(({ from, to, fileDate }) => ({ from, to, ...(fileDate && badge) })),
    moreRows: kept.length - sample.length,
    areFolders: areFolders(build),
    options: dating
      ? [{ id: "subfolders", label: t("chatHome.sort.setAside.option.subfolders"), on: subfolders }]
      : [],
    ...(dating && { dateFormat: { value: dating.format, options: formats } }),
    request: { instruction, subfolders, names, dateSource: dating?.source, dateFormat: dating?.format },
  };
}

const kWording: Wording = {
  failed: "chatHome.sort.error.renameFailed",
  forbidden: "chatHome.sort.error.permissionRename",
  stopped: "chatHome.sort.rename.stopped",
  stoppedKept: "chatHome.sort.rename.stoppedKept",
  nothing: "chatHome.sort.rename.noneChanged",
};
const kItemWording: Wording = { ...kWording, stoppedKept: "chatHome.sort.rename.stoppedKeptItems" };

async function apply({ turn }: ApplyRun, { folder, instruction, build }: Renaming, kept: RenameRow[]) {
  const renames = kept.map(({ sourcePath, to, isFolder = false }) => ({ sourcePath, newName: to, isFolder }));
  const prompt = instruction || t("chatHome.sort.rename.prompt");
  const things = namedThings(areFolders(build));
  try {
    const result = await finish(turn, runTask("apply_renames", { basePath: folder.path, renames, prompt }));
    const { renamedFiles: done, failedFiles: failed } = result;
    const stayed = failed + result.skippedFiles;
    const wording = things ? kItemWording : kWording;
    return outcomeOf({ ...result, done, stayed }, wording, { renamed: done, failed }, [
      t(`chatHome.sort.rename.done${things}`, { count: done }),
      ifAny(`chatHome.sort.rename.failed${things || "Some"}`, failed),
      ifAny(`chatHome.sort.${things ? "moves.applied.skipped" : "rename.skippedSome"}`, result.skippedFiles),
    ]);
  } catch (failure) {
    return failureOf(failure, kWording);
  }
}
