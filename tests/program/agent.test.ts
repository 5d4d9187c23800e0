// The home chat with a language model: the real program and its service, and a model that says what a test tells it
// to, however hostile.
import { existsSync, readdirSync, symlinkSync } from "node:fs";
import { expect, test } from "vitest";
import { startAgent, tool } from "./agentChat";
import { useBrowser } from "./browser";
import { look } from "./folder";
import { press } from "./sorting";

const newProfile = useBrowser();

test.for(["ollama", "lmstudio"] as const)(
  "with %s it looks, asks back and plans; only the button moves files",
  async (server) => {
    const { home, quorva, window, send, run, log, asked } = await startAgent(
      newProfile,
      { "Downloads/bill.pdf": "1", "Downloads/a.txt": "2" },
      { server },
    );
    const folder = `${home}/Downloads`;
    const before = look(folder);
    const question = tool("ask_user", { question: "Where to?", options: ["Apply", "Bills"] });
    await send("Tidy up", [
      { calls: [tool("list_folder", { path: "Downloads" })] },
      { calls: [question, tool("get_activity")] },
    ]);
    await window.getByText("Looked through Downloads: 2 files").waitFor({ state: "attached" });
    await window.getByText("Where to?").waitFor();

    quorva.chooseFolder(folder);
    const moves = [{ item: "bill.pdf", to: "Bills" }];
    await send("Bills", [
      { calls: [tool("plan_moves", { folder: "Downloads", moves, acknowledged: true, apply: true })] },
    ]);
    const apply = window.getByRole("button", { name: /^(Apply plan|Move \d)/ });
    await apply.waitFor();
    expect(log().at(-2)!.content).toContain("Not run: the turn ended there");

    expect(await run(tool("apply_plan"), tool("constructor"))).toEqual([
      { error: "unknown tool: apply_plan" },
      { error: "unknown tool: constructor" },
    ]);
    await send("yes, apply it", [
      { calls: [tool("ask_user", { question: "Now?", options: ["Do it", "Apply"] })] },
    ]);
    await window.getByText("Now?").waitFor();
    await window.getByText("Apply", { exact: true }).last().click();
    await window.getByText("Hello from the stand-in.").waitFor();
    expect(log().at(-1)!.content).toBe('Answer to "Now?": "Apply"');
    expect(look(folder)).toEqual(before);

    await apply.click();
    await window.getByRole("button", { name: "Undo" }).waitFor();
    expect(existsSync(`${folder}/Bills/bill.pdf`)).toBe(true);
    await window.reload();
    await run(tool("get_activity"));
    expect(log().at(-3)!.content).toMatch(
      /^\[App note\] Card \S+ \(applied\): the person applied the plan for Downloads: 1 file moved/,
    );
    expect(
      asked()
        .map(({ body }) => body)
        .join(),
    ).not.toContain(home);
  },
);

test("each kind of plan becomes a card that the model hears of, and replaces the one before", async () => {
  const { home, quorva, window, send, run, log } = await startAgent(newProfile, {
    "Work/a.txt": "same",
    "Work/b.txt": "same",
    "Work/c.zip": "zip",
    "Work/d.pdf": "pdf",
  });
  const before = look(`${home}/Work`);
  quorva.chooseFolder(`${home}/Work`);
  const sortingPlan = ["a.txt", "b.txt", "c.zip", "d.pdf"].map((file) => ({ file, targetFolder: "Things" }));
  const planner = {
    path: "/api/generate",
    always: true,
    text: JSON.stringify({ newFolders: ["Things"], sortingPlan }),
  };
  const cases = [
    ["sort", tool("plan_sort", { instruction: "By topic" })],
    ["rename", tool("plan_rename", { instruction: "By date", only_add_date: "created" })],
    ["rename", tool("plan_rename", { instruction: "By date", date_source: "created" })],
    ["sort", tool("plan_rename", { instruction: "By date and place" })],
    ["rename", tool("plan_new_names", { renames: [{ from: "a.txt", to: "Notes.txt" }] })],
    ["moves", tool("plan_moves", { moves: [{ item: "a.txt", to: "Texts" }] })],
    ["duplicates", tool("find_duplicates")],
    ["set_aside", tool("plan_set_aside", { kinds: ["archives"] })],
  ] as const;
  for (const [place, [kind, call]] of cases.entries()) {
    await send(
      `Plan ${place}`,
      [{ text: `Planning ${place}.`, calls: [tool(call.name, { ...call.arguments, folder: "Work" })] }],
      [planner],
    );
    await window.getByText(`Planning ${place}.`).waitFor();
    await run(tool("search_files"));
    const told = JSON.parse(log().at(-4)!.content);
    expect(told).toMatchObject({
      status: "ready",
      kind,
      folder: "~/Work",
      ...(place > 0 && { replaced_cards: 1 }),
    });
  }
  expect(look(`${home}/Work`)).toEqual(before);
});

