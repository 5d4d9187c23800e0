// Uploading to Clio with archiving, as an errand of the fault test. The connection is laid down by hand: the
// service takes no part in an upload whose token is good. clioRequests.test.ts has the real one.
import { existsSync, readFileSync } from "node:fs";
import { basename } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { enqueue, inClio, kBaker, kSmith, progressOf, theMatters, type Wanted } from "../program/clio";
import { look, write } from "../program/folder";
import { kEmail, type Quorva } from "../program/quorva";
import { startClio, type Clio } from "../stand-ins/clio";
import { filesOf, type Errand } from "./scenarios";

const kMostPages = 10; // More would wait for the token bucket.

// Until no job is active. False when the program has died first, or `givesUp`.
export async function waitForQueue(quorva: Quorva, givesUp = () => false) {
  const died = quorva.ended.then(() => "died" as const);
  for (;;) {
    const job = await Promise.race([
      died,
      quorva.call("clio_get_active_queue_status", {}).catch(() => "unknown"),
    ]);
    if (job === null) return true;
    if (job === "died" || givesUp()) return false;
    await sleep(10);
  }
}

// What was called uploaded, or lies in the archive, and is not whole in Clio.
export function untrueClaims(quorva: Quorva, clio: Clio, folder: string) {
  const documents = clio.documents().map(({ name, content }) => `${name}: ${content}`);
  const archive = `${folder}/Quorva Uploaded`;
  const archived = (existsSync(archive) ? look(archive) : []).filter((entry) => "holds" in entry);
  const called = progressOf(quorva)
    .filter(({ status, file_path }) => /done|skipped/.test(status!) && existsSync(file_path!))
    .map(({ file_path }) => ({ path: file_path!, holds: readFileSync(file_path!, "utf8") }));
  return [...archived, ...called]
    .map(({ path, holds }) => `${basename(path)}: ${holds}`)
    .filter((file) => !documents.includes(file));
}

async function layDownConnection(quorva: Quorva, home: string, clio: Clio) {
  await quorva.call("save_auth_tokens", { accessToken: "ann", refreshToken: "ann again", email: kEmail });
  const { access_token, refresh_token } = clio.grant();
  const user = { region: "US", clio_user_id: String(clio.user.id), email: clio.user.email };
  const connection = {
    access_token,
    refresh_token,
    ...user,
    expires_at_secs: 2 ** 40,
    connection_id: "1",
    owner: kEmail,
  };
  write(home, { ".quorva/clio_auth.json": JSON.stringify(connection) });
}

export const uploading: Errand = async ({ home, folder, pages }) => {
  const clio = await startClio({ matters: theMatters(), requestsPerMinute: Infinity });
  const wanted: Wanted = { "letter.txt": kSmith, "Bills/2023/April.pdf": kBaker };
  for (let page = 0; page < Math.min(pages, kMostPages); ++page) wanted[`Bills/page ${page}.txt`] = kSmith;
  const problems: string[] = [];
  const checkClaims = (quorva: Quorva) =>
    problems.push(...untrueClaims(quorva, clio, folder).map((file) => `not whole in Clio: ${file}`));

  return {
    endpoints: clio.endpoints,
    close: clio.close,

    async scenario({ quorva, begin, hasFailedForGood }) {
      await layDownConnection(quorva, home, clio);
      begin();
      await Promise.race([enqueue(quorva, folder, wanted), quorva.ended]);
      const isOver = await waitForQueue(quorva, hasFailedForGood);
      if (isOver) checkClaims(quorva);
      return isOver && progressOf(quorva).every(({ status, error }) => status === "done" && !error);
    },

    // The queue goes on by itself, and the person uploads again whatever is still in its place.
    async finish(quorva, wasDiskSound) {
      await waitForQueue(quorva);
      checkClaims(quorva);
      const left = Object.entries(wanted).filter(([file]) => existsSync(`${folder}/${file}`));
      if (wasDiskSound && clio.requests.length > 0) {
        problems.push(...left.map(([file]) => `not archived after a kill: ${file}`));
        problems.push(
          ...progressOf(quorva).flatMap(({ error }) => (error ? [`after a kill: ${error}`] : [])),
        );
      }
      if (left.length > 0) await enqueue(quorva, folder, Object.fromEntries(left));
      await waitForQueue(quorva);
      checkClaims(quorva);
      const holds = filesOf(pages);
      const expected = Object.entries(wanted).map(
        ([file, matter]) => `${matter} ${basename(file)}: ${holds[file]}`,
      );
      const found = inClio(clio).sort();
      return String(found) === String(expected.sort()) ? problems : [...problems, `Clio has: ${found}`];
    },
  };
};
