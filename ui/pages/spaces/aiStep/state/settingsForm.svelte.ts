// The settings of a Space's AI step while they are edited, and its switch.
import { analytics } from "../../../../analytics/analytics";
import { call } from "../../../../bridge/bridge";
import { pickFolder } from "../../../../bridge/pickFolder";
import type { AiStepConfig, AiStepConfigInput } from "../../../../generated/commands";
import { dropNotice } from "../../../../spaces/aiStepNotices";
import { t } from "../../../../text/language.svelte";
import { sayFailure } from "../../../../text/say";
import { parseAllowedFolders, relativeInsideSpace } from "../logic/allowedFolders";
import type { Standing } from "./standing.svelte";

export const kUsualFallback = "Needs Review";

// What stands in the fields. One for a number may be empty.
export type Fields = Pick<
  AiStepConfig,
  "prompt" | "fallbackFolder" | "autoApply" | "refineRuleFolders" | "ruleFoldersExclusive"
> & { allowedFolders: string; dailyFileCap: number | null; dailyTokenCap: number | null };

export class SettingsForm {
  isOpen = $state(false);
  error = $state("");
  isSaved = $state(false); // And nothing was changed since.
  saving = $state.raw<{ enabled: boolean }>();

  // Only what the person has changed, so the rest follows what is stored.
  #edits = $state.raw<Partial<Fields>>({});
  readonly #standing: Standing;

  constructor(standing: Standing) {
    this.#standing = standing;
  }

  get isOn(): boolean {
    return (this.saving ?? this.#stored).enabled;
  }

  get fields(): Fields {
    return { ...fieldsOf(this.#stored), ...this.#edits };
  }

  get isDirty(): boolean {
    const [shown, stored] = [this.fields, fieldsOf(this.#stored)].map((fields) => inputOf(fields, false));
    return JSON.stringify(shown) !== JSON.stringify(stored);
  }

  edit(change: Partial<Fields>) {
    this.#edits = { ...this.#edits, ...change };
    this.isSaved = false;
  }

  discard() {
    this.#edits = {};
    this.error = "";
  }

  async save() {
    this.isSaved = (await this.#store(this.#stored.enabled)) && !this.isDirty;
  }

  async turn(isOn: boolean) {
    if (isOn && !this.fields.prompt.trim()) {
      this.isOpen = true;
      this.error = t("core.ai_step.no_prompt");
    } else if ((await this.#store(isOn)) && isOn) {
      dropNotice("disabled", this.#standing.spaceId);
    }
  }

  async addFolder(root: string) {
    const picked = await pickFolder({ defaultPath: root }).catch((failure) => console.warn(failure));
    if (!picked) return;
    const folder = relativeInsideSpace(picked, root);
    this.error = folder ? "" : t("aiStep.settings.folderOutsideSpace");
    if (!folder) return;
    this.edit({ allowedFolders: parseAllowedFolders(`${this.fields.allowedFolders}\n${folder}`).join("\n") });
  }

  // The form is only shown, and used, once the status has come.
  get #stored(): AiStepConfig {
    return this.#standing.status!.config;
  }

  async #store(enabled: boolean): Promise<boolean> {
    if (this.saving) return false;
    const edits = this.#edits;
    const input = inputOf(this.fields, enabled);
    this.saving = { enabled };
    this.error = "";
    try {
      const config = await call("set_ai_step_config", { spaceId: this.#standing.spaceId, config: input });
      this.#standing.takeSaved(config);
      if (this.#edits === edits) this.#edits = {}; // What was typed meanwhile stays.
      analytics.track("ai_step_config_saved", {
        enabled,
        allowed_folders: config.allowedFolders.length,
        refine: config.refineRuleFolders,
        exclusive: config.ruleFoldersExclusive,
        auto_apply: config.autoApply,
      });
      return true;
    } catch (failure) {
      this.error = sayFailure(failure);
      return false;
    } finally {
      this.saving = undefined;
    }
  }
}

function fieldsOf(config: AiStepConfig): Fields {
  return { ...config, allowedFolders: config.allowedFolders.join("\n") };
}

function inputOf(fields: Fields, enabled: boolean): AiStepConfigInput {
  // The core brings it into its range; without one it keeps the cap that it has.
  const cap = (value: number | null) =>
    Math.min(Math.max(Math.round(value ?? 0), 0), Number.MAX_SAFE_INTEGER) || null;
  return {
    enabled,
    prompt: fields.prompt.trim(),
    allowedFolders: parseAllowedFolders(fields.allowedFolders),
    fallbackFolder: fields.fallbackFolder.trim() || kUsualFallback,
    autoApply: fields.autoApply,
    refineRuleFolders: fields.refineRuleFolders,
    ruleFoldersExclusive: fields.ruleFoldersExclusive,
    dailyFileCap: cap(fields.dailyFileCap),
    dailyTokenCap: cap(fields.dailyTokenCap),
  };
}
