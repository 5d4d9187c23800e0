// A staged file reaches the real dialogs of another program.
import { execFileSync } from "node:child_process";
import { once } from "node:events";
import { readFileSync } from "node:fs";
import { createServer } from "node:net";
import { expect, onTestFinished, test } from "vitest";
import { write } from "./folder";
import { startDesktop, startOtherProgram } from "./otherProgram.mjs";
import { kPrograms } from "./programs";
import { makeHome, startQuorva } from "./quorva";

const kName = "Bewerbung für 東京 (final).pdf";

const dataOf = (home: string) => `${home}/.local/share/com.quorva.direct`;
const logOf = (home: string) => readFileSync(`${dataOf(home)}/logs/Quorva.log`, "utf8");

async function startWithHook(home: string, environment: object, enabled = "true") {
  const first = await startQuorva(home, { environment });
  await first.call("save_setting", { key: "handoff_enabled", value: enabled });
  await first.quit();
  const quorva = await startQuorva(home, { environment });
  await quorva.call("get_setting", { key: "handoff_enabled" }); // Answers when the start is over.
  return quorva;
}

async function makeScene() {
  const home = makeHome();
  write(`${home}/Papers`, { [kName]: "cv", [`${kName}.old`]: "older cv" });
  const desktop = await startDesktop();
  onTestFinished(desktop.end);
  const xdotool = (...words: string[]) =>
    execFileSync("xdotool", words, { env: { ...process.env, ...desktop.environment } });
  return {
    home,
    desktop,
    path: `${home}/Papers/${kName}`,
    otherProgram() {
      const other = startOtherProgram(kPrograms, home, desktop.environment);
      onTestFinished(() => void other.process.kill("SIGKILL"));
      return other;
    },
    focus: (title: string) =>
      xdotool("search", "--sync", "--onlyvisible", "--name", title, "windowactivate", "--sync"),
    pressEnter: () => xdotool("key", "Return"),
    sees: (...dialogs: string[]) =>
      expect.poll(() => logOf(home).match(/(?<=file dialog ).*/g) ?? []).toEqual(dialogs),
  };
}

async function start() {
  const scene = await makeScene();
  const quorva = await startWithHook(scene.home, scene.desktop.environment);
  return { ...scene, quorva, stage: () => quorva.call("handoff_stage", { path: scene.path }) };
}

const kFilled = "(open): gets the staged file";
const kOpenLeft = "(open): left as it is";
const kSaveLeft = "(save): left as it is";

test("the person presses Enter and the other program has the file; the next dialog stays as it is", async () => {
  const { otherProgram, stage, focus, pressEnter, sees, path, home, quorva } = await start();
  await stage();
  const other = otherProgram(); // Its dialog is the first thing that it shows.
  await other.order("open Attach");
  await expect.poll(() => other.told).toContain(`typed ${path}`);
  focus("Attach");
  pressEnter();
  await expect.poll(() => other.told.slice(-2)).toEqual([`chosen ${path}`, "closed"]);

  await other.order("open Attach");
  await sees(kFilled, kOpenLeft);
  expect(other.told.at(-1)).toBe("shown");
  expect(logOf(home)).not.toMatch(/Bewerbung|Attach/);
  expect(await quorva.call("handoff_egress_digest", { since: "" })).toMatchObject({ totalSends: 0 });
});

test("Save dialogs and a question stay untouched, and the Open dialog after them gets the file", async () => {
  const { otherProgram, stage, sees, path } = await start();
  const [question, saving, opening] = [otherProgram(), otherProgram(), otherProgram()];
  await stage();
  await question.order("question Your name");
  await saving.order("save Exportieren");
  await sees(kSaveLeft);
  await opening.order("open 打开");
  await expect.poll(() => opening.told).toContain(`typed ${path}`);
  await sees(kSaveLeft, kFilled);
  expect([...question.told, ...saving.told].filter((line) => line.startsWith("typed"))).toEqual([]);
});

test("nothing is placed after 31 seconds, and of two dialogs at once one gets the path", async () => {
  const { otherProgram, stage, sees, path, home } = await start();
  const [one, two] = [otherProgram(), otherProgram()];
  await stage();
  const earlier = new Date(Date.now() - 31_000).toISOString();
  const aging = `UPDATE handoff_stage SET staged_at = '${earlier}'`;
  execFileSync("sqlite3", ["-cmd", ".timeout 60000", `${dataOf(home)}/quorva.db`, aging]);
  await one.order("open Late");
  await sees(kOpenLeft);
  await one.order("close");

  await stage();
  await Promise.all([one.order("open One"), two.order("open Two")]);
  await expect.poll(() => logOf(home).match(/file dialog /g)).toHaveLength(3);
  const typed = () => [one, two].filter(({ told }) => told.includes(`typed ${path}`));
  await expect.poll(typed).toHaveLength(1);
  expect(logOf(home).split(kFilled)).toHaveLength(2);
});

test("coming back to an older dialog fills nothing, and a frozen program holds up nobody", async () => {
  const { otherProgram, focus, sees, path, home, desktop } = await makeScene();
  const [oldest, older, frozen, fresh] = [otherProgram(), otherProgram(), otherProgram(), otherProgram()];
  await oldest.order("open Before the start");
  await frozen.order("open Frozen");
  focus("Frozen");
  frozen.process.kill("SIGSTOP");
  const quorva = await startWithHook(home, desktop.environment);
  await older.order("open Before the staging");
  await sees(kOpenLeft);

  await quorva.call("handoff_stage", { path });
  focus("Before the start");
  focus("Before the staging");
  await fresh.order("open Fresh");
  await expect.poll(() => fresh.told).toContain(`typed ${path}`);
  await sees(kOpenLeft, kFilled);
  expect(await quorva.quit()).toBe(0);
});

test("Quorva works and quits without a desktop, with a silent one, and with one that goes", async () => {
  const home = makeHome();
  const silent = createServer().listen(`${home}/silent`);
  onTestFinished(() => void silent.close());
  await once(silent, "listening");
  for (const [index, socket] of ["none", "silent"].entries()) {
    const quorva = await startWithHook(home, { DBUS_SESSION_BUS_ADDRESS: `unix:path=${home}/${socket}` });
    await quorva.call("save_setting", { key: "handoff_enabled", value: "false" });
    expect(await quorva.quit()).toBe(0);
    const warnings = logOf(home).match(/dialog hook not started: the accessibility bus cannot be reached/g);
    expect(warnings).toHaveLength(index + 1);
  }

  const { quorva, desktop, stage, ...scene } = await start();
  await desktop.end();
  await expect.poll(() => logOf(scene.home).match(/the accessibility bus is gone/g)).toHaveLength(1);
  await stage();
  expect(await quorva.quit()).toBe(0);
});

test("only the exact word turns the hook on, and recorded sends outlive a kill", async () => {
  const home = makeHome();
  const quorva = await startWithHook(home, {}, "TRUE");
  expect(logOf(home)).not.toContain("[handoff]");
  await quorva.call("handoff_record_egress", { path: "/in/cv.pdf", destHost: "jobs.example" });
  await quorva.kill();

  const again = await startQuorva(home);
  expect(await again.call("handoff_egress_digest_report", { since: "2000" })).toBe(
    "Quorva Egress Audit - this period\n1 documents sent, 1 distinct files, 0 re-sends\n\n" +
      "By destination:\n     1  jobs.example\n",
  );
});
