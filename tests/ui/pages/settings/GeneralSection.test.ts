import { fireEvent, render, screen, waitFor } from "@testing-library/svelte";
import { expect, test } from "vitest";
import GeneralSection from "../../../../ui/pages/settings/GeneralSection.svelte";
import { loadSpaces } from "../../../../ui/spaces/spaces.svelte";
import { startCore } from "../../core";

async function open(
  stored: Record<string, string>,
  save: (args: { key: string; value: string }) => unknown,
  backendAvailable = true,
  more: Parameters<typeof startCore>[0] = {},
) {
  startCore({
    ...more,
    get_autostart: () => false,
    get_ocr_status: () => ({ enabled: backendAvailable, backendAvailable }),
    get_ocr_languages: () => (stored.ocr_languages ? [stored.ocr_languages] : ["fr", "en-US"]),
    get_setting: ({ key }: { key: string }) => stored[key],
    save_setting: save,
    track_event: () => {},
  });
  render(GeneralSection);
  const limit = screen.getByRole<HTMLInputElement>("spinbutton");
  await waitFor(() => expect(limit.disabled).toBe(false));
  return limit;
}

test.for([
  ["", "1024"],
  ["-5", "1024"],
  ["large", "1024"],
  ["0", "0"],
  [" 300 MB", "300"],
] as const)("a stored backup limit of %j is shown as %s", async ([stored, shown]) => {
  expect((await open({ backup_size_limit_mb: stored }, () => {})).value).toBe(shown);
});

test.for([
  ["1500.9", "1500"],
  ["0", "0"],
  ["-3", "0"],
] as const)("a typed backup limit of %j is saved as %s", async ([typed, saved]) => {
  const values: string[] = [];
  const limit = await open({}, ({ value }) => void values.push(value));
  await fireEvent.change(limit, { target: { value: typed } });
  await waitFor(() => expect(values).toEqual([saved]));
  expect(limit.value).toBe(saved);
});

test("an emptied backup limit keeps the old one, and nothing is saved", async () => {
  const values: string[] = [];
  const limit = await open({ backup_size_limit_mb: "300" }, ({ value }) => void values.push(value));
  await fireEvent.change(limit, { target: { value: "" } });
  await waitFor(() => expect(limit.value).toBe("300"));
  expect(values).toEqual([]);
});

test("a setting that cannot be saved shows what still holds", async () => {
  const limit = await open({ rename_by_default: "true", backup_size_limit_mb: "300" }, () =>
    Promise.reject("no"),
  );
  const renames = screen.getByRole<HTMLButtonElement>("switch", { name: "Rename files by default" });
  await fireEvent.click(renames);
  await screen.findByText(/^Could not save this setting/);
  expect(renames.getAttribute("aria-checked")).toBe("true");

  await fireEvent.change(limit, { target: { value: "500" } });
  await waitFor(() => expect(limit.disabled).toBe(false));
  expect(limit.value).toBe("300");
});

test("the OCR language is saved, and the automatic one is told", async () => {
  const stored: Record<string, string> = { ocr_languages: "de-DE" };
  let isDiskFull = false;
  await open(stored, ({ key, value }) => (isDiskFull ? Promise.reject("no") : void (stored[key] = value)));
  const list = screen.getByRole<HTMLSelectElement>("combobox", { name: "OCR language" });
  expect(list.value).toBe("de-DE");
  expect(screen.queryByText(/^Currently using/)).toBeNull();

  await fireEvent.change(list, { target: { value: "" } });
  await screen.findByText("Currently using French and English.");
  expect(stored.ocr_languages).toBe("");

  isDiskFull = true;
  await fireEvent.change(list, { target: { value: "ja-JP" } });
  await screen.findByText(/^Could not save this setting/);
  await waitFor(() => expect(list.value).toBe(""));
});

test.for([
  ["on", {}, true, 2],
  ["off", { ocr_enabled: "0" }, true, 1],
  ["not installed", {}, false, 0],
] as const)("with OCR %s, only rows that matter are shown", async ([, stored, isInstalled, rows]) => {
  await open(stored, () => {}, isInstalled);
  expect(screen.queryAllByLabelText(/OCR/)).toHaveLength(rows);
});

test("turning file contents on offers to read the folders, and does so when asked", async () => {
  const read: string[] = [];
  const space = (folderPath: string, more = {}) => ({ id: folderPath, folderPath, kgIngest: true, ...more });
  await open({}, () => {}, true, {
    get_spaces: () => [
      space("/a"),
      space("/b", { paused: true }),
      space("/c", { kgIngest: false }),
      space("/d"),
    ],
    get_watcher_status: () => ({}),
    get_or_create_device_id: () => "d",
    ingest_directory: ({ directory }: { directory: string }) => {
      read.push(directory);
      return { totalFiles: 0, remaining: 0, errors: [] };
    },
  });
  await loadSpaces();
  await fireEvent.click(screen.getByRole("switch", { name: "Analyze file contents" }));
  await fireEvent.click(await screen.findByRole("button", { name: "Read my folders" }));
  await waitFor(() => expect(read).toEqual(["/a", "/d"]));
  expect(screen.queryByRole("button", { name: "Read my folders" })).toBeNull();
});
