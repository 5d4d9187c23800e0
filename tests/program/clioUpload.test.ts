// Uploading to Clio: never into the wrong matter, never twice, and never called uploaded when it is not.
// tests/faults kills the program at each step of it.
import { execFileSync } from "node:child_process";
import { randomBytes } from "node:crypto";
import * as fs from "node:fs";
import { expect, test } from "vitest";
import { clioError, kLawyer, kLost, type Clio, type ClioReply, type ClioRequest } from "../stand-ins/clio";
import {
  enqueue,
  filesIn,
  inClio,
  kBaker,
  kSmith,
  outcomesOf,
  progressOf,
  startFirm,
  type Firm,
} from "./clio";
import { look, write } from "./folder";
import { startModelServer } from "./modelServer";

async function connectedFirm(files: Record<string, string>) {
  const firm = await startFirm();
  firm.clio.requestsPerMinute = Infinity;
  await firm.connect();
  write(firm.folder, files);
  return firm;
}

const uploadOne = ({ quorva, folder }: Firm, file: string, matterId = kSmith) =>
  quorva.call("clio_upload_file", { matterId, filePath: `${folder}/${file}` });

type Meddling = (answer: () => ClioReply) => ReturnType<Clio["meddle"]>;

function meddleAt(clio: Clio, step: ClioRequest["step"], how: Meddling, times = 1) {
  clio.meddle = (request, answer) => (request.step === step && times-- > 0 ? how(answer) : answer());
}
const loseAnswer: Meddling = (answer) => (answer(), kLost);

const auditFolder = ({ home }: Firm) => `${home}/Library/Application Support/Quorva`;
const auditLog = (firm: Firm) =>
  fs
    .readdirSync(auditFolder(firm))
    .flatMap((day) =>
      fs
        .readFileSync(`${auditFolder(firm)}/${day}`, "utf8")
        .trimEnd()
        .split("\n"),
    )
    .map((line) => JSON.parse(line));

test("forty files are matched, corrected, uploaded under the rate limit, archived and brought back", async () => {
  const models = await startModelServer();
  const firm = await startFirm({ endpoints: models.endpoints });
  const { clio, quorva, folder } = firm;
  await firm.connect();
  const files = Array.from({ length: 40 }, (_, n) => `${n % 2 ? "Baker" : "Smith"}/scan ${n}.pdf`);
  write(folder, Object.fromEntries(files.map((file) => [file, ""])));
  for (const [n, file] of files.entries()) fs.writeFileSync(`${folder}/${file}`, randomBytes(n * 5000));
  const before = look(folder);

  // The model goes by the folder.
  const compute = ({ text }: { text: string }) => {
    const asked = JSON.parse(/Files:\n([^]*)\n\nCandidate/.exec(text)![1]!);
    const assignments = asked.map(
      ({ file_id, name, folder }: { file_id: string; name: string; folder: string[] }) => {
        const matches = [{ matter_id: folder[0] === "Smith" ? "57" : "58", confidence: 0.9 }];
        return { file_id, matches, category_id: "7", suggested_name: `Letter ${parseInt(name.slice(5))}` };
      },
    );
    return JSON.stringify({ assignments });
  };
  await models.play([{ contains: "Candidate matters", always: true, compute }]);
  const toMatch = files.map((file, n) => ({
    file_id: `f${n}`,
    name: file.slice(6),
    path: `${folder}/${file}`,
  }));
  const { results } = await quorva.call("clio_match_matters", { files: toMatch });
  const decisions = results.map(({ file_path, matches, category_id, suggested_name }) => ({
    ...{ file_path, file_name: "", category_id, document_name: suggested_name },
    ...{ matter_id: Number(matches[0]!.matter_id), confidence: matches[0]!.confidence },
  }));
  decisions[0]!.matter_id = kBaker;

  // Clio's minute lasts until it has refused twice.
  let refusals = 0;
  clio.minute = 3_600_000;
  clio.meddle = (_, answer) => {
    const reply = answer();
    if (reply.status !== 429) return reply;
    if (++refusals === 2) clio.now = () => Date.now() + clio.minute;
    return { ...reply, headers: { "Retry-After": "1" } };
  };
  const job = await quorva.call("clio_enqueue_upload_batch", {
    sourceRoot: folder,
    archiveEnabled: true,
    decisions,
  });
  expect(Object.values(await outcomesOf(quorva, job))).toEqual(Array(40).fill("done"));
  expect(refusals).toBe(2);
  expect(filesIn(folder)).toEqual(files.map((file) => `Quorva Uploaded/${file}`).sort());

  const { sessions } = await quorva.call("get_sort_history", {});
  expect(sessions).toMatchObject([{ prompt: "Archived after upload to Clio", fileCount: 40 }]);
  expect(await quorva.call("preview_restore_everything", {})).toMatchObject({ uploadSessions: 1 });
  await quorva.call("execute_undo", { sessionId: sessions[0]!.id });
  expect(look(folder)).toEqual(before);

  const matters = files.map((_, n) => (n % 2 || n === 0 ? kBaker : kSmith));
  expect(clio.documents()).toMatchObject(
    matters.map((matter, n) => ({ matter, name: `Letter ${n}.pdf`, category: 7 })),
  );
  const filePaths = files.map((file) => `${folder}/${file}`);
  expect(
    clio.documents().filter(({ content }, n) => !content!.equals(fs.readFileSync(filePaths[n]!))),
  ).toEqual([]);
  expect(await quorva.call("clio_previously_uploaded", { filePaths })).toEqual(matters);
});

