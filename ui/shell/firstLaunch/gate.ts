// Whether this is the first start. "?reset_onboarding=1" makes it one again.
import { isServiceShared } from "../../account/webService";
import { call } from "../../bridge/bridge";
import { navigate, route } from "../../state/router.svelte";

const kLaunched = "quorva_has_launched";
const kReset = "reset_onboarding";

export async function isFirstLaunch(hasSignIn: boolean): Promise<boolean> {
  if (route.query.get(kReset) === "1") {
    localStorage.removeItem(kLaunched);
    await remember("");
    return true;
  }
  if (localStorage.getItem(kLaunched)) return false;
  if (isServiceShared && !hasSignIn) return false; // It would plan no trial for somebody without an account.
  if (hasSignIn) {
    void markLaunched();
    return false;
  }
  return !(await call("get_setting", { key: "has_launched" }).catch(() => null));
}

export async function markLaunched() {
  localStorage.setItem(kLaunched, "true");
  if (route.query.has(kReset)) navigate(route.path, { replace: true });
  await remember("true");
}

// The pages' own storage knows it too.
const remember = (value: string) => call("save_setting", { key: "has_launched", value }).catch(() => {});
