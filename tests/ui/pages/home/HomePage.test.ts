import { render, screen, waitFor } from "@testing-library/svelte";
import { expect, test } from "vitest";
import HomePage from "../../../../ui/pages/home/HomePage.svelte";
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
