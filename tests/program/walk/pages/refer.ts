import type { WalkedPage } from "../walkedPage";

export default { path: "/refer" } satisfies WalkedPage;
