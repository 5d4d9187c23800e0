import { test } from "vitest";
import { readFileSync } from "node:fs";
import { readWish } from "../../../../ui/chat/requests/reader";
import { loadWords, tokensOf, wordsOf } from "../../../../ui/chat/requests/words";
test("try", async () => {
  const out: string[] = [];
  let lang = "en",
    more = {};
  for (const l of readFileSync("/tmp/reader/try.txt", "utf8").split("\n").filter(Boolean)) {
    if (l.startsWith("#")) {
      lang = l.slice(1).split(" ")[0]!;
      more = JSON.parse(l.slice(1 + lang.length).trim() || "{}");
      await loadWords(lang as never);
      continue;
    }
    const r = readWish(l, { language: lang as never, folderNames: ["Projekte"], ...more });
    const { intent, isPlain, ...rest } = r;
    out.push(
      `${l}\n   ${intent}${isPlain ? "" : " ~"} ${JSON.stringify(rest)
        .replace(/"(\w+)":false,?/g, "")
        .replace(/"/g, "")}`,
    );
    if (process.env.TOKENS)
      out.push(
        "   " +
          tokensOf(l, [wordsOf(lang as never)], ["Projekte"])
            .map((t) => `[${t.text}|${[...t.parts]}${t.name ?? ""}]`)
            .join(" "),
      );
  }
  console.log(out.join("\n"));
});
