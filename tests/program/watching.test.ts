// Files arrive in a watched folder and are filed by the real program, with the system's real events.
import { execFileSync } from "node:child_process";
import * as fs from "node:fs";
import { expect, test } from "vitest";
import { write } from "./folder";
import { startQuorva } from "./quorva";
import { addSpace, filesIn, heard, moveTo, saveRule, settle, startWatching } from "./watchedFolder";

const papers = (count: number) =>
  Object.fromEntries(Array.from({ length: count }, (_, n) => [`paper ${n}.pdf`, `paper ${n}`]));

test("a saved file is filed, and after its undo it stays", async () => {
  const { folder, quorva, space, files, settled } = await startWatching({}, (folder) =>
    write(folder, { "old.pdf": "was there before" }),
  );
  write(folder, { "bill.pdf": "a bill", "photo.jpg": "no rule wants it" });
  expect(await settled()).toEqual(["Filed/bill.pdf", "old.pdf", "photo.jpg"]);
  const [notice, ...others] = heard(quorva, "watcher-automation-ran");
  expect(others).toEqual([]);
  expect(notice).toMatchObject({ spaceId: space.id, spaceName: "Inbox", filesProcessed: 1, ruleCount: 1 });

  await quorva.call("execute_undo", { sessionId: notice!.sessionId });
  expect(files()).toEqual(["bill.pdf", "old.pdf", "photo.jpg"]);
  expect(await settled()).toEqual(["bill.pdf", "old.pdf", "photo.jpg"]);
});

test("a file that two rules have moved is told with both entries, so that its undo is whole", async () => {
  const { folder, quorva, space, ruleId, settled } = await startWatching();
  const actions = [{ actionType: "RENAME", params: { pattern: "new {file.stem}" } }];
  const first = await saveRule(quorva, ["pdf"], { priority: -1, stopOnMatch: false, actions });
  await quorva.call("update_space", { space: { ...space, ruleIds: [ruleId, first] } });
  write(folder, { "a.pdf": "a" });
  expect(await settled()).toEqual(["Filed/new a.pdf"]);
  const { sessionId: last, earlierSessionIds = [] } = heard(quorva, "watcher-automation-ran")[0]!;
  for (const sessionId of [last, ...earlierSessionIds]) await quorva.call("execute_undo", { sessionId });
  expect(await settled()).toEqual(["a.pdf"]);
});

test("downloads, a resting scanner and an editor's save are each filed once, and whole", async () => {
  const { folder, quorva, settled } = await startWatching({}, (folder) =>
    write(folder, { "notes.txt": "old" }),
  );
  write(folder, { "film.pdf": "", "film.x7Qa.pdf.part": "half", "empty.pdf": "" });
  const scanner = fs.openSync(`${folder}/scan.pdf`, "w");
  fs.writeSync(scanner, "page 1");
  const upload = fs.openSync(`${folder}/.upload`, "w");
  fs.writeSync(upload, "up");
  fs.linkSync(`${folder}/.upload`, `${folder}/sftp.pdf`); // No close will follow under this name.
  fs.renameSync(`${folder}/notes.txt`, `${folder}/notes.txt~`);
  write(folder, { "notes.txt": "new" });
  await settled();
  expect((await settled()).filter((file) => file.startsWith("Filed"))).toEqual([
    "Filed/empty.pdf",
    "Filed/notes.txt",
  ]);

  fs.writeSync(scanner, ", page 2");
  for (const file of [scanner, upload]) fs.closeSync(file);
  fs.appendFileSync(`${folder}/film.x7Qa.pdf.part`, " and half");
  fs.renameSync(`${folder}/film.x7Qa.pdf.part`, `${folder}/film.pdf`);
  await expect.poll(() => heard(quorva, "watcher-automation-ran")).toHaveLength(5);
  const filed = (await settled()).map((file) => `${file}: ${fs.readFileSync(`${folder}/${file}`)}`);
  expect(filed).toEqual([
    ".upload: up",
    "Filed/empty.pdf: ",
    "Filed/film.pdf: half and half",
    "Filed/notes.txt: new",
    "Filed/scan.pdf: page 1, page 2",
    "Filed/sftp.pdf: up",
    "notes.txt~: old",
  ]);
  expect(heard(quorva, "watcher-automation-ran")).toHaveLength(5);
});

