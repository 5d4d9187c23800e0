// Ann and Bob have a laptop each, and take turns at one more computer. There all rules run, and both edit and delete
// them, whoever is signed in. But each rule belongs to one of them, and never gets into the other's account, nor does
// what the other does with it leave that computer. Calls get lost, programs are killed, and somebody signs in while the
// other's sync is under way.
//
// A failure tells its seed and its steps:
//   SEED=7 RUNS=1 npm run test:sync
import { setTimeout as sleep } from "node:timers/promises";
import { expect, test } from "vitest";
import type { Rule } from "../../../ui/generated/commands";
import { register, startSharedService, type SharedService } from "../sharedService";
import { Dice } from "../walk/dice";
import { Device, sqlite } from "./device";
import { arrives, isOffline, losesAnswer, type Fate } from "./line";
import { MeantRules } from "./meantRules";

const { SEED = 1, RUNS = 3, STEPS = 120 } = process.env;
const seeds = Array.from({ length: Number(RUNS) }, (_, place) => Number(SEED) + place);

interface Person {
  email: string;
  token: string;
  laptop: Device;
}

class Story {
  readonly steps: string[] = [];
  readonly rules: MeantRules;
  readonly owners = new Map<string, Person>(); // Of all rules, by their ids.
  #atDesk: Person;

  constructor(
    readonly dice: Dice,
    readonly service: SharedService,
    readonly people: Person[],
    readonly desk: Device,
  ) {
    this.rules = new MeantRules(dice);
    this.#atDesk = people[0]!;
  }

  async step() {
    const device = this.dice.pick([this.desk, ...this.people.map(({ laptop }) => laptop)], (device) =>
      device === this.desk ? 2 : 1,
    );
    const roll = this.dice.roll();
    if (device === this.desk && roll < 0.2) return this.#changePerson();
    await (roll < 0.6 ? this.#edit(device) : this.#sync(device));
    this.#expectNothingAstray();
  }

  #personAt = (device: Device) => this.people.find(({ laptop }) => laptop === device) ?? this.#atDesk;

  #tell(device: Device, what: string) {
    const place = device === this.desk ? "at the desk" : "at home";
    this.steps.push(`${this.#personAt(device).email} ${place} ${what}`);
  }

  async #changePerson() {
    const next = this.people.find((person) => person !== this.#atDesk)!;
    if (this.dice.roll() < 0.5) {
      this.#tell(this.desk, "signs out");
      await this.desk.quorva.call("clear_auth_tokens", {});
      this.#atDesk = next; // What is made before they sign in is theirs, too.
      if (this.dice.roll() < 0.5) await this.#save(this.desk);
    }
    await this.#signIn(next);
  }

