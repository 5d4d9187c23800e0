import type { WalkedPage } from "../walkedPage";
import { checkFound } from "./search";

export default {
  path: "/spotlight",
  isWindow: true,
  words: ["bill", "a", "ann", "notes", '"(* OR'],
  check: ({ page }) => checkFound(page),
} satisfies WalkedPage;
