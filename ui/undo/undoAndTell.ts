// An undo without questions, with a notice about how it ended.
import { sayFailure } from "../text/say";
import { toast } from "../components/toast.svelte";
import { runUndo, type UndoOptions } from "../state/undo.svelte";
import { t } from "../text/language.svelte";
import { navigate } from "../state/router.svelte";

// Answers whether it came to its end without a failure.
export async function undoAndTell(
  source: string,
  sessionIds: string[],
  options: UndoOptions = {},
): Promise<boolean> {
  try {
    const { filesRestored: count, filesFailed, cancelled } = await runUndo(source, sessionIds, options);
    if (cancelled) {
      toast.info(t("undoRun.stoppedToast", { count }));
    } else if (filesFailed > 0) {
      const openActivity = { label: t("interruptedUndo.openActivity"), run: () => navigate("/history") };
      toast.withAction(t("uiux.sort.undoPartial"), openActivity, "warning");
    } else {
      toast.success(t("spaces.autoRunUndone", { count }));
    }
    return !cancelled && filesFailed === 0;
  } catch (failure) {
    toast.error(t("spaces.autoRunUndoFailed", { error: sayFailure(failure) }));
    return false;
  }
}
