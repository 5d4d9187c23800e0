// A server that plays Google: its OAuth pages and the Drive API. It refuses what the real one refuses, and knows no
// way to delete. Its consent page asks nobody: `user` agrees at once, unless `agrees` is false.
//
//   const google = await new Google().listen();
//   const inbox = google.addFolder("Inbox");
//   google.addFile("Scan.pdf", inbox);
//   const quorva = await startQuorva(home, { endpoints: google.endpoints });
import { createHash, randomBytes } from "node:crypto";
import { WebServer, type WebReply, type WebRequest } from "./web_server";

const kFolderType = "application/vnd.google-apps.folder";
const kDriveScope = "https://www.googleapis.com/auth/drive";
export const kMyDrive = "0AMyDrive";

export type DriveFile = {
  id: string;
  name: string;
  mimeType: string;
  parents: string[];
  trashed: boolean;
  createdTime: string;
  modifiedTime: string;
  driveId?: string;
};

export const driveError = (status: number, reason: string): WebReply => ({
  status,
  body: { error: { code: status, message: reason, errors: [{ reason }] } },
});
const oauthError = (status: number, error: string): WebReply => ({ status, body: { error } });
const ok = (body: unknown): WebReply => ({ status: 200, body });
const newId = () => randomBytes(12).toString("base64url");

// Without `fields` there are no parents and no dates.
function pick(file: DriveFile, fields?: string | null) {
  const names = (fields ?? "id,name,mimeType").split(",") as (keyof DriveFile)[];
  return Object.fromEntries(
    names.map((name) => [name, file.id === kMyDrive && name === "parents" ? undefined : file[name]]),
  );
}

type Consent = { user: string; scope: string };

export class Google extends WebServer {
  readonly credentials = { client_id: "quorva.apps.example", client_secret: `GOCSPX-${newId()}` };
  readonly secrets: string[] = []; // All that were handed out, to look for in files and logs.
  user = "ann@gmail.example";
  agrees = true;
  ticksDrive = true;
  pageSize = 100; // Of a listing, whatever was asked. Its first page is empty.

  readonly #files = new Map<string, DriveFile>();
  readonly #children = new Map<string, Set<DriveFile>>();
  readonly #freeIds = new Set<string>();
  readonly #codes = new Map<string, Consent & { asked: URLSearchParams }>();
  readonly #refreshTokens = new Map<string, Consent>();
  readonly #accessTokens = new Map<string, string>(); // Each with its refresh token.

  constructor() {
    super();
    this.#add({ id: kMyDrive, name: "My Drive", mimeType: kFolderType, parents: [] });
  }

  get endpoints() {
    return `google=${this.url}`;
  }

  // --- What the person does in Drive ---

