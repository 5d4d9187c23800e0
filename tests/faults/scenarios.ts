// What a person has the program do. Each works on the same folder, which may also hold many pages.
import { renameSync, rmSync } from "node:fs";
import { setTimeout as sleep } from "node:timers/promises";
import type { Commands } from "../../ui/generated/commands";
import type { Quorva } from "../program/quorva";
import { spaceWithAiStep } from "./aiStep";
import { addSpace, heard } from "../program/watchedFolder";

interface Stage {
  quorva: Quorva;
  folder: string;
  pages: number;
  begin(): void; // Called right before the command in question.
  hasFailedForGood(): boolean; // The disk has refused several times, and will go on doing so.
}

// Answers whether the program says that all is done.
export type Scenario = (stage: Stage) => Promise<boolean>;

// A scenario with all that surrounds it, made anew for each play.
export type Errand = (place: { home: string; folder: string; pages: number }) => Promise<{
  scenario: Scenario;
  endpoints?: string; // Of a server that takes part.
  // For work that goes on after the next start. Answers what is wrong then.
  finish?(quorva: Quorva, wasDiskSound: boolean): Promise<string[]>;
  close?(): void;
}>;

const each = <T>(pages: number, make: (page: number) => T) =>
  Array.from({ length: pages }, (_, n) => make(n));

export function filesOf(pages: number): Record<string, string> {
  return {
    "letter.txt": "letter",
    "letter (1).txt": "another letter",
    "letter (2).txt": "a third letter",
    "Bills/May.pdf": "May",
    "Bills/2023/April.pdf": "April",
    "bill/June.pdf": "June",
    "bill/May.pdf": "another May",
    "bill/old/May copy.pdf": "May",
    ...Object.fromEntries(each(pages, (page) => [`Bills/page ${page}.txt`, `page ${page}`])),
    ...Object.fromEntries(each(pages, (page) => [`bill/page ${page} copy.txt`, `page ${page}`])),
  };
}

type Row = Commands["apply_sort"]["args"]["plan"][number];

const firstPlan = (pages: number): Row[] => [
  { file: "letter.txt", targetFolder: "Letters/2024" },
  { file: "letter (1).txt", targetFolder: "Letters/2024", rename: "letter.txt" }, // The name is taken then.
  { file: "April.pdf", targetFolder: "Letters" },
  { file: "May copy.pdf", targetFolder: "Bills" },
  ...each(pages, (page) => ({ file: `page ${page} copy.txt`, targetFolder: "Letters/Pages" })),
];

const secondPlan = (pages: number): Row[] => [
  { file: "June.pdf", targetFolder: "Letters/2024" },
  { file: "letter (2).txt", targetFolder: "Letters/2024" },
  ...each(pages, (page) => ({ file: `page ${page} copy.txt`, targetFolder: "Copies" })),
];

const planIntoOwnName: Row[] = [
  { file: "letter.txt", targetFolder: "letter.txt" },
  { file: "letter (2).txt", targetFolder: "letter.txt" },
];

async function sort({ quorva, folder, pages }: Stage, plan = firstPlan(pages), sessionId?: string) {
  const sort = { plan, basePath: folder, sessionId: sessionId ?? null };
  const result = await quorva.call("apply_sort", sort);
  return { sessionId: result.sessionId!, isDone: result.movedFiles === plan.length };
}

type Rule = Commands["create_rule"]["args"]["rule"];

async function saveRule({ quorva }: Stage, name: string, extension: string, more: Partial<Rule>) {
  const conditions = { conditions: [{ field: "file.extension", comparator: "equals", value: extension }] };
  return (await quorva.call("create_rule", { rule: { name, enabled: true, conditions, ...more } })).rule.id!;
}

const move = (destination: string) => ({ actionType: "MOVE", params: { destination } });
const rename = (pattern: string) => ({ actionType: "RENAME", params: { pattern } });
const tag = (tags: string) => ({ actionType: "TAG", params: { tags } });

const allFiles = ({ folder, pages }: Stage) => ({
  filePaths: Object.keys(filesOf(pages)).map((file) => `${folder}/${file}`),
  rootPath: folder,
});

