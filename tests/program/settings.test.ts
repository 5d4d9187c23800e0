import { expect, test } from "vitest";
import { useBrowser } from "./browser";
import { startModelServer } from "./modelServer";
import { makeHome, startQuorva, startSignedIn, type Quorva } from "./quorva";

const newProfile = useBrowser();

async function openSettings(quorva: Quorva, section: string) {
  const page = await (await newProfile()).newPage();
  await page.goto(`${quorva.url.replace("/?", "/settings?")}#${section}`);
  return page;
}

test("models run where the person chose, also after a restart", async () => {
  const models = await startModelServer();
  const home = makeHome();
  const first = await startSignedIn(home, { endpoints: models.endpoints });
  const page = await openSettings(first, "ai");
  await page.getByRole("button", { name: "Set up: Local AI" }).click();
  await page.getByText("Ollama is running").waitFor();
  await page.getByRole("button", { name: "Check connection" }).click();
  await page.getByRole("button", { name: "Use this provider" }).click();
  await page.getByText("Your provider settings are saved and active.").waitFor();

  await page.getByRole("button", { name: "Set up: Your API key" }).click();
  await page.getByLabel("Anthropic", { exact: true }).press("Space");
  await page.getByLabel("Anthropic API Key").fill("sk-ant-0123456789");
  await page.getByRole("button", { name: "Refresh models" }).click();
  await page.getByRole("combobox", { name: "Model" }).selectOption("claude-opus-5");
  await page.getByRole("button", { name: "Check connection" }).click();
  await page.getByRole("button", { name: "Use this provider" }).click();
  await page.getByText("Your provider settings are saved and active.").waitFor();
  await page.getByRole("heading", { name: "Anthropic with your API key" }).waitFor();
  expect(await first.quit()).toBe(0);

  const second = await startQuorva(home, { endpoints: models.endpoints });
  const later = await openSettings(second, "ai");
  await later.getByText("Model: claude-opus-5").waitFor();
  await later.getByText("Saved API key").waitFor();
  await later.getByRole("button", { name: "BYOK (Anthropic)" }).waitFor();
});

test("preferences and consents hold after a restart", async () => {
  const home = makeHome();
  const first = await startSignedIn(home);
  const page = await openSettings(first, "general");
  const rename = { name: "Rename files by default" };
  await page.getByRole("switch", rename).click();
  await page.getByLabel("Auto-backup size limit").fill("300");
  await page.getByLabel("Auto-backup size limit").press("Enter");
  await page.getByRole("link", { name: "Privacy", exact: true }).click();
  await page.getByRole("switch", { name: "Diagnostic telemetry" }).click();
  await expect.poll(() => first.call("get_setting", { key: "privacy_telemetry_opt_in" })).not.toBeNull();
  await expect.poll(() => first.call("get_setting", { key: "backup_size_limit_mb" })).toBe("300");
  expect(await first.quit()).toBe(0);

  const second = await startQuorva(home);
  const later = await openSettings(second, "general");
  await expect.poll(() => later.getByRole("switch", rename).getAttribute("aria-checked")).toBe("true");
  await expect.poll(() => later.getByLabel("Auto-backup size limit").inputValue()).toBe("300");
  await later.getByRole("link", { name: "Privacy", exact: true }).click();
  const telemetry = later.getByRole("switch", { name: "Diagnostic telemetry" });
  await expect.poll(() => telemetry.getAttribute("aria-checked")).toBe("false");
});
