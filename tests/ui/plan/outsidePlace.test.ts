import { expect, test } from "vitest";
import { foldersBeside, sayIfOutside } from "../../../ui/plan/outsidePlace";
import { startCore } from "../core";

const aRule = /A rule can\.$/;

test.each([
  ["File these into my archive ~/Documents/Office.", /“~\/Documents\/Office”.*a sort of “~\/Documents”/],
  ["In „/home/ann/Bilder“ legen", aRule],
  ["to /media/ann/Stick/Photos, please", aRule],
  ["Put them into ~/Documents/Inbox/New", undefined],
  ["By client/year, and/or into /2024", undefined],
  ["Into a folder called Pictures", undefined],
  ["Sort ~/Documents/Inbox by year", undefined],
  ["From ~/Documents/Inbox into ~/Documents/Old Bills", /“~\/Documents\/Old Bills”/],
  ["Into “~/Documents/Old bills”, please", /“~\/Documents\/Old bills”/],
  ["Into ~/Documents/Inboxes", /“~\/Documents\/Inboxes”/],
])("%s", (wish, told) => {
  const said = sayIfOutside(wish, "/home/ann/Documents/Inbox", "/home/ann");
  if (told) expect(said).toMatch(told);
  else expect(said).toBeUndefined();
});

test("a folder whose name has blanks in it is no other one", () => {
  const wish = "sort the folder ~/Vieilles factures pls, new ones into ~/Vieilles factures/2026";
  expect(sayIfOutside(wish, "/home/ann/Vieilles factures", "/home/ann")).toBeUndefined();
});

test.each([
  ["Into ~/Work/2025/Bills", "/home/ann/Work"],
  ["into ~/Pictures", undefined], // Only the home folder holds both.
  ["Bitte ins ARCHIV einsortieren", "/home/ann/Work"],
  ["Zu den Verträgen, Ordner Verträge", "/home/ann/Work/Post"],
  ["Into the folder New", undefined], // That is this one.
  ["By year", undefined],
  ["Into Bills", undefined], // One lies in this folder.
])("the folder for %s", async (wish, both) => {
  const folders: Record<string, string[]> = {
    "/home/ann/Work/Post/New": ["Bills"],
    "/home/ann/Work/Post": ["Bills", "New", "Verträge".normalize("NFD")],
    "/home/ann/Work": ["Archiv", "Post"],
    "/home/ann": ["Pictures", "Work"],
  };
  startCore({ list_top_level_subdirs: ({ path }: { path: string }) => folders[path] });
  expect((await foldersBeside(wish, "/home/ann/Work/Post/New", "/home/ann")).both).toBe(both);
});
