// Three devices of one person in a team edit and delete rules and entities at random, and sync through the real
// service. Calls get lost, come late or twice; devices and the service are killed; one clock is an hour behind.
// After quiet rounds all must be alike, and right.
//
// A failure tells its seed and its steps:
//   SEED=7 RUNS=1 npm run test:sync
import { setTimeout as sleep } from "node:timers/promises";
import { expect, test } from "vitest";
import type { Rule } from "../../../ui/generated/commands";
import { startModelServer } from "../modelServer";
import { makeTeam, register, startSharedService, type SharedService } from "../sharedService";
import { Dice } from "../walk/dice";
import { Device } from "./device";
import { graphEventsOf, newestEntities } from "./graphEvents";
import { arrives, isOffline, losesAnswer, type Fate } from "./line";
import { MeantRules } from "./meantRules";

const { SEED = 1, RUNS = 3, STEPS = 120 } = process.env;
const seeds = Array.from({ length: Number(RUNS) }, (_, place) => Number(SEED) + place);

// Few, so that devices often give one name to two entities.
const kNames = ["Ann Lee", "Bob Ray", "Cid Fox", "Dee Poe", "Eve Orr", "Fay Kim", "Gus Yun", "Hal Ito"];

class Story {
  readonly steps: string[] = [];
  readonly rules: MeantRules;
  readonly entityEdits: string[] = []; // The marks that they left in the properties.
  readonly replaced = new Set<string>(); // Marks that somebody had before them as they edited.
  readonly #late: (() => Promise<void>)[] = [];
  #marks = 0;

  constructor(
    readonly dice: Dice,
    readonly service: SharedService,
    readonly devices: Device[],
  ) {
    this.rules = new MeantRules(dice);
  }

  async step() {
    const device = this.dice.pick(this.devices);
    await (this.dice.roll() < 0.55 ? this.#edit(device) : this.#sync(device));
  }

  #tell(device: Device, what: string) {
    this.steps.push(`${"ABC"[this.devices.indexOf(device)]} ${what}`);
  }

  async #edit(device: Device) {
    const roll = this.dice.roll();
    const rule = this.dice.pick(await device.rules());
    const entity = this.dice.pick(device.entities());
    if (roll < 0.5) {
      if (rule && roll < 0.05) return this.#deleteRule(device, rule.id!);
      return this.#saveRule(device, roll < 0.4 ? rule : undefined);
    }
    const name = this.dice.pick(kNames);
    if (!entity || roll < 0.65) return (this.#tell(device, `reads of ${name}`), device.read(name));
    if (roll < 0.7) return this.#deleteEntity(device, entity.id);
    const isFree = device.entities().every((other) => other.name !== name);
    const mark = `mark${++this.#marks}`;
    const edit = { id: entity.id, name: isFree && roll < 0.85 ? name : entity.name, properties: { mark } };
    this.#tell(device, `makes ${entity.name} (${entity.id}) ${edit.name}, ${mark}`);
    await device.quorva.call("update_entity_cmd", edit);
    this.entityEdits.push(mark);
    this.replaced.add(JSON.parse(entity.properties).mark);
  }

