// Three people in two firms, with a personal account each, correct, join and delete entities at random, change
// between their teams, leave them, come back and sync. Calls get lost, programs and the service are killed, and the
// service is restored from its copy. What somebody does in one account says nothing in another; in the end each
// team has all that was done for it, and everybody has their own corrections.
//
// A failure tells its seed and its steps:
//   SEED=7 RUNS=1 npm run test:sync
import { cpSync, rmSync } from "node:fs";
import { setTimeout as sleep } from "node:timers/promises";
import { expect, test } from "vitest";
import { startModelServer } from "../modelServer";
import { joinTeam, makeTeam, register, startSharedService, type SharedService } from "../sharedService";
import { Dice } from "../walk/dice";
import { Device, sqlite, type Entity } from "./device";
import { arrives, isOffline, losesAnswer, type Fate } from "./line";
import { MeantGraph, MeantView, nameOf, type Group, type Words } from "./meantGraph";

const { SEED = 1, RUNS = 3, STEPS = 120 } = process.env;
const seeds = Array.from({ length: Number(RUNS) }, (_, place) => Number(SEED) + place);

const kNames = ["Ann Lee", "Bob Ray", "Cid Fox", "Dee Poe", "Eve Orr", "Fay Kim"];
const kPersonal = "";

interface Person {
  name: string;
  email: string;
  device: Device;
  teams: string[]; // With the personal account.
  left?: string; // The one that they have left, until they are back.
  view: MeantView;
}

// Each correction leaves marks of its own.
const marksIn = (rows: unknown) => [...new Set(JSON.stringify(rows).match(/mark\d+/g))].sort();

class Story {
  readonly steps: string[] = [];
  readonly meant = new Map<string, Set<string>>(); // The teams of each mark.
  readonly graphs: Map<string, MeantGraph>;
  readonly #things = new Map<string, string>(); // What the letters call it, by the ids of all devices.
  #marks = 0;
  #time = 0;

  constructor(
    readonly dice: Dice,
    readonly service: SharedService,
    readonly people: Person[],
    readonly firms: string[],
  ) {
    this.graphs = new Map(firms.map((firm) => [firm, new MeantGraph(kNames)]));
  }

  async step() {
    const person = this.dice.pick(this.people);
    const roll = this.dice.roll();
    if (roll < 0.2) return this.#change(person);
    if (roll < 0.6) return this.#correct(person);
    if (roll < 0.62) return this.#restoreService();
    if (roll < 0.64) return this.#leaveAndReturn(person);
    return this.#sync(person);
  }

