import { fireEvent, render, screen } from "@testing-library/svelte";
import { expect, test, vi } from "vitest";
import DestinationField from "../../../ui/plan/DestinationField.svelte";

test.each([
  [["Enter"], "Pic"],
  [["ArrowDown", "Enter"], "Pictures"],
  [["ArrowUp", "Enter"], "Picnic"],
  [["ArrowDown", "ArrowUp", "Enter"], "Pic"],
  [["ArrowDown", "leave"], "Pictures"],
  [["ArrowDown", "type", "Enter"], "Pict"],
  [["click"], "Picnic"],
])("after typing Pic, %j sends the file to %s", async (steps, folder) => {
  const oncommit = vi.fn();
  const knownFolders = ["Music", "Pictures", "Picnic"];
  render(DestinationField, { text: "Music", label: "Folder", knownFolders, oncommit, oncancel() {} });
  const field = screen.getByRole("combobox");
  const type = (value: string) => fireEvent.input(field, { target: { value } });
  await type("Pic");
  for (const step of steps) {
    if (step === "leave") await fireEvent.blur(field);
    else if (step === "type") await type("Pict");
    else if (step === "click") await fireEvent.click(screen.getByRole("option", { name: "Picnic" }));
    else await fireEvent.keyDown(field, { key: step });
  }
  expect(oncommit.mock.calls).toEqual([[folder]]);
});

test.each([
  ["pictures", "Pictures"],
  ["Picnics", "Picnics"],
  ["MUSIC", "MUSIC"], // Only its letters are to change.
])("%s is the folder %s", async (value, folder) => {
  const oncommit = vi.fn();
  const knownFolders = ["Music", "Pictures"];
  render(DestinationField, { text: "Music", label: "Folder", knownFolders, oncommit, oncancel() {} });
  const field = screen.getByRole("combobox");
  await fireEvent.input(field, { target: { value } });
  await fireEvent.keyDown(field, { key: "Enter" });
  expect(oncommit.mock.calls).toEqual([[folder]]);
});

test("a field that is taken away while somebody types sends nothing anywhere", async () => {
  const oncommit = vi.fn();
  const field = { text: "Music", label: "Folder", knownFolders: [], oncommit, oncancel() {} };
  const { unmount } = render(DestinationField, field);
  const input = screen.getByRole("combobox");
  await fireEvent.input(input, { target: { value: "Café" } });
  const left = fireEvent.blur(input); // As browsers do it, while the field goes.
  unmount();
  await left;
  expect(oncommit).not.toHaveBeenCalled();
});
