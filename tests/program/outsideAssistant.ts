// An assistant from outside: the official MCP client, with the little that its maker would add. It keeps its tokens in
// memory, and waits for the browser at a port of this computer.
import type { OAuthClientProvider } from "@modelcontextprotocol/sdk/client/auth.js";
import { Client } from "@modelcontextprotocol/sdk/client/index.js";
import { StreamableHTTPClientTransport } from "@modelcontextprotocol/sdk/client/streamableHttp.js";
import type { OAuthClientInformationMixed, OAuthTokens } from "@modelcontextprotocol/sdk/shared/auth.js";
import type { Transport } from "@modelcontextprotocol/sdk/shared/transport.js";
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import type { Page } from "playwright-core";
import { expect, onTestFinished } from "vitest";
import { kEmail, kPassword } from "./quorva";

export const kNotRunning = "Quorva is not running on the connected computer.";

export type OutsideAssistant = Awaited<ReturnType<typeof startAssistant>>;

export async function startAssistant(service: string, fetchWith: typeof fetch = fetch) {
  const callback = createServer((_, answer) => answer.end("Connected")).listen(0, "127.0.0.1");
  await once(callback, "listening");
  onTestFinished(() => void callback.close());
  const redirectUrl = `http://127.0.0.1:${(callback.address() as AddressInfo).port}/back?from=quorva`;

  const memory: {
    client?: OAuthClientInformationMixed;
    tokens?: OAuthTokens;
    verifier?: string;
    consentPage?: URL;
  } = {};
  const authProvider: OAuthClientProvider = {
    redirectUrl,
    clientMetadata: { client_name: "Desk <Helper>", redirect_uris: [redirectUrl] },
    state: () => "a state & more",
    clientInformation: () => memory.client,
    saveClientInformation: (client) => void (memory.client = client),
    tokens: () => memory.tokens,
    saveTokens: (tokens) => void (memory.tokens = tokens),
    codeVerifier: () => memory.verifier!,
    saveCodeVerifier: (verifier) => void (memory.verifier = verifier),
    redirectToAuthorization: (page) => void (memory.consentPage = page),
    invalidateCredentials: () => void delete memory.tokens,
  };
  const newTransport = () =>
    new StreamableHTTPClientTransport(new URL(`${service}/mcp`), { authProvider, fetch: fetchWith });
  const client = new Client({ name: "desk-helper", version: "1.0.0" });
  onTestFinished(() => client.close());

  return {
    client,
    memory,

    // From the first 401 on. `look` sees the consent page before it is filled in.
    async signIn(page: Page, email = kEmail, look = async () => {}) {
      const first = newTransport();
      await expect(client.connect(first as Transport)).rejects.toThrow("Unauthorized");
      await page.goto(memory.consentPage!.href);
      await look();
      await page.getByLabel("Email").fill(email);
      await page.getByLabel("Password").fill(kPassword);
      await page.getByRole("button", { name: "Allow" }).click();
      await page.waitForURL((url) => url.pathname === "/back");

      const { code, ...rest } = Object.fromEntries(new URL(page.url()).searchParams);
      expect(rest).toEqual({ from: "quorva", state: "a state & more", iss: service });
      await first.finishAuth(code!);
      await client.connect(newTransport() as Transport);
    },

    // The tool's result. Its error is thrown.
    async use(name: string, args: Record<string, unknown> = {}) {
      const { content, isError } = await client.callTool({ name, arguments: args });
      const [{ text }] = content as [{ text: string }];
      if (isError) throw new Error(text);
      return JSON.parse(text);
    },
  };
}
