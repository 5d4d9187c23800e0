import type { Page } from "playwright-core";
import { locales } from "../../../../ui/text/form/locales";
import type { WalkedPage } from "../walkedPage";

const kSections = "account ai admin-access team privacy appearance general language about".split(" ");

// All that is switched, chosen or ticked.
const choicesOn = (page: Page) =>
  page
    .locator("main :is([role=switch], [role=radio], [aria-pressed], select, input[type=number])")
    .evaluateAll((all) =>
      all.map((control) => ({
        name: control.ariaLabel ?? control.textContent.trim(),
        is: control.ariaChecked ?? control.ariaPressed ?? (control as HTMLSelectElement).value,
      })),
    );

// The walk finds its way by English names.
const others = locales.filter(({ code }) => code !== "en").map(({ nativeName }) => nativeName);

export default {
  path: "/settings",
  address: ({ dice }) => `/settings#${dice.pick(kSections)}`,
  words: ["sk-1", "llama3.2", "Lee", "12"],
  avoids: new RegExp(`^(Sign Out|Delete my account|${others.join("|")})$`, "i"),
  keeps: choicesOn,
} satisfies WalkedPage;
