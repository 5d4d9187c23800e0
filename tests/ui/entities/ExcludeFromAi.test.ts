import { render, screen } from "@testing-library/svelte";
import { expect, test, vi } from "vitest";
import ExcludeFromAi from "../../../ui/entities/ExcludeFromAi.svelte";
import { startCore } from "../core";

test("the box never shows an exclusion that is not stored", async () => {
  const relay_get_excluded = vi.fn().mockRejectedValueOnce("locked").mockResolvedValue(false);
  const relay_set_excluded = vi.fn().mockRejectedValueOnce("disk full").mockResolvedValue(null);
  startCore({ relay_get_excluded, relay_set_excluded });
  const onerror = vi.fn();
  render(ExcludeFromAi, { id: "ann", kind: "person", onerror });
  const box = screen.getByRole<HTMLInputElement>("checkbox");

  const retry = await screen.findByRole("button", { name: "Try again" });
  expect(box.disabled).toBe(true);
  retry.click();
  await vi.waitFor(() => expect(box.disabled).toBe(false));

  box.click();
  await vi.waitFor(() => expect(onerror).toHaveBeenLastCalledWith("disk full"));
  expect(box.checked).toBe(false);

  box.click();
  await vi.waitFor(() => expect(box.checked).toBe(true));
  expect(relay_set_excluded).toHaveBeenLastCalledWith({ entityId: "ann", excluded: true });
});
