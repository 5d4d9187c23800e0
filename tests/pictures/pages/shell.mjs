// What stands around and before all pages.

export function answers(core) {
  Object.assign(core, {
    load_auth_tokens: () => ({ access_token: "a", refresh_token: "r", email: "ann@example.com" }),
    get_interrupted_undos: () => [],
    get_early_filing: () => [],
    "plugin:path|resolve_directory": () => "/home/ann",
  });
}

export const states = [
  { name: "sign-in", path: "/", core: (core) => (core.load_auth_tokens = () => null) },
  {
    name: "interrupted-undo",
    path: "/history",
    core(core) {
      const undo = { kind: "session", sessionId: "1", label: "Downloads", restoredSoFar: 40, total: 128 };
      core.get_interrupted_undos = () => [undo];
    },
  },
  {
    name: "cut-off-sort",
    path: "/history",
    core(core) {
      const { get_setting } = core;
      const sorts = JSON.stringify([{ folder: "Downloads", count: 40 }]);
      core.get_setting = (args) => (args.key === "cut_off_sorts" ? sorts : get_setting?.(args));
    },
  },
  { name: "no-such-page", path: "/nowhere", isMissing: true },
  { name: "guide", path: "/guide?about=shared-service" },
  {
    name: "no-browser",
    path: "/",
    core(core) {
      core.load_auth_tokens = () => null;
      core.begin_web_auth = () => "5f0c";
      core.open_url = () =>
        core.refuse("address.not_opened", {
          cause: core.phrase("system.program_failed", { program: "xdg-open" }),
        });
    },
    async steps({ page, press }) {
      await page.getByRole("checkbox").check();
      await press("auth.signUpWithEmail");
    },
  },
];
