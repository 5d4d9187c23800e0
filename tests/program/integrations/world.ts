// Quorva with its own service, and stand-ins for Clio, Google and Zotero around it.
import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { expect, onTestFinished } from "vitest";
import { startClio } from "../../stand-ins/clio";
import { Google } from "../../stand-ins/google";
import { Zotero } from "../../stand-ins/zotero";
import { catchAddresses, kPassword, makeHome, serviceOf, signUp, startQuorva } from "../quorva";

export type World = Awaited<ReturnType<typeof startWorld>>;

export async function startOutside() {
  const clio = await startClio({ matters: [{ id: 57, display_number: "00057-Smith" }] });
  const [google, zotero] = await Promise.all([new Google().listen(), new Zotero().listen()]);
  for (const { close } of [clio, google, zotero]) onTestFinished(close);
  const settings = JSON.stringify({ clio: clio.credentials, "google-drive": google.credentials });
  return {
    clio,
    google,
    zotero,
    settings,
    endpoints: `${clio.endpoints};${google.endpoints};${zotero.endpoints}`,
  };
}

// Calls below /api/integrations/, as one account.
export function callerAt(service: string, token: string) {
  return async (method: string, path: string, body?: object, signal?: AbortSignal) => {
    const headers = { Authorization: `Bearer ${token}` };
    const answer = await fetch(`${service}/api/integrations/${path}`, {
      method,
      headers,
      body: body && JSON.stringify(body),
      signal,
    });
    return { status: answer.status, body: JSON.parse((await answer.text()) || "null") };
  };
}

// A page of the service, and the values of the link by which it leads into Quorva.
export async function visit(address: string, options: RequestInit = {}) {
  const answer = await fetch(address, options);
  const page = await answer.text();
  const link = /href="(com\.quorva\.quorva:[^"]+)"/.exec(page)?.[1]?.replaceAll("&amp;", "&");
  return {
    status: answer.status,
    address: answer.url,
    page,
    link,
    told: link ? Object.fromEntries(new URL(link).searchParams) : {},
  };
}

export async function startWorld({ hasClients = true, models = "" } = {}) {
  const outside = await startOutside();
  const home = makeHome();
  const nextAddress = catchAddresses(home);
  const quorva = await startQuorva(home, { endpoints: `${outside.endpoints};${models}` });
  const service = await serviceOf(quorva);
  const ask = callerAt(service, (await signUp(quorva)).accessToken);
  const folder = `${home}/.local/share/com.quorva.direct/service`;
  const addClients = () => writeFileSync(`${folder}/settings.json`, outside.settings);
  if (hasClients) addClients();
  outside.clio.redirect = `${service}/api/integrations/clio/callback`;

  return {
    ...outside,
    ...{ home, folder, quorva, service, ask, addClients, nextAddress },

    connect: async (slug: string, as = ask) =>
      visit((await as("POST", `${slug}/connect/`)).body.authorize_url),

    statusOf: async (slug: string) =>
      (await ask("GET", "connections/")).body.results.find((each: any) => each.provider_slug === slug)
        ?.status,

    async stranger() {
      const person = { email: "bob@example.com", password: kPassword, firstName: "Bob", lastName: "B" };
      return callerAt(service, (await quorva.call("register", person)).access_token);
    },

    expectNoSecretOnDisk() {
      const secrets = [
        ...outside.clio.secrets,
        ...outside.google.secrets,
        outside.zotero.key,
        outside.google.credentials.client_secret,
      ];
      const files = readdirSync(home, { recursive: true, withFileTypes: true }).filter((entry) =>
        entry.isFile(),
      );
      expect(files.map(({ name }) => name)).toContain("service.db");
      for (const { parentPath, name } of files.filter(({ name }) => name !== "settings.json")) {
        const content = readFileSync(`${parentPath}/${name}`, "latin1");
        expect(
          secrets.filter((secret) => content.includes(secret)),
          name,
        ).toEqual([]);
      }
    },
  };
}
