import { expect, test, vi } from "vitest";
import { openPressedLinks, unopened } from "../../../ui/bridge/openAddress.svelte";
import { refuse, startCore } from "../core";

test("of a link that no browser opens the address is shown", async () => {
  const core = startCore({
    open_url: ({ url }: { url: string }) =>
      refuse("No", url.startsWith("https:") ? "address.not_opened" : "address.wrong"),
  });
  await openPressedLinks();
  core.send("link-pressed", "file:///home/ann/letter.pdf"); // Dropped where nobody takes it.
  await vi.waitFor(() => expect(core.calls).toHaveLength(1));
  core.send("link-pressed", "https://example.org/terms");
  await vi.waitFor(() => expect(unopened.address).toBe("https://example.org/terms"));
});
