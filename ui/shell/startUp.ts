// What the main window does before it shows a page, and what it listens to from then on.
import { call, listen } from "../bridge/bridge";
import { auth, requireSignIn } from "../account/account.svelte";
import { watchAi } from "../state/ai.svelte";
import { watchIndexing } from "../state/indexing.svelte";
import { analytics } from "../analytics/analytics";
import { followAnalyticsChoice } from "../analytics/consent";
import { beginSession, checkSession, renewSession, rememberTerms, restoreSession } from "../account/session";
import { loadTeamPolicy } from "../account/teamPolicy.svelte";
import { listenToLinks } from "../integrations/links";
import { repairStarterRules } from "../rules/starterRules";
import { watchAiStep } from "../spaces/aiStepNotices";
import { watchFiling } from "../spaces/notices";
import { watchSpaces } from "../spaces/spaces.svelte";
import { navigate } from "../state/router.svelte";
import { t } from "../text/language.svelte";
import { isFirstLaunch, markLaunched } from "./firstLaunch/gate";

const kNoAccount = "NOAK"; // In place of a token: the core then calls the service as this device.
const kLongestCheck = 15_000; // ms. A service that takes longer keeps nobody waiting.
const kPauseBetweenChecks = 30_000;

// Answers whether the first launch is to be shown.
export async function startUp(): Promise<boolean> {
  await startAnalytics();
  void watchAi();
  void watchIndexing();
  void watchSpaces();
  void watchFiling();
  void watchAiStep();
  void loadTeamPolicy();
  void repairStarterRules();
  await listenToLinks().catch((failure) => console.error("[integrations] no links arrive:", failure));
  await listenToAccount().catch((failure) => console.error("[account] no links arrive:", failure));
  const hasSignIn = await restoreSession();
  const isFirst = await isFirstLaunch(hasSignIn);
  if (hasSignIn) {
    await Promise.race([checkSession(), new Promise((resolve) => setTimeout(resolve, kLongestCheck))]);
    void rememberTerms();
  } else if (isFirst) {
    await call("set_cloud_provider_token", { token: kNoAccount, refreshToken: "" }).catch(() => {});
  } else {
    requireSignIn("launch_unauthenticated");
  }
  setInterval(() => {
    if (auth.authenticated && !auth.signInRequest) void checkSession();
  }, kPauseBetweenChecks);
  return isFirst;
}

export function endFirstLaunch(hasTried: boolean) {
  void markLaunched();
  if (auth.authenticated) return;
  requireSignIn(hasTried ? "onboarding_complete" : "onboarding_closed");
}

async function startAnalytics() {
  await followAnalyticsChoice();
  analytics.restore();
  addEventListener("pagehide", () => void analytics.flush());
  addEventListener("error", ({ error, message }) =>
    analytics.trackError(describe(error ?? message), "window.onerror"),
  );
  addEventListener("unhandledrejection", ({ reason }) =>
    analytics.track("unhandled_rejection", { error: describe(reason ?? "unknown rejection") }),
  );
}

function describe(failure: unknown): string {
  const { stack, message } = Object(failure) as Partial<Error>;
  return String(stack || message || failure).slice(0, 2_000);
}

async function listenToAccount() {
  await listen("auth-expired", () => {
    if (auth.authenticated) requireSignIn("auth_required_401", t("core.account.token_run_out"));
  });
  // The person comes back from their browser by a link. Others could read what it carries, so that is
  // exchanged for new tokens at once.
  await listen("auth-complete", async ({ payload }) => {
    if (auth.authenticated && !auth.signInRequest) return; // It is late: they have signed in another way.
    if (!payload?.access_token) return console.warn("[account] a sign-in came without a token");
    await beginSession({ token: payload.access_token, refreshToken: payload.refresh_token ?? "", email: "" });
    await renewSession();
  });
  await listen("invite-received", ({ payload }) => {
    if (!payload?.token) return console.warn("[team] an invitation came without a token");
    navigate(`/invite/${encodeURIComponent(payload.token)}`);
  });
  await call("plugin:deep-link|get_current"); // One that started the program comes now.
}
