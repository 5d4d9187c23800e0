// Files are uploaded to Clio and archived, and at each single request the program is killed, or the request or
// its answer is lost. The person then uploads what is left. No document is there twice, no file is lost, and
// whatever was called uploaded or archived is whole in Clio.
import { existsSync } from "node:fs";
import { expect, test } from "vitest";
import { enqueue, filesIn, inClio, kBaker, kSmith, startFirm, type Firm } from "../program/clio";
import { look, write } from "../program/folder";
import { kLost, type ClioReply } from "../stand-ins/clio";
import { undoAll } from "./scenarios";
import { untrueClaims, waitForQueue } from "./uploading";

type Trouble = (firm: Firm, answer: () => ClioReply) => Promise<ClioReply>;

const kTroubles: Record<string, Trouble> = {
  "the request is lost": async () => kLost,
  "the answer is lost": async (_, answer) => (answer(), kLost),
  "a gateway answers in Clio's place": async (_, answer) => (answer(), { status: 504 }),
  "the program dies before Clio has the request": async ({ quorva }) => (await quorva.kill(), kLost),
  "the program dies before it has the answer": async ({ quorva }, answer) => (await quorva.kill(), answer()),
};

const kSteps = ["create", "store", "finalize", "document", "token"];

// The trouble comes at the requests with these numbers. Answers how often it came.
async function play(firm: Firm, trouble: Trouble, places: number[]) {
  const { clio, folder } = firm;
  const name = `at ${places.join(" and ")}`;
  const wanted = { [`${name}/lease.pdf`]: kSmith, [`${name}/trust.pdf`]: kBaker };
  write(folder, Object.fromEntries(Object.keys(wanted).map((file) => [file, file])));
  const [before, known] = [look(folder), inClio(clio).length];

  let [requests, troubles] = [0, 0];
  clio.expireAccessTokens(); // So that a renewal is among the requests.
  clio.meddle = (request, answer) => {
    if (!kSteps.includes(request.step) || !places.includes(++requests)) return answer();
    ++troubles;
    return trouble(firm, answer);
  };
  const left = () => Object.entries(wanted).filter(([file]) => existsSync(`${folder}/${file}`));
  for (let tries = 0; tries <= places.length && left().length > 0; ++tries) {
    await Promise.race([enqueue(firm.quorva, folder, Object.fromEntries(left())), firm.quorva.ended]);
    for (let isAlive = false; !isAlive;) {
      isAlive = await waitForQueue(firm.quorva);
      expect(untrueClaims(firm.quorva, clio, folder), name).toEqual([]);
      if (!isAlive) await firm.startAgain();
    }
  }

  expect(inClio(clio).slice(known).sort(), name).toEqual([
    `${kSmith} lease.pdf: ${name}/lease.pdf`,
    `${kBaker} trust.pdf: ${name}/trust.pdf`,
  ]);
  expect(filesIn(folder), name).toEqual(
    expect.arrayContaining(Object.keys(wanted).map((file) => `Quorva Uploaded/${file}`)),
  );
  await undoAll(firm.quorva);
  expect(look(folder), name).toEqual(before);
  return troubles;
}

test.for(Object.entries(kTroubles))("%s", async ([, trouble]) => {
  const firm = await startFirm();
  firm.clio.requestsPerMinute = Infinity;
  await firm.connect();
  let first = 1;
  // Once, and again at each request that follows: also those that find out what the first trouble has done.
  for (; (await play(firm, trouble, [first])) === 1; ++first) {
    await firm.startAgain(); // With a full token bucket.
    for (let second = first + 1; (await play(firm, trouble, [first, second])) === 2; ++second);
  }
  expect(first).toBeGreaterThan(8);
});
