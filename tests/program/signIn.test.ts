// A person's account, from the first sign-up on, with the service that the program starts by itself.
import { readdirSync, readFileSync, statSync } from "node:fs";
import { expect, test } from "vitest";
import { kPassword, makeHome, signUp, startQuorva } from "./quorva";

test("who signs up is still signed in after a restart, and no secret can be read", async () => {
  const home = makeHome();
  const first = await startQuorva(home);
  const { accessToken, refreshToken } = await signUp(first);
  await first.call("check_session", { token: accessToken });
  expect(await first.quit()).toBe(0);

  const second = await startQuorva(home);
  const saved = await second.call("load_auth_tokens", {});
  expect(saved).toEqual({ access_token: accessToken, refresh_token: refreshToken, email: "ann@example.com" });
  await second.call("check_session", { token: saved.access_token });

  for (const file of readdirSync(home, { recursive: true, encoding: "utf8" })) {
    const path = `${home}/${file}`;
    if (!statSync(path).isFile()) continue;
    const content = readFileSync(path, "latin1");
    for (const secret of [accessToken, refreshToken, kPassword]) {
      expect(content.includes(secret), file).toBe(false);
    }
  }
});
