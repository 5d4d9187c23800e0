// Three people in two firms, with a personal account each, correct and delete entities at random, change between
// their teams and sync. Calls get lost, programs and the service are killed, and the service is restored from its
// copy. No correction is ever where it wasn't meant; in the end each is where it was meant, once.
//
// A failure tells its seed and its steps:
//   SEED=7 RUNS=1 npm run test:sync
import { cpSync, rmSync } from "node:fs";
import { setTimeout as sleep } from "node:timers/promises";
import { expect, test } from "vitest";
import { startModelServer } from "../modelServer";
import { makeTeam, register, startSharedService, type SharedService } from "../sharedService";
import { Dice } from "../walk/dice";
import { Device, sqlite } from "./device";
import { graphEventsOf, newestEntities } from "./graphEvents";
import { arrives, isOffline, losesAnswer, type Fate } from "./line";

const { SEED = 1, RUNS = 3, STEPS = 120 } = process.env;
const seeds = Array.from({ length: Number(RUNS) }, (_, place) => Number(SEED) + place);

const kNames = ["Ann Lee", "Bob Ray", "Cid Fox", "Dee Poe", "Eve Orr", "Fay Kim"];
const kPersonal = "";

interface Person {
  name: string;
  device: Device;
  teams: string[]; // With the personal account.
}

// Each correction leaves a mark of its own in the name and the details.
const marksIn = (rows: unknown) => [...new Set(JSON.stringify(rows).match(/mark\d+/g))].sort();

class Story {
  readonly steps: string[] = [];
  readonly meant = new Map<string, string>(); // The team of each mark.
  #marks = 0;

  constructor(
    readonly dice: Dice,
    readonly service: SharedService,
    readonly people: Person[],
    readonly firms: string[],
  ) {}

  async step() {
    const person = this.dice.pick(this.people);
    const roll = this.dice.roll();
    if (roll < 0.2) return this.#change(person);
    if (roll < 0.6) return this.#correct(person);
    if (roll < 0.62) return this.#restoreService();
    return this.#sync(person);
  }

  #tell({ name }: Person, what: string) {
    this.steps.push(`${name} ${what}`);
  }

  async #change(person: Person) {
    const teamId = this.dice.pick(person.teams);
    this.#tell(person, `works in ${this.#nameOf(teamId)}`);
    await person.device.work({ ...person.device.member, teamId });
  }

  #nameOf = (team: string) =>
    team === kPersonal ? "the personal account" : `firm ${this.firms.indexOf(team)}`;

  async #correct(person: Person) {
    const { device } = person;
    const entity = this.dice.pick(device.entities());
    const roll = this.dice.roll();
    if (!entity || roll < 0.3) {
      const name = this.dice.pick(kNames);
      this.#tell(person, `reads of ${name}`);
      return device.read(name);
    }
    if (roll < 0.4) {
      this.#tell(person, `deletes ${entity.name}`);
      return void (await device.quorva.call("delete_entity_cmd", { id: entity.id }));
    }
    const mark = `mark${++this.#marks}`;
    // Some meet the name that somebody else has given.
    const free = kNames.filter((name) => device.entities().every((other) => other.name !== name));
    const name = roll < 0.7 || !free.length ? `${this.dice.pick(kNames)} ${mark}` : this.dice.pick(free);
    this.#tell(person, `makes ${entity.name} (${entity.id}) ${name}, ${mark}`);
    this.meant.set(mark, device.member.teamId);
    await device.quorva.call("update_entity_cmd", { id: entity.id, name, properties: { mark } });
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
      const known = marksIn(device.select("SELECT name, properties FROM entities"));
      const astray = known.filter((mark) => !own.includes(mark) && !teams.includes(this.meant.get(mark)!));
      expect(astray, `at ${name}`).toEqual([]);
    }
  }

  // As the newest correction says that they made themselves, or a colleague for one of their teams.
  expectEachPersonHasTheirs() {
    const events = this.people.map(({ device }) => graphEventsOf(device));
    this.people.forEach(({ name, device, teams }, place) => {
      const theirs = events.flatMap((made, maker) =>
        made.filter(({ team }) => maker === place || (team && teams.includes(team))),
      );
      const joinedHere = device.select<{ id: string; joined_to: string }>(
        "SELECT id, joined_to FROM entities WHERE joined_to IS NOT NULL",
      );
      const expected = newestEntities(theirs, joinedHere).map(({ id: _, ...rest }) => rest);
      const found = device.entities("user_edited").map(({ id: _, ...rest }) => rest);
      expect(found, `at ${name}`).toEqual(expected);
    });
  }

  // Who changes only the type of an entity tells nobody what it was called elsewhere.
  async retypeAll() {
    this.steps.push("all change the type of all entities, for each of their teams");
    for (const { device, teams } of this.people) {
      for (const teamId of teams) {
        await device.work({ ...device.member, teamId });
        for (const { id, name } of device.entities()) {
          await device.quorva.call("update_entity_cmd", { id, name, kind: "organization" });
        }
        if (teamId !== kPersonal) expect(await device.syncGraph()).toMatchObject({ errors: [] });
      }
    }
    for (const firm of this.firms) {
      const astray = marksIn(this.#toldTo(firm)).filter((mark) => this.meant.get(mark) !== firm);
      expect(astray).toEqual([]);
    }
    this.expectNothingAstray();
  }

  #toldTo = (firm: string) =>
    sqlite<{ payload: string }>(
      `${this.service.folder}/service.db`,
      `SELECT payload FROM team_events WHERE team = '${firm}' AND operation = 'update'`,
    );

  // With their former names, and each once.
  expectEachFirmHasItsOwn() {
    for (const firm of this.firms) {
      const rows = this.#toldTo(firm);
      const meant = [...this.meant].filter(([, team]) => team === firm).map(([mark]) => mark);
      expect(rows.map(({ payload }) => JSON.parse(payload).properties.mark).sort()).toEqual(meant.sort());
      expect(marksIn(rows)).toEqual(meant.sort());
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
    for (let chapter = 0; chapter < 3; ++chapter) {
      for (let step = 0; step < Number(STEPS) / 3; ++step) await story.step();
      await story.calmDown();
      story.expectEachFirmHasItsOwn();
      story.expectEachPersonHasTheirs();
    }
    await story.retypeAll();
  } catch (failure) {
    throw new Error(`SEED=${seed}\n${story.steps.join("\n")}\n\n${failure}`, { cause: failure });
  }
});