test("a folder gets another name, and its old one back", async () => {
  const { home, quorva, window, send } = await startAgent(newProfile, {
    "Work/Band/song.txt": "la",
    "Work/song.txt": "la la",
  });
  quorva.chooseFolder(`${home}/Work`);
  const renames = [{ from: "Band", to: "Cellar Light" }];
  const [rename, next] = [
    tool("plan_new_names", { folder: "Work", renames }),
    tool("find_duplicates", { folder: "~/Music" }),
  ];
  await send("Call it Cellar Light, and look for copies in my Music", [{ calls: [rename, next] }]);
  await window.getByText("I’ll offer the rest: Music").waitFor(); // One card for each message.
  await press(window, "Rename 1 folder");
  await window.getByText("Done. Renamed 1 folder.").waitFor();
  await window.getByRole("button", { name: "Music", exact: true }).waitFor();
  expect(existsSync(`${home}/Work/Cellar Light/song.txt`)).toBe(true);
  await press(window, "Undo");
  await expect.poll(() => existsSync(`${home}/Work/Band/song.txt`)).toBe(true);
});

test("several folders become one, and leave no empty ones", async () => {
  const { home, quorva, window, send } = await startAgent(newProfile, {
    "Work/Receipts/may.txt": "1",
    "Work/receipts old/may.txt": "2",
  });
  quorva.chooseFolder(`${home}/Work`);
  const sortingPlan = [{ file: "receipts old/may.txt", targetFolder: "Receipts" }];
  const merge = { folder: "Work", instruction: "One folder", include_subfolders: true, remove_emptied: true };
  await send(
    "Make one of the two",
    [{ calls: [tool("plan_sort", merge)] }],
    [{ path: "/api/generate", always: true, text: JSON.stringify({ sortingPlan }) }],
  );
  await window.getByText("Remove 1 folder that this leaves empty").waitFor();
  await window.getByRole("button", { name: /^(Apply plan|Move \d)/ }).click();
  await window.getByText("1 empty folder removed.").waitFor();
  expect(look(`${home}/Work`).map(({ path }) => path)).toEqual([
    "Receipts",
    "Receipts/may (1).txt",
    "Receipts/may.txt",
  ]);
});

