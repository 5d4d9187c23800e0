// The sign-in of this window: begun, found again at the next start, checked, renewed and ended.
//
// Only the service's own refusal ends it. A lost network, a slow service or one that starts anew never does.
import { call } from "../bridge/bridge";
import { codeOf } from "../bridge/failure";
import { t } from "../text/language.svelte";
import { sayFailure } from "../text/say";
import { auth, requireSignIn, setSignedIn, setSignedOut, type Account } from "./account.svelte";
import { analytics } from "../analytics/analytics";
import { emailOf } from "./tokenClaims";

export type SessionState = "verified" | "unknown" | "expired";

// Answers whether somebody was signed in when the program last ended.
export async function restoreSession(): Promise<boolean> {
  const saved = await call("load_auth_tokens").catch(() => undefined);
  if (!saved?.access_token) return false;
  use({ token: saved.access_token, refreshToken: saved.refresh_token, email: saved.email });
  return true;
}

export async function beginSession(signedIn: Account): Promise<SessionState> {
  const account = { ...signedIn, email: signedIn.email || emailOf(signedIn.token) };
  // What somebody else corrects isn't meant for this person's team.
  if (account.email !== auth.email) {
    await call("fetch_team_policy", { token: account.token, teamId: "" }).catch(() => {});
  }
  await save(account);
  await rememberTerms();
  use(account);
  return checkSession();
}

// The same sign-in goes on with other tokens. The core must get them: the old ones are spent.
export async function replaceTokens(account: Account) {
  use(account);
  await save(account);
}

export async function endSession() {
  const { refreshToken } = auth;
  setSignedOut(); // First, or a renewal that is answered just now would be saved again.
  // The service may be out of reach: nobody waits for it to say goodbye.
  if (refreshToken) void call("logout_account", { refreshToken }).catch(() => {});
  await call("clear_auth_tokens").catch((failure) => console.warn("[account] sign-out:", failure));
}

export async function checkSession(): Promise<SessionState> {
  const first = await askService();
  if (first.state !== "expired") return first.state;

  let reason = first.reason;
  if (!reason) {
    const renewal = await renewSession();
    if (renewal === "unknown") return "unknown";
    if (renewal === "renewed") {
      const second = await askService();
      if (second.state !== "expired") return second.state;
      reason = second.reason;
    }
  }
  requireSignIn("auth_required_401", reason ?? t("core.account.token_run_out"));
  return "expired";
}

let renewal: Promise<"renewed" | "refused" | "unknown"> | undefined;

// Whoever asks while one runs gets the same answer.
export function renewSession() {
  return (renewal ??= renew().finally(() => (renewal = undefined)));
}

async function renew() {
  const { refreshToken, email } = auth;
  if (!refreshToken) return "refused";
  try {
    const answer = await call("team_refresh_token", { refreshToken, authUrl: "" }); // At Quorva's own service.
    if (auth.refreshToken !== refreshToken) return "unknown"; // Signed out meanwhile, or in again.
    await replaceTokens({
      token: answer.access_token,
      refreshToken: answer.refresh_token ?? refreshToken,
      email: email ?? "",
    });
    return "renewed";
  } catch (failure) {
    return codeOf(failure) === "account.not_renewed" ? "refused" : "unknown";
  }
}

// With a reason, only a new sign-in helps; without one, the token may just be old.
async function askService(): Promise<{ state: SessionState; reason?: string | undefined }> {
  const { token } = auth;
  if (!token) return { state: "unknown" };
  try {
    await call("check_session", { token });
    return { state: "verified" };
  } catch (failure) {
    if (auth.token !== token) return { state: "unknown" };
    const code = codeOf(failure);
    if (code === "account.sign_in_over") return { state: "expired", reason: sayFailure(failure) };
    return { state: code === "account.token_run_out" ? "expired" : "unknown" };
  }
}

function use(account: Account) {
  setSignedIn(account);
  const { token, refreshToken, email } = account;
  if (email) analytics.setUser(email);
  void call("set_cloud_provider_token", { token, refreshToken }).catch(() => {});
  void call("set_analytics_token", { token }).catch(() => {});
}

// When it fails, the sign-in holds until the program ends.
async function save({ token, refreshToken, email }: Account) {
  await call("save_auth_tokens", { accessToken: token, refreshToken, email }).catch((failure) =>
    console.warn("[account] the sign-in is not saved:", failure),
  );
}

// Nobody signs in without having agreed to them.
export async function rememberTerms() {
  await call("save_setting", { key: "tos_accepted", value: "true" }).catch(() => {});
}
