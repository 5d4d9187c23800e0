import type { WalkedPage } from "../walkedPage";

export default {
  path: "/invite/unknown", // It leads home.
} satisfies WalkedPage;
