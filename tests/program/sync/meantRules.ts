// What people have done with their rules on any of their computers, and so how these must end.
import { expect } from "vitest";
import type { Rule } from "../../../ui/generated/commands";
import type { Dice } from "../walk/dice";
import { newRule, type Device } from "./device";

export class MeantRules {
  readonly #edits: Rule[] = []; // Each with a name of its own.
  readonly #deleted = new Set<string>();
  readonly #replaced = new Set<string>(); // Names that somebody had before them as they edited.

  constructor(readonly dice: Dice) {}

  // A new one where there is none before. It may fall back on one of `others`. Answers what was done.
  async save(device: Device, before: Rule | undefined, others: Rule[]) {
    const name = `edit${this.#edits.length}`;
    const elseRuleId = this.dice.pick([undefined, ...others])?.id ?? null;
    const rule = newRule(before?.id ?? `rule${this.#edits.length}`, {
      name,
      elseRuleId,
      enabled: this.dice.roll() < 0.5,
    });
    this.#edits.push((await device.quorva.call(before ? "update_rule" : "create_rule", { rule })).rule);
    if (before) this.#replaced.add(before.name);
    return rule;
  }

  async delete(device: Device, ruleId: string) {
    await device.quorva.call("delete_rule", { ruleId });
    this.#deleted.add(ruleId);
  }

  // These are the newest versions of all rules that are left.
  expectNewest(rules: Rule[]) {
    const ids = [...new Set(this.#edits.map(({ id }) => id!))];
    const kept = ids.filter((id) => !this.#deleted.has(id));
    expect(rules.map(({ id }) => id).sort()).toEqual(kept.sort());

    for (const rule of rules) {
      const edits = this.#edits.filter(({ id }) => id === rule.id);
      const made = edits.find(({ name }) => name === rule.name)!;
      const elseRuleId = this.#deleted.has(made.elseRuleId!) ? null : made.elseRuleId;
      expect(rule).toMatchObject({ enabled: made.enabled, elseRuleId });
      expect([...this.#replaced]).not.toContain(rule.name);
      // To the millisecond: of two edits with the same time either may win.
      const newest = Math.max(...edits.map(({ updatedAt }) => Date.parse(updatedAt!)));
      expect(newest - Date.parse(made.updatedAt!), rule.name).toBeLessThanOrEqual(1);
    }
  }
}
