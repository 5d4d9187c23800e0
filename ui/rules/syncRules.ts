// Brings the rules of this device and those of the account to the same state.
import { call } from "../bridge/bridge";
import { sendSyncCompleted } from "../state/syncCompleted";

// Throws the reasons when some did not get there.
export async function syncRules(token: string): Promise<void> {
  const { errors } = await call("sync_rules", { token }).finally(sendSyncCompleted);
  if (errors.length > 0) throw errors.join("\n");
}

const running = new Map<string, Promise<void>>();

// Nobody has asked for it, so a failure shows only in the title bar. Whoever asks while one runs shares that one.
export async function backgroundRuleSync(token: string | null): Promise<void> {
  if (!token) return;
  if (!running.has(token)) {
    const sync = syncRules(token).catch((failure) => console.warn("Background rule sync failed:", failure));
    running.set(
      token,
      sync.finally(() => running.delete(token)),
    );
  }
  return running.get(token);
}
