// The one way from the pages to the core: calls by name, and events.
//
//   const name = await call("get_setting", { key: "user_name" });
//   const release = await listen("sort-progress", ({ payload }) => show(payload));
//
// A failed call rejects with a Failure, see failure.ts.
import type { Commands, Events } from "../generated/commands";
import { Failure } from "./failure";
import { joinFeeds } from "./sortFeed";
import { connect, type Transport } from "./transport";

export type CommandName = keyof Commands;
export type EventName = keyof Events;
export type ArgsOf<Name extends CommandName> = Commands[Name]["args"];
export type ResultOf<Name extends CommandName> = Commands[Name]["result"];

export interface CoreEvent<Name extends EventName = EventName> {
  event: Name;
  id: number; // The listener's own.
  payload: Events[Name];
}

type Handler = (event: CoreEvent<never>) => void | Promise<void>;

// Events that the core sends in parts; each listener gets a joiner of its own.
const joiners: { [Name in EventName]?: () => (payload: Events[Name]) => Events[Name] } = {
  "sort-progress": joinFeeds,
};

const listeners = new Map<string, Map<number, Handler>>();
let lastListener = 0;

let transport: Transport | undefined;
const core = () => (transport ??= connect(deliver));

export async function call<Name extends CommandName>(
  name: Name,
  ...args: {} extends ArgsOf<Name> ? [args?: ArgsOf<Name>] : [args: ArgsOf<Name>]
): Promise<ResultOf<Name>> {
  const answer = await core().call(name, args[0] ?? {});
  if ("error" in answer) throw new Failure(answer);
  return answer.result as ResultOf<Name>;
}

// Resolves once events really arrive: start the command whose progress you want after that. The answer
// releases the listener.
export async function listen<Name extends EventName>(
  name: Name,
  handler: (event: CoreEvent<Name>) => void | Promise<void>,
): Promise<() => void> {
  await core().ready();
  const id = ++lastListener;
  const handlers = listeners.get(name) ?? new Map<number, Handler>();
  const join = joiners[name]?.();
  const hear: typeof handler = join
    ? (event) => handler({ ...event, payload: join(event.payload) })
    : handler;
  listeners.set(name, handlers.set(id, hear as Handler));
  return () => void handlers.delete(id);
}

function deliver(event: string, payload: unknown) {
  const handlers = listeners.get(event);
  for (const id of [...(handlers?.keys() ?? [])]) {
    const handler = handlers?.get(id); // None when a handler before it has released it.
    if (handler) void run(handler, { event, id, payload } as CoreEvent<never>);
  }
}

async function run(handler: Handler, event: CoreEvent<never>) {
  try {
    await handler(event);
  } catch (error) {
    console.error(`[bridge] a listener of ${event.event} failed:`, error);
  }
}
