import { expect, test } from "vitest";
import { titleFor } from "../../../../ui/chat/engine/titles";

test.each([
  ["What can you do?", "What can you do?"],
  [" Suche Duplikate\n in „Dokumente“", "Suche Duplikate in „Dokumente“"],
  ["undo what you did to the photos, but keep the rest", "undo what you did to the photos, but…"],
  [
    "请把我的下载文件夹里的所有发票按照客户和年份整理到不同的文件夹里然后把其余的文件留在原处",
    "请把我的下载文件夹里的所有发票按照客户和年份整理到不同的文件夹里然后把其余的文件…",
  ],
])("a conversation that begins with %j is called %j", (text, title) => {
  expect(titleFor(text)).toBe(title);
});
