// Applying and undoing a sort in Google Drive, against its stand-in: ten times the files may take twelve times as long.
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { runnerImport } from "vite";
import { report } from "./pages.mjs";
import { startCore } from "./core.mjs";

const kRounds = 3;

const { Google } = (await runnerImport("./tests/stand-ins/google.ts")).module;
const google = await new Google().listen();
const home = mkdtempSync("/tmp/quorva-drive-");
const { url, quit } = await startCore(home, {
  endpoints: `${google.endpoints};ollama=http://127.0.0.1:1;lmstudio=http://127.0.0.1:1`,
  words: ["--http", "0"],
});
const [, service] = /"(http:.*)"/.exec(await (await fetch(new URL("/_app/env.js", url))).text());

let token = "";
async function post(path, body) {
  const answer = await fetch(service + path, {
    method: "POST",
    headers: { Authorization: `Bearer ${token}` },
    body: JSON.stringify(body),
  });
  if (!answer.ok) throw new Error(`${path}: ${await answer.text()}`);
  return answer.json();
}
const askDrive = (path, body) => post(`/api/integrations/google-drive/${path}`, body);

async function timeSortAndUndo(count) {
  const folder_id = google.addFolder("Inbox");
  for (let file = 0; file < count; ++file)
    google.addFile(`${file}.${["pdf", "jpg", "mp3"][file % 3]}`, folder_id);
  const { job_id, sortingPlan } = await askDrive("sort/preview", { folder_id, prompt: "Sort by file type" });
  const start = performance.now();
  await askDrive("sort/apply", { job_id, plan: { sortingPlan } });
  const { restored } = await askDrive("sort/undo", { job_id });
  if (restored !== count) throw new Error(`Only ${restored} of ${count} files went there and back`);
  return performance.now() - start;
}

try {
  const person = { email: "ann@example.org", password: "correct horse", first_name: "Ann", last_name: "Lee" };
  token = (await post("/api/v2/auth/register/", person)).access_token;
  writeFileSync(
    `${home}/.local/share/com.quorva.direct/service/settings.json`,
    JSON.stringify({ "google-drive": google.credentials }),
  );
  await fetch((await askDrive("connect/")).authorize_url);

  const [many, few] = [[], []];
  for (let round = 0; round < kRounds; ++round) {
    few.push(await timeSortAndUndo(200));
    many.push(await timeSortAndUndo(2000));
  }
  report("Applying and undoing 2,000 files in Drive against 200", many, few, 12);
} finally {
  await quit();
  google.close();
  rmSync(home, { recursive: true, maxRetries: 5 });
}
