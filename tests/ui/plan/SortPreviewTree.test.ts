import { render, screen } from "@testing-library/svelte";
import { tick } from "svelte";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import SortPreviewTree from "../../../ui/plan/SortPreviewTree.svelte";
import type { PlanRow } from "../../../ui/plan/planTree";
import { takenIn } from "../../../ui/plan/planReview";
import { startCore } from "../core";

beforeEach(() => void startCore());
afterEach(() => void (document.body.innerHTML = ""));

const row = (file: string, targetFolder: string, more: Partial<PlanRow> = {}): PlanRow => ({
  file,
  targetFolder,
  sourcePath: `/home/t/in/${file}`,
  ...more,
});

const plan = [
  row("b.txt", "Work\\2024", { rename: "b.txt" }), // Models repeat a name that is to stay.
  row("a.txt", "Work/2024", { rename: "first.txt" }),
  row("c.txt", " Work / "),
  row("d.txt", ""),
];

// The page keeps what was left out, as a page does.
function show(more = {}) {
  let skipped: ReadonlySet<string> = new Set();
  const changes = { onRetargetFolder: vi.fn(), onRetargetFile: vi.fn() };
  const onSkippedChange = (now: ReadonlySet<string>) => {
    skipped = now;
    void view.rerender({ skipped });
  };
  const props = { items: plan, sourceRoot: "/home/t/in/", skipped, onSkippedChange, ...changes, ...more };
  const view = render(SortPreviewTree, props);
  const left = () => [...skipped].map((path) => path.split("/").at(-1)).sort();
  return { ...changes, left };
}

const kTicks = { true: "x", false: " ", mixed: "-" };

// Each line as it is read: its depth, its tick and its words.
function lines() {
  return screen.queryAllByRole("treeitem").map((line) => {
    const depth = "  ".repeat(Number(line.getAttribute("aria-level")) - 1);
    const words = line.textContent!.replace(/\s+/g, " ").trim();
    return `${depth}[${kTicks[line.getAttribute("aria-checked") as keyof typeof kTicks]}] ${words}`;
  });
}

test("a folder that isn't there yet is called new", () => {
  show({ newFolders: new Set(["Work/2024"]) });
  expect(lines().filter((line) => line.includes("new"))).toEqual([expect.stringMatching(/2024 ?new/)]);
});

async function press(...keys: string[]) {
  for (const key of keys) {
    const event = new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true });
    document.activeElement!.dispatchEvent(event);
    await tick();
  }
}

async function click(element: Element) {
  element.dispatchEvent(new MouseEvent("click", { bubbles: true }));
  await tick();
}

const focusTree = () => screen.getByRole("tree").focus();

async function type(text: string, key: string) {
  const field = screen.getByRole("combobox") as HTMLInputElement;
  field.value = text;
  field.dispatchEvent(new Event("input", { bubbles: true }));
  await press(key);
}

test("a plan is the tree of its folders, sorted by name", () => {
  show();
  expect(lines()).toEqual([
    "[x] (top level) 1/1",
    "  [x] d.txt",
    "[x] Work 3/3",
    "  [x] 2024 2/2",
    "    [x] a.txt → first.txt",
    "    [x] b.txt",
    "  [x] c.txt",
  ]);
});

test("a click on a folder's box leaves all of it out when some are in, and takes all in when none is", async () => {
  const { left } = show();
  const box = () => screen.getAllByRole("treeitem")[2]!.querySelector("[data-tick]")!;
  await click(screen.getAllByRole("treeitem")[6]!);
  expect(left()).toEqual(["c.txt"]);
  expect(lines()[2]).toBe("[-] Work 2/3");
  await click(box());
  expect(left()).toEqual(["a.txt", "b.txt", "c.txt"]);
  await click(box());
  expect(left()).toEqual([]);
  expect(lines()).toHaveLength(7); // It never opened or closed anything.
});

test("the keyboard alone walks, opens, closes and ticks", async () => {
  const { left } = show();
  focusTree();
  await press("End", "ArrowLeft", "ArrowLeft"); // To its folder, which closes.
  expect(lines().at(-1)).toBe("[x] Work 3/3");
  await press("ArrowRight", "ArrowRight", "ArrowRight", " ");
  expect(left()).toEqual(["a.txt"]);
  const current = screen.getByRole("tree").getAttribute("aria-activedescendant");
  expect(document.getElementById(current!)!.textContent).toContain("a.txt");
});

test.each([
  ["another folder", "Home/2024", "Enter", [["Work/2024", "Home/2024"]]],
  ["the same one", " Work/2024 ", "Enter", []],
  ["nothing", "  ", "Enter", []],
  ["a change of mind", "Home", "Escape", []],
])("a folder is sent to %s", async (_, text, key, changes) => {
  const onkeydown = vi.fn();
  document.addEventListener("keydown", onkeydown);
  const { onRetargetFolder } = show();
  focusTree();
  await press("ArrowDown", "ArrowDown", "ArrowDown", "Enter");
  onkeydown.mockClear();
  await type(text, key);
  expect(onRetargetFolder.mock.calls).toEqual(changes);
  expect(document.activeElement).toBe(screen.getByRole("tree"));
  expect(onkeydown).not.toHaveBeenCalled(); // Escape ends the typing and nothing else.
  document.removeEventListener("keydown", onkeydown);
});

