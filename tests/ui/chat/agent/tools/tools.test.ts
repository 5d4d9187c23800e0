import { afterEach, expect, test, vi } from "vitest";
import type { ToolEnvironment } from "../../../../../ui/chat/agent/tools/tool";
import { runTool } from "../../../../../ui/chat/agent/tools/tools";
import { ChatSortSkill } from "../../../../../ui/chat/plans/skill";
import { refuse, startCore } from "../../../core";

afterEach(() => void vi.restoreAllMocks());

const environment = {
  turn: { home: "/home/ann", conversation: { messages: [] } },
  folders: { resolve: () => undefined, meant: async (path: string) => path },
} as unknown as ToolEnvironment;
const renames = Array.from({ length: 101 }, (_, index) => ({ from: `${index}`, to: "a" }));

test.each([
  ["list_folder", [1], "not a JSON object"],
  ["list_folder", { path: "~" }, "your home folder"],
  ["list_folder", { path: "Downloads/../.ssh" }, "path_not_allowed"],
  ["list_folder", { path: "“the .ssh folder”" }, "app-data folder"],
  ["list_folder", { path: 7 }, "folder_not_found"],
  ["plan_sort", { folder: "/etc//" }, "a protected system folder"],
  ["plan_new_names", { renames }, "101 renames is more than one card takes"],
  ["plan_new_names", { renames: [{ from: "../a", to: "b" }] }, "path_not_allowed"],
  ["plan_moves", { moves: [{ item: "a", to: " " }, null] }, "No moves given"],
  ["plan_moves", { folder: "~/Documents", moves: [{ item: "In/a", to: "~/Documents/" }] }, "subfolders only"],
  [
    "plan_moves",
    { folder: "~/Documents/In", moves: [{ item: "a", to: "~/Documents/Out" }] },
    "for ~/Documents,",
  ],
  ["plan_moves", { folder: "~/Documents", moves: [{ item: "a", to: "~/Pictures" }] }, "offer_rule"],
  ["plan_moves", { folder: "~", moves: [{ item: "In/a", to: "In/Old" }] }, "for ~/In,"],
  ["plan_set_aside", { kinds: [] }, "never sets aside every file"],
  ["plan_set_aside", { kinds: ["images"], extensions: [".PDF"] }, "matches every filter"],
  ["plan_set_aside", { kinds: "pictures", larger_than_mb: 5 }, "Unknown kind"],
  ["plan_set_aside", { extensions: ["*"] }, "without the dot"],
  ["plan_set_aside", { modified_before: "2024-02-30" }, "must be a date"],
  ["plan_set_aside", { modified_before: "2999-01-01" }, "is after today"],
  ["plan_set_aside", { larger_than_mb: "5" }, "1 or more"],
  ["ask_user", { question: "Which?", options: ["One", " "] }, "2 to 4 options"],
])("%s refuses %j", async (name, given, words) => {
  const told = JSON.stringify(await runTool(environment, name, JSON.stringify(given)));
  expect(told.replaceAll("/home/ann", "~")).toContain(words);
});

test.each([
  ["Beach.jpg", "Letters/Sea.jpg", true],
  ["Beach", "~/In/Sea.jpg", true],
  ["Beach.jpg", "Letters/Beach.jpg", false],
  ["Beach.jpg", "Letters/Sea.jpg/", false],
  ["Beach.jpg", "Letters/There.jpg", false],
  ["main.js", "Node.js", false], // That is a folder, too.
  ["old.com", "Sites/new.com", false], // It is one itself.
  ["Plan 1.2", "v1.2", false],
  ["a.txt", "Dr. Smith", false],
])("%s into %s is a new name: %s", async (item, to, isName) => {
  const folders = ["Letters/There.jpg", "Node.js", "old.com"].map((way) => `/home/ann/In/${way}`);
  startCore({
    browse_directory: ({ path }: { path: string }) =>
      folders.includes(path) ? [] : refuse("", "folder.gone"),
  });
  const planned = vi.spyOn(ChatSortSkill, "moves").mockResolvedValue();
  const turn = { ...environment.turn, setFolder() {}, movingIn() {}, addedIds: [], signal: {} };
  const confirm = async () => ({ path: "/home/ann/In", name: "In" });
  const asking = { ...environment, turn, folders: { ...environment.folders, confirm } };
  const given = JSON.stringify({ folder: "~/In", moves: [{ item, to }] });
  const told = await runTool(asking as unknown as ToolEnvironment, "plan_moves", given);
  expect(String(told["message"]).includes("files keep their names")).toBe(isName);
  expect(planned).toHaveBeenCalledTimes(isName ? 0 : 1);
});

