// What the sort page shows at each moment. `step` is the one of the three that stands out at the top: choose a
// folder, review the plan, apply it.
import type { TextKey } from "../../../text/tables";

interface State {
  step: 1 | 2 | 3;
  title: TextKey;
  subtitle?: TextKey;
}

const start = { step: 1, title: "uiux.sort.title", subtitle: "uiux.sort.subtitle" } as const;
const busy = { step: 1, title: "sort.pageTitle" } as const;

export const states = {
  empty: start, // No folder is chosen.
  scanning: busy, // The folder, the prompt or the files are looked at, or the plan is made.
  overflow: busy, // The folder holds more than one sort takes.
  selected: start, // The person says what they want.
  choosing: busy, // They choose among ways to organize the folder.
  preview: { step: 2, title: "uiux.sort.preview.title", subtitle: "uiux.sort.preview.subtitle" },
  sorting: { step: 3, title: "sort.pageTitle" },
  applied: { step: 3, title: "sort.pageTitle" },
} satisfies Record<string, State> as Record<StateName, State>;

export type StateName =
  "empty" | "scanning" | "overflow" | "selected" | "choosing" | "preview" | "sorting" | "applied";

export const steps: TextKey[] = ["sort.step.chooseFolder", "sort.step.reviewPlan", "sort.step.apply"];
