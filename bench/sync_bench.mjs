// Syncing the knowledge graph between two real programs through the real service: many events beside few, and a
// sync with nothing new after a long history beside a short one.
import { execFileSync, spawn } from "node:child_process";
import { randomInt } from "node:crypto";
import { once } from "node:events";
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { startCore } from "./core.mjs";

const scratch = mkdtempSync("/tmp/quorva-sync-");
const services = [];
const devices = []; // How to end them.

function startService(words, home) {
  const env = { ...process.env, HOME: home };
  services.push(spawn("build/bin/quorva-service", words, { env, stdio: ["pipe", "pipe", "ignore"] }));
  return services.at(-1);
}

async function startTeam() {
  const [home, place] = [mkdtempSync(`${scratch}/service-`), `127.0.0.1:${randomInt(10_000, 32_000)}`];
  const address = `http://${place}`;
  const words = ["--serve", `${home}/service`, "--address", address, "--listen", place, "--open-sign-up"];
  await once(startService(words, home).stdout, "data");
  const post = async (path, body, headers) =>
    (
      await fetch(`${address}/api/v2/${path}`, { method: "POST", headers, body: JSON.stringify(body) })
    ).json();
  const { access_token: token } = await post("auth/register/", {
    email: "a@example.com",
    password: "a long password",
  });
  const name = { name: "Harbor Studio", billing_email: "a@example.com" };
  const { team } = await post("teams/", name, { Authorization: `Bearer ${token}` });
  return { address, token, teamId: team.id };
}

async function startDevice({ address, ...member }) {
  const home = mkdtempSync(`${scratch}/home-`);
  const { pid, call, quit } = await startCore(home, { endpoints: `service=${address}` });
  devices.push(quit);
  const deviceId = await call("get_or_create_device_id");
  return {
    // As if each of so many entities had been edited once. By commands that would take far longer than the sync.
    addEvents(count) {
      execFileSync("sqlite3", [
        ...["-cmd", ".timeout 60000", `${home}/.local/share/com.quorva.direct/quorva.db`],
        `INSERT INTO sync_events
         SELECT lower(hex(randomblob(18))), '${deviceId}', (${Date.now()} + value) || ':0:${deviceId}', 'update', 'entity',
           lower(hex(randomblob(18))), json_object('kind', 'person', 'name', 'Person ' || value,
             'properties', json_object('description', 'Signed the lease of flat ' || value, 'confidence', 'high')), '', '${member.teamId}'
         FROM generate_series(1, ${count})`,
      ]);
    },
    async sync(pushed, pulled) {
      const start = performance.now();
      const result = await call("sync_knowledge_graph", { ...member, deviceId });
      if (result.errors.length || result.pushed !== pushed || result.pulled !== pulled)
        throw new Error(JSON.stringify(result));
      return performance.now() - start;
    },
    memory: () => Number(/VmHWM:\s*(\d+)/.exec(readFileSync(`/proc/${pid}/status`, "utf8"))[1]),
  };
}

async function syncEvents(count) {
  const team = await startTeam();
  const [sender, receiver] = [await startDevice(team), await startDevice(team)];
  sender.addEvents(count);
  const time = (await sender.sync(count, 0)) + (await receiver.sync(0, count));
  const syncNothing = async () => (await sender.sync(0, 0)) + (await receiver.sync(0, 0));
  return { time, memory: Math.max(sender.memory(), receiver.memory()), syncNothing };
}

function tell(what, ours, rival, theirs, limit) {
  const ratio = ours / theirs;
  console.log(
    `${what} ${ratio.toFixed(2)} times as ${rival} (${ours.toFixed(1)} to ${theirs.toFixed(1)}; limit: ${limit})`,
  );
  if (!(ratio <= limit)) process.exitCode = 1;
}

const median = (values) => values.sort((a, b) => a - b)[values.length >> 1];

try {
  const [few, some, many] = [await syncEvents(100), await syncEvents(1_000), await syncEvents(10_000)];
  tell("Pushing and pulling 10,000 events takes", many.time, "long as 1,000", some.time, 12);
  tell("It needs", many.memory, "much memory", some.memory, 1.5);

  const [afterMany, afterFew] = [[], []];
  for (let turn = 0; turn < 51; ++turn) {
    afterMany.push(await many.syncNothing());
    afterFew.push(await few.syncNothing());
  }
  tell("Nothing new after 10,000 events takes", median(afterMany), "long as after 100", median(afterFew), 2);
} finally {
  await Promise.all(devices.map((quit) => quit()));
  for (const service of services) service.kill("SIGKILL");
  await Promise.all(services.map((service) => service.exitCode ?? once(service, "exit")));
  rmSync(scratch, { recursive: true, force: true });
}
