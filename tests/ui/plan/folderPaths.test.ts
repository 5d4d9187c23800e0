import { expect, test } from "vitest";
import { placedFolder } from "../../../ui/plan/folderPaths";
import { cases } from "../cases";

test.each(cases<{ root: string; target: string; is: string }>("folder_paths", "sanitize_target_folder"))(
  "$target in $root is $is",
  ({ root, target, is }) => expect(placedFolder(root, target)).toBe(is),
);