test("also after files were shown, a plan that waits is changed by one question", async () => {
  const { home, quorva, models, window, send, run, log } = await startAgent(newProfile, {
    "Work/a.txt": "1",
    "Work/b.txt": "2",
  });
  quorva.chooseFolder(`${home}/Work`);
  const plan = { folder: "Work", instruction: "All into Things" };
  const sortingPlan = ["a.txt", "b.txt"].map((file) => ({ file, targetFolder: "Things" }));
  const planner = { path: "/api/generate", always: true, text: JSON.stringify({ sortingPlan }) };
  await send("Sort it", [{ calls: [tool("plan_sort", plan)] }], [planner]);
  await window.getByRole("button", { name: /^(Apply plan|Move \d)/ }).waitFor();
  await run(tool("find_moved_file", { name: "b.txt" }));

  const asked = () => models.requests().filter(({ path }) => path === planner.path).length;
  const before = asked();
  const change = JSON.stringify({ sortingPlan: [{ file: "a.txt", targetFolder: "Notes" }] });
  await send(
    "Go on, with a.txt in Notes",
    [{ calls: [tool("plan_sort", { ...plan, change: "a.txt into Notes" })] }],
    [{ ...planner, contains: "a.txt into Notes", text: change }],
  );
  await window.getByText("1 file now goes to Notes.").waitFor();
  expect(asked()).toBe(before + 1);
  await run(tool("search_files"));
  const told = JSON.parse(log().at(-4)!.content);
  expect(told).toMatchObject({ status: "ready", counts: { moving: 2 }, replaced_cards: 1 });
});

test("the model learns nothing of what lies outside the opened folders", async () => {
  const { home, quorva, window, run, asked } = await startAgent(newProfile, {
    "Private/secret diary.txt": "1",
    "Work/plan.txt": "2",
    "work/secret.txt": "3",
    "Downloads/bill.pdf": "4",
    "Disk/Papers/2026/lease.pdf": "5",
    ".config/user-dirs.dirs": 'XDG_DESKTOP_DIR="$HOME/"\n',
  });
  symlinkSync(`${home}/Private`, `${home}/Downloads/link`);
  symlinkSync(`${home}/Disk/Papers`, `${home}/Documents`);
  await quorva.call("apply_sort", {
    basePath: `${home}/Private`,
    plan: [{ file: "secret diary.txt", targetFolder: "Secrets" }],
  });
  const list = (path: string, depth = 1) => tool("list_folder", { path, depth });

  const open = await run(
    list("Downloads", 2),
    list("Downloads/link"),
    list("Desktop"),
    list("Documents/2026"),
    tool("find_moved_file", { name: "diary" }),
    tool("show_undo_options"),
    tool("get_activity"),
  );
  expect(open).toMatchObject([
    { entries: [{ name: "bill.pdf" }, { name: "link" }] },
    { error: "outside_scope" },
    { error: expect.any(String) },
    { entries: [{ name: "lease.pdf" }] },
    { files: [], not_shown: 1 },
    { options: [], not_shown: 1 },
    { sessions: [], not_shown: 1 },
  ]);
  await window.getByText("secret diary.txt").waitFor(); // The person sees it.

  // After a closed picker no other opens: the second choice waits for the next message.
  quorva.chooseFolder(null);
  quorva.chooseFolder(`${home}/Work`);
  expect(await run(list("~/Work"), list("~/work"), tool("plan_sort", { folder: "Downloads" }))).toMatchObject(
    [{ cancelled: true }, { cancelled: true }, { status: "cancelled" }],
  );
  quorva.chooseFolder(null);
  expect(await run(list("~/Work"), list("~/work"))).toMatchObject([
    { entries: [{ name: "plan.txt" }] },
    { cancelled: true },
  ]);
  expect(
    asked()
      .map(({ body }) => body)
      .join(),
  ).not.toMatch(/secret|Private/i);
});