test("what the person has placed stays; a new name and a second file of the same time are new", async () => {
  const { home, folder, quorva, settled } = await startWatching({}, (folder) =>
    write(folder, { "Mine/keep.pdf": "keep", "a.jpg": "renamed", "restored.pdf": "restored" }),
  );
  const scan = (text: string) => {
    write(home, { "scan.pdf": text });
    fs.utimesSync(`${home}/scan.pdf`, 1_700_000_000, 1_700_000_000);
    fs.renameSync(`${home}/scan.pdf`, `${folder}/scan.pdf`);
  };
  await settled(); // Subfolders get their watches a moment later. Before that, a move out of one is an arrival.
  scan("first");
  write(folder, { "back.pdf": "back", "Mine/below.pdf": "below" });
  fs.renameSync(`${folder}/Mine/keep.pdf`, `${folder}/keep.pdf`);
  fs.renameSync(`${folder}/a.jpg`, `${folder}/a.pdf`);
  fs.chmodSync(`${folder}/restored.pdf`, 0o600);
  await settled();
  fs.renameSync(`${folder}/Filed/back.pdf`, `${home}/back.pdf`);
  fs.renameSync(`${home}/back.pdf`, `${folder}/back.pdf`);
  scan("other");
  expect(await settled()).toEqual([
    ...["Filed/a.pdf", "Filed/scan (1).pdf", "Filed/scan.pdf"],
    ...["Mine/below.pdf", "back.pdf", "keep.pdf", "restored.pdf"],
  ]);
  expect(heard(quorva, "watcher-automation-failed")).toEqual([]);
});

test("with subfolders on, only what a run of the rules would list is filed", async () => {
  const { home, folder, quorva, settled } = await startWatching();
  await quorva.call("save_setting", { key: "automation_include_subfolders", value: "true" });
  const staying = [
    "1/2/3/4/5/6/7/8/9/10/x.pdf",
    "Photos.photoslibrary/x.pdf",
    "Quorva Uploaded/2027-01-01/x.pdf",
    "_Duplicates/x.pdf",
    ".cache/x.pdf",
  ];
  staying.push("code/docs/x.pdf", "code/.git/HEAD", "node_modules/x.pdf", "#x.txt#", "~$x.txt");
  write(folder, Object.fromEntries(staying.map((file) => [file, file])));
  write(home, { "project/plan.pdf": "plan", "target.pdf": "target" });
  fs.renameSync(`${home}/project`, `${folder}/project`);
  fs.symlinkSync(`${home}/target.pdf`, `${folder}/link.pdf`);
  execFileSync("mkfifo", [`${folder}/pipe.pdf`]);
  write(folder, { "1/2/3/4/5/6/7/8/9/deep.pdf": "deep" });

  await expect.poll(() => heard(quorva, "watcher-automation-ran")).toHaveLength(1);
  expect(await settled()).toEqual([...staying, "Filed/deep.pdf", "link.pdf", "project/plan.pdf"].sort());
  expect(heard(quorva, "watcher-automation-failed")).toEqual([]);
});

test("a file that cannot be filed is told, and holds up no other", async () => {
  const { folder, quorva } = await startWatching();
  const notText = Buffer.concat([Buffer.from(`${folder}/caf`), Buffer.from([0xe9]), Buffer.from(".pdf")]);
  fs.writeFileSync(notText, "latin");
  write(folder, { "next.pdf": "next" });
  await settle(quorva, folder);
  expect([fs.existsSync(notText), fs.existsSync(`${folder}/Filed/next.pdf`)]).toEqual([true, true]);
  expect(heard(quorva, "watcher-automation-failed")).toMatchObject([
    { fileName: "caf\uFFFD.pdf", error: expect.stringMatching(/\w/) },
  ]);
});

test("a file that another program keeps bringing back is left alone the fourth time", async () => {
  const { folder, quorva, settled } = await startWatching();
  for (let round = 1; round <= 4; ++round) {
    write(folder, { "synced.pdf": "always the same" });
    expect((await settled()).includes("synced.pdf")).toBe(round === 4);
  }
  expect(heard(quorva, "watcher-automation-loop-stopped")).toMatchObject([
    { fileName: "synced.pdf", passes: 3 },
  ]);
});