test("without a model nothing guesses a matter, and one that is picked by hand works", async () => {
  const firm = await connectedFirm({ "Smith lease.pdf": "lease" });
  const { quorva, clio, folder } = firm;
  const files = [{ file_id: "f0", name: "Smith lease.pdf", path: `${folder}/Smith lease.pdf` }];
  await expect(quorva.call("clio_match_matters", { files })).rejects.toMatch(
    /call failed: .*No language model/,
  );

  const [matter] = await quorva.call("clio_search_matters", { query: "bak" });
  const result = await uploadOne(firm, "Smith lease.pdf", Number(matter!.id));
  expect(result).toMatchObject({
    id: 9001,
    name: "Smith lease.pdf",
    matter_id: kBaker,
    fully_uploaded: true,
  });
  const [line] = auditLog(firm);
  expect(line).toMatchObject({ action: "upload", clio_doc_id: 9001, matter_id: kBaker, error: null });
  expect(clio.documents()[0]!.description).toBe(
    `Uploaded by Quorva v9.1.1 on behalf of ann@lee-law.example from "Smith lease.pdf" on ${line.timestamp}. Confidence: n/a.`,
  );
  const log = `${auditFolder(firm)}/clio_audit_${line.timestamp.slice(0, 10)}.jsonl`;
  expect([auditFolder(firm), log].map((path) => fs.statSync(path).mode & 0o777)).toEqual([0o700, 0o600]);

  const ages = { "clio_audit_old.jsonl": 91, "clio_audit_young.jsonl": 89, "clio_audit_x.json": 91 };
  for (const [name, days] of Object.entries(ages)) {
    write(auditFolder(firm), { [name]: "" });
    fs.utimesSync(`${auditFolder(firm)}/${name}`, 0, Date.now() / 1000 - days * 86_400);
  }
  await firm.startAgain();
  expect(Object.keys(ages).filter((name) => !fs.existsSync(`${auditFolder(firm)}/${name}`))).toEqual([
    "clio_audit_old.jsonl",
  ]);
});

