// The cards and the dialog of AI assistants from outside.

export function answers(core) {
  const none = { opted_in: false, enrolled: false, device_name: null };
  let status = none;
  Object.assign(core, {
    relay_status: () => status,
    relay_enroll: () => (status = { opted_in: true, enrolled: true, device_name: "ann-laptop" }),
    relay_disconnect: () => void (status = none),
  });
}

const card = (page, name) => page.getByRole("article", { name });
const openSetup = ({ page, text }) =>
  card(page, "Claude")
    .getByRole("button", { name: text("integrationCard.connect") })
    .click();
const connect = (tools) => openSetup(tools).then(() => tools.press("assistants.connectDevice"));

const service = "https://quorva.example.com"; // One that assistants can reach.

export const states = [
  { name: "outside-assistants-only-here", path: "/integrations", steps: openSetup },
  { name: "outside-assistants-setup", path: "/integrations", service, steps: openSetup },
  {
    name: "outside-assistants-refused",
    path: "/integrations",
    service,
    core: (core) => (core.relay_enroll = () => core.refuse("service.sign_in_first")),
    steps: connect,
  },
  {
    name: "outside-assistants-no-browser",
    path: "/integrations",
    service,
    core: (core) =>
      (core.open_url = () =>
        core.refuse("address.not_opened", {
          cause: core.phrase("system.program_failed", { program: "xdg-open" }),
        })),
    steps: async (tools) => {
      await connect(tools);
      await tools.page
        .getByRole("button", { name: tools.text("assistants.open", { name: "Claude" }) })
        .click();
    },
  },
  {
    name: "outside-assistants-ready",
    path: "/integrations",
    service,
    async steps(tools) {
      await connect(tools);
      await tools.press("assistants.done");
      await card(tools.page, "Gemini").scrollIntoViewIfNeeded();
    },
  },
];