  addFile(name: string, parent: string, facts: Partial<DriveFile> = {}) {
    return this.#add({
      id: newId(),
      name,
      mimeType: "application/octet-stream",
      parents: [parent],
      ...facts,
    });
  }

  addFolder(name: string, parent = kMyDrive) {
    return this.addFile(name, parent, { mimeType: kFolderType });
  }

  file(id: string) {
    return this.#files.get(id)!;
  }

  move(id: string, parent: string) {
    const file = this.file(id);
    this.#inside(file.parents[0]!).delete(file);
    this.#inside(parent).add(file);
    file.parents = [parent];
  }

  // The path of each file below the folder, by its id.
  paths(folder: string, above = ""): Record<string, string> {
    const parts = [...this.#inside(folder)].map(({ id, name, mimeType }) =>
      mimeType === kFolderType ? this.paths(id, `${above}${name}/`) : { [id]: above + name },
    );
    return Object.assign({}, ...parts);
  }

  folders(folder: string) {
    return [...this.#inside(folder)].filter(({ mimeType }) => mimeType === kFolderType);
  }

  get hasGrants() {
    return this.#refreshTokens.size > 0;
  }

  expireAccessTokens() {
    this.#accessTokens.clear();
  }

  revokeGrants() {
    this.#refreshTokens.clear();
  }

  #add(facts: Pick<DriveFile, "id" | "name" | "mimeType" | "parents">) {
    const time = "2024-03-05T10:00:00.000Z";
    const file = { trashed: false, createdTime: time, modifiedTime: time, ...facts };
    this.#files.set(file.id, file);
    for (const parent of file.parents) this.#inside(parent).add(file);
    return file.id;
  }

  #inside(folder: string) {
    return this.#children.get(folder) ?? this.#children.set(folder, new Set()).get(folder)!;
  }

  protected answer(request: WebRequest): WebReply {
    const call = `${request.method} ${request.path}`;
    const form = () => Object.fromEntries(new URLSearchParams(request.body));
    if (call === "GET /o/oauth2/v2/auth") return this.#authorize(request.query);
    if (call === "POST /token") return this.#token(form());
    if (call === "POST /revoke") return this.#revoke(form()["token"] ?? "");
    const token = request.headers.authorization?.replace("Bearer ", "") ?? "";
    const consent = this.#refreshTokens.get(this.#accessTokens.get(token) ?? "");
    if (!consent) return driveError(401, "authError");
    if (call === "GET /drive/v3/about") {
      return request.query.get("fields") === "user"
        ? ok({ user: { emailAddress: consent.user } })
        : driveError(400, "required");
    }
    if (consent.scope !== kDriveScope) return driveError(403, "insufficientPermissions");
    if (call === "GET /drive/v3/files") return this.#list(request.query);
    if (call === "POST /drive/v3/files") return this.#create(JSON.parse(request.body));
    if (call === "GET /drive/v3/files/generateIds")
      return ok({ ids: [[...this.#freeIds.add(newId())].at(-1)] });
    const id = /^\/drive\/v3\/files\/([\w-]+)$/.exec(request.path)?.[1];
    const file = this.#files.get(id === "root" ? kMyDrive : (id ?? ""));
    if (!file) return driveError(404, "notFound");
    if (request.method === "PATCH") return this.#update(file, request);
    return request.method === "GET"
      ? ok(pick(file, request.query.get("fields")))
      : driveError(405, "notAllowed");
  }

  // --- OAuth ---

  #newSecret(kind: string) {
    this.secrets.push(`${kind}-${newId()}`);
    return this.secrets.at(-1)!;
  }

  #authorize(asked: URLSearchParams): WebReply {
    const redirect = asked.get("redirect_uri") ?? "";
    if (asked.get("client_id") !== this.credentials.client_id) return oauthError(401, "invalid_client");
    if (!redirect.startsWith("http://127.0.0.1:")) return oauthError(400, "redirect_uri_mismatch");
    if (asked.get("response_type") !== "code" || asked.get("code_challenge_method") !== "S256")
      return oauthError(400, "invalid_request");
    const code = this.#newSecret("code");
    if (this.agrees)
      this.#codes.set(code, { user: this.user, scope: this.ticksDrive ? asked.get("scope")! : "", asked });
    const back = new URLSearchParams({
      ...(this.agrees ? { code } : { error: "access_denied" }),
      state: asked.get("state")!,
    });
    return { status: 302, headers: { Location: `${redirect}?${back}` } };
  }

  #token(form: Record<string, string>): WebReply {
    const { client_id, client_secret, grant_type, code = "", code_verifier = "", refresh_token = "" } = form;
    if (client_id !== this.credentials.client_id || client_secret !== this.credentials.client_secret)
      return oauthError(401, "invalid_client");
    if (grant_type === "refresh_token") {
      return this.#refreshTokens.has(refresh_token)
        ? ok(this.#access(refresh_token))
        : oauthError(400, "invalid_grant");
    }
    const consent = this.#codes.get(code);
    this.#codes.delete(code);
    const challenge = createHash("sha256").update(code_verifier).digest("base64url");
    if (
      consent?.asked.get("code_challenge") !== challenge ||
      consent.asked.get("redirect_uri") !== form["redirect_uri"]
    ) {
      return oauthError(400, "invalid_grant");
    }
    const refresh = this.#newSecret("refresh");
    this.#refreshTokens.set(refresh, consent);
    const isOffline =
      consent.asked.get("access_type") === "offline" && consent.asked.get("prompt") === "consent";
    return ok({ ...this.#access(refresh), ...(isOffline && { refresh_token: refresh }) });
  }

  #access(refresh: string) {
    const access_token = this.#newSecret("access");
    this.#accessTokens.set(access_token, refresh);
    return {
      access_token,
      expires_in: 3599,
      token_type: "Bearer",
      scope: this.#refreshTokens.get(refresh)!.scope,
    };
  }

  #revoke(token: string): WebReply {
    return this.#refreshTokens.delete(this.#accessTokens.get(token) ?? token)
      ? ok({})
      : oauthError(400, "invalid_token");
  }

  // --- Drive ---

  #list(query: URLSearchParams): WebReply {
    const [, folder, type] =
      /^'([\w-]+)' in parents and trashed=false(?: and mimeType='([^']+)')?$/.exec(query.get("q") ?? "") ??
      [];
    if (!folder) return driveError(400, "invalid");
    const all = [...this.#inside(folder)].filter(
      ({ trashed, mimeType }) => !trashed && (!type || mimeType === type),
    );
    const begin = Number(query.get("pageToken") ?? 0);
    const end = query.has("pageToken") ? begin + this.pageSize : 0;
    const fields = query.get("fields");
    const tellsNext = end < all.length && (!fields || fields.includes("nextPageToken"));
    const files = all.slice(begin, end).map((file) => pick(file, /files\((.*)\)/.exec(fields ?? "")?.[1]));
    return ok({ files, ...(tellsNext && { nextPageToken: String(end) }) });
  }

  #create({ id, name, mimeType, parents }: DriveFile): WebReply {
    if (this.#files.has(id)) return driveError(409, "duplicate");
    if (id !== undefined && !this.#freeIds.delete(id)) return driveError(400, "fileIdNotUsable");
    if (parents.length > 1) return driveError(403, "cannotAddParent");
    if (!this.#files.has(parents[0]!)) return driveError(404, "notFound");
    return ok(pick(this.file(this.#add({ id: id ?? newId(), name, mimeType, parents }))));
  }

  #update(file: DriveFile, { query, body }: WebRequest): WebReply {
    const changes = JSON.parse(body || "{}");
    if ("parents" in changes) return driveError(403, "fieldNotWritable");
    const parents = new Set(file.parents.filter((parent) => parent !== query.get("removeParents")));
    if (query.has("addParents")) parents.add(query.get("addParents")!);
    if (parents.size > 1) return driveError(403, "cannotAddParent");
    const [parent = kMyDrive] = parents;
    if (this.#files.get(parent)?.mimeType !== kFolderType) return driveError(404, "notFound");
    this.move(file.id, parent);
    file.name = changes.name ?? file.name;
    return ok(pick(file));
  }
}
