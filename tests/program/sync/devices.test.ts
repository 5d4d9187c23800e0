// Two real programs and a real shared service, by their commands.
import { cpSync, renameSync, rmSync } from "node:fs";
import { expect, test } from "vitest";
import { startModelServer } from "../modelServer";
import { kEmail, kPassword, makeHome, signUp } from "../quorva";
import { makeTeam, register, startSharedService } from "../sharedService";
import { Device, newRule } from "./device";
import { arrives, isOffline } from "./line";

test("rules made, changed and deleted on one computer arrive on the other, over TLS", async () => {
  const service = await startSharedService({ tls: true });
  const [desk, laptop] = await Promise.all([
    service.startQuorva(makeHome()),
    service.startQuorva(makeHome()),
  ]);
  const { accessToken } = await signUp(desk);
  const { access_token } = await laptop.call("login", { email: kEmail, password: kPassword });
  await laptop.call("save_auth_tokens", { accessToken: access_token, refreshToken: "", email: kEmail });
  const syncDesk = () => desk.call("sync_rules", { token: accessToken });
  const syncLaptop = () => laptop.call("sync_rules", { token: access_token });

  // The first one's fallback comes after it in the reply.
  for (const id of ["first", "second"]) await desk.call("create_rule", { rule: newRule(id) });
  await desk.call("update_rule", { rule: newRule("first", { elseRuleId: "second" }) });
  expect(await syncDesk()).toMatchObject({ pushed: 2, pulled: 0, conflicts: 0, errors: [] });
  expect(await syncLaptop()).toMatchObject({ pushed: 0, pulled: 2, errors: [] });
  expect(await laptop.call("get_rule", { ruleId: "first" })).toMatchObject({ elseRuleId: "second" });

  await laptop.call("set_rule_enabled", { ruleId: "first", enabled: false });
  await desk.call("delete_rule", { ruleId: "second" });
  expect(await syncLaptop()).toMatchObject({ pushed: 1 });
  expect(await syncDesk()).toMatchObject({ deleted: 1, conflicts: 1, errors: [] });
  expect(await syncLaptop()).toMatchObject({ removed: 1, errors: [] });
  for (const quorva of [desk, laptop]) {
    expect(await quorva.call("get_rules", {})).toMatchObject([
      { id: "first", enabled: false, elseRuleId: null },
    ]);
  }
});

test("a token that has run out is renewed, but never into somebody else's", async () => {
  const service = await startSharedService();
  const quorva = await service.startQuorva(makeHome());
  const { accessToken, refreshToken } = await signUp(quorva);
  const spoiled = (token: string) => token.replace(/[^.]+$/, "AAAA");
  await quorva.call("create_rule", { rule: newRule("mine") });
  await quorva.call("set_cloud_provider_token", { token: spoiled(accessToken), refreshToken });
  expect(await quorva.call("sync_rules", { token: spoiled(accessToken) })).toMatchObject({
    pushed: 1,
    errors: [],
  });

  const token = spoiled(await register(service, "bob@example.com"));
  expect((await quorva.call("sync_rules", { token })).errors).toEqual([
    expect.stringMatching(/^Rule sync failed: /),
  ]);
});

