// A person's account, from the first sign-up on, with the service that the program starts by itself.
import { readdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { killService, kPassword, makeHome, signUp, startQuorva, type Quorva } from "./quorva";

const renew = (quorva: Quorva, refreshToken: string) =>
  quorva.call("team_refresh_token", { refreshToken, authUrl: "" });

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
  const renewed = await renew(second, refreshToken);

  const secrets = [accessToken, refreshToken, kPassword, renewed.access_token, renewed.refresh_token!];
  for (const file of readdirSync(home, { recursive: true, encoding: "utf8" })) {
    const path = `${home}/${file}`;
    if (!statSync(path).isFile()) continue;
    const content = readFileSync(path, "latin1");
    for (const secret of secrets) expect(content.includes(secret), file).toBe(false);
  }
});

test("windows with old tokens stay signed in, however often they are renewed", async () => {
  const quorva = await startQuorva(makeHome());
  const { refreshToken } = await signUp(quorva);
  const held = [refreshToken];
  for (let round = 0; round < 3; ++round) {
    const newest = held.at(-1)!;
    const [first, ...others] = await Promise.all(
      [newest, newest, newest].map((token) => renew(quorva, token)),
    );
    expect(others).toEqual([first, first]); // One renewal for all.
    for (const old of held) expect((await renew(quorva, old)).access_token).toBe(first!.access_token);
    await quorva.call("check_session", { token: first!.access_token });
    held.push(first!.refresh_token!);
  }
});

test("a service that dies signs nobody out", async () => {
  const home = makeHome();
  const quorva = await startQuorva(home);
  const { accessToken, refreshToken } = await signUp(quorva);
  await killService(home);
  await expect.poll(() => renew(quorva, refreshToken).catch(String)).toHaveProperty("access_token");
  await quorva.call("check_session", { token: accessToken });
});

test("whenever the program is killed, the next one is signed in", async () => {
  const home = makeHome();
  let quorva = await startQuorva(home);
  await signUp(quorva);
  for (const wait of [0, 1, 2, 4, 8, 16]) {
    const { refresh_token } = await quorva.call("load_auth_tokens", {});
    void renew(quorva, refresh_token);
    await new Promise((resolve) => setTimeout(resolve, wait));
    await quorva.kill();

    quorva = await startQuorva(home);
    const saved = await quorva.call("load_auth_tokens", {});
    const { access_token } = await renew(quorva, saved.refresh_token);
    await quorva.call("check_session", { token: access_token });
  }
});

test("a sign-in that the service has ended is refused, and a damaged file is told", async () => {
  const home = makeHome();
  const quorva = await startQuorva(home);
  const { accessToken, refreshToken } = await signUp(quorva);
  await quorva.call("logout_account", { refreshToken });
  await expect(renew(quorva, refreshToken)).rejects.toMatch(/^Team token refresh failed: 401: /);
  await expect(quorva.call("check_session", { token: accessToken })).rejects.toMatch(
    /^AUTH_EXPIRED_401: {.*"code"/,
  );

  writeFileSync(`${home}/.quorva/auth.json`, "{");
  await expect(quorva.call("load_auth_tokens", {})).rejects.toMatch(/^Invalid auth file: /);
  expect(await quorva.quit()).toBe(0);
  const next = await startQuorva(home);
  await expect(next.call("load_auth_tokens", {})).rejects.toMatch(/^Invalid auth file: /);
  await signUp(next, "ben@example.com");
  expect((await next.call("load_auth_tokens", {})).email).toBe("ben@example.com");
});
