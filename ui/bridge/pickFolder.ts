// Lets the person choose a folder. Closing the dialog without a choice is no failure: it answers nothing.
import { call } from "./bridge";
import { dialogs } from "./dialogs.svelte";
import { codeOf } from "./failure";

export async function pickFolder(
  options: { title?: string; defaultPath?: string } = {},
): Promise<string | undefined> {
  const cameFrom = document.activeElement;
  ++dialogs.open;
  try {
    return await call("select_directory", options);
  } catch (failure) {
    if (codeOf(failure) !== "dialog.nothing_chosen") throw failure;
    if (cameFrom instanceof HTMLElement && cameFrom.isConnected) cameFrom.focus();
    return undefined;
  } finally {
    --dialogs.open;
  }
}
