import { fireEvent, waitFor } from "@testing-library/svelte";
import { expect } from "vitest";

// A click that is meant: on a button that moves files it comes when that takes one.
export async function click(button: HTMLElement) {
  if ("movesFiles" in button.dataset) {
    await waitFor(() => expect(button.getAttribute("aria-disabled")).toBe("false"), { timeout: 60_000 });
  }
  await fireEvent.click(button);
}
