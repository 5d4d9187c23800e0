// The home chat: how it begins, and every card.

export function answers(core) {
  const folder = (name, fileCount) => ({ name, path: `/home/ann/${name}`, fileCount });
  core.suggest_onboarding_folders = () => [folder("Downloads", 214), folder("Desktop", 37)];

  Object.assign(core, {
    // Without the agent, and with a picker in which Downloads is chosen.
    chatSimply() {
      core.planHere();
      core.select_directory = () => "/home/ann/Downloads";
      core["plugin:path|resolve_directory"] = ({ directory }) =>
        directory === "home" ? "/home/ann" : `/home/ann/${directory[0].toUpperCase()}${directory.slice(1)}`;
    },
    // A stored conversation, for what takes a model or a mishap to get to. Each block is { kind: payload }.
    chatWas(text, ...payloads) {
      const blocks = payloads.map((block, n) => ({ id: `b_${n}`, kind: Object.keys(block)[0], ...block }));
      const at = Date.now();
      const messages = [
        { id: "u_1", at, role: "user", text },
        { id: "m_1", at, role: "assistant", blocks },
      ];
      const conversations = [{ id: "c", title: text, updatedAt: at, folder: folder("Downloads"), messages }];
      localStorage.setItem(
        "quorva_chat_home_v1",
        JSON.stringify({ version: 1, activeId: "c", conversations }),
      );
    },
    chatPassed: (text) => ({ status: "passed", lead: "Safety checks passed.", text }),
    chatPlan(title, into, leaves, more) {
      const node = {
        path: into,
        name: into,
        fileCount: leaves.length,
        open: true,
        children: [],
        moreLeaves: 0,
      };
      const plan = {
        ...{ planId: "1", revision: 1, status: "applied", title, folder: folder("Downloads"), options: [] },
        counts: { moving: leaves.length, newFolders: 1, renamed: 0, leftInPlace: 0 },
        applied: { sessionId: "1", at: Date.now(), filesMoved: leaves.length, failed: 0 },
        renamedNoun: "files",
        tree: [{ ...node, leaves }],
        safety: core.chatPassed("Nothing is deleted."),
        request: { instruction: "", options: {} },
      };
      return { plan: { ...plan, ...more } };
    },
  });
}

const simply = (core) => core.chatSimply();

const kApply = "chatHome.ui.action.apply";

function say(text, ...buttons) {
  return async ({ page, press }) => {
    await page.getByRole("main").getByRole("textbox").fill(text);
    await page.keyboard.press("Enter");
    await page.locator(".turn").first().waitFor();
    for (const button of buttons) await press(button);
    if (buttons.at(-1) !== kApply) await page.waitForTimeout(1_000);
  };
}

const kSort = "Sort my Downloads by type";