test("two people at one computer sync their own rules only, and what the other does with them stays there", async () => {
  const service = await startSharedService();
  const [ann, bob] = [await register(service), await register(service, "bob@example.com")];
  const desk = await Device.start(service, { token: ann, teamId: "" });
  const laptop = await Device.start(service, { token: bob, teamId: "" });
  const { call } = desk.quorva;
  for (const id of ["hers", "old", "older"]) await call("create_rule", { rule: newRule(id) });
  await desk.syncRules();
  await laptop.quorva.call("create_rule", { rule: newRule("his") });
  await laptop.syncRules();
  await call("delete_rule", { ruleId: "older" });

  await call("clear_auth_tokens", {});
  await desk.signIn(bob);
  expect(await desk.syncRules()).toMatchObject({ pushed: 0, deleted: 0, pulled: 1, errors: [] });
  await call("delete_rule", { ruleId: "old" });
  for (const ruleId of ["hers", "his"]) await call("set_rule_enabled", { ruleId, enabled: false });
  expect(await desk.syncRules()).toMatchObject({ pushed: 1, deleted: 0, pulled: 0 });
  expect(await call("get_sync_status", {})).toMatchObject({ rulesPending: 0, rulesSynced: 1 });
  await laptop.syncRules();
  expect(await laptop.rules()).toMatchObject([{ id: "his", enabled: false }]);

  await desk.signIn(ann);
  expect(await desk.syncRules()).toMatchObject({ pushed: 0, deleted: 1, pulled: 1, errors: [] });
  expect(await desk.rules()).toMatchObject([{ id: "hers", enabled: false }, { id: "his" }, { id: "old" }]);
  await laptop.signIn(ann);
  await laptop.syncRules();
  expect(await laptop.rules()).toMatchObject([{ id: "hers", enabled: true }, { id: "his" }, { id: "old" }]);
});

async function startColleagues() {
  const [service, { endpoints: models }] = await Promise.all([startSharedService(), startModelServer()]);
  const tokens = [await register(service), await register(service, "bob@example.com")];
  const teamId = await makeTeam(service, tokens[0]!, [{ email: "bob@example.com" }]);
  const [ann, bob] = await Promise.all(
    tokens.map((token) => Device.start(service, { token, teamId }, { models })),
  );
  return { service, teamId, ann: ann!, bob: bob! };
}

async function correct(device: Device, from: string, name: string) {
  const { id } = device.entities().find((entity) => entity.name === from)!;
  await device.quorva.call("update_entity_cmd", { id, name, kind: "organization" });
}

test("a service that was restored from its copy gets again what it has lost", async () => {
  const { service, ann, bob } = await startColleagues();
  for (const person of ["Kay Lee", "Kay Fox", "Kay Poe"]) await ann.read(person);
  const { call } = ann.quorva;
  for (const id of ["kept", "gone"]) await call("create_rule", { rule: newRule(id) });
  await correct(ann, "Kay Lee", "Kay O'Lee");
  await Promise.all([ann.syncRules(), ann.syncGraph()]);
  const copy = `${service.folder}-copy`;
  await service.stop();
  cpSync(service.folder, copy, { recursive: true });
  await service.start();

  await call("create_rule", { rule: newRule("later") });
  await call("set_rule_enabled", { ruleId: "kept", enabled: false });
  await call("delete_rule", { ruleId: "gone" });
  await correct(ann, "Kay Fox", "Kay O'Fox");
  await Promise.all([ann.syncRules(), ann.syncGraph()]);
  await service.stop();
  rmSync(service.folder, { recursive: true });
  renameSync(copy, service.folder);
  await service.start();

  await correct(ann, "Kay Poe", "Kay O'Poe"); // What is new doesn't hide what is missing.
  expect(await ann.syncGraph()).toMatchObject({ pushed: 2, errors: [] });
  expect(await ann.syncRules()).toMatchObject({ pushed: 2, deleted: 1, pulled: 0, errors: [] });
  expect(await ann.syncGraph()).toMatchObject({ pushed: 0, errors: [] });
  expect(await ann.syncRules()).toMatchObject({ pushed: 0, deleted: 0, errors: [] });

  expect(await bob.syncGraph()).toMatchObject({ pulled: 3 });
  const laptop = await Device.start(service, ann.member);
  await laptop.syncRules();
  expect(await laptop.rules()).toMatchObject([{ id: "kept", enabled: false }, { id: "later" }]);
});

