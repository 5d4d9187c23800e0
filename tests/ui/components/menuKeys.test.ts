import { expect, test } from "vitest";
import { moveInMenu } from "../../../ui/components/menuKeys";

function openMenu() {
  document.body.innerHTML = `<div role="menu" tabindex="-1"><hr>
    <button role="menuitem">Open</button><button role="menuitemradio">Pause</button><button role="menuitem">Delete</button>
  </div>`;
  const menu = document.querySelector<HTMLElement>("[role=menu]")!;
  let isOpen = true;
  menu.onkeydown = (event) => moveInMenu(event, () => (isOpen = false));
  menu.focus();
  const press = (key: string, code = key) =>
    document.activeElement!.dispatchEvent(new KeyboardEvent("keydown", { key, code, bubbles: true }));
  return { press, focused: () => document.activeElement!.textContent, isOpen: () => isOpen };
}

test.each([
  ["ArrowDown", "Open"],
  ["ArrowUp", "Delete"],
  ["ArrowUp ArrowUp", "Pause"],
  ["End ArrowDown", "Open"],
  ["End Home", "Open"],
])("from the menu itself, %s leads to %s", (keys, entry) => {
  const menu = openMenu();
  for (const key of keys.split(" ")) menu.press(key);
  expect(menu.focused()).toBe(entry);
  expect(menu.isOpen()).toBe(true);
});

// The web view has no name for Shift+Tab.
test.each([["Escape"], ["Tab"], ["Unidentified", "Tab"]])("%s closes it", (...key) => {
  const menu = openMenu();
  menu.press(...(key as [string, string?]));
  expect(menu.isOpen()).toBe(false);
});
