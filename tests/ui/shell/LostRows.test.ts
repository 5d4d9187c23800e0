import { render, screen, waitFor } from "@testing-library/svelte";
import { expect, test } from "vitest";
import LostRows from "../../../ui/shell/LostRows.svelte";
import { startCore } from "../core";

test("what a damaged database has lost is told by the pages that show it, until the notice is closed", async () => {
  const core = startCore({ get_setting: () => '["settings","activity"]', save_setting: () => {} });
  render(LostRows);
  await screen.findByText(/missing here: Settings and Activity\./);
  screen.getByText(/No AI model is asked/);
  screen.getByRole("button", { name: "Close" }).click();
  await waitFor(() => expect(screen.queryByRole("alert")).toBeNull());
  expect(core.calls).toContainEqual({ command: "save_setting", args: { key: "lost_rows", value: "" } });
});
