// An action in a few words: what it does, and with what.
import type { Action } from "../../generated/commands";
import { t } from "../../text/language.svelte";
import type { TextKey } from "../../text/tables";
import { canonicalParams, tagMode, tagNames } from "../words/actions";
import { valueText } from "../words/vocabulary";

export function actionSummary(action: Action): { label: string; detail: string } {
  const type = action.actionType.toUpperCase();
  const params = canonicalParams(type, action.params);
  const text = (name: string) => valueText(params[name]);
  const joined = (parts: string[]) => parts.filter(Boolean).join(" · ");
  switch (type) {
    case "MOVE":
    case "COPY":
      return {
        label: t(type === "MOVE" ? "uiux.rules.summary.move" : "uiux.rules.summary.copy"),
        detail: text("destination") || t("uiux.rules.summary.destinationMissing"),
      };
    case "RENAME": {
      const quoted = { find: `“${text("find")}”`, replace: `“${text("replace")}”` };
      const detail = joined([text("find") && t("uiux.rules.summary.renameFind", quoted), text("pattern")]);
      return {
        label: t("uiux.rules.summary.rename"),
        detail: detail || t("uiux.rules.summary.patternMissing"),
      };
    }
    case "TAG":
      return {
        label: t("autoCreate.actionType.tag"),
        detail: joined([tagNames(params).join(", "), tagMode(params)]),
      };
    default:
      return { label: type, detail: joined(Object.keys(params).map((name) => `${name}: ${text(name)}`)) };
  }
}

const kParameters = new Map<string, TextKey>([
  ["destination", "autoCreate.destinationFolder"],
  ["pattern", "autoCreate.renamePattern"],
  ["find", "autoCreate.renameFind"],
  ["replace", "autoCreate.renameReplace"],
  ["tags", "autoCreate.tagsLabel"],
  ["color", "autoCreate.colorOptional"],
  ["mode", "autoCreate.modeLabel"],
]);

// Every parameter, with nothing left out: for what others will get to see.
export function actionParameters({ params }: Action): { label: string; value: string }[] {
  return Object.entries(canonicalParams("", params)).map(([name, value]) => {
    const key = kParameters.get(name);
    return { label: key ? t(key) : name, value: typeof value === "string" ? value : JSON.stringify(value) };
  });
}
