// The chat in simple mode, against a core that answers as each test needs it.
import { cleanup, render } from "@testing-library/svelte";
import { tick } from "svelte";
import { beforeEach, describe, expect, onTestFinished, test, vi } from "vitest";
import { runAgent } from "../../../../ui/chat/agent/agent";
import { kDefaultPrompt } from "../../../../ui/plan/sortPrompt";
import { ChatHomeEngine } from "../../../../ui/chat/engine/engine.svelte";
import { readStored } from "../../../../ui/chat/engine/storage";
import type { HistoryEntry, PlanChange, SortingPlan } from "../../../../ui/generated/commands";
import type { Agent } from "../../../../ui/chat/model/agent";
import {
  cardOf,
  type AskedMove,
  type BlockKind,
  type CardState,
  type ChatBlock,
} from "../../../../ui/chat/model/blocks";
import { blocksOf, readyCards } from "../../../../ui/chat/model/conversation";
import { ChatSortSkill } from "../../../../ui/chat/plans/skill";
import { kTimeToSee } from "../../../../ui/components/MoveButton.svelte";
import PlanCard from "../../../../ui/pages/home/cards/PlanCard.svelte";
import RenameCard from "../../../../ui/pages/home/cards/RenameCard.svelte";
import UndoListCard from "../../../../ui/pages/home/cards/UndoListCard.svelte";
import type { Sender } from "../../../../ui/pages/home/context/sender.svelte";
import { folderOf, nameOf } from "../../../../ui/lib/paths";
import { ai } from "../../../../ui/state/ai.svelte";
import type { Locale } from "../../../../ui/text/form/locales";
import { setLocale } from "../../../../ui/text/language.svelte";
import { loadSpaces } from "../../../../ui/spaces/spaces.svelte";
import { loseAnswer, refuse, startCore } from "../../core";
import { space, spaceCommands } from "../../spaces/space";

vi.mock("../../../../ui/account/account.svelte", () => ({
  auth: { token: "t", email: "ann@example.com" },
  requireSignIn() {},
}));

const folder = "/home/ann/Work";
const files = ["a.txt", "b.txt"].map((name) => ({
  name,
  path: `${folder}/${name}`,
  extension: ".txt",
  size: 1,
}));
const walk_errors = { count: 0, samples: [] };
const never = () => new Promise(() => {});
const fails = (error: string) => () => Promise.reject(error);
const planInto = (targetFolder: string) => ({
  newFolders: [],
  sortingPlan: files.map(({ name, path }) => ({ file: name, sourcePath: path, targetFolder })),
});
const changeTo = (change: Partial<PlanChange>): PlanChange => ({
  sortingPlan: [],
  leftInPlace: [],
  refused: [],
  message: null,
  undo: false,
  newPlan: null,
  untold: 0,
  ...change,
});

const usual = {
  "plugin:path|resolve_directory": () => "/home/ann",
  select_directory: () => folder,
  get_llm_settings: () => ({ strategy: "ollama" }),
  get_files_for_sorting: () => ({ files, walk_errors }),
  find_companions: () => [],
  get_file_content_signals: () => [],
  validate_sort_prompt: () => ({ valid: true }),
  analyze_sort_settings: () => ({ content_depth: {} }),
  preview_sort: () => planInto("Notes"),
  iterate_sort: () => changeTo({ newPlan: "By year" }),
  preflight_sort_backup: () => ({ willBackUp: true }),
  cancel_sort_task() {},
};

function start(commands: Parameters<typeof startCore>[0] = {}, agent?: Agent) {
  const { find_file_moves: find, ...others } = commands;
  const find_file_moves = (args: never) => {
    const { matches } = (find?.(args) ?? { matches: [] }) as { matches: { currentPath: string }[] };
    return { matches: matches.map((move) => ({ targetPath: move.currentPath, ...move })) }; // Untouched since.
  };
  const { calls, send } = startCore({ ...usual, ...others, ...(find && { find_file_moves }) });
  const chat = new ChatHomeEngine(agent && (async () => agent));
  const count = (name: string) => calls.filter(({ command }) => command === name).length;
  const last = <Kind extends BlockKind>(kind: Kind) =>
    [...blocksOf(chat.active!)].find((block) => block.kind === kind) as Extract<ChatBlock, { kind: Kind }>;
  const said = () => JSON.stringify(chat.active!.messages);
  return { chat, send, count, last, said };
}

const until = (holds: () => unknown) => vi.waitUntil(holds, { timeout: 200_000 });
const kSort = `sort ${folder} by topic`;

beforeEach(() => {
  dispatchEvent(new Event("pagehide")); // What the test before has yet to store isn't for this one.
  localStorage.clear();
});

test("a slip of the keys makes no folder and no lost file", async () => {
  const { chat, last, said } = start();
  await chat.send("ugh my downlods is a mess can u sort it by type pls");
  expect(said()).not.toContain("find a folder");
  expect(last("plan").plan.folder.path).toBe(folder);
  await chat.send("find duplciates there");
  expect(said()).not.toContain("duplciates”");
});

test("words confirm no folder, and the picker confirms the chosen one with what lies in it", async () => {
  const { chat, count } = start({ browse_directory: () => [] });
  const pickers = [];
  for (const message of [kSort, kSort, `sort ${folder}/Scans by year`, "sort /home/ann/work"]) {
    await chat.send(message);
    pickers.push(count("select_directory"));
  }
  expect(pickers).toEqual([1, 1, 1, 2]);
  expect(chat.active!.confirmed).toEqual([folder]);
});

test("what is half typed stays in its conversation, and goes along into a new one", async () => {
  const { chat } = start();
  const sending = chat.send(kSort);
  chat.draft = "and then ";
  await sending;
  const { id } = chat.active!;
  expect(chat.draft).toBe("and then ");
  chat.newChat();
  expect(chat.draft).toBe("");
  chat.draft = "find ";
  chat.open(id);
  expect(chat.draft).toBe("and then ");
  chat.newChat();
  expect(chat.draft).toBe("find ");
});

// Answers all that the model is asked.
function letModelSay(...replies: (string | [tool: string, given: object])[]) {
  const asked: string[] = [];
  vi.stubGlobal("fetch", async (_: unknown, { body }: { body: string }) => {
    asked.push(body);
    const reply = replies.shift();
    if (!Array.isArray(reply)) return Response.json({ message: { role: "assistant", content: reply } });
    const [name, given] = reply;
    const call = { id: "1", type: "function", function: { name, arguments: JSON.stringify(given) } };
    return Response.json({ message: { role: "assistant", tool_calls: [call] } });
  });
  onTestFinished(() => void vi.unstubAllGlobals());
  return asked;
}

test.each([
  ["what takes up the most space?", false],
  ["how large is my folder Diary?", true],
])("after %j a missing folder that the model tries is named: %s", async (question, isNamed) => {
  const commands = {
    get_llm_settings: () => ({ strategy: "cloud" }),
    browse_directory: () => refuse("gone", "folder.gone"),
  };
  const asked = letModelSay(["list_folder", { path: "~/Diary" }], "Ask me.");
  const { chat, count, said } = start(commands, runAgent);
  await chat.send(question);
  expect([asked.length, count("select_directory")]).toEqual([2, 0]);
  expect(said().includes("didn’t find a folder")).toBe(isNamed);
});

const finds = (...paths: string[]) => ({
  get_llm_settings: () => ({ strategy: "cloud" }),
  "plugin:path|resolve_directory": ({ directory }: { directory: string }) =>
    directory === "downloads" ? "/home/ann/Downloads" : "/home/ann",
  typeahead_search: () => paths.map((filePath) => ({ filePath })),
  find_file_moves: () => ({ matches: [] }),
  get_file_metadata: () => ({ modifiedAt: "1772625600" }),
});

test.each([
  ["It is in bill 2026.pdf, or in “Rent.pdf”.", ["bill 2026.pdf", "rent.pdf"]],
  ["I can’t read that.", ["2026.pdf", "rent.pdf", "bill 2026.pdf"]],
])(
  "the answer %j shows %j of what was found, each once, beside what only the person may see",
  async (answer, shown) => {
    const open = ["2026.pdf", "rent.pdf", "bill 2026.pdf"].map((name) => `/home/ann/Downloads/${name}`);
    const find: [string, object] = ["find_moved_file", { name: "rent" }];
    const asked = letModelSay(find, find, answer);
    const { chat } = start(finds(...open, "/home/ann/Diary/rent.txt"), runAgent);
    await chat.send("what do I pay for the flat?");
    const found = [...blocksOf(chat.active!)].flatMap((block) =>
      block.kind === "files" ? [block.files] : [],
    );
    expect(found.map((files) => files.map(({ name }) => name))).toEqual([shown, ["rent.txt"]]);
    expect(asked[1]).toContain("2026-03-04");
    expect(asked.join()).not.toContain("Diary");
  },
);

test("a model that gets the first of many files hears that there are more", async () => {
  const asked = letModelSay(["find_moved_file", { name: "statement" }], "Some.");
  const months = Array.from({ length: 12 }, (_, month) => `/home/ann/Downloads/statement ${month + 1}.pdf`);
  await start(finds(...months), runAgent).chat.send("is there a statement for every month?");
  expect(asked[1]).toContain("first of more files");
});

test.each([
  ["put what is about the rent together", {}, "/home/ann/Diary"],
  ["put what is about the rent together", { path: "~/Pictures" }, "/home/ann/Diary"],
  ["put what is about the rent into my pictures", { path: "~/Pictures" }, "/home/ann/Pictures"],
])("after %j and a search the window for %j opens at %s", async (wish, given, begin) => {
  const asked = letModelSay(["find_moved_file", { name: "rent" }], ["confirm_folder", given], "Thanks.");
  const starts: unknown[] = [];
  const select_directory = ({ defaultPath }: { defaultPath: string }) => (starts.push(defaultPath), folder);
  const browse_directory = () => [];
  const commands = { ...finds("/home/ann/Diary/rent.txt"), select_directory, browse_directory };
  const { chat, said } = start(commands, runAgent);
  await chat.send(wish);
  expect(starts).toEqual([begin]);
  expect(said()).toContain(`I started it at ${nameOf(begin)}`);
  expect(asked[2]).toContain("Work");
  expect(asked.join()).not.toContain("Diary"); // The model hears only what is chosen there.
});

