import { render, screen } from "@testing-library/svelte";
import { expect, test } from "vitest";
import PrivacySection from "../../../../ui/pages/settings/PrivacySection.svelte";
import { startCore } from "../../core";

test("telemetry that may have been refused is not switched on by a look at the settings", async () => {
  const core = startCore({ get_setting: () => Promise.reject("database is locked") });
  render(PrivacySection);
  await screen.findByText(/^Some settings could not be loaded/);
  await new Promise((resolve) => setTimeout(resolve));
  expect(core.calls.map(({ command }) => command)).not.toContain("set_analytics_opt_in");
});
