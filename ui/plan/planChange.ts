// A plan that the person looks at, changed in their own words: "put the payslip into Work". The core asks a model, and
// answers only with what changes; all other rows stay as they are shown.
import { lacksModel } from "../bridge/failure";
import { isOn } from "../bridge/isOn";
import { runTask, type Task } from "../bridge/runTask";
import type { Json, PlanChange, SentFileMetadata } from "../generated/commands";
import { nameOf, onOneLine } from "../lib/paths";
import { contentLanguageName, list, sentences, t } from "../text/language.svelte";
import { say } from "../text/say";
import { goesByContents, isPending, toldToChecks, withoutContents, withSignals } from "./contents";
import {
  FileSet,
  reviewPlan,
  rowToSend,
  unreadDocuments,
  type ReviewedPlan,
  type ReviewRow,
  type ScannedFile,
} from "./planReview";
import { rowKey } from "./planTree";

export interface ShownPlan {
  folder: string;
  prompt: string; // What the plan was made for.
  byNames?: boolean | undefined; // The person wants no model told of what is in the files.
  files: readonly ScannedFile[];
  rows: readonly ReviewRow[];
  skipped: ReadonlySet<string>; // Keys of the rows that stay.
  allowedFolders?: readonly string[] | undefined;
  strictFolders?: boolean | undefined; // None below those.
  copies?: number | undefined; // They are set aside, and have no rows.
  lastChange?: string | undefined; // In words, when it can be taken back.
}

const stays = ({ skipped }: ShownPlan, row: ReviewRow) => row.leftInPlace || skipped.has(rowKey(row));

// `files`: those of the plan, with what is known of them now.
export type Change = PlanChange & Pick<ShownPlan, "files">;

// Reads files, and answers with what is known of them then: nothing when the index cannot tell.
type Reader = (
  files: readonly ScannedFile[],
  signal: AbortSignal,
) => Promise<readonly ScannedFile[] | undefined>;

// The plan may come from names and dates alone. What a change needs to know is read first, as for a first wish.
export function askForChange(plan: ShownPlan, wish: string, read: Reader): Task<Change> {
  const taskId = crypto.randomUUID();
  const over = new AbortController();
  let step: Task<unknown> | undefined;
  const follow = <Reply>(begin: () => Task<Reply>) => {
    over.signal.throwIfAborted();
    const task = (step = begin());
    return task.result;
  };
  const run = async () => {
    const keys = new Set(plan.rows.map(rowKey));
    let files = plan.files.filter(({ path }) => keys.has(path)) as readonly ScannedFile[];
    const mayRead = !plan.byNames && (await isOn("content_analysis_enabled"));
    const known = mayRead && (await withSignals(files));
    if (known && known.some(isPending)) {
      const choices = toldToChecks(known, {
        sortedFolder: plan.folder,
        folders: plan.allowedFolders,
        mayRead,
      });
      const asked = { files: withoutContents(known) as SentFileMetadata[], userPrompt: wish, choices };
      const needsContents = await follow(() => runTask("analyze_sort_settings", { ...asked, taskId })).then(
        goesByContents,
        (failure) => !lacksModel(failure), // While nobody knows, reading is the safer way.
      );
      if (needsContents) files = (await read(known, over.signal)) ?? files;
    }
    return { ...(await follow(() => iterate({ ...plan, files }, wish, taskId))), files };
  };
  const stop = async (reason?: string) => {
    over.abort();
    await step?.stop(reason);
  };
  return { id: taskId, result: run(), stop };
}