test("of files that share their day the model hears the time, too", async () => {
  const entry = (name: string, modified: string) => ({ name, path: `/home/ann/Diary/${name}`, modified });
  const scans = [
    entry("scan a.pdf", "2026-03-04T12:05:33+00:00"),
    entry("scan b.pdf", "2026-03-04T12:04:10+00:00"),
    entry("letter.pdf", "2025-01-20T12:00:00+00:00"),
  ];
  const asked = letModelSay(["list_folder", { path: "~/Diary" }], "Done.");
  const commands = { ...finds(), browse_directory: () => scans, select_directory: () => "/home/ann/Diary" };
  const { chat } = start(commands, runAgent);
  await chat.send("number the scans in Diary in the order I made them");
  const times = [...asked[1]!.matchAll(/modified[\\":]+([-\d]+(?: [\d:]+)?)/g)].map(([, time]) => time);
  expect(times).toEqual([
    "2025-01-20",
    expect.stringMatching(/ \d\d:05:33$/),
    expect.stringMatching(/ \d\d:04:10$/),
  ]);
});

test("a model that writes a folder's name in other letters means the one that is there", async () => {
  const [work, own] = ["/home/ann/Work", "/home/ann/Work/Étienne"];
  const inner = { name: nameOf(own), path: own, isDirectory: true };
  const folders: Record<string, object[]> = { [work]: [inner], [own]: [] };
  const browse_directory = ({ path }: { path: string }) => folders[path] ?? refuse("gone", "folder.gone");
  const starts: unknown[] = [];
  const select_directory = ({ defaultPath }: { defaultPath: string }) => void starts.push(defaultPath);
  letModelSay(["list_folder", { path: "~/Work/etienne" }], "Thanks.");
  await start({ ...finds(), browse_directory, select_directory }, runAgent).chat.send("what is in etienne?");
  expect(starts).toEqual([own]);
});

test("after a picker was closed no other opens for that message, but for the next", async () => {
  const asksTwice: Agent = async ({ turn, folders }) => {
    for (const path of [folder, "/home/ann/Diary"]) await folders.confirm(turn, path);
    return { outcome: "answered" };
  };
  const commands = { select_directory: () => null, get_llm_settings: () => ({ strategy: "cloud" }) };
  const { chat, count } = start(commands, asksTwice);
  await chat.send("Look around");
  expect(count("select_directory")).toBe(1);
  await chat.send("Look again");
  expect(count("select_directory")).toBe(2);
  expect(chat.active!.confirmed ?? []).toEqual([]);
});

test.each([
  "select_directory",
  "get_files_for_sorting",
  "validate_sort_prompt",
  "analyze_sort_settings",
  "preview_sort",
])("Stop ends the turn while %s does not answer", async (command) => {
  const { chat, count, last, said } = start({ [command]: never });
  const turn = chat.send(kSort);
  await until(() => count(command));
  chat.stop();
  await turn;
  expect([chat.busy, last("plan"), last("error")]).toEqual([false, undefined, undefined]);
  expect(said()).not.toContain('"running"');
});

test("a kill in the midst of an apply leaves a card that points to Activity", async () => {
  let afterKill: ChatBlock[] | undefined;
  const { chat, last } = start({
    apply_sort() {
      afterKill = [...blocksOf(readStored().conversations[0]!)];
      return never();
    },
  });
  await chat.send(kSort);
  chat.flush();
  void chat.act({ type: "plan.apply", blockId: last("plan").id });
  await until(() => afterKill);
  expect(afterKill!.find(({ kind }) => kind === "plan")).toMatchObject({
    plan: { status: "failed", mayHaveMoved: true, error: expect.stringContaining("Activity") },
  });
});

test("after a kill while the folder picker is open the chat says so, and the next answer knows the wish", async () => {
  const { chat, count } = start({ select_directory: never });
  void chat.send(kSort);
  await until(() => count("select_directory"));
  chat.flush();

  const heard: unknown[] = [];
  const remembers: Agent = async ({ turn }) => {
    heard.push(...turn.conversation.agentLog!);
    return { outcome: "answered" };
  };
  const next = start({ get_llm_settings: () => ({ strategy: "cloud" }) }, remembers);
  expect(next.last("text").text).toContain("Quorva was closed");
  await next.chat.send("again, please");
  expect(heard).toMatchObject([{ content: kSort }, { content: expect.stringContaining("was closed") }]);
  next.chat.flush();
  start(); // What was answered isn't told as cut off.
  const notes = [...blocksOf(readStored().conversations[0]!)].filter(({ kind }) => kind === "text");
  expect(JSON.stringify(notes).match(/Quorva was closed/g)).toHaveLength(1);
});

test("after a kill while files moved nobody is asked to send the message again", async () => {
  let isMoving = false;
  const moves: Agent = async ({ turn }) => {
    turn.noteMoving(folder);
    isMoving = true;
    return never() as never;
  };
  const { chat } = start({ get_llm_settings: () => ({ strategy: "cloud" }) }, moves);
  void chat.send("Look around");
  await until(() => isMoving);
  expect(start().said()).not.toContain("Quorva was closed");
});

test.each<[string, Partial<HistoryEntry>, RegExp]>([
  ["was cut off", { wasCutOff: true, fileCount: 1 }, /some stayed.*Left where they are\s*1/s],
  ["has ended", {}, /Your files are in their new folders/],
  ["was put back", { status: "undone", opsRestored: 2 }, /Everything is back/],
])(
  "after a kill the card of a run that %s says so, also when nobody had stored its state",
  async (_, end, words) => {
    for (const isStored of [true, false]) {
      localStorage.clear();
      let isMoving = false;
      const { chat, last } = start({ apply_sort: () => ((isMoving = true), never()) });
      await chat.send(kSort);
      chat.flush();
      const before = { ...localStorage };
      const { instruction: prompt } = last("plan").plan.request;
      void chat.act({ type: "plan.apply", blockId: last("plan").id });
      await until(() => isMoving);
      chat.flush();
      if (!isStored) Object.assign(localStorage, before);
      await until(() => Date.now() > chat.active!.updatedAt); // Each change counts as a millisecond at least.

      const createdAt = new Date().toISOString();
      const counts = { fileCount: 2, duplicatesSetAside: 0, opsTotal: 2, opsRestored: 0 };
      const session = {
        id: "s1",
        folderPath: folder,
        prompt,
        status: "completed",
        createdAt,
        ...counts,
        ...end,
      };
      const undo = { ...session, id: "undo", sessionType: "undo" };
      const next = start({ get_sort_history: () => ({ sessions: [undo, session] }) });
      next.chat.open(chat.active!.id);
      const card = () => next.last("plan").plan;
      const sender = { isSending: false } as never;
      const shown = () => render(PlanCard, { card: card(), blockId: "b", sender }).container.textContent;
      await next.chat.markUndone();
      expect(card().applied).toMatchObject({ sessionId: "s1", filesMoved: session.fileCount });
      expect(shown()).toMatch(words);
      Object.assign(session, { status: "undone", opsRestored: 2 });
      await next.chat.markUndone();
      expect(shown()).toContain("Everything is back");
    }
  },
);

test.each<[string, (restart: number) => Partial<HistoryEntry>]>([
  ["was sorted by another wish", () => ({ prompt: "by year" })],
  ["was sorted after the restart", (restart) => ({ createdAt: new Date(restart + 60_000).toISOString() })],
  ["a rule has filed into", () => ({ prompt: "Rule: Bills (on change)" })],
])("a plan that nobody has applied stays so when its folder %s", async (_, change) => {
  const { chat, last } = start();
  await chat.startWithFolder({ path: folder, name: "Work" });
  chat.flush();
  await until(() => Date.now() > chat.active!.updatedAt);
  const counts = { fileCount: 2, duplicatesSetAside: 0, opsTotal: 2, opsRestored: 0 };
  const createdAt = new Date().toISOString();
  const run = {
    id: "s1",
    folderPath: folder,
    prompt: kDefaultPrompt,
    status: "completed",
    createdAt,
    ...counts,
  };
  const sessions = [{ ...run, ...change(Date.now()) }];
  const next = start({ get_sort_history: () => ({ sessions }) });
  next.chat.open(chat.active!.id);
  await next.chat.markUndone();
  expect(next.last("plan").plan).toMatchObject({ planId: last("plan").plan.planId, status: "stale" });
  Object.assign(sessions[0]!, run);
  await next.chat.markUndone();
  expect(next.last("plan").plan.applied?.sessionId).toBe("s1");
});

test.each<[Partial<CardState>, string, boolean]>([
  [{ status: "stale" }, "Nothing has moved yet", true],
  [{ status: "stale", mayHaveMoved: true }, "Nothing", false],
  [{ status: "failed", mayHaveMoved: true }, "Nothing", false],
  [{ status: "undone" }, "Everything is back", true],
  [{ status: "undone", undoneLeft: 2 }, "Everything is back", false],
  [{ status: "undone", restored: 2, namesKept: 1 }, "Everything is back", false],
  [{ status: "undone", restored: 2, namesKept: 1 }, "1 keeps its new name", true],
])("a card that is %j says %j: %s", async (state, words, says) => {
  const { chat, last } = start();
  await chat.send(kSort);
  const props = {
    card: { ...last("plan").plan, ...state },
    blockId: "b",
    sender: { isSending: false } as never,
  };
  expect(render(PlanCard, props).container.textContent.includes(words)).toBe(says);
});

test("the card shows the folder in which the files will really lie", async () => {
  const { chat, last } = start({ preview_sort: () => planInto("Work/Notes") });
  await chat.send(kSort);
  expect(last("plan").plan.tree.map(({ path }) => path)).toEqual(["Notes"]);
});

test("when nothing moves, the planner's reason is told", async () => {
  const stay = async (reason: string, reasonPhrase?: object, ofFirst = reason) => {
    const leftInPlace = files.map(({ name: file, path: sourcePath }, i) => ({
      ...{ file, sourcePath, reason: i ? reason : ofFirst, reasonPhrase },
    }));
    const { chat, said } = start({ preview_sort: () => ({ newFolders: [], sortingPlan: [], leftInPlace }) });
    await chat.send(kSort);
    return said();
  };
  expect(await stay("These are no invoices.")).toContain(
    "I left every file where it is. These are no invoices.",
  );
  expect(await stay("a letter", undefined, "a note")).toContain(
    `is. ${files[0]!.name}: a note, ${files[1]!.name}: a letter`,
  );
  expect(await stay("already filed", { code: "sort.already_filed", facts: {} })).toContain(
    "in the right place",
  );
});

test.each([
  ["by sender, with names like 2026-03-14 Sender", true, true],
  ["so that folders that are the same under different names become one", false, null],
  ["by name", false, null],
  ["by topic and rename the files", undefined, true], // No model has said.
])("a sort %s gives new names when its wish asks for them", async (wish, new_names, given) => {
  const asked: unknown[] = [];
  const { chat, last } = start({
    analyze_sort_settings: () =>
      new_names === undefined ? refuse("Out of order", "llm.busy") : { content_depth: {}, new_names },
    preview_sort: ({ renameFiles }: { renameFiles: boolean }) => (asked.push(renameFiles), planInto("Notes")),
  });
  await chat.send(`sort ${folder} ${wish}`);
  expect(asked).toEqual([given]);

  // Whoever switches them off gets none, whatever the wish says.
  await chat.act({ type: "plan.toggle", blockId: last("plan").id, option: "rename", on: given === null });
  expect(asked.at(-1)).toBe(given ? null : true);
});

test("files that only get new names go nowhere", async () => {
  const sortingPlan = planInto("").sortingPlan.map((row, n) => ({ ...row, rename: `Letter ${n}.txt` }));
  const result = {
    sessionId: "s1",
    movedFiles: 2,
    renamedFiles: 2,
    newNames: 2,
    failedFiles: 0,
    skippedFiles: 0,
  };
  const { chat, said, last } = start({
    preview_sort: () => ({ newFolders: [], sortingPlan }),
    apply_sort: () => result,
  });
  await chat.send(`sort ${folder} by topic and rename the files`);
  expect(last("plan")?.plan.tree.map(({ name }) => name)).toEqual(["(top level)"]);
  expect(said()).toMatch(/files? gets? new names?\./);
  expect(said()).not.toMatch(/go into|Drafted/);

  const sender = { isSending: false } as never;
  const card = () =>
    render(PlanCard, { card: last("plan").plan, blockId: "b", sender }).container.textContent;
  expect(card()).toContain("Only names change, nothing moves.");
  expect(card()).toMatch(/Files moving\s*0.*Files renamed\s*2/s);
  expect(card()).toContain("Review all 2 changes");
  await chat.act({ type: "plan.apply", blockId: last("plan").id });
  expect(card()).toMatch(/Files moved\s*0.*Files renamed\s*2/s);
  expect(card()).toContain("Renamed 2 files");
  expect(card()).not.toContain("in their new folders");
});

test.each([
  ["folders", "folder", ["Elbe", "Oder"]],
  ["a folder and a file", "item", ["Elbe", "a.txt"]],
])("%s that get new names aren’t called files", async (_, thing, old) => {
  let finish = (_: object) => {};
  const names = old.map((from) => ({ from, to: `Old ${from}` }));
  const agent: Agent = async ({ turn }) => {
    await ChatSortSkill.rename(turn, { folder: { path: folder, name: "Work" }, instruction: "", names });
    return { outcome: "card" };
  };
  const commands = {
    get_llm_settings: () => ({ strategy: "cloud" }),
    browse_directory: () =>
      ["Elbe", "Oder"].map((name) => ({ name, path: `${folder}/${name}`, isDirectory: true })),
    apply_renames: () => new Promise((resolve) => (finish = resolve)),
    get_session_details: () => ({ operations: [{ sourcePath: `${folder}/Elbe` }] }),
  };
  const { chat, last, said } = start(commands, agent);
  const card = () => {
    const sender = { isSending: false } as never;
    return render(RenameCard, { card: last("rename").rename, blockId: "b", sender }).container.textContent;
  };
  await chat.send("call those old");
  expect(card()).toContain(`Rename 2 ${thing}s`);
  const applying = chat.act({ type: "rename.apply", blockId: last("rename").id });
  await until(() => last("rename").rename.status === "applying");
  expect(card()).toContain(`Renaming 2 ${thing}s…`);
  finish({ sessionId: "s", renamedFiles: 1, failedFiles: 1, skippedFiles: 1, errors: [], durationMs: 1 });
  await applying;
  expect(card()).toMatch(RegExp(`Renamed 1 ${thing} .*1 ${thing} couldn’t be renamed`));
  expect(said()).toContain(`1 ${thing} couldn’t be renamed. 1 item was skipped.`);
});

test("the progress of another task is not shown", async () => {
  const { chat, send, said } = start({
    preview_sort({ taskId }: { taskId: string }) {
      send("sort-progress", { taskId, filesProcessed: 1, totalFiles: 222 });
      send("sort-progress", { taskId: "other", filesProcessed: 1, totalFiles: 777 });
      return never();
    },
  });
  void chat.send(kSort);
  await until(() => chat.active && /of (222|777)/.test(said()));
  expect(said()).toContain("of 222");
  chat.stop();
});

test("of the files without an answer, the chat counts those that stay", async () => {
  const rows = ["film.mkv", "film.srt", "a", "b"].map((file) => ({ file, sourcePath: `${folder}/${file}` }));
  const phrase = (code: string) => ({ code, facts: { file: "film.mkv" } });
  const { chat, send, said } = start({
    preview_sort({ taskId }: { taskId: string }) {
      send("sort-progress", { taskId, filesProcessed: 4, totalFiles: 4, skipped: 2 });
      return {
        newFolders: [],
        sortingPlan: [
          { ...rows[0], targetFolder: "Films" },
          { ...rows[1], targetFolder: "Films", reasonPhrase: phrase("sort.belongs_to") },
        ],
        leftInPlace: [
          { ...rows[2], reasonPhrase: phrase("sort.no_answer") },
          { ...rows[3], reasonPhrase: phrase("sort.already_filed") },
        ],
      };
    },
  });
  await chat.send(kSort);
  expect(said()).toContain("usable answer for 1 of");
});

test("a rate limit is known by its code, not by a number in a text", async () => {
  const tell = async (preview_sort: () => unknown) => {
    const { chat, last } = start({ preview_sort });
    await chat.send(kSort);
    return last("error").error.text;
  };
  expect(await tell(() => refuse("Reworded.", "llm.busy", { count: 60 }))).toMatch(/in 60 minutes/);
  expect(await tell(fails("cannot read 429.pdf"))).toMatch(/cannot read 429.pdf/);
});

test.each([
  ["llm.no_model", "done", false],
  ["llm.no_server", "failed", true],
] as const)("a wish that only a model could follow is not answered by type unasked: %s", async (...row) => {
  const [code, end, mayTryAgain] = row;
  const asked: { prompt: string; withoutModel: boolean | null; files: { contentRequired: boolean }[] }[] = [];
  const noAnswer = () => refuse("Reworded.", code, { server: "Ollama" });
  const { chat, last } = start({
    get_setting: () => "true",
    validate_sort_prompt: noAnswer,
    preview_sort: (args: (typeof asked)[0]) => {
      asked.push(args);
      return args.withoutModel ? planInto("Notes") : noAnswer();
    },
  });
  await chat.send(kSort);
  const { id, alternatives } = last("alternatives");
  expect(alternatives.options.map(({ title }) => title)).toEqual(["Group by type instead"]);
  const { status, steps } = last("steps").steps;
  expect([status, steps.some(({ text }) => text.includes("Planning"))]).toEqual([end, mayTryAgain]);
  expect(last("error")?.error.retry ?? false).toBe(mayTryAgain);
  await chat.act({ type: "alternative.choose", blockId: id, optionId: alternatives.options[0]!.id });
  expect(last("plan")).toBeDefined();
  expect(asked[1]!.prompt).toBe(kDefaultPrompt);
  expect(asked[0]!.files[0]!.contentRequired).toBe(false); // Nobody could use what is read.
});

test.each([
  ["at once", false],
  ["behind the plan by type", true],
])("what only a model could follow is not repeated with the next wish: %s", async (_, isPressed) => {
  const lacksModel = vi.spyOn(ai, "lacksModel", "get").mockReturnValue(true);
  onTestFinished(() => lacksModel.mockRestore());
  const prompts: string[] = [];
  const { chat, last } = start({
    preview_sort: ({ prompt }: { prompt: string }) => {
      prompts.push(prompt);
      return prompt.includes("topic")
        ? refuse("No language model answers", "llm.no_model")
        : planInto("Notes");
    },
  });
  await chat.send(kSort);
  const { id } = last("alternatives");
  if (isPressed) await chat.act({ type: "alternative.choose", blockId: id, optionId: "byType" });
  await chat.send("by month");
  await chat.send(`sort ${folder} by year`);
  expect(prompts.slice(isPressed ? 2 : 1)).toEqual(["by month", `sort ${folder} by year`]);
});

test("names that only a model could find are not replaced by dates unasked", async () => {
  const dated = files.map((file) => ({ ...file, createdAt: 1_700_000_000 }));
  const { chat, last } = start({
    get_files_for_sorting: () => ({ files: dated, walk_errors }),
    preview_sort: () => refuse("No language model answers", "llm.no_model"),
  });
  await chat.send("rename my files by date and client");
  await chat.send(`${folder}/`);
  const { id, alternatives } = last("alternatives");
  expect([last("rename"), alternatives.options.map(({ title }) => title)]).toEqual([
    undefined,
    ["Add the date to file names"],
  ]);
  await chat.act({ type: "alternative.choose", blockId: id, optionId: "rename" });
  expect(last("rename").rename.status).toBe("ready");
});

test("new names say whether files in subfolders get them, too", async () => {
  const dated = (name: string) => ({
    name: nameOf(name),
    path: `${folder}/${name}`,
    extension: ".jpg",
    createdAt: 1_700_000_000,
  });
  const [top, deep] = [[dated("a.jpg")], [dated("2020/b.jpg"), dated("2020/c.jpg")]];
  let files = [...top, ...deep];
  const { chat, last } = start({
    get_files_for_sorting: ({ maxDepth }: { maxDepth: number }) => ({
      files: maxDepth === 1 ? files.filter((file) => top.includes(file)) : files,
      walk_errors,
    }),
  });
  const card = () => last("rename").rename;
  await chat.send("rename my files with their date");
  await chat.send(`${folder}/`);
  expect([card().title, card().options[0]!.on]).toEqual(["Rename 1 file", false]);
  await chat.act({ type: "plan.toggle", blockId: last("rename").id, option: "subfolders", on: true });
  expect([card().title, card().options[0]!.on]).toEqual(["Rename 3 files", true]);
  files = deep;
  await chat.send(`rename the files in ${folder} with their date`);
  expect([card().title, card().options[0]!.on]).toEqual(["Rename 2 files", true]);
});

test("whoever wants more than the dates that wait gets names from a model", async () => {
  const dated = files.map((file) => ({ ...file, createdAt: 1_700_000_000 }));
  const { chat, count, last } = start({ get_files_for_sorting: () => ({ files: dated, walk_errors }) });
  await chat.send("rename my files with their date");
  await chat.send(`${folder}/`);
  await chat.send("use the creation date");
  expect([last("rename").rename.status, count("preview_sort")]).toEqual(["ready", 0]);
  await chat.send("rename them by client, too");
  expect(count("preview_sort")).toBe(1);
});

test("a plan waits on when the change that was wished for could not be planned", async () => {
  let hasModel = true;
  const { chat, last, said } = start({
    preview_sort: () => (hasModel ? planInto("Notes") : refuse("No language model answers", "llm.no_model")),
  });
  await chat.send(kSort);
  const { id } = last("plan");
  hasModel = false;
  await chat.send("use fewer folders");
  expect(last("alternatives")).toBeDefined();
  expect(last("plan")).toMatchObject({ id, plan: { status: "ready" } });
  expect(said()).not.toContain("Planning folders");

  hasModel = true;
  await chat.send("use fewer folders");
  expect(last("plan").id).not.toBe(id);
  expect(said()).toContain('"cancelled"');
});

test.each([
  ["cancel that and sort ~/Diary instead", "cancelled"],
  ["now sort ~/Diary", "ready"],
])("after %j the plan that waited is %s", async (message, status) => {
  const { chat, last } = start({
    select_directory: ({ defaultPath }: { defaultPath: string }) => defaultPath,
  });
  await chat.send(kSort);
  const { id } = last("plan");
  await chat.send(message);
  const [plan, old] = [...blocksOf(chat.active!)].filter(({ kind }) => kind === "plan");
  expect([old!.id, cardOf(old)!.status, cardOf(plan)!.status]).toEqual([id, status, "ready"]);
  expect(chat.active!.folder!.path).toBe("/home/ann/Diary");
});

test("a name that isn't known is never the open folder", async () => {
  const { chat, last, count } = start();
  await chat.send(kSort);
  await chat.send("sort Wedding Stuff");
  expect([last("question").question.variant, count("preview_sort")]).toEqual(["folders", 1]);
  expect(last("plan").plan.status).toBe("ready");
  await chat.send("Work");
  expect(last("plan").plan.request.instruction).toBe("sort Work");
});

test("a plan that waits is changed as it stands, with ticks that were set meanwhile, and changed back", async () => {
  const [a, b] = files;
  const row = ({ name, path }: (typeof files)[0], targetFolder: string): SortingPlan => {
    return { file: name, sourcePath: path, targetFolder, rename: null, reason: null };
  };
  let answer = changeTo({});
  const asked: { existingPlan: object; lastChange: string }[] = [];
  const { chat, count, last, said } = start({
    iterate_sort(request: (typeof asked)[0]) {
      asked.push(request);
      if (asked.length === 1) chat.setSkipped(last("plan").id, new Set([b!.path]));
      return answer;
    },
  });
  const moves = () => last("plan").plan.tree.map(({ name, fileCount }) => `${name} ${fileCount}`);
  await chat.send(kSort);
  const { id } = last("plan");

  answer = changeTo({ sortingPlan: [row(a!, "Taxes"), row(b!, "Taxes")] });
  await chat.send("put a.txt into Taxes");
  expect(asked[0]).toMatchObject({ existingPlan: { sortingPlan: [{ targetFolder: "Notes" }, {}] } });
  expect(moves()).toEqual(["Taxes 1"]); // The other one was unticked by hand.
  expect(last("plan").id).not.toBe(id);
  expect(said()).toContain("1 file now goes to Taxes.");

  answer = changeTo({ message: "There is no payslip." });
  const changed = last("plan").id;
  await chat.send("put the payslip into Taxes, too");
  expect(last("text").text).toBe("Nothing in the plan has changed. There is no payslip.");
  expect(last("plan")).toMatchObject({ id: changed, plan: { status: "ready" } });

  answer = changeTo({ sortingPlan: [row(a!, "Letters")] });
  await chat.send("put a.txt into Letters");
  answer = changeTo({ undo: true });
  await chat.send("put a.txt with the taxes after all");
  expect(asked.at(-1)!.lastChange).toBe("put a.txt into Letters");
  expect(moves()).toEqual(["Taxes 1"]);
  await chat.send("undo that"); // The change before it. Nobody needs a model for this.
  expect(moves()).toEqual(["Notes 1"]);
  expect(asked).toHaveLength(4);
  expect(count("preview_sort")).toBe(1);
});

test("what only the files tell is read before a plan that waits is changed", async () => {
  let level = "none";
  const steps: string[] = [];
  const { chat, said } = start({
    get_setting: ({ key }: { key: string }) => String(key === "content_analysis_enabled"),
    get_file_content_signals: ({ paths }: { paths: string[] }) =>
      paths.map((path) => ({ path, readiness: steps.length ? "ready" : "pending" })),
    analyze_sort_settings: () => ({ content_depth: { level } }),
    get_or_create_device_id: () => "d1",
    prepare_files_for_sort: ({ paths }: { paths: string[] }) => (
      steps.push("read"),
      { attemptedPaths: paths }
    ),
    iterate_sort: () => (steps.push("change"), changeTo({ message: "None is for fuel." })),
  });
  await chat.send(kSort);
  expect(steps).toEqual([]);
  level = "preview";
  await chat.send("put the fuel receipts into Fuel");
  expect(steps).toEqual(["read", "change"]);
  expect(said()).toContain("Read 2 files");
});

test.each<[Locale, string, string | undefined]>([
  ["en", "when they were taken", "taken"],
  ["en", "the date the file was created", "created"],
  ["de", "wann sie aufgenommen wurden", "taken"],
  ["es", "cuando se tomaron", "taken"],
  ["en", "sort them by the date taken", undefined],
  ["en", "never mind", undefined],
])("which date goes into the names can be said in words (%s): %j", async (language, message, answer) => {
  await setLocale(language);
  onTestFinished(() => setLocale("en"));
  const { chat } = start();
  await chat.send(`rename the photos in ${folder} by date`);
  const [asked] = [...blocksOf(chat.active!)].flatMap((block) => (block.kind === "question" ? block : []));
  expect(asked!.question.options.map(({ id }) => id)).toEqual(["taken", "created"]);
  await chat.send(message);
  expect(asked!.question.answerId).toBe(answer);
});

test("a folder that isn't known is asked about, and never taken for the open one", async () => {
  const { chat, last, count } = start();
  await chat.send(kSort);
  await chat.send("sort the folder Kestrel");
  expect(last("question").question.answerId).toBeUndefined();
  expect(count("preview_sort")).toBe(1);
});

test.each<[Locale, string, string | undefined]>([
  ["en", "sort the folder Undo", "Documents/Undo"],
  ["en", "sort ~/Old Stuff/usb stick by year", "Old Stuff/usb stick"],
  ["en", "tidy up Old Stuff please", "Old Stuff"],
  // A folder that really has the name is the one meant, and a way of sorting is none.
  ["en", "sort the folder Download by type", "Download"],
  ["en", "sort my downloads by type", "Downloads"],
  ["en", "sort my dowloads by type", "Downloads"],
  ["en", "sort my documetns by year", "Documents"],
  ["en", "sort the folder By year by type", "By year"],
  ["es", "ordena la carpeta documento por año", "Documento"],
  ["es", "ordena mis documentos por año", "Documents"],
  ["de", "räum den Ordner Dokument auf", "Documents"],
  ["ko", "정리 폴더 종류별로 정리해줘", "정리"],
  ["ko", "전세계약 폴더 정리해줘", "전세 계약"],
  ["ko", "다운로두 폴더 정리해줘", "Downloads"],
  ["en", "sort the folder Kestrel", undefined],
  ["en", "sort ~/Old Stuff/Kestrel", undefined],
])("in %s, for %j the picker opens at %s", async (language, message, name) => {
  const path = name && `/home/ann/${name}`;
  const folders = [
    ...["Documents", "Documents/Undo", "Old Stuff", "Old Stuff/usb stick", "Download", "Downloads"],
    ...["Documento", "By year", "Por año", "정리", "전세 계약"],
  ].map((name) => `/home/ann/${name}`);
  const inside = (path: string) => folders.filter((folder) => folderOf(folder) === path);
  await setLocale(language);
  onTestFinished(() => setLocale("en"));
  const asked: unknown[] = [];
  const { chat, last, said } = start({
    "plugin:path|resolve_directory": ({ directory }: { directory: string }) =>
      `/home/ann${{ home: "", downloads: "/Downloads" }[directory] ?? "/Documents"}`,
    list_top_level_subdirs: ({ path }: { path: string }) => inside(path).map(nameOf),
    browse_directory({ path }: { path: string }) {
      if (path !== "/home/ann" && !folders.includes(path)) refuse("Gone", "folder.gone");
      return inside(path).map((path) => ({ path, name: nameOf(path), isDirectory: true }));
    },
    select_directory: ({ defaultPath }: { defaultPath: string }) => void asked.push(defaultPath),
  });
  await chat.send(message);
  expect(asked).toEqual(path ? [path] : []);
  expect(last("question").question.variant).toBe("folders");
  expect(said().includes("I didn’t find a folder called “Kestrel”")).toBe(!path);
});

test("a yes moves nothing, whatever was said since the plan, and the answer tells what does", async () => {
  const { chat, last, count } = start({ typeahead_search: () => [] });
  await chat.send(kSort);
  for (const message of ["yes, apply the plan for Work", "where is my lease?", "ok do it"])
    await chat.send(message);
  expect(last("text").text).toMatch(/only when you press the button on a plan. .*Plan for Work/);
  expect(count("preview_sort")).toBe(1);
});

test("a folder that was added on its page is known by name, and needs no second yes", async () => {
  const asked: unknown[] = [];
  const added = "/home/ann/Bilder Urlaub";
  const { chat, count } = start({
    ...spaceCommands([space({ folderPath: added })]),
    browse_directory({ path }: { path: string }) {
      if (path.endsWith("Gone")) throw new Error("No such folder");
      const real = path.endsWith("Link") ? "/srv/secret" : path;
      return [{ name: "a.jpg", path: `${real}/a.jpg`, isDirectory: false }];
    },
    select_directory: ({ defaultPath }: { defaultPath: string }) => void asked.push(defaultPath),
  });
  await loadSpaces();
  await chat.send("sort Bilder Urlaub by year");
  await chat.send(`sort "${added}/Rome" by year`);
  await chat.send("sort Bilder Urlub by year");
  expect(asked).toEqual([]);
  expect(count("preview_sort")).toBe(3);
  const others = [`${added}/Gone`, `${added}/Link`, `${added} 2`];
  for (const other of others) await chat.send(`sort "${other}" by year`);
  expect(asked).toEqual(others);
});

test("a folder of the desktop is known by its name in the page's language, unless there is one of that name", async () => {
  const meant: string[] = [];
  const agent: Agent = async ({ folders }) => {
    for (const path of ["Dokumente/Steuern", "Bilder", "Musikschule"])
      meant.push(await folders.meant(`/home/ann/${path}`));
    return { outcome: "answered" };
  };
  await setLocale("de");
  const { chat } = start(
    {
      get_llm_settings: () => ({ strategy: "cloud" }),
      "plugin:path|resolve_directory": ({ directory }: { directory: string }) =>
        directory === "home" ? "/home/ann" : `/home/ann/${directory}`,
      browse_directory({ path }: { path: string }) {
        if (path !== "/home/ann/Bilder") throw new Error("No such folder");
        return [];
      },
    },
    agent,
  );
  await chat.send("Schau mal nach");
  await setLocale("en");
  expect(meant).toEqual(["documents/Steuern", "Bilder", "Musikschule"].map((path) => `/home/ann/${path}`));
});

test("a folder inside the open one is meant by its name, and no folder of the desktop by that meaning", async () => {
  const asked: unknown[] = [];
  const agent: Agent = async ({ turn, userText }) => {
    asked.push([userText, turn.conversation.folder?.name]);
    return { outcome: "answered" };
  };
  const commands = {
    get_llm_settings: () => ({ strategy: "cloud" }),
    "plugin:path|resolve_directory": ({ directory }: { directory: string }) =>
      directory === "home" ? "/home/ann" : `/home/ann/${directory}`,
    list_top_level_subdirs: ({ path }: { path: string }) =>
      path === folder ? ["2023", "Films", "Fotos", "Pictures"] : [],
    browse_directory: () => [],
  };
  const { chat, last } = start(commands, agent);
  const moves = [
    "film to Films",
    "move the film to Films",
    "put film.mkv into Films",
    "photos into Pictures",
    "Fotos in Pictures",
    "fotos a Pictures",
    "2023 to Films",
    "the folder 2023 in Films",
  ];
  for (const text of moves) {
    chat.newChat();
    await chat.chooseFolder();
    await chat.send(text);
  }
  expect(asked).toEqual(moves.map((text) => [text, "Work"]));
  await chat.send("sort Films by type");
  expect(last("plan").plan.folder.path).toBe(`${folder}/Films`);
});

test("words that may mean a folder open none before the agent has read them", async () => {
  const folders: unknown[] = [];
  const agent: Agent = async ({ turn }) => {
    folders.push(turn.conversation.folder?.name);
    return { outcome: "answered" };
  };
  const commands = {
    get_llm_settings: () => ({ strategy: "cloud" }),
    "plugin:path|resolve_directory": ({ directory }: { directory: string }) => `/home/ann/${directory}`,
  };
  const { chat } = start(commands, agent);
  for (const message of ["Put my sheet music in order, by composer", "Which sheet music have I got twice?"]) {
    chat.newChat();
    await chat.send(message);
  }
  expect(folders).toEqual([undefined, undefined]);
});

test("a wish of its own is no change of what was offered before", async () => {
  const { chat, count } = start({
    get_files_for_sorting: () => ({
      files: files.map((file) => ({ ...file, hasContent: false })),
      walk_errors,
    }),
    scan_duplicates: () => ({
      scanId: "d",
      rootPath: folder,
      filesScanned: 2,
      duplicateFiles: 0,
      groups: [],
    }),
    scan_program_folders: () => ({ folders: [], rootLibraries: 0 }),
  });
  await chat.send(`sort ${folder} by the contents of the files`); // Offers other ways.
  await chat.send("find duplicates");
  expect(count("scan_duplicates")).toBe(1);
});

test.each([
  ["my Downloads", 1],
  ["in the downloads folder, please", 1],
  ["sort my Downloads by year", 0],
])("after the question where to look for copies, %j looks for them %i times", async (answer, scans) => {
  const downloads = "/home/ann/Downloads";
  const { chat, count, last } = start({
    "plugin:path|resolve_directory": ({ directory }: { directory: string }) =>
      directory === "home" ? "/home/ann" : downloads,
    select_directory: () => downloads,
    scan_duplicates: () => ({
      scanId: "d",
      rootPath: downloads,
      filesScanned: 2,
      duplicateFiles: 0,
      groups: [],
    }),
    scan_program_folders: () => ({ folders: [], rootLibraries: 0 }),
  });
  await chat.send("Find duplicate files");
  expect(last("question").question.variant).toBe("folders");
  await chat.send(answer);
  expect([count("scan_duplicates"), count("preview_sort")]).toEqual([scans, 1 - scans]);
});

test("a sort is no change of the copies that wait to be set aside", async () => {
  const copies = files.map(({ name, path }) => ({ name, path, relPath: name }));
  const prompts: string[] = [];
  const { chat } = start({
    scan_duplicates: () => ({
      ...{ scanId: "d", rootPath: folder, filesScanned: 2, duplicateFiles: 1 },
      groups: [{ id: 1, size: 1, keeperIndex: 0, files: copies }],
    }),
    scan_program_folders: () => ({ folders: [], rootLibraries: 0 }),
    preview_sort({ prompt }: { prompt: string }) {
      prompts.push(prompt);
      return planInto("Notes");
    },
  });
  for (const wish of [`find duplicates in ${folder}`, "sort it by type"]) await chat.send(wish);
  expect(prompts).toEqual(["sort it by type"]);
});

test("a thanks needs no model, and loses no plan", async () => {
  const commands = { get_llm_settings: () => ({ strategy: "cloud" }) };
  const error = { kind: "unavailable", status: 503, message: "No language model answers" } as const;
  const { chat, said, last } = start(commands, async () => ({ outcome: "fallback", error }));
  await chat.send(kSort);
  await chat.send("thanks!");
  expect(last("text").text).toMatch(/^Happy to help! .*Plan for Work/);
  expect(said()).not.toMatch(/simple mode|No language model/);
  await chat.send("what is a Space?");
  expect(said()).toMatch(/simple mode/);
});

test("what isn't plain is for the model, also when it sounds like an undo", async () => {
  const heard: string[] = [];
  const agent: Agent = async ({ userText }) => {
    heard.push(userText);
    return { outcome: "answered" };
  };
  const { chat } = start({ get_llm_settings: () => ({ strategy: "cloud" }) }, agent);
  const wishes = ["Put the holiday plan back, the others are fine", "What did you do yesterday?"];
  for (const wish of [...wishes, "undo that"]) await chat.send(wish);
  expect(heard).toEqual(wishes);
});

test("a wish that no model could follow doesn't spoil the next one", async () => {
  const prompts: string[] = [];
  const { chat } = start({
    preview_sort: ({ prompt }: { prompt: string }) => {
      prompts.push(prompt);
      return refuse("No language model answers", "llm.no_model");
    },
  });
  await chat.send(kSort);
  await chat.send("sort by year");
  expect(prompts).toEqual([kSort, "sort by year"]);
});

test("files that stay are explained in the core's words, and Undo is for this very sort", async () => {
  const notMoved = ["b.txt: the disk is full"];
  const { chat, last } = start({
    apply_sort: () => ({
      sessionId: "s1",
      movedFiles: 1,
      renamedFiles: 0,
      failedFiles: 1,
      skippedFiles: 0,
      notMoved,
    }),
    get_session_details: () => ({ operations: [{ sourcePath: files[0]!.path }] }),
  });
  await chat.send(kSort);
  await chat.act({ type: "plan.apply", blockId: last("plan").id });
  const { tree, counts } = last("plan").plan;
  expect(tree).toMatchObject([{ name: "Notes", fileCount: 1, leaves: [{ from: "a.txt" }] }]);
  expect(counts).toMatchObject({ moving: 1, leftInPlace: 1 });
  expect(last("text").text).toContain(notMoved[0]);
  expect(last("text").text).not.toContain("another app");
  expect(last("plan").plan.applied).toMatchObject({ sessionId: "s1", filesMoved: 1, failed: 1 });
});

test("another wish for a folder whose plan was just applied is the model's", async () => {
  const asked: string[] = [];
  const agent: Agent = async ({ userText }) => {
    asked.push(userText);
    return { outcome: "answered" };
  };
  const result = {
    sessionId: "s1",
    movedFiles: 2,
    renamedFiles: 0,
    failedFiles: 0,
    skippedFiles: 0,
    notMoved: [],
  };
  const commands = { get_llm_settings: () => ({ strategy: "cloud" }), apply_sort: () => result };
  const { chat, last } = start(commands, agent);
  await chat.send(`sort ${folder} by type`);
  await chat.act({ type: "plan.apply", blockId: last("plan").id });
  await chat.send("sort them by year instead");
  expect(asked).toEqual(["sort them by year instead"]);
});

test('right after an apply, "undo that" is about this one change, and one press leads to the others', async () => {
  const session = (id: string) => ({
    id,
    folderPath: folder,
    sessionType: "sort",
    status: "completed",
    createdAt: new Date().toISOString(),
    opsTotal: 1,
    opsRestored: 0,
  });
  let sessions: object[] = [];
  const { chat, last } = start({
    apply_sort() {
      sessions = ["s2", "s1", "s0"].map(session);
      return { sessionId: "s2", movedFiles: 2, renamedFiles: 0, failedFiles: 0, skippedFiles: 0 };
    },
    get_sort_history: () => ({ sessions }),
  });
  const offered = () => last("undoList").undoList.items.map(({ sessionId }) => sessionId);
  await chat.send(kSort);
  await chat.act({ type: "plan.apply", blockId: last("plan").id });
  await chat.send("undo that");
  expect(offered()).toEqual(["s2"]);
  await chat.act({ type: "question.answer", blockId: last("question").id, optionId: "undo" });
  expect(offered()).toEqual(["s0", "s1", "s2"]);

  await chat.send(kSort);
  await chat.act({ type: "plan.apply", blockId: last("plan").id });
  await chat.send("undo the last two sorts");
  expect(offered()).toEqual(["s1", "s2"]);
});

test("one file that shall go back is found, and not the whole sort undone", async () => {
  const file = { fileName: "shopping.txt", sourcePath: `${folder}/shopping.txt`, operationType: "move" };
  const currentPath = `${folder}/Notes/shopping.txt`;
  const moves = [{ ...file, currentPath, currentPathExists: true, folderPath: folder, createdAt: "" }];
  const { chat, last } = start({
    apply_sort: () => ({ sessionId: "s1", movedFiles: 2, renamedFiles: 0, failedFiles: 0, skippedFiles: 0 }),
    get_sort_history: () => ({ sessions: [] }),
    find_file_moves: ({ query }: { query: string }) => ({
      matches: moves.filter(({ fileName }) => fileName.includes(query)),
    }),
    get_file_history_by_path: () => ({ history: [file] }),
  });
  await chat.send(kSort);
  await chat.act({ type: "plan.apply", blockId: last("plan").id });
  await chat.send("put the shopping list back on the desktop");
  expect(last("files").files).toMatchObject([{ name: "shopping.txt", moveBack: { to: file.sourcePath } }]);
  await chat.act({ type: "question.answer", blockId: last("question").id, optionId: "undo" });
  expect(last("text").text).toMatch(/undo/i);
  await chat.send("put shopping list.txt back"); // That one, and no other.
  expect([...blocksOf(chat.active!)].filter(({ kind }) => kind === "files")).toHaveLength(1);
});

test.each(["my sister put my photos back on her camera"])("%j isn't taken for an undo", async (message) => {
  const { chat, count, last } = start({ find_file_moves: () => ({ matches: [] }) });
  await chat.send(kSort);
  await chat.act({ type: "plan.apply", blockId: last("plan").id });
  const read = count("get_sort_history");
  await chat.send(message);
  expect(count("get_sort_history")).toBe(read); // No list of what can be undone.
});

test.each([
  ["restore my backup from last year", /no file called “backup/],
  ["undo the penultimate sort", /changed in penultimate/],
  ["can you undo a sort later?", /latest changes|changed today/],
])("%j ends in the list of what can be undone", async (message, told) => {
  const session = { id: "s1", folderPath: folder, sessionType: "sort", status: "completed", opsTotal: 1 };
  const sessions = [{ ...session, opsRestored: 0, createdAt: new Date().toISOString() }];
  const { chat, last, said } = start({
    find_file_moves: () => ({ matches: [] }),
    get_sort_history: () => ({ sessions }),
  });
  await chat.send(message);
  expect(last("undoList").undoList.items).toHaveLength(1);
  expect(said()).toMatch(told);
});

test("a found file goes back to where it lay before the last change that still stands", async () => {
  const step = (from: string, sessionId: string, more = {}) => ({
    sessionId,
    sourcePath: `${folder}/${from}/a.txt`,
    operationType: "move",
    ...more,
  });
  const now = { currentPath: `${folder}/Notes/a.txt`, currentPathExists: true, folderPath: folder };
  const { chat, last } = start({
    find_file_moves: () => ({ matches: [step("first", "s1", { ...now, createdAt: "2024-03-05 12:00:00" })] }),
    get_file_history_by_path: () => ({
      history: [
        step("first", "s1"),
        step("second", "s2"),
        step("between", "s2"), // Two rules have moved it in one go.
        step("third", "s3", { undone: true }),
        step("fourth", "s4", { operationType: "undo_move" }),
      ],
    }),
  });
  await chat.send('where is "a.txt"');
  expect(last("files").files[0]!.moveBack).toEqual({ to: `${folder}/second/a.txt` });
});

test("a wish to have a file back shows the one that can go back, however many are called so", async () => {
  const moves = Array.from({ length: 7 }, (_, i) => ({
    ...{ sessionId: `s${i}`, operationType: "move", undone: i < 6, createdAt: "2024-03-05 12:00:00" },
    ...{ folderPath: folder, sourcePath: `${folder}/${i}/a.txt` },
    ...{ currentPath: `${folder}/${i < 6 ? i : "Notes"}/a.txt`, currentPathExists: true },
  }));
  const { chat, last, said } = start({
    find_file_moves: () => ({ matches: moves }),
    get_file_history_by_path: ({ filePath }: { filePath: string }) => ({
      history: moves.filter(({ currentPath }) => currentPath === filePath),
    }),
  });
  await chat.send("put a.txt back where it was");
  expect(last("files").files.map(({ moveBack }) => moveBack?.to)).toEqual([`${folder}/6/a.txt`]);
  expect(said()).not.toContain("other");
});

test("a file that is called just so comes before those with a number", async () => {
  const matches = Array.from({ length: 7 }, (_, i) => ({
    ...{ sessionId: "s", operationType: "move", createdAt: "2024-03-05 12:00:00", folderPath: folder },
    ...{ sourcePath: `${folder}/${i}/a.txt`, currentPathExists: true },
    currentPath: `${folder}/Notes/a${i < 6 ? ` (${6 - i})` : ""}.txt`,
  }));
  const { chat, last } = start({ find_file_moves: () => ({ matches }) });
  await chat.send("put a.txt back");
  expect(last("files").files[0]?.path).toBe(`${folder}/Notes/a.txt`);
});

test.each([
  ["the last of two sorts", false, "Found it. Quorva moved it into Documents"],
  ["both sorts", true, "Found it. It’s back where it was before Quorva moved it."],
])("a found file lies where the undo of %s has left it", async (_, undone, told) => {
  const byType = { sessionId: "s1", sourcePath: `${folder}/a.txt`, operationType: "move", undone };
  const byDate = {
    ...{ sessionId: "s2", sourcePath: `${folder}/Documents/a.txt`, operationType: "move", undone: true },
    ...{ createdAt: "2024-03-06 12:00:00", folderPath: folder },
  };
  const currentPath = undone ? byType.sourcePath : byDate.sourcePath;
  const found = undone ? { ...byDate, ...byType } : byDate;
  const { chat, last, said } = start({
    find_file_moves: () => ({ matches: [{ ...found, currentPath, currentPathExists: true }] }),
    get_file_history_by_path: () => ({
      history: [{ ...byType, createdAt: "2024-03-05 12:00:00", session: { folderPath: folder } }, byDate],
    }),
  });
  await chat.send('where is "a.txt"');
  expect(said()).toContain(told);
  expect(last("files").files[0]!.moveBack?.to).toBe(undone ? undefined : byType.sourcePath);
});

test.each([
  ["in its folder, which has another name by now", "Garden/a.txt", undefined],
  ["beside another one", "Garden/a (restored).txt", "Garden"],
])("a found file comes back %s", async (_, restored, fullFolder) => {
  const move = { sessionId: "s1", sourcePath: `${folder}/Yard/a.txt`, operationType: "move" };
  const currentPath = `${folder}/Notes/a.txt`;
  const found = {
    ...move,
    currentPath,
    currentPathExists: true,
    folderPath: folder,
    createdAt: "2024-03-05",
  };
  const { chat, last, said } = start({
    find_file_moves: () => ({ matches: [found] }),
    get_file_history_by_path: () => ({ history: [move] }),
    preflight_file_revert: () => ({ canProceed: true }),
    execute_file_revert: () => ({ success: true, restoredTo: `${folder}/${restored}` }),
  });
  await chat.send('where is "a.txt"');
  await chat.act({ type: "file.moveBack", blockId: last("files").id, path: currentPath });
  expect(last("files").files).toMatchObject([{ path: `${folder}/${restored}`, movedBack: true }]);
  expect(/(\w+) has another file with that name/.exec(said())?.[1]).toBe(fullFolder);
});

test.each(["file.moveAllBack", "file.moveBack"] as const)(
  "what has gone back with its photo by %s counts as moved back",
  async (type) => {
    const away = ["1.jpg", "1.jpg.xmp"].map((name) => `${folder}/Photos/${name}`);
    const move = (path: string) => ({
      ...{ sessionId: "s1", operationType: "move", sourcePath: path.replace("Photos/", "") },
      ...{ currentPath: path, currentPathExists: true, folderPath: folder, createdAt: "2024-03-05" },
    });
    const moved = new Set<string>();
    const { chat, last, said } = start({
      find_file_moves: () => ({ matches: away.map(move) }),
      get_file_history_by_path: ({ path }: { path: string }) => ({ history: [move(path)] }),
      preflight_file_revert: ({ currentPath }: { currentPath: string }) => ({
        canProceed: away.includes(currentPath) !== moved.has(currentPath.replace("Photos/", "")),
      }),
      execute_file_revert: ({ targetPath }: { targetPath: string }) => {
        for (const path of away) moved.add(path.replace("Photos/", ""));
        return { success: true, restoredTo: targetPath };
      },
    });
    await chat.send('where is "1.jpg"');
    await chat.act({ type, blockId: last("files").id, path: away[0]! });
    expect(last("files").files.map(({ movedBack }) => movedBack)).toEqual([true, true]);
    expect(said()).not.toContain("anymore");
  },
);

test("a file can be put back by the name that its person has given it", async () => {
  const path = `${folder}/Images/hill.jpg`,
    sourcePath = `${folder}/1.jpg`;
  const step = { sessionId: "s1", operationType: "move", sourcePath, session: { folderPath: folder } };
  const { chat, last } = start({
    find_file_moves: () => ({ matches: [] }),
    find_by_name: () => [path, "/home/ann/other/hill.jpg"],
    get_file_history_by_path: ({ filePath }: { filePath: string }) => ({
      history: filePath === path ? [step] : [],
    }),
  });
  await chat.send("put hill.jpg back");
  expect(last("files").files.map(({ path, moveBack }) => [path, moveBack?.to])).toEqual([[path, sourcePath]]);
});

test.each([
  [5, "I found 5 files that could be it."],
  [6, "More than 5 files could be it. These are the likeliest."],
])("of %i files that could be it, five are shown", async (count, told) => {
  const hits = Array.from({ length: count }, (_, n) => ({ filePath: `${folder}/${n}.txt` }));
  const { chat, last } = start({ typeahead_search: () => hits, find_file_moves: () => ({ matches: [] }) });
  await chat.send('where is "txt"');
  expect(last("text").text).toBe(told);
  expect(last("files").files).toHaveLength(5);
});

test.each([
  ["Miet", [0, 1, 2, "lease", 3]],
  ["Mietvertrag Wohnung", [0, "lease", 1, 2, 3]], // All of its words are no chance.
])("what Quorva knows of hides no file called %s elsewhere", async (name, expected) => {
  const known = Array.from({ length: 9 }, (_, n) => `${folder}/Rechnung Saalmiete ${n}.pdf`);
  const lease = "/home/ann/Documents/Mietvertrag Wohnung.pdf";
  const { chat, last } = start({
    typeahead_search: () => known.map((filePath) => ({ filePath })),
    find_file_moves: () => ({ matches: [] }),
    find_by_name: () => [known[0], lease],
  });
  await chat.send(`where is "${name}"`);
  const paths = last("files").files.map(({ path }) => path);
  expect(paths).toEqual(expected.map((place) => (typeof place === "number" ? known[place] : lease)));
});

test("a copy that was set aside is told after the one that was kept", async () => {
  const set = `${folder}/_Duplicates/lease (1).txt`;
  const move = { fileName: "lease (1).txt", sourcePath: `${folder}/lease (1).txt`, targetPath: set };
  const now = { currentPath: set, currentPathExists: true, folderPath: folder, operationType: "move" };
  const { chat, last } = start({
    typeahead_search: () => [{ filePath: `${folder}/lease.txt` }],
    find_file_moves: () => ({ matches: [{ ...move, ...now, createdAt: "2024-03-05 12:00:00" }] }),
  });
  await chat.send('where is "lease"');
  expect(last("files").files.map(({ name }) => name)).toEqual(["lease.txt", "lease (1).txt"]);
});

test("files stand in the order of the search, wherever they were moved, behind those that had the name before", async () => {
  const paths = ["lease.pdf", "lease todo.txt", "call about lease.txt"].map((name) => `${folder}/${name}`);
  const move = (currentPath: string) => ({ currentPath, currentPathExists: true, folderPath: folder });
  const facts = { operationType: "move", sourcePath: "/Downloads/a", createdAt: "2024-03-05 12:00:00" };
  const moved = [paths[2]!, paths[1]!, `${folder}/Mietvertrag.pdf`];
  const { chat, last } = start({
    typeahead_search: () => paths.map((filePath) => ({ filePath })),
    find_file_moves: () => ({
      matches: moved.map((path) => ({ fileName: "lease", ...move(path), ...facts })),
    }),
  });
  await chat.send('where is "lease"');
  expect(last("files").files.map(({ name }) => name)).toEqual([
    "Mietvertrag.pdf",
    "lease.pdf",
    "lease todo.txt",
    "call about lease.txt",
  ]);
});

test("small words between the others keep no moved file from being found, in any language", async () => {
  const name = "Rechnung Stadtwerke März.txt";
  const move = { fileName: name, sourcePath: `${folder}/${name}`, targetPath: `${folder}/Haus/${name}` };
  const now = { currentPath: move.targetPath, currentPathExists: true, folderPath: folder };
  const { chat, last } = start({
    typeahead_search: () => [],
    find_file_moves: ({ query }: { query: string }) => ({
      matches: name.includes(query) ? [{ ...move, ...now, operationType: "move" }] : [],
    }),
  });
  await chat.send('where is "Rechnung der Stadtwerke"');
  expect(last("files").files).toMatchObject([{ name }]);
});

test("a file that only has a new name is not told as moved", async () => {
  const file = {
    fileName: "a.txt",
    sourcePath: `${folder}/a.txt`,
    operationType: "rename",
    folderPath: folder,
  };
  const path = `${folder}/2024 a.txt`;
  const renamed = { ...file, targetPath: path, currentPath: path, currentPathExists: true };
  const { chat, last } = start({
    typeahead_search: () => [],
    find_file_moves: () => ({ matches: [{ ...renamed, createdAt: "2024-03-05 12:00:00" }] }),
  });
  await chat.send('where is "a.txt"');
  expect(last("files").files[0]!.location).toContain("renamed");
});

test("a file that Quorva has neither read nor moved is found by its name", async () => {
  const [lease, bill] = [`${folder}/Flat/Lease 2024.pdf`, `${folder}/Bill Waterworks.pdf`];
  const names = new Map([
    ["lease 2024", lease],
    ["waterwork", bill],
  ]);
  const { chat, last } = start({
    typeahead_search: () => [],
    find_file_moves: () => ({ matches: [] }),
    find_by_name: ({ words }: { words: string }) => [names.get(words) ?? []].flat(),
  });
  await chat.send("where is the lease of 2024?");
  expect(last("files").files).toMatchObject([{ path: lease }]);
  await chat.send('where is "taxes"');
  expect(last("text").text).toMatch(/^I didn’t find “taxes”/);
  await chat.send("where is the contract with the waterworks?");
  expect(last("files").files).toMatchObject([{ path: bill }]);
  expect(last("text").text).toBe("I found 1 file that could be it.");
});

test("a folder that is typed as the answer goes on with the wish that was asked about", async () => {
  const { chat, last, count, said } = start();
  await chat.send("rename my files with their date");
  expect(last("question").question.answerId).toBeUndefined();
  await chat.send(`${folder}/`);
  expect(last("question").question.answerId).toBe(folder);
  expect(said()).toContain("Checked the new names");
  expect(count("preview_sort")).toBe(0);
});

test("duplicates are looked for, and not taken for a change of the new names that wait", async () => {
  const dated = files.map((file) => ({ ...file, createdAt: 1_700_000_000 }));
  const { chat, count, last } = start({
    get_files_for_sorting: () => ({ files: dated, walk_errors }),
    scan_duplicates: () => ({
      scanId: "d",
      rootPath: folder,
      filesScanned: 2,
      duplicateFiles: 0,
      groups: [],
    }),
    scan_program_folders: () => ({ folders: [], rootLibraries: 0 }),
  });
  await chat.send("rename my files with their date");
  await chat.send(`${folder}/`);
  expect(last("rename").rename.status).toBe("ready");
  await chat.send("find duplicate files");
  expect([count("scan_duplicates"), count("preview_sort")]).toEqual([1, 0]);
});

test.each([
  ["how many are there?", 1],
  ["where is a.txt?", 0], // Shows files.
])(
  "after %j, answered in words or not, a change of the plan that waits is made: %i times",
  async (question, changes) => {
    const commands = {
      get_llm_settings: () => ({ strategy: "cloud" }),
      typeahead_search: () => [{ filePath: files[0]!.path }],
    };
    const agent: Agent = async ({ turn, userText }) => {
      if (userText.includes("where"))
        turn.add({ kind: "files", files: [{ ...files[0]!, location: "Work", icon: "file" }] });
      turn.add({ kind: "text", text: "Two." });
      return { outcome: "answered" };
    };
    const { chat, count } = start(commands, agent);
    await chat.send(kSort);
    await chat.send(question);
    await chat.send("use fewer folders");
    expect(count("iterate_sort")).toBe(changes);
  },
);

test("a found file opens where Quorva has moved it since", async () => {
  const { path } = files[0]!;
  const opened: string[] = [];
  let now = path;
  const open = ({ path }: { path: string }) => void opened.push(path);
  const { chat, last } = start({
    typeahead_search: () => [{ filePath: path }],
    find_file_moves: () => ({
      matches: [
        { sourcePath: `${folder}/Old/a.txt`, targetPath: `${folder}/a.txt`, currentPathExists: false },
        { sourcePath: path, targetPath: `${folder}/Notes/a.txt`, currentPath: now, currentPathExists: true },
      ].slice(now === path ? 2 : 0),
    }),
    get_file_metadata: ({ path }: { path: string }) => (path === now ? {} : refuse("", "files.missing")),
    open_file: open,
    reveal_in_file_manager: open,
  });
  await chat.send("where is a.txt?");
  const { id: blockId } = last("files");
  now = `${folder}/Notes/a.txt`;
  for (const type of ["file.open", "file.reveal"] as const) await chat.act({ type, blockId, path });
  expect([opened, last("error")]).toEqual([[now, now], undefined]);
});

test("a yes moves nothing, and says what does", async () => {
  const { chat, last, count } = start();
  await chat.send(kSort);
  await chat.send("yes, do it");
  expect(last("text").text).toContain("when you press the button on a plan");
  expect([last("plan").plan.status, count("apply_sort"), count("chat_send_message")]).toEqual([
    "ready",
    0,
    0,
  ]);
  const { id } = last("plan");
  await chat.send("but only the pdfs");
  expect(last("plan").id).not.toBe(id);
});

test("a message that is read late doesn't end what was pressed after it", async () => {
  const gate = () => {
    let open = () => {};
    const opened = new Promise<void>((resolve) => (open = resolve));
    return { open, opened };
  };
  const [folders, plan] = [gate(), gate()];
  let suggest: () => unknown = () => [];
  let isOpen = Promise.resolve();
  const { chat, last, count } = start({
    suggest_onboarding_folders: () => suggest(),
    preview_sort: () => isOpen.then(() => planInto("Notes")),
  });
  await chat.send(kSort);

  suggest = () => folders.opened.then(() => []);
  void chat.refreshHome();
  const sending = chat.send("yes, do it");
  suggest = () => [];
  await chat.refreshHome();
  isOpen = plan.opened;
  const { id } = last("plan");
  const pressing = chat.act({ type: "plan.toggle", option: "subfolders", on: true, blockId: id });
  await vi.waitUntil(() => count("preview_sort") === 2);
  folders.open();
  await vi.waitUntil(() => chat.waiting.length);
  plan.open();
  await Promise.all([sending, pressing]);
  expect(last("plan").plan.options.find(({ id }) => id === "subfolders")!.on).toBe(true);
});

test("sentences that follow each other at once are one conversation, answered in turn", async () => {
  const { chat, last, count } = start();
  const texts = [kSort, "by year instead", "thanks"];
  await Promise.all(texts.map((text) => chat.send(text)));
  await until(() => !chat.busy && !chat.waiting.length);
  const said = chat.active!.messages.map((message) => (message.role === "user" ? message.text : "…"));
  expect([chat.conversations.length, said]).toEqual([1, texts.flatMap((text) => [text, "…"])]);
  expect([count("preview_sort"), last("plan").plan.status]).toEqual([2, "ready"]);
});

test.each(["stop", "the button Stop"])(
  "after %s nothing that waits goes out: it is in the field again",
  async (how) => {
    const { chat, count } = start({ preview_sort: never });
    const sending = [kSort, "thanks", "then find my lease"].map((text) => chat.send(text));
    await until(() => chat.waiting.length === 2 && count("preview_sort"));
    chat.draft = "half a sen";
    if (how === "stop") await chat.send("stop");
    else chat.stop();
    await Promise.all(sending);
    expect([chat.busy, chat.waiting, chat.draft]).toEqual([
      false,
      [],
      "thanks\nthen find my lease\nhalf a sen",
    ]);
  },
);

test("a message about a drive that doesn't answer holds up no other", async () => {
  const { chat } = start({ browse_directory: ({ path }: { path: string }) => (path === "/" ? never() : []) });
  void chat.send("sort /mnt/old disk by type");
  await chat.send("thanks");
  expect(chat.active!.messages).toHaveLength(2);
});

test("what waits when Quorva is killed is in the field at the next start", async () => {
  const { chat, count } = start({ preview_sort: never });
  for (const text of [kSort, "then find my lease"]) void chat.send(text);
  await until(() => chat.waiting.length && count("preview_sort"));
  chat.flush();
  const next = new ChatHomeEngine();
  next.claimConversations();
  expect([next.waiting, next.draft]).toEqual([[], "then find my lease"]);
});

test("a wish after a stopped plan goes on from there, and not from the plan before it", async () => {
  const prompts: string[] = [];
  let hasContent = true;
  const { chat, last } = start({
    get_files_for_sorting: () => ({ files: files.map((file) => ({ ...file, hasContent })), walk_errors }),
    preview_sort({ prompt }: { prompt: string }) {
      prompts.push(prompt);
      return planInto("Notes");
    },
  });
  await chat.send(kSort);
  hasContent = false;
  await chat.send("sort by the contents of the files");
  expect(last("alternatives")).toBeDefined();
  hasContent = true;
  await chat.send("but only the pdfs");
  expect(prompts.at(-1)).toContain("by the contents of the files\nbut only the pdfs");
});

test("a plan that waits is there until a newer one takes its place", async () => {
  let plan = () => planInto("Notes") as unknown;
  const { chat, last } = start({ preview_sort: () => plan() });
  await chat.send(kSort);
  const { id } = last("plan");
  const isReplaced = () =>
    cardOf([...blocksOf(chat.active!)].find((block) => block.id === id))?.replaced ?? false;
  plan = fails("broken");
  await chat.send("use fewer folders");
  expect([isReplaced(), last("plan").plan.status]).toEqual([false, "ready"]);
  plan = () => planInto("Texts");
  await chat.send("use fewer folders");
  expect([isReplaced(), last("plan").id === id]).toEqual([true, false]);
});

test("a tick counts for a photo and its edits", async () => {
  const [photo, edits] = files;
  const sortingPlan = planInto("Photos").sortingPlan.map((row) =>
    row.file === edits!.name
      ? { ...row, reasonPhrase: { code: "sort.belongs_to", facts: { file: photo!.name } } }
      : row,
  );
  const { chat, last } = start({ preview_sort: () => ({ newFolders: [], sortingPlan }) });
  await chat.send(kSort);
  for (const { path } of [photo!, edits!]) {
    chat.setSkipped(last("plan").id, new Set([path]));
    expect(last("plan").plan.counts).toMatchObject({ moving: 0, leftInPlace: 2 });
    chat.setSkipped(last("plan").id, new Set([path === photo!.path ? edits!.path : photo!.path]));
    expect(last("plan").plan.counts).toMatchObject({ moving: 2, leftInPlace: 0 });
  }
});

test("an unticked file stays out of the next plan, too, after an apply that was stopped", async () => {
  const { chat, last } = start({ apply_sort: () => ({ cancelled: true, restoreIncomplete: false }) });
  await chat.send(kSort);
  chat.setSkipped(last("plan").id, new Set([files[0]!.path]));
  await chat.act({ type: "plan.apply", blockId: last("plan").id });
  await chat.send("sort it by year");
  expect(last("plan").plan).toMatchObject({ status: "ready", counts: { moving: 1 } });
});

test("a plan that is being made anew takes no press, also when the person comes back to it", async () => {
  const { chat, last } = start();
  await chat.send(kSort);
  const sender = { isSending: false } as never;
  const isReady = async (rebuilding: boolean) => {
    const { getByText } = render(PlanCard, {
      card: { ...last("plan").plan, rebuilding },
      blockId: "b",
      sender,
    });
    vi.advanceTimersByTime(kTimeToSee);
    await tick();
    return getByText("Apply plan").getAttribute("aria-disabled") === "false";
  };
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  expect(await isReady(true)).toBe(false);
  cleanup();
  expect(await isReady(false)).toBe(true);
});

test("whoever presses Apply again in place of an answer is asked again", async () => {
  const preflight_sort_backup = () => ({ willBackUp: false, skipCause: "too_large", totalBytes: 9 });
  const { chat, last, count } = start({ preflight_sort_backup, apply_sort: () => ({ cancelled: true }) });
  await chat.send(kSort);
  const apply = () => chat.act({ type: "plan.apply", blockId: last("plan").id });
  await apply();
  const { id, question } = last("question");
  await apply();
  expect([question.answerId, last("question").id === id]).toEqual(["retired", false]);
  expect(count("apply_sort")).toBe(0);
  await chat.act({ type: "question.answer", blockId: last("question").id, optionId: "noBackup" });
  expect(count("apply_sort")).toBe(1);
});

test("of an apply whose end nobody has heard, the chat says that files may have moved", async () => {
  const { chat, last } = start({ apply_sort: loseAnswer });
  await chat.send(kSort);
  await chat.act({ type: "plan.apply", blockId: last("plan").id });
  expect(last("text").text).toMatch(/^Quorva closed before this plan finished/);
  expect(last("plan").plan).toMatchObject({ status: "stale", mayHaveMoved: true });
});

const movesTo = (moves: AskedMove[]): Agent => {
  const request = { folder: { path: folder, name: "Work" }, instruction: "", moves };
  return async ({ turn }) => {
    await ChatSortSkill.moves(turn, request);
    return { outcome: "card" };
  };
};

test("single moves find their folders in other letters, also below others, and count no file in them", async () => {
  const there = ["Films/", "Films/Old/", "Films/Old/a.mkv", "In/", "In/b.mkv", "c.mkv", "d.mkv"];
  const browse_directory = ({ path }: { path: string }) =>
    there.flatMap((way) => {
      const whole = `${folder}/${way.replace(/\/$/, "")}`;
      return folderOf(whole) === path
        ? { name: nameOf(whole), path: whole, isDirectory: way.endsWith("/") }
        : [];
    });
  const moves = ["in/b.mkv", "c.mkv"].map((item) => ({ item, to: "films/OLD" }));
  const { chat, last } = start(
    { get_llm_settings: () => ({ strategy: "cloud" }), browse_directory },
    movesTo(moves),
  );
  await chat.send("put b and c to the old films");
  expect(last("plan").plan).toMatchObject({
    counts: { moving: 2, newFolders: 0, leftInPlace: 1 },
    tree: [{ name: "Films", children: [{ name: "Old", fileCount: 2 }] }],
  });
});

test("a card of single moves has what goes along with its files, also when they are unticked", async () => {
  const [film, text, other] = ["film.mkv", "film.en.srt", "a"].map((name) => `${folder}/${name}`);
  const moved = vi.fn(() => ({
    sessionId: "s1",
    movedItems: 2,
    skippedItems: 0,
    failedItems: 0,
    errors: [],
  }));
  const { chat, last, said } = start(
    {
      get_llm_settings: () => ({ strategy: "cloud" }),
      browse_directory: ({ path }: { path: string }) =>
        [film!, text!, other!]
          .filter((file) => folderOf(file) === path)
          .map((path) => ({ path, name: nameOf(path), isDirectory: false })),
      find_companions: () => [{ path: text, file: film }],
      apply_moves: moved,
    },
    movesTo([{ item: "film.mkv", to: "Films" }]),
  );
  await chat.send("put film.mkv into Films");
  const { id } = last("plan");
  expect(last("plan").plan.counts).toMatchObject({ moving: 2, leftInPlace: 1 });
  expect(chat.review(id)!.items[1]!.reasonPhrase).toEqual({
    code: "sort.belongs_to",
    facts: { file: "film.mkv" },
  });
  chat.setSkipped(id, new Set([film!]));
  expect(last("plan").plan.counts).toMatchObject({ moving: 0, leftInPlace: 3 });
  chat.setSkipped(id, new Set([film!]));
  chat.setSkipped(id, new Set());
  await chat.act({ type: "plan.apply", blockId: id });
  const moves = [film, text].map((sourcePath) => ({
    sourcePath,
    targetFolder: "Films",
    numberIfTaken: true,
  }));
  expect(moved).toHaveBeenCalledWith(expect.objectContaining({ moves }));
  expect(said()).toContain("Moved 2 items");
});

test("a card of single moves counts the files that stay, and in the end lists only what has moved", async () => {
  const entry = (name: string, isDirectory = false) => ({ name, path: `${folder}/${name}`, isDirectory });
  const entries = [entry("Bills", true), entry("Trips", true), ...["a", "b", "c"].map((name) => entry(name))];
  const moves = ["a", "b", "Trips"].map((item) => ({ item, to: "Old" }));
  const { chat, last } = start(
    {
      get_llm_settings: () => ({ strategy: "cloud" }),
      browse_directory: ({ path }: { path: string }) => (path === folder ? entries : Promise.reject("gone")),
      apply_moves: () => ({
        ...{ sessionId: "s1", movedItems: 1, skippedItems: 0, failedItems: 1, cancelled: false },
        errors: ["b was not moved: it is no longer there"],
      }),
      get_session_details: () => ({ operations: [{ sourcePath: `${folder}/a` }] }),
    },
    movesTo(moves),
  );
  await chat.send("put a, b and my trips into Old");
  expect(last("plan").plan.counts).toMatchObject({ moving: 3, leftInPlace: 1 });
  chat.setSkipped(last("plan").id, new Set([`${folder}/Trips`]));
  expect(last("plan").plan.counts).toMatchObject({ moving: 2, leftInPlace: 2 });
  await chat.act({ type: "plan.apply", blockId: last("plan").id });
  const { status, tree } = last("plan").plan;
  expect([status, tree]).toMatchObject(["applied", [{ name: "Old", fileCount: 1, leaves: [{ from: "a" }] }]]);
});

test("a card says so when its sort was undone in Activity", async () => {
  const session = { id: "s1", folderPath: folder, status: "undone", opsTotal: 2, opsRestored: 1 };
  const { chat, last } = start({
    apply_sort: () => ({ sessionId: "s1", movedFiles: 2, renamedFiles: 0, failedFiles: 0, skippedFiles: 0 }),
    get_sort_history: () => ({ sessions: [session] }),
  });
  await chat.send(kSort);
  await chat.act({ type: "plan.apply", blockId: last("plan").id });
  await chat.markUndone();
  expect(last("plan").plan).toMatchObject({ status: "undone", undoneLeft: 1 });
});

test("an undo that a kill cut off isn't asked for once it was finished elsewhere", async () => {
  const session = { id: "s1", folderPath: folder, status: "completed", opsTotal: 2, opsRestored: 1 };
  let isUndoing = false;
  const commands = {
    apply_sort: () => ({ sessionId: "s1", movedFiles: 2, renamedFiles: 0, failedFiles: 0, skippedFiles: 0 }),
    get_sort_history: () => ({ sessions: [session] }),
    preflight_undo: () => ((isUndoing = true), never()),
  };
  const { chat, last } = start(commands);
  await chat.send(kSort);
  await chat.act({ type: "plan.apply", blockId: last("plan").id });
  void chat.act({ type: "plan.undo", blockId: last("plan").id });
  await until(() => isUndoing);
  chat.flush();

  const next = start(commands);
  next.chat.open(chat.active!.id);
  expect(next.last("plan").plan.error).toContain("Undo again");
  Object.assign(session, { status: "undone", opsRestored: 2 });
  await next.chat.markUndone();
  expect(next.last("plan").plan).toMatchObject({ status: "undone", error: undefined });
});

test("a card tells how many of its files Activity has put back", async () => {
  const session = { id: "s1", folderPath: folder, status: "completed", opsTotal: 150, opsRestored: 69 };
  const { chat, last } = start({
    apply_sort: () => ({
      sessionId: "s1",
      movedFiles: 150,
      renamedFiles: 0,
      failedFiles: 0,
      skippedFiles: 0,
    }),
    get_sort_history: () => ({ sessions: [session] }),
  });
  await chat.send(kSort);
  await chat.act({ type: "plan.apply", blockId: last("plan").id });
  await chat.markUndone();
  const sender = { isSending: false } as never;
  const { getByText, getByRole } = render(PlanCard, { card: last("plan").plan, blockId: "b", sender });
  getByText(/^Moved 150 files at .* · 69 of 150 restored$/);
  getByRole("button", { name: "Undo" }); // The others.
});

test.each([
  [2, "Nothing to put back: the 2 copies set aside as duplicates were already deleted"],
  [1, "Put back the file."],
])("an undo of copies of which %i are deleted doesn't say that they are back", async (deleted, title) => {
  const session = { id: "s1", folderPath: folder, sessionType: "duplicates", status: "completed" };
  const counts = { opsTotal: 2, opsRestored: 0, copiesDeleted: 0 };
  const { chat, last } = start({
    apply_sort: () => ({ sessionId: "s1", movedFiles: 2, renamedFiles: 0, failedFiles: 0, skippedFiles: 0 }),
    get_sort_history: () => ({ sessions: [{ ...session, ...counts }] }),
    preflight_undo: () => ({
      ...{ sessionId: "s1", canProceed: true, blockers: [] },
      operations: ["a", "b"].map((name, i) => ({
        ...(i < deleted ? { status: "missing", missingReason: "deleted_from_duplicates" } : { status: "ok" }),
        recordedTarget: `${folder}/_Duplicates/${name}`,
        undoDestination: `${folder}/${name}`,
      })),
    }),
    execute_undo: () => {
      session.status = "undone";
      Object.assign(counts, { copiesDeleted: deleted, opsRestored: 2 - deleted });
      const gone = { filesSkipped: deleted, filesAlreadyDeleted: deleted };
      return { filesRestored: 2 - deleted, ...gone, filesFailed: 0, errors: [] };
    },
  });
  await chat.send(kSort);
  await chat.act({ type: "plan.apply", blockId: last("plan").id });
  await chat.act({ type: "plan.undo", blockId: last("plan").id });
  const told = last("undoResult").undoResult;
  expect(told.title).toContain(title);
  if (deleted === 1) return expect(told.detail).toContain("1 copy was already deleted");
  const sender = { isSending: false } as never;
  const { container } = render(PlanCard, { card: last("plan").plan, blockId: "b", sender });
  expect(container.textContent).toContain(title);
  expect(container.textContent).not.toContain("Undone");
  expect(container.textContent).not.toContain("Everything is back");
});

test("a file that the person has moved elsewhere is missed where the sort had put it", async () => {
  const session = { id: "s1", folderPath: folder, sessionType: "sort", status: "completed" };
  const { chat, last } = start({
    apply_sort: () => ({ sessionId: "s1", movedFiles: 1, renamedFiles: 0, failedFiles: 0, skippedFiles: 0 }),
    get_sort_history: () => ({ sessions: [{ ...session, opsTotal: 1, opsRestored: 0 }] }),
    preflight_undo: () => ({
      ...{ sessionId: "s1", canProceed: true, blockers: [] },
      operations: [
        {
          ...{ status: "missing", missingReason: "found_elsewhere", actualLocation: "/home/ann/Mine/a" },
          ...{ recordedTarget: `${folder}/Documents/a`, undoDestination: `${folder}/Letters/a` },
        },
      ],
    }),
    execute_undo: () => ({ filesRestored: 0, filesSkipped: 0, filesFailed: 1, errors: ["Not moved"] }),
  });
  await chat.send(kSort);
  await chat.act({ type: "plan.apply", blockId: last("plan").id });
  await chat.act({ type: "plan.undo", blockId: last("plan").id });
  expect(last("undoResult").undoResult.leftovers?.items[0]?.detail).toMatch(
    /^Gone from .*Documents\. .* Mine,/,
  );
});

test("what stays in a folder that went home is told there", async () => {
  const session = { id: "s1", folderPath: folder, sessionType: "sort", status: "completed", opsTotal: 2 };
  let opsRestored = 0;
  const { chat, last } = start({
    get_sort_history: () => ({ sessions: [{ ...session, opsRestored }] }),
    preflight_undo: () => ({
      ...{ sessionId: "s1", canProceed: true, blockers: [] },
      operations: [
        { status: "conflict", recordedTarget: `${folder}/Lead/Gold/a`, undoDestination: `${folder}/a` },
        {
          ...{ status: "ok", isFolder: true },
          ...{ recordedTarget: `${folder}/Lead/Gold`, undoDestination: `${folder}/Gold` },
        },
      ],
    }),
    execute_undo: () => ({ filesRestored: ++opsRestored, filesSkipped: 1, filesFailed: 0, errors: [] }),
  });
  await chat.send("undo");
  await chat.act({ type: "undo.all", blockId: last("undoList").id });
  const item = last("undoResult").undoResult.leftovers?.items[0];
  expect([item?.path, item?.to]).toEqual([`${folder}/Gold/a`, `${folder}/a`]);
});

test("an undo tells what a later sort had moved on, and its card what an earlier undo had left renamed", async () => {
  const session = { id: "s1", folderPath: folder, sessionType: "sort", status: "completed", opsTotal: 2 };
  const now = { opsRestored: 1, namesKept: 1 };
  const { chat, last, said } = start({
    apply_sort: () => ({ sessionId: "s1", movedFiles: 2, renamedFiles: 0, failedFiles: 0, skippedFiles: 0 }),
    get_sort_history: () => ({ sessions: [{ ...session, ...now }] }),
    preflight_undo: () => ({
      ...{ sessionId: "s1", canProceed: true, blockers: [] },
      operations: [{ status: "ok", recordedTarget: `${folder}/Bills/a`, undoDestination: `${folder}/a` }],
    }),
    execute_undo: () => {
      Object.assign(session, { status: "undone" });
      now.opsRestored = 2;
      return { filesRestored: 1, filesTraced: 1, filesSkipped: 0, filesFailed: 0, errors: [] };
    },
  });
  await chat.send(kSort);
  await chat.act({ type: "plan.apply", blockId: last("plan").id });
  await chat.act({ type: "plan.undo", blockId: last("plan").id });
  expect(said()).toContain("1 file came back from where a later sort had put it.");
  expect(last("plan").plan).toMatchObject({ status: "undone", namesKept: 1 });
});

test("the undo of an upload says that Clio keeps the files, before and after", async () => {
  const session = { id: "s1", folderPath: folder, sessionType: "sort", status: "completed", opsTotal: 1 };
  let opsRestored = 0;
  const { chat, last, said } = start({
    get_sort_history: () => ({
      sessions: [{ ...session, opsRestored, prompt: "Archived after upload to Clio" }],
    }),
    preflight_undo: () => ({
      ...{ sessionId: "s1", canProceed: true, blockers: [] },
      operations: [
        { status: "ok", recordedTarget: `${folder}/Quorva Uploaded/a`, undoDestination: `${folder}/a` },
      ],
    }),
    execute_undo: () => ({ filesRestored: ++opsRestored, filesSkipped: 0, filesFailed: 0, errors: [] }),
  });
  await chat.send("undo");
  expect(last("undoList").undoList.footnote).toContain("takes nothing out of Clio");
  await chat.act({ type: "undo.all", blockId: last("undoList").id });
  expect(said().split("takes nothing out of Clio")).toHaveLength(3);
});

test("what stays is asked for anew each time it shall go back: where it lies, whether it may, and why not", async () => {
  const session = { id: "s1", folderPath: folder, sessionType: "sort", status: "completed", opsTotal: 1 };
  const gold = { operationId: "o", isFolder: true, undoDestination: `${folder}/Gold` };
  let today: object = {
    ...{ status: "conflict", actualLocation: `${folder}/Gold/Gold` },
    conflictDetail: { existingFilePath: `${folder}/Gold`, existingFileSize: null },
  };
  const reverts: string[] = [];
  const revealed: string[] = [];
  const { chat, last, said } = start({
    get_session_details: () => ({
      operations: [{ id: "o", sourcePath: "/a", targetPath: "/b/a", currentPath: `${folder}/Silver/Gold` }],
    }),
    reveal_in_file_manager: ({ path }: { path: string }) => void revealed.push(path),
    get_sort_history: () => ({ sessions: [{ ...session, opsRestored: 0 }] }),
    preflight_undo: () => ({
      ...{ sessionId: "s1", canProceed: true, blockers: [] },
      operations: [{ ...gold, recordedTarget: `${folder}/Blei/Gold`, actualLocation: null, ...today }],
    }),
    execute_undo: () => ({ filesRestored: 0, filesSkipped: 1, filesFailed: 0, errors: [] }),
    preflight_file_revert: () => ({ canProceed: true }),
    execute_file_revert: ({ currentPath, targetPath }: Record<"currentPath" | "targetPath", string>) => {
      reverts.push(currentPath);
      return reverts.length === 1
        ? { success: false, error: "The disk is full" }
        : { success: true, restoredTo: targetPath };
    },
  });
  await chat.send("undo");
  await chat.act({ type: "undo.all", blockId: last("undoList").id });
  const card = () => last("undoResult").undoResult;
  const press = (id: "moveLeftoversBack" | "revealLeftovers" = "moveLeftoversBack") =>
    chat.act({ type: "undoResult.action", blockId: last("undoResult").id, id });
  expect(card().leftovers?.items[0]?.detail).toContain("another folder with this name");
  await press("revealLeftovers");
  expect(revealed).toEqual([`${folder}/Silver/Gold`]); // Where it has moved since.

  today = { status: "missing", missingReason: "must_stay", whyItStays: "Gold could not be put back: Locked" };
  await press();
  expect(card().leftovers?.items[0]?.detail).toBe("Gold could not be put back: Locked");
  expect(card().actions).toHaveLength(2);
  expect(reverts).toEqual([]);

  today = { status: "ok" }; // Another undo has made room.
  await press();
  expect(card().leftovers?.items[0]?.detail).toBe("The disk is full");
  expect(said()).toContain("1 folder stays where it is");

  await press();
  expect(reverts).toEqual([`${folder}/Blei/Gold`, `${folder}/Blei/Gold`]);
  expect(card()).toMatchObject({ tone: "success", title: "Put back the file.", leftovers: undefined });
  expect(said()).not.toContain("Nothing moved");
});

test("edits that go back along with their photo are counted as it is", async () => {
  const session = { id: "s1", folderPath: folder, sessionType: "sort", status: "completed", opsTotal: 2 };
  let operations = ["a.jpg", "a.xmp"].map((name) => ({
    ...{ operationId: name, recordedTarget: `${folder}/Photos/${name}`, actualLocation: null },
    ...{ undoDestination: `${folder}/${name}`, status: "conflict" },
  }));
  const { chat, last, said } = start({
    get_sort_history: () => ({ sessions: [{ ...session, opsRestored: 0 }] }),
    preflight_undo: () => ({ sessionId: "s1", canProceed: true, blockers: [], operations }),
    execute_undo: () => ({ filesRestored: 0, filesSkipped: 2, filesFailed: 0, errors: [] }),
    preflight_file_revert: () => ({ canProceed: operations.length > 0 }),
    execute_file_revert: () => {
      operations = [];
      return { success: true, restoredTo: `${folder}/a (restored).jpg` };
    },
  });
  await chat.send("undo");
  await chat.act({ type: "undo.all", blockId: last("undoList").id });
  await chat.act({ type: "undoResult.action", blockId: last("undoResult").id, id: "moveLeftoversBack" });
  expect(said()).toContain("2 files are back. 2 of them have “(restored)”");
});

test("a kill while the model answers takes nothing of what it was asked", async () => {
  const heard: string[] = [];
  vi.stubGlobal("fetch", (_: string, { body }: { body: string }) => {
    heard.push(body);
    return never();
  });
  onTestFinished(() => void vi.unstubAllGlobals());
  for (const message of ["Could you help me with my letters?", "go on"]) {
    const { chat } = start({ get_llm_settings: () => ({ strategy: "cloud" }) }, runAgent);
    const before = heard.length;
    void chat.send(message);
    await until(() => heard.length > before);
    chat.flush();
  }
  const { messages } = JSON.parse(heard[1]!);
  expect(messages).toMatchObject([
    { content: "Could you help me with my letters?" },
    { content: expect.stringContaining("was closed") },
    { content: "go on" },
  ]);
});

test("each folder's plan waits on beside the other, and the agent hears what was done without it", async () => {
  const letters = "/home/ann/Letters";
  const chosen = [folder, letters];
  const heard: unknown[] = [];
  const agent: Agent = async ({ turn, userText }) => {
    heard.push([userText, JSON.stringify(turn.conversation.agentLog)]);
    return { outcome: "answered" };
  };
  const inFolder = (path: string) => files.map((file) => ({ ...file, path: `${path}/${file.name}` }));
  const { chat } = start(
    {
      get_llm_settings: () => ({ strategy: "cloud" }),
      select_directory: () => chosen.shift(),
      suggest_onboarding_folders: () => [
        { path: folder, name: "Work", fileCount: 2 },
        { path: letters, name: "Letters", fileCount: 2 },
      ],
      get_files_for_sorting: ({ path }: { path: string }) => ({ files: inFolder(path), walk_errors }),
      preview_sort: ({ basePath }: { basePath: string }) => ({
        newFolders: [],
        sortingPlan: inFolder(basePath).map(({ name, path }) => ({
          ...{ file: name, sourcePath: path, targetFolder: "Notes" },
        })),
      }),
    },
    agent,
  );
  const waiting = () =>
    [...blocksOf(chat.active!)].flatMap((block) => {
      const card = cardOf(block);
      return card?.status === "ready" ? [card.folder!.path] : [];
    });
  await chat.send(kSort);
  await chat.send(`sort ${letters} by topic`);
  expect(waiting()).toEqual([letters, folder]);
  await chat.send(`sort ${letters} by year`);
  expect(waiting()).toEqual([letters, folder]);

  expect(heard).toEqual([]);
  const wishes = [
    "sort Work by type and Letters by year",
    "and Work the way I told you",
    "can you sort Letters to Clio?",
  ];
  for (const wish of wishes) await chat.send(wish);
  expect(heard).toEqual(wishes.map((wish) => [wish, expect.stringContaining("Plan for Letters")]));
  expect(JSON.stringify(heard)).toContain(`sort ${letters} by year`);
});

test("a message gets one plan, and its answer names the folder that comes next", async () => {
  const agent: Agent = async ({ turn }) => {
    await ChatSortSkill.plan(turn, { folder: { path: folder, name: "Work" }, instruction: "by type" });
    return { outcome: "card" };
  };
  const cloud = { get_llm_settings: () => ({ strategy: "cloud" }) };
  const known = [folder, "/home/ann/Letters"].map((path) => ({ path, name: "", fileCount: 2 }));
  const { chat, said } = start({ ...cloud, suggest_onboarding_folders: () => known }, agent);
  await chat.send("sort Letters and Work");
  expect(said()).toContain("the next: Letters.");
  await chat.send("sort Work by year and by size");
  expect(said().split("the next:")).toHaveLength(2);
});

test.each<[string[], string[], Locale?]>([
  [["never mind"], ["Work"]],
  [["never mind", "never mind"], []],
  [
    ["sort the folder Kestrel", "never mind"],
    ["Letters", "Work"],
  ],
  [
    ["where is blorb?", "no thanks"],
    ["Letters", "Work"],
  ],
  [["where is blorb?", "no thanks", "cancel"], ["Work"]],
  [["what is a Space?", "cancel"], ["Work"]],
  [["what is a Space?", "annule"], ["Work"], "fr"],
  [["thanks!", "cancel"], ["Work"]],
])("of two plans that wait, %j leaves %j", async (messages, left, language = "en") => {
  const chosen = [folder, "/home/ann/Letters"];
  const { chat, last } = start({
    select_directory: () => chosen.shift(),
    typeahead_search: () => [],
    find_file_moves: () => ({ matches: [] }),
    chat_send_message: () => "A folder that Quorva looks after.",
  });
  for (const path of [...chosen]) await chat.send(`sort ${path} by topic`);
  await setLocale(language);
  for (const message of messages) await chat.send(message);
  const waiting = readyCards(chat.active!).map((block) => cardOf(block)!.folder!.name);
  const told = last("text").text;
  await setLocale("en");
  expect(waiting).toEqual(left);
  for (const name of left) expect(told).toContain(name);
});

test("everything that can be put back is listed, the newest first, unless the message names a folder", async () => {
  const sessions = [folder, "/home/ann/Letters"].map((folderPath, minutes) => ({
    ...{ id: folderPath, folderPath, sessionType: "sort", status: "completed", opsTotal: 1, opsRestored: 0 },
    createdAt: new Date(Date.now() - minutes * 60_000).toISOString(),
  }));
  const { chat, last } = start({ get_sort_history: () => ({ sessions }) });
  await chat.send(kSort);
  await chat.send("put everything back");
  const { getAllByRole } = render(UndoListCard, { card: last("undoList").undoList, sender: {} as Sender });
  const buttons = getAllByRole("button").map((button) => [
    button.getAttribute("aria-label") ?? button.textContent.trim(),
    button.classList.contains("btn-primary"),
  ]);
  expect(buttons).toEqual([
    [expect.stringContaining("Sorted Work"), true],
    [expect.stringContaining("Sorted Letters"), false],
    ["Undo both", false],
  ]);

  await chat.send("undo the changes in my Letters folder");
  expect(last("undoList").undoList.items).toHaveLength(1);
});

test.each<[Locale, string, string]>([
  ["fr", "Remets les fichiers à leur place", "today"],
  ["fr", "Qu'as-tu fait hier ?", "yesterday"],
  ["ko", "어제 한 거 되돌려 줘", "yesterday"],
  ["zh-CN", "撤销昨天的整理", "yesterday"],
])("in %s, %j lists the changes of %s", async (language, message, day) => {
  await setLocale(language);
  onTestFinished(() => setLocale("en"));
  const sessions = ["today", "yesterday"].map((id, days) => {
    const date = new Date();
    date.setDate(date.getDate() - days);
    const createdAt = date.toISOString();
    const counts = { opsTotal: 1, opsRestored: 0 };
    return { id, folderPath: folder, sessionType: "sort", status: "completed", createdAt, ...counts };
  });
  const { chat, last } = start({ get_sort_history: () => ({ sessions }) });
  await chat.send(message);
  expect(last("undoList").undoList.items.map(({ sessionId }) => sessionId)).toEqual([day]);
});

test("a file that several rules have changed in one go counts once", async () => {
  const session = { id: "s1", folderPath: folder, sessionType: "sort", status: "completed" };
  const counts = { opsTotal: 3, opsRestored: 0, createdAt: new Date().toISOString() };
  const way = ["in/a.txt", "T/a.txt", "T/new.txt", "U/new.txt"].map((path) => `${folder}/${path}`);
  const operations = way.slice(1).map((targetPath, step) => ({
    ...{ sourcePath: way[step], targetPath, operationType: "move", undone: false },
  }));
  const { chat, last } = start({
    get_sort_history: () => ({ sessions: [{ ...session, ...counts }] }),
    get_session_details: () => ({ operations }),
  });
  await chat.send("undo");
  expect(last("undoList").undoList.items[0]!.detail).toMatch(/· 1 file moved, 1 renamed$/);
});

test("the list of undos no longer offers what was undone in Activity, or deleted", async () => {
  const session = (id: string) => {
    const createdAt = new Date().toISOString();
    return {
      id,
      folderPath: folder,
      sessionType: "sort",
      status: "completed",
      createdAt,
      opsTotal: 1,
      opsRestored: 0,
    };
  };
  const sessions = [session("s1"), session("s2")];
  const deleted = { ...session("s3"), isGone: true };
  const { chat, last } = start({ get_sort_history: () => ({ sessions: [...sessions, deleted] }) });
  await chat.send("undo");
  const statuses = () => last("undoList").undoList.items.map(({ status }) => status);
  Object.assign(sessions[0]!, { status: "undone", opsRestored: 1 });
  await chat.markUndone();
  expect(statuses().toSorted()).toEqual(["ready", "undone"]);
  Object.assign(sessions[1]!, { status: "undone", opsRestored: 1 });
  await chat.markUndone();
  expect(last("undoList").undoList.status).toBe("done");
});

test("when the files of all changes are missing, the chat says so, as Activity does", async () => {
  const createdAt = new Date().toISOString();
  const session = { id: "s1", folderPath: folder, sessionType: "sort", status: "completed", createdAt };
  const { chat, last } = start({
    get_sort_history: () => ({ sessions: [{ ...session, opsTotal: 1, opsRestored: 0, isGone: true }] }),
  });
  await chat.send("undo");
  expect(last("text").text).toContain("can’t be found");
});

test.each(["put the zips back", "put the zips from yesterday back", "put my holiday zips back"])(
  "without a model, %j ends in the list of undos",
  async (wish) => {
    const lacksModel = vi.spyOn(ai, "lacksModel", "get").mockReturnValue(true);
    onTestFinished(() => lacksModel.mockRestore());
    const createdAt = new Date(Date.now() - 24 * 3600_000).toISOString();
    const session = { id: "s1", folderPath: folder, sessionType: "sort", status: "completed", createdAt };
    const { chat, last, count } = start({
      get_sort_history: () => ({ sessions: [{ ...session, opsTotal: 1, opsRestored: 0 }] }),
    });
    await chat.send(wish);
    expect([last("undoList").undoList.items.length, count("chat_send_message")]).toEqual([1, 0]);
  },
);

test("a yes to the list of undos puts nothing back, and says what does", async () => {
  const createdAt = new Date().toISOString();
  const session = { id: "s1", folderPath: folder, sessionType: "sort", status: "completed", createdAt };
  const { chat, last, count } = start({
    get_sort_history: () => ({ sessions: [{ ...session, opsTotal: 1, opsRestored: 0 }] }),
  });
  await chat.send("undo");
  for (const yes of ["yes", "ok, do it"]) {
    await chat.send(yes);
    expect(last("text").text).toContain("Press “Undo”");
  }
  expect([last("undoList").undoList.status, count("chat_send_message")]).toEqual(["ready", 0]);
  session.status = "undone";
  await chat.markUndone();
  await chat.send("yes");
  expect(last("text").text).toBe("Happy to help!");
});

test("the list of undos tells of files that could not go back", async () => {
  const createdAt = new Date().toISOString();
  const session = { id: "s1", folderPath: folder, sessionType: "sort", status: "completed", createdAt };
  const counts = { opsTotal: 2, opsRestored: 0 };
  const row = { undoDestination: "/a" };
  const { chat, last, said } = start({
    get_sort_history: () => ({ sessions: [{ ...session, ...counts }] }),
    preflight_undo: () => ({
      ...{ sessionId: "s1", canProceed: true, blockers: [] },
      operations: ["ok", "conflict"].map((status) => ({ ...row, recordedTarget: `/b/${status}`, status })),
    }),
    execute_undo: () => {
      counts.opsRestored = 1;
      const folderNow = { folder, now: "/home/ann/Broken" };
      const other = { code: "undo.goes_home_too", facts: { file: "y", place: "/home/ann/Foto/y" } };
      const told = { errors: [""], errorPhrases: [other], folderNow };
      return { filesRestored: 1, filesSkipped: 1, filesFailed: 0, ...told };
    },
  });
  await chat.send("undo");
  const { id, undoList } = last("undoList");
  await chat.act({ type: "undo.one", blockId: id, sessionId: undoList.items[0]!.sessionId });
  expect(said()).toContain("Now at: /home/ann/Broken");
  expect(said()).toContain("y goes back to its own place: /home/ann/Foto/y");
  const { getByText, unmount } = render(UndoListCard, {
    card: last("undoList").undoList,
    sender: {} as Sender,
  });
  getByText(/^Undone, except 1 file/);
  unmount();
  counts.opsRestored = 2; // It was moved back by itself.
  await chat.markUndone();
  expect(last("undoList").undoList.items).toMatchObject([{ status: "undone", undoneLeft: 0 }]);
});

describe("of two sorts of the same files", () => {
  async function offer(statuses: string[], home?: string) {
    const sessions = ["newer", "older"].map((id, i) => ({
      ...{ id, folderPath: folder, sessionType: "sort", status: "completed", opsTotal: 2, opsRestored: 0 },
      createdAt: new Date(Date.now() - i * 60_000).toISOString(),
    }));
    const filesRestored = statuses.filter((status) => status === "ok").length;
    const places = statuses.map((_, i) => `/now/${i}`);
    const { chat, last } = start({
      get_sort_history: () => ({ sessions }),
      preflight_undo: ({ sessionId }: { sessionId: string }) => ({
        ...{ sessionId, canProceed: true, blockers: [] },
        operations: statuses.map((status, i) => ({
          status: home && sessionId === "older" && places[i] === `/now/${i}` ? "missing" : status,
          actualLocation: places[i]!,
          undoDestination: `/${home ?? sessionId}/${i}`,
        })),
      }),
      execute_undo: ({ sessionId }: { sessionId: string }) => {
        const status = filesRestored === 2 ? "undone" : "completed";
        statuses.forEach((status, i) => status === "ok" && (places[i] = `/${home ?? sessionId}/${i}`));
        Object.assign(
          sessions.find(({ id }) => id === sessionId)!,
          { status, opsRestored: filesRestored },
        );
        return { filesRestored, filesSkipped: 0, filesFailed: 2 - filesRestored, errors: [] };
      },
      preflight_file_revert: () => ({ canProceed: true }),
      execute_file_revert: ({ targetPath }: { targetPath: string }) => ({
        success: true,
        restoredTo: targetPath,
      }),
    });
    await chat.send("undo");
    const { id: blockId } = last("undoList");
    const offersAll = () => {
      const props = { card: last("undoList").undoList, sender: {} as Sender };
      const { queryByRole, unmount } = render(UndoListCard, props);
      const isThere = queryByRole("button", { name: "Undo both" }) !== null;
      unmount();
      return isThere;
    };
    return { chat, blockId, offersAll, last, result: () => last("undoResult").undoResult };
  }

  test("the undo of both counts each file once", async () => {
    const { chat, blockId, result } = await offer(["ok", "missing"]);
    await chat.act({ type: "undo.all", blockId });
    expect(result().detail).toBe("Put back 1 of 2 files.");
    expect(result().leftovers?.items).toHaveLength(1);
  });

  test("what is then moved back from the list of the others counts, too", async () => {
    const { chat, blockId, result, last } = await offer(["ok", "conflict"]);
    await chat.act({ type: "undo.one", blockId, sessionId: "newer" });
    expect(result().detail).toBe("Put back 1 of 2 files.");
    await chat.act({ type: "undoResult.action", blockId: last("undoResult").id, id: "moveLeftoversBack" });
    expect(result()).toMatchObject({ tone: "success", title: "Put back all 2 files.", detail: "" });
  });

  test("what the undo of the newer one has brought home isn't missed by the older one", async () => {
    const { chat, blockId, result } = await offer(["ok", "ok"], "home");
    await chat.act({ type: "undo.all", blockId });
    expect(result()).toMatchObject({ tone: "success", title: "Put back all 2 files." });
  });

  test("neither undo says that the folder is as it was", async () => {
    const { chat, blockId, offersAll, result } = await offer(["ok", "ok"]);
    expect(offersAll()).toBe(true);
    await chat.act({ type: "undo.one", blockId, sessionId: "older" });
    expect(offersAll()).toBe(false);
    expect(result()).toMatchObject({ tone: "success", title: "Put back all 2 files." });
    await chat.act({ type: "undo.one", blockId, sessionId: "newer" });
    expect(result().title).toBe("Put back all 2 files.");
  });
});

test.each([
  [2, "nothing left to put back"],
  [1, "not every file could go back"],
])("an undo that was made elsewhere and put back %i of 2 files is told so", async (opsRestored, words) => {
  const session = { id: "s1", folderPath: folder, status: "undone", opsTotal: 2, opsRestored };
  const { chat, last } = start({
    apply_sort: () => ({ sessionId: "s1", movedFiles: 2, renamedFiles: 0, failedFiles: 0, skippedFiles: 0 }),
    get_sort_history: () => ({ sessions: [session] }),
    preflight_undo: () => ({
      canProceed: false,
      blockers: ["Reworded."],
      blockerPhrases: [{ code: "undo.already_undone_on", facts: { when: "2026-03-05T10:00:00Z", count: 2 } }],
    }),
  });
  await chat.send(kSort);
  await chat.act({ type: "plan.apply", blockId: last("plan").id });
  await chat.act({ type: "plan.undo", blockId: last("plan").id });
  expect(last("text").text).toContain(words);
  expect(last("plan").plan).toMatchObject({ status: "undone", undoneLeft: 2 - opsRestored });
});

test("copies are offered to be set aside when no file has to move", async () => {
  const copies = files.map(({ name, path }) => ({ name, path, relPath: name }));
  const scan = {
    scanId: "d",
    rootPath: folder,
    filesScanned: 2,
    duplicateFiles: 1,
    groups: [{ id: 1, size: 1, keeperIndex: 0, files: copies }],
  };
  const { chat, last } = start({
    scan_duplicates: () => scan,
    scan_program_folders: () => ({ folders: [], rootLibraries: 0 }),
    preview_sort: () => ({ newFolders: [], sortingPlan: [] }),
  });
  await chat.send(`${kSort} and set duplicates aside`);
  expect(last("plan").plan).toMatchObject({
    status: "ready",
    counts: { moving: 1 },
    request: { duplicates: true },
  });
});

test("when all loose files stay, those in subfolders are offered", async () => {
  const { chat, last, count } = start({
    preview_sort: () => ({ newFolders: [], sortingPlan: [] }),
    count_files_fast: () => ({ total: 9 }),
  });
  await chat.send(kSort);
  const [offer] = last("alternatives").alternatives.options;
  expect(offer).toMatchObject({ id: "subfolders", title: "Also sort the 7 files inside its folders" });
  await chat.act({ type: "alternative.choose", blockId: last("alternatives").id, optionId: offer!.id });
  expect(count("preview_sort")).toBe(2);
});

test("the copy stays whose folder the model was told of, and that folder is no next wish", async () => {
  const paths = ["Lease.pdf", "Taxes/Lease.pdf"];
  const copies = paths.map((relPath) => ({ name: "Lease.pdf", path: `${folder}/${relPath}`, relPath }));
  const agent: Agent = async ({ turn }) => {
    const job = { folder: { path: folder, name: "Work" }, instruction: "", keep: "~/Work/taxes/" };
    await ChatSortSkill.duplicates(turn, job);
    return { outcome: "card" };
  };
  const moved: unknown[] = [];
  const commands = {
    move_duplicates: ({ selections }: { selections: unknown }) => void moved.push(selections),
    get_llm_settings: () => ({ strategy: "cloud" }),
    scan_duplicates: () => ({
      ...{ scanId: "d", rootPath: folder, filesScanned: 2, duplicateFiles: 1 },
      groups: [{ id: 1, size: 1, keeperIndex: 0, files: copies }],
    }),
    scan_program_folders: () => ({ folders: [], rootLibraries: 0 }),
  };
  const { chat, last, said } = start(commands, agent);
  await chat.send(`Anything twice in ${folder}? The one in the folder Taxes shall stay`);
  expect(said()).not.toContain("one folder at a time");
  await chat.act({ type: "plan.apply", blockId: last("plan").id });
  expect(moved).toMatchObject([[{ groupId: 1, keeperIndex: 1 }]]);
});

test("a wish that only the contents can answer offers to read them, or to go by the names", async () => {
  const settings: Record<string, string> = {};
  const { chat, last, count, said } = start({
    get_setting: ({ key }: { key: string }) => settings[key] ?? null,
    save_setting: ({ key, value }: { key: string; value: string }) => void (settings[key] = value),
    get_files_for_sorting: () => ({
      files: files.map((file) => ({ ...file, hasContent: false })),
      walk_errors,
    }),
  });
  await chat.send(`sort ${folder} by the contents of the files`);
  expect(last("alternatives").alternatives.options.map(({ id }) => id)).toEqual(["read", "names"]);
  expect([count("preview_sort"), said().includes("Analyze file contents")]).toEqual([0, true]);

  await chat.act({ type: "alternative.choose", blockId: last("alternatives").id, optionId: "names" });
  expect([count("preview_sort"), last("plan").plan.status]).toEqual([1, "ready"]);
  expect(settings).toEqual({});
});

test.each([
  ["I will do that.", true],
  ["Which files do you mean?", false],
  ["Sort to Clio on the page [Integrations](/integrations).", false],
  ["I sorted them. See [Activity](/history).", true],
  ["Just the names.", false, "can you see whats on my photos or just what theyre called"],
])("after “%s” a plan is offered: %s", async (text, isOffered, wish = "sort my Work to Clio") => {
  const agent: Agent = async ({ turn }) => {
    turn.add({ kind: "text", text });
    return { outcome: "answered" };
  };
  const { chat, said } = start({ get_llm_settings: () => ({ strategy: "cloud" }) }, agent);
  await chat.send(wish);
  expect(said().includes("This answer moved no files")).toBe(isOffered);
});

test.each([
  ["move Letters into Old", true],
  ["move the folder Letters into the folder Old", true],
  ["sort by type", false],
  ["move everything into folders by type", false],
  ["move the files into folders by year", false],
])("without a model, %j is beyond the chat: %s", async (wish, isBeyond) => {
  const lacksModel = vi.spyOn(ai, "lacksModel", "get").mockReturnValue(true);
  onTestFinished(() => lacksModel.mockRestore());
  const { chat, said, count, last } = start({
    apply_sort: () => ({ sessionId: "s1", movedFiles: 2, renamedFiles: 0, failedFiles: 0, skippedFiles: 0 }),
  });
  await chat.send(kSort);
  await chat.act({ type: "plan.apply", blockId: last("plan").id });
  const planned = count("preview_sort");
  await chat.send(wish);
  expect(said().includes("No language model is set up yet")).toBe(isBeyond);
  expect(said()).not.toContain("I didn’t find a folder");
  expect(count("preview_sort") - planned).toBe(isBeyond ? 0 : 1);
});

test("a claim of the help that files have moved is set right, in simple mode, too", async () => {
  const { chat, said } = start({ chat_send_message: () => "All done! I have sorted everything." });
  await chat.send("could you please make it nice");
  expect(said()).toContain("This answer moved no files.");
  await chat.send("what is a Space?");
  expect(said().split("This answer moved no files.")).toHaveLength(3);
});
