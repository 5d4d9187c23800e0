import { render, screen } from "@testing-library/svelte";
import { tick } from "svelte";
import { expect, test } from "vitest";
import SearchPage from "../../../../ui/pages/search/SearchPage.svelte";
import { loadSpaces } from "../../../../ui/spaces/spaces.svelte";
import { earlierFiles } from "../../../../ui/state/indexing.svelte";
import { navigate } from "../../../../ui/state/router.svelte";
import { startCore } from "../../core";
import { space, spaceCommands } from "../../spaces/space";

test("where nothing is found, the folders are named whose files can't be reached", async () => {
  const away = { text: "", code: "unwatched.folder_away", facts: {} };
  startCore({
    ...spaceCommands([space(), space({ id: "garden", name: "Garden", folderPath: "/media/Garden" })]),
    get_watcher_status: () => ({ unwatched: { garden: "away" }, unwatched_phrases: { garden: away } }),
    typeahead_search: () => [],
    smart_search_explained: () => ({ results: [] }),
    count_files_fast: () => ({ total: 1 }),
    search_index_health: () => ({ status: "healthy" }),
  });
  await loadSpaces();
  navigate("/search?q=roses");
  render(SearchPage);
  await screen.findByText(/“Garden” can’t be reached now/);
  expect(screen.queryByText(/^Add the folder/)).toBeNull();
});

test("where nothing is found since nothing is read, no other folder is asked for, until one has been read", async () => {
  const found: object[] = [];
  startCore({
    ...spaceCommands([space()]),
    get_setting: () => "false",
    typeahead_search: () => [],
    smart_search_explained: () => ({ results: found }),
    search_index_health: () => ({ status: "healthy" }),
  });
  await loadSpaces();
  navigate("/search?q=roses");
  render(SearchPage);
  await screen.findByText(/^Content analysis is off/);
  await screen.findByText('No results for "roses"');
  expect(screen.queryByText(/^Add the folder/)).toBeNull();
  expect(screen.queryByText("Add a folder")).toBeNull();

  const file = { filePath: "/home/ann/Papers/roses.txt", fileName: "roses.txt" };
  found.push({ ...file, score: 1, matchedEntities: [], matchReasons: [] });
  earlierFiles.set("/home/ann/Papers", 0);
  await tick();
  earlierFiles.delete("/home/ann/Papers");
  await screen.findByText("roses.txt");
});

test("a folder that isn't indexed is named, unless an indexed one holds it", async () => {
  const scans = { id: "scans", name: "Scans", folderPath: "/home/ann/Scans", kgIngest: false };
  const inside = { id: "inside", name: "Inside", folderPath: `${space().folderPath}/in`, kgIngest: false };
  startCore(spaceCommands([space(), space(scans), space(inside)]));
  await loadSpaces();
  render(SearchPage);
  await screen.findByText("Searches 1 folder");
  await screen.findByText("Not searched, since search indexing is off there: “Scans”");
});
