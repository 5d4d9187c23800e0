// Folders as people have them, seen through the commands that pages look at them with.
import { execFileSync } from "node:child_process";
import { mkdirSync, symlinkSync, truncateSync, utimesSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { makeHome, startQuorva } from "./quorva";

test("a folder of odd files is counted, listed and looked into", async () => {
  const home = makeHome();
  const folder = `${home}/in`;
  mkdirSync(`${folder}/tmp files`, { recursive: true });
  mkdirSync(`${folder}/Letters/2024`, { recursive: true });
  for (const [name, changed] of [
    ['a "quoted"\nname.TXT', 3],
    ["Letters/b.md", 2],
    ["Letters/2024/c.txt", 1],
    [".hidden.txt", 5],
    ["tmp files/d.txt", 4],
  ] as const) {
    writeFileSync(`${folder}/${name}`, name);
    utimesSync(`${folder}/${name}`, changed, changed);
  }
  symlinkSync("/", `${folder}/everything`);
  execFileSync("mkfifo", [`${folder}/pipe.jpg`]); // Whoever opens it waits for ever.
  writeFileSync(`${folder}/Letters/cloud.pdf`, "");
  truncateSync(`${folder}/Letters/cloud.pdf`, 1000);

  const quorva = await startQuorva(home);
  const options = { path: folder, maxDepth: 2, excludePatterns: ["tmp"], includeHidden: true, fileCap: 2 };
  expect(await quorva.call("count_files_fast", { ...options, scanMode: "aiLocal" })).toEqual({
    total: 4,
    cap: 2,
    exceeds_cap: true,
    walk_errors: { count: 0, samples: [] },
  });
  const newest = await quorva.call("get_files_for_sorting", {
    ...options,
    excludePatterns: null,
    includeHidden: false,
    sortBy: "mtime_desc",
  });
  expect(newest.files.map((file) => file.name)).toEqual(["cloud.pdf", "d.txt"]);
  expect(newest).toMatchObject({ total_scanned: 4, truncated: true, cap: 2 });

  const file = `${folder}/a "quoted"\nname.TXT`;
  expect(await quorva.call("get_file_metadata", { path: file })).toMatchObject({
    path: file,
    extension: ".TXT",
    modifiedAt: "3",
    contentPreview: 'a "quoted"\nname.TXT',
  });
  expect(await quorva.call("get_file_content", { path: file, maxBytes: 3 })).toBe('a "');
  expect(await quorva.call("extract_text_for_classification", { path: file, maxChars: 1 })).toBe("a");
  expect(await quorva.call("extract_exif_data", { path: `${folder}/pipe.jpg` })).toHaveProperty(
    "camera_make",
    null,
  );

  const tree = { path: folder, maxDepth: 2, maxEntries: 9 };
  expect(await quorva.call("list_folder_tree", tree)).toEqual(["Letters", "Letters/2024", "tmp files"]);
  expect(await quorva.call("browse_directory", { path: folder })).toHaveLength(5);
  expect(await quorva.call("check_cloud_storage", { path: `${folder}/Letters` })).toMatchObject({
    totalFiles: 2,
    cloudOnlyFiles: ["cloud.pdf"],
  });
  expect(await quorva.call("get_file_content_signals", { paths: [file] })).toEqual([
    {
      path: file,
      summary: null,
      hasContent: false,
      readiness: "metadata",
      readinessReason: "analysis_disabled",
    },
  ]);
  await expect(quorva.call("count_files_fast", { path: home })).rejects.toMatch(
    /^Refusing to organize .* home folder/,
  );
});
