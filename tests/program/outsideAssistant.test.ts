// The official MCP client searches a real Quorva through the real service. Only the language model that reads the
// files is a stand-in.
import { readdirSync, readFileSync, statSync } from "node:fs";
import { createServer } from "node:net";
import { once } from "node:events";
import { expect, onTestFinished, test, vi } from "vitest";
import { useBrowser } from "./browser";
import { write } from "./folder";
import { startModelServer } from "./modelServer";
import { kNotRunning, startAssistant, type OutsideAssistant } from "./outsideAssistant";
import {
  killService,
  kPassword,
  kEmail,
  makeHome,
  serviceOf,
  signUp,
  startQuorva,
  type Quorva,
} from "./quorva";
import { makeCertificate, startSharedService } from "./sharedService";

const newProfile = useBrowser();
const newPage = async (options = {}) => (await newProfile(options)).newPage();
const kLong = { timeout: 90_000 };

const kPapers = {
  "Private folder/invoice.txt": "invoice for Ann Lee from Kestrel Mining Ltd, $1,200.50, due 2026-01-15",
  "Private folder/letter.txt": "letter from Ann Lee to Secret Friend, who is not at Kestrel Mining Ltd",
  "diary.txt": "diary about Secret Friend and nobody else at all",
};

async function readPapers(quorva: Quorva, home: string, papers: Record<string, string> = kPapers) {
  write(`${home}/Papers`, papers);
  for (const key of ["tos_accepted", "content_analysis_enabled"])
    await quorva.call("save_setting", { key, value: "true" });
  await quorva.call("save_llm_settings", { request: { strategy: "byok", openaiApiKey: "sk-1" } });
  await quorva.call("ingest_directory", { directory: `${home}/Papers`, deviceId: "d" });
}

// A person with an account and a connected computer, whose assistant has signed in.
async function start() {
  const home = makeHome();
  const { endpoints } = await startModelServer();
  const quorva = await startQuorva(home, { endpoints });
  const tokens = await signUp(quorva);
  await quorva.call("relay_enroll", {});
  const service = await serviceOf(quorva);
  const assistant = await startAssistant(service);
  await assistant.signIn(await newPage());
  await reaches(assistant);
  return { home, quorva, service, assistant, tokens };
}

const reaches = (assistant: OutsideAssistant) => vi.waitFor(() => assistant.use("kg_stats"), kLong);
const namesOf = (found: { name: string }[]) => found.map(({ name }) => name);

