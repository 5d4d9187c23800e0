// What the service answers to the calls of a sync, also to those that Quorva itself would never make.
import { expect, test } from "vitest";
import { makeTeam, register, startSharedService } from "../sharedService";

interface RuleReply {
  rules: { id: string; name: string; updated_at: string; last_executed_at?: string }[];
  deleted_ids: string[];
  sync_timestamp: string;
}

const rule = (id: string, name: string, time: string, more = {}) => ({
  ...{ id, name, enabled: true, conditions: {}, actions: [] },
  ...{ updated_at: `2024-05-01T${time}`, ...more },
});

test("of each rule the later copy stays, whenever it comes, and a deletion beats them all", async () => {
  const service = await startSharedService();
  const [ann, bob] = [await register(service), await register(service, "bob@example.com")];
  let last_sync_at: string | undefined;
  async function sync(rules: object[], token = ann) {
    const { body } = await service.ask<RuleReply>("POST", "/api/rules/sync/", {
      token,
      body: { rules, last_sync_at },
    });
    last_sync_at = body.sync_timestamp;
    return [
      ...body.rules.map(({ name, updated_at }) => `${name} ${updated_at.slice(11)}`),
      ...body.deleted_ids,
    ];
  }

  expect(await sync([rule("r", "noon", "12:00:00Z")])).toEqual(["noon 12:00:00Z"]);
  expect(await sync([rule("r", "noon", "12:00:00Z")])).toEqual([]);
  expect(await sync([rule("r", "earlier", "13:00:00+02:00")])).toEqual(["noon 12:00:00Z"]);
  expect(await sync([rule("r", "same", "12:00:00+00:00")])).toEqual(["same 12:00:00.000001+00:00"]);
  expect(await sync([{ id: "r", deleted: true }], bob)).toEqual(["r"]);
  expect(await sync([])).toEqual([]);
  expect(await sync(["r", "never sent"].map((id) => ({ id, deleted: true })))).toEqual(["r", "never sent"]);
  expect(await sync([rule("r", "later", "23:00:00Z"), rule("never sent", "late", "23:00:00Z")])).toEqual([
    "r",
    "never sent",
  ]);

  const body = { rules: [rule("s", "good", "12:00:00Z"), { id: "t" }] };
  expect((await service.ask("POST", "/api/rules/sync/", { token: ann, body })).status).toBe(400);
  expect(await sync([])).toEqual([]);
});

test("one account can't fill the service with rules", async () => {
  const service = await startSharedService();
  const token = await register(service);
  const sync = (rules: object[]) =>
    service.ask<RuleReply>("POST", "/api/rules/sync/", { token, body: { rules } });
  const large = (id: string) => rule(id, id, "12:00:00Z", { description: "x".repeat(1_500_000) });
  expect((await sync([large("a"), large("b")])).status).toBe(200);
  expect((await sync([large("c")])).status).toBe(413);
  expect((await sync([])).body.rules.map(({ id }) => id)).toEqual(["a", "b"]);
  expect((await sync([{ id: "a", deleted: true }, large("c")])).status).toBe(200);
});

async function startTeam() {
  const service = await startSharedService();
  const token = await register(service);
  const teamId = await makeTeam(service, token);
  const headers = { "X-Team-ID": teamId };
  const event = (hlc: string, targetId = "x", name: string | null = "Ann") => ({
    ...{ id: hlc, hlc, operation: name ? "update" : "delete", targetType: "entity", targetId },
    payload: name && { name, kind: "person" },
  });
  const push = async (deviceId: string, events: object[]) =>
    (await service.ask("POST", "/api/v2/sync/push/", { token, headers, body: { deviceId, events } })).body;
  async function pull(device_id: string, clock = {}, caller = { token, headers }) {
    const query = new URLSearchParams({ device_id, vector_clock: JSON.stringify(clock) });
    type Reply = { events: { hlc: string }[]; hasMore: boolean; serverVectorClock: object };
    const { body } = await service.ask<Reply>("GET", `/api/v2/sync/pull/?${query}`, caller);
    return { ...body, events: body.events.map(({ hlc }) => hlc) };
  }
  return { service, token, teamId, event, push, pull };
}

