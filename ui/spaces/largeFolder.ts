// Reading many files takes long with a model on this computer, and costs money with a key of one's own.
import { call } from "../bridge/bridge";
import { number, t } from "../text/language.svelte";

const kMostWithoutAsking = 1_000;
const kMostCounted = 50_000;

// What to ask before the folder is indexed; nothing when it may begin at once, or when the core cannot tell.
export async function questionBeforeIndexing(path: string): Promise<string | undefined> {
  const settings = await call("get_llm_settings").catch(() => undefined);
  if (!["byok", "ollama", "lmstudio"].includes(settings?.strategy ?? "")) return undefined;
  const scan = await call("scan_directory_fast", { path, maxFiles: kMostCounted }).catch(() => undefined);
  const count = scan?.totalCount ?? 0;
  return count > kMostWithoutAsking ? t("spaces.confirmIndexingLarge", { count: number(count) }) : undefined;
}