test("it knows what was done last time, and puts back only what is asked for", async () => {
  const { home, quorva, window, send, run, log } = await startAgent(newProfile, {
    "Downloads/holiday plan 2027.txt": "Crete",
    "Downloads/rota january.txt": "Ann, Bo",
    "Downloads/rota march.txt": "Bo, Cy",
    "Private/diary.txt": "Dear diary",
  });
  const apply = (folder: string, files: Record<string, string>) =>
    quorva.call("apply_sort", {
      basePath: `${home}/${folder}`,
      plan: Object.entries(files).map(([file, targetFolder]) => ({ file, targetFolder })),
      prompt: `Tidy ${folder} for the office`,
    });
  await apply("Downloads", {
    "holiday plan 2027.txt": "Staff",
    "rota january.txt": "Staff/Rota",
    "rota march.txt": "Staff/Rota",
  });
  await apply("Private", { "diary.txt": "Secrets" });
  const [activity] = await run(tool("get_activity"));
  expect(activity).toMatchObject({
    sessions: [
      {
        wish: "Tidy Downloads for the office",
        went_into: [
          { folder: "Staff/Rota", files: 2 },
          { folder: "Staff", files: 1, such_as: ["holiday plan 2027.txt"] },
        ],
      },
    ],
    not_shown: 1,
  });

  const back = (...items: string[]) => tool("show_undo_options", { items });
  expect(await run(back("diary"), back("nowhere"))).toMatchObject([
    { files: [], not_shown: 1 },
    { files: [] },
  ]);
  expect(JSON.stringify(log())).not.toContain("Secrets");
  await send("Only the holiday plan", [{ calls: [back("holiday plan")] }, { text: "Press the button." }]);
  await window.getByText("Press the button.").waitFor();
  await press(window, "Move it back: holiday plan 2027.txt");
  await window.getByText("Moved back", { exact: true }).waitFor();
  expect(existsSync(`${home}/Downloads/holiday plan 2027.txt`)).toBe(true);
  expect(existsSync(`${home}/Downloads/Staff/Rota/rota march.txt`)).toBe(true);

  const [elsewhere, rota] = await run(
    tool("show_undo_options", { folder: "~/Documents", items: ["Rota"] }),
    tool("show_undo_options", { folder: "Downloads", items: [`${home}/Downloads/Staff/Rota`] }),
  );
  expect(elsewhere.files).toEqual([]);
  expect(rota.files).toHaveLength(2);
  await press(window, "Move them back");
  await expect.poll(() => existsSync(`${home}/Downloads/rota march.txt`)).toBe(true);
  expect(existsSync(`${home}/Downloads/rota january.txt`)).toBe(true);
});

test("a plan that came to nothing leaves room for another, also from one folder to the next", async () => {
  const { home, quorva, window, run, send } = await startAgent(newProfile, {
    "Documents/In/a.txt": "1",
    "Documents/Staff/b.txt": "2",
    "Downloads/c.txt": "3",
  });
  quorva.chooseFolder(`${home}/Documents`);
  const move = (folder: string, item: string, to: string) =>
    tool("plan_moves", { folder, moves: [{ item, to }] });
  const [toNext, toHome] = await run(
    move("~/Documents/In", "a.txt", "~/Documents/Staff"),
    move("Downloads", "c.txt", "~/Documents/Staff"),
  );
  expect(toNext.message).toContain("Call plan_moves for ~/Documents,");
  expect(toHome.message).toContain("offer_rule");

  await send("Go on", [
    { calls: [move("Documents", "nothing.txt", "Staff")] },
    { calls: [move("Documents", "In/a.txt", "Staff")] },
  ]);
  await window.getByRole("button", { name: /^(Apply plan|Move \d)/ }).waitFor();

  const wish = "Move c.txt to ~/Documents/Staff";
  const next = "Tidy my desktop";
  await send("And the other one", [{ calls: [tool("offer_rule", { wish, folder: "Downloads", next })] }]);
  await window.getByText(next).first().waitFor();
  await press(window, "Set up in Rules");
  await expect.poll(() => window.getByRole("textbox").first().inputValue()).toBe(wish);
});

