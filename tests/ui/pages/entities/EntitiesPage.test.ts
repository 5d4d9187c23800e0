import { render, screen } from "@testing-library/svelte";
import { expect, test } from "vitest";
import EntitiesPage from "../../../../ui/pages/entities/EntitiesPage.svelte";
import { watchIndexing } from "../../../../ui/state/indexing.svelte";
import { startCore } from "../../core";

test("what a reading finds while the page is open is listed", async () => {
  const ann = { id: "1", name: "Ann", kind: "person", aliases: [], mentionCount: 1 };
  let entities: object[] = [];
  const { send, calls } = startCore({ get_all_entities_cmd: () => entities });
  await watchIndexing();
  render(EntitiesPage);
  const asked = () => calls.filter(({ command }) => command === "get_all_entities_cmd").length;
  await expect.poll(asked).toBe(1);
  send("ingestion-progress", { currentFile: "letter.txt", processed: 0, total: 1 });
  await expect.poll(asked).toBe(2);
  entities = [ann];
  send("ingestion-progress", { currentFile: "letter.txt", processed: 1, total: 1 });
  await screen.findByText("Ann");
});
