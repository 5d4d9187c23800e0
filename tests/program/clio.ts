// A law firm: Quorva with its real service, somebody who is signed in there, and the stand-in for Clio.
//
//   const firm = await startFirm();
//   await firm.connect();
//   const outcomes = await firm.upload({ "lease.pdf": kSmith });
import { mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { basename } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { onTestFinished } from "vitest";
import type { ClioQueueProgress } from "../../ui/generated/commands";
import { startClio, type Clio } from "../stand-ins/clio";
import { callerAt, visit } from "./integrations/world";
import { makeHome, serviceOf, signUp, startQuorva, type Quorva } from "./quorva";

export const [kSmith, kBaker] = [57, 58];
export const theMatters = () => [
  { id: kSmith, display_number: "00057-Smith", client: "Ann Smith", description: "Lease of the mill" },
  { id: kBaker, display_number: "00058-Baker", client: "Baker Ltd", description: "Trust" },
];

export type Wanted = Record<string, number>; // The matter of each file in the folder.
export type Firm = Awaited<ReturnType<typeof startFirm>>;

// `endpoints`: more of them, such as those of a model.
export async function startFirm({ endpoints = "" } = {}) {
  const home = makeHome();
  const clio = await startClio({ matters: theMatters(), categories: [{ id: 7, name: "Pleading" }] });
  onTestFinished(clio.close);
  const start = () => startQuorva(home, { endpoints: `${clio.endpoints};${endpoints}` });
  const quorva = await start();
  const tokens = await signUp(quorva);
  const service = await serviceOf(quorva);
  clio.redirect = `${service}/api/integrations/clio/callback`;
  const settings = `${home}/.local/share/com.quorva.direct/service/settings.json`;
  writeFileSync(settings, JSON.stringify({ clio: clio.credentials }));
  const folder = `${home}/Scans`;
  mkdirSync(folder);

  const firm = {
    ...{ home, folder, clio, quorva, service, tokens },

    // What the person does in their browser. Answers the ticket of the link that leads back to Quorva.
    async authorize() {
      const { access_token } = await firm.quorva.call("load_auth_tokens", {});
      const { body } = await callerAt(service, access_token)("POST", "clio/connect/?region=US");
      return ticketAt(body.authorize_url);
    },

    async connect() {
      await firm.quorva.call("clio_pickup_tickets", { ticket: await firm.authorize() });
      await firm.quorva.call("clio_refresh_matter_index", {});
    },

    async upload(wanted: Wanted) {
      return outcomesOf(firm.quorva, await enqueue(firm.quorva, folder, wanted));
    },

    async startAgain() {
      await firm.quorva.kill();
      firm.quorva = await start();
    },
  };
  return firm;
}

export const ticketAt = async (page: string) => (await visit(page)).told["ticket"]!;

export function enqueue(quorva: Quorva, sourceRoot: string, wanted: Wanted, archiveEnabled = true) {
  const decisions = Object.entries(wanted).map(([file, matter_id]) => ({
    ...{ file_path: `${sourceRoot}/${file}`, file_name: basename(file), matter_id },
  }));
  return quorva.call("clio_enqueue_upload_batch", { sourceRoot, archiveEnabled, decisions });
}

// What this start of the program has told so far.
export function progressOf(quorva: Quorva, job?: string) {
  return quorva.events
    .filter(({ event }) => event === "clio-queue-progress")
    .map(({ payload }) => payload as ClioQueueProgress)
    .filter(({ job_id }) => job_id === (job ?? job_id));
}

// When the job is done: "done" or "failed: why" for each file's name.
export async function outcomesOf(quorva: Quorva, job: string) {
  while (progressOf(quorva, job).at(-1)?.state !== "done") await sleep(10);
  const items = progressOf(quorva, job).filter(({ file_path }) => file_path);
  return Object.fromEntries(
    items.map(({ file_path, status, error }) => [
      basename(file_path!),
      error ? `${status}: ${error}` : status,
    ]),
  );
}

// "57 lease.pdf: what it holds" for each document that the firm sees.
export function inClio(clio: Clio) {
  return clio.documents().map(({ matter, name, content }) => `${matter} ${name}: ${content}`);
}

// Sorted, and without the day of the archive: "Quorva Uploaded/Smith/lease.pdf".
export function filesIn(folder: string) {
  return readdirSync(folder, { recursive: true, encoding: "utf8" })
    .filter((path) => statSync(`${folder}/${path}`).isFile())
    .map((path) => path.replace(/(?<=^Quorva Uploaded\/)\d{4}-\d\d-\d\d\//, ""))
    .sort();
}

// Files in which one of these texts can be read.
export function filesThatTell(folder: string, texts: string[]) {
  return readdirSync(folder, { recursive: true, encoding: "utf8" }).filter((path) => {
    if (!statSync(`${folder}/${path}`, { throwIfNoEntry: false })?.isFile()) return false;
    const bytes = readFileSync(`${folder}/${path}`);
    return texts.some((text) => bytes.includes(text));
  });
}
