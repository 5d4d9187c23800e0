// Switches among the settings.
import { call } from "./bridge";

// One that cannot be read is off.
export function isOn(key: string): Promise<boolean> {
  return readSwitch(key).catch(() => false);
}

// Whether the contents of files may be read. Nobody is told that they aren't only because the setting can't be.
export const readsFiles = () => readSwitch("content_analysis_enabled").catch(() => true);

// For those to whom it matters that it cannot be read: then it throws.
export async function readSwitch(key: string): Promise<boolean> {
  const value = await call("get_setting", { key });
  return value === "true" || value === "1";
}
