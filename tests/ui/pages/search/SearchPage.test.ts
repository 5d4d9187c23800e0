import { render, screen } from "@testing-library/svelte";
import { expect, test } from "vitest";
import SearchPage from "../../../../ui/pages/search/SearchPage.svelte";
import { loadSpaces } from "../../../../ui/spaces/spaces.svelte";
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
