import { expect, test } from "vitest";
import type { Move } from "../../../../../ui/chat/plans/moves/checkMoves";
import { leaveHeldFolders } from "../../../../../ui/chat/plans/moves/heldFolders";
import { startCore } from "../../../core";
import { space } from "../../../spaces/space";

test("a Space stays where it is, and so does a folder that holds one", async () => {
  startCore({ get_spaces: () => ["/in/Scans", "/in/Work/Bills"].map((folderPath) => space({ folderPath })) });
  const moves = ["Scans", "Work", "Scan"].map(
    (name) => ({ name, path: `/in/${name}`, kind: "folder" }) as Move,
  );
  const { free, texts } = await leaveHeldFolders(moves);
  expect(free.map(({ name }) => name)).toEqual(["Scan"]);
  expect(texts).toEqual([expect.stringContaining("“Scans”"), expect.stringContaining("“Work”")]);
});
