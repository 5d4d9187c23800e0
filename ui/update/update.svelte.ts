// A newer Quorva: looking for it, installing it and starting anew. The banner, the settings and the screen of a
// forced update all show this one state, so none of them can start a second install.
import { servicePage } from "../account/webService";
import { analytics } from "../analytics/analytics";
import { openAddress } from "../bridge/openAddress.svelte";
import { call, listen } from "../bridge/bridge";
import { errorText } from "../bridge/failure";
import { sayFailure } from "../text/say";
import type { SelfUpdateCheck, UpdateOffer } from "../generated/commands";

const kFirstLook = 5_000; // ms after the start.
const kOldestMajor = 8; // Older ones no longer sort reliably.
const kPatience = 10_000; // ms. Whoever has waited longer does something else by now, and a restart would end that.

export type Source = "banner" | "settings" | "forced";
export type Step = "downloading" | "installing" | "installed" | "waiting" | "restarting" | "restartFailed";

export const update = $state({
  isForced: false,
  offer: null as UpdateOffer | null,
  isPutOff: false, // Until the next start.
  hindrance: null as SelfUpdateCheck["reason"],
  step: null as Step | null,
  failure: null as string | null, // Of the last install.
  checkFailure: null as string | null, // Of the last look that the person asked for.
});

let begunBy: Source = "banner";

export async function watchUpdates() {
  setTimeout(() => void checkForUpdate("banner").catch(() => {}), kFirstLook);
  const current_version = await call("plugin:app|version").catch(() => "");
  update.isForced = Number.parseInt(current_version) < kOldestMajor;
  if (update.isForced) analytics.track("force_update_shown", { current_version });
}

export async function askForHindrance() {
  try {
    update.hindrance = (await call("can_self_update")).reason;
  } catch (failure) {
    console.warn("[update] it is not known whether this copy can update itself:", failure);
  }
}

export async function checkForUpdate(source: Source) {
  const offer = await call("plugin:updater|check").catch((failure) => {
    console.error("Update check failed:", failure);
    throw failure;
  });
  if (offer) await askForHindrance();
  update.offer = offer;
  if (!offer) return;
  analytics.track("update_available", {
    ...factsOf(source),
    self_update_viable: !update.hindrance,
    self_update_reason: update.hindrance,
  });
}

export async function installUpdate(source: Source) {
  if (update.step) return;
  begunBy = source;
  const startedAt = Date.now();
  Object.assign(update, { step: "downloading", failure: null, checkFailure: null });
  const facts = factsOf(source);
  analytics.track("update_install_clicked", facts);
  await analytics.flush();
  const release = await listen("update-progress", ({ payload: { event } }) => {
    if (event !== "Finished") return;
    update.step = "installing";
    analytics.track("update_downloaded", facts);
    void analytics.flush();
  });
  try {
    await call("plugin:updater|download_and_install");
    analytics.track("update_installed", facts);
    // Nobody can do anything beside a forced one.
    if (update.isForced || Date.now() - startedAt <= kPatience) await restart();
    else update.step = "installed";
  } catch (failure) {
    Object.assign(update, { step: null, failure: sayFailure(failure) });
    analytics.track("update_failed", { ...facts, stage: "install", error: errorText(failure) });
    await askForHindrance();
  } finally {
    release();
  }
}

export async function restart() {
  const facts = factsOf(begunBy);
  const release = await listen("update-progress", ({ payload: { event } }) => {
    if (event === "Waiting") update.step = "waiting";
  });
  update.step = "restarting";
  analytics.track("update_applied", facts);
  await analytics.flush();
  await call("relaunch_for_update").catch((failure) => {
    console.error("[update] Quorva did not start anew:", failure);
    analytics.track("update_relaunch_failed", { ...facts, error: errorText(failure) });
    update.step = "restartFailed";
  });
  release();
}

export function openDownloadPage() {
  analytics.track("update_download_page_opened", { reason: update.hindrance });
  void openAddress(servicePage("/download"));
}

function factsOf(source: Source) {
  return { version: update.offer?.version, current_version: update.offer?.currentVersion, source };
}
