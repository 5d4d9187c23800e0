// The core without its windows, for benchmarks that talk to it as its pages do.
//
//   const quorva = await startCore(home, { endpoints: `ollama=${models}/ollama` });
//   const spaces = await quorva.call("get_spaces");
//   await quorva.quit();
import { spawn } from "node:child_process";
import { once } from "node:events";
import { createInterface } from "node:readline";

// `endpoints`: in place of the addresses that the program calls else. `hear` gets each event, `words` go to the program;
// with "--http", "0" there is a `url` for browsers.
export async function startCore(
  home,
  { endpoints = "", words = [], environment = {}, hear = () => {} } = {},
) {
  const { XDG_DATA_HOME: _, ...inherited } = process.env;
  const env = { ...inherited, ...environment, HOME: home, QUORVA_ENDPOINTS: endpoints };
  const host = spawn("build/bin/quorva-host", words, { env, stdio: ["pipe", "pipe", "ignore"] });
  const answers = new Map();
  let calls = 0;
  const { url } = await new Promise((resolve) =>
    createInterface(host.stdout).on("line", (text) => {
      const line = JSON.parse(text);
      if (line.ready) resolve(line);
      else if (line.id) answers.get(line.id)(line);
      else hear(line);
    }),
  );

  // The whole answer, with its error.
  async function ask(command, args = {}) {
    const id = ++calls;
    const answer = new Promise((resolve) => answers.set(id, resolve));
    host.stdin.write(`${JSON.stringify({ id, command, args })}\n`);
    return answer.finally(() => answers.delete(id));
  }
  async function call(command, args) {
    const { result, error } = await ask(command, args);
    if (error) throw new Error(`${command}: ${JSON.stringify(error)}`);
    return result;
  }
  const quit = () => (host.stdin.end(), once(host, "exit"));
  return { pid: host.pid, url, ask, call, quit };
}
