// A condition as one sentence.
import type { Condition } from "../../generated/commands";
import { t } from "../../text/language.svelte";
import { comparatorLabel, fieldLabel } from "../words/labels";
import { conditionValueText, takesValue } from "../words/vocabulary";

type Said = Pick<Condition, "field" | "comparator" | "value"> & Partial<Condition>;

export function conditionText({ field, comparator, value, negate, case_sensitive }: Said): string {
  const words = { field: fieldLabel(field), comparator: comparatorLabel(field, comparator) };
  let condition = takesValue(comparator.toLowerCase())
    ? t("uiux.rules.summary.condition", {
        ...words,
        value: t("common.quoted", { text: conditionValueText(field, value) }),
      })
    : t("uiux.rules.summary.conditionAlone", words);
  if (case_sensitive) condition = t("uiux.rules.summary.caseSensitive", { condition });
  return negate ? t("uiux.rules.summary.not", { condition }) : condition;
}
