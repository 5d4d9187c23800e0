import { fireEvent, render, screen } from "@testing-library/svelte";
import { expect, test, vi } from "vitest";
import { setSignedIn } from "../../../../ui/account/account.svelte";
import type { Row } from "../../../../ui/pages/integrations/drive/driveCalls";
import DriveDrawer from "../../../../ui/pages/integrations/drive/DriveDrawer.svelte";
import { DriveSort } from "../../../../ui/pages/integrations/drive/driveSort.svelte";
import { click } from "../../click";

const { askService } = vi.hoisted(() => ({
  askService: vi.fn<(path: string, request: { body: string }) => Promise<Response>>(),
}));
vi.mock("../../../../ui/account/webService", () => ({ askService, isServiceHere: true }));
setSignedIn({ token: "token", refreshToken: "", email: "ann@example.com" });

// A sort of the folder "Papers". Answers the rows that an apply has sent.
async function showPlan(rows: Pick<Row, "targetFolder" | "renamed_file">[], applied = {}) {
  const sent: Row[] = [];
  const sortingPlan = rows.map((row, n) => ({ file_id: `${n}`, file: `${n}.pdf`, ...row }));
  const presentFolders = [".", "Work"];
  const preview = { sortingPlan, newFolders: [], presentFolders, subfolders_skipped: [], drive: {} };
  askService.mockImplementation(async (path, { body }) => {
    if (path.includes("preview")) return Response.json(preview);
    if (path.includes("apply")) sent.push(...JSON.parse(body).plan.sortingPlan);
    return Response.json({ moved: 0, skipped: 0, failed: 0, results: [], ...applied });
  });
  const sort = new DriveSort({ id: "1", name: "Papers" }, () => {});
  sort.prompt = "By topic";
  await sort.makePreview();
  render(DriveDrawer, { sort, onreconnect() {}, onclose() {} });
  return sent;
}

test("a plan tells moves from new names, names the sorted folder, and leaves out what can't go", async () => {
  const sent = await showPlan([
    { targetFolder: "." },
    { targetFolder: "", renamed_file: "Lease.pdf" },
    { targetFolder: "Taxes" },
    { targetFolder: "Taxes" },
    { targetFolder: "Taxes" },
  ]);
  const field = (n: number) => screen.getByLabelText<HTMLInputElement>(`Destination folder for ${n}.pdf`);
  expect([0, 1, 2].map((n) => field(n).value || field(n).placeholder)).toEqual([
    "Papers",
    "Stays where it is",
    "Taxes",
  ]);
  screen.getByText("4 files to move");
  screen.getByText("1 file to rename");

  await fireEvent.input(field(2), { target: { value: "Taxes//2024" } });
  await fireEvent.input(field(3), { target: { value: "" } });
  screen.getByText(/^Stays where it is: /); // Only where the folder is wrong.
  await fireEvent.change(field(4), { target: { value: "work" } });
  screen.getByText("2 files to move");
  expect(screen.queryByText("New folders to create")).toBeNull();
  await click(screen.getByRole("button", { name: "Apply (3 files)" }));
  await screen.findByText("No file was moved.");
  expect(sent.map(({ targetFolder }) => targetFolder)).toEqual([".", "", "Work"]);
});

test.each([
  [{ targetFolder: "Taxes" }, { moved: 1 }, "Sorted 1 file.", "success"],
  [{ targetFolder: "", renamed_file: "Lease.pdf" }, { moved: 1 }, "Done. Renamed 1 file.", "success"],
  [{ targetFolder: "Taxes" }, { skipped: 1 }, "No file was moved. 1 skipped: already in place", "warning"],
  [{ targetFolder: "Taxes" }, { failed: 2 }, "No file was moved. 2 failed: Google Drive refused", "warning"],
])("an apply of %j that answers %j", async (row, applied, text, tone) => {
  await showPlan([row], applied);
  await click(screen.getByRole("button", { name: "Apply (1 file)" }));
  await screen.findByRole("button", { name: "Undo sort" });
  const outcome = screen.getByRole("status");
  expect(outcome.textContent.replace(/\s+/g, " ")).toContain(text);
  expect(outcome.outerHTML).toContain(tone);
});

test.each([
  ["By topic", false],
  ["Put the date first in all names", true],
  ["Die Protokolle in den Ordner Protokolle und dabei umbenennen in JJJJ-MM-TT Protokoll", true],
])("'%s' asks for new names: %s", async (wish, rename_files) => {
  askService.mockClear();
  const sort = new DriveSort({ id: "1", name: "Papers" }, () => {});
  sort.prompt = wish;
  await sort.makePreview();
  expect(JSON.parse(askService.mock.calls[0]![1].body)).toMatchObject({ rename_files });
});
