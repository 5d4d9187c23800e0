// What the main window does before it shows a page, and what it listens to from then on.
import { call, listen } from "../bridge/bridge";
import { auth, requireSignIn } from "../account/account.svelte";
import { watchAi } from "../state/ai.svelte";
import { watchIndexing } from "../state/indexing.svelte";
import { analytics } from "../analytics/analytics";
import { followAnalyticsChoice } from "../analytics/consent";
import { beginSession, checkSession, renewSession, rememberTerms, restoreSession } from "../account/session";
import { loadTeamPolicy } from "../account/teamPolicy.svelte";
import { t } from "../text/language.svelte";

const kLongestCheck = 15_000; // ms. A service that takes longer keeps nobody waiting.
const kPauseBetweenChecks = 30_000;

export async function startUp() {
  await startAnalytics();
  void watchAi();
  void watchIndexing();
  void loadTeamPolicy();
  await listenToAccount().catch((failure) => console.error("[account] no links arrive:", failure));
  if (await restoreSession()) {
    await Promise.race([checkSession(), new Promise((resolve) => setTimeout(resolve, kLongestCheck))]);
    void rememberTerms();
  } else {
    requireSignIn("launch_unauthenticated");
  }
  setInterval(() => {
    if (auth.authenticated && !auth.signInRequest) void checkSession();
  }, kPauseBetweenChecks);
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
    if (auth.authenticated) requireSignIn("auth_required_401", t("layout.sessionExpired"));
  });
  // The person comes back from their browser by a link. Others could read what it carries, so that is
  // exchanged for new tokens at once.
  await listen("auth-complete", async ({ payload }) => {
    if (auth.authenticated && !auth.signInRequest) return; // It is late: they have signed in another way.
    if (!payload?.access_token) return console.warn("[account] a sign-in came without a token");
    await beginSession({ token: payload.access_token, refreshToken: payload.refresh_token ?? "", email: "" });
    await renewSession();
  });
  await call("plugin:deep-link|get_current"); // One that started the program comes now.
}