export const states = [
  {
    name: "first",
    core(core) {
      core.get_sort_history = () => ({ sessions: [] });
    },
  },
  { name: "returning" },
  { name: "folder-menu", steps: ({ press }) => press("chatHome.ui.composer.chooseFolder") },
  { name: "which-folder", core: simply, steps: say("Sort my files by year") },
  {
    name: "planning",
    core(core) {
      core.chatSimply();
      core.preview_sort = core.never;
    },
    steps: say(kSort),
  },
  { name: "plan", core: simply, steps: say(kSort) },
  {
    name: "review",
    core: simply,
    async steps(person) {
      await say(kSort)(person);
      await person.press("chatHome.ui.action.review", { count: 40 });
      await person.page.waitForTimeout(1_000);
    },
  },
  {
    name: "applying",
    core(core) {
      core.chatSimply();
      core.apply_sort = core.never;
    },
    steps: say(kSort, kApply),
  },
  {
    name: "backup-question",
    core(core) {
      core.chatSimply();
      const sizes = { totalBytes: 12e9, limitBytes: 5e9, freeBytes: 80e9 };
      core.preflight_sort_backup = () => ({ skipCause: "too_large", canOverride: true, ...sizes });
    },
    steps: say(kSort, kApply),
  },
  {
    name: "safety",
    core(core) {
      core.chatSimply();
      const [found, plan] = [core.get_files_for_sorting(), core.plan()];
      const moved = (path, n) => path.replace("Downloads/", `Downloads/Trip ${n % 12}/`);
      const files = found.files.map((file, n) => ({ ...file, path: moved(file.path, n) }));
      core.get_files_for_sorting = () => ({ ...found, files });
      core.plan = () => plan.map((row, n) => ({ ...row, sourcePath: files[n].path }));
    },
    async steps(scene) {
      await say("Sort my Downloads and its subfolders")(scene);
      const title = scene.text("chatHome.sort.safety.title.emptiesFolders", { count: 12 });
      await scene.page.getByText(title).evaluate((title) => title.scrollIntoView());
    },
  },
  {
    name: "alternatives",
    core(core) {
      const options = [
        {
          id: "a",
          title: "Sort only the loose files",
          detail: "Your folders stay as they are.",
          icon: "file-text",
        },
        { id: "b", title: "Sort inside each folder", detail: "No file leaves its folder.", icon: "folder" },
      ];
      options[0].recommended = true;
      const anyway = { label: "Show the plan anyway", hint: "You’ll see every change and confirm it first." };
      core.chatWas("Sort everything", { alternatives: { options, anyway } });
    },
  },
  {
    name: "rename",
    core(core) {
      core.chatSimply();
      const found = core.get_files_for_sorting();
      const files = found.files.map((file) => ({ ...file, createdAt: "1720000000" }));
      core.get_files_for_sorting = () => ({ ...found, files });
    },
    steps: say("Rename the files in my Downloads with the date"),
  },
  {
    name: "moves",
    core(core) {
      const items = [{ from: "Tax 2025", kind: "folder" }, { from: "Lease.pdf" }];
      const card = core.chatPlan("Move 2 items in Downloads", "Papers", items, { request: { moves: [] } });
      core.chatWas("Move the tax folder and the lease into Papers", card);
    },
  },
  {
    name: "duplicates",
    core(core) {
      const card = core.chatPlan("Duplicates in Downloads", "_Duplicates", [{ from: "Lease (1).pdf" }], {
        cleanup: { into: "_Duplicates", space: "1.2 MB", kept: 1 },
        reveal: { path: "/home/ann/Downloads/_Duplicates", label: "Show folder" },
        request: { duplicates: true },
      });
      core.chatWas("Find duplicates", card);
    },
  },
  {
    name: "set-aside",
    core(core) {
      const card = core.chatPlan(
        "Set aside in Downloads",
        "Old",
        [{ from: "setup.deb" }, { from: "disk.iso" }],
        {
          ...{ status: "ready", applied: undefined, request: { setAside: {} } },
          cleanup: { into: "Old", space: "4.1 GB" },
        },
      );
      core.chatWas("Set old installers aside", card);
    },
  },
  {
    name: "interrupted",
    core(core) {
      const state = { status: "applying", applied: undefined };
      core.chatWas(
        "Sort my Downloads",
        core.chatPlan("Plan for Downloads", "Papers", [{ from: "Lease.pdf" }], state),
      );
    },
  },
  {
    name: "undo-list",
    core(core) {
      core.chatSimply();
      const operations = core
        .plan()
        .map(({ file, sourcePath }) => ({ sourcePath, targetPath: `/in/${file}` }));
      core.get_session_details = () => ({ operations });
    },
    steps: say("Undo that"),
  },
  {
    name: "undo-result",
    core(core) {
      const items = [{ name: "Lease.pdf", detail: "Another file has taken its place." }];
      const undoResult = {
        ...{ tone: "partial", title: "Put back 39 of 40 files.", detail: "Downloads is nearly as it was." },
        leftovers: { intro: "This one is still where the sort put it:", items },
        actions: [
          { id: "revealLeftovers", label: "Show it" },
          { id: "moveLeftoversBack", label: "Move it back" },
        ],
      };
      core.chatWas("Undo that", { undoResult });
    },
  },
  {
    name: "found",
    core(core) {
      const file = (name, more) => ({ name, path: `/${name}`, location: "Downloads › Papers", ...more });
      const files = [
        file("Tax return 2025, signed and sent.pdf", { moveBack: { to: "/" } }),
        file("Tax.ods"),
      ];
      core.chatWas("Where is my tax return?", { text: "It is in Downloads › Papers." }, { files });
    },
  },
  {
    name: "rule",
    core(core) {
      const rule = {
        ...{ draftId: "1", title: "Keep invoices together", status: "draft", setupInBuilder: true },
        plainWords: "New invoices in Downloads go into Invoices.",
        rows: [{ file: "Invoice 12.pdf", dest: "Invoices" }],
        safety: core.chatPassed("Nothing is deleted."),
      };
      core.chatWas("Do that from now on", { rule });
    },
  },
  {
    name: "error",
    core(core) {
      core.chatSimply();
      core.preview_sort = () => core.refuse("llm.no_server", { server: "Ollama" });
    },
    steps: say(kSort),
  },
].map((state) => ({ ...state, name: `home-${state.name}`, path: "/" }));
