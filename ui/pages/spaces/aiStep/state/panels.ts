// What the panel of each Space holds. It outlives the page: a model can think for minutes, and an instruction that is
// half written should not be lost to a look at another page.
import { kept } from "../../../../state/kept.svelte";
import { Review } from "./review.svelte";
import { SettingsForm } from "./settingsForm.svelte";
import { Standing } from "./standing.svelte";

interface Panel {
  standing: Standing;
  form: SettingsForm;
  review: Review;
}

const panels = kept(() => new Map<string, Panel>());

export function panelOf(spaceId: string): Panel {
  let panel = panels.get().get(spaceId);
  if (!panel) {
    const standing = new Standing(spaceId);
    panel = { standing, form: new SettingsForm(standing), review: new Review(standing) };
    panels.get().set(spaceId, panel);
  }
  return panel;
}
