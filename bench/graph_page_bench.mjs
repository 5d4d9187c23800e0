// The graph of People & topics in Chromium: opening a large neighbourhood beside a small one, from the reply to the
// painted picture, and one hover in the large one beside its opening. Times are those of the page's own thread, which
// stand still while others use the processor.
import { chromium } from "playwright-core";
import { preview } from "vite";
import { answers as shellAnswers } from "../tests/pictures/pages/shell.mjs";
import { scriptedCore } from "../tests/pictures/scripted_core.mjs";

const kRounds = 5;

// Runs in the page. The reply waits for reply().
function neighbourhood(core, nodeCount, edgeCount) {
  let seed = 7;
  const anyNode = () => `${(seed = (seed * 16_807) % 2_147_483_647) % nodeCount}`;
  const nodes = Array.from({ length: nodeCount }, (_, n) => ({
    id: `${n}`,
    name: `Person ${n}`,
    kind: "person",
  }));
  const edges = Array.from({ length: edgeCount }, (_, n) => ({
    source: n < nodeCount ? "0" : anyNode(),
    target: n < nodeCount ? `${n}` : anyNode(),
    kind: n % 3 ? "appears_with" : "works_for",
    corroboration: 1 + (n % 4),
  }));
  core.get_all_entities_cmd = () => [];
  core.get_ego_graph = () => new Promise((resolve) => (window.reply = () => resolve({ nodes, edges })));
}

async function measure(nodeCount, edgeCount) {
  const page = await browser.newPage({ reducedMotion: "reduce" });
  await page.route("**/_app/env.js", (route) => route.fulfill({ body: "", contentType: "text/javascript" }));
  await page.addInitScript(
    `window.remember = () => {}; (${scriptedCore})(); (${shellAnswers})(core); (${neighbourhood})(core, ${nodeCount}, ${edgeCount})`,
  );
  await page.goto(`${server.resolvedUrls.local[0]}entities?focus=0`);
  await page.waitForFunction("window.reply");

  const tools = await page.context().newCDPSession(page);
  await tools.send("Performance.enable", { timeDomain: "threadTicks" });
  const busy = async () =>
    (await tools.send("Performance.getMetrics")).metrics.find(({ name }) => name === "TaskDuration").value;
  async function untilPainted(act, selector) {
    const before = await busy();
    await act();
    const isThere = await page.evaluate(async (selector) => {
      for (let frame = 0; frame < 3; ++frame) await new Promise(requestAnimationFrame);
      return document.querySelector(selector) !== null;
    }, selector);
    if (!isThere) throw new Error(`No ${selector} was painted`);
    return ((await busy()) - before) * 1_000;
  }

  await untilPainted(() => {}, "main");
  const opening = await untilPainted(() => page.evaluate("reply()"), ".node");
  // Without the mouse, which would leave the button again.
  const fit = page.getByRole("button", { name: "Fit to view" });
  await untilPainted(() => fit.evaluate((button) => button.click()), ".node");
  const { x, y, width, height } = await page.locator(".node").nth(7).boundingBox();
  const hover = await untilPainted(() => page.mouse.move(x + width / 2, y + height / 2), ".edges.faded");
  await page.close();
  return { opening, hover };
}

function tell(what, ours, rival, theirs, limit) {
  const times = `${ours.toFixed(0)} and ${theirs.toFixed(0)} ms`;
  console.log(
    `${what} takes ${(ours / theirs).toFixed(2)} times as long as ${rival} (limit: ${limit}; ${times})`,
  );
  if (ours / theirs > limit) process.exitCode = 1;
}

const server = await preview({ preview: { host: "127.0.0.1", port: 0 }, logLevel: "warn" });
const browser = await chromium.launch({ executablePath: "/usr/bin/chromium" });
const [small, large] = [[], []];
for (let round = 0; round < kRounds; ++round) {
  small.push(await measure(60, 200));
  large.push(await measure(150, 2_000));
}
await browser.close();
await server.close();

const median = (rounds, time) => rounds.map((round) => round[time]).sort((a, b) => a - b)[kRounds >> 1];
tell(
  "A graph of 150 nodes and 2,000 edges",
  median(large, "opening"),
  "one of 60 and 200",
  median(small, "opening"),
  8,
);
tell("A hover in it", median(large, "hover"), "its opening", median(large, "opening"), 0.2);
