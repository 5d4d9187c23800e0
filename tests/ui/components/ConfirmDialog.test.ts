import { render, screen } from "@testing-library/svelte";
import { tick } from "svelte";
import { beforeEach, expect, test, vi } from "vitest";
import ConfirmDialog from "../../../ui/components/ConfirmDialog.svelte";

beforeEach(() => {
  document.body.innerHTML = `<button id="outside">Delete rule</button>`;
  document.getElementById("outside")!.focus();
});

async function open(more = {}) {
  const answers = { onconfirm: vi.fn(), oncancel: vi.fn() };
  const dialog = render(ConfirmDialog, { open: true, title: "Delete this rule?", ...answers, ...more });
  await tick();
  return { ...answers, dialog };
}

function press(key: string, shiftKey = false, code = key) {
  const event = new KeyboardEvent("keydown", { key, code, shiftKey, bubbles: true, cancelable: true });
  document.activeElement!.dispatchEvent(event);
  return event;
}

const focused = () => document.activeElement!.textContent!.trim();

test("the way out has the focus first, and closing gives it back", async () => {
  const { oncancel, onconfirm } = await open();
  expect(focused()).toBe("Cancel");

  press("Escape");
  await tick();
  expect(screen.queryByRole("alertdialog")).toBeNull();
  expect(oncancel).toHaveBeenCalledOnce();
  expect(onconfirm).not.toHaveBeenCalled();
  expect(focused()).toBe("Delete rule");
});

test("Tab goes round inside the dialog", async () => {
  await open();
  expect(press("Tab").defaultPrevented).toBe(false); // The browser itself goes on to Confirm.
  press("Tab", true);
  expect(focused()).toBe("Confirm");
  press("Tab");
  expect(focused()).toBe("Cancel");
  press("Unidentified", true, "Tab"); // Shift+Tab, as the real window tells it.
  expect(focused()).toBe("Confirm");
  press("Tab");

  document.getElementById("outside")!.focus();
  press("Tab");
  expect(focused()).toBe("Cancel");
});

test("a choice that is not possible yet is passed over and does nothing", async () => {
  const { onconfirm } = await open({ confirmDisabled: true });
  screen.getByText("Confirm").click();
  await tick();
  expect(onconfirm).not.toHaveBeenCalled();
  expect(screen.queryByRole("alertdialog")).not.toBeNull();

  press("Tab");
  expect(focused()).toBe("Cancel");
});

test("a click beside the card cancels, a click on it does not", async () => {
  const { oncancel } = await open();
  const card = screen.getByRole("alertdialog");
  card.click();
  expect(oncancel).not.toHaveBeenCalled();

  const press = (element: Element) =>
    element.dispatchEvent(new PointerEvent("pointerdown", { bubbles: true }));
  press(card); // To select a text.
  card.parentElement!.click();
  expect(oncancel).not.toHaveBeenCalled();
  press(card.parentElement!);
  card.parentElement!.click();
  expect(oncancel).toHaveBeenCalledOnce();
});

test("only the topmost dialog takes keys, and closing it leads back into the one below", async () => {
  const below = await open({ confirmLabel: "Below" });
  screen.getByText("Below").focus();
  const above = await open({ confirmLabel: "Above" });

  press("Escape");
  await tick();
  expect(above.oncancel).toHaveBeenCalledOnce();
  expect(below.oncancel).not.toHaveBeenCalled();
  expect(focused()).toBe("Below");
});
