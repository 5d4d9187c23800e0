import { expect, test } from "vitest";
import { guardDoubleClicks } from "../../../ui/lib/doubleClick";

guardDoubleClicks();

test("the second half of a double click presses only what the first half pressed", () => {
  document.body.innerHTML =
    "<button id=counts><i></i></button><button id=closes></button><a id=below>Edit</a>";
  const presses: string[] = [];
  const element = (id: string) => document.getElementById(id)!;
  const press = (target: Element, detail: number) => {
    const facts = { bubbles: true, cancelable: true, detail };
    const marksWords = target.dispatchEvent(new MouseEvent("mousedown", facts));
    target.dispatchEvent(new MouseEvent("click", facts));
    return marksWords;
  };
  for (const id of ["counts", "closes", "below"])
    element(id).addEventListener("click", () => presses.push(id));
  element("counts").addEventListener("click", ({ currentTarget }) => {
    (currentTarget as Element).innerHTML = "<b></b>"; // Another icon.
  });
  element("closes").addEventListener("click", () => element("closes").remove());

  press(element("counts").firstElementChild!, 1);
  press(element("counts").firstElementChild!, 2);
  press(element("closes"), 1);
  expect(press(element("below"), 2)).toBe(false);
  expect(presses).toEqual(["counts", "counts", "closes"]);
  expect(press(element("below"), 1)).toBe(true);
  expect(press(element("below"), 2)).toBe(true);
  expect(presses.slice(3)).toEqual(["below", "below"]);

  element("counts").addEventListener(
    "click",
    () =>
      element("below").insertAdjacentHTML(
        "afterend",
        "<div role=alertdialog><p>Sure?</p><a id=yes>Yes</a></div>",
      ),
    { once: true },
  );
  press(element("counts"), 1);
  element("yes").addEventListener("click", () => presses.push("yes"));
  expect(press(element("yes").previousElementSibling!, 2)).toBe(false);
  expect(press(element("yes"), 3)).toBe(false);
  expect(presses).not.toContain("yes");
  press(element("yes"), 1);
  expect(presses.at(-1)).toBe("yes");

  const isPlain = (x: number) => {
    const half = (detail: number) =>
      new MouseEvent("mousedown", { bubbles: true, cancelable: true, detail, clientX: x });
    document.body.dispatchEvent(half(1));
    return document.body.dispatchEvent(half(2));
  };
  element("counts").getBoundingClientRect = () => new DOMRect(10, 0, 80, 20); // Disabled, it lets presses through.
  expect([isPlain(5), isPlain(50)]).toEqual([true, false]);
});
