import { chmodSync, existsSync, mkdirSync, utimesSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { expect, test } from "vitest";
import { look } from "./folder";
import { makeHome, startQuorva } from "./quorva";

const scans = Array.from({ length: 100 }, (_, n) => `scans/${n}.txt`);

function makePapers(): string {
  const folder = `${makeHome()}/Papers`;
  for (const file of ["bill.pdf", "letter\\home.txt", "old/naïve.txt", ...scans]) {
    mkdirSync(dirname(join(folder, file)), { recursive: true });
    writeFileSync(join(folder, file), `This is ${file}`);
    chmodSync(join(folder, file), 0o640);
    utimesSync(join(folder, file), 1_600_000_000, 1_500_000_000.5);
  }
  return folder;
}

test("a plan is applied and continued, another one stopped, and everything undone", async () => {
  const folder = makePapers();
  const before = look(folder);
  const quorva = await startQuorva(dirname(folder), { slowDisk: true });
  const basePath = folder;

  const plan = [{ file: "bill.pdf", targetFolder: "Money/2024", rename: "Bill of May.pdf" }];
  const first = await quorva.call("apply_sort", { plan, basePath, prompt: "By topic" });
  expect(first).toMatchObject({ movedFiles: 1, backupCreated: true, newFolders: ["Money/2024"] });
  const sessionId = first.sessionId!;
  const more = [
    { file: "letter\\home.txt", targetFolder: "Letters" },
    { file: "naïve.txt", targetFolder: "Letters" },
  ];
  expect(await quorva.call("apply_sort", { plan: more, basePath, sessionId })).toMatchObject({ sessionId });
  const history = await quorva.call("get_sort_history", {});
  expect(history.sessions).toMatchObject([{ id: sessionId, fileCount: 3, prompt: "By topic" }]);
  const { backups } = await quorva.call("list_backups", {});
  expect(backups).toMatchObject([{ session_id: sessionId, file_count: 3 }]);
  const sorted = look(folder);

  const rest = scans.map((file) => ({ file, targetFolder: "Scans" }));
  const stopped = quorva.call("apply_sort", { plan: rest, basePath, taskId: "scans" });
  while (!existsSync(`${folder}/Scans/0.txt`)) await sleep(1);
  await quorva.call("cancel_sort_task", { taskId: "scans" });
  expect(await stopped).toMatchObject({
    cancelled: true,
    movedFiles: 0,
    statusMessage: "Sort stopped. All moved files were put back; the folder is unchanged.",
  });
  expect(look(folder)).toEqual(sorted);

  expect(await quorva.call("execute_undo", { sessionId })).toMatchObject({
    filesRestored: 3,
    filesFailed: 0,
  });
  expect(look(folder)).toEqual(before);
});

test("chosen files move and get new names, and come back", async () => {
  const folder = makePapers();
  const before = look(folder);
  const quorva = await startQuorva(dirname(folder));
  const sourcePath = `${folder}/bill.pdf`;
  const renames = [{ sourcePath, newName: "Bill of May" }];
  const renamed = await quorva.call("apply_renames", { basePath: folder, renames });
  expect(renamed).toMatchObject({ renamedFiles: 1, errors: [] });
  const moves = [
    { sourcePath: `${folder}/Bill of May.pdf`, targetFolder: "Money" },
    { sourcePath: `${folder}/scans`, targetFolder: "Money/2024" },
    { sourcePath, targetFolder: "Money" },
  ];
  const moved = await quorva.call("apply_moves", { basePath: folder, moves });
  expect(moved).toMatchObject({
    movedItems: 2,
    skippedItems: 1,
    errors: ['"bill.pdf" was not moved: it is no longer there.'],
  });
  expect(existsSync(`${folder}/Money/2024/scans/0.txt`)).toBe(true);

  await quorva.call("execute_undo", { sessionId: moved.sessionId! });
  await quorva.call("execute_undo", { sessionId: renamed.sessionId! });
  expect(look(folder)).toEqual(before);
});

test("a refused sort tells pages why, as a record", async () => {
  const quorva = await startQuorva(makeHome());
  const sort = quorva.call("apply_sort", { plan: [], basePath: "/no/such/folder" });
  await expect(sort).rejects.toMatchObject({ kind: "not_found", path: "/no/such/folder" });
});