  #tell({ name }: Person, what: string) {
    this.steps.push(`${name} ${what}`);
  }

  async #change(person: Person, teamId = this.dice.pick(person.teams)) {
    this.#tell(person, `works in ${this.#nameOf(teamId)}`);
    await person.device.work({ ...person.device.member, teamId });
  }

  #nameOf = (team: string) =>
    team === kPersonal ? "the personal account" : `firm ${this.firms.indexOf(team)}`;

  async read({ device }: { device: Device }, name: string) {
    await device.read(name);
    for (const { id, name } of device.entities("NOT user_edited"))
      if (!this.#things.has(id)) this.#things.set(id, name);
  }

  #thingsOf({ device }: Person, { id }: Entity) {
    const ids = device.select<{ id: string }>(`SELECT id FROM entities WHERE '${id}' IN (id, joined_to)`);
    return [...new Set(ids.map(({ id }) => this.#things.get(id)!))];
  }

  // What the team knows by what the person sees. Two that are one for them may be two there: then it is the one that
  // is called so there, or else that most of the person's letters name.
  #groupOf(team: string, { device }: Person, things: string[], { name }: Entity) {
    const groups = this.graphs.get(team)!.of(things);
    const named = groups.length === 1 ? groups[0] : groups.find((group) => nameOf(group) === name);
    if (named || groups.some(({ life }) => life)) return named;
    const count = (group: Group) => device.letters.filter((name) => group.things.includes(name)).length;
    const most = Math.max(...groups.map(count));
    const commonest = groups.filter((group) => count(group) === most);
    return commonest.length === 1 ? commonest[0] : undefined;
  }

  async #correct(person: Person) {
    const { device } = person;
    // Another team may have been chosen since they began.
    const teamId = this.dice.roll() < 0.2 ? this.dice.pick(person.teams) : device.member.teamId;
    const entities = device.entities();
    // Names that were given in one account are those that could go astray.
    const [entity, other] = [1, 4].map((weight) =>
      this.dice.pick(entities, ({ name }) => (name.includes("mark") ? weight : 1)),
    );
    const roll = this.dice.roll();
    if (!entity || roll < 0.15) {
      const name = this.dice.pick(kNames);
      this.#tell(person, `reads of ${name}`);
      return this.read(person, name);
    }
    const things = this.#thingsOf(person, entity);
    const group = teamId ? this.#groupOf(teamId, person, things, entity) : undefined;
    if (teamId && !group) return;
    if (roll < 0.35 && teamId && teamId === person.left) return; // These sync first.
    if (roll < 0.25) return this.#delete(person, teamId, entity.id);
    if (roll < 0.35)
      return other!.id === entity.id ? undefined : this.#join(person, teamId, entity.id, other!.id);
    return this.#reword(person, teamId, entity, this.dice.roll() < 0.5);
  }

  async #reword(person: Person, teamId: string, entity: Entity, isNamed: boolean) {
    const { device, view } = person;
    const things = this.#thingsOf(person, entity);
    const group = teamId ? this.#groupOf(teamId, person, things, entity) : undefined;
    if (teamId && !group) return;
    const words: Words = {};
    const newMark = () => {
      const mark = `mark${++this.#marks}`;
      this.meant.set(mark, new Set([teamId]));
      return mark;
    };
    if (isNamed) words.name = `${this.dice.pick(kNames)} ${newMark()}`;
    if (this.dice.roll() < 0.4) words.kind = newMark();
    if (this.dice.roll() < 0.4 || !(isNamed || words.kind)) words.mark = newMark();
    const { mark, ...changes } = words;
    this.#tell(
      person,
      `corrects ${entity.name} (${entity.id}) for ${this.#nameOf(teamId)}: ${JSON.stringify(words)}`,
    );
    await device.quorva.call("update_entity_cmd", {
      ...{ id: entity.id, name: entity.name, kind: entity.kind, ...changes },
      ...(mark && { properties: { mark } }),
      team: teamId,
    });
    if (!group) return view.say(things, ++this.#time, words);
    this.graphs.get(teamId)!.say(group, ++this.#time, words);
    for (const field of Object.keys(words)) view.forget(things, field as keyof Words);
  }

  // Two spellings that are one for this person alone, under a name that nobody else knows. Then a team hears of them.
  async joinSpellings(person: Person) {
    const { device, teams } = person;
    const one = this.dice.pick(device.entities());
    const other = this.dice.pick(device.entities().filter(({ id }) => id !== one.id));
    await this.read(person, this.dice.pick([one, other]).name);
    await this.#join(person, kPersonal, one.id, other.id);
    for (const teamId of [kPersonal, this.dice.pick(teams.slice(1))]) {
      const joined = device.entities().find(({ id }) => [one.id, other.id].includes(id))!;
      await this.#reword(person, teamId, joined, true);
    }
  }

  // Whoever deletes or joins for a team knows what the others have said: of corrections that cross each other, either
  // may count.
  async #syncAll(teamId: string) {
    if (!teamId) return;
    for (const person of [...this.people, ...this.people].filter(({ teams }) => teams.includes(teamId))) {
      const before = person.device.member;
      await person.device.work({ ...before, teamId });
      expect(await person.device.syncGraph()).toMatchObject({ errors: [] });
      await person.device.work(before);
    }
  }

  async #delete(person: Person, teamId: string, id: string) {
    const { device, view } = person;
    await this.#syncAll(teamId);
    const entity = device.entities().find((entity) => entity.id === id);
    if (!entity) return;
    const things = this.#thingsOf(person, entity);
    const group = teamId ? this.#groupOf(teamId, person, things, entity) : undefined;
    if (teamId && !group) return;
    this.#tell(person, `deletes ${entity.name} (${id}) for ${this.#nameOf(teamId)}`);
    await device.quorva.call("delete_entity_cmd", { id, team: teamId });
    const time = ++this.#time;
    view.delete(things, time);
    if (group) group.life = { time, isLive: false };
  }

  async #join(person: Person, teamId: string, id: string, otherId: string) {
    const { device, view } = person;
    await this.#syncAll(teamId);
    const [entity, other] = [id, otherId].map((id) => device.entities().find((entity) => entity.id === id));
    if (!entity || !other) return;
    const [things, others] = [entity, other].map((entity) => this.#thingsOf(person, entity));
    const [group, otherGroup] = teamId
      ? [this.#groupOf(teamId, person, things!, entity), this.#groupOf(teamId, person, others!, other)]
      : [];
    if (teamId && (!group || !otherGroup || group === otherGroup)) return;
    this.#tell(
      person,
      `says that ${entity.name} (${id}) is ${other.name} (${otherId}) for ${this.#nameOf(teamId)}`,
    );
    await device.quorva.call("update_entity_cmd", { id, name: other.name, joinNamesake: true, team: teamId });
    const time = ++this.#time;
    view.join([...things!, ...others!]);
    if (!group || !otherGroup) return view.say([...things!, ...others!], time, { name: other.name });
    view.forget(things!, "name");
    const graph = this.graphs.get(teamId)!;
    graph.say(group, time, { name: other.name });
    for (const mark of marksIn(other.name)) this.meant.get(mark)!.add(teamId);
    if (nameOf(otherGroup) !== other.name) return; // Only this person calls it so: the team hears of the name alone.
    graph.say(otherGroup, time, {});
    graph.join(group, otherGroup);
  }

  async #leaveAndReturn(person: Person) {
    const firm = person.teams.at(-1)!;
    const owner = this.people[this.firms.indexOf(firm) === 0 ? 0 : 2]!;
    if (owner === person) return;
    const { token } = person.device.member;
    const ownerToken = owner.device.member.token;
    this.#tell(person, `leaves ${this.#nameOf(firm)}`);
    const { body } = await this.service.ask("GET", "/api/v2/users/me", { token });
    await this.service.ask("DELETE", `/api/v2/teams/${firm}/members/${String(body["id"])}/`, {
      token: ownerToken,
    });
    await this.#change(person, kPersonal);
    person.left = firm;
    for (let step = 0; step < 3; ++step) await this.#correct(person);
    delete person.left;
    await joinTeam(this.service, firm, ownerToken, person);
    this.#tell(person, `is back in ${this.#nameOf(firm)}`);
  }

  async #sync(person: Person) {
    const { device } = person;
    if (device.member.teamId === kPersonal) return;
    const soon = () => sleep(this.dice.roll() * 8);
    let mishap: Promise<unknown> | undefined;
    const fates: Record<string, Fate> = {
      arrives,
      isOffline,
      losesAnswer,
      isKilled: async (deliver) => (
        await deliver(),
        (mishap = soon().then(() => device.killAndStart())),
        true
      ),
      // What is pushed still goes where it was meant.
      changesTeamMeanwhile: async (deliver) => (await deliver(), await (mishap = this.#change(person)), true),
    };
    const fate = this.dice.pick(Object.keys(fates), (fate) => (fate === "arrives" ? 6 : 1));
    let callsBefore = this.dice.pick([0, 1]);
    this.#tell(person, `syncs: call ${callsBefore} ${fate}`);
    device.line.fate = (deliver) => (callsBefore-- === 0 ? fates[fate]! : arrives)(deliver);
    const result = await Promise.race([device.syncGraph(), device.quorva.ended]);
    await mishap;
    device.line.fate = arrives;
    if (fate === "arrives") expect(result).toMatchObject({ errors: [] });
  }

  #copy = "";
  async #restoreService() {
    const { folder } = this.service;
    this.steps.push(this.#copy ? "the service is restored from its copy" : "the service is copied");
    await this.service.stop();
    if (this.#copy) rmSync(folder, { recursive: true });
    const [from, to] = this.#copy ? [this.#copy, folder] : [folder, `${folder}-copy`];
    cpSync(from, to, { recursive: true });
    this.#copy = this.#copy ? "" : to;
    await this.service.start();
  }

  // A merge is a change of its own, which the next round passes on.
  async calmDown() {
    this.steps.push("all sync with all their teams until nothing changes");
    for (let round = 1; ; ++round) {
      let changes = 0;
      for (const person of this.people) {
        for (const teamId of person.teams.filter((team) => team !== kPersonal)) {
          await person.device.work({ ...person.device.member, teamId });
          const { errors, pushed, pulled, conflicts } = await person.device.syncGraph();
          expect(errors).toEqual([]);
          changes += pushed + pulled + conflicts;
        }
      }
      this.expectNothingAstray();
      if (changes === 0) return;
      expect(round, "rounds until nothing changes").toBeLessThan(9);
    }
  }

  // Whatever a person didn't correct themselves was meant for one of their teams.
  expectNothingAstray() {
    for (const { name, device, teams } of this.people) {
      const own = marksIn(device.select("SELECT payload FROM sync_events"));
      const known = marksIn(device.select("SELECT * FROM entities"));
      const astray = known.filter(
        (mark) => !own.includes(mark) && !teams.some((team) => this.meant.get(mark)!.has(team)),
      );
      expect(astray, `at ${name}`).toEqual([]);
    }
  }

  expectEachPersonHasTheirs() {
    for (const { name, device, view, teams } of this.people) {
      const graphs = teams.flatMap((team) => this.graphs.get(team) ?? []);
      this.#expectEntities(name, device, view.rows(kNames, graphs));
    }
  }

  #expectEntities(name: string, device: Device, rows: ReturnType<MeantView["rows"]>) {
    const found = device
      .entities()
      .map(({ properties, id: _, ...entity }) => ({ ...entity, mark: JSON.parse(properties).mark }));
    // Of several that were read, any may give the name.
    const nameOf = (names: string | string[]) =>
      [names].flat().find((name) => found.some((entity) => entity.name === name)) ?? String(names);
    const filesOf = (things: string[]) => device.letters.filter((name) => things.includes(name)).length;
    const expected = rows.map(({ things, ...row }) => ({
      ...{ ...row, name: nameOf(row.name) },
      files: filesOf(things),
    }));
    const inOrder = <Row extends { name: string }>(rows: Row[]) =>
      rows.sort((a, b) => (a.name < b.name ? -1 : a.name > b.name ? 1 : 0));
    expect(inOrder(found), `at ${name}`).toEqual(inOrder(expected));
  }

  // Somebody who has corrected nothing, and comes last.
  async expectNewcomersSeeTheirTeam(models: string) {
    for (const [place, teamId] of this.firms.entries()) {
      const { member } = this.people[place === 0 ? 0 : 2]!.device;
      const device = await Device.start(this.service, { ...member, teamId }, { models });
      for (const name of kNames) await this.read({ device }, name);
      for (let round = 0; round < 2; ++round) expect(await device.syncGraph()).toMatchObject({ errors: [] });
      const rows = new MeantView().rows(kNames, [this.graphs.get(teamId)!]);
      this.#expectEntities(`a newcomer in ${this.#nameOf(teamId)}`, device, rows);
    }
  }

  #toldTo = (firm: string) =>
    sqlite<{ payload: string }>(
      `${this.service.folder}/service.db`,
      `SELECT payload FROM team_events WHERE team = '${firm}' AND operation = 'update'`,
    );

  expectEachFirmHasItsOwn() {
    for (const firm of this.firms) {
      const meant = [...this.meant].filter(([, teams]) => teams.has(firm)).map(([mark]) => mark);
      const told = this.#toldTo(firm);
      expect(marksIn(told)).toEqual(meant.sort());
      // Nor does it hear whom else somebody's letters name.
      const corrected = this.graphs.get(firm)!.groups.filter(({ life }) => life);
      const ofWhom = told
        .map(({ payload }) => JSON.parse(payload))
        .map(({ name, former_name: was }) => was ?? name);
      expect(corrected.flatMap(({ things }) => things)).toEqual(
        expect.arrayContaining(ofWhom.filter((name) => kNames.includes(name))),
      );
    }
  }
}

