import { fireEvent, render, screen, waitFor, within } from "@testing-library/svelte";
import { beforeAll, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { wantsNewNames } from "../../../../ui/chat/requests/reader";
import { toast } from "../../../../ui/components/toast.svelte";
import { Review } from "../../../../ui/pages/sort/state/review.svelte";
import SortPage from "../../../../ui/pages/sort/SortPage.svelte";
import { kDefaultPrompt } from "../../../../ui/pages/sort/logic/quickPrompts";
import { ai, chooseAiMode, takeChosenAiMode } from "../../../../ui/state/ai.svelte";
import { setSignedIn } from "../../../../ui/account/account.svelte";
import { loadTeamPolicy } from "../../../../ui/account/teamPolicy.svelte";
import { goBack, navigate, route } from "../../../../ui/state/router.svelte";
import { loseAnswer, refuse, startCore } from "../../core";
import { click } from "../../click";

Element.prototype.scrollIntoView = () => {};

const folder = "/home/ann/Downloads";
const files = ["a.txt", "b.txt", "old/a.txt"].map((path) => ({
  name: path.split("/").at(-1),
  path: `${folder}/${path}`,
}));
const noErrors = { count: 0, samples: [] };

const core = {
  "plugin:path|resolve_directory": () => "/home/ann",
  get_llm_settings: () => ({ strategy: "ollama" }),
  count_files_fast: () => ({ total: 3, walk_errors: noErrors }),
  get_files_for_sorting: () => ({ files, walk_errors: noErrors }),
  analyze_prompt: () => ({}),
  preview_sort: ({ files }: { files: { name: string; path: string }[] }) => ({
    newFolders: ["A"],
    sortingPlan: files.map(({ name, path }) => ({ file: name, sourcePath: path, targetFolder: "A" })),
  }),
  preflight_sort_backup: () => ({ willBackUp: true }),
};

// The first wish that is read so takes a busy computer seconds: the words of all languages are loaded for it.
beforeAll(() => wantsNewNames("By topic", "Downloads"));

// Each test is somebody else's, and begins with their folder.
beforeEach(() => {
  setSignedIn({ token: "t", refreshToken: "r", email: `${crypto.randomUUID()}@example.com` });
  navigate(`/sort?folder=${folder}`);
});

// What a button says beside its name may follow it.
const button = (name: string) => screen.findByRole("button", { name: (all) => all.startsWith(name) });
const press = async (name: string) => click(await button(name));
const flip = async (name: string) => fireEvent.click(await screen.findByRole("switch", { name }));

test("a folder is opened where it is dropped, not when it only passes by", async () => {
  navigate("/sort");
  const { send, calls } = startCore(core);
  render(SortPage);
  const zone = await button("Drop a folder here");
  // Answers whether the web view may do as it likes.
  const drag = (type: string, ...types: string[]) =>
    fireEvent(
      zone,
      Object.assign(new Event(type, { bubbles: true, cancelable: true }), {
        dataTransfer: { types, getData: () => "" },
      }),
    );

  await drag("dragenter", "text/uri-list");
  send("paths-dragged", { paths: ["/home/ann/Passing by"] });
  await drag("dragleave", "text/uri-list");
  expect(await drag("drop", "text/plain")).toBe(true); // Words, for the prompt.

  await drag("dragenter", "text/uri-list");
  send("paths-dragged", { paths: [folder] });
  await drag("dragenter", "text/uri-list"); // From the edge of the zone to the words in it.
  await drag("dragleave", "text/uri-list");
  expect(await drag("drop", "text/uri-list")).toBe(false);
  await screen.findByText("Downloads");
  const looks = calls.filter(({ command }) => command === "get_files_for_sorting");
  expect(looks.map(({ args }) => (args as { path: string }).path)).toEqual([folder]);
});

test.each([
  ["a link", () => navigate("/sort")],
  ["the way back", goBack],
])(
  "whoever comes to their review again by %s can go on, and what it shows is applied",
  async (_, comeAgain) => {
    const { calls } = startCore({ ...core, apply_sort: () => new Promise(() => {}) });
    const { unmount } = render(SortPage);
    await press("Preview changes");
    await screen.findByText("3 of 3 files will be moved");
    unmount();

    navigate("/settings");
    comeAgain();
    await waitFor(() => expect(route.path).toBe("/sort"));
    render(SortPage);
    await fireEvent.click(await screen.findByText("b.txt"));
    await screen.findByText(/^2 of 3 files will be moved/);
    await press("Apply Changes");
    await waitFor(() => expect(calls.at(-1)!.command).toBe("apply_sort"));
    const sent = JSON.stringify(calls.at(-1)!.args);
    expect(files.map(({ path }) => sent.includes(path))).toEqual([true, false, true]);
  },
);

test("the plan stands behind its options, and is out of date as long as one differs", async () => {
  startCore(core);
  render(SortPage);
  await press("Preview changes");
  await fireEvent.click(await screen.findByText("b.txt"));
  await press("Edit sort options");
  await fireEvent.keyDown(await screen.findByRole("dialog"), { key: "Escape" });
  await screen.findByText(/^2 of 3 files will be moved/);

  for (const [tab, option] of [
    ["Rename & cleanup", "Rename files"],
    ["Files & scope", "Include subfolders"],
  ] as const) {
    await press("Edit sort options");
    await fireEvent.click(await screen.findByRole("tab", { name: tab }));
    await flip(option);
    await press("Done");
    await screen.findByText(/^2 of 3 files will be moved/);
    await screen.findByText(/^You have changed the options/);
    await press("Edit sort options");
    await fireEvent.click(await screen.findByRole("tab", { name: tab }));
    await flip(option);
    await press("Done");
    await waitFor(() => expect(screen.queryByText(/^You have changed the options/)).toBeNull());
  }

  await press("Edit sort options");
  await fireEvent.click(await screen.findByRole("tab", { name: "Rename & cleanup" }));
  await flip("Rename files");
  await press("Done");
  await press("Make a new plan");
  await screen.findByText(/^3 of 3 files will be moved/);
  expect(screen.queryByText(/^You have changed the options/)).toBeNull();
});

test("a finished plan is not dropped by one click", async () => {
  startCore(core);
  render(SortPage);
  await press("Preview changes");
  const change = () => screen.findByRole("button", { name: "Change" });
  await click(await change());
  await press("Keep it");
  await fireEvent.click(await screen.findByText("b.txt"));
  await press("Include subfolders");
  await press("Keep it");
  await screen.findByText(/^2 of 3 files will be moved/);
  await click(await change());
  await press("Drop the plan");
  await button("Drop a folder here");
});

test("another folder is sorted by the same wish", async () => {
  startCore(core);
  render(SortPage);
  await fireEvent.input(await screen.findByRole("textbox"), { target: { value: "By year" } });
  await press("Change");
  await button("Drop a folder here");
  expect(screen.getByRole("textbox")).toHaveProperty("value", "By year");
});

test("under a question its answers are the only way on, until the wish is another one", async () => {
  const reply = { shouldSuggest: true, suggestedPrompt: "By client", reason: "Clearer" };
  startCore({ ...core, analyze_prompt: () => reply, validate_sort_prompt: () => ({ valid: true }) });
  render(SortPage);
  await fireEvent.input(await screen.findByRole("textbox"), { target: { value: "tidy" } });
  await press("Preview changes");
  await button("Use Suggestion");
  expect(screen.queryByRole("button", { name: /^Preview changes/ })).toBeNull();
  await fireEvent.input(screen.getByRole("textbox"), { target: { value: "tidy by year" } });
  await button("Preview changes");
  expect(screen.queryByRole("button", { name: "Use Suggestion" })).toBeNull();
});

test("the folders that exist are the only ones, at any depth", async () => {
  const { calls } = startCore({ ...core, list_folder_tree: () => ["Clients", "Clients/Weber"] });
  render(SortPage);
  await press("Destination folders");
  await fireEvent.click(await screen.findByRole("radio", { name: /^Use existing folders/ }));
  await press("Done");
  await press("Preview changes");
  await button("Apply Changes");
  expect(calls.find(({ command }) => command === "preview_sort")?.args).toMatchObject({
    allowedFolders: ["Clients", "Clients/Weber"],
    strictSubfolderMatch: true,
  });
});

test("whoever wants only existing folders gets no new ones where there are none", async () => {
  const { calls } = startCore({ ...core, list_folder_tree: () => [] });
  render(SortPage);
  await press("Destination folders");
  await fireEvent.click(await screen.findByRole("radio", { name: /^Use existing folders/ }));
  await press("Done");
  await press("Preview changes");
  await screen.findByText(/^There is no folder to sort into yet/);
  expect(calls.map(({ command }) => command)).not.toContain("preview_sort");
  await fireEvent.click(screen.getByRole("radio", { name: /^Let Quorva suggest folders/ }));
  await press("Done");
  await press("Preview changes");
  await button("Apply Changes");
});

test("what a wish needs is settled by its check: files are read, and get new names", async () => {
  const { calls } = startCore({
    ...core,
    get_setting: ({ key }: { key: string }) => (key === "content_analysis_enabled" ? "true" : null),
    get_file_content_signals: ({ paths }: { paths: string[] }) =>
      paths.map((path) => ({ path, readiness: "pending" })),
    validate_sort_prompt: () => ({ valid: true }),
    analyze_sort_settings: () => ({
      content_depth: { level: "preview", confidence: "high" },
      metadata_signals: [],
      new_names: true,
    }),
    get_or_create_device_id: () => "d1",
    prepare_files_for_sort: () => ({ attemptedPaths: files.map(({ path }) => path) }),
  });
  render(SortPage);
  await fireEvent.input(await screen.findByRole("textbox"), { target: { value: "Klarere Namen, bitte" } });
  await press("Preview changes");
  await button("Apply Changes");
  const argsOf = (name: string) => calls.find(({ command }) => command === name)?.args;
  expect(argsOf("analyze_sort_settings")).toMatchObject({
    choices: { language: "English", sortedFolder: folder, mayRead: true, unread: 3 },
  });
  expect(argsOf("prepare_files_for_sort")).toBeDefined();
  expect(argsOf("preview_sort")).toMatchObject({ renameFiles: true });

  // After a new look, other files may lie there under the same names.
  await press("Include subfolders");
  await waitFor(() =>
    expect(calls.filter(({ command }) => command === "prepare_files_for_sort")).toHaveLength(2),
  );
});

test.each([
  ["Each file by the topic of its name", null],
  ["By topic, with clearer names", true],
])(
  "where the check doesn't say, %j tells by itself whether files get new names",
  async (wish, renameFiles) => {
    const { calls } = startCore({
      ...core,
      validate_sort_prompt: () => ({ valid: true }),
      analyze_sort_settings: () => ({
        content_depth: { level: "none" },
        metadata_signals: [],
        new_names: null,
      }),
      get_or_create_device_id: () => "d1",
      prepare_files_for_sort: () => ({ attemptedPaths: [] }),
    });
    render(SortPage);
    await fireEvent.input(await screen.findByRole("textbox"), { target: { value: wish } });
    await press("Preview changes");
    await button("Apply Changes");
    expect(calls.find(({ command }) => command === "preview_sort")!.args).toMatchObject({ renameFiles });
  },
);

test("a wish for new names holds for that wish alone", async () => {
  const { calls } = startCore({
    ...core,
    select_directory: () => folder,
    validate_sort_prompt: () => ({ valid: true }),
    analyze_sort_settings: ({ userPrompt }: { userPrompt: string }) => ({
      content_depth: { level: "none" },
      metadata_signals: [],
      new_names: userPrompt.includes("clearer"),
    }),
    get_or_create_device_id: () => "d1",
    prepare_files_for_sort: () => ({ attemptedPaths: [] }),
  });
  render(SortPage);
  const renames = () =>
    calls.flatMap(({ command, args }) =>
      command === "preview_sort" ? [Boolean((args as Record<string, unknown>)["renameFiles"])] : [],
    );
  for (const [wish, then] of [
    ["Give them clearer names", [true]],
    ["One folder for each customer", [true, false]],
  ] as const) {
    await fireEvent.input(await screen.findByRole("textbox"), { target: { value: wish } });
    await press("Preview changes");
    await button("Apply Changes");
    expect(renames()).toEqual(then);
    if (then.length > 1) continue;
    await click(await screen.findByRole("button", { name: "Change" }));
    await press("Drop the plan");
    await press("Drop a folder here");
  }
});

test("where files may not be read, a plan by names stands if one of two checks finds these enough", async () => {
  const { calls } = startCore({
    ...core,
    validate_sort_prompt: () => ({ valid: false, category: "needs_content", reason: "Who has paid?" }),
    analyze_sort_settings: () => ({
      content_depth: { level: "none", confidence: "medium" },
      metadata_signals: [],
      new_names: false,
    }),
  });
  render(SortPage);
  await fireEvent.input(await screen.findByRole("textbox"), { target: { value: "Unpaid ones into Review" } });
  await press("Preview changes");
  await button("Apply Changes");
  expect(calls.find(({ command }) => command === "preview_sort")!.args).toMatchObject({
    files: files.map(() => ({ contentRequired: false })),
  });
});

test("where files may not be read, a model that is unsure keeps no plan by names back", async () => {
  const { calls } = startCore({
    ...core,
    get_file_content_signals: ({ paths }: { paths: string[] }) =>
      paths.map((path) => ({ path, readiness: "pending" })),
    validate_sort_prompt: () => ({ valid: true }),
    analyze_sort_settings: () => ({
      content_depth: { level: "preview", confidence: "low" },
      metadata_signals: [],
    }),
    get_or_create_device_id: () => "d1",
  });
  render(SortPage);
  await fireEvent.input(await screen.findByRole("textbox"), { target: { value: "The same way as before" } });
  await press("Preview changes");
  await screen.findByText("3 of 3 files will be moved");
  const planned = calls.find(({ command }) => command === "preview_sort")!.args;
  expect(planned).toMatchObject({ files: [{ contentRequired: false }, {}, {}] });
});

test("a wish about one subfolder has only its files read and planned", async () => {
  const { calls } = startCore({
    ...core,
    get_setting: ({ key }: { key: string }) => (key === "content_analysis_enabled" ? "true" : null),
    get_file_content_signals: ({ paths }: { paths: string[] }) =>
      paths.map((path) => ({ path, readiness: "pending" })),
    validate_sort_prompt: () => ({ valid: true }),
    analyze_sort_settings: () => ({
      content_depth: { level: "preview", confidence: "high" },
      metadata_signals: [],
      scope: { kind: "scoped_subset", from: ["old"], to: [], copies_to: null },
    }),
    get_or_create_device_id: () => "d1",
    prepare_files_for_sort: ({ paths }: { paths: string[] }) => ({ attemptedPaths: paths }),
  });
  render(SortPage);
  await fireEvent.input(await screen.findByRole("textbox"), { target: { value: "Was in old liegt" } });
  await press("Preview changes");
  await screen.findByText(/^1 of 3 files will be moved/);
  const argsOf = (name: string) => calls.find(({ command }) => command === name)?.args;
  expect(argsOf("prepare_files_for_sort")).toMatchObject({ paths: [files[2]!.path] });
  expect(argsOf("preview_sort")).toMatchObject({ scoped: true, files: [{ path: files[2]!.path }] });
});

test.each(["true", null])(
  "without a wish, files are read where they may be (%s), and names do for the rest",
  async (isOn) => {
    const { calls } = startCore({
      ...core,
      get_setting: ({ key }: { key: string }) => (key === "content_analysis_enabled" ? isOn : null),
      get_file_content_signals: ({ paths }: { paths: string[] }) =>
        paths.map((path) => ({ path, readiness: "pending" })),
      get_or_create_device_id: () => "d1",
      prepare_files_for_sort: ({ paths }: { paths: string[] }) => ({ attemptedPaths: paths }),
    });
    render(SortPage);
    await press("Preview changes");
    await screen.findByText("3 of 3 files will be moved");
    expect(calls.some(({ command }) => command === "prepare_files_for_sort")).toBe(isOn !== null);
    const planned = calls.find(({ command }) => command === "preview_sort")!.args;
    const flags = { contentRequired: isOn !== null, allowFilenameOnly: isOn !== null };
    expect(planned).toMatchObject({ files: [flags, flags, flags] });
  },
);

test("copies for which the wish names a folder are planned like other files", async () => {
  const { calls } = startCore({
    ...core,
    validate_sort_prompt: () => ({ valid: true }),
    analyze_sort_settings: () => ({
      content_depth: {},
      metadata_signals: [],
      scope: { kind: "open_ended", from: [], to: ["Doppelt"], copies_to: "Doppelt" },
    }),
    scan_duplicates: () => ({
      scanId: "1",
      groups: [
        {
          id: 1,
          size: 1,
          keeperIndex: 0,
          files: [files[0], files[2]].map((file) => ({
            ...file,
            relPath: file!.path.slice(folder.length + 1),
          })),
        },
      ],
      duplicateFiles: 1,
    }),
  });
  render(SortPage);
  await fireEvent.input(await screen.findByRole("textbox"), { target: { value: "Doppelte nach Doppelt" } });
  await press("Preview changes");
  await screen.findByText("3 of 3 files will be moved");
  const planned = calls.find(({ command }) => command === "preview_sort")!.args;
  expect(planned).toMatchObject({ files: [{}, {}, { copyOf: "a.txt" }], withoutCopies: null });
  await click(screen.getAllByRole("tab")[1]!);
  await screen.findByText("Exact copies go to “Doppelt”");
});

test("a folder that has all its files in subfolders is opened with these", async () => {
  startCore({
    ...core,
    list_top_level_subdirs: () => ["old"],
    get_files_for_sorting: ({ maxDepth }: { maxDepth: number }) => ({
      files: maxDepth > 1 ? files.slice(2) : [],
      walk_errors: noErrors,
    }),
  });
  render(SortPage);
  await screen.findByText(/^1 file/);
  expect(screen.queryByText(/^No files found/)).toBeNull();
  expect((await button("Include subfolders")).getAttribute("aria-pressed")).toBe("true");
});

test("a plan that leaves files whose names don't tell enough offers to read them", async () => {
  startCore({
    ...core,
    preview_sort: () => ({
      newFolders: [],
      sortingPlan: [],
      leftInPlace: files.map(({ name, path }) => ({
        file: name,
        sourcePath: path,
        reasonPhrase: { code: "sort.name_is_unclear", facts: {} },
      })),
    }),
    list_folder_tree: () => ["old"],
  });
  render(SortPage);
  await press("Preview changes");
  await screen.findByText("3 files stay put because their names don't tell what they are.");
  await button("Read contents and retry");
  expect(screen.queryByText(/turn on "Include subfolders"/)).toBeNull();
});

test("a plan tells of unfinished downloads, and which folders are new", async () => {
  startCore({
    ...core,
    get_files_for_sorting: () => ({ files, walk_errors: noErrors, unfinished: 2 }),
    list_folder_tree: () => ["old"],
  });
  render(SortPage);
  await press("Preview changes");
  await screen.findByText("2 unfinished downloads (.part, .crdownload, .tmp) are left alone.");
  const folder = (await screen.findAllByRole("treeitem"))[0]!;
  await waitFor(() => expect(folder.textContent).toMatch(/A\s*new/));
});

test("whoever doesn't wait for one check waits for none", async () => {
  vi.useFakeTimers({ shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers());
  const never = () => new Promise(() => {});
  const { calls } = startCore({
    ...core,
    validate_sort_prompt: never,
    analyze_prompt: never,
    analyze_sort_settings: never,
  });
  render(SortPage);
  await fireEvent.input(await screen.findByRole("textbox"), { target: { value: "Only the invoices" } });
  await press("Preview changes");
  await waitFor(() => expect(calls.at(-1)!.command).toBe("validate_sort_prompt"));
  screen.getByText("Checking your instructions...");
  vi.advanceTimersByTime(60_000);
  await press("Go on without checks");
  await button("Apply Changes");
});

test("what belongs into a folder beside this one goes there in a sort of both, or by a rule", async () => {
  const inbox = "/home/ann/Work/Inbox";
  navigate(`/sort?folder=${inbox}`);
  const { calls } = startCore({
    ...core,
    get_files_for_sorting: () => ({
      files: [{ name: "a.txt", path: `${inbox}/a.txt` }],
      walk_errors: noErrors,
    }),
    list_top_level_subdirs: ({ path }: { path: string }) =>
      path === "/home/ann/Work" ? ["Archive", "Inbox"] : [],
    validate_sort_prompt: ({ choices }: { choices: { sortedFolder: string } }) =>
      choices.sortedFolder === inbox
        ? { valid: false, category: "outside", reason: "The archive lies elsewhere." }
        : { valid: true },
  });
  render(SortPage);
  const field = await screen.findByLabelText("How should these files be organized?");
  await fireEvent.input(field, { target: { value: "File these into the archive" } });
  await press("Preview changes");
  await screen.findByText("The archive lies elsewhere.");
  expect(screen.queryByRole("button", { name: "Sort Anyway" })).toBeNull();
  expect(screen.getByRole("link", { name: "Create a rule" }).getAttribute("href")).toMatch(
    /prompt=File%20these.*folder=.*Inbox/,
  );
  await press("Sort within “Work”");
  await screen.findByText("1 of 1 files will be moved");
  expect(screen.queryByText(/left empty/)).toBeNull(); // The next letters come into this folder.
  const asked = calls.find(({ command }) => command === "preview_sort")!.args;
  expect(asked).toMatchObject({ basePath: "/home/ann/Work", files: [{ name: "a.txt" }] });
});

test("a wish about files in subfolders can take these in", async () => {
  const { calls } = startCore({
    ...core,
    list_top_level_subdirs: () => ["old"],
    validate_sort_prompt: () => ({ valid: true }),
    analyze_sort_settings: () => ({ content_depth: {}, metadata_signals: [], in_subfolders: true }),
  });
  render(SortPage);
  await fireEvent.input(await screen.findByRole("textbox"), { target: { value: "What is in old, by year" } });
  await press("Preview changes");
  await screen.findByText(/^Perhaps you also mean files in subfolders/);
  await press("Include subfolders");
  await button("Apply Changes");
  const depths = calls.filter(({ command }) => command === "get_files_for_sorting").map(({ args }) => args);
  expect(depths).toMatchObject([{ maxDepth: 1 }, { maxDepth: expect.toSatisfy((depth) => depth > 1) }]);
});

test("folders that will be empty go with the sort if they shall, or with a merge, without another plan", async () => {
  const folders = [`${folder}/new`, `${folder}/old`];
  const cluster = {
    folders,
    fileCounts: [2, 1],
    sampleNames: [],
    suggestedCanonical: "new",
    canonicalIndex: 0,
  };
  const { calls } = startCore({ ...core, preview_folder_consolidations: () => ({ clusters: [cluster] }) });
  render(SortPage);
  await press("Preview changes");
  await screen.findByText(/^One of your folders will be left empty: old\./);
  await click(await screen.findByRole("checkbox", { name: /^Remove it, too/ }));
  await press("Apply Changes");
  const applied = () => calls.find(({ command }) => command === "apply_sort");
  await waitFor(() => expect(applied()?.args).toMatchObject({ emptiedFolders: ["old"] }));

  await click((await screen.findAllByRole("tab"))[2]!);
  await screen.findByText("Folder merging is off");
  await press("Merge similar folders");
  await screen.findByText("Merge into:");
  expect(calls.filter(({ command }) => command === "preview_sort")).toHaveLength(1);
  await click(screen.getAllByRole("tab")[0]!);
  expect(screen.queryByText(/will be left empty/)).toBeNull();
});

test("a wish that leaves folders behind has them removed, unless the person unticks that", async () => {
  startCore({
    ...core,
    validate_sort_prompt: () => ({ valid: true }),
    analyze_sort_settings: () => ({ content_depth: {}, metadata_signals: [], remove_emptied: true }),
  });
  render(SortPage);
  await fireEvent.input(await screen.findByRole("textbox"), { target: { value: "Keine Unterordner mehr" } });
  await press("Preview changes");
  const box = await screen.findByRole<HTMLInputElement>("checkbox", { name: /^Remove it, too/ });
  expect(box.checked).toBe(true);
});

test("a folder into which the plan puts files isn't merged away", async () => {
  const folders = [`${folder}/Letters`, `${folder}/letter`];
  const cluster = { folders, fileCounts: [2, 1], sampleNames: [], suggestedCanonical: "", canonicalIndex: 1 };
  const sortingPlan = files.map(({ name, path }) => ({
    file: name!,
    sourcePath: path,
    targetFolder: "Letters",
  }));
  startCore({
    ...core,
    preview_sort: () => ({ newFolders: [], sortingPlan }),
    preview_folder_consolidations: () => ({ clusters: [cluster] }),
  });
  const review = new Review();
  await review.findMerges(folder);
  expect(review.merges!.clusters).toHaveLength(1);
  expect(review.removesEmptied).toBe(true); // Nor are empty ones left beside what was merged.
  review.open({ ...review.plan, folder, rows: sortingPlan, leftOut: new Set() });
  await review.findMerges(folder);
  expect(review.merges!.clusters).toEqual([]);
  review.skip(new Set(sortingPlan.map(({ sourcePath }) => sourcePath)));
  expect(review.merges!.clusters).toHaveLength(1);
});

test("new names are told as such, before and after", async () => {
  const sortingPlan = files.map(({ name, path }, place) => ({
    file: name!,
    sourcePath: path,
    targetFolder: path.includes("/old/") ? "old" : "",
    rename: `Letter ${place}.txt`,
  }));
  startCore({
    ...core,
    preview_sort: () => ({ newFolders: [], sortingPlan }),
    apply_sort: () => ({ movedFiles: 3, renamedFiles: 3, failedFiles: 0, skippedFiles: 0 }),
  });
  render(SortPage);
  await press("Rename & cleanup");
  await flip("Rename files");
  await press("Done");
  await press("Preview changes");
  await screen.findByText("3 of 3 files will get new names");
  await press("Apply Changes");
  await screen.findByText("3 files got new names");
  expect(screen.queryByText(/moved/)).toBeNull();
});

const ollamaIsAway = () => refuse("Reworded.", "llm.no_server", { server: "Ollama" });

test("a retry that finds the server still down says that it has looked", async () => {
  startCore({
    ...core,
    preview_sort: ollamaIsAway,
    check_ollama_status: () => ({ running: false }),
  });
  render(SortPage);
  await press("Preview changes");
  await press("Check Ollama & retry");
  await screen.findByText(/still not reachable/);
});

test.each([
  ["their team has locked it", ["ai_strategy"], false],
  ["Quorva Cloud has no model, either", [], true],
])("whose provider fails keeps it, and may do without a model: %s", async (_, locked, lacksModel) => {
  const cloudLacksModel = vi.spyOn(ai, "cloudLacksModel", "get").mockReturnValue(lacksModel);
  onTestFinished(async () => {
    cloudLacksModel.mockRestore();
    startCore();
    await loadTeamPolicy();
  });
  const { calls } = startCore({
    ...core,
    get_cached_policy: () => ({ locked_settings: locked }),
    preview_sort: (args: { withoutModel: boolean | null; files: never }) =>
      args.withoutModel ? core.preview_sort(args) : ollamaIsAway(),
  });
  await loadTeamPolicy();
  render(SortPage);
  await press("Preview changes");
  await button("Check Ollama & retry");
  expect(screen.queryByRole("button", { name: "Use Quorva Cloud instead" })).toBeNull();
  await press("Group by type instead");
  await screen.findByText("3 of 3 files will be moved");
  expect(calls.map(({ command }) => command)).not.toContain("save_llm_settings");

  // With another option it is planned in the same way.
  await press("Edit sort options");
  await fireEvent.click(await screen.findByRole("tab", { name: "Rename & cleanup" }));
  await flip("Rename files");
  await press("Done");
  await press("Make a new plan");
  await waitFor(() => expect(screen.queryByText(/^You have changed the options/)).toBeNull());
  await screen.findByText("3 of 3 files will be moved");
});

test("a plan that was stopped from elsewhere is no failure", async () => {
  const { calls } = startCore({ ...core, preview_sort: () => refuse("Reworded.", "task.stopped") });
  render(SortPage);
  await press("Preview changes");
  await waitFor(() => expect(calls.map(({ command }) => command)).toContain("preview_sort"));
  await button("Preview changes");
  expect(screen.queryByRole("alert")).toBeNull();
});

test("a prompt that nobody can read is not followed in silence", async () => {
  const lacksModel = vi.spyOn(ai, "lacksModel", "get").mockReturnValue(true);
  onTestFinished(() => lacksModel.mockRestore());
  const noModel = () => refuse("No language model answers on this computer.", "llm.no_model");
  const { calls } = startCore({
    ...core,
    validate_sort_prompt: noModel,
    analyze_prompt: noModel,
    analyze_sort_settings: noModel,
    preview_sort: (args: { prompt: string; files: never }) =>
      args.prompt === kDefaultPrompt ? core.preview_sort(args) : noModel(),
  });
  render(SortPage);
  await fireEvent.input(await screen.findByRole("textbox"), { target: { value: "Only the invoices" } });
  await press("Preview changes");
  await button("Group by type instead");
  expect(screen.getAllByText("No language model is set up yet.")).toHaveLength(1);
  await press("Group by type instead");
  await screen.findByText("3 of 3 files will be moved");
  expect(screen.queryByText("Only the invoices")).toBeNull();
  expect(calls.filter(({ command }) => command === "preview_sort")).toHaveLength(2);
});

test("a plan is not applied while the folder is looked at anew", async () => {
  const looks: (() => void)[] = [];
  const { calls } = startCore({
    ...core,
    get_files_for_sorting: () =>
      new Promise((resolve) => looks.push(() => resolve({ files, walk_errors: noErrors }))),
  });
  render(SortPage);
  await waitFor(() => expect(looks).toHaveLength(1));
  looks[0]!();
  await press("Preview changes");
  await fireEvent.click(await screen.findByText("b.txt"));
  await press("Include subfolders");
  await press("Drop the plan"); // The person has changed something in it.
  expect(await button("Apply Changes")).toHaveProperty("disabled", true);
  await waitFor(() => expect(looks).toHaveLength(2));
  looks[1]!();
  await screen.findByText("3 of 3 files will be moved"); // The old plan is out of date.
  expect(calls.map(({ command }) => command)).not.toContain("apply_sort");
});

test("a look into the folder that ends late brings nothing back", async () => {
  const looks: ((count: number) => void)[] = [];
  const looksAre = (count: number) => waitFor(() => expect(looks).toHaveLength(count));
  const answer = (count: number) => ({ files: files.slice(0, count), walk_errors: noErrors });
  startCore({
    ...core,
    get_files_for_sorting: () => new Promise((resolve) => looks.push((count) => resolve(answer(count)))),
  });
  render(SortPage);
  await looksAre(1);
  looks[0]!(1);
  await press("Files & scope");
  await flip("Include subfolders");
  await looksAre(2);
  await flip("Include subfolders");
  await press("Done");
  await looksAre(3);
  looks[2]!(2);
  await screen.findByText(/^2 files/);
  looks[1]!(3);
  await new Promise((resolve) => setTimeout(resolve));
  await screen.findByText(/^2 files/);

  await press("Files & scope");
  await flip("Include subfolders");
  await press("Done");
  await looksAre(4);
  await press("Change");
  looks[3]!(3);
  await new Promise((resolve) => setTimeout(resolve));
  await button("Drop a folder here");
});

test("folders that are being built wait while the options are closed", async () => {
  startCore(core);
  render(SortPage);
  await press("Destination folders");
  await press("I'll build my own");
  const name = () => screen.findByRole("textbox", { name: "Folder name" });
  await fireEvent.input(await name(), { target: { value: "Clients" } });
  await press("Close sort options");
  await press("Continue editing");
  expect(await name()).toHaveProperty("value", "Clients");
});

test("copies are set aside only as long as the person wants it, also when a plan is tried again", async () => {
  let isRunning = false;
  const { calls } = startCore({
    ...core,
    scan_duplicates: () => ({
      scanId: "1",
      groups: [{ id: 1, size: 1, keeperIndex: 0, files: [files[0], files[2]] }],
      duplicateFiles: 1,
    }),
    preview_sort: (args: never) => {
      if (!isRunning) return ollamaIsAway();
      return core.preview_sort(args);
    },
    check_ollama_status: () => ({ running: true }),
  });
  const setAside = async () => {
    await press("Rename & cleanup");
    await flip("Set aside duplicates");
    await press("Done");
  };
  render(SortPage);
  await setAside();
  await press("Preview changes");
  await screen.findByText("Ollama isn't reachable.");
  await setAside(); // Not any more.
  isRunning = true;
  await press("Check Ollama & retry");
  await screen.findByText("3 of 3 files will be moved");
  await press("Apply Changes");
  await waitFor(() => expect(calls.map(({ command }) => command)).toContain("apply_sort"));
  expect(calls.map(({ command }) => command)).not.toContain("move_duplicates");
});

test("a retry that comes late takes no plan away", async () => {
  let answer = (_: object) => {};
  let plans = 0;
  startCore({
    ...core,
    preview_sort(args: never) {
      if (++plans === 1) return ollamaIsAway();
      return core.preview_sort(args);
    },
    check_ollama_status: () => new Promise((resolve) => (answer = resolve)),
  });
  render(SortPage);
  await press("Preview changes");
  await press("Check Ollama & retry");
  await press("Preview changes");
  await button("Apply Changes");
  answer({ running: true });
  await new Promise((resolve) => setTimeout(resolve));
  expect(plans).toBe(2);
});

test("a question about the backup gives the keyboard back to where it came from", async () => {
  startCore({
    ...core,
    apply_sort: () => {
      throw { kind: "backup_failed", message: "No space left on device" };
    },
  });
  render(SortPage);
  await press("Preview changes");
  await press("Apply Changes");
  const question = await screen.findByRole("alertdialog");
  await fireEvent.click(within(question).getByRole("button", { name: "Cancel" }));
  const apply = await button("Apply Changes");
  await waitFor(() => expect(document.activeElement).toBe(apply));
});

test("who stays with a running sort has chosen no other place for models", async () => {
  startCore({ ...core, preview_sort: () => new Promise(() => {}) });
  render(SortPage);
  await press("Preview changes");
  await button("Stop");
  chooseAiMode("byok");
  navigate("/settings#ai");
  await press("Keep sorting");
  expect(takeChosenAiMode()).toBeNull();
});

test.each([
  ["has left", async (unmount: () => void) => unmount()],
  [
    "has gone back, and looks at another plan",
    async () => {
      await press("Cancel");
      await press("Preview changes");
      await button("Apply Changes");
    },
  ],
])("nothing is sorted for somebody who %s before it began", async (_, goOn) => {
  let answer = (_: object) => {};
  const { calls } = startCore({
    ...core,
    preflight_sort_backup: () => new Promise((resolve) => (answer = resolve)),
  });
  const { unmount } = render(SortPage);
  await press("Preview changes");
  await press("Apply Changes");
  await waitFor(() => expect(calls.at(-1)!.command).toBe("preflight_sort_backup"));
  await goOn(unmount);
  answer({ willBackUp: true });
  await new Promise((resolve) => setTimeout(resolve));
  expect(calls.map(({ command }) => command)).not.toContain("apply_sort");
});

test.each([
  [
    "what could not be put back",
    { cancelled: true, restoreIncomplete: true },
    /^Some files could not be put/,
  ],
  ["that nobody knows what has moved", loseAnswer, /^Quorva was closed while this was being applied/],
  ["that it was done already", { movedFiles: 3, renamedFiles: 0, failedFiles: 0 }, /^3 files moved/],
  [
    "what was not moved",
    { movedFiles: 2, renamedFiles: 0, failedFiles: 1, notMoved: ["a.txt: No room."] },
    /^1 file couldn’t be moved\. a.txt: No room\.$/,
  ],
])("whoever leaves while files move hears %s", async (_, result, message) => {
  toast.clear();
  let answer = (_: object) => {};
  startCore({
    ...core,
    apply_sort: () => new Promise((resolve) => (answer = resolve)),
    cancel_sort_task: () =>
      answer(new Promise((resolve) => resolve(typeof result === "function" ? result() : result))),
  });
  const { unmount } = render(SortPage);
  await press("Preview changes");
  await press("Apply Changes");
  await screen.findByText("Applying changes...");
  await new Promise((resolve) => setTimeout(resolve));
  unmount();
  await waitFor(() => expect(toast.list.at(-1)?.message).toMatch(message));
});

test("a look into a folder that never answers can be stopped, and is not heard when it does", async () => {
  let answer = (_: unknown) => {};
  const silent = new Promise((resolve) => (answer = resolve));
  startCore({ ...core, get_files_for_sorting: () => silent });
  render(SortPage);
  await press("Stop");
  await button("Drop a folder here");
  answer(core.get_files_for_sorting());
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(screen.queryByText("Downloads")).toBeNull();
});
