import { expect, test } from "vitest";
import { plainLines, plainText } from "../../../../ui/chat/words/plainText";

test.each([
  ["## Steps\n* one\n  + two\n1. three", "Steps\n- one\n  - two\n1. three"],
  ["| a | b |\n|---|:-:|\n| c | |\n| d | e |\n\nAfter a | b", "a · b\nc\nd · e\n\nAfter a | b"],
  ["a | b\n--- | ---\nc | d\nAfter", "a · b\nc · d\nAfter"],
  ["| [[navigate:/sort|Sort]] | **b** |", "[[navigate:/sort|Sort]] · **b**"],
  ["Open [[navigate:/sort|Sort]] #1, a - b, 2 * 3", "Open [[navigate:/sort|Sort]] #1, a - b, 2 * 3"],
  ["> See `~/Bills` and *all* of **it**\n\n---\n```sh\nls\n```", "See ~/Bills and all of **it**\n\nls"],
  [
    "[Sort](/sort), [Help](https://a.example/b_c_d)",
    "[[navigate:/sort|Sort]], [[external:https://a.example/b_c_d|Help]]",
  ],
])("%j has no marks but for links and bold text", (markdown, text) => {
  expect(plainLines(markdown)).toBe(text);
});

test("the home chat shows no marks but links to Quorva's pages", () => {
  const answer =
    "# Go\n| [[navigate:/sort|Sort]] | **b** |\n|-|-|\n\n* `x` in **[Settings](/settings#general)**";
  expect(plainText(answer)).toBe("Go\n[Sort](/sort) · b\n\n- x in [Settings](/settings#general)");
});

test("a long answer made of marks takes no time", () => {
  for (const mark of ["|", "-|", "| -", "#", "* ", "[[|", "|[[", "[a](", "- ", "`", "_a "])
    plainText(mark.repeat(50_000));
});