function iterate(plan: ShownPlan, wish: string, taskId: string): Task<PlanChange> {
  const { folder, prompt, files, rows, allowedFolders, strictFolders, lastChange } = plan;
  const moving = rows.filter((row) => !stays(plan, row)).map((row) => rowToSend(row));
  const staying = rows.filter((row) => stays(plan, row));
  return runTask("iterate_sort", {
    // The person's word is enough, also for what nobody has read.
    files: files.map(
      (file) => ({ ...file, contentRequired: false, allowFilenameOnly: plan.byNames === true }) as Json,
    ),
    existingPlan: {
      newFolders: [...new Set(moving.map(({ targetFolder }) => targetFolder))].filter(Boolean),
      sortingPlan: moving,
      leftInPlace: staying.map(({ file, sourcePath, reason, reasonPhrase }) => ({
        file,
        ...(sourcePath && { sourcePath }),
        ...(reason && { reason }),
        ...(reasonPhrase && { reasonPhrase }),
      })),
    },
    iterationPrompt: wish,
    contentLanguage: contentLanguageName(),
    basePath: folder,
    prompt,
    allowedFolders: allowedFolders ? [...allowedFolders] : null,
    strictSubfolderMatch: strictFolders ?? null,
    lastChange: lastChange ?? null,
    copies: plan.copies ?? null,
    taskId,
  });
}

// The new rows as the review shows them. A name that the person asks for is never taken for one that was made up.
// What was placed by its name alone says so in its new folder, too, unless it has been read for that.
export function changedRows(change: Change, plan: ShownPlan): ReviewedPlan {
  const { files, folder, prompt } = plan;
  const wish = { folder, prompt, contentRequired: false, allowFilenameOnly: true, renameFiles: true };
  const reviewed = reviewPlan(change, files, wish, false);
  const byName = new Set(plan.rows.filter(({ nameOnly }) => nameOnly).map(rowKey));
  const unread = new FileSet(unreadDocuments(change.files));
  const rows = reviewed.rows.map((row) =>
    !row.leftInPlace && byName.has(rowKey(row)) && unread.has(row) ? { ...row, nameOnly: true } : row,
  );
  return { ...reviewed, rows };
}

// The rows with others in the place of some.
export function withRows(rows: readonly ReviewRow[], changed: readonly ReviewRow[]): ReviewRow[] {
  const byKey = new Map(changed.map((row) => [rowKey(row), row]));
  return rows.map((row) => byKey.get(rowKey(row)) ?? row);
}

const kMostNames = 3;
const namesOf = (all: readonly string[]) => onOneLine(list(all.slice(0, kMostNames), all.length));

// What the person reads: "1 file now goes to Work."
export function tellChange(change: PlanChange, changed: readonly ReviewRow[], plan: ShownPlan): string {
  const shown = new Map(plan.rows.map((row) => [rowKey(row), row]));
  const moved: ReviewRow[] = [];
  let [renamed, staying] = [0, 0];
  for (const row of changed) {
    const before = shown.get(rowKey(row));
    if (row.leftInPlace) ++staying;
    else if (before && !stays(plan, before) && before.targetFolder === row.targetFolder) ++renamed;
    else moved.push(row);
  }
  // "Documents/Bills" alone could be the one in the person's own Documents.
  const place = ({ targetFolder: to }: ReviewRow) =>
    !to || to.includes("/") ? [nameOf(plan.folder), to].filter(Boolean).join("/") : to;
  const folders = [...new Set(moved.map(place))];
  const refused = new Map<string, number>(); // How many files each reason holds for.
  for (const { reason, reasonPhrase } of change.refused) {
    const why = say(reason ?? "", reasonPhrase);
    refused.set(why, (refused.get(why) ?? 0) + 1);
  }
  const said = [
    moved.length &&
      t("sort.change.moved", {
        count: moved.length,
        folders: namesOf(folders),
      }),
    renamed && t("sort.change.renamed", { count: renamed }),
    staying && t("sort.change.staying", { count: staying }),
    ...[...refused].map(([reason, count]) => t("sort.change.refused", { count, reason })),
    change.unmet && t("sort.change.unmet", { names: namesOf(change.unmet) }),
  ];
  if (!said.some(Boolean)) said.push(t("sort.change.nothing")); // The model may say that it is done.
  const message = onOneLine((change.message ?? "").replace(/\s+/g, " "));
  return sentences([...said, message, change.untold && t("sort.change.untold", { count: change.untold })]);
}
