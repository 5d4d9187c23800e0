// Calls that pages make to Quorva's web service themselves, as the person who is signed in:
//
//   const answer = await askService("/api/v2/next-step/answers", { method: "POST", body: JSON.stringify(…) });
import { callSoon as call } from "../bridge/soon";
import { auth } from "./account.svelte";

let address: Promise<string> | undefined;
let device: Promise<string> | undefined;

// Without a slash at the end.
export function serviceAddress(): Promise<string> {
  address ??= readAddress();
  address.catch(() => (address = undefined));
  return address;
}

export async function askService(path: string, options: RequestInit = {}): Promise<Response> {
  const headers = new Headers(options.headers);
  if (auth.token && !headers.has("Authorization")) headers.set("Authorization", `Bearer ${auth.token}`);
  if (typeof options.body === "string") headers.set("Content-Type", "application/json");
  const id = await deviceId();
  if (id) headers.set("X-Device-Id", id);
  return fetch((await serviceAddress()) + path, { ...options, headers });
}

// The core answers its first call when the service has its address.
async function readAddress(): Promise<string> {
  await call("plugin:app|version");
  const file = "/_app/env.js";
  const { service } = (await import(/* @vite-ignore */ file)) as { service: string };
  return service;
}

async function deviceId(): Promise<string> {
  device ??= call("get_or_create_device_id").catch(() => "");
  const id = await device;
  if (!id) device = undefined;
  return id;
}
