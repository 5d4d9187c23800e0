import { expect, test } from "vitest";
import { sayUpload } from "../../../ui/integrations/clio/matters";
import { Job } from "../../../ui/integrations/clio/uploads.svelte";
import { startCore } from "../core";

test("what became of a file goes by the kind of its failure, whatever the words", async () => {
  const reworded = "in other words";
  const items = [
    {
      status: "failed",
      errorPhrase: { code: "clio.not_confirmed", facts: { why: { code: "clio.not_connected", facts: {} } } },
    },
    { status: "skipped", errorPhrase: { code: "clio.sent_before", facts: { matter: "57" } } },
    { status: "failed", errorPhrase: { code: "clio.says", facts: { words: "No such matter" } } },
    { status: "failed" },
  ].map((item, n) => ({ file_path: `/in/${n}`, matter_id: "58", error: reworded, ...item }));
  startCore({
    clio_get_matter: ({ matterId }: { matterId: string }) =>
      matterId === "57" ? { id: "57", display_number: "00057", client_name: "Ann Smith" } : null,
    clio_get_job: () => ({
      items,
      source_root: "/in",
      state: "done",
      total: 4,
      done: 0,
      failed: 3,
      skipped: 1,
    }),
  });
  const job = new Job("1");
  await job.catchUp();
  expect(job.tally).toEqual({ done: 0, skipped: 1, failed: 2, unconfirmed: 1 });

  const said = [...job.outcomes.values()].map(({ error, errorPhrase }) => sayUpload(error!, errorPhrase));
  expect(await Promise.all(said)).toEqual([
    expect.stringMatching(/may have this file already.*Clio is not connected/),
    expect.stringContaining("uploaded to 00057 — Ann Smith before"),
    "Clio says: “No such matter”",
    reworded,
  ]);
});
