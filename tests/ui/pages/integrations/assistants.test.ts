import { expect, test, vi } from "vitest";
import { Assistants } from "../../../../ui/pages/integrations/assistants/assistants.svelte";
import { startCore } from "../../core";

const kNone = { opted_in: false, enrolled: false, device_name: null };
const kEnrolled = { opted_in: true, enrolled: true, device_name: null };

const labelsOf = (provider: Assistants) =>
  provider.assistants.map((entry) => provider.card(entry).connection?.account_label);

test.for([
  ["enrolled", () => kEnrolled, true, ["This device", "This device", undefined]],
  [
    "opted in without a secret",
    () => ({ ...kNone, opted_in: true }),
    true,
    [undefined, undefined, undefined],
  ],
  ["unreadable", () => Promise.reject("disk I/O error"), false, [undefined, undefined, undefined]],
] as const)("the cards of a device that is %s", async ([, relay_status, isKnown, labels]) => {
  startCore({ relay_status });
  const provider = new Assistants();
  await provider.device.read();
  expect(provider.card(provider.assistants[0]!).isKnown).toBe(isKnown);
  expect(labelsOf(provider)).toEqual(labels);
});

test("a status that was asked for before the enrolment doesn't take it back", async () => {
  let answer: ((status: object) => void) | undefined;
  startCore({
    relay_status: () => new Promise((resolve) => (answer = resolve)),
    relay_enroll: () => kEnrolled,
  });
  const { device } = new Assistants();
  const read = device.read();
  await vi.waitFor(() => expect(answer).toBeDefined());
  expect(await device.enrol("claude")).toBe("");
  answer!(kNone);
  await read;
  expect(device.isConnected).toBe(true);
});
