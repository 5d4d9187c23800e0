// Runs in the real window for shell_bench.cpp: sorts a folder and undoes that, again and again, by the buttons that a
// person presses. After each round it asks for "/round", and the benchmark looks at the memory.
async function find(selector, ...texts) {
  for (;;) {
    const isIt = (element) => texts.includes(element.textContent.trim()) && element.ariaDisabled !== "true";
    const found = [...document.querySelectorAll(selector)].find(isIt);
    if (found && !found.disabled) return found;
    await new Promise((resolve) => setTimeout(resolve, 50));
  }
}

const press = async (text) => (await find("button, a", text)).click();

function follow(href) {
  const link = document.body.appendChild(Object.assign(document.createElement("a"), { href }));
  link.click();
  link.remove();
}

async function signUp() {
  const call = (command, args) =>
    new Promise((resolve) => {
      const id = crypto.randomUUID();
      window.quorvaReceive = (messages) => {
        for (const message of JSON.parse(messages)) if (message.id === id) resolve(message.result);
      };
      webkit.messageHandlers.quorva.postMessage({ id, command, args: JSON.stringify(args) });
    });
  const email = "ann@example.com";
  const tokens = await call("register", { email, password: "a long password", firstName: "A", lastName: "L" });
  await call("save_auth_tokens", { accessToken: tokens.access_token, refreshToken: tokens.refresh_token, email });
  location.href = "/history";
}

async function sortAndUndo(folder) {
  await find("nav a", "Activity");
  for (;;) {
    follow(`/sort?folder=${folder}`);
    await press("By file type");
    await press("Preview changes");
    const next = await find("button", "Decide for me", "Apply Changes");
    if (next.textContent.includes("Decide")) next.click();
    await press("Apply Changes");
    await press("Undo in Activity");
    await press("Undo");
    await press("Confirm Undo");
    await find("h2", "Undo Complete");
    await fetch("/round");
  }
}
