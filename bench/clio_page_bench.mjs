// The review in Clio's drawer: script time from the matcher's last reply to the painted picture.
import { chromium } from "playwright-core";
import { openPage, report, timeScript } from "./pages.mjs";

const kRounds = 5;

// Runs in the page: the core and the service have a firm that is connected.
function connectClio() {
  const matter = { id: "57", display_number: "00057-Smith", client_name: "Ann Smith" };
  const matchOf = ({ path }, place) => ({
    file_path: path,
    matches: [{ matter_id: matter.id, matter, rationale: "The client is named." }],
    ...(place % 10
      ? { top_confidence: 0.9, default_action: "upload" }
      : { top_confidence: 0.5, default_action: "skip" }),
  });
  const { quorva } = window.webkit.messageHandlers;
  const { postMessage } = quorva;
  quorva.postMessage = ({ id, command, args }) => {
    if (command !== "clio_match_matters") return postMessage({ id, command, args });
    const { files } = JSON.parse(args);
    setTimeout(() => {
      if (files.at(-1).file_id === window.lastFile) performance.mark("last reply");
      window.quorvaReceive(JSON.stringify([{ id, result: { results: files.map(matchOf), stats: {} } }]));
    });
  };
  const clio = {
    slug: "clio",
    provider_slug: "clio",
    display_name: "Clio",
    categories: [],
    status: "active",
  };
  window.fetch = async (address) => Response.json({ results: address.includes("requests") ? [] : [clio] });
}

async function openReview(browser, count) {
  const { page } = await openPage(browser, "/history", count);
  await page.evaluate(connectClio);
  await page.evaluate((last) => (window.lastFile = last), `f${count - 1}`);
  await page.getByRole("button", { name: "Advanced" }).click();
  await page.getByRole("link", { name: "Integrations" }).click();
  for (const name of ["Sort to Clio", "Choose folder…", "Build preview"])
    await page.getByRole("button", { name }).click();
  const match = page.getByRole("button", { name: "Match on filenames only" });
  await match.waitFor();
  const review = async () => {
    await match.click();
    await page.getByText("near matches").first().waitFor();
  };
  return timeScript(page, review, "last reply", "quorva:clio-matched").finally(() => page.close());
}

const browser = await chromium.launch({ executablePath: "/usr/bin/chromium" });
await openReview(browser, 50); // Whoever is first pays for the start.
const times = { 50: [], 5_000: [] };
for (let round = 0; round < kRounds; ++round) {
  for (const count of [50, 5_000]) times[count].push(await openReview(browser, count));
}
await browser.close();
report("Clio's review, 5,000 rows against 50", times[5_000], times[50], 3);