test("of two nested Spaces both run their rules", async () => {
  const { folder, quorva } = await startWatching();
  await quorva.call("save_setting", { key: "automation_include_subfolders", value: "true" });
  fs.mkdirSync(`${folder}/Inner`);
  const ruleIds = [await saveRule(quorva, ["jpg"], { actions: [moveTo("Photos")] })];
  await addSpace(quorva, `${folder}/Inner`, { ruleIds });
  write(folder, { "Inner/a.jpg": "photo", "Inner/b.pdf": "paper" });
  await expect.poll(() => filesIn(folder)).toEqual(["Filed/b.pdf", "Inner/Photos/a.jpg"]);
});

test("thousands of files at once are all filed, while commands are answered", async () => {
  const { folder, quorva, status } = await startWatching();
  write(folder, papers(2000));
  await expect.poll(() => heard(quorva, "watcher-automation-ran").length).toBeGreaterThan(0);
  expect((await status()).queue_depth).toBeGreaterThan(0);
  await expect.poll(() => heard(quorva, "watcher-automation-ran").length, { timeout: 280_000 }).toBe(2000);
  expect(fs.readdirSync(folder)).toEqual(["Filed"]);
  expect(await status()).toMatchObject({ active_spaces: 1, events_dropped_since_launch: 0 });
});

test("during a burst a person's undo and run go first, and the backup of an earlier run stays", async () => {
  const { folder, quorva, ruleId } = await startWatching({}, (folder) => write(folder, { "old.pdf": "old" }));
  const runRules = () =>
    quorva.call("execute_rules", { ruleIds: [ruleId], filePaths: [`${folder}/old.pdf`], rootPath: folder });
  const byHand = async () => (await runRules()).results[0]!.sessionId;
  const first = await byHand();

  write(folder, papers(1500));
  await expect.poll(() => heard(quorva, "watcher-automation-ran").length).toBeGreaterThan(20);
  let sessionId = first;
  for (let round = 0; round < 3; ++round) {
    expect(await quorva.call("execute_undo", { sessionId })).toMatchObject({ filesRestored: 1 });
    const filed = heard(quorva, "watcher-automation-ran").length;
    await expect.poll(() => heard(quorva, "watcher-automation-ran").length).toBeGreaterThan(filed);
    sessionId = await byHand();
  }
  const { backups } = await quorva.call("list_backups", {});
  expect(backups.map(({ session_id }) => session_id)).toContain(first);
  expect(backups.length).toBeLessThan(20);
});

test("a pause stops all filing at once, and then goes on with what waited", async () => {
  const { folder, quorva, space, files, settled, status } = await startWatching();
  write(folder, papers(400));
  await expect.poll(() => heard(quorva, "watcher-automation-ran").length).toBeGreaterThan(0);
  await quorva.call("pause_space", { spaceId: space.id });
  write(folder, { "paused.pdf": "paused" });
  const atPause = files();
  expect(atPause.filter((file) => file.startsWith("paper")).length).toBeGreaterThan(0);
  expect(await status()).toMatchObject({ active_spaces: 0, queue_depth: 0 });
  await new Promise((resolve) => setTimeout(resolve, 3_000)); // Longer than a file has to be quiet.
  expect(files()).toEqual(atPause);

  await quorva.call("resume_space", { spaceId: space.id });
  expect((await settled()).filter((file) => !file.startsWith("Filed/"))).toEqual(["paused.pdf"]);
  expect(heard(quorva, "watcher-automation-failed")).toEqual([]);
});

test("what waited at a pause or an exit is filed when the program is back", async () => {
  const { home, folder, quorva, space } = await startWatching();
  write(folder, papers(300));
  await expect.poll(() => heard(quorva, "watcher-automation-ran").length).toBeGreaterThan(0);
  await quorva.call("pause_space", { spaceId: space.id });
  await quorva.kill();

  write(folder, { "closed.pdf": "came while it was closed" });
  const paused = await startQuorva(home);
  const waiting = fs.readdirSync(folder);
  expect(waiting.length).toBeGreaterThan(2);
  await paused.call("resume_space", { spaceId: space.id });
  await expect.poll(() => heard(paused, "watcher-automation-ran").length).toBeGreaterThan(0);
  expect(await paused.quit()).toBe(0);

  await settle(await startQuorva(home), folder);
  expect(fs.readdirSync(folder)).toEqual(["Filed", "closed.pdf"]);
});

