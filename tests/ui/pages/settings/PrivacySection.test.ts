import { fireEvent, render, screen, waitFor } from "@testing-library/svelte";
import { expect, test } from "vitest";
import { setSignedIn } from "../../../../ui/account/account.svelte";
import { toast } from "../../../../ui/components/toast.svelte";
import PrivacySection from "../../../../ui/pages/settings/PrivacySection.svelte";
import { startCore } from "../../core";

test("telemetry that may have been refused is not switched on by a look at the settings", async () => {
  const core = startCore({ get_setting: () => Promise.reject("database is locked") });
  render(PrivacySection);
  await screen.findByText(/^Some settings could not be loaded/);
  await new Promise((resolve) => setTimeout(resolve));
  expect(core.calls.map(({ command }) => command)).not.toContain("set_analytics_opt_in");
});

test("a choice that the account has missed is told in its place until the account knows", async () => {
  let isReached = false;
  startCore({
    get_setting: () => null,
    save_setting: () => null,
    set_analytics_opt_in: () => null,
    update_user_preferences: () => (isReached ? {} : Promise.reject("nothing answers")),
  });
  setSignedIn({ token: "t", refreshToken: "r", email: "ann@example.com" });
  render(PrivacySection);
  const marketing = await screen.findByRole("switch", { name: /^Marketing email/ });
  await waitFor(() => expect(marketing).toHaveProperty("disabled", false));
  await fireEvent.click(marketing);
  const told = await screen.findByText(/^Saved on this computer, but/);
  isReached = true;
  await fireEvent.click(marketing);
  await waitFor(() => expect(told.isConnected).toBe(false));
  expect(toast.list).toEqual([]);
});
