// Starts the program as people do, with its windows, on a screen of its own that nobody sees.
//
//   const quorva = await startWindows(home);
//   process.kill(quorva.pid, "SIGTERM");
//   expect(await quorva.ended).toBe(0);
import { spawn } from "node:child_process";
import { onTestFinished } from "vitest";
import { kQuorva } from "./programs";
import { environmentOf, kNoModels } from "./quorva";

// It says its number when its window, or a message in place of it, is there.
const kStart = `
  env -u XDG_DATA_HOME -u XDG_CONFIG_HOME -u XDG_CACHE_HOME HOME="$1" LD_PRELOAD="$2" "$0" &
  xdotool search --sync --onlyvisible --name '^Quorva$' >/dev/null
  echo "number $!."
  wait $!`;

// `preload`: a library that is loaded into the program; `endpoints`: as for startQuorva().
export async function startWindows(home: string, { preload = "", endpoints = "" } = {}) {
  const screen = spawn("tests/shell/on_unseen_screen", ["sh", "-c", kStart, kQuorva, home, preload], {
    env: { ...environmentOf(home), QUORVA_ENDPOINTS: `${kNoModels};${endpoints}` },
    stdio: ["ignore", "pipe", "pipe"],
  });
  const ended = new Promise<number | null>((resolve) => screen.on("exit", resolve));
  const quorva = { pid: 0, ended, said: "" };
  screen.stderr.on("data", (text) => (quorva.said += String(text)));
  onTestFinished(async () => {
    if (quorva.pid && screen.exitCode === null) process.kill(quorva.pid, "SIGKILL");
    await ended;
  });
  quorva.pid = await new Promise<number>((resolve, reject) => {
    screen.stdout.on("data", (text) => {
      quorva.said += String(text); // Also what the screen's own programs say.
      const number = /^number (\d+)\.$/m.exec(quorva.said);
      if (number) resolve(Number(number[1]));
    });
    void ended.then((code) => reject(new Error(`quorva ended with code ${code}: ${quorva.said}`)));
  });
  return quorva;
}
