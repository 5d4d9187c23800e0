import { cleanup, render, screen } from "@testing-library/svelte";
import { expect, test, vi } from "vitest";
import PageHeader from "../../../../ui/components/PageHeader.svelte";
import Assistant from "../../../../ui/shell/assistant/Assistant.svelte";
import HelpDialog from "../../../../ui/shell/HelpDialog.svelte";
import StatusBar from "../../../../ui/shell/StatusBar.svelte";
import { ai } from "../../../../ui/state/ai.svelte";
import { navigate } from "../../../../ui/state/router.svelte";
import { startCore } from "../../core";

test("what only a model can answer is offered where there is one", () => {
  startCore({ get_spaces: () => [] });
  navigate("/sort");
  const lacksModel = vi.spyOn(ai, "lacksModel", "get");
  const offers = ["What is this page?", "What is this?", "Open chat assistant", "Ask about this page"];
  for (const isThere of [true, false]) {
    lacksModel.mockReturnValue(!isThere);
    render(StatusBar);
    render(PageHeader, { title: "Sort" });
    render(Assistant, { pageName: "Sort", isPage: () => true });
    render(HelpDialog, { pages: [], onclose: () => {} });
    const shown = offers.filter((name) => screen.queryByRole("button", { name, hidden: true }));
    expect(shown).toEqual(isThere ? offers : []);
    expect(screen.queryByText(/^AI: /) !== null).toBe(isThere);
    cleanup();
  }
  lacksModel.mockRestore();
});
