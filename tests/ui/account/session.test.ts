import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { refuse, startCore } from "../core";

let session: typeof import("../../../ui/account/session");
let auth: typeof import("../../../ui/account/account.svelte").auth;

beforeEach(async () => {
  vi.resetModules();
  await import("../setUp");
  vi.spyOn(console, "warn").mockImplementation(() => {});
  session = await import("../../../ui/account/session");
  ({ auth } = await import("../../../ui/account/account.svelte"));
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

const kSaved = { access_token: "old", refresh_token: "r1", email: "anna@example.com" };
const kOld = () => refuse("AUTH_EXPIRED_401", "account.token_run_out");
const kEnded = () => refuse("AUTH_EXPIRED_401", "account.sign_in_over", { cause: "Please sign in again." });
const kLate = "Your session expired. Please sign in again to continue.";

// A service that takes all tokens but those in `check`; the core renews as `renew` says.
function startWith(check: Record<string, (() => never) | undefined>, renew: () => object) {
  return startCore({
    load_auth_tokens: () => kSaved,
    check_session: ({ token }: { token: string }) => check[token]?.(),
    team_refresh_token: renew,
    save_auth_tokens: () => {},
    clear_auth_tokens: () => new Promise((resolve) => setTimeout(resolve)),
  });
}

const fail = (text: string) => () => {
  throw text;
};
const renewed = () => ({ access_token: "new", refresh_token: "r2" });

test.for<[string, Record<string, () => never>, () => object, string, string | undefined, string]>([
  ["a good sign-in goes on", {}, fail("not asked"), "verified", undefined, "old"],
  ["no network signs nobody out", { old: fail("No route") }, fail("not asked"), "unknown", undefined, "old"],
  ["an old token is renewed", { old: kOld }, renewed, "verified", undefined, "new"],
  [
    "a service that fails while renewing signs nobody out",
    { old: kOld },
    fail("Team token refresh failed: 500 down"),
    "unknown",
    undefined,
    "old",
  ],
  [
    "a refused renewal needs a new sign-in",
    { old: kOld },
    () => refuse("Team token refresh failed: 401 spent", "account.not_renewed", { cause: "spent" }),
    "expired",
    kLate,
    "old",
  ],
  [
    "an ended sign-in says why, and is not renewed",
    { old: kEnded },
    renewed,
    "expired",
    "Please sign in again.",
    "old",
  ],
  [
    "a renewed token that is refused too",
    { old: kOld, new: kEnded },
    renewed,
    "expired",
    "Please sign in again.",
    "new",
  ],
])("%s", async ([, check, renew, state, message, token]) => {
  startWith(check, renew);
  expect(await session.restoreSession()).toBe(true);
  expect(await session.checkSession()).toBe(state);
  expect(auth.signInRequest?.message).toBe(message);
  expect([auth.token, auth.email]).toEqual([token, "anna@example.com"]);
});

test("renewals at the same time share one call, and what is new is saved", async () => {
  const core = startWith({}, renewed);
  await session.restoreSession();
  await Promise.all([session.renewSession(), session.renewSession()]);
  const called = (name: string) => core.calls.filter(({ command }) => command === name);
  expect(called("team_refresh_token")).toHaveLength(1);
  expect(called("save_auth_tokens")).toEqual([
    {
      command: "save_auth_tokens",
      args: { accessToken: "new", refreshToken: "r2", email: "anna@example.com" },
    },
  ]);
});

test("a page's own call to the service gets through with a token that has just expired", async () => {
  startWith({}, renewed);
  await session.restoreSession();
  const tokens: (string | null)[] = [];
  vi.stubGlobal("fetch", async (_: string, { headers }: { headers: Headers }) => {
    tokens.push(headers.get("Authorization"));
    return new Response(null, { status: tokens.at(-1) === "Bearer new" ? 200 : 401 });
  });
  const { askService } = await import("../../../ui/account/webService");
  expect((await askService("/api/v2/users/me")).status).toBe(200);
  expect(tokens).toEqual(["Bearer old", "Bearer new"]);
});

test("who signs out while a renewal runs stays signed out", async () => {
  let finish = () => {};
  const core = startWith({}, () => new Promise((resolve) => (finish = () => resolve(renewed()))));
  await session.restoreSession();
  const renewal = session.renewSession();
  const end = session.endSession();
  finish(); // While the core still forgets the old tokens.
  await Promise.all([renewal, end]);
  expect([auth.authenticated, auth.token]).toEqual([false, null]);
  expect(core.calls.map(({ command }) => command)).not.toContain("save_auth_tokens");
  expect(auth.signInRequest?.source).toBe("auth_required_401");
});

test("a sign-in without an address finds it in its token", async () => {
  startWith({}, renewed);
  const claims = btoa(JSON.stringify({ email: "bela@example.com" }));
  await session.beginSession({ token: `a.${claims}.c`, refreshToken: "r", email: "" });
  expect(auth.email).toBe("bela@example.com");
});
