import { expect, test } from "vitest";
import { countNewFolders } from "../../../../ui/chat/plans/live/treeSummary";

test("new folders are counted as the plan lists them, also those inside a new one", () => {
  const into = (...folders: string[]) => folders.map((targetFolder) => ({ file: "a.txt", targetFolder }));
  const existing = ["Clients", "Clients/Weber"];
  const count = (...folders: string[]) => countNewFolders(into(...folders), existing);
  expect(count("Shots/2025/May", "Shots/2024", "Papers")).toBe(5);
  expect(count("Clients/Weber/2025", "Clients/Lee/Bills", "Clients")).toBe(3);
  expect(count("Clients/Weber", "", "(stays)")).toBe(0);
});