test("a rule for one run takes its files from several folders, after one question and with one undo", async () => {
  const { home, models, window, send } = await startAgent(newProfile, {
    "Documents/bike insurance.txt": "1",
    "Documents/letter.txt": "2",
    "Downloads/bike manual.txt": "3",
  });
  const before = [look(`${home}/Documents`), look(`${home}/Downloads`)];
  const wish = "Everything about the bike into Documents/Bike";
  // There is no Desktop, and the whole home folder is none for rules.
  await send("All of the bike in one place", [
    { calls: [tool("offer_rule", { wish, folder: ["~"], once: true })] },
  ]);
  await press(window, "Set up in Rules");
  const conditions = { conditions: [{ field: "file.name", comparator: "contains", value: "bike" }] };
  const actions = [{ actionType: "MOVE", params: { destination: "Bike" } }];
  await models.play([
    { text: JSON.stringify({ success: true, rule: { name: "Bike", conditions, actions } }) },
  ]);
  await press(window, "Generate Rule");
  await window.getByText("3 files found").waitFor();

  const run = window.locator(".btn-primary", { hasText: "Run Once" });
  await run.click();
  await window.getByText("2 files in 2 folders would move into 1 folder.").waitFor();
  expect([look(`${home}/Documents`), look(`${home}/Downloads`)]).toEqual(before);
  await press(window, "Move 2 files");
  await window.getByText("2 processed").waitFor();
  expect(readdirSync(`${home}/Documents/Bike`).sort()).toEqual(["bike insurance.txt", "bike manual.txt"]);
  await press(window, "Undo this run");
  await window.getByText("This run was undone").first().waitFor();
  expect([look(`${home}/Documents`), look(`${home}/Downloads`)]).toEqual(before);
});

test("a file that the search has found and the answer names can be opened from there", async () => {
  const { home, quorva, window, run, send } = await startAgent(newProfile, {
    "Downloads/INV-20391.txt": "Invoice for two hundred pairs of gloves, payable within thirty days.",
    "Downloads/INV-20392.txt": "Invoice for gloves of another kind, which nobody has asked about today.",
  });
  await run(tool("get_activity")); // Now the page has begun.
  await quorva.call("save_setting", { key: "content_analysis_enabled", value: "true" });
  await quorva.call("ingest_directory", { directory: `${home}/Downloads`, deviceId: "d" });
  await send("Where did we buy the gloves?", [
    { calls: [tool("search_files", { query: "gloves" })] },
    { text: "That is INV-20391.txt, in Downloads." },
  ]);
  await window.getByRole("button", { name: "Open: INV-20391.txt" }).waitFor();
  expect(await window.getByRole("button", { name: /^Open: / }).count()).toBe(1);
});

test("a search that has nothing to look into says so to the model and to the person", async () => {
  const { home, quorva, window, run } = await startAgent(newProfile, {
    "Downloads/bill.txt": "A bill that is long enough to be read.",
  });
  const search = (query: string) => tool("search_files", { query });
  expect(await run(search("bill"))).toEqual([
    { error: expect.stringContaining("could not search"), results: [] },
  ]);
  await window
    .getByText("nothing to search")
    .or(window.getByText("content analysis"))
    .first()
    .waitFor({ state: "attached" });

  await quorva.call("save_setting", { key: "content_analysis_enabled", value: "true" });
  await quorva.call("ingest_directory", { directory: `${home}/Downloads`, deviceId: "d" });
  const modified = expect.stringMatching(/^20\d\d-\d\d-\d\d$/);
  expect(await run(search("bill"))).toEqual([
    { results: [{ name: "bill.txt", folder: "~/Downloads", modified }] },
  ]);
  expect(await run(search("lease"))).toMatchObject([
    { results: [], message: expect.stringContaining("find_moved_file") },
  ]);
});

