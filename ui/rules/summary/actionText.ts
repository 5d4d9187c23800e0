// An action as one sentence: what it does, and with what.
import type { Action } from "../../generated/commands";
import { list, t } from "../../text/language.svelte";
import type { TextKey } from "../../text/tables";
import { canonicalParams, tagMode, tagNames, type Params } from "../words/actions";
import { valueText } from "../words/vocabulary";

export function actionText(action: Action): string {
  const type = action.actionType.toUpperCase();
  const params = canonicalParams(type, action.params);
  const quoted = (name: string) => t("common.quoted", { text: valueText(params[name]) });
  const has = (name: string) => valueText(params[name]) !== "";
  switch (type) {
    case "MOVE":
    case "COPY": {
      if (!has("destination")) return t("uiux.rules.summary.destinationMissing");
      const folder = quoted("destination");
      return t(type === "MOVE" ? "uiux.rules.summary.move" : "uiux.rules.summary.copy", { folder });
    }
    case "RENAME": {
      const words = { name: quoted("pattern"), find: quoted("find"), replace: quoted("replace") };
      if (!has("find")) return t(`uiux.rules.summary.${has("pattern") ? "rename" : "patternMissing"}`, words);
      if (has("pattern")) return t("uiux.rules.summary.renameWithFind", words);
      return t(`uiux.rules.summary.${has("replace") ? "renameFind" : "renameDrop"}`, words);
    }
    case "TAG":
      return tagText(params);
    default: {
      const texts = Object.keys(params).map((name) =>
        t("common.labelled", { label: name, text: valueText(params[name]) }),
      );
      return texts.length ? t("common.labelled", { label: type, text: list(texts) }) : type;
    }
  }
}

function tagText(params: Params): string {
  const names = tagNames(params);
  if (names.length === 0) return t("uiux.rules.summary.noTags");
  const words = { count: names.length, tags: list(names.map((text) => t("common.quoted", { text }))) };
  return t(`uiux.rules.summary.tags.${tagMode(params)}`, words);
}

const kParameters = new Map<string, TextKey>([
  ["destination", "autoCreate.destinationFolder"],
  ["pattern", "core.rules.rename_pattern"],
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
