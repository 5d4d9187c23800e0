import { expect, test } from "vitest";
import type { PreflightEntry } from "../../../../ui/generated/commands";
import { namesOf } from "../../../../ui/pages/history/undoChoices";

test("files of one name are told apart by their folders", () => {
  const entries = [
    { fileName: "scan.pdf", recordedTarget: "/home/ann/2023/scan.pdf" },
    { fileName: "scan.pdf", recordedTarget: "/home/ann/2024/scan (1).pdf" },
    { fileName: "letter.pdf", recordedTarget: "/home/ann/2024/letter.pdf" },
  ] as PreflightEntry[];
  expect(namesOf(entries)).toEqual(["2023/scan.pdf", "2024/scan (1).pdf", "letter.pdf"]);
});
