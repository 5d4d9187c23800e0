// Trouble that chance puts together while files go to Clio: no network, lost answers, a service that is down, a
// sign-in that has run out, a closed lid, and kills. Each file is there once in the end, and in its matter.
//
//   FILES=100 SEED=7 RUNS=1 npx vitest run --project program clioTrouble
import { setTimeout as sleep } from "node:timers/promises";
import { expect, test } from "vitest";
import { clioError, kLost, type ClioReply } from "../stand-ins/clio";
import { enqueue, filesIn, inClio, kBaker, kSmith, startFirm } from "./clio";
import { write } from "./folder";
import { Dice } from "./walk/dice";

const { SEED = 1, RUNS = 2, FILES = 15 } = process.env;
const seeds = Array.from({ length: Number(RUNS) }, (_, place) => Number(SEED) + place);

type Answer = () => ClioReply | Promise<ClioReply>;
// It can't speak for the storage, to which a file goes encrypted.
const signInToWifi = () => ({ status: 200, body: "<html>Sign in to this Wi-Fi</html>" });
const kTroubles: ((answer: Answer) => ReturnType<Answer>)[] = [
  () => kLost,
  async (answer) => (await answer(), kLost),
  () => clioError(503, "Down"),
  () => clioError(401, "UnauthorizedError"),
  signInToWifi,
];

test.each(seeds)("whatever happens on the way, each file is in Clio once (SEED=%i)", async (seed) => {
  const dice = new Dice(seed);
  const firm = await startFirm();
  const { clio, folder } = firm;
  clio.requestsPerMinute = Infinity;
  await firm.connect();
  const files = Array.from({ length: Number(FILES) }, (_, n) => `${n}.pdf`);
  const matterOf = (file: string) => (parseInt(file) % 2 ? kBaker : kSmith);
  write(folder, Object.fromEntries(files.map((file) => [file, `page ${file}`])));

  let troubles = 2 * files.length;
  let trouble: (typeof kTroubles)[number] | undefined;
  clio.meddle = (request, answer) => {
    if (troubles <= 0) return answer();
    if (dice.roll() < 0.3) trouble = dice.roll() < 0.6 ? undefined : dice.pick(kTroubles);
    if (!trouble || (trouble === signInToWifi && request.step === "store")) return answer();
    --troubles;
    return trouble(answer);
  };
  const wanted = Object.fromEntries(files.map((file) => [file, matterOf(file)]));
  const jobId = await enqueue(firm.quorva, folder, wanted);
  for (;;) {
    const job = (await firm.quorva.call("clio_get_job", { jobId }))!;
    expect(job.done).toBeLessThanOrEqual(inClio(clio).length);
    if (job.state === "done") break;
    await sleep(1000 * dice.roll());
    if (troubles <= 0) continue;
    --troubles;
    if (dice.roll() < 0.2) await firm.startAgain();
    if (dice.roll() < 0.8) continue;
    process.kill(firm.quorva.pid, "SIGSTOP");
    await sleep(3000 * dice.roll());
    process.kill(firm.quorva.pid, "SIGCONT");
  }
  const { items } = (await firm.quorva.call("clio_get_job", { jobId }))!;
  expect(items.filter(({ status }) => status !== "done")).toEqual([]);
  expect(inClio(clio).sort()).toEqual(files.map((file) => `${matterOf(file)} ${file}: page ${file}`).sort());
  expect(filesIn(folder)).toEqual(files.map((file) => `Quorva Uploaded/${file}`).sort());
});
