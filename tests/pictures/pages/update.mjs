// A newer Quorva is offered and installed.

export function answers(core) {
  core.can_self_update = () => ({ viable: false, reason: "not_a_release", appPath: "" });
  core.offerUpdate = (reason = null) => {
    core.can_self_update = () => ({ viable: !reason, reason, appPath: "" });
    core["plugin:updater|check"] = () => ({ version: "9.2.0", currentVersion: "9.1.1" });
  };
}

const path = "/settings#about";
const offered = ({ page, text }) =>
  page.getByText(text("layout.updateAvailable", { version: "9.2.0" })).waitFor();

export const states = [
  {
    name: "update-offered",
    path,
    core: (core) => core.offerUpdate(),
    steps: offered,
  },
  {
    name: "update-hindered",
    path,
    core: (core) => core.offerUpdate("other_files"),
    steps: offered,
  },
  ...Object.entries({
    running: (core) => (core.offerUpdate(), (core["plugin:updater|download_and_install"] = core.never)),
    failed: (core) => {
      core.offerUpdate();
      core["plugin:updater|download_and_install"] = () => core.refuse("system.disk_full");
    },
  }).map(([name, core]) => ({
    name: `update-${name}`,
    path,
    core,
    steps: ({ press }) => press("layout.updateAndRestart"),
  })),
  { name: "update-forced", path, core: (core) => (core["plugin:app|version"] = () => "7.9.0") },
];