test("a burst goes on after a kill, without what came meanwhile or was put back", async () => {
  const { home, folder, quorva } = await startWatching({}, (folder) => write(folder, { "old.pdf": "old" }));
  write(folder, papers(200));
  await expect.poll(() => heard(quorva, "watcher-automation-ran").length).toBeGreaterThan(10);
  const { sessionId } = heard(quorva, "watcher-automation-ran")[0]!;
  const { filesRestored } = await quorva.call("execute_undo", { sessionId });
  await quorva.kill();

  const filed = () => filesIn(folder).filter((file) => file.startsWith("Filed/")).length;
  const atKill = filed();
  write(folder, { "closed.pdf": "came while it was closed" });
  const again = await startQuorva(home);
  await settle(again, folder);
  const early = () => again.call("get_early_filing", {}); // For a window that opens only now.
  expect(await early()).toMatchObject([{ fileCount: filed() - atKill }]);
  expect(await early()).toEqual([]);
  const [papersLeft, others] = [true, false].map((isPaper) =>
    fs.readdirSync(folder).filter((name) => name.startsWith("paper") === isPaper),
  );
  expect(others).toEqual(["Filed", "closed.pdf", "old.pdf"]);
  expect(papersLeft).toHaveLength(filesRestored);
});

test("a burst is one entry, which its notice names whole, until somebody undoes it", async () => {
  const { folder, quorva, settled } = await startWatching();
  const sorts = async () =>
    (await quorva.call("get_sort_history", {})).sessions.filter((run) => run.sessionType === "sort");
  write(folder, papers(30));
  await settled();
  write(folder, { "one more.pdf": "one more" });
  await settled();
  expect((await sorts()).map((run) => run.fileCount)).toEqual([31]);
  const { sessionId, fileCount, earlierSessionIds } = heard(quorva, "watcher-automation-ran").at(-1)!;
  expect([fileCount, earlierSessionIds]).toEqual([31, undefined]);

  expect(await quorva.call("execute_undo", { sessionId })).toMatchObject({ filesRestored: 31 });
  write(folder, { "after.pdf": "after" });
  const files = await settled();
  expect(files.filter((file) => file.startsWith("Filed/"))).toEqual(["Filed/after.pdf"]);
  expect((await sorts()).map((run) => [run.fileCount, run.status])).toEqual([
    [1, "completed"],
    [31, "undone"],
  ]);
});

test("an undo takes back what its check has told, though more files come meanwhile", async () => {
  const { folder, quorva } = await startWatching();
  const ran = () => heard(quorva, "watcher-automation-ran");
  const moreAreFiled = async () => {
    const filed = ran().length;
    await expect.poll(() => ran().length).toBeGreaterThan(filed + 20);
  };
  write(folder, papers(500));
  for (let round = 0; round < 3; ++round) {
    await moreAreFiled();
    const { sessionId } = ran().at(-1)!;
    const { operations, canProceed } = await quorva.call("preflight_undo", { sessionId });
    expect(canProceed).toBe(true);
    await moreAreFiled();
    const { filesRestored } = await quorva.call("execute_undo", { sessionId });
    expect(filesRestored).toBe(operations.length);
  }
  await moreAreFiled();
  const { filesReady, checkedAt } = await quorva.call("preview_restore_everything", {});
  await moreAreFiled();
  const { filesRestored } = await quorva.call("restore_everything", { checkedAt });
  expect(filesRestored).toBe(filesReady);
});

test("a new download under the name of a file that was just put back is filed", async () => {
  const { folder, quorva, settled } = await startWatching();
  write(folder, { "bill.pdf": "March" });
  await settled();
  await quorva.call("execute_undo", { sessionId: heard(quorva, "watcher-automation-ran")[0]!.sessionId });
  fs.rmSync(`${folder}/bill.pdf`);
  write(folder, { "bill.pdf": "April, and longer" });
  expect(await settled()).toEqual(["Filed/bill.pdf"]);
});