test("it signs in, uses all eleven tools, never sees what is excluded, and renews its token", async () => {
  const { home, quorva, assistant } = await start();
  await readPapers(quorva, home);
  const space = await quorva.call("create_space", { name: "Desk", folderPath: `${home}/Papers`, prompt: "" });
  const [ann] = await assistant.use("search_entities", { query: "Ann" });
  const [secret] = await assistant.use("search_entities", { query: "Secret" });

  const { tools } = await assistant.client.listTools();
  const useAll = async (id: string, query: string) =>
    Object.fromEntries(
      await Promise.all(
        tools.map(async ({ name }) => [
          name,
          await assistant.use(name, { id, query, space_id: space.id }).catch(String),
        ]),
      ),
    );
  const seen = await useAll(ann.id, "Ann");
  const annLee = expect.objectContaining({ name: "Ann Lee", kind: "person" });
  expect(seen).toEqual({
    search_entities: expect.arrayContaining([annLee]),
    search_files: expect.arrayContaining([expect.objectContaining({ filePath: "Desk/invoice.txt" })]),
    list_entities: expect.arrayContaining([annLee]),
    list_spaces: [{ id: space.id, name: "Desk" }],
    list_space_entities: expect.arrayContaining([annLee]),
    get_entity: annLee,
    get_entity_files: [
      { path: "Desk/invoice.txt", name: "invoice.txt" },
      { path: "Desk/letter.txt", name: "letter.txt" },
    ],
    get_entity_relations: expect.arrayContaining([
      expect.objectContaining({ otherName: "Kestrel Mining Ltd", relationKind: "works_for" }),
    ]),
    get_graph: {
      nodes: expect.arrayContaining([annLee]),
      edges: expect.arrayContaining([expect.anything()]),
    },
    kg_stats: expect.objectContaining({ fileCount: 3 }),
    top_entities: expect.arrayContaining([annLee]),
  });
  expect(JSON.stringify(seen)).toContain(secret.id);
  expect(JSON.stringify(seen)).not.toMatch(/Private folder|\/tmp\//);

  await quorva.call("relay_set_excluded", { entityId: secret.id, excluded: true });
  const afterwards = [await useAll(ann.id, "Ann"), await useAll(secret.id, "Secret Friend")];
  expect(JSON.stringify(afterwards)).not.toMatch(new RegExp(`${secret.id}|Secret Friend`, "i"));
  expect(afterwards[1].get_entity).toBe("Error: Entity not found");

  const before = assistant.memory.tokens!;
  assistant.memory.tokens = { ...before, access_token: "expired" };
  await assistant.use("list_spaces");
  expect(assistant.memory.tokens.refresh_token).not.toBe(before.refresh_token);

  // Neither its tokens nor its questions lie anywhere on the disk.
  await assistant.use("search_files", { query: "unheardofword" });
  const { access_token, refresh_token } = assistant.memory.tokens;
  for (const file of readdirSync(home, { recursive: true, encoding: "utf8" })) {
    if (!statSync(`${home}/${file}`, { throwIfNoEntry: false })?.isFile()) continue;
    const content = readFileSync(`${home}/${file}`, "latin1");
    for (const text of [access_token, refresh_token!, "unheardofword"])
      expect(content.includes(text), file).toBe(false);
  }
});

test("it is back by itself after the service or Quorva was restarted", async () => {
  const { home, quorva, assistant } = await start();
  await killService(home);
  await reaches(assistant);

  expect(await quorva.quit()).toBe(0);
  await expect(assistant.use("kg_stats")).rejects.toThrow(kNotRunning);
  expect((await assistant.client.listTools()).tools).toHaveLength(11);
  await startQuorva(home);
  await reaches(assistant);
});

test("the device follows its own service to another port", async () => {
  const { home, quorva, service } = await start();
  await quorva.quit();
  await killService(home);
  const squatter = createServer((caller) => caller.destroy()).listen(
    Number(new URL(service).port),
    "127.0.0.1",
  );
  await once(squatter, "listening");
  onTestFinished(() => void squatter.close());

  const assistant = await startAssistant(await serviceOf(await startQuorva(home)));
  await assistant.signIn(await newPage());
  await reaches(assistant);
});

test.for(["relay_disconnect", "clear_auth_tokens"] as const)(
  "%s cuts it off until the person consents anew",
  async (command) => {
    const { quorva, service, assistant, tokens } = await start();
    await quorva.call(command, {});
    expect(await quorva.call("relay_status", {})).toEqual({
      opted_in: false,
      enrolled: false,
      device_name: null,
    });
    await expect(assistant.use("kg_stats")).rejects.toThrow(new RegExp(`Unauthorized|${kNotRunning}`));
    await vi.waitFor(() => expect(assistant.client.ping()).rejects.toThrow("Unauthorized"), kLong);

    await quorva.call("save_auth_tokens", { ...tokens, email: kEmail });
    await quorva.call("relay_enroll", {});
    const again = await startAssistant(service);
    await again.signIn(await newPage());
    await reaches(again);
  },
);

test.for(["enrolment", "start"])(
  "a disconnect that the service could not hear ends the consent at the next %s",
  async (next) => {
    const [service, home] = [await startSharedService(), makeHome()];
    const quorva = await service.startQuorva(home);
    await signUp(quorva);
    await quorva.call("relay_enroll", {});
    const assistant = await startAssistant(service.address);
    await assistant.signIn(await newPage());

    await service.stop();
    await quorva.call("relay_disconnect", {});
    await service.start();
    await assistant.client.ping();
    if (next === "enrolment") {
      await quorva.call("relay_enroll", {});
    } else {
      await quorva.quit();
      await service.startQuorva(home);
    }
    await vi.waitFor(() => expect(assistant.client.ping()).rejects.toThrow("Unauthorized"), kLong);
  },
);

test("a new password ends the consent, and the device learns that it is revoked", async () => {
  const { home, quorva, assistant } = await start();
  const body = new URLSearchParams({ email: kEmail, password: `new ${kPassword}` });
  expect(
    (await fetch(await quorva.call("get_password_reset_url", {}), { method: "POST", body })).status,
  ).toBe(200);
  await expect(assistant.use("kg_stats")).rejects.toThrow("Unauthorized");

  await killService(home); // Or it would hear of it with the next ping.
  await vi.waitFor(
    async () => expect(await quorva.call("relay_status", {})).toMatchObject({ enrolled: false }),
    kLong,
  );
});

test("the device's secret goes to no service whose certificate it doesn't trust", async () => {
  const service = await startSharedService({ tls: true });
  const home = makeHome();
  const trusting = await service.startQuorva(home);
  await signUp(trusting);
  await trusting.call("relay_enroll", {});
  await trusting.quit();

  await service.startQuorva(home, { environment: { SSL_CERT_FILE: makeCertificate(home).file } });
  const log = () => readFileSync(`${home}/.local/share/com.quorva.direct/logs/Quorva.log`, "utf8");
  await vi.waitFor(() => expect(log()).toMatch(/\[relay\] no connection: .*TLS/), kLong);
});

test("on a shared service, over TLS, it reaches the newest device of its account and no other", async () => {
  const service = await startSharedService({ tls: true });
  const { endpoints } = await startModelServer();
  async function connect(person: string, signIn: (quorva: Quorva) => Promise<unknown>) {
    const home = makeHome();
    const quorva = await service.startQuorva(home, { endpoints });
    await signIn(quorva);
    await readPapers(quorva, home, { "note.txt": `note about ${person} and nobody else at all` });
    await quorva.call("relay_enroll", {});
    return quorva;
  }
  async function assistantOf(email: string) {
    const assistant = await startAssistant(service.address, service.fetch as typeof fetch);
    await assistant.signIn(await newPage({ ignoreHTTPSErrors: true }), email);
    return assistant;
  }
  const sees = (assistant: OutsideAssistant, person: string) =>
    vi.waitFor(async () => expect(namesOf(await assistant.use("top_entities"))).toContain(person), kLong);

  let annsTokens!: Awaited<ReturnType<typeof signUp>>;
  const desk = await connect("Desk Person", async (quorva) => (annsTokens = await signUp(quorva)));
  const anns = await assistantOf(kEmail);
  await sees(anns, "Desk Person");
  const laptop = await connect("Laptop Person", (quorva) =>
    quorva.call("save_auth_tokens", { ...annsTokens, email: kEmail }),
  );
  await sees(anns, "Laptop Person");
  await connect("Bobs Person", (quorva) => signUp(quorva, "bob@example.com"));
  const bobs = await assistantOf("bob@example.com");
  await sees(bobs, "Bobs Person");

  await laptop.call("relay_disconnect", {}); // Not the last device: the consent stays.
  await sees(anns, "Desk Person");
  await desk.kill();
  await expect(anns.use("top_entities")).rejects.toThrow(kNotRunning);

  expect(await service.stop()).toBe(0);
  await service.start();
  await sees(bobs, "Bobs Person");
  await expect(anns.use("top_entities")).rejects.toThrow(kNotRunning);
});

test("a person does it all on the pages", async () => {
  const home = makeHome();
  const quorva = await startQuorva(home, { endpoints: (await startModelServer()).endpoints });
  await signUp(quorva);
  await readPapers(quorva, home);
  const window = await newPage();
  const go = (path: string) => window.goto(quorva.url.replace("/?", `${path}?`));
  await go("/integrations");
  const card = (name: string) => window.getByRole("article", { name });

  await card("ChatGPT").getByRole("button", { name: "Connect" }).click();
  await window.getByRole("link", { name: "How to run a shared service" }).waitFor();
  await window.getByRole("button", { name: "Done" }).click();
  await quorva.call("relay_enroll", {}); // For an assistant on this computer.
  await go("/integrations");
  await card("Claude").getByText("Device ready").waitFor();

  const assistant = await startAssistant(await serviceOf(quorva));
  const browser = await newPage();
  await assistant.signIn(browser, kEmail, async () => {
    await browser.getByLabel("Email").fill(kEmail);
    await browser.getByLabel("Password").fill("a wrong one");
    await browser.getByRole("button", { name: "Allow" }).click();
    await browser.getByText("The email address or the password is wrong.").waitFor();
    expect(await browser.locator("header").innerText()).toMatch(/Let Desk <Helper> search[^]*127\.0\.0\.1/);
  });
  await reaches(assistant);
  expect(namesOf(await assistant.use("list_entities"))).toContain("Secret Friend");

  await go("/entities");
  await window.getByRole("button", { name: /Secret Friend/ }).click();
  const box = window.getByRole("checkbox", { name: "Exclude from AI" });
  await box.click();
  await vi.waitFor(async () => expect(await box.isChecked()).toBe(true), kLong);
  expect(namesOf(await assistant.use("list_entities"))).not.toContain("Secret Friend");
  await window.getByRole("button", { name: "Save" }).click();
  await box.waitFor({ state: "detached" });
  expect(await quorva.call("get_sync_history", {})).toEqual([]); // Nothing that a team would get.

  await go("/integrations");
  await card("Claude").getByRole("button", { name: "Review assistant setup" }).click();
  await window.getByRole("button", { name: "Disconnect" }).click();
  await card("ChatGPT").getByText("Not connected").waitFor();
  await expect(assistant.use("kg_stats")).rejects.toThrow("Unauthorized");
});
