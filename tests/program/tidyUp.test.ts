import { expect, test } from "vitest";
import { look, write } from "./folder";
import { makeHome, startQuorva } from "./quorva";

const filesOf = (folder: string) => look(folder).flatMap((file) => ("holds" in file ? [file.path] : []));

test("copies are set aside, look-alike folders merged and the rest sorted: one entry of History, undone at once", async () => {
  const home = makeHome();
  const basePath = `${home}/Papers`;
  write(basePath, {
    "bill.pdf": "bill",
    "Downloads/bill.pdf": "bill",
    "Invoices/May.pdf": "May",
    "Invoices/June.pdf": "June",
    "invoice/April.pdf": "April",
    "invoice/bill copy.pdf": "bill",
  });
  const before = look(basePath);
  const quorva = await startQuorva(home, { endpoints: "service=http://127.0.0.1:9" });

  const scan = await quorva.call("scan_duplicates", { basePath, taskId: "scan" });
  expect(scan).toMatchObject({ filesScanned: 6, duplicateFiles: 2, groups: [{ id: 0, size: 4 }] });
  const selections = [{ groupId: 0, keeperIndex: scan.groups[0]!.keeperIndex }];
  const aside = await quorva.call("move_duplicates", { scanId: scan.scanId, selections, taskId: "move" });
  expect(aside).toMatchObject({ moved: 2, failed: 0, skippedChanged: 0, cancelled: false });

  const plan = await quorva.call("preview_folder_consolidations", { basePath });
  expect(plan.clusters).toMatchObject([{ suggestedCanonical: "Invoices", fileCounts: [2, 1] }]);
  const sessionId = aside.sessionId!;
  const merged = await quorva.call("apply_folder_consolidation", { plan, basePath, sessionId });
  expect(merged).toMatchObject({ clustersMerged: 1, filesMoved: 1, sessionId });

  const rows = [
    { file: "bill.pdf", targetFolder: "Bills" },
    { file: "April.pdf", sourcePath: `${basePath}/invoice/April.pdf`, targetFolder: "Old" },
  ];
  await quorva.call("apply_sort", { plan: rows, basePath, sessionId });
  expect(filesOf(basePath)).toEqual([
    "Bills/bill.pdf",
    "Invoices/June.pdf",
    "Invoices/May.pdf",
    "Old/April.pdf",
    "_Duplicates/Downloads/bill.pdf",
    "_Duplicates/invoice/bill copy.pdf",
  ]);

  expect((await quorva.call("get_sort_history", {})).sessions).toMatchObject([
    { id: sessionId, opsTotal: 4 }, // The merged one was sorted, too.
  ]);
  await quorva.call("execute_undo", { sessionId });
  expect(look(basePath)).toEqual(before);
});

test("what can't be moved tells pages why, in the words that they know", async () => {
  const home = makeHome();
  const quorva = await startQuorva(home);
  const scan = quorva.call("scan_duplicates", { basePath: home, taskId: "" });
  await expect(scan).rejects.toBe("duplicates_error:protected:your home folder");
  const move = quorva.call("move_duplicates", { scanId: "old", selections: [], taskId: "" });
  await expect(move).rejects.toBe("duplicates_error:scan_expired");
  const merge = quorva.call("apply_folder_consolidation", {
    plan: { clusters: [] },
    basePath: home,
    sessionId: "old",
  });
  await expect(merge).rejects.toMatchObject({ step: "session", sessionId: "old" });
});
