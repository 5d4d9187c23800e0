// What "Sync now" does: the rules with the account and, for people in a team, the graph with that.
import { call } from "../bridge/bridge";
import { sendSyncCompleted } from "../state/syncCompleted";

// Waits for both, and then throws what went wrong, a reason in each line.
export async function fullSync(token: string | null, teamId: string | null): Promise<void> {
  if (!token) throw "Cannot sync without an auth token.";
  const runs = [call("sync_rules", { token }), ...(teamId ? [syncGraph(token, teamId)] : [])];
  await Promise.allSettled(runs);
  sendSyncCompleted();
  const errors = (await Promise.all(runs)).flatMap(({ errors }) => errors);
  if (errors.length > 0) throw errors.join("\n");
}

async function syncGraph(token: string, teamId: string) {
  return call("sync_knowledge_graph", { token, teamId, deviceId: await call("get_or_create_device_id") });
}
