import type { Space } from "../../../ui/generated/commands";

export const space = (more: Partial<Space> = {}): Space => ({
  id: "inbox",
  name: "Inbox",
  folderPath: "/home/ann/Inbox",
  prompt: "",
  ruleIds: [],
  dateCreated: 0,
  lastUsed: null,
  includeFileContent: false,
  enableFileRenaming: false,
  kgIngest: true,
  visibility: "private",
  paused: false,
  autoSort: false,
  autoRunOnChange: false,
  ...more,
});

// The commands of a core that holds these Spaces, and changes them in the list that it was given.
export function spaceCommands(list: Space[]) {
  return {
    get_spaces: () => list,
    get_watcher_status: () => ({}),
    update_space: ({ space }: { space: Space }) =>
      (list[list.findIndex(({ id }) => id === space.id)] = space),
  };
}
