// The home chat in the real program, with a model that says what a test tells it to.
//
//   const { send } = await startAgent(newProfile, { "Downloads/bill.pdf": "May" });
//   await send("Tidy up", [{ calls: [tool("list_folder", { path: "Downloads" })] }]);
import type { BrowserContext, Page } from "playwright-core";
import { write } from "./folder";
import { startModelServer, type ModelReply } from "./modelServer";
import { makeHome, startSignedIn } from "./quorva";

const kChat = { ollama: "/api/chat", lmstudio: "/v1/chat/completions" };
export const tool = (name: string, given: object = {}) => ({ name, arguments: given });

// Types into the chat's composer. Returns when the message stands in the conversation: only from then on does "Send"
// tell that its answer is whole.
export async function typeMessage(window: Page, text: string) {
  await window.getByRole("button", { name: /^Send(en)?$/ }).waitFor();
  const earlier = await window.locator(".bubble").count();
  await window.getByRole("main").getByRole("textbox").fill(text);
  await window.keyboard.press("Enter");
  await window.locator(".bubble").nth(earlier).waitFor();
}

export async function startAgent(
  newProfile: () => Promise<BrowserContext>,
  files: Record<string, string>,
  { server = "ollama" as keyof typeof kChat, slowDisk = false } = {},
) {
  const home = makeHome();
  write(home, files);
  const models = await startModelServer();
  const quorva = await startSignedIn(home, { slowDisk, endpoints: `${server}=${models.url(server)}` });
  const window = await (await newProfile()).newPage();
  await window.goto(quorva.url);
  const asked = () => models.requests().filter(({ body }) => body.includes('"tools"'));
  const log = (): { role: string; content: string }[] => JSON.parse(asked().at(-1)!.body).messages;

  // The model answers the message with these replies, one for each round.
  async function send(text: string, replies: ModelReply[], others: ModelReply[] = []) {
    await window.getByRole("button", { name: "Send" }).waitFor();
    await models.play([
      ...replies.map((reply) => ({ path: kChat[server], contains: "You only propose", ...reply })),
      ...others,
    ]);
    await typeMessage(window, text);
  }

  // Answers what the model is told about its calls.
  let turns = 0;
  async function run(...calls: ReturnType<typeof tool>[]): Promise<any[]> {
    const text = `That was turn ${++turns}.`;
    await send("Go on", [{ calls }, { text }]);
    await window.getByText(text).waitFor();
    return log()
      .slice(-calls.length)
      .map(({ content }) => JSON.parse(content));
  }
  return { home, quorva, models, window, send, run, log, asked };
}
