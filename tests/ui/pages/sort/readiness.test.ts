import { expect, test } from "vitest";
import type { IngestDirectoryResult, SaidPhrase } from "../../../../ui/generated/commands";
import { analysisMessage } from "../../../../ui/pages/sort/logic/readiness";

const folder = { hasReadFiles: true, hasUnseenSubfolders: false };
const run: IngestDirectoryResult = {
  totalFiles: 3,
  processed: 3,
  entitiesFound: 0,
  relationshipsFound: 0,
  errors: ["reworded", "reworded, too"],
  remaining: 0,
  stoppedEarly: false,
};

test("a missing model is known by its phrase, and a file's failure is said by its own", () => {
  const errorPhrases: SaidPhrase[] = [
    { code: "llm.no_model", facts: {} },
    { code: "reading.failed", facts: { file: "a.docx", cause: { code: "documents.damaged", facts: {} } } },
  ];
  expect(analysisMessage({ ...run, errorPhrases }, folder)).toEqual({
    lines: [
      expect.any(String),
      "1 file could not be analyzed. a.docx: The file is damaged, or is not what its name says.",
    ],
    needsModel: true,
    isError: true,
  });
});
