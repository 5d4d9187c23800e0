// The rules that a first launch offers were once saved as manual ones, although they are meant to run on new files.
// They are known by their shape, and put right once.
import { analytics } from "../analytics/analytics";
import { call } from "../bridge/bridge";
import type { Rule } from "../generated/commands";

const kRepaired = "starter_rules_repaired_v1";
const kStarterLists = [
  ".pdf .doc .docx .txt .md .rtf .odt .pages .xls .xlsx .csv .ppt .pptx .key .numbers",
  ".jpg .jpeg .png .gif .webp .heic .heif .bmp .tiff .tif .svg",
  ".zip .rar .7z .tar .gz .tgz .bz2 .dmg .pkg",
].map((list) => JSON.stringify(list.split(" ")));

export async function repairStarterRules() {
  try {
    if (await call("get_setting", { key: kRepaired })) return;
    const candidates = (await call("get_rules")).filter(needsRepair);
    let repaired = 0;
    for (const rule of candidates) {
      await call("update_rule", { rule: { ...rule, triggerType: "on_change" } }).then(
        () => ++repaired,
        (failure) => console.error("[rules] a starter rule was not repaired:", failure),
      );
    }
    if (repaired === candidates.length) await call("save_setting", { key: kRepaired, value: "1" });
    if (candidates.length > 0)
      analytics.track("starter_rules_repaired", { candidates: candidates.length, repaired });
  } catch (failure) {
    console.error("[rules] the repair of starter rules waits for the next start:", failure);
  }
}

function needsRepair({ id, triggerType, conditions: group, actions }: Rule): boolean {
  if (!id || triggerType === "on_change") return false;
  if (group.conditions?.length !== 1 || group.children?.length || actions.length !== 1) return false;
  const { field, comparator, value } = group.conditions[0]!;
  const { destination } = Object(actions[0]!.params) as { destination?: unknown };
  return (
    field === "file.extension" &&
    comparator.toUpperCase() === "IN" &&
    kStarterLists.includes(JSON.stringify(value ?? null).toLowerCase()) &&
    actions[0]!.actionType === "MOVE" &&
    typeof destination === "string" &&
    /^[^.\\/~][^\\/~]*$/.test(destination.trim())
  );
}