  async #saveRule(device: Device, before: Rule | undefined) {
    const { id, name, elseRuleId } = await this.rules.save(device, before, await device.rules());
    this.#tell(device, `saves ${id} as ${name}, else ${elseRuleId}`);
  }

  async #editSentRule(device: Device) {
    const [sent] = device.select<{ id: string }>("SELECT id FROM rules WHERE sync_status = 'pending'");
    await this.#saveRule(
      device,
      (await device.rules()).find(({ id }) => id === sent?.id),
    );
  }

  async #deleteRule(device: Device, ruleId: string) {
    this.#tell(device, `deletes ${ruleId}`);
    await this.rules.delete(device, ruleId);
  }

  async #deleteEntity(device: Device, id: string) {
    this.#tell(device, `deletes ${id}`);
    await device.quorva.call("delete_entity_cmd", { id });
  }

  // One call of the sync meets its fate; the others arrive.
  async #sync(device: Device) {
    const { quorva } = device;
    const soon = () => sleep(this.dice.roll() * 8);
    let mishap: Promise<unknown> | undefined;
    const fates: Record<string, Fate> = {
      arrives,
      isOffline,
      losesAnswer,
      comesLate: async (deliver) => (this.#late.push(deliver), false),
      followsALateOne: async (deliver) => (await this.#late.shift()?.(), arrives(deliver)),
      editsMeanwhile: async (deliver) => (
        await deliver(),
        await (mishap = isOfRules ? this.#editSentRule(device) : this.#edit(device)),
        true
      ),
      isKilled: async (deliver) => (
        await deliver(),
        (mishap = soon().then(() => device.killAndStart())),
        true
      ),
      serviceIsKilled: (deliver) => {
        mishap = soon()
          .then(this.service.kill)
          .then(() => this.service.start());
        return arrives(deliver);
      },
    };
    const fate = this.dice.pick(Object.keys(fates), (fate) => ({ arrives: 5, editsMeanwhile: 3 })[fate] ?? 1);
    const isOfRules = this.dice.roll() < 0.5;
    let callsBefore = isOfRules ? 0 : this.dice.pick([0, 1]);
    this.#tell(device, `syncs ${isOfRules ? "rules" : "the graph"}: call ${callsBefore} ${fate}`);
    device.line.fate = (deliver) => (callsBefore-- === 0 ? fates[fate]! : arrives)(deliver);
    const result = await Promise.race([isOfRules ? device.syncRules() : device.syncGraph(), quorva.ended]);
    await mishap;
    device.line.fate = arrives;
    if (fate === "arrives") expect(result).toMatchObject({ errors: [] });
  }

  // A merge is a change of its own, which the next round passes on.
  async calmDown() {
    this.steps.push("all sync until nothing changes");
    for (const deliver of this.#late) await deliver();
    for (let round = 1; ; ++round) {
      let changes = 0;
      for (const device of this.devices) {
        for (const { errors, errorPhrases: _, ...counts } of await Promise.all([
          device.syncRules(),
          device.syncGraph(),
        ])) {
          expect(errors).toEqual([]);
          changes += Object.values(counts).reduce((sum, count) => sum + count);
        }
      }
      if (changes === 0) return;
      expect(round, "rounds until nothing changes").toBeLessThan(6);
    }
  }
}

async function expectNewestRules({ devices, rules: meant }: Story) {
  const [rules, ...others] = await Promise.all(devices.map((device) => device.rules()));
  for (const other of others) expect(other).toEqual(rules);
  meant.expectNewest(rules!);
  for (const { quorva } of devices) {
    expect(await quorva.call("get_sync_status", {})).toMatchObject({ rulesPending: 0, rulesFailed: 0 });
  }
}

async function expectNewestEntities({ devices, entityEdits, replaced }: Story) {
  const events = devices.flatMap(graphEventsOf);
  expect(events.flatMap(({ edit }) => edit?.properties?.mark ?? []).sort()).toEqual(entityEdits.sort());

  const expected = newestEntities(events);
  for (const device of devices) {
    const found = device.entities("user_edited");
    expect(found.map(({ name, kind, properties }) => ({ name, kind, properties }))).toEqual(expected);
    await device.expectSoundIndex(kNames);
  }
  for (const { properties } of expected) expect(replaced).not.toContain(JSON.parse(properties).mark);
}

test.each(seeds)("three devices end alike, seed %i", { timeout: 900_000 }, async (seed) => {
  const [service, { endpoints: models }] = await Promise.all([startSharedService(), startModelServer()]);
  const token = await register(service);
  const member = { token, teamId: await makeTeam(service, token) };
  const devices = await Promise.all(
    [0, 0, 3_600].map((secondsBehind) => Device.start(service, member, { models, secondsBehind })),
  );
  const story = new Story(new Dice(seed), service, devices);
  try {
    // In chapters, since a later edit can hide that an earlier one was lost.
    for (let chapter = 0; chapter < 3; ++chapter) {
      for (let step = 0; step < Number(STEPS) / 3; ++step) await story.step();
      await story.calmDown();
      await expectNewestRules(story);
      await expectNewestEntities(story);
    }
  } catch (failure) {
    throw new Error(`SEED=${seed}\n${story.steps.join("\n")}\n\n${failure}`, { cause: failure });
  }
});
