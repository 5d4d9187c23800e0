// Connecting Clio, keeping the connection and the index of matters, and ending it.
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { clioError, kLawyer, startClio, type ClioReply } from "../stand-ins/clio";
import { filesThatTell, kBaker, kSmith, startFirm, ticketAt, type Firm } from "./clio";
import { write } from "./folder";
import { kEmail } from "./quorva";

const authFile = ({ home }: Firm) => `${home}/.quorva/clio_auth.json`;
const status = ({ quorva }: Firm) => quorva.call("clio_get_status", {});
const refresh = ({ quorva }: Firm) => quorva.call("clio_refresh_matter_index", {});
const whoAmI = ({ quorva }: Firm) => quorva.call("clio_who_am_i", {});
const manyMatters = (count: number) =>
  Array.from({ length: count }, (_, n) => ({ id: 1000 + n, client: `Client ${n}` }));

test("the link and the claim of the raised window take one ticket, in either order", async () => {
  const firm = await startFirm();
  const { quorva } = firm;
  const claim = () => quorva.call("clio_claim_pending_pickup", {});
  expect(await claim()).toBeNull();
  await expect(whoAmI(firm)).rejects.toBe("ensure fresh tokens: clio auth missing locally");

  const ticket = await firm.authorize();
  const claimed = await claim();
  expect(claimed).toMatchObject({
    connected: true,
    region: "US",
    email: kLawyer.email,
    clio_user_id: "4321",
  });
  expect(await quorva.call("clio_pickup_tickets", { ticket })).toEqual(claimed);
  expect(await whoAmI(firm)).toEqual(kLawyer);

  await quorva.call("clio_disconnect", {});
  await expect(quorva.call("clio_pickup_tickets", { ticket })).rejects.toMatch(
    /^pickup failed \(404 Not Found\)/,
  );
  const racing = [quorva.call("clio_pickup_tickets", { ticket: await firm.authorize() }), claim()];
  expect((await Promise.all(racing))[0]!.connected).toBe(true);
});

test("tokens are renewed once for all who need it, and stand readable nowhere", async () => {
  const firm = await startFirm();
  const { clio, quorva, home, folder } = firm;
  await firm.connect();
  clio.expireAccessTokens();
  await Promise.all([whoAmI(firm), whoAmI(firm), refresh(firm)]);
  expect(clio.count("token")).toBe(2);

  // One that is about to expire is not even tried.
  const saved = JSON.parse(readFileSync(authFile(firm), "utf8"));
  writeFileSync(
    authFile(firm),
    JSON.stringify({ ...saved, expires_at_secs: Math.floor(Date.now() / 1000) + 30 }),
  );
  await whoAmI(firm);
  expect(clio.count("token")).toBe(3);

  write(folder, { "Divorce of Smith.pdf": "text" });
  await firm.upload({ "Divorce of Smith.pdf": kSmith, "Missing deed.pdf": kSmith });
  await quorva.quit();
  const [_clientSecret, ...handedOut] = clio.secrets;
  expect(filesThatTell(home, handedOut)).toEqual([]);
  const logs = `${home}/.local/share/com.quorva.direct/logs`;
  expect(filesThatTell(logs, ["Auth tokens saved"])).not.toEqual([]);
  expect(filesThatTell(logs, ["Divorce", "Missing deed", "Scans", "00057", "/storage/"])).toEqual([]);
});

test("only the end of Clio's grant ends the connection", async () => {
  const firm = await startFirm();
  const { clio, quorva, tokens } = firm;
  await firm.connect();

  clio.expireAccessTokens();
  clio.meddle = (request, answer) => (request.step === "token" ? clioError(503, "Busy") : answer());
  await expect(whoAmI(firm)).rejects.toMatch(/^who_am_i: clio API error 5/);
  clio.meddle = (_, answer) => answer();

  // The sign-in at Quorva's service has expired: for good, and then only until it is renewed.
  await quorva.call("save_auth_tokens", { accessToken: "old", refreshToken: "spent", email: kEmail });
  await expect(whoAmI(firm)).rejects.toMatch(/^who_am_i: clio API error 401/);
  await quorva.call("save_auth_tokens", { ...tokens, accessToken: "expired", email: kEmail });
  expect(await whoAmI(firm)).toEqual(kLawyer);

  clio.revokeGrants();
  await expect(whoAmI(firm)).rejects.toBe("who_am_i: clio asked for re-authentication");
  expect(await status(firm)).toMatchObject({ connected: false, matter_count: 0 });
});