test.each([
  [["a", "b", "c"], ["d"]],
  [
    ["a", "b"],
    ["c", "d"],
  ],
  [["a"], []], // Only this one is meant.
  [["a", "b", "c", "d"], []],
])(
  "of four files %j get new names: the model is asked about %j, and the person told",
  async (named, left) => {
    startCore({ browse_directory: () => ["a", "b", "c", "d"].map((name) => ({ name, isDirectory: false })) });
    const said: string[] = [];
    const addedIds: string[] = [];
    const rename = { status: "ready", rows: [], moreRows: 1, safety: {} };
    const blocks = { get: () => ({ kind: "rename", rename }), add: ({ text = "" }) => said.push(text) };
    const turn = { ...environment.turn, ...blocks, setFolder() {}, movingIn() {}, addedIds, signal: {} };
    const planned = vi
      .spyOn(ChatSortSkill, "rename")
      .mockImplementation(async () => void addedIds.push("card"));
    const confirm = async () => ({ path: "/home/ann/In", name: "In" });
    const asking = { ...environment, turn, folders: { ...environment.folders, confirm } };
    const given = JSON.stringify({
      folder: "In",
      renames: named.map((from) => ({ from, to: `New ${from}` })),
    });
    const ask = () => runTool(asking as unknown as ToolEnvironment, "plan_new_names", given);
    if (left.length) expect((await ask())["message"]).toContain(`keep their names: ${left.join(", ")}.`);
    expect(planned).not.toHaveBeenCalled();
    expect(await ask()).toMatchObject({ status: "ready" });
    expect(said.map((text) => text.split(": ")[1])).toEqual(left.length ? [left.join(" and ")] : []);
  },
);

test.each([
  ["true", "Add one under Folders"],
  ["false", "Content analysis is off"],
])("when Quorva has read nothing (content analysis: %s), a search says %j", async (setting, words) => {
  startCore({
    typeahead_search: () => [],
    search_index_health: () => ({ contentRows: 0 }),
    get_setting: () => setting,
  });
  const shown: unknown[] = [];
  const lines = { add: () => (status: string, text: string) => shown.push([status, text]) };
  const turn = { ...environment.turn, signal: new AbortController().signal };
  const asking = { ...environment, turn, lines } as unknown as ToolEnvironment;
  await runTool(asking, "search_files", JSON.stringify({ query: "recipe" }));
  expect(shown).toEqual([["failed", expect.stringContaining(words)]]);
});

test("the model hears that the person has chosen another folder, and plans nothing for files of the first", async () => {
  const other = { path: "/home/ann/Documents/New", name: "New" };
  const messages = [{ id: "u_1", role: "user", text: "What is in Old, and what in New?" }];
  const turn = { ...environment.turn, conversation: { messages }, setFolder() {} };
  const folders = { ...environment.folders, confirm: async () => other };
  const asking = { ...environment, turn, folders } as unknown as ToolEnvironment;
  const note = `The person chose ${other.path} in place of /home/ann/Old.`;
  const ask = (name: string, given: object) => runTool(asking, name, JSON.stringify(given));
  expect(await ask("confirm_folder", { path: "Old" })).toEqual({ path: other.path, note });
  const moves = { folder: "Old", moves: [{ item: "a", to: "b" }] };
  expect(await ask("plan_moves", moves)).toMatchObject({ status: "error", path: other.path, note });
  expect(await ask("confirm_folder", { path: other.path })).toEqual({ path: other.path });
});

test("the undo of one file is told with that file and its folder", async () => {
  const file = "/home/ann/Documents/In/a.pdf";
  startCore({
    get_sort_history: () => ({
      sessions: [
        { id: "r", sessionType: "revert", folderPath: file, createdAt: "", prompt: "", opsTotal: 1 },
      ],
    }),
    get_session_details: () => ({ operations: [] }),
  });
  const turn = { ...environment.turn, signal: new AbortController().signal };
  const folders = { ...environment.folders, added: ["/home/ann/Documents"], standard: () => undefined };
  const lines = { add: () => () => {} };
  const asking = { ...environment, turn, folders, lines } as unknown as ToolEnvironment;
  const { sessions } = await runTool(asking, "get_activity", "{}");
  expect(sessions).toMatchObject([{ folder: "/home/ann/Documents/In", file: "a.pdf" }]);
});

const documents = "/home/ann/Documents";
test.each<[string, object, string, string, string[]?]>([
  ["the folder that is meant", { folder: "다운로드" }, "/home/ann/Downloads", "Downloads"],
  [
    "each that a single run is for, once",
    { folder: ["~/Documents", "~/Bikes", "~/Documents"], once: true },
    documents,
    "Documents and Bikes",
    ["/home/ann/Bikes"],
  ],
  [
    "those where most files lie, in place of the home folder",
    { folder: "~", once: true },
    documents,
    "Documents and Desktop", // There is none for downloads.
    ["/home/ann/Desktop"],
  ],
  ["none, when it stays and is for several", { folder: ["~/Documents", "~/Bikes"] }, "", ""],
])("a rule is offered for %s", async (_, given, folder, subtitle, alsoIn = []) => {
  const blocks: unknown[] = [];
  const turn = { ...environment.turn, add: (block: unknown) => blocks.push(block) };
  const folders = {
    ...environment.folders,
    meant: async (path: string) => path.replace("다운로드", "Downloads"),
    standard: (name: string) =>
      name === "Downloads" ? { name: "ann", path: "/home/ann" } : { name, path: `/home/ann/${name}` },
  };
  const asking = { ...environment, turn, folders } as unknown as ToolEnvironment;
  await runTool(asking, "offer_rule", JSON.stringify({ wish: "Move it", ...given }));
  const isOnce = "once" in given;
  expect(blocks).toMatchObject([{ rule: { draftId: `rule|${folder}`, subtitle, alsoIn, isOnce } }]);
});
