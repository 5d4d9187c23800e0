import { cleanup, fireEvent, render, screen, waitFor } from "@testing-library/svelte";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { requireSignIn } from "../../../ui/account/account.svelte";
import { unopened } from "../../../ui/bridge/openAddress.svelte";
import SignInWall from "../../../ui/shell/signIn/SignInWall.svelte";
import { click } from "../click";
import { refuse, startCore } from "../core";

const kTokens = { access_token: "a.e30.c", refresh_token: "r" };

beforeEach(() => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  vi.stubGlobal("fetch", () => Promise.reject(new Error("offline")));
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

type Commands = Parameters<typeof startCore>[0];

function open(source: "launch_unauthenticated" | "auth_required_401", commands: Commands) {
  const core = startCore({
    get_setting: () => null,
    save_setting: () => {},
    open_url: () => {},
    ...commands,
  });
  const onSignedIn = vi.fn(() => Promise.resolve());
  requireSignIn(source);
  render(SignInWall, { request: { source }, onSignedIn });
  const args = (name: string) => core.calls.filter(({ command }) => command === name).map(({ args }) => args);
  return { core, onSignedIn, args };
}

const button = (name: string) => screen.getByRole("button", { name }) as HTMLButtonElement;
const press = (name: string) => fireEvent.click(button(name));
const hasAlert = (text: string) => waitFor(() => expect(screen.getByRole("alert").textContent).toBe(text));

test("a password signs in; a wrong one says so and can be mended", async () => {
  let isRight = false;
  const { onSignedIn, args } = open("auth_required_401", {
    login: () => (isRight ? kTokens : refuse("Login failed: It is wrong.", "service.wrong_password")),
  });
  expect(button("Sign in").disabled).toBe(true);
  await fireEvent.input(screen.getByLabelText("Email"), { target: { value: " Anna@Example.com " } });
  await fireEvent.input(screen.getByLabelText("Password"), { target: { value: "secret" } });

  await press("Sign in");
  await hasAlert("The email address or the password is wrong.");
  expect(onSignedIn).not.toHaveBeenCalled();

  isRight = true;
  await press("Sign in");
  await waitFor(() =>
    expect(onSignedIn).toHaveBeenCalledWith({
      token: kTokens.access_token,
      refreshToken: "r",
      email: "anna@example.com",
    }),
  );
  expect(args("login")[0]).toEqual({ email: "anna@example.com", password: "secret" });
});

test("an account needs a yes to the terms, and the service keeps the hash of their very text", async () => {
  const { onSignedIn, args } = open("launch_unauthenticated", {
    begin_browser_sign_in: () => ({ authorize_url: "http://a/authorize?x=1&y", state: "s&t" }),
    await_browser_sign_in: () => kTokens,
    record_consent: () => {},
  });
  expect(button("Sign up with email").disabled).toBe(true);
  await fireEvent.click(button("Sign up with email").parentElement!);
  await hasAlert("You must agree to the Terms of Service and Privacy Policy.");

  await fireEvent.click(screen.getByRole("checkbox"));
  await press("Continue with Google");
  await waitFor(() => expect(onSignedIn).toHaveBeenCalledOnce());
  expect(args("open_url")).toEqual([
    {
      url: "/auth/auth0-start?device_code=s%26t&verification_uri=http%3A%2F%2Fa%2Fauthorize%3Fx%3D1%26y&lang=en",
    },
  ]);
  expect(args("record_consent")).toMatchObject([
    {
      consentType: "terms_of_service",
      consentVersion: "terms_of_service_v3",
      consentTextHash: "3ef5de7f26287a3926e27ec0ca748efd7f0084ee06e46c48a4699e3b22e2ece8",
    },
  ]);
});

test("a sort that was made without an account can be undone here, until somebody has one", async () => {
  const rows = [{ undone: false }, { undone: false }, { undone: true }];
  const sorts = [{ id: "2" }];
  const commands = {
    get_undoable_session: () => sorts[0] ?? null,
    get_session_details: () => ({ operations: rows }),
    get_running_undo: () => null,
    execute_undo: () => (
      sorts.pop(),
      { filesRestored: 2, filesSkipped: 0, filesFailed: 0, cancelled: false }
    ),
  };
  const { args } = open("launch_unauthenticated", commands);
  await screen.findByText("2 files organized.");
  await click(button("Undo"));
  await screen.findByText("2 files put back where they were.");
  expect(args("execute_undo")).toMatchObject([{ sessionId: "2" }]);
  expect(screen.queryByText("2 files organized.")).toBeNull();

  cleanup();
  localStorage.setItem("quorva_has_account", "true");
  expect(open("launch_unauthenticated", commands).args("get_undoable_session")).toEqual([]);
  localStorage.removeItem("quorva_has_account");
});

test("cancelling the browser is silent, and the port is let go", async () => {
  let end = () => {};
  const { onSignedIn } = open("auth_required_401", {
    begin_browser_sign_in: () => ({ authorize_url: "http://a", state: "s" }),
    await_browser_sign_in: () =>
      new Promise<void>((resolve) => (end = resolve)).then(() => refuse("cancelled", "sign_in.cancelled")),
    cancel_browser_sign_in: () => end(),
  });
  await press("Sign in with your browser");
  await screen.findByText("Waiting for your browser…");
  await press("Cancel");
  await screen.findByLabelText("Email");
  await hasAlert("");
  expect(button("Sign in with your browser").disabled).toBe(false);
  expect(onSignedIn).not.toHaveBeenCalled();
});

test("the address that no browser opened goes when the person is signed in, even if that fails late", async () => {
  let fail = () => {};
  const noBrowser = () => new Promise<void>((_, refuse) => (fail = () => refuse("no browser")));
  open("launch_unauthenticated", { begin_web_auth: () => "s", open_url: noBrowser });
  const address = "/auth/register?tos_acked=1&state=s&lang=en";
  for (const isLate of [false, true]) {
    await fireEvent.click(screen.getByRole("checkbox"));
    await press("Sign up with email");
    await screen.findByText("Create your account in your browser");
    if (!isLate) {
      fail();
      await waitFor(() => expect(unopened.address).toBe(address));
    }
    cleanup(); // The frame takes the wall away.
    fail();
    await new Promise((resolve) => setTimeout(resolve));
    expect(unopened.address).toBe("");
    if (!isLate) render(SignInWall, { request: { source: "launch_unauthenticated" }, onSignedIn: vi.fn() });
  }
});

test("a taken port leads to a code, which is asked about until the person has entered it", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  let polls = 0;
  const answers = ["sign_in.code_not_entered", "sign_in.asked_too_often", kTokens] as const;
  const { onSignedIn, args } = open("auth_required_401", {
    begin_browser_sign_in: () => refuse("port_unavailable", "sign_in.port_taken"),
    start_device_flow: () => ({
      device_code: "d",
      user_code: "WXYZ-1234",
      verification_uri: "http://a/activate",
      verification_uri_complete: "http://a/activate?code=WXYZ-1234",
      interval: 2,
    }),
    poll_device_flow() {
      const answer = answers[polls++]!;
      return typeof answer === "string" ? refuse("not yet", answer) : answer;
    },
  });
  await press("Sign in with your browser");
  await vi.waitFor(() => screen.getByText("WXYZ-1234"));
  for (const asked of [1, 2, 3]) {
    await vi.advanceTimersByTimeAsync(2_000);
    await vi.waitFor(() => expect(args("poll_device_flow")).toHaveLength(asked));
  }
  await vi.waitFor(() => expect(onSignedIn).toHaveBeenCalledOnce());
});

test.for([
  ["sign_in.too_late", "Authorization expired. Please try again."],
  ["sign_in.denied", "Sign-in didn't finish. Please try again."],
] as const)("a browser that ends with %j says: %s", async ([code, message]) => {
  open("auth_required_401", {
    begin_browser_sign_in: () => ({ authorize_url: "http://a", state: "s" }),
    await_browser_sign_in: () => refuse("no", code),
  });
  await press("Continue with Google");
  await hasAlert(message);
  expect(button("Continue with Google").disabled).toBe(false);
});