test("a file that fails is named with the reason, stays where it is, and is not in Clio", async () => {
  const firm = await connectedFirm({});
  const { clio, folder, quorva } = firm;
  const file = `${folder}/a.pdf`;
  const then =
    (change: () => void): Meddling =>
    (answer) => (change(), answer());
  const withVersion =
    (changes: object): Meddling =>
    (answer) => {
      const reply = answer();
      Object.assign((reply.body as any).data.latest_document_version, changes);
      return reply;
    };
  const changed = "local: file changed while it was uploaded";
  const busy = { ...clioError(429, "RateLimited"), headers: { "Retry-After": "0" } };
  const cases: [ClioRequest["step"], Meddling, string, number?][] = [
    ["create", then(() => fs.writeFileSync(file, "ABCDEFG")), changed],
    ["create", then(() => fs.truncateSync(file, 3)), changed],
    ["store", then(() => fs.appendFileSync(file, "one more page")), changed],
    ["create", () => clioError(403, "ForbiddenError"), "clio API error 403"],
    ["create", withVersion({ put_url: "http://storage.test/" }), "local: the upload address is not https"],
    ["create", withVersion({ put_headers: [{ name: "a", value: "b\r\nc: d" }] }), "local: a header"],
    ["store", () => ({ status: 403, body: "Denied" }), "clio API error 403: S3 PUT failed: Denied"],
    ["store", () => ({ status: 200 }), 'clio API error 400: {"error":{"type":"UploadNotFoundError"'],
    [
      "finalize",
      () => ({ status: 200, body: { data: { id: 1 } } }),
      "local: Clio did not confirm the upload",
    ],
    ["finalize", () => clioError(400, "UploadTimeoutError"), "clio API error 400", 4],
  ];
  for (const [n, [step, how, why, times]] of cases.entries()) {
    fs.writeFileSync(file, `text ${10 + n}`);
    meddleAt(clio, step, how, times);
    const before = clio.requests.length;
    const outcome = (await firm.upload({ "a.pdf": kSmith }))["a.pdf"];
    const mayBeThere = clio.requests.slice(before).some((request) => request.step === "finalize");
    expect(outcome).toContain(`failed: upload ${mayBeThere ? "not confirmed" : "failed"}: ${why}`);
  }
  expect(auditLog(firm).map(({ action }) => action)).toEqual(cases.map(() => "fail"));
  expect(await quorva.call("clio_previously_uploaded", { filePaths: [file] })).toEqual([null]);
  expect([inClio(clio), filesIn(folder)]).toEqual([[], ["a.pdf"]]);

  // Once less is no failure, and a Clio that is busy for long is none of the file's.
  for (const [step, reply, times] of [
    ["create", busy, 5],
    ["create", busy, 7],
    ["create", { ...busy, headers: { "Retry-After": "3600" } }, 1],
    ["create", clioError(401, "UnauthorizedError"), 2],
    ["finalize", clioError(400, "UploadTimeoutError"), 3],
  ] as const) {
    fs.writeFileSync(file, `${step} ${times}`);
    meddleAt(clio, step, () => reply, times);
    expect(await firm.upload({ "a.pdf": kSmith })).toEqual({ "a.pdf": "done" });
  }
  const told = progressOf(quorva).map(({ errorPhrase }) => errorPhrase);
  expect(told).toContainEqual({ code: "clio.busy", facts: { count: 60 } }); // In minutes.
});

test("a queue outlives a pause without network, and a file that never gets through doesn't hold it up", async () => {
  const files = Object.fromEntries(Array.from({ length: 12 }, (_, n) => [`${n}.pdf`, `page ${n}`]));
  const firm = await connectedFirm({ ...files, "odd.pdf": "odd" });
  const { clio, folder, quorva } = firm;
  let [requests, isOdd] = [0, false];
  clio.meddle = ({ step, body }, answer) => {
    ++requests;
    if (step === "create") isOdd = String(body).includes("odd");
    if (isOdd && step === "create") return { status: 502 };
    if (requests >= 8 && requests < 12) return kLost;
    return answer();
  };
  const wanted = Object.fromEntries([...Object.keys(files), "odd.pdf"].map((file) => [file, kSmith]));
  const outcomes = await firm.upload({ "odd.pdf": kSmith, ...wanted });
  expect(outcomes).toEqual({
    ...Object.fromEntries(Object.keys(files).map((file) => [file, "done"])),
    "odd.pdf": expect.stringContaining("failed: upload failed: clio API error 502"),
  });
  expect(progressOf(quorva).filter(({ status }) => status === "pending").length).toBeGreaterThan(2);
  expect(inClio(clio).sort()).toEqual(
    Object.entries(files)
      .map(([name, text]) => `57 ${name}: ${text}`)
      .sort(),
  );
  expect(filesIn(folder)).toContain("odd.pdf");
});

test("a queue waits until Clio is connected again", async () => {
  const firm = await connectedFirm({ a: "a", b: "b", c: "c" });
  const { clio, folder, quorva } = firm;
  meddleAt(clio, "create", () => kLost);
  const job = await enqueue(quorva, folder, { a: kSmith, b: kSmith, c: kSmith });
  await expect.poll(() => progressOf(quorva).at(-1)).toMatchObject({ status: "pending" });
  await quorva.call("clio_disconnect", {});
  await expect.poll(() => progressOf(quorva).at(-1)?.errorPhrase?.code).toBe("clio.not_connected");
  await firm.connect();
  expect(await outcomesOf(quorva, job)).toEqual({ a: "done", b: "done", c: "done" });
});

