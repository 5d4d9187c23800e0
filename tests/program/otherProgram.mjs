// A desktop that nobody sees, and another program on it that shows real GTK 3 dialogs.
import { spawn } from "node:child_process";
import { once } from "node:events";
import { createInterface } from "node:readline";

/** What `environment` says leads a program to this screen and its buses. */
export async function startDesktop() {
  const script = 'echo "$DISPLAY"; echo "$XAUTHORITY"; echo "$DBUS_SESSION_BUS_ADDRESS"; cat';
  const desktop = spawn("tests/shell/on_unseen_screen", ["sh", "-c", script], {
    stdio: ["pipe", "pipe", "ignore"],
  });
  const lines = createInterface(desktop.stdout)[Symbol.asyncIterator]();
  const next = async () => String((await lines.next()).value);
  const ended = once(desktop, "exit");
  return {
    environment: { DISPLAY: await next(), XAUTHORITY: await next(), DBUS_SESSION_BUS_ADDRESS: await next() },
    async end() {
      desktop.stdin.end();
      await ended;
    },
  };
}

/**
 * See tests/shell/ask_for_file.cpp.
 * @param {string} programs
 * @param {string} folder
 * @param {Record<string, string>} environment
 */
export function startOtherProgram(programs, folder, environment) {
  const program = spawn(`${programs}/ask_for_file`, [folder], {
    env: { ...process.env, HOME: folder, GSETTINGS_BACKEND: "memory", NO_AT_BRIDGE: "0", ...environment },
    stdio: ["pipe", "pipe", "ignore"],
  });
  /** @type {string[]} */
  const told = [];
  const lines = createInterface(program.stdout).on("line", (line) => told.push(line));

  /** @param {string} start Returns when it has told a line that begins so, from now on. */
  async function tells(start) {
    const from = told.length;
    while (!told.slice(from).some((line) => line.startsWith(start))) await once(lines, "line");
  }
  /** @param {string} order */
  async function order(order) {
    program.stdin.write(`${order}\n`);
    await tells(order === "close" ? "closed" : "shown");
  }
  return { told, tells, order, process: program };
}