test("a colleague gets the hand edits and nothing else, and once removed no more", async () => {
  const { service, teamId, ann, bob } = await startColleagues();
  for (const person of ["Kay Lee", "Kay Secret", "Kay Fox"]) await ann.read(person);
  for (const person of ["Kay Lee", "Kay Poe"]) await bob.read(person);
  await correct(ann, "Kay Lee", "Kay Lee");
  await correct(ann, "Kay Fox", "Kay O'Fox");
  expect(await ann.syncGraph()).toEqual({ pushed: 2, pulled: 0, conflicts: 0, errors: [] });

  const search = async (query: string) => {
    const { merged } = await bob.quorva.call("federated_search", { ...bob.member, query });
    return merged.map(({ name, source }) => `${name}: ${source}`);
  };
  const found = await search("kay");
  expect([...found.slice(0, 2).sort(), found[2]]).toEqual([
    "Kay Lee: both",
    "Kay Poe: local",
    "Kay O'Fox: team",
  ]);

  expect(await bob.syncGraph()).toMatchObject({ pulled: 2, errors: [] });
  expect(await search("O'Fox")).toEqual(["Kay O'Fox: both"]);
  await correct(ann, "Kay Lee", "Kay Lee & Sons");
  await ann.syncGraph();
  await bob.syncGraph();
  await bob.read("Kay Lee");
  expect(await bob.quorva.call("get_all_entities_cmd", {})).toMatchObject([
    { name: "Kay Lee & Sons", kind: "organization", mentionCount: 2 },
    { name: "Kay Poe" },
  ]);

  const { body: me } = await service.ask("GET", "/api/v2/users/me", { token: bob.member.token });
  await service.ask("DELETE", `/api/v2/teams/${teamId}/members/${me["id"]}/`, { token: ann.member.token });
  await correct(ann, "Kay Secret", "Kay Secret");
  await ann.syncGraph();
  await correct(bob, "Kay Poe", "Kay Poe");
  const { errors } = await bob.syncGraph();
  expect(errors.map((error) => error.split(":")[0])).toEqual(["Pull failed"]); // Then nothing is pushed.
  expect(await search("secret")).toEqual([]);
  expect(await ann.syncGraph()).toMatchObject({ pulled: 0 });
});

test("what colleagues correct of one person holds for all, and a private name for its writer", async () => {
  const { ann, bob } = await startColleagues();
  for (const device of [ann, bob])
    for (const person of ["Kay Lea", "Kay Fox", "Kay Poe"]) await device.read(person);
  const change = (device: Device, from: string, edit: { name?: string; kind?: string }) => {
    const { id } = device.entities().find(({ name }) => name === from)!;
    return device.quorva.call("update_entity_cmd", { id, ...edit });
  };
  await change(bob, "Kay Fox", { kind: "organization" });
  await bob.work({ ...bob.member, teamId: "" });
  await change(bob, "Kay Poe", { name: "Kay Poe (my oncologist)" });
  await bob.work({ ...bob.member, teamId: ann.member.teamId });
  await change(ann, "Kay Lea", { name: "Kay Lee" });
  await change(ann, "Kay Fox", { name: "Kay O'Fox" });
  await change(ann, "Kay Poe", { name: "Dr Kay Poe", kind: "topic" });
  for (const device of [ann, bob, ann]) expect(await device.syncGraph()).toMatchObject({ errors: [] });
  await bob.read("Kay Lea");
  const known = async ({ quorva }: Device) =>
    (await quorva.call("get_all_entities_cmd", {}))
      .map(({ name, kind, mentionCount }) => `${name}, ${kind}: ${mentionCount}`)
      .sort();
  expect(await known(bob)).toEqual([
    "Kay Lee, person: 2",
    "Kay O'Fox, organization: 1",
    "Kay Poe (my oncologist), topic: 1",
  ]);
  expect(await known(ann)).toEqual([
    "Dr Kay Poe, topic: 1",
    "Kay Lee, person: 1",
    "Kay O'Fox, organization: 1",
  ]);
});

