// Undoing a sort of 10,000 photos beside that sort, as people run both: with the backup that it makes by itself.
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { report } from "./pages.mjs";
import { startCore } from "./core.mjs";

const kFiles = 10_000;
const kRounds = 3;

const home = mkdtempSync("/tmp/quorva-undo-");
const inbox = `${home}/Inbox`;
mkdirSync(inbox);
const plan = Array.from({ length: kFiles }, (_, number) => {
  const file = `photo ${number}.jpg`;
  writeFileSync(`${inbox}/${file}`, file.padEnd(5000, "."));
  return { file, source_path: `${inbox}/${file}`, target_folder: `${number % 100}` };
});

const quorva = await startCore(home, { endpoints: "ollama=http://127.0.0.1:1;lmstudio=http://127.0.0.1:1" });
try {
  const [undos, sorts] = [[], []];
  for (let round = 0; round < kRounds; ++round) {
    const start = performance.now();
    const { sessionId } = await quorva.call("apply_sort", { plan, basePath: inbox });
    const middle = performance.now();
    const { filesRestored } = await quorva.call("execute_undo", { sessionId });
    undos.push(performance.now() - middle);
    sorts.push(middle - start);
    if (filesRestored !== kFiles) throw new Error(`Only ${filesRestored} of ${kFiles} files came back`);
  }
  report("Undoing a sort of 10,000 photos against that sort", undos, sorts, 1.2);
} finally {
  await quorva.quit();
  rmSync(home, { recursive: true, maxRetries: 5 });
}
