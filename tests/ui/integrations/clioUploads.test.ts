import { expect, test, vi } from "vitest";
import { sayUpload } from "../../../ui/integrations/clio/matters";
import { Job, watchClioUploads } from "../../../ui/integrations/clio/uploads.svelte";
import { toast } from "../../../ui/components/toast.svelte";
import { atWork } from "../../../ui/state/atWork.svelte";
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

test("uploads leave the screen with their person, who is told what became of them when they are back", async () => {
  const [running, failed] = ["running", "done"].map((state) => ({
    ...{ job_id: state, state, source_root: "/in", items: [] },
    ...{ total: 2, done: 1, failed: state === "done" ? 1 : 0, skipped: 0 },
  }));
  let signedIn = "ann";
  const core = startCore({
    clio_get_job: ({ jobId }: { jobId: string }) =>
      signedIn === "ann" ? [running, failed].find((job) => job!.job_id === jobId) : null,
  });
  toast.clear();
  localStorage.setItem("quorva_clio_untold_jobs", "running");
  const onScreen = () => [atWork.all.map(({ id }) => id), toast.list.length];

  const annLeaves = watchClioUploads();
  await vi.waitFor(() => expect(onScreen()).toEqual([["running"], 0]));
  core.send("clio-queue-progress", failed);
  await vi.waitFor(() => expect(onScreen()).toEqual([["running"], 1]));
  annLeaves();
  expect(onScreen()).toEqual([[], 0]);

  signedIn = "bob";
  const before = core.calls.length;
  const bobLeaves = watchClioUploads();
  await vi.waitFor(() => expect(core.calls.length).toBeGreaterThan(before));
  bobLeaves();
  expect(onScreen()).toEqual([[], 0]);

  signedIn = "ann";
  running!.state = "done";
  running!.failed = 1;
  watchClioUploads();
  await vi.waitFor(() => expect(onScreen()).toEqual([[], 1]));
});