test("a push is taken up to its first bad stamp, and each event once", async () => {
  const { event, push, pull } = await startTeam();
  for (const bad of ["2:a", "2:0:b", `${Date.now() + 25 * 3_600_000}:0:a`]) {
    expect(await push("a", [event("1:0:a"), event(bad), event("3:0:a")])).toMatchObject({
      accepted: 1,
      rejected: 2,
    });
  }
  expect((await pull("c")).events).toEqual(["1:0:a"]);
});

test("nobody pushes under the device of a colleague who is still in the team", async () => {
  const service = await startSharedService();
  const [ann, bob] = [await register(service), await register(service, "bob@example.com")];
  const teamId = await makeTeam(service, ann, [{ email: "bob@example.com" }]);
  async function push(token: string, deviceId: string) {
    const question = { token, headers: { "X-Team-ID": teamId }, body: { deviceId, events: [] } };
    return (await service.ask("POST", "/api/v2/sync/push/", question)).status;
  }
  expect([await push(ann, "a"), await push(bob, "b")]).toEqual([200, 200]);
  expect([await push(bob, "a"), await push(ann, "b"), await push(ann, "a")]).toEqual([409, 409, 200]);

  const { sub } = JSON.parse(Buffer.from(bob.split(".")[1]!, "base64url").toString());
  await service.ask("DELETE", `/api/v2/teams/${teamId}/members/${encodeURIComponent(sub)}/`, { token: ann });
  expect(await push(ann, "b")).toBe(200); // The computer was handed on.
});

test("a pull gives the others' events above the caller's clock as they came, a thousand at a time", async () => {
  const { service, event, push, pull } = await startTeam();
  await push("b", [event("9:0:b")]);
  await push(
    "a",
    Array.from({ length: 1000 }, (_, counter) => event(`5:${counter}:a`)),
  );
  await push("b", [event("10:0:b")]);

  const first = await pull("c");
  expect(first).toMatchObject({ hasMore: true, serverVectorClock: { a: "5:999:a", b: "10:0:b" } });
  expect([first.events.length, ...first.events.slice(0, 2)]).toEqual([1000, "9:0:b", "5:0:a"]);
  expect(await pull("c", { a: "5:998:a", b: "9:0:b" })).toMatchObject({
    events: ["5:999:a", "10:0:b"],
    hasMore: false,
  });
  expect((await pull("b", { a: "5:99:a" })).events).toHaveLength(900);

  const token = await register(service, "bob@example.com");
  const ofAnotherTeam = { token, headers: { "X-Team-ID": await makeTeam(service, token) } };
  expect((await pull("c", {}, ofAnotherTeam)).events).toEqual([]);
});

test("the team's search knows the newest state of what is not deleted", async () => {
  const { service, token, teamId, event, push } = await startTeam();
  await push("a", [
    event("10:0:a", "x", "Émile Lee"),
    event("11:0:a", "y", null),
    event("12:0:a", "z", "100% Émile"),
  ]);
  await push("b", [event("8:0:b", "x", "Emil"), event("9:0:b", "y", "Émile Ray")]);
  async function found(query: Record<string, string>) {
    const path = `/api/v2/teams/${teamId}/search/?${new URLSearchParams(query)}`;
    const { body } = await service.ask<{ entities: { name: string }[] }>("GET", path, { token });
    return body.entities.map(({ name }) => name);
  }
  expect(await found({ q: "éMIL" })).toEqual(["100% Émile", "Émile Lee"]);
  expect(await found({ q: "%" })).toEqual(["100% Émile"]);
  expect(await found({ q: "", limit: "1" })).toHaveLength(1);
});
