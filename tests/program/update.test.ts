// A release that script/release has made updates itself. The signatures are those of the real minisign.
import { execFileSync } from "node:child_process";
import { createHash } from "node:crypto";
import { chmodSync, cpSync, existsSync, mkdirSync, mkdtempSync, readFileSync, readdirSync } from "node:fs";
import { rmSync, statSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { FailingDisk, type Trouble } from "../faults/failingDisk";
import { useBrowser } from "./browser";
import { write } from "./folder";
import { kPrograms } from "./programs";
import { makeHome, signUp } from "./quorva";
import { startSharedService } from "./sharedService";

const openProfile = useBrowser();
const made = mkdtempSync("/tmp/quorva-release-");
const run = (program: string, words: string[], cwd = made) =>
  execFileSync(program, words, { cwd, stdio: "pipe" });
let manifest: object;

beforeAll(() => {
  for (const key of ["ours", "other"]) run("minisign", ["-G", "-W", "-s", `${key}.key`, "-p", `${key}.pub`]);
  const env = { ...process.env, QUORVA_BUILD: dirname(kPrograms) };
  const words = [`${made}/ours.key`, `${made}/ours.pub`, `${made}/releases`];
  const zip = execFileSync("script/release", words, { env, encoding: "utf8" }).trim();
  run("unzip", ["-q", zip]);
  manifest = JSON.parse(readFileSync(zip.replace(/zip$/, "json"), "utf8"));
});
afterAll(() => rmSync(made, { recursive: true }));

// The same programs, or small stand-ins for them, and one file more.
function zipOfSuccessor({ runs }: { runs: boolean }): Buffer {
  const stage = makeHome();
  const folder = `${stage}/quorva`;
  if (runs) run("cp", ["-al", "quorva", folder]);
  else write(folder, { "bin/quorva-host": "new host", "bin/quorva-service": "new service" });
  chmodSync(`${folder}/bin/quorva-host`, 0o755);
  const { key, files } = JSON.parse(readFileSync(`${made}/quorva/release.json`, "utf8"));
  rmSync(`${folder}/release.json`, { force: true });
  write(folder, { NEWS: "new", "release.json": JSON.stringify({ key, files: [...files, "NEWS"] }) });
  run("zip", ["-qry0", "new.zip", "quorva"], stage);
  return readFileSync(`${stage}/new.zip`);
}

async function makeScene() {
  const service = await startSharedService();
  const releases = `${service.folder}/releases`;
  const home = makeHome();
  const folder = `${home}/Programs/quorva`;
  const install = () => {
    rmSync(dirname(folder), { recursive: true, force: true });
    mkdirSync(dirname(folder));
    run("cp", ["-al", "quorva", folder]);
  };
  install();
  return {
    service,
    releases,
    home,
    folder,
    install,
    start: (options = {}) => service.startQuorva(home, { program: `${folder}/bin/quorva-host`, ...options }),
    isNew: () => existsSync(`${folder}/NEWS`),
    beside: () => readdirSync(dirname(folder)),

    publish(zip: Buffer, { key = "ours", ...changes }: Record<string, string> = {}) {
      const sha256 = createHash("sha256").update(zip).digest("hex");
      const told = { ...manifest, version: "9.10.0", file: "new.zip", size: zip.length, sha256, ...changes };
      mkdirSync(releases, { recursive: true });
      writeFileSync(`${releases}/new.zip`, zip);
      writeFileSync(`${releases}/new.json`, JSON.stringify(told));
      run("minisign", ["-S", "-s", `${key}.key`, "-m", `${releases}/new.json`]);
    },
  };
}

test("a person presses the banner's button, and the new release runs", async () => {
  const { start, publish, folder, isNew, beside, releases, service } = await makeScene();
  const quorva = await start();
  await expect(quorva.call("plugin:updater|check", {})).rejects.toContain("offers no releases");
  cpSync(`${made}/releases`, releases, { recursive: true });
  expect(await quorva.call("plugin:updater|check", {})).toBeNull();
  publish(zipOfSuccessor({ runs: true }));
  const offered = (await service.ask("GET", "/download")).text;
  expect(offered).toMatch(/new\.zip.*quorva-9/s);
  expect(offered).toMatch(/sudo apt install .*\blibzip4 .*\btesseract-ocr /);
  expect((await service.ask("GET", "/download/new.json")).status).toBe(404);

  await signUp(quorva);
  const page = await (await openProfile()).newPage();
  await page.goto(quorva.url);
  await page.getByText("Update available: v9.10.0").waitFor({ timeout: 0 });
  await page.getByRole("button", { name: "Update & Restart" }).dblclick();
  await expect.poll(isNew).toBe(true);
  const running = () => statSync(`/proc/${quorva.pid}/exe`).ino;
  await expect.poll(running).toBe(statSync(`${folder}/bin/quorva-host`).ino);
  await expect.poll(beside).toEqual(["quorva"]);
  expect(await quorva.call("get_ocr_status", {})).toMatchObject({ backendAvailable: true }); // By symlinks.
  expect(await quorva.call("can_self_update", {})).toMatchObject({ viable: true });
});

test("what is not signed as it is, or is not newer, installs nothing", async () => {
  const { start, publish, releases, isNew, beside } = await makeScene();
  const zip = zipOfSuccessor({ runs: false });
  const edit = (file: string, change: (bytes: string) => string) =>
    writeFileSync(`${releases}/${file}`, change(readFileSync(`${releases}/${file}`, "latin1")), "latin1");
  const cases: [change: () => void, error: string][] = [
    [() => publish(zip, { key: "other" }), "not signed"],
    [() => edit("new.json", (text) => text.replace("9.10.0", "9.11.0")), "not signed"],
    [() => edit("new.json.minisig", (text) => text.replace("timestamp", "Timestamp")), "not signed"],
    [() => edit("new.json.minisig", (text) => text.slice(0, 100)), "not signed"],
    [
      () => edit("new.zip", (bytes) => bytes.replace("new host", "bad host")),
      "not the update that was signed",
    ],
    [() => publish(zip, { version: "9.0.12" }), "No update available"],
    [
      () => publish(Buffer.from(zip.toString("latin1").replaceAll("quorva/NEWS", "quorva/../N"), "latin1")),
      "outside",
    ],
  ];
  const quorva = await start();
  for (const [change, error] of cases) {
    publish(zip);
    change();
    await expect(quorva.call("plugin:updater|download_and_install", {})).rejects.toContain(error);
    expect([isNew(), beside()]).toEqual([false, ["quorva"]]);
  }
});

test("a copy is left alone when it is no release, cannot be swapped, or holds somebody's file", async () => {
  const { start, publish, folder, isNew } = await makeScene();
  publish(zipOfSuccessor({ runs: false }));
  const quorva = await start({ asPerson: true });
  const isRefused = async (reason: string) => {
    expect(await quorva.call("can_self_update", {})).toMatchObject({ viable: false, reason });
    await expect(quorva.call("plugin:updater|download_and_install", {})).rejects.toBeTruthy();
    expect(isNew()).toBe(false);
  };
  chmodSync(dirname(folder), 0o555);
  await isRefused("read_only");
  chmodSync(dirname(folder), 0o755);
  write(folder, { "share/thesis.odt": "the only copy" });
  await isRefused("other_files");
  rmSync(`${folder}/release.json`);
  await isRefused("not_a_release");
  expect(await quorva.call("plugin:updater|check", {})).toBeNull();
});

test("killed at any step, or on a full disk, the old or the new release is there, whole", async () => {
  const { start, publish, install, home, folder, isNew, beside } = await makeScene();
  publish(zipOfSuccessor({ runs: false }));
  const sizes = (top: string) =>
    String(run("find", [top, "-type", "f", "-printf", "%P %s %m\n"]))
      .split("\n")
      .sort();

  async function update(trouble: Trouble) {
    install();
    const disk = new FailingDisk(`${home}/.wishes`, {});
    const quorva = await start({ environment: disk.environment });
    await quorva.call("can_self_update", {});
    disk.begin(trouble);
    const installing = quorva.call("plugin:updater|download_and_install", {});
    const end = await Promise.race([
      installing.then(
        () => "installed",
        () => "failed",
      ),
      quorva.ended.then(() => "died"),
    ]);
    await quorva.kill();
    return { end, ...disk.end() };
  }

  const { steps } = await update({ step: 0 });
  const [whole, old] = [sizes(folder), sizes(`${made}/quorva`)];
  expect(whole).toContain("bin/quorva-host 8 755");
  for (let step = 1; step <= steps; ++step) {
    for (const trouble of [{ step }, { step, error: "ENOSPC", lasts: true }] as const) {
      const { end, place } = await update(trouble);
      expect(sizes(folder), place).toEqual(isNew() ? whole : old);
      if (end !== "died") expect(isNew(), place).toBe(end === "installed");
      if (end === "failed") expect(beside(), place).toEqual(["quorva"]);
    }
  }
});
