// A person's folder, for tests that change it and look whether it is as before.
import { mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";

export function write(folder: string, files: Record<string, string>) {
  for (const [file, text] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, file)), { recursive: true });
    writeFileSync(join(folder, file), text);
  }
}

// Every file with what it holds, its rights and its time, and every folder with its rights.
export function look(folder: string) {
  const paths = readdirSync(folder, { recursive: true, encoding: "utf8" }).sort();
  return paths.map((path) => {
    const facts = statSync(join(folder, path));
    if (facts.isDirectory()) return { path, mode: facts.mode };
    return { path, holds: readFileSync(join(folder, path), "utf8"), mode: facts.mode, time: facts.mtimeMs };
  });
}
