// The way of somebody new, from the first start on: the real program and its real service, on a computer that has
// no language model.
import { expect, test } from "vitest";
import { useBrowser } from "./browser";
import { look, write } from "./folder";
import { catchAddresses, makeHome, startQuorva } from "./quorva";
import { signUp } from "./signUp";
import { press } from "./sorting";

const newProfile = useBrowser();

async function openWindow(url: string) {
  const page = await (await newProfile()).newPage();
  await page.goto(url);
  return page;
}

test("somebody new signs up, sorts a folder, puts it back, and is known after a restart", async () => {
  const home = makeHome();
  const folder = `${home}/Downloads`;
  write(folder, {
    "May bill.pdf": "May",
    "beach.jpg": "beach",
    "song.mp3": "song",
    "old/notes.txt": "notes",
  });
  const before = look(folder);
  const nextAddress = catchAddresses(home);
  const first = await startQuorva(home);
  const window = await openWindow(first.url);
  await signUp(home, window, async () => openWindow(await nextAddress()));

  await press(window, "Advanced");
  await window.getByRole("link", { name: "Sort" }).click();
  first.chooseFolder(folder);
  await window.getByText("Drop a folder here").click();
  await window.getByText("3 files · ~").waitFor();
  await window.keyboard.type("Music apart, bills by month");
  await press(window, "Preview changes");
  await press(window, "Group by type instead");
  await window.getByText("No language model was used").waitFor();

  // The note leads to the settings, and the plan is still there afterwards.
  await window.getByRole("link", { name: "AI processing settings" }).click();
  await window.getByRole("heading", { name: "AI processing" }).waitFor();
  await window.getByRole("link", { name: "Sort" }).click();
  await window.getByText("3 of 3 files will be moved").waitFor();

  const song = window.getByRole("treeitem").filter({ hasText: "song.mp3" });
  await song.hover();
  await song.getByRole("button").click();
  await window.keyboard.type("Songs");
  await window.keyboard.press("Enter");
  await window.getByRole("treeitem").filter({ hasText: "beach.jpg" }).click(); // It stays.
  await press(window, "Apply Changes");
  await window.getByText("2 files moved to their new locations").waitFor();
  const files = look(folder).flatMap((file) => ("holds" in file ? [file.path] : []));
  expect(files).toEqual(["Documents/May bill.pdf", "Songs/song.mp3", "beach.jpg", "old/notes.txt"]);

  await press(window, "Add to Folders");
  await window.getByRole("link", { name: "View in Folders" }).waitFor();
  expect(await first.call("get_spaces", {})).toMatchObject([{ folderPath: folder, kgIngest: false }]);

  await window.getByRole("link", { name: "Undo in Activity" }).click();
  await press(window, "Undo");
  await press(window, "Confirm Undo");
  await window.getByRole("heading", { name: "Undo Complete" }).waitFor();
  expect(look(folder)).toEqual(before);
  expect(await first.quit()).toBe(0);

  const second = await startQuorva(home);
  await window.goto(second.url);
  await window.getByText("Welcome back.").waitFor();
});
