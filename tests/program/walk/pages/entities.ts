import type { WalkedPage } from "../walkedPage";

export default { path: "/entities", words: ["Ann", " "] } satisfies WalkedPage;
