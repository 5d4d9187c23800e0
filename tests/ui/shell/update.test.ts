import { fireEvent, render, screen } from "@testing-library/svelte";
import { expect, onTestFinished, test, vi } from "vitest";
import InstallStep from "../../../ui/update/InstallStep.svelte";
import { installUpdate, update, watchUpdates } from "../../../ui/update/update.svelte";
import { startCore } from "../core";

test.each([
  ["7.9.0", true],
  ["8.0.0", false],
  ["beta", false],
])("version %s must be updated: %s", async (version, isForced) => {
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  startCore({ "plugin:app|version": () => version });
  await watchUpdates();
  vi.useRealTimers();
  expect(update.isForced).toBe(isForced);
});

test("a failed install can be tried again; after a failed restart nothing is installed twice", async () => {
  const install = vi.fn().mockRejectedValueOnce("No space left on device");
  startCore({
    "plugin:updater|download_and_install": install,
    can_self_update: () => ({ viable: true, reason: null }),
    relaunch_for_update: () => Promise.reject("Permission denied"),
  });
  await Promise.all([installUpdate("banner"), installUpdate("settings")]);
  expect(update).toMatchObject({ step: null, failure: "No space left on device" });

  await installUpdate("banner");
  await installUpdate("banner");
  expect(update).toMatchObject({ step: "restartFailed", failure: null });
  expect(install).toHaveBeenCalledTimes(2);
});

test.each([
  [9_000, 1],
  [11_000, 0],
])("after %i ms of loading, Quorva restarts by itself: %i", async (loading, restarts) => {
  vi.useFakeTimers({ toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  update.step = null;
  const restart = vi.fn();
  startCore({
    "plugin:updater|download_and_install": () => void vi.setSystemTime(Date.now() + loading),
    relaunch_for_update: restart,
  });
  await installUpdate("banner");
  expect(restart).toHaveBeenCalledTimes(restarts);
  if (restarts > 0) return;
  render(InstallStep, { step: update.step! });
  screen.getByText("Installed");
  await fireEvent.click(screen.getByRole("button", { name: "Restart now" }));
  await expect.poll(() => restart.mock.calls.length).toBe(1);
});