test("a new folder counts at once, and is watched again after a restart", async () => {
  const { home, folder, quorva, space } = await startWatching();
  const other = `${home}/Other`;
  fs.mkdirSync(other);
  await quorva.call("update_space", { space: { ...space, folderPath: other } });
  write(home, { "Inbox/a.pdf": "a", "Other/b.pdf": "b" });
  await settle(quorva, other);
  await quorva.kill();

  write(other, { "closed.pdf": "came while it was closed" });
  const again = await startQuorva(home);
  write(other, { "c.pdf": "c" });
  await settle(again, other);
  expect([filesIn(folder), filesIn(other)]).toEqual([
    ["a.pdf"],
    ["Filed/b.pdf", "Filed/c.pdf", "closed.pdf"],
  ]);
});

test("a share whose server is gone holds up neither the start nor a pause", async () => {
  const { home, quorva, space, folder } = await startWatching();
  const share = `${home}/Share`;
  fs.mkdirSync(share);
  const away = await addSpace(quorva, share, { ruleIds: space.ruleIds });
  await quorva.kill();

  write(home, { silent: "" });
  const again = await startQuorva(home, { slowDisk: true });
  const status = () => again.call("get_watcher_status", {});
  const unwatched = { [away.id]: expect.stringContaining("its drive does not answer") };
  expect(await status()).toMatchObject({ active_spaces: 1, unwatched });
  await again.call("pause_space", { spaceId: away.id });
  await again.call("resume_space", { spaceId: away.id });
  expect(await status()).toMatchObject({ unwatched });
  write(home, { "Inbox/a.pdf": "a" });
  await settle(again, folder);
  expect(filesIn(folder)).toEqual(["Filed/a.pdf"]);

  fs.rmSync(`${home}/silent`);
  await expect.poll(async () => (await status()).active_spaces).toBe(2);
  write(share, { "b.pdf": "b" });
  await settle(again, share);
  expect(filesIn(share)).toEqual(["Filed/b.pdf"]);
});

test("a folder in the trash is not watched, and is again when it is back", async () => {
  const { home, folder, quorva, space, settled, status } = await startWatching();
  fs.renameSync(folder, `${home}/Trash`);
  await expect.poll(() => heard(quorva, "watcher-status-changed")).toHaveLength(1);
  expect(await status()).toMatchObject({
    active_spaces: 0,
    unwatched: { [space.id]: expect.stringContaining(`Failed to watch ${folder}: `) },
  });

  write(home, { "Trash/meanwhile.pdf": "meanwhile" });
  fs.renameSync(`${home}/Trash`, folder);
  await expect.poll(() => heard(quorva, "watcher-status-changed")).toHaveLength(2);
  expect(await status()).not.toHaveProperty("unwatched");
  write(folder, { "after.pdf": "after" });
  expect(await settled()).toEqual(["Filed/after.pdf", "meanwhile.pdf"]);
});

// With namespaces of its own the program has drives and limits that touch nobody else.
const kApart = ["unshare", "--user", "--map-root-user", "--mount"];
const mayBeApart = (() => {
  try {
    return Boolean(execFileSync(kApart[0]!, [...kApart.slice(1), "echo", "yes"], { stdio: "pipe" }));
  } catch {
    return false;
  }
})();
const beside = (pid: number, command: string) =>
  execFileSync("nsenter", [
    `--target=${pid}`,
    "--user",
    "--mount",
    "--preserve-credentials",
    "sh",
    "-c",
    command,
  ]);

test.runIf(mayBeApart)(
  "a drive that is pulled shows as not watched, and is watched when it returns",
  async () => {
    const { folder, quorva, space, status } = await startWatching({ within: kApart });
    await quorva.call("pause_space", { spaceId: space.id });
    beside(quorva.pid, `mount -t tmpfs drive ${folder}`);
    await quorva.call("resume_space", { spaceId: space.id });

    beside(quorva.pid, `umount ${folder}`); // An empty folder stays behind.
    await expect.poll(async () => (await status()).unwatched?.[space.id]).toContain("drive is not connected");
    beside(quorva.pid, `mount -t tmpfs drive ${folder}`);
    await expect.poll(async () => (await status()).active_spaces).toBe(1);
    const drive = `/proc/${quorva.pid}/root${folder}`;
    write(drive, { "a.pdf": "a" });
    await expect.poll(() => filesIn(drive)).toEqual(["Filed/a.pdf"]);
  },
);

