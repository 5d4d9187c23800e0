// Notices in the status bar.
//
//   toast.success(t("…"));
//   toast.withAction(t("…"), { label: t("…"), run: undo }, "info", 30_000, "files-moved");
//
// A notice with a key takes the place of the one that has the same key.

export type ToastVariant = "info" | "success" | "warning" | "error";

export interface ToastAction {
  label: string;
  run: () => void | Promise<void>;
}

export interface Toast {
  id: number;
  message: string;
  variant: ToastVariant;
  duration: number; // Milliseconds; 0 stays until it is closed.
  action?: ToastAction | undefined;
  key?: string | undefined;
  seq: number; // Rises each time the notice is replaced.
}

const list = $state<Toast[]>([]);
const timers = new Map<number, ReturnType<typeof setTimeout>>();
let nextId = 0;

export const toast = {
  get list(): readonly Toast[] {
    return list;
  },

  info: (message: string, duration?: number) => add("info", message, duration),
  success: (message: string, duration?: number) => add("success", message, duration),
  warning: (message: string, duration?: number) => add("warning", message, duration),
  error: (message: string, duration?: number) => add("error", message, duration),
  withAction: (
    message: string,
    action: ToastAction,
    variant: ToastVariant = "info",
    duration = 10_000,
    key?: string,
  ) => add(variant, message, duration, action, key),

  hasKey: (key: string) => list.some((toast) => toast.key === key),

  remove(id: number) {
    clearTimeout(timers.get(id));
    timers.delete(id);
    const place = list.findIndex((toast) => toast.id === id);
    if (place >= 0) list.splice(place, 1);
  },

  clear() {
    for (const timer of timers.values()) clearTimeout(timer);
    timers.clear();
    list.length = 0;
  },
};

function add(
  variant: ToastVariant,
  message: string,
  duration = 4_000,
  action?: ToastAction,
  key?: string,
): number {
  const place = key === undefined ? -1 : list.findIndex((toast) => toast.key === key);
  const replaced = list[place];
  const id = replaced?.id ?? nextId++;
  const seq = replaced ? replaced.seq + 1 : 0;
  list[replaced ? place : list.length] = { id, message, variant, duration, action, key, seq };

  clearTimeout(timers.get(id));
  if (duration > 0)
    timers.set(
      id,
      setTimeout(() => toast.remove(id), duration),
    );
  return id;
}
