// The scripted model server, for tests of the whole program. How to write a script: see
// ../stand-ins/model_server.mjs.
//
//   const models = await startModelServer();
//   await models.play([{ role: "ollama", text: "Hello" }]);
//   const quorva = await startQuorva(home, { endpoints: models.endpoints });
import { spawn } from "node:child_process";
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { createInterface } from "node:readline";
import { onTestFinished } from "vitest";

export type ModelRole = "ollama" | "lmstudio" | "openai" | "anthropic" | "openrouter" | "service";

export type ModelRequest = {
  call: number;
  time: number;
  role: ModelRole | "";
  method: string;
  path: string;
  query: Record<string, string>;
  headers: Record<string, string>;
  body: string;
  closed?: number; // When the other side left before it had its whole answer.
};

type Said = {
  text?: string | string[];
  thinking?: string;
  calls?: { name: string; arguments: object | string }[];
  stop?: string;
  error?: string;
  status?: number;
  headers?: Record<string, string>;
  body?: string | { base64: string };
  wait?: number | "for the next script" | "for ever";
  cut?: number;
  pause?: number | "for the next script";
  end?: "cut short" | "reset" | "silence" | "never";
};

export type ModelReply = Said & {
  role?: ModelRole;
  path?: string;
  contains?: string;
  call?: number;
  always?: boolean;
  // Runs in the server and knows nothing of what lies around it here.
  compute?: (request: ModelRequest & { json: any; text: string }) => string | Said;
};

export async function startModelServer() {
  const folder = mkdtempSync("/tmp/quorva-models-");
  const log = `${folder}/log`;
  const server = spawn("node", ["tests/stand-ins/model_server.mjs", log], {
    stdio: ["pipe", "pipe", "inherit"],
  });
  onTestFinished(() => {
    server.stdin.end();
    rmSync(folder, { recursive: true, force: true });
  });
  const lines = createInterface(server.stdout)[Symbol.asyncIterator]();
  const url: string = (await lines.next()).value;
  const roles: ModelRole[] = ["ollama", "lmstudio", "openai", "anthropic", "openrouter"];

  return {
    url: (role: ModelRole) => `${url}/${role}`,

    // For the program. Where "service" is added, the program starts no service of its own.
    endpoints: roles.map((role) => `${role}=${url}/${role}`).join(";"),

    async play(script: ModelReply[]) {
      const asText = (_: string, value: unknown) => (typeof value === "function" ? String(value) : value);
      server.stdin.write(`${JSON.stringify(script, asText)}\n`);
      const answer: string = (await lines.next()).value;
      if (answer !== "ready") throw new Error(answer);
    },

    // What was asked so far.
    requests(): ModelRequest[] {
      const entries = readFileSync(log, "utf8").split("\n").slice(0, -1);
      const requests = new Map<number, ModelRequest>();
      for (const entry of entries.map((line) => JSON.parse(line) as ModelRequest))
        requests.set(entry.call, { ...requests.get(entry.call), ...entry });
      return [...requests.values()];
    },
  };
}
