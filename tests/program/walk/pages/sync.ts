import type { WalkedPage } from "../walkedPage";

export default {
  path: "/sync", // It leads on to the settings.
  likes: /^(Sync now|Retry sync)$/,
} satisfies WalkedPage;
