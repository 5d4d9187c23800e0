import type { WalkedPage } from "../walkedPage";

export default {
  path: "/search",
  words: ["bill", "a", '"(* OR', "2024-03"],
  avoids: /^(Open|Show in folder) /, // They start other programs.
} satisfies WalkedPage;
