// Trying Quorva on one folder: what was found there, and the step that the person has reached.
import { analytics } from "../../analytics/analytics";
import { call } from "../../bridge/bridge";
import { sayFailure } from "../../text/say";
import { protectionOf } from "../../chat/safety/protectedFolders";
import { homeFolder, onOneLine } from "../../lib/paths";
import { kWhyProtected } from "../../plan/duplicates";
import { t } from "../../text/language.svelte";
import { isDocument } from "./documents";
import { Reading } from "./reading.svelte";
import { SampleSort } from "./sampleSort.svelte";

export async function scanFolder(path: string): Promise<string[]> {
  return (await call("scan_directory_fast", { path, maxFiles: 5_000 })).files;
}

export class Trial {
  readonly label: string;
  readonly files: string[];
  readonly documents: string[];
  readonly reading: Reading;
  readonly sort: SampleSort;
  step = $state<2 | 3 | 4>(2);

  constructor(
    readonly folder: string,
    label: string,
    files: string[],
  ) {
    this.label = onOneLine(label);
    this.files = files;
    this.documents = files.filter(isDocument);
    this.reading = new Reading(this.documents);
    this.sort = new SampleSort(folder, this.documents);
  }

  async apply() {
    if (this.sort.work) return;
    await this.sort.apply();
    this.step = 4;
  }

  end() {
    this.reading.stop();
    this.sort.stopPlanning();
  }
}

// Throws the reason when the folder will not do.
export async function beginTrial(folder: string, label: string): Promise<Trial> {
  const protection = protectionOf(folder, await homeFolder());
  if (protection) throw t(kWhyProtected[protection]);
  analytics.trackFunnel("onboarding", "folder_selected", { folder: label });
  const files = await scanFolder(folder).catch((failure) => {
    throw t("onboarding.error.scanFailed", { error: sayFailure(failure) });
  });
  if (files.length === 0) throw t("onboarding.error.folderEmpty");
  if (!files.some(isDocument)) throw t("onboarding.error.noIndexableFiles", { count: files.length });
  return new Trial(folder, label, files);
}

export function runTrial({ label, documents, sort, reading }: Trial) {
  const properties = {
    folder: label,
    file_count: documents.length,
    llm_strategy: "cloud",
    source: "onboarding_start_indexing",
    timestamp: new Date().toISOString(),
  };
  call("track_event", { eventType: "consent_given", properties }).catch(() => {});
  void sort.plan();
  void reading.run();
}