test("what happens to a file while it waits or is sent decides whether it goes, and whether it moves", async () => {
  const names = ["sent", "edited", "replaced", "removed", "piped", "target", "last"];
  const firm = await connectedFirm(Object.fromEntries(names.map((name) => [name, name])));
  const { clio, folder } = firm;
  const at = (name: string) => `${folder}/${name}`;
  fs.symlinkSync(at("target"), at("link"));
  fs.utimesSync(at("replaced"), 1000, 1000);
  meddleAt(clio, "finalize", (answer) => {
    write(folder, { sent: "SENT", edited: "edited again", other: "REPLACED" });
    fs.utimesSync(at("other"), 1000, 1000); // All but its inode is as before.
    fs.renameSync(at("other"), at("replaced"));
    for (const name of ["removed", "piped"]) fs.rmSync(at(name));
    execFileSync("mkfifo", [at("piped")]);
    return answer();
  });
  const queued = ["sent", "edited", "replaced", "removed", "piped", "link", "last"];
  expect(await firm.upload(Object.fromEntries(queued.map((name) => [name, kSmith])))).toEqual({
    sent: "done: file changed after it was uploaded; refusing to archive",
    edited: "failed: file changed since it was queued",
    replaced: "failed: file changed since it was queued",
    removed: "failed: upload failed: local: open file: No such file or directory",
    piped: "failed: upload failed: local: open file: Not a regular file",
    link: "done: file is a link; refusing to archive",
    last: "done",
  });
  expect(inClio(clio)).toEqual(["57 sent: sent", "57 link: target", "57 last: last"]);
  expect(filesIn(folder)).toEqual(["Quorva Uploaded/last", "edited", "link", "replaced", "sent", "target"]);
});

test("a paper that is filed while it waits goes to its matter, and not the one that has its name by now", async () => {
  const firm = await connectedFirm({ first: "first", scan: "Smith's" });
  const { clio, folder, quorva } = firm;
  const moves = [{ sourcePath: `${folder}/scan`, targetFolder: "Bills" }];
  meddleAt(clio, "create", async (answer) => {
    await quorva.call("apply_moves", { basePath: folder, moves, prompt: null });
    write(folder, { scan: "Baker's" });
    return answer();
  });
  expect(await firm.upload({ first: kSmith, scan: kSmith })).toEqual({ first: "done", scan: "done" });
  expect(inClio(clio)).toEqual(["57 first: first", "57 scan: Smith's"]);
  expect(filesIn(folder)).toEqual(["Quorva Uploaded/Bills/scan", "Quorva Uploaded/first", "scan"]);
  expect(fs.readFileSync(`${folder}/scan`, "utf8")).toBe("Baker's");
});

test("a matter gets a content once under any name, for as long as Clio has it", async () => {
  const firm = await connectedFirm({ a: "deed", b: "deed", c: "deed", d: "deed" });
  const { clio, quorva, folder } = firm;
  const tries = await Promise.allSettled(["a", "a", "b", "b"].map((file) => uploadOne(firm, file)));
  expect(tries.flatMap((tried) => ("reason" in tried ? [tried.reason] : []))).toEqual(
    Array(3).fill("already uploaded to matter 57 (delete the audit row to force re-upload)"),
  );
  const [first] = clio.documents();
  expect(
    await outcomesOf(
      quorva,
      await enqueue(quorva, folder, { [first!.name]: kBaker, c: kSmith, d: kBaker }, false),
    ),
  ).toEqual({
    [first!.name]: "skipped: already uploaded to matter 57",
    c: "skipped: already uploaded to matter 57",
    d: "done",
  });
  expect(filesIn(folder)).toEqual(["a", "b", "c", "d"]);

  first!.deleted_at = "2026-03-01T00:00:00Z";
  await uploadOne(firm, "c");
  expect(inClio(clio)).toEqual(["58 d: deed", "57 c: deed"]);
});

test("an upload counts in that firm's Clio alone, and only for as long as it is there", async () => {
  const firm = await connectedFirm({ deed: "deed" });
  const { clio, quorva, folder } = firm;
  const uploadAgain = async () =>
    outcomesOf(quorva, await enqueue(quorva, folder, { deed: kSmith }, false)).then(({ deed }) => deed);
  const knownMatter = () => quorva.call("clio_previously_uploaded", { filePaths: [`${folder}/deed`] });

  await uploadOne(firm, "deed");
  clio.documents()[0]!.deleted_at = "today"; // It was the wrong matter.
  await uploadOne(firm, "deed", kBaker);
  expect(inClio(clio)).toEqual(["58 deed: deed"]);

  clio.user = { id: 99, email: "bob@lee-law.example", name: "A colleague, who sees it" };
  await firm.connect();
  expect([await knownMatter(), await uploadAgain()]).toEqual([
    [null],
    "skipped: already uploaded to matter 58",
  ]);

  clio.user = { id: 100, email: "ann@other.example", name: "Another firm" };
  await firm.connect();
  meddleAt(clio, "document", () => clioError(404, "NotFound"));
  expect([await knownMatter(), await uploadAgain(), await knownMatter()]).toEqual([[null], "done", [kSmith]]);

  clio.user = kLawyer;
  await firm.connect();
  expect(await knownMatter()).toEqual([kBaker]);
});