  async #signIn(person: Person) {
    this.#atDesk = person;
    this.#tell(this.desk, "signs in");
    await this.desk.signIn(person.token);
  }

  async #save(device: Device, id = "") {
    const rules = await device.rules();
    const owner = this.owners.get(id) ?? this.#personAt(device);
    const before = rules.find((rule) => rule.id === id);
    const others = rules.filter((rule) => this.owners.get(rule.id!) === owner);
    const saved = await this.rules.save(device, before, others, owner === this.#personAt(device));
    this.owners.set(saved.id!, owner);
    this.#tell(device, `saves ${saved.id} of ${owner.email} as ${saved.name}, else ${saved.elseRuleId}`);
  }

  async #edit(device: Device) {
    const id = this.dice.pick(await this.#rulesToEdit(device))?.id ?? "";
    const roll = this.dice.roll();
    if (!id || roll > 0.15) return this.#save(device, roll < 0.7 ? id : "");
    this.#tell(device, `deletes ${id} of ${this.owners.get(id)!.email}`);
    await this.rules.delete(device, id, this.owners.get(id) === this.#personAt(device));
  }

  // Not the other's that still wait for a sync: such a version would never get to its owner's account.
  async #rulesToEdit(device: Device) {
    const waiting = device.select<{ id: string }>("SELECT id FROM rules WHERE sync_status = 'pending'");
    const isOwn = ({ id }: Rule) => this.owners.get(id!) === this.#personAt(device);
    return (await device.rules()).filter((rule) => isOwn(rule) || !waiting.some(({ id }) => id === rule.id));
  }

  async #sync(device: Device) {
    let mishap: Promise<unknown> | undefined;
    const fates: Record<string, Fate> = {
      arrives,
      isOffline,
      losesAnswer,
      editsMeanwhile: async (deliver) => (await deliver(), await (mishap = this.#edit(device)), true),
      isKilled: async (deliver) => (
        await deliver(),
        (mishap = sleep(this.dice.roll() * 8).then(() => device.killAndStart())),
        true
      ),
      otherSignsInMeanwhile: async (deliver) => (
        await deliver(),
        await (mishap = device === this.desk ? this.#changePerson() : undefined),
        true
      ),
    };
    const fate = this.dice.pick(Object.keys(fates), (fate) => (fate === "arrives" ? 4 : 1));
    this.#tell(device, `syncs: ${fate}`);
    device.line.fate = fates[fate]!;
    const result = await Promise.race([device.syncRules(), device.quorva.ended]);
    await mishap;
    device.line.fate = arrives;
    if (fate === "arrives") expect(result).toMatchObject({ errors: [] });
  }

  #expectNothingAstray() {
    const known = sqlite<{ id: string; email: string }>(
      `${this.service.folder}/service.db`,
      "SELECT account_rules.id, email FROM account_rules JOIN accounts ON accounts.id = account",
    );
    expect(known.filter(({ id, email }) => this.owners.get(id)!.email !== email)).toEqual([]);
  }

  async calmDown() {
    this.steps.push("all sync until nothing changes");
    for (let round = 1; ; ++round) {
      let changes = 0;
      for (const person of this.people) {
        await this.#signIn(person);
        for (const device of [person.laptop, this.desk]) {
          const { errors, errorPhrases: _, ...counts } = await device.syncRules();
          expect(errors).toEqual([]);
          changes += Object.values(counts).reduce((sum, count) => sum + count);
        }
        expect(await this.desk.quorva.call("get_sync_status", {})).toMatchObject({ rulesPending: 0 });
      }
      if (changes === 0) return;
      expect(round, "rounds until nothing changes").toBeLessThan(6);
    }
  }

  async expectEachHasTheirs() {
    this.#expectNothingAstray();
    const atDesk = await this.desk.rules();
    const atHome = await Promise.all(this.people.map(({ laptop }) => laptop.rules()));
    this.rules.expectNewest(atHome.flat());
    for (const [place, person] of this.people.entries()) {
      const own = atDesk.filter(({ id }) => this.owners.get(id!) === person);
      expect(own.map(this.rules.nameByOwner)).toEqual(atHome[place]!.map(({ name }) => name));
    }
  }
}

test.each(seeds)("two people at one computer, seed %i", { timeout: 900_000 }, async (seed) => {
  const service = await startSharedService();
  const people = await Promise.all(
    ["ann@example.com", "bob@example.com"].map(async (email) => {
      const token = await register(service, email);
      return { email, token, laptop: await Device.start(service, { token, teamId: "" }) };
    }),
  );
  const desk = await Device.start(service, people[0]!.laptop.member);
  const story = new Story(new Dice(seed), service, people, desk);
  try {
    for (let chapter = 0; chapter < 3; ++chapter) {
      for (let step = 0; step < Number(STEPS) / 3; ++step) await story.step();
      await story.calmDown();
      await story.expectEachHasTheirs();
    }
  } catch (failure) {
    throw new Error(`SEED=${seed}\n${story.steps.join("\n")}\n\n${failure}`, { cause: failure });
  }
});
