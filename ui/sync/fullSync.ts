// What "Sync now" does: the rules with the account and, for people in a team, the graph with that.
import { call } from "../bridge/bridge";
import { sendSyncCompleted } from "../state/syncCompleted";
import { t } from "../text/language.svelte";
import { say } from "../text/say";

// Waits for both, and then throws what went wrong, a reason in each line.
export async function fullSync(token: string | null, teamId: string | null): Promise<void> {
  if (!token) throw t("syncSettings.signIn");
  const runs = [call("sync_rules", { token }), ...(teamId ? [syncGraph(token, teamId)] : [])];
  await Promise.allSettled(runs);
  sendSyncCompleted();
  const errors = (await Promise.all(runs)).flatMap(({ errors, errorPhrases }) =>
    errors.map((error, at) => say(error, errorPhrases?.[at])),
  );
  if (errors.length > 0) throw errors.join("\n");
}

async function syncGraph(token: string, teamId: string) {
  return call("sync_knowledge_graph", { token, teamId, deviceId: await call("get_or_create_device_id") });
}