test("disconnecting takes the token back, and a renewal under way brings nothing back", async () => {
  const firm = await startFirm();
  const { clio, quorva } = firm;
  await firm.connect();
  clio.expireAccessTokens();
  let disconnected: Promise<null> | undefined;
  clio.meddle = (request, answer) => {
    if (request.step === "token") disconnected = quorva.call("clio_disconnect", {});
    return answer();
  };
  await whoAmI(firm).catch(() => {}); // It may lose its token on the way.
  await disconnected;

  expect(existsSync(authFile(firm))).toBe(false);
  expect(clio.secrets.filter((token) => clio.isGood(token))).toEqual([]);
  expect(await quorva.call("clio_search_matters", { query: "Smith" })).toEqual([]);

  mkdirSync(`${authFile(firm)}/in the way`, { recursive: true });
  await expect(quorva.call("clio_disconnect", {})).rejects.toMatch(/^Failed to clear clio auth: /);
});

test("a whole refresh drops what was closed; one that breaks off drops nothing", async () => {
  const firm = await startFirm();
  const { clio, quorva } = firm;
  clio.matters.push(...manyMatters(450));
  await firm.connect();
  const { matter_count, last_full_refresh_at } = await status(firm);
  expect(matter_count).toBe(452);

  clio.matters[0]!.status = "Closed";
  clio.categories = [{ id: 8, name: "Letter" }];
  clio.meddle = (request, answer) => (request.query.has("page_token") ? clioError(500, "Down") : answer());
  await expect(refresh(firm)).rejects.toMatch(/^list matters: clio API error 500/);
  expect(await status(firm)).toMatchObject({ matter_count, last_full_refresh_at });

  clio.meddle = (_, answer) => answer();
  expect(await refresh(firm)).toBe(451);
  expect(await quorva.call("clio_get_matter", { matterId: String(kSmith) })).toBeNull();
  expect(await quorva.call("clio_list_categories", {})).toEqual([{ id: "8", name: "Letter" }]);

  clio.matters = clio.matters.slice(0, 2);
  await firm.startAgain();
  await expect.poll(async () => (await status(firm)).matter_count).toBe(1);
});

test("a firm of any size gets each of its matters, also when they change their place meanwhile", async () => {
  const firm = await startFirm();
  const { clio } = firm;
  clio.requestsPerMinute = Infinity;
  clio.matters.push(...manyMatters(10_300));
  clio.meddle = (request, answer) => {
    if (request.step === "matters") clio.matters.unshift(clio.matters.pop()!);
    return answer();
  };
  await firm.connect();
  expect((await status(firm)).matter_count).toBe(10_302);
});

test("the token follows no next page to another host", async ({ onTestFinished }) => {
  const [firm, stranger] = [await startFirm(), await startClio()];
  onTestFinished(stranger.close);
  await firm.connect();
  for (const next of [
    `${stranger.url}/api/v4/matters.json`,
    `@${new URL(stranger.url).host}/api/v4/matters.json`,
  ]) {
    const page: ClioReply = { status: 200, body: { data: [], meta: { paging: { next } } } };
    firm.clio.meddle = (request, answer) => (request.step === "matters" ? page : answer());
    await expect(refresh(firm)).rejects.toBe("list matters: local: next page is not at Clio");
  }
  expect(stranger.requests).toEqual([]);
});

test("another Clio user gets none of the matters, also from a refresh that was under way", async () => {
  const firm = await startFirm();
  const { clio, quorva } = firm;
  await firm.connect();
  clio.user = { id: 99, email: "bob@other.example", name: "Bob" };
  const ticket = await firm.authorize();
  clio.meddle = async (request, answer) => {
    const reply = answer();
    if (request.step === "matters") await quorva.call("clio_pickup_tickets", { ticket });
    return reply;
  };
  await expect(refresh(firm)).rejects.toMatch(/another Clio account was connected/);
  expect(await status(firm)).toMatchObject({ clio_user_id: "99", matter_count: 0 });
  expect(await quorva.call("clio_list_categories", {})).toEqual([]);
});

test('"Open in Quorva" is added once, follows the service, and opens its matter', async () => {
  const firm = await startFirm();
  const { clio, quorva, service } = firm;
  await firm.connect();
  await refresh(firm);
  clio.actions[0]!.target_url = "http://127.0.0.1:1/of/an/earlier/port";
  await refresh(firm);
  expect(clio.actions).toEqual([
    {
      id: 1,
      label: "Open in Quorva",
      ui_reference: "matters/show",
      target_url: `${service}/integrations/clio/open`,
    },
  ]);
  expect(clio.count("update action")).toBe(1);

  const ticket = await ticketAt(clio.clickAction(kBaker));
  const open = () => quorva.call("clio_exchange_open_ticket", { ticket });
  expect((await open()).matter_id).toBe(String(kBaker));
  await expect(open()).rejects.toMatch(/^exchange failed \(404/);
});
