// Papers that somebody half remembers come first, also when a model makes a mess of the query. What is typed is made by
// rule from a seed; SEED=7 chooses others. The benchmark tries some hundreds, beside a rival.
import { expect, test } from "vitest";
import { kLeast, kLeastOfRule, queriesFrom, writePapers } from "../../bench/remembered/papers.mjs";
import { startModelServer } from "./modelServer";
import { makeHome, startQuorva } from "./quorva";

test("what people half remember comes first, with a sloppy model and without one", async () => {
  const home = makeHome();
  const models = await startModelServer();
  const quorva = await startQuorva(home, { endpoints: models.endpoints });
  const papers = writePapers(`${home}/papers`);
  for (const key of ["tos_accepted", "content_analysis_enabled"])
    await quorva.call("save_setting", { key, value: "true" });
  const read = () => quorva.call("ingest_directory", { directory: `${home}/papers`, deviceId: "d" });
  while ((await read()).remaining);
  await quorva.call("save_llm_settings", { request: { strategy: "ollama" } });

  const queries = queriesFrom(papers, Number(process.env["SEED"] ?? 1), 64);
  const missed: typeof queries = [];
  for (const asked of queries) {
    await models.play([{ text: asked.reply, always: true }]);
    const { query, isForModel } = asked;
    const found: { filePath: string }[][] = [
      (await quorva.call("smart_search_explained", { query })).results,
    ];
    if (!isForModel) found.push(await quorva.call("typeahead_search", { query }));
    if (found.some((hits) => hits[0]?.filePath !== `${home}/papers/${asked.path}`)) missed.push(asked);
  }
  expect(missed.length, JSON.stringify(missed, null, 1)).toBeLessThanOrEqual((1 - kLeast) * queries.length);
  for (const rule of new Set(queries.map(({ rule }) => rule))) {
    const ofRule = (list: typeof queries) => list.filter((query) => query.rule === rule).length;
    expect(ofRule(missed), rule).toBeLessThanOrEqual((1 - kLeastOfRule) * ofRule(queries));
  }
});
