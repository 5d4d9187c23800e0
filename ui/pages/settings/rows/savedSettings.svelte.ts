// The settings of one section. Each change is shown at once and saved at once, one at a time; when that fails, the
// old value is shown again.
//
//   const form = new SavedSettings({ rename_by_default: false });
//   void form.read({ rename_by_default: () => readSwitch("rename_by_default") });
//   await form.change("rename_by_default", true, () => call("save_setting", …));
import { tick } from "svelte";
import { t } from "../../../text/language.svelte";

export class SavedSettings<Values extends object> {
  values = $state.raw<Values>()!;
  error = $state("");
  private hasRead = $state(false);
  private isSaving = $state(false);

  constructor(usual: Values) {
    this.values = usual;
  }

  get isBusy(): boolean {
    return !this.hasRead || this.isSaving;
  }

  // What cannot be read keeps its usual value.
  async read(readers: { [Key in keyof Values]: () => Promise<Values[Key]> }) {
    await Promise.all(
      (Object.keys(readers) as (keyof Values)[]).map(async (key) => {
        try {
          this.show(key, await readers[key]());
        } catch (failure) {
          console.warn(`[settings] ${String(key)} cannot be read:`, failure);
          this.error = t("uiux.settings.readFailed");
        }
      }),
    );
    this.hasRead = true;
  }

  // Answers whether it was saved.
  async change<Key extends keyof Values>(
    key: Key,
    value: Values[Key],
    save: () => Promise<unknown>,
  ): Promise<boolean> {
    if (this.isBusy) return false;
    const before = this.values[key];
    const control = document.activeElement; // Loses the focus while it is disabled.
    this.isSaving = true;
    this.error = "";
    this.show(key, value);
    try {
      await save();
      return true;
    } catch (failure) {
      console.warn(`[settings] ${String(key)} is not saved:`, failure);
      this.show(key, before);
      this.error = t("uiux.settings.saveFailed");
      return false;
    } finally {
      this.isSaving = false;
      await tick();
      if (control instanceof HTMLElement && document.activeElement === document.body) control.focus();
    }
  }

  private show<Key extends keyof Values>(key: Key, value: Values[Key]) {
    this.values = { ...this.values, [key]: value };
  }
}
