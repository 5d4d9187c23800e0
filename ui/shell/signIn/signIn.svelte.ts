// The ways to sign in, and how far the person has come on one of them. The wall shows it.
import { forgetAddress, openAddress } from "../../bridge/openAddress.svelte";
import { call } from "../../bridge/bridge";
import { codeOf, errorText, Failure } from "../../bridge/failure";
import type { BrowserSignInStart, TokenResponse } from "../../generated/commands";
import { auth, isComputerKnown, type Account, type SignInRequest } from "../../account/account.svelte";
import { analytics } from "../../analytics/analytics";
import { recordConsent } from "../../analytics/consent";
import { latest } from "../../lib/latest";
import { askService, inOurLanguage, servicePage } from "../../account/webService";
import { rememberTerms } from "../../account/session";
import { emailOf } from "../../account/tokenClaims";
import { t } from "../../text/language.svelte";
import { sayFailure } from "../../text/say";
import type { TextKey } from "../../text/tables";
import { kConsentText, kConsentVersion } from "./consentText";

// All but the form wait for something that the person does in their browser.
export type SignInView =
  | { kind: "form" }
  | { kind: "registration"; address: string }
  | { kind: "browser"; address: string }
  | { kind: "code"; userCode: string; address: string };

type Method = "password" | "registration" | "google" | "browser" | "device_code";

export class SignIn {
  mode = $state<"signin" | "register">("register");
  view = $state.raw<SignInView>({ kind: "form" });
  error = $state("");
  isBusy = $state(false);
  hasAgreed = $state(false); // To the terms.

  private method: Method = "password";
  private readonly newest = latest(); // A way that the person has left says nothing more.

  constructor(
    private readonly source: SignInRequest["source"],
    private readonly onSignedIn: (account: Account) => Promise<unknown>,
  ) {
    if (source === "auth_required_401" || isComputerKnown()) this.mode = "signin";
  }

  setMode(mode: "signin" | "register") {
    this.mode = mode;
    this.error = "";
  }

  withPassword(email: string, password: string) {
    const address = email.trim().toLowerCase();
    return this.begin("password", "auth.error.loginFailed", async () => {
      const tokens = await call("login", { email: address, password });
      if (!tokens.access_token) throw new Failure({ error: "No token", code: "sign_in.no_token" });
      await this.signedIn(tokens, address);
    });
  }

  // Ends with a link that brings the person back into Quorva.
  byRegistration() {
    return this.begin("registration", "auth.error.openSignupFailed", async () => {
      const state = await call("begin_web_auth");
      const address = servicePage(`/auth/register?tos_acked=1&state=${encodeURIComponent(state)}`);
      await this.handOff({ kind: "registration", address });
    });
  }

  inBrowser(connection: "google-oauth2" | null) {
    const method = connection ? "google" : "browser";
    return this.begin(method, "core.sign_in.denied", async (isNewest) => {
      let start: BrowserSignInStart;
      try {
        start = await call("begin_browser_sign_in", { connection });
      } catch (failure) {
        this.track("auth_browser_fallback", { reason: errorText(failure) });
        return this.byCode(isNewest);
      }
      const address = handOffPage(start.state, start.authorize_url);
      await this.handOff({ kind: "browser", address });
      await this.finish(await call("await_browser_sign_in", { state: start.state }), start.state);
    });
  }

  // Answers whether the person has agreed, or needs not.
  checkTerms(): boolean {
    if (this.mode === "signin" || this.hasAgreed) return true;
    this.error = t("auth.error.mustAgreeTos");
    analytics.track("auth_tos_blocked", { source: this.source });
    return false;
  }

  open(url: string) {
    this.error = "";
    return openAddress(url);
  }

  openServicePage(path: string) {
    return this.open(servicePage(path));
  }

  // Its address proves that the person sits at this computer, so only the core can tell it.
  async openPasswordPage() {
    this.error = "";
    await call("get_password_reset_url")
      .then((url) => this.open(inOurLanguage(url)))
      .catch((failure) => (this.error = sayFailure(failure)));
  }

