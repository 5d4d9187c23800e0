// Runs in the browser, before the pages: they believe that they are in the program's window. A command is answered
// by the function of its name in `core`, or else with null. The files in pages/ put those functions there.

export function scriptedCore() {
  const receive = (message) => window.quorvaReceive(JSON.stringify([message]));

  const core = {
    // So that states can tell progress.
    send(event, payload) {
      window.remember(payload);
      setTimeout(() => receive({ event, payload }), 50);
    },
    // With a phrase, as the core does: core.refuse("rules.not_listed", { cause: core.phrase("database.held") }).
    phrase: (code, facts = {}) => ({ code, facts }),
    refuse: (code, facts) => Promise.reject({ phrase: core.phrase(code, facts) }),
    never: () => new Promise(() => {}),
    // The service on this computer has found no model server.
    lackModel() {
      const { fetch } = window;
      window.fetch = async (address, options) =>
        String(address).endsWith("/llm/check/")
          ? Response.json({ has_model: false })
          : fetch(address, options);
    },
    ago: (minutes) => new Date(Date.now() - minutes * 60_000).toISOString(),
  };

  const answer = async ({ id, command, args }) => {
    try {
      const result = (await core[command]?.(JSON.parse(args))) ?? null;
      window.remember(result);
      receive({ id, result });
    } catch (error) {
      window.remember(error?.phrase?.facts);
      receive(error?.phrase ? { id, error: "In other words", ...error.phrase } : { id, error });
    }
  };
  window.webkit = { messageHandlers: { quorva: { postMessage: (message) => void answer(message) } } };
  window.core = core;
}
