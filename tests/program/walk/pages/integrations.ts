import type { WalkedPage } from "../walkedPage";

export default { path: "/integrations", words: ["drive", "Notion", " "] } satisfies WalkedPage;
