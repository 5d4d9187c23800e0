// Quorva's web service, for the few calls that pages make to it themselves, as the person who is signed in:
//
//   const answer = await askService("/api/v2/next-step/answers", { method: "POST", body: JSON.stringify(…) });
import { call } from "../bridge/bridge";
import { locale } from "../text/language.svelte";
import { auth } from "./account.svelte";
import { renewSession } from "./session";

// Where it is. The program tells it in /_app/env.js, which index.html loads before everything else.
export const service: string = (globalThis as { quorvaService?: string }).quorvaService ?? "";

export const isHere = (address: string) => /^http:\/\/(127\.|localhost\b|\[::1\])/.test(address); // On this computer.
export const isServiceHere = isHere(service);
export const isServiceShared = service.startsWith("https:"); // With other people. It serves accounts only.
export const sharedHost = isServiceShared ? new URL(service).host : "";

// For every address of the service that opens in the person's browser: there it speaks the language of these pages.
export function inOurLanguage(address: string): string {
  const [page, ...anchor] = address.split("#");
  return [`${page}${page!.includes("?") ? "&" : "?"}lang=${locale.current}`, ...anchor].join("#");
}

export const servicePage = (path: string) => inOurLanguage(service + path);

let device: Promise<string> | undefined;

export async function askService(path: string, options: RequestInit = {}): Promise<Response> {
  const { token } = auth;
  const answer = await send(path, options);
  // The token may have expired since the last look at the session.
  if (answer.status !== 401 || !token || new Headers(options.headers).has("Authorization")) return answer;
  return (await renewSession()) === "renewed" ? send(path, options) : answer;
}

export function askWithoutSignIn(path: string, options: RequestInit = {}): Promise<Response> {
  return send(path, options, null);
}

async function send(path: string, options: RequestInit, token = auth.token): Promise<Response> {
  const headers = new Headers(options.headers);
  if (token && !headers.has("Authorization")) headers.set("Authorization", `Bearer ${token}`);
  if (typeof options.body === "string") headers.set("Content-Type", "application/json");
  const id = await deviceId();
  if (id) headers.set("X-Device-Id", id);
  return fetch(service + path, { ...options, headers });
}

async function deviceId(): Promise<string> {
  device ??= call("get_or_create_device_id").catch(() => "");
  const id = await device;
  if (!id) device = undefined;
  return id;
}
