import { fireEvent, render, screen, waitFor } from "@testing-library/svelte";
import { expect, test, vi } from "vitest";
import { endSession } from "../../../ui/account/session";
import Shell from "../../../ui/shell/Shell.svelte";
import { startCore } from "../core";

const tokenOf = (email: string) => ({
  access_token: `a.${btoa(JSON.stringify({ email }))}.c`,
  refresh_token: "r",
});

async function signIn(email: string) {
  await fireEvent.input(await screen.findByLabelText("Email"), { target: { value: email } });
  await fireEvent.input(screen.getByLabelText("Password"), { target: { value: "secret" } });
  await fireEvent.click(screen.getByRole("button", { name: "Sign in" }));
  await waitFor(() => expect(screen.queryByRole("dialog")).toBeNull());
}

test("an expired sign-in covers the page and takes nothing from it; somebody else gets a new one", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  vi.stubGlobal("fetch", async () => Response.json({ teams: [] }));
  const core = startCore({
    get_setting: () => null,
    save_setting: () => {},
    load_auth_tokens: () => ({ ...tokenOf("anna@example.com"), email: "anna@example.com" }),
    save_auth_tokens: () => {},
    check_session: () => {},
    clear_auth_tokens: () => {},
    "plugin:deep-link|get_current": () => [],
    login: ({ email }: { email: string }) => tokenOf(email),
  });
  localStorage.setItem("quorva_source_asked", "1");
  render(Shell);
  const page = await screen.findByRole("main");

  core.send("auth-complete", tokenOf("carla@example.com")); // Of a sign-up that was given up long ago.
  core.send("auth-expired", null);
  await screen.findByText("Your session expired. Please sign in again to continue.");
  expect(page.isConnected).toBe(true);
  expect(page.closest("[inert]")).not.toBeNull();

  expect(core.calls.map(({ command }) => command)).not.toContain("save_auth_tokens");

  await signIn("anna@example.com");
  expect(screen.getByRole("main")).toBe(page);
  expect(page.closest("[inert]")).toBeNull();

  core.send("auth-expired", null);
  await signIn("bela@example.com");
  expect(page.isConnected).toBe(false);
  await screen.findByRole("main");

  await endSession();
  await waitFor(() => expect(screen.queryByRole("main")).toBeNull());
  screen.getByRole("dialog", { name: "Welcome to Quorva" });
});
