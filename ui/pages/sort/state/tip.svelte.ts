// A short hint on how the next sort could go better. It comes after the plan, or not at all.
import type { SortingPlan } from "../../../generated/commands";
import { latest } from "../../../lib/latest";
import type { ScannedFile } from "../../../plan/planReview";
import { askService } from "../../../account/webService";
import { contentLanguageName } from "../../../text/language.svelte";

export class Tip {
  text = $state("");
  suggestedPrompt = $state("");
  isLoading = $state(false);

  readonly #newest = latest();

  async request(
    files: readonly ScannedFile[],
    plan: readonly SortingPlan[],
    wish: { prompt: string; options: object },
  ) {
    this.clear();
    const isCurrent = this.#newest();
    this.isLoading = true;
    try {
      const newFolders = [...new Set(plan.map(({ targetFolder }) => targetFolder))].filter(Boolean);
      const answer = await askService("/api/sorting-retrospective/", {
        method: "POST",
        body: JSON.stringify({
          files: files.map(({ name, extension = "" }) => ({ name, extension })),
          sorting_prompt: wish.prompt,
          sorting_result: { newFolders, sortingPlan: plan },
          options: wish.options,
          language: contentLanguageName(),
        }),
        signal: AbortSignal.timeout(15_000),
      });
      if (!answer.ok) return;
      const { tip = "", suggested_prompt = "" } = (await answer.json()) as Record<string, string | undefined>;
      if (!isCurrent()) return;
      this.text = tip;
      this.suggestedPrompt = suggested_prompt;
    } catch (failure) {
      console.info("[sort] no tip:", failure);
    } finally {
      if (isCurrent()) this.isLoading = false;
    }
  }

  clear() {
    this.#newest();
    this.text = this.suggestedPrompt = "";
    this.isLoading = false;
  }
}
