import { render } from "@testing-library/svelte";
import { expect, test } from "vitest";
import type { RulesDryRunSummary } from "../../../ui/generated/commands";
import DestinationList from "../../../ui/rules/DestinationList.svelte";

test.each([
  [3, ["tax.pdf Documents", "tax.pdf Documents/Old", "tax.pdf Desktop", "tax.pdf /mnt/usb", "9 more"]],
  [1, ["tax.pdf", "tax.pdf", "tax.pdf", "tax.pdf", "9 more"]],
])("files out of %s folders are told with their folders if these differ", (sourceFolderCount, lines) => {
  const folders = ["/home/ann/Documents", "/home/ann/Documents/Old", "/home/ann/Desktop", "/mnt/usb"];
  const filePaths = folders.map((folder) => `${folder}/tax.pdf`);
  const car = { path: "/home/ann/Documents/Car", fileCount: 13, createsFolder: true, filePaths };
  const preview = { sourceFolderCount, destinations: [car] } as unknown as RulesDryRunSummary;
  const { container } = render(DestinationList, { preview, rootPath: "/home/ann/Documents" });
  const files = [...container.querySelectorAll("li li")];
  expect(files.map(({ textContent }) => textContent?.trim().replace(/\s+/g, " "))).toEqual(lines);
});
