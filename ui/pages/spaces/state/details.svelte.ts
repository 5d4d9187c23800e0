// What the tabs of the open Space show of its folder, and the entity that is being edited. An edit is carried into
// every list that has the entity.
import { call } from "../../../bridge/bridge";
import { codeOf } from "../../../bridge/failure";
import type { Entity } from "../../../entities/EntityEditModal.svelte";
import type { DirectoryEntry, EntityRecord } from "../../../generated/commands";
import { folderOf, joinPath } from "../../../lib/paths";
import { Fetched } from "../../../state/fetched.svelte";
import { nameOrder } from "../../../text/nameOrder";

const kTopEntities = 8;
const kRelatedFiles = 5;

export class FileDetails {
  readonly entities = new Fetched(() => call("get_file_entities_cmd", { filePath: this.path }));
  readonly related = new Fetched(() =>
    call("get_related_files_cmd", { filePath: this.path, limit: kRelatedFiles }),
  );
  readonly history = new Fetched(() => call("get_file_history_by_path", { filePath: this.path }));

  constructor(readonly path: string) {
    for (const part of [this.entities, this.related, this.history]) void part.load();
  }
}

export class Details {
  readonly topEntities = new Fetched(() =>
    call("get_space_top_entities_cmd", { folderPath: this.root, limit: kTopEntities }),
  );
  readonly entities = new Fetched(() => call("get_space_entities_cmd", { folderPath: this.root }));
  readonly listing = new Fetched(async () => {
    const entries = await this.#read(this.folder);
    const compare = nameOrder();
    return entries.sort((a, b) => +b.isDirectory - +a.isDirectory || compare(a.name, b.name));
  });
  folder = $state(""); // That is listed; none before the tab was first opened.
  #lastRead = "";
  file = $state.raw<FileDetails>();
  edited = $state.raw<{ entity: Entity; source: string }>();

  constructor(readonly root: string) {}

  // Answers its entries, unless that failed or another folder was asked for meanwhile.
  browse(folder: string): Promise<DirectoryEntry[] | undefined> {
    [this.folder, this.file] = [folder, undefined];
    this.listing.drop();
    return this.listing.load();
  }

  // One that Quorva had made goes with its last file. If it is open then, the next one above it takes its place.
  async #read(asked: string): Promise<DirectoryEntry[]> {
    const wasThere = asked === this.#lastRead;
    for (let folder = asked; ; folder = folderOf(folder)) {
      try {
        const entries = await call("browse_directory", { path: folder, showHidden: false });
        if (asked === this.folder) this.folder = this.#lastRead = folder;
        return entries;
      } catch (failure) {
        const isTop = joinPath(folder, "") === joinPath(this.root, "");
        if (!wasThere || isTop || codeOf(failure) !== "folder.gone") throw failure;
      }
    }
  }

  select(path: string) {
    if (path !== this.file?.path) this.file = new FileDetails(path);
  }

  async goToFile(path: string) {
    if (await this.browse(folderOf(path))) this.select(path);
  }

  // After files have come, gone or been read. The person keeps their place, and their file while it is there.
  async refresh() {
    void this.topEntities.load();
    if (this.entities.value) void this.entities.load();
    const { file } = this;
    const entries = this.folder ? await this.listing.load() : undefined;
    if (!entries || !file || file !== this.file) return;
    if (entries.some(({ path }) => path === file.path)) void file.entities.load();
    else this.file = undefined;
  }

  replaceEntity({ id, name, kind }: EntityRecord) {
    this.#changeEntities((all) =>
      all.map((entity) => (entity.id === id ? { ...entity, name, kind } : entity)),
    );
  }

  removeEntity(id: string) {
    this.#changeEntities((all) => all.filter((entity) => entity.id !== id));
  }

  #changeEntities(changed: <Each extends Entity>(all: Each[]) => Each[]) {
    this.topEntities.change(changed);
    this.entities.change(changed);
    this.file?.entities.change(changed);
  }
}