test.each(seeds)("two firms and three people, seed %i", { timeout: 900_000 }, async (seed) => {
  const [service, { endpoints: models }] = await Promise.all([startSharedService(), startModelServer()]);
  const emails = ["ann", "bob", "cid"].map((name) => `${name}@example.com`);
  const [ann, bob, cid] = await Promise.all(emails.map((email) => register(service, email)));
  const firms = [
    await makeTeam(service, ann!, [{ email: emails[1]! }]),
    await makeTeam(service, cid!, [{ email: emails[0]! }]),
  ];
  const person = async (name: string, token: string, ...places: number[]): Promise<Person> => ({
    name,
    email: `${name.toLowerCase()}@example.com`,
    view: new MeantView(),
    device: await Device.start(service, { token, teamId: kPersonal }, { models }),
    teams: [kPersonal, ...places.map((place) => firms[place]!)],
  });
  const people = await Promise.all([
    person("Ann", ann!, 0, 1),
    person("Bob", bob!, 0),
    person("Cid", cid!, 1),
  ]);
  const story = new Story(new Dice(seed), service, people, firms);
  try {
    for (const person of people) {
      for (const name of kNames) await story.read(person, name);
      await story.joinSpellings(person);
    }
    for (let chapter = 0; chapter < 3; ++chapter) {
      for (let step = 0; step < Number(STEPS) / 3; ++step) await story.step();
      await story.calmDown();
      story.expectEachFirmHasItsOwn();
      story.expectEachPersonHasTheirs();
    }
    await story.expectNewcomersSeeTheirTeam(models);
  } catch (failure) {
    throw new Error(`SEED=${seed}\n${story.steps.join("\n")}\n\n${failure}`, { cause: failure });
  }
});