test("after a finalizing without an answer, the next try first asks what became of it", async () => {
  const firm = await connectedFirm({});
  const { clio, folder } = firm;
  const [finished, unfinished] = [loseAnswer, () => kLost];
  const deleted: Meddling = (answer) => (answer(), (clio.documents().at(-1)!.deleted_at = "today"), kLost);
  // How the first try for "a" ends; the file and matter of the second; how that ends; what Clio has; new documents.
  const cases: [Meddling, string, number, string, string, number][] = [
    [finished, "a", kSmith, "done", "57 a", 1],
    [finished, "a", kBaker, "skipped: already uploaded to matter 57", "57 a", 1],
    [finished, "renamed", kSmith, "skipped: already uploaded to matter 57", "57 a", 1],
    [unfinished, "a", kSmith, "done", "57 a", 1],
    [unfinished, "a", kBaker, "done", "58 a", 2],
    [deleted, "a", kSmith, "done", "57 a", 2],
  ];
  for (const [n, [first, file, matter, outcome, kept, created]] of cases.entries()) {
    write(folder, { a: `text ${n}` });
    const before = clio.count("create");
    meddleAt(clio, "finalize", first);
    await expect(uploadOne(firm, "a")).rejects.toMatch(/^upload not confirmed: network: /);
    fs.renameSync(`${folder}/a`, `${folder}/${file}`);

    meddleAt(clio, "document", () => clioError(500, "Down"));
    expect(await firm.upload({ [file]: matter })).toEqual({ [file]: outcome });
    expect(inClio(clio).filter((document) => document.endsWith(`text ${n}`))).toEqual([`${kept}: text ${n}`]);
    expect(clio.count("create") - before).toBe(created);
  }

  // The storage has lost the bytes.
  write(folder, { a: "lost" });
  meddleAt(clio, "store", () => ({ status: 200 }));
  await expect(uploadOne(firm, "a")).rejects.toMatch(/UploadNotFoundError/);
  await uploadOne(firm, "a");
  expect(inClio(clio).at(-1)).toBe("57 a: lost");
});

test("a paused job goes on after a restart, and never under another Clio user", async () => {
  const firm = await connectedFirm({ a: "a", b: "b", c: "c" });
  const { clio, folder } = firm;
  const active = () => firm.quorva.call("clio_get_active_queue_status", {});
  const pauseFirst: Meddling = async (answer) => {
    await firm.quorva.call("clio_pause_queue", { jobId: (await active())!.job_id });
    return answer();
  };
  meddleAt(clio, "create", pauseFirst, 2);
  const jobId = await enqueue(firm.quorva, folder, { a: kSmith, b: kSmith, c: kSmith });
  await expect.poll(active).toMatchObject({ state: "paused", done: 1, pending: 2 });
  await firm.startAgain();
  await firm.quorva.call("clio_resume_queue", { jobId });
  await expect.poll(active).toMatchObject({ state: "paused", done: 2, pending: 1 });

  clio.user = { id: 99, email: "bob@other.example", name: "Bob" };
  await firm.connect();
  await firm.quorva.call("clio_resume_queue", { jobId });
  expect(await outcomesOf(firm.quorva, jobId)).toEqual({
    b: "done",
    c: "failed: queued for another Clio account",
  });
  expect((await firm.quorva.call("get_sort_history", {})).sessions).toMatchObject([{ fileCount: 2 }]);
});

test("quitting does not wait for Clio, and the next start uploads the file", async () => {
  const firm = await connectedFirm({ a: "a" });
  meddleAt(firm.clio, "store", () => new Promise(() => {}));
  const job = await enqueue(firm.quorva, firm.folder, { a: kSmith });
  await expect.poll(() => firm.clio.count("store")).toBe(1);
  expect(await firm.quorva.quit()).toBe(0);
  await firm.startAgain();
  expect(await outcomesOf(firm.quorva, job)).toEqual({ a: "done" });
  expect(inClio(firm.clio)).toEqual(["57 a: a"]);
});
