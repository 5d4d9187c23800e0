// Google Drive on the Integrations page: picking a folder in the browser, its sort, and the recent sorts.
import { inOurLanguage } from "../../../account/webService";
import { openAddress } from "../../../bridge/openAddress.svelte";
import { analytics } from "../../../analytics/analytics";
import { sayFailure } from "../../../text/say";
import { toast } from "../../../components/toast.svelte";
import { needsReauth } from "../../../integrations/client";
import type { Link } from "../../../integrations/links";
import { number, t } from "../../../text/language.svelte";
import { askWhereToSignIn, type Connections } from "../catalog/connections.svelte";
import type { CardParts, Provider } from "../catalog/provider";
import { SharedList } from "../catalog/sharedList.svelte";
import { driveCalls, type Job } from "./driveCalls";
import { DriveSort } from "./driveSort.svelte";
import DriveView from "./DriveView.svelte";

const provider = "google-drive";

export class Drive implements Provider {
  readonly slugs = [provider];
  readonly view = DriveView;
  readonly jobs = new SharedList<Job[]>([], driveCalls.jobs, "uiux.integrations.historyFailed");

  sort = $state.raw<DriveSort>(); // While the drawer is open.
  asksToReconnect = $state(false);
  undoing = $state<string>(); // The job of the list that is being undone.
  isStopping = $state(false);

  readonly #connections: Connections;

  constructor(connections: Connections) {
    this.#connections = connections;
  }

  // Who is connected, while that works.
  get account(): string | undefined {
    const connection = this.#connections.of(provider);
    return connection?.status === "active" ? connection.account_label : undefined;
  }

  card(): CardParts {
    return { actions: [{ label: t("integrationCard.sortAFolder"), run: () => this.#pickFolder() }] };
  }

  follow({ event, payload }: Link) {
    if (event !== "integration-picker-result" || payload.provider !== provider) return;
    const { folder_id, folder_name } = payload;
    if (!folder_id) return void toast.warning(t("integrations.noFolderPicked"));
    if (this.sort) return void toast.info(t("drive.finishFirst")); // It stayed open while the page was away.
    this.sort = new DriveSort({ id: folder_id, name: folder_name ?? "" }, () => this.#lookAgain());
    analytics.track("drive_picker_folder_received", { provider, folder_id });
  }

  closeSort() {
    this.sort?.close();
    this.sort = undefined;
  }

  async reconnect() {
    analytics.track("drive_sort_reconnect_clicked", {
      source: this.sort ? "drawer" : "browser_flow",
      folder_id: this.sort?.folder.id,
    });
    this.closeSort();
    try {
      const url = await askWhereToSignIn(provider);
      if (await openAddress(url)) {
        toast.info(t("integrations.finishReconnectingDrive"));
      }
    } catch (failure) {
      toast.error(t("drive.toast.reconnectStartFailed", { error: sayFailure(failure) }), 10_000);
    }
  }

  async undo({ job_id, moved }: Job) {
    if (this.undoing) return;
    this.undoing = job_id;
    this.isStopping = false;
    analytics.track("drive_sort_undo", { job_id, file_count: moved });
    try {
      const { restored, failed, stopped } = await driveCalls.undo(job_id);
      if (failed > 0)
        toast.warning(
          t("drive.toast.undoPartial", { restored: number(restored), failed: number(failed) }),
          10_000,
        );
      else if (stopped) toast.info(t("drive.undone.stopped"));
      else toast.success(t("drive.toast.undoSuccess", { count: restored }));
    } catch (failure) {
      this.#tell(failure, t("integrations.undoFailed"));
    }
    await this.jobs.refresh();
    this.undoing = undefined;
  }

  async stopUndo() {
    if (!this.undoing || this.isStopping) return;
    this.isStopping = true;
    try {
      await driveCalls.stop(this.undoing);
    } catch (failure) {
      this.isStopping = false;
      toast.error(sayFailure(failure));
    }
  }

  async #pickFolder() {
    const facts = { provider, connection_id: this.#connections.of(provider)?.id };
    try {
      const url = inOurLanguage((await driveCalls.picker()).picker_url);
      analytics.track("drive_picker_opened", facts);
      if (await openAddress(url)) {
        toast.info(t("integrations.pickFolderInBrowser"));
      }
    } catch (failure) {
      if (needsReauth(failure)) analytics.track("drive_picker_opened", { ...facts, outcome: "needs_reauth" });
      this.#tell(failure, t("integrations.couldNotStartFolderPicker"));
    }
  }

  #tell(failure: unknown, otherwise: string) {
    if (!needsReauth(failure)) return void toast.error(sayFailure(failure) || otherwise, 10_000);
    this.asksToReconnect = true;
    void this.#connections.refresh();
  }

  #lookAgain() {
    void this.jobs.refresh();
    void this.#connections.refresh();
  }
}
