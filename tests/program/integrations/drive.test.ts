// Sorting a folder in Drive, as the service does it: whatever happens, each file can be brought back.
import { renameSync } from "node:fs";
import { setTimeout as sleep } from "node:timers/promises";
import { expect, test, vi } from "vitest";
import { driveError, kMyDrive } from "../../stand-ins/google";
import { kLost, type WebReply, type WebRequest } from "../../stand-ins/web_server";
import { startModelServer, type ModelReply } from "../modelServer";
import { killService } from "../quorva";
import { startWorld, visit } from "./world";

type Row = { file_id: string; file: string; targetFolder: string; renamed_file?: string };

const kPatience = { timeout: 60_000 };
const isMove = ({ method }: WebRequest) => method === "PATCH";

async function startDrive(names: string[], options: Parameters<typeof startWorld>[0] = {}) {
  const world = await startWorld(options);
  const { ask, google } = world;
  const inbox = google.addFolder("Inbox");
  const ids = names.map((name) => google.addFile(name, inbox));
  await world.connect("google-drive");
  const preview = (wish = {}) =>
    ask("POST", "google-drive/sort/preview", { folder_id: inbox, prompt: "Sort by file type", ...wish });

  // A job with the rows as the person has edited them.
  async function plan(edit: (row: Row) => Partial<Row> = () => ({})) {
    const { job_id, sortingPlan } = (await preview()).body as { job_id: string; sortingPlan: Row[] };
    const rows = ids
      .map((id) => sortingPlan.find(({ file_id }) => file_id === id)!)
      .map((row) => ({ ...row, ...edit(row) }));
    return {
      job_id,
      rows,
      apply: (signal?: AbortSignal) =>
        ask("POST", "google-drive/sort/apply", { job_id, plan: { sortingPlan: rows } }, signal),
      undo: () => ask("POST", "google-drive/sort/undo", { job_id }),
    };
  }

  return {
    ...world,
    ...{ inbox, ids, preview, plan },
    paths: () => ids.map((id) => google.paths(kMyDrive)[id]!.replace(/^Inbox\//, "")),
    lastJob: async () => (await ask("GET", "google-drive/sort/jobs?limit=5")).body.results[0],
    behave: () => void (google.meddle = (_, answer) => answer()),
  };
}

test("the picker lists folders level by level, with their names as text", async () => {
  const { ask, google, service, inbox } = await startDrive(["a.pdf"]);
  const odd = google.addFolder(`<img src=x> & "Co"`, inbox);
  const { picker_url } = (await ask("POST", "google-drive/picker-nonce")).body;
  expect((await visit(picker_url)).page).toContain(`folder=${inbox}">Inbox<`);
  const { page } = await visit(`${picker_url}&folder=${inbox}`);
  expect([page.includes("&lt;img src=x&gt;"), page.includes("<img src=x"), page.includes("a.pdf")]).toEqual([
    true,
    false,
    false,
  ]);
  expect((await visit(`${picker_url}&folder=${odd}`)).told).toEqual({
    folder_id: odd,
    folder_name: google.file(odd).name,
  });
  expect((await visit(`${picker_url}&folder=x' or '1`)).status).toBe(400);
  expect((await visit(`${service}/api/integrations/google-drive/picker?nonce=guessed`)).status).toBe(404);
});

test("without a model, equal and odd names are planned by kind, each under its id", async () => {
  const { google, inbox, ids, preview } = await startDrive([
    "Scan.pdf",
    "Scan.pdf",
    "scan (1).pdf",
    "1/2.jpg",
  ]);
  google.pageSize = 2;
  const budget = google.addFile("Budget", inbox, { mimeType: "application/vnd.google-apps.spreadsheet" });
  google.addFile("gone.pdf", inbox, { trashed: true });
  const deep = google.addFile("deep.mp3", google.addFolder("Old", inbox));
  const placed = (rows: Row[]) =>
    Object.fromEntries(rows.map((row) => [row.file_id, `${row.targetFolder}: ${row.file}`]));

  const { body } = await preview();
  expect(placed(body.sortingPlan)).toEqual({
    [ids[0]!]: "Documents: Scan.pdf",
    [ids[1]!]: "Documents: Scan.pdf",
    [ids[2]!]: "Documents: scan (1).pdf",
    [ids[3]!]: "Images: 1/2.jpg",
    [budget]: "Spreadsheets: Budget",
  });
  expect(body).toMatchObject({
    subfolders_skipped: ["Old"],
    warning: expect.stringContaining("type and date"),
  });
  const all = (await preview({ include_subdirectories: true, prompt: "Organize by date" })).body;
  expect([placed(all.sortingPlan)[deep], all.subfolders_skipped]).toEqual(["2024: deep.mp3", []]);
});

test("a preview ends at 2,000 files, and says so", async () => {
  const { preview } = await startDrive(Array.from({ length: 2001 }, (_, n) => `${n}.pdf`));
  const { body } = await preview();
  expect([body.sortingPlan.length, body.warning]).toEqual([2000, expect.stringContaining("first 2,000")]);
});

test("a model plans as many files at a time as it takes; new names keep their kind, and what it leaves out is told", async () => {
  const models = await startModelServer();
  const names = ["a.pdf", "stubborn.pdf", ...Array.from({ length: 58 }, (_, n) => `f${n}.txt`)];
  const { google, inbox, preview } = await startDrive(names, { models: models.endpoints });
  google.addFile("Notes", inbox, { mimeType: "application/vnd.google-apps.document" });
  await models.play([
    {
      contains: "Put them away",
      always: true,
      compute: ({ text }) => {
        const files = new Set(text.match(/\b(a\.pdf|f\d+\.txt|Notes\.gdoc)/g));
        const rename: Record<string, string> = { "a.pdf": "Lease", "Notes.gdoc": "Minutes.gdoc" };
        if (files.size > 30) return { status: 500 };
        return JSON.stringify({
          sortingPlan: [...files].map((file) => ({ file, targetFolder: "Work", rename: rename[file] })),
        });
      },
    },
  ]);
  const { body } = await preview({ prompt: "Put them away", rename_files: true });
  expect(body.sortingPlan).toHaveLength(60);
  expect(body.sortingPlan.flatMap((row: Row) => row.renamed_file ?? []).sort()).toEqual([
    "Lease.pdf",
    "Minutes",
  ]);
  expect(body.warning).toBe("The language model found no place for 1 of the files. It stays where it is.");
});

test("what the model leaves is told with its reason, and a folder that exists isn't called new", async () => {
  const models = await startModelServer();
  const { google, inbox, preview } = await startDrive(["pay.pdf", "scan.pdf"], { models: models.endpoints });
  google.addFolder("2024", google.addFolder("Work", inbox));
  const reason = "It speaks of no payslip.";
  const leftInPlace = [{ file: "scan.pdf", reason }];
  const planned = (targetFolder: string) => ({ file: "pay.pdf", targetFolder });
  const staying = [{ file: "scan.pdf", reason }];

  async function previewOf(reply: object, ...others: ModelReply[]) {
    await models.play([...others, { contains: '"Work/2024"', always: true, text: JSON.stringify(reply) }]);
    return (await preview({ prompt: "Payslips into my Work folder", include_subdirectories: true })).body;
  }
  expect(await previewOf({ sortingPlan: [planned("Work/2024")], leftInPlace })).toMatchObject({
    newFolders: [],
    staying,
  });
  expect(await previewOf({ sortingPlan: [planned("Work/2025")], leftInPlace })).toMatchObject({
    newFolders: ["Work/2025"],
    presentFolders: [".", "Work", "Work/2024"],
  });
  google.addFolder("2026", google.addFolder("Work", inbox)); // Nothing goes into the second one of that name.
  expect(await previewOf({ sortingPlan: [planned("Work/2026")], leftInPlace })).toMatchObject({
    newFolders: ["Work/2026"],
  });
  const asAsked = JSON.stringify({ sortingPlan: [planned("Work/2024")], leftInPlace });
  const onceMore = { contains: "in a form of your own", text: asAsked };
  expect(await previewOf({ "pay.pdf": "Work/2024" }, onceMore)).toMatchObject({ staying });
  const all = [...leftInPlace, { file: "pay.pdf", reason }];
  const body = await previewOf({ sortingPlan: [], leftInPlace: all });
  expect([body.sortingPlan, body.staying.length, body.warning]).toEqual([[], 2, undefined]);
  expect(await previewOf({ sortingPlan: [], leftInPlace: [] })).toMatchObject({
    warning: expect.stringContaining("found no place for 2"),
  });
});

test("a model's plan leads into the folders that are there", async () => {
  const models = await startModelServer();
  const { ask, google, inbox, preview } = await startDrive([], { models: models.endpoints });
  google.addFile("out.pdf", google.addFolder("Insurance", inbox));
  for (const name of ["Taxes 2023/24", "Photos "]) google.addFolder(name, inbox);
  const planned = {
    "Insurance/out.pdf": [".", "out.pdf"],
    "policy.pdf": ["insurance", "Insurance/policy.pdf"],
    "tax.pdf": ["Taxes 2023_24", "Taxes 2023/24/tax.pdf"],
    "beach.jpg": ["Photos", "Photos /beach.jpg"],
  };
  for (const name of Object.keys(planned)) if (!name.includes("/")) google.addFile(name, inbox);
  const sortingPlan = Object.entries(planned).map(([file, [targetFolder]]) => ({ file, targetFolder }));
  await models.play([{ contains: "Put them away", always: true, text: JSON.stringify({ sortingPlan }) }]);

  const { body } = await preview({ prompt: "Put them away", include_subdirectories: true });
  expect(body.newFolders).toEqual([]);
  const plan = { sortingPlan: body.sortingPlan };
  const { body: applied } = await ask("POST", "google-drive/sort/apply", { job_id: body.job_id, plan });
  expect(applied).toMatchObject({ moved: sortingPlan.length, skipped: 0, failed: 0 });
  expect(Object.values(google.paths(inbox)).sort()).toEqual(
    Object.values(planned)
      .map(([, path]) => path)
      .sort(),
  );
});

test("a new name that its file has already is no change", async () => {
  const models = await startModelServer();
  const { preview } = await startDrive(["Scan.pdf", "Scan.pdf"], { models: models.endpoints });
  const rename = (file: string, rename: string) => ({ file, targetFolder: ".", rename });
  const sortingPlan = [rename("Scan.pdf", "Lease.pdf"), rename("Scan (1).pdf", "Scan.pdf")];
  await models.play([{ contains: "Mend the names", always: true, text: JSON.stringify({ sortingPlan }) }]);
  const { body } = await preview({ prompt: "Mend the names", rename_files: true });
  expect(body).toMatchObject({
    sortingPlan: [{ renamed_file: "Lease.pdf" }],
    staying: [{ file: "Scan.pdf", reason: "already filed" }],
  });
});

test("apply follows the rows, and leaves alone what has changed or is not its own", async () => {
  const names = [
    "a.pdf",
    "b.pdf",
    "moved.pdf",
    "renamed.pdf",
    "trashed.pdf",
    "up.pdf",
    "blank.pdf",
    "locked.pdf",
    "here.pdf",
  ];
  const { google, inbox, ids, plan, paths, ask, stranger, lastJob } = await startDrive(names);
  const work = google.addFolder("Work", inbox);
  const edits: Record<string, Partial<Row>> = {
    "a.pdf": { targetFolder: "Work/ 2024", renamed_file: "Lease.pdf" },
    "up.pdf": { targetFolder: "../Out" },
    "blank.pdf": { targetFolder: "New//" },
    "here.pdf": { targetFolder: "", renamed_file: "Letter.pdf" }, // Stays in its folder.
  };
  const job = await plan(({ file }) => edits[file] ?? { targetFolder: "Work/2024" });
  const foreign = google.addFile("foreign.pdf", inbox);
  job.rows.push(
    { file_id: foreign, file: "foreign.pdf", targetFolder: "Work" },
    { ...job.rows[1]!, targetFolder: "Twice" },
  );
  google.move(ids[2]!, work);
  google.file(ids[3]!).name = "mine.pdf";
  google.file(ids[4]!).trashed = true;
  google.meddle = (request, answer) =>
    isMove(request) && request.path.endsWith(ids[7]!)
      ? driveError(403, "insufficientFilePermissions")
      : answer();

  expect((await (await stranger())("POST", "google-drive/sort/apply", { job_id: job.job_id })).status).toBe(
    404,
  );
  const totals = { moved: 3, skipped: 3, failed: 4, undo_recovery_version: 1 };
  const { failed_files, ...counts } = (await job.apply()).body;
  expect(counts).toMatchObject(totals);
  expect(failed_files.sort()).toEqual(["blank.pdf", "locked.pdf", "up.pdf"]);
  expect(paths()).toEqual([
    "Work/2024/Lease.pdf",
    "Work/2024/b.pdf",
    "Work/moved.pdf",
    "mine.pdf",
    ...names.slice(4, 8),
    "Letter.pdf",
  ]);
  expect([google.folders(inbox).length, google.folders(work).length, google.file(foreign).parents]).toEqual([
    1,
    1,
    [inbox],
  ]);
  expect(google.requests.filter(isMove)).toHaveLength(4); // The refusal was not tried again.
  expect((await job.apply()).body).toMatchObject(totals);
  expect(await lastJob()).toMatchObject({ status: "partial", moved: 3, folder_name: "Inbox" });

  google.user = "other@gmail.example";
  await visit((await ask("POST", "google-drive/connect/")).body.authorize_url);
  expect([(await job.undo()).status, await lastJob()]).toEqual([409, undefined]);
});

test("undo asks where each file is", async () => {
  const { google, inbox, ids, plan, paths, lastJob } = await startDrive(["a.pdf", "b.pdf", "c.pdf", "d.pdf"]);
  const job = await plan(({ file }) => ({ renamed_file: `new ${file}` }));
  await job.apply();
  const [documents] = google.folders(inbox);
  google.file(ids[1]!).name = "my own.pdf";
  google.move(ids[2]!, google.addFolder("Elsewhere"));
  google.move(ids[3]!, inbox);

  google.file(inbox).trashed = true; // Whatever went there would be deleted with it.
  expect((await job.undo()).body).toMatchObject({ restored: 0, failed: 3 });
  google.file(inbox).trashed = false;
  expect((await job.undo()).body).toEqual({
    restored: 2,
    restored_total: 2,
    failed: 1,
    failed_files: ["c.pdf"],
    stopped: false,
    folders_retained: true,
    status: "undo_partial",
  });
  expect(paths()).toEqual(["a.pdf", "my own.pdf", "Elsewhere/new c.pdf", "new d.pdf"]);
  expect(await lastJob()).toMatchObject({ status: "undo_partial", undo_retryable: true });

  google.move(ids[2]!, documents!.id);
  expect((await job.undo()).body).toMatchObject({
    restored: 1,
    restored_total: 3,
    failed: 0,
    status: "undone",
  });
  expect((await job.apply()).status).toBe(409);
  expect(paths()[2]).toBe("c.pdf");
});

test.each<[string, (answer: () => WebReply) => WebReply]>([
  ["is lost", (answer) => (answer(), kLost)],
  ["is 429", () => driveError(429, "rateLimitExceeded")],
  ["is 403 for the rate", () => driveError(403, "userRateLimitExceeded")],
  ["is 500 after the work", (answer) => (answer(), driveError(500, "backendError"))],
])("when the first answer to each change %s, all is done once", async (_, trouble) => {
  const { google, inbox, plan, paths } = await startDrive(["a.pdf", "a.pdf"]);
  const job = await plan();
  const seen = new Set<string>();
  google.expireAccessTokens();
  google.meddle = ({ method, path, query, body }, answer) =>
    method === "GET" || seen.size === seen.add(`${path}${query}${body}`).size ? answer() : trouble(answer);
  expect((await job.apply()).body).toMatchObject({ moved: 2, failed: 0 });
  expect([paths(), google.folders(inbox).length]).toEqual([["Documents/a.pdf", "Documents/a.pdf"], 1]);
  expect((await job.undo()).body).toMatchObject({ restored: 2, failed: 0 });
  expect(paths()).toEqual(["a.pdf", "a.pdf"]);
});

// The changes of this sort are: make the folder, move one file, move the other; and then move each back.
test.each([
  [1, "after", "apply"],
  [2, "before", "undo"],
  [2, "after", "undo"],
  [3, "after", "apply"],
  [3, "after", "undo"],
  [4, "after", "undo"],
] as const)(
  "killed at change %i, %s Drive makes it, the job can go on with %s",
  async (change, when, next) => {
    const { google, home, inbox, plan, paths, lastJob } = await startDrive(["a.pdf", "a.pdf"]);
    const job = await plan(() => ({ renamed_file: "b.pdf" }));
    let changes = 0;
    google.meddle = async (request, answer) => {
      const hasMade = request.path === "/drive/v3/files" && request.method === "GET" && changes > 0;
      if (hasMade) return { status: 200, body: { files: [] } }; // Listings lag behind.
      if (request.method === "GET" || ++changes !== change) return answer();
      if (when === "after") answer();
      await killService(home);
      return kLost;
    };
    await expect(job.apply().then(job.undo)).rejects.toThrow();

    const { status } = await vi.waitFor(lastJob, kPatience);
    expect(status).toBe(change <= 3 ? "partial" : "undo_partial");
    if (next === "apply") {
      expect((await job.apply()).body).toMatchObject({ moved: 2, skipped: 0, failed: 0 });
      expect([paths(), google.folders(inbox).length]).toEqual([["Documents/b.pdf", "Documents/b.pdf"], 1]);
    }
    const everMoved = next === "apply" ? 2 : Math.min(2, change - (when === "after" ? 1 : 2));
    expect((await job.undo()).body).toMatchObject({ restored_total: everMoved, failed: 0, status: "undone" });
    expect(paths()).toEqual(["a.pdf", "a.pdf"]);
  },
);

test("apply goes on when the caller hangs up, and two at once move each file once", async () => {
  const { google, plan, behave, lastJob } = await startDrive(["a.pdf", "b.pdf", "c.pdf"]);
  const job = await plan();
  const line = new AbortController();
  let goOn!: () => void;
  google.meddle = async (request, answer) => {
    if (isMove(request)) await new Promise<void>((resolve) => ((goOn = resolve), behave(), line.abort()));
    return answer();
  };
  await expect(job.apply(line.signal)).rejects.toThrow();
  goOn();
  await vi.waitFor(
    async () => expect(await lastJob()).toMatchObject({ status: "applied", moved: 3 }),
    kPatience,
  );

  const undone = await Promise.all([job.undo(), job.undo()]);
  expect(undone.map(({ body }) => body.restored).sort()).toEqual([0, 3]);
  expect(google.requests.filter(isMove)).toHaveLength(6);
});

test("apply and undo can be stopped between two files, and then be finished", async () => {
  const { ask, google, plan, paths, behave, lastJob, stranger } = await startDrive([
    "a.pdf",
    "b.pdf",
    "c.pdf",
  ]);
  const job = await plan();
  const stop = (as = ask) => as("POST", "google-drive/sort/stop", { job_id: job.job_id });
  expect((await stop()).status).toBe(200); // There is nothing to stop, and the next apply is not meant.
  google.meddle = async (request, answer) => {
    if (isMove(request)) {
      behave();
      expect((await stop(await stranger())).status).toBe(404);
      expect((await stop()).status).toBe(200);
    }
    return answer();
  };
  expect((await job.apply()).body).toMatchObject({ moved: 1, failed: 0, stopped: true });
  expect(paths()).toEqual(["Documents/a.pdf", "b.pdf", "c.pdf"]);
  expect(await lastJob()).toMatchObject({ status: "partial", moved: 1 });

  expect((await job.apply()).body).toMatchObject({ moved: 3, stopped: false });

  google.meddle = async (request, answer) => {
    if (isMove(request)) {
      behave();
      await stop();
    }
    return answer();
  };
  expect((await job.undo()).body).toMatchObject({
    restored: 1,
    failed: 0,
    stopped: true,
    status: "undo_partial",
  });
  expect(paths().filter((path) => path.startsWith("Documents/"))).toHaveLength(2);
  expect((await job.undo()).body).toMatchObject({ restored: 2, stopped: false, status: "undone" });
});

test("the service does not end while a job runs", async () => {
  const { google, plan, folder, behave } = await startDrive(["a.pdf"]);
  const job = await plan();
  google.meddle = async (request, answer) => {
    if (!isMove(request)) return answer();
    behave();
    renameSync(folder, `${folder}-away`); // A reason to end, which it looks for every two seconds.
    await sleep(5_000);
    return answer();
  };
  expect((await job.apply()).body).toMatchObject({ moved: 1 });
});

test("a grant that is revoked midway asks to reconnect, and the sort can then be finished", async () => {
  const { google, plan, statusOf, connect, behave } = await startDrive(["a.pdf", "b.pdf"]);
  const job = await plan();
  google.meddle = (request, answer) => {
    const reply = answer();
    if (isMove(request)) google.revokeGrants();
    return reply;
  };
  expect(await job.apply()).toMatchObject({
    status: 409,
    body: { detail: expect.stringContaining("needs_reauth") },
  });
  expect(await statusOf("google-drive")).toBe("needs_reauth");
  behave();
  await connect("google-drive");
  expect((await job.apply()).body).toMatchObject({ moved: 2, failed: 0 });
});

test("when Drive stays away, apply gives up after a few files and changes no connection", async () => {
  const { google, plan, statusOf, lastJob } = await startDrive(["a.pdf", "b.pdf", "c.pdf", "d.pdf"]);
  const job = await plan();
  google.meddle = (request, answer) => (isMove(request) ? driveError(503, "backendError") : answer());
  expect(await job.apply()).toMatchObject({
    status: 502,
    body: { detail: expect.stringContaining("Apply again") },
  });
  expect(google.requests.filter(isMove)).toHaveLength(3 * 6);
  expect([await statusOf("google-drive"), (await lastJob()).status]).toEqual(["active", "partial"]);
  expect((await job.undo()).body).toMatchObject({ restored_total: 0, failed: 0 });
}, 120_000);
