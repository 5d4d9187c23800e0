// Connecting Clio, keeping the connection and the index of matters, and ending it.
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { clioError, kLawyer, kLost, startClio, type ClioReply } from "../stand-ins/clio";
import {
  enqueue,
  filesThatTell,
  inClio,
  kBaker,
  kSmith,
  outcomesOf,
  progressOf,
  startFirm,
  ticketAt,
  type Firm,
} from "./clio";
import { write } from "./folder";
import { kEmail, signUp } from "./quorva";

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

test("who signs in next gets nothing of a connection and its uploads; they go on with their owner", async () => {
  const firm = await startFirm();
  const { clio, quorva, folder, tokens } = firm;
  const kBob = "bob@example.com";
  await firm.connect();
  write(folder, { "sent.pdf": "sent", "hers.pdf": "hers", "his.pdf": "his" });
  await quorva.call("clio_upload_file", { matterId: kSmith, filePath: `${folder}/sent.pdf` });
  clio.meddle = (request, answer) => (request.step === "create" ? kLost : answer());
  const jobId = await enqueue(quorva, folder, { "hers.pdf": kSmith });
  await expect.poll(() => progressOf(quorva, jobId).at(-1)).toMatchObject({ status: "pending" });

  const file = { file_id: "f0", name: "Smith.pdf", path: `${folder}/hers.pdf` };
  const seen = async () => [
    (await status(firm)).connected,
    (await quorva.call("clio_search_matters", { query: "Smith" })).length,
    await quorva.call("clio_get_matter", { matterId: String(kSmith) }),
    (await quorva.call("clio_list_categories", {})).length,
    await quorva.call("clio_previously_uploaded", { filePaths: [`${folder}/sent.pdf`] }),
    await quorva.call("clio_get_active_queue_status", {}),
    await quorva.call("clio_get_job", { jobId }),
  ];
  const nothing = [false, 0, null, 0, [null], null, null];
  const hers = [true, 1, { id: "57" }, 1, [kSmith], { job_id: jobId }, { job_id: jobId }];
  expect(await seen()).toMatchObject(hers);
  await quorva.call("clear_auth_tokens", {});
  expect(await seen()).toEqual(nothing);

  const bobsTokens = await signUp(quorva, kBob);
  expect(await seen()).toEqual(nothing);
  expect((await quorva.call("clio_match_matters", { files: [file] })).results).toEqual([]); // No model is asked.
  await expect(whoAmI(firm)).rejects.toMatch(/clio auth missing locally/);
  await quorva.call("clio_disconnect", {});
  const [requests, told] = [clio.requests.length, progressOf(quorva, jobId).length];
  // Hers is the older one: it would get its turn before the second of his.
  const his = await enqueue(quorva, folder, { "his.pdf": kSmith });
  await expect.poll(() => progressOf(quorva, his).length, { timeout: 20_000 }).toBe(2);
  expect([clio.requests.length, progressOf(quorva, jobId).length]).toEqual([requests, told]);

  clio.meddle = (_, answer) => answer();
  await quorva.call("save_auth_tokens", { ...tokens, email: kEmail });
  expect(await seen()).toMatchObject(hers);
  expect(await outcomesOf(quorva, jobId)).toEqual({ "hers.pdf": "done" });
  expect(inClio(clio)).toEqual(["57 sent.pdf: sent", "57 hers.pdf: hers"]);

  await quorva.call("save_auth_tokens", { ...bobsTokens, email: kBob });
  clio.user = { id: 99, email: "bob@other.example", name: "Bob" };
  await firm.connect();
  expect(await status(firm)).toMatchObject({ connected: true, clio_user_id: "99" });
  await quorva.call("save_auth_tokens", { ...tokens, email: kEmail });
  expect((await status(firm)).connected).toBe(false);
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
