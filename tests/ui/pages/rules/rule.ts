import type { Rule } from "../../../../ui/generated/commands";
import { newDraft, ruleOf } from "../../../../ui/pages/rules/logic/draft";

// A stored rule that moves PDFs.
export const storedRule = (more: Partial<Rule> = {}): Rule => ({
  ...ruleOf(newDraft(), "Papers"),
  id: "papers",
  conditions: {
    operator: "ALL",
    conditions: [{ field: "file.extension", comparator: "equals", value: ".pdf" }],
  },
  actions: [{ actionType: "MOVE", params: { destination: "Papers" }, continueOnError: false, orderIndex: 0 }],
  ...more,
});