test.runIf(mayBeApart)("what waits when its drive is pulled is filed when that is back", async () => {
  const { home, folder, quorva, space, status } = await startWatching({ within: kApart });
  await quorva.call("pause_space", { spaceId: space.id });
  fs.mkdirSync(`${home}/drive`);
  beside(quorva.pid, `mount -t tmpfs drive ${home}/drive && mount --bind ${home}/drive ${folder}`);
  await quorva.call("resume_space", { spaceId: space.id });
  const drive = `/proc/${quorva.pid}/root${home}/drive`;
  write(drive, papers(300));
  await expect.poll(() => heard(quorva, "watcher-automation-ran").length).toBeGreaterThan(0);
  beside(quorva.pid, `umount --lazy ${folder}`); // No event tells of it as long as somebody uses the drive.
  await new Promise((resolve) => setTimeout(resolve, 1_000));
  expect(fs.readdirSync(drive).length).toBeGreaterThan(1);

  beside(quorva.pid, `mount --bind ${home}/drive ${folder}`);
  await expect.poll(() => fs.readdirSync(drive)).toEqual(["Filed"]);
  expect(await status()).toMatchObject({ active_spaces: 1 });
});

test.runIf(mayBeApart)("a start without the drive leaves alone what lands in its empty folder", async () => {
  const { home, folder, quorva, space } = await startWatching({ within: kApart });
  await quorva.call("pause_space", { spaceId: space.id });
  beside(quorva.pid, `mount -t tmpfs drive ${folder}`);
  await quorva.call("resume_space", { spaceId: space.id });
  await quorva.kill();

  const again = await startQuorva(home, { within: kApart }); // Its drives are those of this test.
  const status = () => again.call("get_watcher_status", {});
  const unwatched = { [space.id]: expect.stringContaining("drive is not connected") };
  expect(await status()).toMatchObject({ active_spaces: 0, unwatched });
  await again.call("pause_space", { spaceId: space.id });
  await again.call("resume_space", { spaceId: space.id });
  expect(await status()).toMatchObject({ active_spaces: 0, unwatched });

  beside(again.pid, `mount -t tmpfs drive ${folder}`);
  await expect.poll(async () => (await status()).active_spaces).toBe(1);
  await again.call("delete_space", { spaceId: space.id });
  beside(again.pid, `umount ${folder}`);
  await addSpace(again, folder, {}); // Whoever chooses the folder as it is now means that one.
  expect(await status()).toMatchObject({ active_spaces: 1 });
});

test.runIf(mayBeApart)(
  "at the limit of watches the reason is told, and what is watched goes on",
  async () => {
    const { folder, quorva, space, settled, status } = await startWatching({ within: kApart });
    const allow = (watches: number) =>
      beside(quorva.pid, `echo ${watches} > /proc/sys/user/max_inotify_watches`);
    allow(2);
    fs.mkdirSync(`${folder}/a/b/c`, { recursive: true });
    await expect
      .poll(async () => (await status()).unwatched?.[space.id])
      .toContain("fs.inotify.max_user_watches");
    write(folder, { "top.pdf": "top" });
    expect(await settled()).toEqual(["Filed/top.pdf"]);

    allow(100);
    await quorva.call("resume_space", { spaceId: space.id });
    await settled();
    expect(await status()).not.toHaveProperty("unwatched");
  },
);

test("a rule that is run by hand makes no missing watched folder anew", async () => {
  const { quorva, home, folder } = await startWatching();
  const documents = `${home}/Documents`;
  fs.mkdirSync(documents);
  await addSpace(quorva, documents, {});
  const ruleId = await saveRule(quorva, ["md"], { actions: [moveTo(`${documents}/Bills`)] });
  fs.renameSync(documents, `${home}/Papers`);
  write(folder, { "bill.md": "bill" });
  const run = () => quorva.call("execute_rules", { ruleIds: [ruleId], filePaths: [`${folder}/bill.md`] });
  expect((await run()).filesFailed).toBe(1);
  expect(fs.existsSync(documents)).toBe(false);
  fs.renameSync(`${home}/Papers`, documents);
  expect((await run()).filesProcessed).toBe(1);
  expect(filesIn(documents)).toEqual(["Bills/bill.md"]);
});