test("without a way to change destinations there is no button for it", () => {
  show({ onRetargetFolder: undefined, onRetargetFile: undefined });
  expect(screen.queryAllByRole("button")).toEqual([]);
});

test("a folder of more than fifty files is closed at first, and a long one is drawn in part", async () => {
  const many = (count: number, folder: string) =>
    Array.from({ length: count }, (_, n) => row(`${folder}${n}.txt`, folder));
  show({ items: [...many(50, "A"), ...many(10_000, "B")] });
  focusTree();
  await press("End");
  expect(lines().at(-1)).toBe("[x] B 10,000/10,000");
  await press("ArrowRight", "End");
  expect(lines().at(-1)).toBe("  [x] B9999.txt");
  expect(lines().length).toBeLessThan(60);
});

test("exact copies stand in a group of their own", async () => {
  const duplicates = ["x/a.txt", "a (1).txt"].map((relPath, n) => ({
    key: `${n}`,
    name: relPath.split("/").at(-1)!,
    relPath,
    keptRelPath: "a.txt",
    size: 1,
  }));
  const onDuplicatesUntickedChange = vi.fn();
  const duplicatesNotes = { unreadable: 0, cloudOnly: 1, hardLinks: 2 };
  show({ reviewSection: "duplicates", duplicates, duplicatesNotes, onDuplicatesUntickedChange });
  expect(lines()).toEqual([
    "[x] _Duplicates duplicates 2/2",
    "  [x] a.txt x/a.txt copy of a.txt",
    "  [x] a (1).txt copy of a.txt",
  ]);
  screen.getByText("1 online-only file not downloaded or checked · 2 hard links counted once");
  focusTree();
  await press(" ", "ArrowDown", " ");
  expect(onDuplicatesUntickedChange.mock.calls).toEqual([[new Set(["0", "1"])], [new Set(["0"])]]);
});

test("a file whose name is no text can't be ticked, also not with its folder", async () => {
  const reasonPhrase = { code: "sort.name_is_no_text" as const, facts: {} };
  const items = [row("a.txt", "Work"), row("caf\uFFFD.txt", "Work", { leftInPlace: true, reasonPhrase })];
  const { left } = show({ items, skipped: new Set(items.map(({ sourcePath }) => sourcePath!)) });
  focusTree();
  await press("End", " ");
  expect(lines()[2]).toMatch(/^ {2}\[ \] caf\uFFFD.txt Its name is not valid text/);
  await press("Home", " ");
  expect(left()).toEqual(["caf\uFFFD.txt"]);
  expect(lines()[0]).toBe("[-] Work 1/2");
});

test("what stays stands behind all folders, and a file that is ticked there gets a folder first", async () => {
  const problemWith = (folder: string) => (folder.startsWith("Work") ? undefined : "Only Work");
  const stays = { leftInPlace: true, reason: "An installer" };
  const items = [
    row("a.exe", "(stays)", stays),
    row("b.exe", "(stays)", { ...stays, meantFolder: "Programs" }),
    row("z.txt", "Zoo"),
  ];
  const { left, onRetargetFile } = show({
    items,
    problemWith,
    skipped: new Set(["a.exe", "b.exe"].map((name) => `/home/t/in/${name}`)),
  });
  expect(lines()).toEqual([
    "[x] Zoo 1/1",
    "  [x] z.txt",
    "[ ] Stay where they are 2",
    "  [ ] a.exe An installer",
    "  [ ] b.exe An installer",
  ]);
  focusTree();
  await press("End", " ");
  expect(left()).toEqual(["a.exe"]);
  await press("ArrowUp", " ");
  expect(left()).toEqual(["a.exe"]);
  screen.getByText("Choose a folder for it.");
  await type("Home", "Enter");
  expect(screen.getByRole("alert").textContent).toBe("Only Work");
  expect(onRetargetFile).not.toHaveBeenCalled();
  await type("Work/old", "Enter");
  expect(onRetargetFile).toHaveBeenCalledWith("/home/t/in/a.exe", "Work/old");
  expect(left()).toEqual([]);
});

test("a double click on a file that stays hits no other: its row waits until the pointer leaves the list", async () => {
  const stays = { leftInPlace: true, meantFolder: "Programs" };
  const left = ["a.exe", "b.exe"].map((name) => row(name, "(stays)", stays));
  let skipped: ReadonlySet<string> = new Set(left.map(({ sourcePath }) => sourcePath!));
  const items = () => left.map((file) => (skipped.has(file.sourcePath!) ? file : takenIn(file)));
  const onSkippedChange = (now: ReadonlySet<string>) => {
    skipped = now;
    void view.rerender({ items: items(), skipped });
  };
  const view = render(SortPreviewTree, {
    items: items(),
    skipped,
    onSkippedChange,
    sourceRoot: "/home/t/in",
  });
  const second = () => screen.getAllByRole("treeitem")[1]!;
  await click(second());
  expect(lines()).toEqual(["[-] Stay where they are 2", "  [x] a.exe → Programs", "  [ ] b.exe"]);
  await click(second());
  expect(skipped.size).toBe(2);
  await click(second());
  screen.getByRole("tree").dispatchEvent(new PointerEvent("pointerleave"));
  await tick();
  expect(lines()).toEqual(["[x] Programs 1/1", "  [x] a.exe", "[ ] Stay where they are 1", "  [ ] b.exe"]);
});
