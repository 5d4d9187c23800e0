// The sync as people meet it: on the pages of real programs, with a real shared service.
import { expect, test } from "vitest";
import { useBrowser } from "../browser";
import { kEmail, kPassword, makeHome, signUp, startSignedIn } from "../quorva";
import { startSharedService, type SharedService } from "../sharedService";
import { press } from "../sorting";
import { newRule } from "./device";

const newProfile = useBrowser();

async function startComputer(service: SharedService, email = kEmail, { hasAccount = false } = {}) {
  const quorva = await service.startQuorva(makeHome());
  if (hasAccount) {
    const { access_token, refresh_token } = await quorva.call("login", { email, password: kPassword });
    await quorva.call("save_auth_tokens", { accessToken: access_token, refreshToken: refresh_token!, email });
  } else await signUp(quorva, email);
  const page = await (await newProfile()).newPage();
  return {
    quorva,
    page,
    open: (path: string) => page.goto(quorva.url.replace("/?", `${path}?`)),
    see: (text: string | RegExp) => page.getByText(text).first().waitFor(),
    status: () => quorva.call("get_sync_status", {}),
    async deleteRule(name: string) {
      await press(page, `Delete ${name}`);
      await press(page, "Delete");
    },
  };
}

test("offline, Sync now says what failed and loses nothing; after a clean run the pill is gone", async () => {
  const service = await startSharedService();
  const desk = await startComputer(service);
  const laptop = await startComputer(service, kEmail, { hasAccount: true });
  const pill = desk.page.getByRole("button", { name: /^Sync: / });
  await desk.quorva.call("create_rule", { rule: newRule("Old") });
  await desk.open("/sync");
  await expect.poll(desk.status).toMatchObject({ rulesSynced: 1 });
  await desk.see("No sync activity yet");
  expect(await pill.count()).toBe(0);

  await service.stop();
  await desk.quorva.call("create_rule", { rule: newRule("Invoices") });
  await desk.quorva.call("delete_rule", { ruleId: "Old" });
  await press(desk.page, "Sync now");
  await desk.see("Sync needs attention");
  await desk.see(/^Quorva’s service doesn’t answer: .*nothing answers there/);
  await desk.page.getByRole("cell", { name: "Rule Invoices" }).waitFor();
  expect(await desk.status()).toMatchObject({ rulesPending: 2, rulesFailed: 1 });

  await service.start();
  await pill.click();
  await desk.page.getByRole("dialog").getByRole("button", { name: "Sync now" }).click();
  await desk.see("No rules waiting to sync");
  await desk.page.keyboard.press("Escape");
  await pill.waitFor({ state: "detached" });

  await laptop.open("/automations");
  await laptop.deleteRule("Invoices");
  await laptop.see("Give your files a routine.");
  await expect.poll(laptop.status).toMatchObject({ rulesPending: 0, rulesSynced: 0 });
  await press(desk.page, "Sync now");
  await expect.poll(() => desk.quorva.call("get_rules", {})).toEqual([]);
});

test("a pack is published, imported, updated over an edit, and imported again after its deletion", async () => {
  const service = await startSharedService();
  const [ann, bob] = [await startComputer(service), await startComputer(service, "bob@example.com")];
  async function publish() {
    await ann.open("/automations");
    await ann.page.getByRole("tab", { name: "Share a rule" }).click();
    await ann.page.getByRole("checkbox").check();
    await ann.page.getByLabel("Listing title").fill("Paperwork");
    await ann.page.getByLabel("Description").fill("Papers go where they belong.");
    await ann.page.getByLabel("Category").fill("Finance");
    await press(ann.page, "Review listing");
    await ann.page.getByLabel("I have reviewed").check();
    await press(ann.page, "Publish to marketplace");
    await ann.see("Your rule pack is published");
  }
  async function openMarketplace() {
    await bob.open("/automations");
    await bob.page.getByRole("tab", { name: "Marketplace" }).click();
  }
  const seeRule = (name: string) => bob.page.getByRole("link", { name, exact: true }).waitFor();

  await ann.quorva.call("create_rule", { rule: newRule("Papers") });
  await publish();
  await openMarketplace();
  await press(bob.page, "Import");
  await seeRule("Papers");

  await bob.page.getByRole("switch", { name: "Enable Papers" }).click();
  await ann.quorva.call("update_rule", { rule: newRule("Papers", { name: "Documents" }) });
  await publish();
  await openMarketplace();
  await press(bob.page, "Update");
  await bob.page.getByRole("alertdialog").getByRole("button", { name: "Update" }).click();
  await seeRule("Documents");
  expect(await bob.quorva.call("get_rules", {})).toMatchObject([{ enabled: true }]);

  await bob.deleteRule("Documents");
  await bob.see("Give your files a routine.");
  await expect.poll(bob.status).toMatchObject({ rulesPending: 0 });
  await openMarketplace();
  await press(bob.page, "Import");
  await seeRule("Documents");
});

test("the account gets a name and is deleted; the rules stay on the computer", async () => {
  const service = await startSharedService();
  const { quorva, page, open, see } = await startComputer(service);
  await quorva.call("create_rule", { rule: newRule("Papers") });
  await open("/settings");
  const firstName = page.getByLabel("First name");
  await expect.poll(() => firstName.inputValue()).toBe("Ann"); // Else it could come between what is typed.
  await firstName.fill("Anna");
  await page.keyboard.press("Enter");
  await see("Saved.");
  const { access_token: token } = await quorva.call("load_auth_tokens", {});
  expect((await service.ask("GET", "/api/v2/users/me", { token })).body).toMatchObject({
    first_name: "Anna",
  });

  await press(page, "Delete Account");
  await page.keyboard.type(kEmail);
  await press(page, "Delete my account");
  await see("Welcome to Quorva");
  expect((await service.ask("GET", "/api/v2/users/me", { token })).status).toBe(401);
  expect(await quorva.call("get_rules", {})).toHaveLength(1);
});

test("with this computer's own service the sync works, and says that no other computer takes part", async () => {
  const quorva = await startSignedIn(makeHome());
  await quorva.call("create_rule", { rule: newRule("Papers") });
  const page = await (await newProfile()).newPage();
  await page.goto(quorva.url.replace("/?", "/settings?"));
  await page.getByText("only through a shared service").waitFor();
  await expect
    .poll(() => quorva.call("get_sync_status", {}))
    .toMatchObject({ rulesSynced: 1, rulesFailed: 0 });
});