test("who joined two people for themselves deletes only the one that they see for the team", async () => {
  const { ann, bob } = await startColleagues();
  for (const device of [ann, bob]) for (const person of ["Kay Lee", "May Fox"]) await device.read(person);
  const { id } = ann.entities().find(({ name }) => name === "Kay Lee")!;
  await ann.work({ ...ann.member, teamId: "" });
  await ann.quorva.call("update_entity_cmd", { id, name: "May Fox", joinNamesake: true });
  await ann.work({ ...ann.member, teamId: bob.member.teamId });
  await ann.quorva.call("delete_entity_cmd", { id });
  for (const device of [ann, bob]) expect(await device.syncGraph()).toMatchObject({ errors: [] });
  expect(bob.entities()).toMatchObject([{ name: "Kay Lee" }]);
});

test("what is deleted goes with the colleague, too, and two names for one person become the newer", async () => {
  const { ann, bob } = await startColleagues();
  for (const device of [ann, bob]) {
    for (const person of ["Kay Noise", "Kay Lea", "May Kay", "Mia Kay"]) await device.read(person);
  }
  const idOf = (device: Device, name: string) => device.entities().find((entity) => entity.name === name)!.id;
  await ann.quorva.call("delete_entity_cmd", { id: idOf(ann, "Kay Noise") });
  await correct(ann, "Kay Lea", "Kay Lee");
  await correct(bob, "Kay Lea", "Kay Leigh");
  const id = idOf(ann, "May Kay");
  await expect(ann.quorva.call("update_entity_cmd", { id, name: "Mia Kay" })).rejects.toThrow(
    "already exists",
  );
  await ann.quorva.call("update_entity_cmd", { id, name: "Mia Kay", joinNamesake: true });

  for (const device of [ann, bob, ann, bob]) expect(await device.syncGraph()).toMatchObject({ errors: [] });
  for (const device of [ann, bob]) {
    for (const person of ["Kay Noise", "Kay Lea", "May Kay"]) await device.read(person);
    const known = await device.quorva.call("get_all_entities_cmd", {});
    expect(known.map(({ name, mentionCount }) => `${name}: ${mentionCount}`).sort()).toEqual([
      "Kay Leigh: 2",
      "Mia Kay: 3",
    ]);
  }
  const { merged } = await bob.quorva.call("federated_search", { ...bob.member, query: "kay" });
  expect(merged.map(({ name }) => name).sort()).toEqual(["Kay Leigh", "Mia Kay"]);
});

test("edits made on a clock that is days ahead wait, and go once it is right", async () => {
  const { ann, bob } = await startColleagues();
  await ann.read("Kay Lee");
  ann.secondsBehind = -3 * 86_400;
  await ann.killAndStart();
  await correct(ann, "Kay Lee", "Kay Early");
  expect((await ann.syncGraph()).errors).toEqual([expect.stringContaining("Check the date and time")]);
  expect((await ann.quorva.call("get_kg_sync_status", { deviceId: ann.id })).lastSyncAt).toBeNull();

  ann.secondsBehind = 0;
  await ann.killAndStart();
  expect(await ann.syncGraph()).toMatchObject({ pushed: 1, errors: [] });
  await bob.syncGraph();
  await correct(bob, "Kay Early", "Kay Later");
  await bob.syncGraph();
  await ann.syncGraph();
  expect(ann.entities()).toMatchObject([{ name: "Kay Later" }]);
});

test("a failed sync is retried when it is due, and not before", async () => {
  const { ann } = await startColleagues();
  const retry = () => ann.quorva.call("retry_failed_syncs", { token: ann.member.token });
  await ann.quorva.call("create_rule", { rule: newRule("mine") });
  ann.line.fate = isOffline;
  await ann.syncRules();
  ann.line.fate = arrives;
  expect(await retry()).toMatchObject({ pushed: 0 });

  ann.secondsBehind = -121;
  await ann.killAndStart();
  expect(await retry()).toMatchObject({ pushed: 1, errors: [] });
  expect(await ann.quorva.call("get_sync_status", {})).toMatchObject({ rulesFailed: 0, rulesSynced: 1 });
});
