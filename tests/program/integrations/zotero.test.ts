// Filing papers into Zotero, as the service does it: each arrives once, and nothing about it is made up.
import { expect, test } from "vitest";
import { kLost } from "../../stand-ins/web_server";
import { startModelServer } from "../modelServer";
import { startWorld } from "./world";

const paper = (name: string, text_content?: string) => ({
  name,
  local_path: `/home/ann/${name}`,
  text_content,
});

async function startZotero(options: Parameters<typeof startWorld>[0] = {}) {
  const world = await startWorld(options);
  const { ask, zotero } = world;
  await ask("POST", "zotero/connect-with-key", { api_key: zotero.key });
  return {
    ...world,
    preview: async (collection_key: string, files: object[]) =>
      (await ask("POST", "zotero/sort/preview", { collection_key, prompt: "By topic", files })).body,
    apply: (job: object) => ask("POST", "zotero/sort/apply", job),
  };
}

// Puts each paper into the subcollection that its text begins with.
async function startLibrarian() {
  const models = await startModelServer();
  await models.play([
    {
      contains: "reference library",
      always: true,
      compute: ({ text }) => {
        const shown = JSON.parse(/^\[\{"file".*$/m.exec(text)![0]) as {
          id: number;
          file: string;
          text: string;
        }[];
        const papers = shown.map(({ id, file, text }) => ({
          ...((!text || text.startsWith("Invoice")) && { is_paper: false }),
          ...{
            id,
            collection: text.split(" ")[0],
            title: `On ${file}`,
            date: 2021,
            DOI: "https://doi.org/10.1000/ABC",
          },
          creators: [{ firstName: "Ann", lastName: "Lee" }, { firstName: null, lastName: "WHO" }, {}],
        }));
        return JSON.stringify({ papers });
      },
    },
  ]);
  return models.endpoints;
}

test("only a key that may write connects, and one that is taken back asks for another", async () => {
  const { ask, zotero, statusOf, expectNoSecretOnDisk } = await startWorld({ hasClients: false });
  const connect = (api_key: string) => ask("POST", "zotero/connect-with-key", { api_key });
  for (const key of ["guessed", zotero.readOnlyKey, `${zotero.key}\r\nHost: elsewhere`, ""]) {
    expect((await connect(key)).status).toBe(400);
  }
  expect(await statusOf("zotero")).toBeUndefined();
  expect((await connect(zotero.key)).body).toMatchObject({ account_label: "annlee" });
  expectNoSecretOnDisk();

  zotero.key = "another";
  expect(await ask("GET", "zotero/collections")).toMatchObject({
    status: 409,
    body: { message: expect.stringContaining("needs_reauth") },
  });
  expect(await statusOf("zotero")).toBe("needs_reauth");
});

test("collections are found by their whole path, on every page, and not in the trash", async () => {
  const { ask, zotero } = await startZotero();
  for (let n = 0; n < 130; ++n) zotero.addCollection(`Topic ${n}`);
  const thesis = zotero.addCollection("Thesis");
  zotero.addCollection("Methods", thesis);
  zotero.addCollection("Below the trash", zotero.addCollection("Old", thesis, { deleted: true }));
  const paths = async (query: string) =>
    (await ask("GET", `zotero/collections?${query}`)).body.results.map(({ path }: any) => path);
  expect(await paths("q=THESIS")).toEqual(["Thesis", "Thesis / Methods"]);
  expect(await paths("q=trash")).toEqual([]);
  expect(await paths("limit=25")).toHaveLength(25);
});

test("without a model, papers go into the chosen collection under the names of their files", async () => {
  const { zotero, preview, apply } = await startZotero();
  const files = [
    paper("a.pdf", "See (doi:10.1000/a(1)b). 10.1000/A(1)B"),
    paper("B.PDF", `${"x ".repeat(1500)}10.1000/cited`),
    paper("comment.pdf", "Comment on 10.1000/a(1)b. 10.1000/own"),
  ];
  const job = await preview(zotero.addCollection("Thesis"), files);
  expect(job.plan).toMatchObject({
    newCollections: [],
    message: expect.stringContaining("No language model"),
  });
  job.plan.items[0].local_path = "/etc/passwd"; // The stored plan counts.
  expect((await apply(job)).body).toEqual({ created: 3, failed: 0 });
  expect(zotero.papers()).toMatchObject([
    { title: "a", DOI: "10.1000/a(1)b", collections: ["Thesis"], files: ["/home/ann/a.pdf"] },
    { title: "B", DOI: "", collections: ["Thesis"], files: ["/home/ann/B.PDF"] },
    { title: "comment", DOI: "", collections: ["Thesis"], files: ["/home/ann/comment.pdf"] },
  ]);
});

test("a model gives citations and subcollections, but a DOI counts only if the text has it", async () => {
  const { zotero, preview, apply, stranger } = await startZotero({ models: await startLibrarian() });
  const thesis = zotero.addCollection("Thesis");
  zotero.addCollection("Methods", thesis);
  const job = await preview(thesis, [
    paper("a.pdf", "methods 10.1000/abc."),
    paper("b.pdf", "Results 10.1000/abcd"),
    paper("c.pdf", "Theory"),
    paper("scan.pdf"),
    paper("electricity.pdf", "Invoice for November 10.1000/abc"),
  ]);
  expect(job.plan).toMatchObject({
    leftOut: ["electricity.pdf"],
    newCollections: ["Results", "Theory"],
    message: expect.stringContaining("1 of the papers"),
  });
  zotero.addCollection("Theory", thesis); // Meanwhile, by hand.

  expect((await (await stranger())("POST", "zotero/sort/apply", job)).status).toBe(404);
  await apply(job);
  expect(zotero.papers()).toMatchObject([
    {
      title: "On a.pdf",
      DOI: "10.1000/abc",
      date: "2021",
      collections: ["Methods"],
      creators: [{ lastName: "Lee" }, { lastName: "WHO" }],
    },
    { DOI: "", collections: ["Results"] },
    { collections: ["Theory"] },
    { title: "scan", collections: ["Thesis"] },
  ]);
  expect(zotero.collections.size).toBe(4);
});

test("fifty papers arrive once, whichever answer is lost", async () => {
  const { zotero, preview, apply } = await startZotero({ models: await startLibrarian() });
  const files = Array.from({ length: 50 }, (_, n) => paper(`${n}.pdf`, `Topic${n % 3} text`));
  const job = await preview("", files);
  const lost = new Set<string>();
  zotero.meddle = ({ method, body }, answer) =>
    method === "POST" && lost.size < lost.add(body).size ? (answer(), kLost) : answer();

  for (const _ of ["collections", "items", "attachments"]) expect((await apply(job)).status).toBe(502);
  expect((await apply(job)).body).toEqual({ created: 50, failed: 0 });
  expect(zotero.papers().map(({ files }) => files)).toEqual(files.map(({ local_path }) => [local_path]));
  expect(zotero.collections.size).toBe(3);
});

test("who starts over after a lost answer gets no paper twice", async () => {
  const { zotero, preview, apply } = await startZotero();
  zotero.meddle = ({ method }, answer) => (method === "POST" ? (answer(), kLost) : answer());
  expect((await apply(await preview("", [paper("a.pdf")]))).status).toBe(502);
  zotero.meddle = (_, answer) => answer();
  expect((await apply(await preview("", [paper("a.pdf"), paper("b.pdf")]))).body).toEqual({
    created: 2,
    failed: 0,
  });
  expect(zotero.papers().map(({ files }) => files)).toEqual([["/home/ann/a.pdf"], ["/home/ann/b.pdf"]]);
});

test("a second sort leaves out what the library still has, and files anew what was deleted there", async () => {
  const { ask, zotero, preview, apply } = await startZotero();
  const files = Array.from({ length: 60 }, (_, n) => ({ ...paper(`${n}.pdf`), size: 7 }));
  const filed = async () => (await ask("POST", "zotero/sort/filed", { files })).body.filed.length;
  expect(await filed()).toBe(0);
  await apply(await preview("", files.slice(0, 50)));
  expect(await filed()).toBe(50);

  const keyOf = (name: string) => zotero.papers().find(({ title }) => title === name)!.key;
  zotero.items.get(keyOf("1"))!["deleted"] = 1;
  zotero.items.delete(keyOf("2"));
  files[3]!.size = 8; // Another paper of that name.
  const job = await preview(zotero.addCollection("Thesis"), files.slice(0, 50));
  expect(job.plan).toMatchObject({
    alreadyThere: 47,
    items: [{ file: "1.pdf" }, { file: "2.pdf" }, { file: "3.pdf" }],
  });
  expect((await apply(job)).body).toEqual({ created: 3, failed: 0 });
  expect(zotero.papers().filter(({ collections }) => collections[0] === "Thesis")).toHaveLength(3);
});

test("a paper is one item, however many PDFs it has, whatever they are called, and whoever made it", async () => {
  const { zotero, preview, apply } = await startZotero();
  const thesis = zotero.addCollection("Thesis");
  const old = zotero.addCollection("Old");
  const byHand = { itemType: "journalArticle", title: "By hand", DOI: "https://doi.org/10.1000/HAND" };
  zotero.items.set("BYHAND22", { key: "BYHAND22", version: 7, collections: [old], ...byHand });
  const file = async (...names: string[]) =>
    (
      await apply(
        await preview(
          thesis,
          names.map((name) => paper(name, `10.1000/${name.slice(0, 4)}`)),
        ),
      )
    ).body;

  expect(await file("snow.pdf", "snow (1).pdf", "hand.pdf")).toEqual({ created: 3, failed: 0 });
  expect(await file("snow, renamed.pdf")).toEqual({ created: 1, failed: 0 });
  const snow = ["snow.pdf", "snow (1).pdf", "snow, renamed.pdf"].map((name) => `/home/ann/${name}`);
  expect(zotero.papers()).toMatchObject([
    { title: "By hand", collections: ["Old", "Thesis"], files: ["/home/ann/hand.pdf"] },
    { title: "snow", collections: ["Thesis"], files: snow },
  ]);
});

test("a paper counts only with its attachment, and Zotero's pauses are kept", async () => {
  const { zotero, preview, apply } = await startZotero();
  const job = await preview("", [paper("a.pdf"), paper("b.pdf"), paper("c.pdf")]);
  zotero.refuses = ({ title }) => title === "a" || title === "b.pdf";
  expect((await apply(job)).body).toEqual({ created: 1, failed: 2 });

  zotero.refuses = () => false;
  const first = zotero.requests.length;
  zotero.meddle = (_, answer) =>
    [
      () => ({ status: 429, headers: { "Retry-After": "2" } }),
      () => ({ ...answer(), headers: { Backoff: "1" } }),
    ][zotero.requests.length - first - 1]?.() ?? answer();
  expect((await apply(job)).body).toEqual({ created: 3, failed: 0 });
  const [refused, again, next] = zotero.requests.slice(first).map(({ time }) => time);
  expect([again! - refused! >= 2000, next! - again! >= 1000]).toEqual([true, true]);
  expect(zotero.items.size).toBe(6);
});
