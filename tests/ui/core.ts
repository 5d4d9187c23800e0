// Stands in for the core where a test needs one: the page believes that it runs in the program's window.

import type { PhraseCode, SaidPhrase } from "../../ui/generated/commands";

type Command = (args: never) => unknown;

// Pages that were loaded before a new one started go on with that.
let commands: Record<string, Command> = {};
let calls: { command: string; args: unknown }[] = [];

class Refused {
  constructor(readonly answer: object) {}
}

// For a command that refuses with a phrase.
export function refuse(error: unknown, code: PhraseCode, facts: SaidPhrase["facts"] = {}): never {
  throw new Refused({ error, code, facts });
}

// For a command that the program didn't live to answer.
export function loseAnswer(): never {
  throw new Refused({ error: "The connection to Quorva was lost.", isLost: true });
}

const send = (message: object) => window.quorvaReceive!(JSON.stringify([message]));

async function answer({ id, command, args: text }: { id: string; command: string; args: string }) {
  const args = JSON.parse(text) as never;
  calls.push({ command, args });
  const body = commands[command];
  if (!body) return send({ id, error: `Command ${command} not found` });
  try {
    send({ id, result: (await body(args)) ?? null });
  } catch (error) {
    send(error instanceof Refused ? { id, ...error.answer } : { id, error });
  }
}

export function startCore(known: Record<string, Command> = {}) {
  commands = known;
  calls = [];
  window.webkit = { messageHandlers: { quorva: { postMessage: (message) => void answer(message) } } };
  return {
    calls,
    send: (event: string, payload: unknown) => send({ event, payload }),
  };
}