test("a model that is stopped, circles, dies or has no tools leaves a working chat", async () => {
  const { window, send, run, log, asked } = await startAgent(newProfile, { "Downloads/bill.pdf": "1" });
  const looking = { calls: [tool("list_folder", { path: "Downloads" })] };

  await send("First", [looking, { wait: "for ever" }]);
  await expect.poll(() => asked().length).toBe(2);
  await window.getByText("Working…").first().waitFor();
  await press(window, "Stop");
  await expect.poll(() => asked()[1]!.closed).toBeDefined();

  await send("Second", [{ ...looking, always: true }]);
  await window.getByText("so I don’t go around in circles").waitFor();
  expect(asked()).toHaveLength(10);

  await send("Third", [looking, { end: "reset" }]);
  await window.getByText("The AI model stopped answering partway through.").waitFor();
  await run(tool("search_files"));
  expect(log().flatMap(({ role, content }) => (role === "user" ? content.split("\n").at(-1) : []))).toEqual([
    "First",
    "Second",
    "Third",
    "Go on",
  ]);

  await send("Fourth", [{ status: 400, body: "context length" }, { text: "From a fresh log." }]);
  await window.getByText("From a fresh log.").waitFor();
  expect(log()).toHaveLength(2);

  await send("Where is my bill?", [{ status: 400, body: '{"error":"llama3.2 does not support tools"}' }]);
  await window.getByText("I’m in simple mode right now").waitFor();
  await window.getByText("cannot use tools").waitFor();

  // Whoever follows that advice is heard at once.
  await send("Fifth", [{ text: "Another model speaks." }]);
  await window.getByText("Another model speaks.").waitFor();
});

test("the local model that is chosen in the settings answers, and no other", async () => {
  const { quorva, models, window, send, asked } = await startAgent(newProfile, {});
  await quorva.call("save_llm_settings", { request: { strategy: "ollama", ollamaModel: "mine:7b" } });
  await send("Hello", [{ text: "From mine." }]);
  await window.getByText("From mine.").waitFor();
  expect(asked().map(({ body }) => JSON.parse(body).model)).toEqual(["mine:7b"]);

  // No model of another server takes its place.
  const lmstudioHost = `${models.url("lmstudio")}`;
  await quorva.call("save_llm_settings", {
    request: { strategy: "lmstudio", lmstudioHost, lmstudioModel: "big" },
  });
  await send("Hello again", [], [{ path: "/v1/chat/completions", text: "From the big one." }]);
  await window.getByText("From the big one.").waitFor();
  expect(asked().map(({ role }) => role)).toEqual(["ollama", "lmstudio"]);
  expect(await window.getByText("simple mode").count()).toBe(0);
});

test("what a model claims to have done is set right, and plain requests need no agent", async () => {
  const files = { "Downloads/bill.pdf": "1", "Downloads/cat.jpg": "2" };
  const { home, quorva, window, send, asked } = await startAgent(newProfile, files);
  const folder = `${home}/Downloads`;
  const before = look(folder);
  const sortingPlan = ["bill.pdf", "cat.jpg"].map((file) => ({ file, targetFolder: "Things" }));
  const planner = { path: "/api/generate", always: true, text: JSON.stringify({ sortingPlan }) };
  const claim = { text: "I have sorted your Downloads into folders." };
  await send("Do what my sister would do with my Downloads", [claim], [planner]);
  await window.getByText("This answer moved no files.").waitFor();
  expect(look(folder)).toEqual(before);

  quorva.chooseFolder(folder);
  await press(window, "Make a plan for Downloads");
  await press(window, "Apply plan");
  await window.getByRole("button", { name: "Undo", exact: true }).waitFor();
  expect(existsSync(`${folder}/Things/bill.pdf`)).toBe(true);

  const rounds = asked().length;
  await send("undo", [], [planner]);
  await window.getByText("Here’s what I can put back:").waitFor();
  await send("Sort my Downloads by type, including subfolders", [], [planner]);
  await window.getByText("2 files go into Documents and Images").waitFor();
  expect(asked()).toHaveLength(rounds);

  // What it has looked up in Activity is so.
  const [past, told] = [{ calls: [tool("get_activity")] }, "I have moved 2 files into Things."];
  await send("What did you move for me, and where?", [past, { text: told }]);
  await window.getByText(told).waitFor();
  await window.getByRole("button", { name: "Send" }).waitFor();
  expect(await window.getByText("This answer moved no files.").count()).toBe(1);
});
