// What people have done with their rules on any of their computers, and so how these must end.
import { expect } from "vitest";
import type { Rule } from "../../../ui/generated/commands";
import type { Dice } from "../walk/dice";
import { newRule, type Device } from "./device";

export class MeantRules {
  readonly #edits: Rule[] = []; // Each with a name of its own.
  readonly #deleted = new Set<string>();
  readonly #replaced = new Set<string>(); // Names that somebody had before them as they edited.
  readonly #bases = new Map<string, string>(); // What the owner had called it before somebody else edited it.
  readonly #unlinked = new Set<string>(); // Whom somebody else has deleted. What fell back on them there does no more.

  constructor(readonly dice: Dice) {}

  // A new one where there is none before. It may fall back on one of `others`. Answers what was done. An edit by somebody
  // else than its owner stays on this device.
  async save(device: Device, before: Rule | undefined, others: Rule[], isOwn = true) {
    const number = this.#edits.length + this.#bases.size;
    const name = `edit${number}`;
    const elseRuleId = this.dice.pick([undefined, ...others])?.id ?? null;
    const rule = newRule(before?.id ?? `rule${number}`, {
      name,
      elseRuleId,
      enabled: this.dice.roll() < 0.5,
    });
    const saved = await device.quorva.call(before ? "update_rule" : "create_rule", { rule });
    if (before && !isOwn) this.#bases.set(name, this.nameByOwner(before));
    else this.#edits.push(saved.rule);
    if (before && isOwn) this.#replaced.add(this.nameByOwner(before));
    return rule;
  }

  async delete(device: Device, ruleId: string, isOwn = true) {
    await device.quorva.call("delete_rule", { ruleId });
    (isOwn ? this.#deleted : this.#unlinked).add(ruleId);
  }

  nameByOwner = ({ name }: Rule) => this.#bases.get(name) ?? name;

  // These are the newest versions of all rules that are left.
  expectNewest(rules: Rule[]) {
    const ids = [...new Set(this.#edits.map(({ id }) => id!))];
    const kept = ids.filter((id) => !this.#deleted.has(id));
    expect(rules.map(({ id }) => id).sort()).toEqual(kept.sort());

    for (const rule of rules) {
      const edits = this.#edits.filter(({ id }) => id === rule.id);
      const made = edits.find(({ name }) => name === rule.name)!;
      const elseRuleId = this.#deleted.has(made.elseRuleId!) ? null : made.elseRuleId;
      expect(rule.enabled).toBe(made.enabled);
      if (!this.#unlinked.has(made.elseRuleId!)) expect(rule.elseRuleId).toBe(elseRuleId);
      expect([...this.#replaced]).not.toContain(rule.name);
      // To the millisecond: of two edits with the same time either may win.
      const newest = Math.max(...edits.map(({ updatedAt }) => Date.parse(updatedAt!)));
      expect(newest - Date.parse(made.updatedAt!), rule.name).toBeLessThanOrEqual(1);
    }
  }
}
