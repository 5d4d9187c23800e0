import { fireEvent, render, screen } from "@testing-library/svelte";
import { expect, onTestFinished, test } from "vitest";
import type { ArgsOf } from "../../../../ui/bridge/bridge";
import EntitiesPage from "../../../../ui/pages/entities/EntitiesPage.svelte";
import { loadSpaces } from "../../../../ui/spaces/spaces.svelte";
import { enterWork } from "../../../../ui/state/atWork.svelte";
import { watchIndexing } from "../../../../ui/state/indexing.svelte";
import { setLocale } from "../../../../ui/text/language.svelte";
import { click } from "../../click";
import { refuse, startCore } from "../../core";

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

test("damage is mended from here, too", async () => {
  let isDamaged = true;
  startCore({
    get_all_entities_cmd: () =>
      isDamaged
        ? refuse("malformed", "database.damaged")
        : [{ id: "1", name: "Ann", kind: "person", aliases: [], mentionCount: 1 }],
    search_index_health: () => ((isDamaged = false), { status: "repaired" }),
  });
  render(EntitiesPage);
  await screen.findByText("Ann");
});

test("when files go while the page is open, it no longer counts them", async () => {
  const ann = { id: "1", name: "Ann", kind: "person", aliases: [], mentionCount: 30 };
  const { send } = startCore({
    get_spaces: () => [{ id: "s", name: "Papers", folderPath: "/t/Papers" }],
    get_watcher_status: () => ({}),
    get_all_entities_cmd: () => [{ ...ann }],
  });
  await loadSpaces();
  render(EntitiesPage);
  await screen.findByText("30 files");
  ann.mentionCount = 2;
  send("watcher-file-removed", { path: "/t/Papers/a.txt", space_id: "s" });
  await screen.findByText("2 files", {}, { timeout: 20_000 });
});

test("who is looked for in the graph and not among the few that it draws is listed", async () => {
  const entity = (name: string) => ({ id: name, name, kind: "person", aliases: [], mentionCount: 1 });
  startCore({
    get_all_entities_cmd: () => [entity("Ann"), entity("Jörg Novák")],
    get_graph_data_cmd: () => ({ nodes: [entity("Ann")], edges: [] }),
    track_event: () => {},
  });
  render(EntitiesPage);
  await click(await screen.findByRole("radio", { name: "Graph" }));
  await screen.findByLabelText("Ann, PERSON");
  await fireEvent.input(screen.getByRole("searchbox"), { target: { value: "novak jorg" } });
  await screen.findByText("Jörg Novák");
  await fireEvent.input(screen.getByRole("searchbox"), { target: { value: "" } });
  await screen.findByLabelText("Ann, PERSON");
});

test("files are counted anew when a sort or an undo has ended", async () => {
  const ann = { id: "1", name: "Ann", kind: "person", aliases: [], mentionCount: 3 };
  startCore({ get_all_entities_cmd: () => [{ ...ann }] });
  const end = enterWork({ id: "sort", text: "Moving files", stopButton: { press: async () => {} } });
  render(EntitiesPage);
  await screen.findByText("3 files");
  ann.mentionCount = 5;
  end();
  await screen.findByText("5 files");
});

test("the graph offers only the kinds that it draws", async () => {
  const entity = (name: string, kind: string) => ({ id: name, name, kind, aliases: [], mentionCount: 1 });
  const drawn = [entity("Ann", "person"), entity("Acme", "organization")];
  startCore({
    get_all_entities_cmd: () => [...drawn, entity("5 March 2024", "date")],
    get_graph_data_cmd: () => ({ nodes: drawn, edges: [] }),
    track_event: () => {},
  });
  render(EntitiesPage);
  await click(await screen.findByRole("button", { name: "DATE" }));
  await click(screen.getByRole("radio", { name: "Graph" }));
  await screen.findByLabelText("Ann, PERSON");
  expect(screen.queryByRole("button", { name: "DATE" })).toBeNull();
  expect(screen.getByRole("button", { name: "All" }).getAttribute("aria-pressed")).toBe("true");
});

test("who gives one entity the other's name is asked whether both are the same, and then they are one", async () => {
  let entities = ["M. Lindqvist", "Marta Lindqvist"].map((name) => ({
    ...{ id: name, name, kind: "person", aliases: [], mentionCount: 1 },
  }));
  let team = "the firm";
  const meantFor = new Set<string>();
  startCore({
    get_all_entities_cmd: () => entities,
    get_present_team: () => team,
    update_entity_cmd({ id, name, joinNamesake, team }: ArgsOf<"update_entity_cmd">) {
      meantFor.add(team!);
      if (!joinNamesake) refuse("Taken", "entity.name_taken");
      entities = [{ ...entities[0]!, id, name: name!, mentionCount: 2 }];
      return entities[0];
    },
  });
  render(EntitiesPage);
  await click(await screen.findByRole("button", { name: /M. Lindqvist/ }));
  const name = screen.getByLabelText("Name");
  team = "another"; // By itself, or on another device.
  await fireEvent.input(name, { target: { value: "Marta Lindqvist" } });
  await click(screen.getByRole("button", { name: "Save" }));
  await screen.findByText(/Are both the same/);
  await fireEvent.input(name, { target: { value: "Marta L." } });
  expect(screen.queryByText(/Are both the same/)).toBeNull();
  await fireEvent.input(name, { target: { value: "Marta Lindqvist" } });
  await click(screen.getByRole("button", { name: "Join them" }));
  await screen.findByText("2 files");
  await expect.poll(() => screen.getAllByText("Marta Lindqvist")).toHaveLength(1);
  expect([...meantFor]).toEqual(["the firm"]);
});

test("what a document is stands there in the person's language, is found by both words, and stays stored", async () => {
  const entity = (name: string, kind = "document") => ({
    id: name,
    name,
    kind,
    aliases: [],
    mentionCount: 1,
  });
  const { calls } = startCore({
    get_all_entities_cmd: () => [entity("Invoice"), entity("Structural Report"), entity("Letter", "topic")],
    get_entity_files_cmd: () => [],
    get_entity_relations_cmd: () => [],
    get_present_team: () => null,
    update_entity_cmd: () => entity("Invoice", "topic"),
  });
  onTestFinished(() => setLocale("en"));
  await setLocale("de");
  render(EntitiesPage);
  await screen.findByText("Rechnung");
  screen.getByText("Structural Report");
  screen.getByText("Letter");
  for (const word of ["invoi", "rechn"]) {
    await fireEvent.input(screen.getByRole("searchbox"), { target: { value: word } });
    expect(screen.queryByText("Letter")).toBeNull();
    screen.getByText("Rechnung");
  }

  await click(screen.getByText("Rechnung"));
  await fireEvent.change(await screen.findByRole("combobox"), { target: { value: "topic" } });
  await click(screen.getByRole("button", { name: "Speichern" }));
  const saved = () => calls.find(({ command }) => command === "update_entity_cmd")?.args;
  await expect.poll(saved).toHaveProperty("kind");
  expect(saved()).not.toHaveProperty("name");
});