  cancel() {
    this.track("auth_handoff_cancelled");
    this.stop();
    this.view = { kind: "form" };
    this.error = "";
    this.isBusy = false;
  }

  // Nothing that still runs signs anybody in or says anything.
  stop() {
    this.newest();
    if (this.view.kind !== "form") forgetAddress();
    if (this.view.kind === "browser") void call("cancel_browser_sign_in").catch(() => {});
  }

  // For when no browser can come back to this program.
  private async byCode(isNewest: () => boolean) {
    this.method = "device_code";
    const flow = await call("start_device_flow");
    const page = flow.verification_uri_complete ?? flow.verification_uri;
    const address = handOffPage(flow.device_code, page);
    await this.handOff({ kind: "code", userCode: flow.user_code, address });
    while (isNewest()) {
      await new Promise((resolve) => setTimeout(resolve, (flow.interval || 5) * 1_000));
      const tokens = await askForTokens(flow.device_code);
      if (tokens) return this.finish(tokens, flow.device_code);
    }
  }

  // The view comes first, since a slow computer takes seconds to find no browser. Without one it stays, and waits.
  private async handOff(view: Extract<SignInView, { address: string }>) {
    this.view = view;
    this.track((await this.open(view.address)) ? "auth_handoff_opened" : "auth_handoff_failed");
  }

  private async begin(method: Method, otherwise: TextKey, way: (isNewest: () => boolean) => Promise<void>) {
    const isNewest = this.newest();
    this.method = method;
    this.error = "";
    this.isBusy = true;
    try {
      await way(isNewest);
    } catch (failure) {
      if (!isNewest()) return;
      this.view = { kind: "form" };
      if (codeOf(failure) !== "sign_in.cancelled") this.error = sayFailure(failure) || t(otherwise);
      this.track("auth_result", { ok: false, reason: errorText(failure) });
    } finally {
      if (isNewest()) this.isBusy = false;
    }
  }

  private async finish(tokens: TokenResponse, deviceCode: string) {
    const token = tokens.access_token;
    // Lets the page in the browser say that Quorva is signed in.
    void askService("/api/v2/auth/auth0-finalize/", {
      method: "POST",
      headers: { Authorization: `Bearer ${token}` },
      body: JSON.stringify({ device_code: deviceCode }),
    }).catch(() => {});
    if (this.mode === "register") {
      await recordConsent(token, "terms_of_service", kConsentVersion, kConsentText).catch((failure) =>
        console.warn("[account] the consent is not recorded:", errorText(failure)),
      );
      await rememberTerms();
    }
    await this.signedIn(tokens, emailOf(tokens.id_token ?? "") || emailOf(token));
  }

  private async signedIn(tokens: TokenResponse, email: string) {
    if (!auth.signInRequest) return; // Another way was faster.
    this.track("auth_result", { ok: true });
    await this.onSignedIn({ token: tokens.access_token, refreshToken: tokens.refresh_token ?? "", email });
  }

  private track(event: string, facts: object = {}) {
    analytics.track(event, { method: this.method, source: this.source, ...facts });
  }
}

// A page of the service that sends the person on to sign in, and later tells them that they can go back.
function handOffPage(deviceCode: string, signInPage: string): string {
  const query = `device_code=${encodeURIComponent(deviceCode)}&verification_uri=${encodeURIComponent(signInPage)}`;
  return servicePage(`/auth/auth0-start?${query}`);
}

// Nothing while the person has not entered the code.
async function askForTokens(deviceCode: string): Promise<TokenResponse | undefined> {
  try {
    return await call("poll_device_flow", { deviceCode });
  } catch (failure) {
    const code = codeOf(failure);
    if (code === "sign_in.code_not_entered" || code === "sign_in.asked_too_often") return undefined;
    throw failure;
  }
}
