import { cleanup, fireEvent, render, screen } from "@testing-library/svelte";
import { afterEach, expect, test, vi } from "vitest";
import { Assistants } from "../../../../ui/pages/integrations/assistants/assistants.svelte";
import SetupDialog from "../../../../ui/pages/integrations/assistants/SetupDialog.svelte";
import { startCore } from "../../core";

const place = vi.hoisted(() => ({ isHere: true }));
vi.mock("../../../../ui/account/webService", () => ({
  service: "https://quorva.example.com",
  servicePage: (path: string) => path,
  get isServiceHere() {
    return place.isHere;
  },
}));

afterEach(cleanup);

// An assistant on the internet never reaches a service on this computer.
test.each([
  ["on this computer", true],
  ["shared", false],
])("what the dialog offers while the service is %s", (_, isHere) => {
  place.isHere = isHere;
  const { device, assistants } = new Assistants();
  render(SetupDialog, { assistant: assistants[0]!, device, onclose: () => {} });

  expect(screen.queryByRole("button", { name: "Connect this device" }) === null).toBe(isHere);
  expect(screen.queryByText("https://quorva.example.com/mcp") === null).toBe(isHere);
  expect(screen.queryByRole("link", { name: "How to run a shared service" }) !== null).toBe(isHere);
});

test("a press connects this device, which can be disconnected again", async () => {
  place.isHere = false;
  startCore({ relay_enroll: () => ({ opted_in: true, enrolled: true, device_name: null }) });
  const { device, assistants } = new Assistants();
  render(SetupDialog, { assistant: assistants[0]!, device, onclose: () => {} });
  expect(screen.queryByText(/^This device is connected/)).toBeNull();
  await fireEvent.click(screen.getByRole("button", { name: "Connect this device" }));
  await screen.findByText("This device is connected");
  screen.getByRole("button", { name: "Disconnect" });
});
