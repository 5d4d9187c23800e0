// The system has refused to let Quorva move files. Any page says so; the frame explains it in a dialog.

let refusal = $state.raw<{ path?: string | undefined } | null>(null);

export const diskAccess = {
  get refusal() {
    return refusal;
  },
};

export function showDiskAccess(path?: string) {
  refusal = { path };
}

export function closeDiskAccess() {
  refusal = null;
}
