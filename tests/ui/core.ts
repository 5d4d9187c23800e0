// Stands in for the core where a test needs one: the page believes that it runs in the program's window.

type Command = (args: never) => unknown;

export function startCore(commands: Record<string, Command> = {}) {
  const send = (message: object) => window.quorvaReceive!(JSON.stringify([message]));
  const calls: { command: string; args: unknown }[] = [];
  window.webkit = {
    messageHandlers: {
      quorva: {
        async postMessage({ id, command, args: text }) {
          const args = JSON.parse(text) as never;
          calls.push({ command, args });
          const body = commands[command];
          if (!body) return send({ id, error: `Command ${command} not found` });
          try {
            send({ id, result: (await body(args)) ?? null });
          } catch (error) {
            send({ id, error });
          }
        },
      },
    },
  };
  return {
    calls,
    send: (event: string, payload: unknown) => send({ event, payload }),
  };
}
