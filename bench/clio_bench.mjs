// Uploading to Clio's stand-in beside openssl and curl, recognising uploaded files beside sha256sum, and the
// refresh of many matters beside that of few.
import { execFile } from "node:child_process";
import { randomBytes } from "node:crypto";
import { appendFileSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { promisify } from "node:util";
import { runnerImport } from "vite";
import { startCore } from "./core.mjs";

const { startClio } = (await runnerImport("./tests/stand-ins/clio.ts")).module;
const kOwner = "ann@example.com";
const run = promisify(execFile); // The stand-in must go on answering.
const scratch = mkdtempSync("/tmp/quorva-clio-");
const clio = await startClio({ matters: [{ id: 57 }], requestsPerMinute: Infinity });

async function timeOf(work) {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

// In a program of its own that is connected. Answers the time of that one call, and the program's peak memory.
async function measure(command, args, isRight) {
  const home = mkdtempSync(`${scratch}/home-`);
  const endpoints = `${clio.endpoints};service=http://127.0.0.1:9`;
  const { pid, call, quit } = await startCore(home, { endpoints });

  try {
    await call("save_auth_tokens", { accessToken: "a", refreshToken: "r", email: kOwner });
    const user = { region: "US", clio_user_id: "1", email: "", connection_id: "1", owner: kOwner };
    writeFileSync(
      `${home}/.quorva/clio_auth.json`,
      JSON.stringify({ ...clio.grant(), ...user, expires_at_secs: 2 ** 40 }),
    );
    const time = await timeOf(async () => {
      if (!isRight(await call(command, args))) throw new Error(`${command} has answered wrongly`);
    });
    return {
      time,
      memory: Number(/VmHWM:\s*(\d+)/.exec(readFileSync(`/proc/${pid}/status`, "utf8"))[1]),
    };
  } finally {
    await quit();
  }
}

function tell(what, ours, rival, theirs, limit) {
  const ratio = ours / theirs;
  console.log(
    `${what} ${ratio.toFixed(2)} times as ${rival} (${Math.round(ours)} to ${Math.round(theirs)}; limit: ${limit})`,
  );
  if (!(ratio <= limit)) process.exitCode = 1;
}

async function uploading() {
  const [small, large] = [`${scratch}/small`, `${scratch}/large`];
  writeFileSync(small, randomBytes(1 << 20));
  for (let piece = 0; piece < 64; ++piece) appendFileSync(large, randomBytes(16 << 20));
  const upload = (filePath, size) =>
    measure("clio_upload_file", { matterId: 57, filePath }, () => clio.documents().at(-1).size === size);
  const [little, ours] = [await upload(small, 1 << 20), await upload(large, 1 << 30)];

  const { path, query, headers } = clio.requests.findLast(({ step }) => step === "store");
  const signed = Object.keys(headers).filter((name) => name.startsWith("x-amz-"));
  const theirs = await timeOf(async () => {
    await run("openssl", ["dgst", "-sha256", large]);
    const told = signed.flatMap((name) => ["-H", `${name}: ${headers[name]}`]);
    await run("curl", ["-sSf", "--noproxy", "*", ...told, "-T", large, `${clio.url}${path}?${query}`]);
  });
  rmSync(large);
  tell("Uploading 1 GiB takes", ours.time, "long as openssl dgst and curl -T", theirs, 1.8);
  tell("It needs", ours.memory, "much memory as 1 MiB", little.memory, 1.2);
}

async function recognising() {
  mkdirSync(`${scratch}/new`);
  const filePaths = Array.from({ length: 5_000 }, (_, n) => `${scratch}/new/${n}.pdf`);
  for (const path of filePaths) writeFileSync(path, randomBytes(200_000));
  const ours = await measure(
    "clio_previously_uploaded",
    { filePaths },
    (matters) => matters.length === 5_000,
  );
  const theirs = await timeOf(() => run("sha256sum", filePaths));
  tell("Telling that 5,000 files are new takes", ours.time, "long as sha256sum", theirs, 0.1);
}

async function refreshing() {
  const refresh = (count) => {
    clio.matters = Array.from({ length: count }, (_, n) => ({
      ...{ id: n + 1, display_number: `${n}-Client${n % 997}`, client: `Client${n % 997} Ltd` },
      description: `Lease of plot ${n} from Landlord${n % 89}`,
    }));
    return measure("clio_refresh_matter_index", {}, (matters) => matters === count);
  };
  const [few, many] = [await refresh(2_000), await refresh(20_000)];
  tell("Refreshing 20,000 matters takes", many.time, "long as 2,000", few.time, 12);
}

try {
  await uploading();
  await recognising();
  await refreshing();
} finally {
  clio.close();
  rmSync(scratch, { recursive: true, force: true });
}
