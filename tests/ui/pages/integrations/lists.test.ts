import { expect, test, vi } from "vitest";
import { setSignedIn } from "../../../../ui/account/account.svelte";
import { ask, needsReauth } from "../../../../ui/integrations/client";
import { Connections, type Connection } from "../../../../ui/pages/integrations/catalog/connections.svelte";
import { needsUpdate, type Entry } from "../../../../ui/pages/integrations/catalog/entries";
import {
  folderMeant,
  isBad,
  warningOf,
  type Job,
  type Preview,
} from "../../../../ui/pages/integrations/drive/driveCalls";
import { summaryOf } from "../../../../ui/pages/integrations/drive/jobTexts";
import { Board } from "../../../../ui/pages/integrations/requests/board.svelte";
import { sayFailure } from "../../../../ui/text/say";

const { askService } = vi.hoisted(() => ({ askService: vi.fn<() => Promise<Response>>() }));
vi.mock("../../../../ui/account/webService", () => ({ askService }));
setSignedIn({ token: "token", refreshToken: "", email: "ann@example.com" });

const answer = (status: number, body: string | object) =>
  askService.mockResolvedValueOnce(
    new Response(typeof body === "string" ? body : JSON.stringify(body), { status }),
  );

test.each([
  [
    409,
    { detail: "Over", phrase: { code: "integration.needs_reauth", facts: { name: "Clio" } } },
    "Quorva's access to Clio has ended. Please reconnect it under Integrations.",
    true,
  ],
  [
    409,
    { detail: "Please reconnect (needs_reauth)", message: "other" },
    "Quorva’s service says: “Please reconnect (needs_reauth)”",
    false,
  ],
  [502, "Bad Gateway", "Quorva’s service says: “Bad Gateway”", false],
  [502, "\n<html><h1>Bad Gateway</h1>\n</html>", "Quorva’s service says: “HTTP 502”", false],
  [400, { detail: [1] }, "Quorva’s service says: “HTTP 400”", false],
])("a refusal with %i and %j", async (status, body, text, isEnded) => {
  answer(status, body);
  const failure = await ask("GET", "catalog/").catch((failure: unknown) => failure);
  expect(failure).toMatchObject({ status });
  expect([sayFailure(failure), needsReauth(failure)]).toEqual([text, isEnded]);
});

test.each([
  ["9.2", "9.1.1", true],
  ["9.1", "9.1.1", false],
  ["9.1.1", "9.1", true],
  ["9.9", "9.10", false],
  ["1", "", true],
  [null, "", false],
])("an entry that needs %s, in the app %s", (min_app_version, version, isTooOld) => {
  expect(needsUpdate({ min_app_version } as Entry, version)).toBe(isTooOld);
});

test.each([
  ["applied", 59, "applied just now"],
  ["applied", 90 * 60, "applied 2 hours ago"],
  ["undone", 86_400, "undone 1 day ago"],
  ["undo_partial", 0, "Some files could not be restored."],
])("a sort that is %s since %i seconds", (status, seconds, text) => {
  const time = new Date(0).toISOString();
  expect(summaryOf({ status, moved: 1, applied_at: time, undone_at: time } as Job, seconds * 1000)).toBe(
    `moved 1 file · ${text}`,
  );
});

test.each([
  ["Taxes/2024", "", false],
  [".", "", false], // The sorted folder itself.
  ["", "new.pdf", false], // Stays in its folder.
  [" ", "", false],
  ["Taxes//2024", "", true],
  ["Taxes/.", "", true],
  ["../Out", "new.pdf", true],
])("whether a file can't go into '%s' as '%s'", (targetFolder, renamed_file, expected) => {
  expect(isBad({ file_id: "1", file: "a.pdf", targetFolder, renamed_file })).toBe(expected);
});

test.each([
  ["Miller / Sons", "Miller _ Sons"], // As it is called in Drive.
  ["ortega/2024", "Ortega/2024"],
  ["Verträge", "Vertra\u0308ge"], // From a Mac.
  ["Bills/2024", "Bills/2024"], // Not "Bills_2024".
  ["Taxes_2023", "Taxes_2023"], // Not "Taxes/2023".
  [" Miller", "Miller"],
])("'%s' means the folder '%s'", (typed, meant) => {
  const present = [
    ".",
    "Miller _ Sons",
    "Ortega",
    "Vertra\u0308ge",
    "Bills_2024",
    "Bills",
    "Bills/2024",
    "Taxes/2023",
  ];
  expect(folderMeant(typed, present)).toBe(meant);
});

test("no warning of a newer service is lost", () => {
  const known = { code: "drive.nothing_to_move", facts: {} };
  const warn = (warningPhrases?: object[]) => warningOf({ warning: "One. Two.", warningPhrases } as Preview);
  expect(warn([known])).toBe("There are no files to move in this folder.");
  expect(warn([known, { code: "drive.new", facts: {} }])).toBe("One. Two.");
  expect(warn()).toBe("One. Two.");
});

test("a vote shows at once, and is taken back when the service refuses", async () => {
  const request = {
    id: "1",
    name: "notion",
    display_name: "Notion",
    vote_count: 0,
    has_voted: true,
    is_mine: true,
  };
  const board = new Board();
  answer(200, { results: [request], mine: request });
  await board.refresh();

  answer(500, "Busy");
  const voting = board.vote(request);
  expect(board.found("")).toMatchObject([{ vote_count: 0, has_voted: false }]);
  await voting;
  expect(board.content).toEqual({ results: [request], mine: [request] });
});

test("connections outlast a failed refresh and a refused removal", async () => {
  const connection = { id: "1", provider_slug: "zotero" } as Connection;
  const connections = new Connections();
  answer(200, { results: [connection] });
  answer(503, "Away");
  await Promise.all([connections.refresh(), connections.refresh()]); // Neither has begun: they are one.
  expect(connections.error).toBe("");
  await connections.refresh();
  expect([connections.error, connections.of("zotero")]).toEqual([
    expect.stringContaining("Away"),
    connection,
  ]);

  answer(502, "Silent");
  const removing = connections.remove(connection);
  expect(connections.content).toEqual([]);
  await expect(removing).rejects.toThrow("Silent");
  expect(connections.content).toEqual([connection]);
});

test("a refresh tells what has changed while another was on its way", async () => {
  const connection = { id: "1", provider_slug: "zotero" } as Connection;
  const connections = new Connections();
  let answerLate = (_: Response) => {};
  askService.mockReturnValueOnce(new Promise((resolve) => (answerLate = resolve)));
  const before = connections.refresh();
  await Promise.resolve(); // It has asked.
  answer(200, { results: [connection] });
  const after = connections.refresh();
  answerLate(new Response('{"results":[]}'));
  await Promise.all([before, after]);
  expect(connections.of("zotero")).toEqual(connection);
});