async function runRule(
  stage: Stage,
  extension: string,
  actions: NonNullable<Rule["actions"]>,
  begin = () => {},
) {
  const ruleId = await saveRule(stage, "Rule", extension, { actions });
  begin();
  return stage.quorva.call("execute_rule_confirmed", { ruleId, ...allFiles(stage) });
}

// The trouble begins with the last file.
async function arriveOneByOne(stage: Stage, names: string[]) {
  const { quorva, folder } = stage;
  const ruleIds = [await saveRule(stage, "Rule", "txt", { actions: [move("Letters/New")] })];
  for (const name of names) renameSync(`${folder}/${name}`, `${folder}/.${name}`);
  await addSpace(quorva, folder, { ruleIds });
  let hasEnded = false;
  void quorva.ended.then(() => (hasEnded = true));
  const filed = () => heard(quorva, "watcher-automation-ran").length;
  for (const [index, name] of names.entries()) {
    renameSync(`${folder}/.${name}`, `${folder}/${name}`);
    if (name === names.at(-1)) stage.begin(); // Within the seconds that the file waits.
    while (!hasEnded && filed() <= index && heard(quorva, "watcher-automation-failed").length === 0)
      await sleep(20);
  }
  return filed() === names.length;
}

export const scenarios: Record<string, Scenario> = {
  "a sort": async (stage) => {
    stage.begin();
    return (await sort(stage)).isDone;
  },

  "a sort that goes on with an earlier one": async (stage) => {
    const { sessionId } = await sort(stage);
    stage.begin();
    return (await sort(stage, secondPlan(stage.pages), sessionId)).isDone;
  },

  "a sort that goes on with one that was undone": async (stage) => {
    const { sessionId } = await sort(stage);
    await stage.quorva.call("execute_undo", { sessionId });
    stage.begin();
    return (await sort(stage, secondPlan(stage.pages), sessionId)).isDone;
  },

  "a sort that is stopped before it goes on": async (stage) => {
    const { sessionId } = await sort(stage);
    const plan = [{ file: "letter (2).txt", targetFolder: "Letters/2024" }];
    await stage.quorva.call("cancel_sort_task", { taskId: "more" });
    stage.begin();
    const more = { plan, basePath: stage.folder, sessionId, taskId: "more" };
    return !(await stage.quorva.call("apply_sort", more)).restoreIncomplete;
  },

  "a sort that swaps names": async (stage) => {
    const plan = [
      { file: "letter.txt", targetFolder: "", rename: "letter (1).txt" },
      { file: "letter (1).txt", targetFolder: "", rename: "letter.txt" },
      { file: "letter (2).txt", targetFolder: "Bills", rename: "May.pdf" },
      { file: "June.pdf", targetFolder: "bill", rename: "July.pdf" },
    ];
    stage.begin();
    return (await sort(stage, plan)).isDone;
  },

  "names that move on": async ({ quorva, folder, pages, begin }) => {
    const rename = (file: string, newName: string) => ({ sourcePath: `${folder}/${file}`, newName });
    const renames = [
      rename("letter (2).txt", "old letter.txt"),
      rename("letter (1).txt", "letter (2).txt"),
      rename("letter.txt", "letter (1).txt"),
      ...each(pages, (page) => rename(`Bills/page ${page}.txt`, `page ${page + 1}.txt`)).reverse(),
    ];
    begin();
    const result = await quorva.call("apply_renames", { basePath: folder, renames });
    return result.renamedFiles === renames.length;
  },

  "whole folders move": async ({ quorva, folder, pages, begin }) => {
    const move = (name: string, targetFolder: string) => ({ sourcePath: `${folder}/${name}`, targetFolder });
    const moves = [
      move("Bills/2023", "Old"),
      ...each(pages, (page) => move(`Bills/page ${page}.txt`, "Old/Pages")),
      move("Bills", "Money/Paid"),
      move("letter.txt", "Old/Letters"),
    ];
    begin();
    return (await quorva.call("apply_moves", { basePath: folder, moves })).movedItems === moves.length;
  },

  "an undo": async (stage) => {
    const { sessionId } = await sort(stage);
    stage.begin();
    const result = await stage.quorva.call("execute_undo", { sessionId });
    return result.filesRestored === firstPlan(stage.pages).length;
  },

  // A file steps aside for the folder that takes its name, and then goes into it.
  "a file goes into a folder of its own name": async (stage) => {
    stage.begin();
    return (await sort(stage, planIntoOwnName)).isDone;
  },

  "an undo takes a file out of a folder of its own name": async (stage) => {
    const { sessionId } = await sort(stage, planIntoOwnName);
    stage.begin();
    return (await stage.quorva.call("execute_undo", { sessionId })).filesRestored === planIntoOwnName.length;
  },

  "an undo lets two files change places": async (stage) => {
    const { sessionId } = await sort(stage, [
      { file: "letter.txt", targetFolder: "", rename: "letter (1).txt" },
      { file: "letter (1).txt", targetFolder: "", rename: "letter.txt" },
    ]);
    stage.begin();
    return (await stage.quorva.call("execute_undo", { sessionId })).filesRestored === 2;
  },

  // That of the rename settles the merge, and what this had removed is made again.
  "an undo also ends a later merge": async ({ quorva, folder, begin }) => {
    const renames = [{ sourcePath: `${folder}/Bills/2023/April.pdf`, newName: "paid.pdf" }];
    const { sessionId } = await quorva.call("apply_renames", { basePath: folder, renames });
    const folders = [`${folder}/Bills/2023`, `${folder}/bill/old`];
    const cluster = {
      folders,
      fileCounts: [1, 1],
      sampleNames: [],
      suggestedCanonical: "old",
      canonicalIndex: 1,
    };
    await quorva.call("apply_folder_consolidation", { plan: { clusters: [cluster] }, basePath: folder });
    begin();
    return (await quorva.call("execute_undo", { sessionId: sessionId! })).filesRestored === 1;
  },

  "an undo takes a folder out of the one in its old place": async ({ quorva, folder, begin }) => {
    const move = async (name: string, targetFolder: string) => {
      const moves = [{ sourcePath: `${folder}/${name}`, targetFolder }];
      return (await quorva.call("apply_moves", { basePath: folder, moves })).sessionId!;
    };
    const sessionId = await move("Bills", "Old");
    await move("Old/Bills", "Bills");
    begin();
    return (await quorva.call("execute_undo", { sessionId })).filesRestored === 1;
  },

  "a restore of everything": async (stage) => {
    await sort(stage);
    await sort(stage, [{ file: "June.pdf", targetFolder: "Letters/2024" }]);
    stage.begin();
    const result = await stage.quorva.call("restore_everything", {});
    return result.filesRestored === firstPlan(stage.pages).length + 1;
  },

  "look-alike folders become one": async ({ quorva, folder, pages, begin }) => {
    const plan = await quorva.call("preview_folder_consolidations", { basePath: folder });
    begin();
    const result = await quorva.call("apply_folder_consolidation", { plan, basePath: folder });
    return result.filesMoved === 2 + pages && result.foldersRemoved === 2;
  },

  "copies are set aside": async ({ quorva, folder, pages, begin }) => {
    const scan = await quorva.call("scan_duplicates", { basePath: folder, taskId: "scan" });
    const selections = scan.groups.map(({ id, keeperIndex }) => ({ groupId: id, keeperIndex }));
    begin();
    const move = { scanId: scan.scanId, selections, taskId: "move" };
    return (await quorva.call("move_duplicates", move)).moved === 1 + pages;
  },

  "one file goes back": async (stage) => {
    await sort(stage);
    stage.begin();
    const currentPath = `${stage.folder}/Letters/April.pdf`;
    const targetPath = `${stage.folder}/Bills/2023/April.pdf`;
    return (await stage.quorva.call("execute_file_revert", { currentPath, targetPath })).success;
  },

  "deleted files come back from a backup": async (stage) => {
    const { sessionId } = await sort(stage);
    await stage.quorva.call("execute_undo", { sessionId });
    const files = ["letter.txt", ...each(stage.pages, (page) => `bill/page ${page} copy.txt`)];
    for (const file of files) rmSync(`${stage.folder}/${file}`);
    rmSync(`${stage.folder}/bill/old`, { recursive: true });
    stage.begin();
    const result = await stage.quorva.call("restore_from_backup", { sessionId });
    return result.files_restored === files.length + 1;
  },

  "a rule moves, renames and tags": async (stage) => {
    const actions = [move("./Paid"), rename("{file.modified.year} {file.stem}"), tag("paid")];
    return (await runRule(stage, "pdf", actions, stage.begin)).filesFailed === 0;
  },

  "a rule finds a name taken": async (stage) => {
    return (await runRule(stage, "pdf", [move("Bills")], stage.begin)).filesFailed === 0;
  },

  "two rules in order": async (stage) => {
    const ruleIds = [
      await saveRule(stage, "Second", "txt", { priority: 2, actions: [rename("old {file.stem}")] }),
      await saveRule(stage, "First", "txt", { priority: 1, stopOnMatch: false, actions: [move("Letters")] }),
    ];
    stage.begin();
    const result = await stage.quorva.call("execute_rules", { ruleIds, ...allFiles(stage) });
    return result.rulesRun === 2 && result.filesFailed === 0;
  },

  // The rule's file is moved twice: by its rule, and then into a subfolder.
  "an approved run with rows of a rule and of the AI step": async (stage) => {
    const ruleId = await saveRule(stage, "Rule", "pdf", { actions: [move("Paid")] });
    const space = await spaceWithAiStep(stage.quorva, stage.folder, [ruleId]);
    const { runId } = await space.preview(["letter.txt", "bill/June.pdf"]);
    stage.begin();
    const result = await stage.quorva.call("apply_rules_then_ai", { runId });
    return result.ruleFilesProcessed === 1 && result.aiFilesMoved === 2;
  },

  "the AI step files leftovers unasked": async ({ quorva, folder, begin }) => {
    const space = await spaceWithAiStep(quorva, folder, []);
    await space.trustAfterFiling("bill/June.pdf");
    await space.queue(["letter.txt", "letter (1).txt"]);
    begin();
    const { runId } = (await quorva.call("flush_ai_step_queue", { spaceId: space.spaceId }))!;
    return (await quorva.call("get_rules_then_ai_run", { runId })).result?.aiFilesMoved === 2;
  },

  "a file arrives in a watched folder": (stage) => arriveOneByOne(stage, ["letter.txt"]),

  // The second one goes on with the entry of the first.
  "a burst of files arrives in a watched folder": (stage) =>
    arriveOneByOne(stage, ["letter (1).txt", "letter.txt"]),

  "deleted files come back from the zip of a rule": async (stage) => {
    const { sessionId } = await runRule(stage, "txt", [move("Letters")]);
    await stage.quorva.call("execute_undo", { sessionId });
    const files = ["letter.txt", "letter (2).txt", ...each(stage.pages, (page) => `Bills/page ${page}.txt`)];
    for (const file of files) rmSync(`${stage.folder}/${file}`);
    stage.begin();
    return (await stage.quorva.call("restore_from_backup", { sessionId })).files_restored === files.length;
  },
};

// After the next start: everything is as it was at first.
export async function undoAll(quorva: Quorva) {
  for (;;) {
    const last = await quorva.call("get_undoable_session", {});
    if (!last || (await quorva.call("execute_undo", { sessionId: last.id })).filesRestored === 0) return;
  }
}

// Answers what went wrong.
export async function restoreBackups(quorva: Quorva, isWanted: (kind: string) => boolean) {
  const errors: string[] = [];
  for (const { session_id, kind } of (await quorva.call("list_backups", {})).backups) {
    if (!isWanted(kind)) continue;
    const restored = quorva.call("restore_from_backup", { sessionId: session_id });
    errors.push(
      ...(await restored.then(
        (report) => report.errors,
        (error) => [String(error)],
      )),
    );
  }
  return errors;
}
