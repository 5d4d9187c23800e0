// A switch among the settings. One that cannot be read is off.
import { call } from "./bridge";

export async function isOn(key: string): Promise<boolean> {
  const value = await call("get_setting", { key }).catch(() => null);
  return value === "true" || value === "1";
}
