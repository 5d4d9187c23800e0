import { expect, test } from "vitest";
import { inWords, meantElement, recordOf } from "../../../../ui/shell/assistant/pickedElement";

test("the record tells what was meant and where it stands, but nothing that was typed", () => {
  document.body.innerHTML = `<main><h2>Keys</h2><div class="svelte-x1 row">
    <input type="password" value="secret" style="color: red"><button aria-label="Show"><svg><path/></svg></button>
  </div><h2>Later</h2></main>`;
  const pick = (selector: string) => recordOf(meantElement(document.querySelector(selector)!));

  expect(pick("path")).toMatchObject({
    label: "Show",
    heading: "Keys",
    region: "main",
    path: "main > div.row > button",
  });
  expect(inWords(pick("input"))).toBe("a password field");
  expect(JSON.stringify([pick("input"), pick(".row")])).not.toMatch(/secret|red"/);
});
