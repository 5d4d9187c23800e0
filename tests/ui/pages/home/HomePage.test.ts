import { render, screen, waitFor } from "@testing-library/svelte";
import { expect, onTestFinished, test, vi } from "vitest";
import HomePage from "../../../../ui/pages/home/HomePage.svelte";
import { ai } from "../../../../ui/state/ai.svelte";
import { startCore } from "../../core";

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

test("what only a model can do is not offered without one", async () => {
  startCore({ suggest_onboarding_folders: () => [], get_sort_history: () => ({ sessions: [] }) });
  const lacksModel = vi.spyOn(ai, "lacksModel", "get").mockReturnValue(true);
  onTestFinished(() => lacksModel.mockRestore());
  render(HomePage);
  await screen.findByRole("button", { name: "Find duplicate files" });
  expect(screen.queryByRole("button", { name: "Give each client its own folder" })).toBeNull();
});
