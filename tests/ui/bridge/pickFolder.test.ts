import { expect, test } from "vitest";
import { pickFolder } from "../../../ui/bridge/pickFolder";
import { refuse, startCore } from "../core";

test("who closes the dialog is back where they were, in silence; a dialog that cannot open says so", async () => {
  document.body.innerHTML = "<button>Choose</button>";
  const button = document.querySelector("button")!;
  let failure = "";
  startCore({
    select_directory: () => {
      button.blur();
      if (failure) throw failure;
      refuse("No folder selected", "dialog.nothing_chosen");
    },
  });
  button.focus();

  expect(await pickFolder()).toBeUndefined();
  expect(document.activeElement).toBe(button);
  failure = "There is no display";
  await expect(pickFolder()).rejects.toThrow(failure);
});
