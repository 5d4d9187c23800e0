// Stands in for the core where a test needs one: the page believes that it runs in the program's window.

type Command = (args: never) => unknown;

export function startCore(commands: Record<string, Command> = {}) {
  const calls: { command: string; args: unknown }[] = [];
  window.webkit = {
    messageHandlers: {
      quorva: {
        async postMessage({ command, args: text }) {
          const args = JSON.parse(text) as never;
          calls.push({ command, args });
          const body = commands[command];
          if (!body) return JSON.stringify({ error: `Command ${command} not found` });
          try {
            return JSON.stringify({ result: (await body(args)) ?? null });
          } catch (error) {
            return JSON.stringify({ error });
          }
        },
      },
    },
  };
  return {
    calls,
    send: (event: string, payload: unknown) => window.quorvaReceive!(event, JSON.stringify(payload)),
  };
}
