// The sort page in the real program, with a folder to sort. Only the language model is a stand-in.
//
//   const started = await startSorting(newProfile, ["ann.txt", "old/carl.txt"]);
//   await started.models.play([isFine, isClear, byLetter]);
//   await openFolder(started);
//   await press(started.page, "Preview changes");
import type { BrowserContext, Locator, Page } from "playwright-core";
import { write } from "./folder";
import { startModelServer, type ModelReply } from "./modelServer";
import { makeHome, startSignedIn } from "./quorva";

export const isFine: ModelReply = { contains: "User prompt:", text: '{"valid": true}', always: true };
export const isClear: ModelReply = {
  contains: "sorting prompt:",
  text: '{"should_suggest": false}',
  always: true,
};

// Puts each file into a folder with its first letter.
export const byLetter: ModelReply = {
  contains: "CONTEXT: Batch",
  always: true,
  compute: ({ text }) => {
    const lines = text.split("Files:\n")[1]!.split("\nSorting Prompt:")[0]!.split("\n");
    const rows = lines.map((line) => {
      const { fileId, name } = JSON.parse(line);
      return { file: fileId, targetFolder: /\w/.exec(name)![0].toUpperCase(), reason: "It begins so." };
    });
    return JSON.stringify({ newFolders: [], sortingPlan: rows });
  },
};

export async function startSorting(
  newProfile: () => Promise<BrowserContext>,
  files: string[],
  { slowDisk = false, endpoints = "" } = {},
) {
  const home = makeHome();
  const folder = `${home}/Downloads/letters`;
  write(folder, Object.fromEntries(files.map((file) => [file, `This is ${file}`])));
  const models = await startModelServer();
  const quorva = await startSignedIn(home, { slowDisk, endpoints: `${models.endpoints};${endpoints}` });
  await quorva.call("save_llm_settings", { request: { strategy: "byok", openaiApiKey: "sk-1" } });
  const page = await (await newProfile()).newPage();
  return { home, folder, models, quorva, page };
}

export async function openFolder({ quorva, folder, page }: Awaited<ReturnType<typeof startSorting>>) {
  await page.goto(quorva.url.replace("/?", `/sort?folder=${encodeURIComponent(folder)}&`));
  await page.getByLabel("How should these files be organized?").fill("By first letter");
}

export const press = (page: Page | Locator, name: string) =>
  page.getByRole("button", { name, exact: true }).click();
