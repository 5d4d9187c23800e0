import type { WalkedPage } from "../walkedPage";

export default {
  path: "/guide",
  address: () => "/guide?about=integrations",
  keeps: (page) => page.getByRole("article").innerText(),
} satisfies WalkedPage;
