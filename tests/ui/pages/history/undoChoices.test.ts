import { expect, test } from "vitest";
import type { PreflightEntry } from "../../../../ui/generated/commands";
import { namesOf } from "../../../../ui/pages/history/undoChoices";

test("files of one name are told apart by their folders", () => {
  const places = ["/home/ann/2023/scan.pdf", "/home/ann/2024/scan.pdf", "/home/ann/2024/letter.pdf"];
  const entries = places.map((recordedTarget) => {
    return { fileName: recordedTarget.split("/").pop(), recordedTarget } as PreflightEntry;
  });
  expect(namesOf(entries)).toEqual(["2023/scan.pdf", "2024/scan.pdf", "letter.pdf"]);
});
