import { fireEvent, render, screen, waitFor } from "@testing-library/svelte";
import { expect, onTestFinished, test, vi } from "vitest";
import HomePage from "../../../../ui/pages/home/HomePage.svelte";
import { ai } from "../../../../ui/state/ai.svelte";
import { refuse, startCore } from "../../core";

const kChip = { name: "Sort Downloads by file type" };

test("somebody new is offered to sort their Downloads where there are any", async () => {
  const downloads = { path: "/home/ann/Downloads", name: "Downloads", fileCount: 3 };
  let folders = [downloads];
  startCore({
    get_setting: () => null,
    suggest_onboarding_folders: () => folders,
    get_sort_history: () => ({ sessions: [] }),
    "plugin:path|resolve_directory": ({ directory }: { directory: string }) =>
      directory === "downloads" ? downloads.path : "/home/ann",
  });
  const { unmount } = render(HomePage);
  await screen.findByText("3 files");
  screen.getByRole("button", kChip);
  unmount();

  folders = [];
  render(HomePage);
  await waitFor(() => expect(screen.queryByRole("button", kChip)).toBeNull());
});

test("each time the folders are offered they are counted, and those that are gone are not", async () => {
  const folders = ["Downloads", "Scans"].map((name) => ({ path: `/home/ann/${name}`, name, fileCount: 18 }));
  const there = new Map(folders.map(({ path }) => [path, 18]));
  startCore({
    suggest_onboarding_folders: () => folders,
    get_sort_history: () => ({ sessions: [] }),
    count_files_fast: ({ path }: { path: string }) => ({
      total: there.get(path) ?? refuse("There is no such folder", "folder.gone"),
    }),
  });
  render(HomePage);
  const button = await screen.findByRole("button", { name: "Choose a folder", expanded: false });
  const offered = () => screen.queryAllByRole("menuitemradio").map(({ textContent }) => textContent?.trim());
  await fireEvent.click(button);
  await waitFor(() => expect(offered()).toEqual(["Downloads 18 files", "Scans 18 files"]));
  await fireEvent.click(button);

  there.set(folders[0]!.path, 2); // They were sorted.
  there.delete(folders[1]!.path);
  await fireEvent.click(button);
  await waitFor(() => expect(offered()).toEqual(["Downloads 2 files"]));
});

test("what only a model can do is not offered without one", async () => {
  startCore({ suggest_onboarding_folders: () => [], get_sort_history: () => ({ sessions: [] }) });
  const lacksModel = vi.spyOn(ai, "lacksModel", "get").mockReturnValue(true);
  onTestFinished(() => lacksModel.mockRestore());
  render(HomePage);
  await screen.findByRole("button", { name: "Find duplicate files" });
  expect(screen.queryByRole("button", { name: "Give each client its own folder" })).toBeNull();
});

test("a folder that is dropped is meant, a file in its folder, and words and links are words", async () => {
  const core = startCore({
    suggest_onboarding_folders: () => [],
    get_sort_history: () => ({ sessions: [] }),
    count_files_fast: ({ path }: { path: string }) =>
      path.endsWith(".pdf") ? refuse("No", "folder.is_none") : { total: 1 },
  });
  render(HomePage);
  const field = screen.getByRole<HTMLTextAreaElement>("textbox");
  // Answers whether the web view may do as it likes.
  const drag = (type: string, list = "", types = ["text/uri-list"]) => {
    const dataTransfer = { types, getData: () => list };
    return fireEvent(
      field,
      Object.assign(new Event(type, { bubbles: true, cancelable: true }), { dataTransfer }),
    );
  };
  async function drop(path: string) {
    await drag("dragenter");
    expect(await drag("drop")).toBe(false);
    core.send("paths-dragged", { paths: [path] }); // The core is late.
  }

  await drop("/home/ann/My letters");
  await screen.findByText("My letters");
  expect(field.value).toBe("");
  await drop("/home/ann/Bills/rent.pdf");
  await screen.findByText("Bills");
  expect(field.value).toBe("“rent.pdf” ");
  const paste = (text: string) => {
    const clipboardData = { getData: (type: string) => (type === "text/plain" ? text : "") };
    const event = new Event("paste", { bubbles: true, cancelable: true });
    return fireEvent(field, Object.assign(event, { clipboardData }));
  };
  expect(await paste("file:///home/ann/100%25%20mine\r\n")).toBe(false);
  await screen.findByText("100% mine");
  expect(await paste("see file:///home")).toBe(true);
  await drag("dragenter");
  expect(await drag("drop", "https://example.org")).toBe(true);
  expect(await drag("drop", "", ["text/plain"])).toBe(true);
});

test("what is sent while an answer takes its time waits for it, unless it says stop", async () => {
  const dialogs: { folder: string; close: () => void }[] = [];
  startCore({
    suggest_onboarding_folders: () => [],
    get_sort_history: () => ({ sessions: [] }),
    "plugin:path|resolve_directory": () => "/home/ann",
    select_directory: ({ defaultPath: folder }: { defaultPath: string }) =>
      new Promise((resolve) => dialogs.push({ folder, close: () => resolve(null) })),
  });
  render(HomePage);
  const field = () => screen.getByRole<HTMLTextAreaElement>("textbox");
  const type = async (value: string) => {
    await fireEvent.input(field(), { target: { value } });
    await fireEvent.keyDown(field(), { key: "Enter" });
  };
  const asksFor = (name: string) =>
    vi.waitUntil(() => dialogs.at(-1)?.folder === `/home/ann/${name}`, { timeout: 200_000 });
  await type("sort /home/ann/Work by type");
  await asksFor("Work");
  await type("sort /home/ann/Diary by type");
  await type("sort /home/ann/Notes by type");
  await screen.findByText("“sort /home/ann/Notes by type” Goes out once this answer is ready");
  expect([field().value, dialogs.length]).toEqual(["", 1]);
  await fireEvent.input(field(), { target: { value: "half a sen" } });
  dialogs[0]!.close();
  await asksFor("Diary");
  dialogs[1]!.close();
  await asksFor("Notes");
  expect([field().value, screen.queryByText(/Goes out/)]).toEqual(["half a sen", null]);
  await type("no wait, sort /home/ann/Bills by type");
  await asksFor("Bills");
  expect(field().value).toBe("");
});
