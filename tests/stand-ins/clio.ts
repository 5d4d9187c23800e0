// A server that plays Clio: its OAuth pages, its API, and the storage behind `put_url`. It refuses what the real
// one refuses. It runs in the test's own process, so a test looks into it and changes it as it likes.
//
//   const clio = await startClio({ matters: [{ id: 57, display_number: "00057-Smith", client: "Ann Smith" }] });
//   onTestFinished(clio.close);
//   clio.redirect = `${service}/api/integrations/clio/callback`;   // As registered with clio.credentials.
//   const quorva = await startQuorva(home, { endpoints: clio.endpoints });
//
// /oauth/authorize asks nobody: `clio.user` agrees at once, unless `clio.agrees` is false. Trouble comes from
// `clio.meddle`, which stands between each request and its answer:
//
//   clio.meddle = (request, answer) => (request.step === "finalize" ? (answer(), kLost) : answer());
import { randomBytes, randomUUID } from "node:crypto";
import { once } from "node:events";
import { createServer, type IncomingHttpHeaders, type IncomingMessage } from "node:http";
import type { AddressInfo } from "node:net";

export type ClioUser = { id: number; email: string; name: string };
export const kLawyer: ClioUser = { id: 4321, email: "ann@lee-law.example", name: "Ann Lee" };

export type ClioMatter = {
  id: number;
  display_number?: string;
  description?: string;
  client?: string;
  status?: string; // "Open" unless it is given.
  updated_at?: string;
};

export type ClioDocument = {
  id: number;
  name: string;
  matter: number;
  description: string;
  category?: number;
  uuid: string;
  content?: Buffer; // Once it was stored. Of a huge one only the beginning is kept.
  size?: number;
  isFinalized: boolean;
  deleted_at?: string;
};

export type ClioRequest = {
  step: keyof typeof kSteps | "unknown";
  method: string;
  path: string;
  query: URLSearchParams;
  headers: IncomingHttpHeaders;
  body: Buffer;
  size: number; // Of the whole body.
};

export type ClioReply = { status: number; headers?: Record<string, string>; body?: unknown };
export const kLost: ClioReply = { status: 0 }; // The connection is reset.
export const clioError = (status: number, type: string, message = type): ClioReply => ({
  status,
  body: { error: { type, message } },
});

const kSteps = {
  authorize: /^GET \/oauth\/authorize$/,
  token: /^POST \/oauth\/token$/,
  deauthorize: /^POST \/oauth\/deauthorize$/,
  "who am i": /^GET \/api\/v4\/users\/who_am_i(\.json)?$/,
  matters: /^GET \/api\/v4\/matters(\.json)?$/,
  matter: /^GET \/api\/v4\/matters\/\d+(\.json)?$/,
  categories: /^GET \/api\/v4\/document_categories(\.json)?$/,
  actions: /^GET \/api\/v4\/custom_actions(\.json)?$/,
  "create action": /^POST \/api\/v4\/custom_actions(\.json)?$/,
  "update action": /^PATCH \/api\/v4\/custom_actions\/\d+(\.json)?$/,
  create: /^POST \/api\/v4\/documents(\.json)?$/,
  store: /^PUT \/storage\/\d+$/,
  finalize: /^PATCH \/api\/v4\/documents\/\d+(\.json)?$/,
  document: /^GET \/api\/v4\/documents\/\d+(\.json)?$/,
};

const kPageSize = 200;
const kMostByOffset = 10_000; // Of a list in any other order than that of the ids.
const kApiVersion = /^4\.0\.\d+$/;
const kTokenSeconds = 604_800;
const kNonceTime = 60_000;
const kUploadTime = 3_600_000; // For which an upload's address is good.
const kMostKept = 16 << 20;
const kPutHeaders = [
  { name: "x-amz-server-side-encryption", value: "AES256" },
  { name: "x-amz-meta-origin", value: "stand-in" },
];

const secret = (kind: string) => `${kind}-${randomBytes(16).toString("hex")}`;
const idIn = ({ path }: ClioRequest) => Number(/(\d+)(\.json)?$/.exec(path)![1]);
function dataOf({ headers, body }: ClioRequest) {
  if (!headers["content-type"]?.startsWith("application/json")) throw new Error("The body is not JSON");
  return JSON.parse(body.toString()).data;
}
const bearerOf = ({ headers }: ClioRequest) => /^Bearer (.+)/.exec(headers.authorization ?? "")?.[1] ?? "";
const oauthError = (status: number, error: string): ClioReply => ({ status, body: { error } });
const notFound = clioError(404, "NotFound");

// What `fields` ("id,client{id,name}") asks of a record. Without it that is the id and the etag.
function pick(record: Record<string, any>, fields?: string | null): object {
  if (!fields) return { id: record["id"], etag: '"1"' };
  const picked = [...fields.matchAll(/(\w+)(?:\{([^}]*)\})?/g)].map(([, name, inner]) => {
    if (!(name! in record)) throw new Error(`${name} is not a valid field`);
    const value = record[name!] ?? null;
    return [name, value && typeof value === "object" && !Array.isArray(value) ? pick(value, inner) : value];
  });
  return Object.fromEntries(picked);
}

const one = (request: ClioRequest, record: object, status = 200): ClioReply => ({
  status,
  body: { data: pick(record, request.query.get("fields")) },
});

const matterRecord = ({ id, display_number, description, client, status, updated_at }: ClioMatter) => ({
  ...{ id, display_number, description, status: status ?? "Open" },
  client: client === undefined ? null : { id: id + 1_000_000, name: client },
  updated_at: updated_at ?? "2026-01-05T09:00:00-08:00",
});

async function readRequest(incoming: IncomingMessage): Promise<ClioRequest> {
  const kept: Buffer[] = [];
  let size = 0;
  for await (const piece of incoming) {
    if (size < kMostKept) kept.push(piece);
    size += piece.length;
  }
  const { pathname: path, searchParams: query } = new URL(incoming.url!, "http://stand-in");
  const { method = "", headers } = incoming;
  const found = Object.entries(kSteps).find(([, pattern]) => pattern.test(`${method} ${path}`));
  const step = (found?.[0] ?? "unknown") as ClioRequest["step"];
  return { step, method, path, query, headers, body: Buffer.concat(kept), size };
}

export class Clio {
  url = "";
  readonly credentials = { client_id: "quorva-at-clio", client_secret: secret("secret") };
  redirect = "";
  user = kLawyer; // Who is signed in to Clio in the browser.
  agrees = true;
  forbidden: ClioRequest["step"][] = []; // What the person's role, or the registered program, may not do.

  matters: ClioMatter[] = [];
  categories: { id: number; name?: string }[] = [];
  actions: { id: number; label: string; target_url: string; ui_reference: string }[] = [];
  requestsPerMinute = 50; // For each token.
  minute = 60_000;
  now = Date.now;
  meddle = (_: ClioRequest, answer: () => ClioReply): ClioReply | Promise<ClioReply> => answer();

  readonly requests: ClioRequest[] = [];
  readonly secrets = [this.credentials.client_secret]; // All that were handed out, to look for in files and logs.

  readonly #documents = new Map<number, ClioDocument>();
  readonly #codes = new Map<string, ClioUser>();
  readonly #refreshTokens = new Map<string, ClioUser>();
  readonly #accessTokens = new Map<string, { user: ClioUser; refresh: string; until: number }>();
  readonly #minutes = new Map<string, { begin: number; requests: number }>();
  readonly #nonces = new Map<string, { user: number; matter: number; until: number }>();
  readonly #signatures = new Map<number, { text: string; until: number }>();
  readonly #server = createServer({ requestTimeout: 0, noDelay: true }, async (incoming, response) => {
    const request = await readRequest(incoming).catch(() => undefined);
    if (!request) return; // The caller left midway.
    this.requests.push(request);
    const { status, headers, body } = await this.meddle(request, () => this.#answer(request));
    if (status === kLost.status) return void incoming.socket.resetAndDestroy();
    response.writeHead(status, { "Content-Type": "application/json", ...headers });
    response.end(typeof body === "string" ? body : JSON.stringify(body));
  });

  get endpoints() {
    return `clio=${this.url}`;
  }

  async listen() {
    await once(this.#server.listen(0, "127.0.0.1"), "listening");
    this.url = `http://127.0.0.1:${(this.#server.address() as AddressInfo).port}`;
  }

  close = () => {
    this.#server.close();
    this.#server.closeAllConnections();
  };

  // Those that the firm sees.
  documents() {
    return [...this.#documents.values()].filter(({ isFinalized, deleted_at }) => isFinalized && !deleted_at);
  }

  count(step: ClioRequest["step"]) {
    return this.requests.filter((request) => request.step === step).length;
  }

  // What the person's consent buys.
  grant(user = this.user) {
    const refresh_token = this.#newSecret("refresh");
    this.#refreshTokens.set(refresh_token, user);
    return { ...this.#newAccessToken(refresh_token), refresh_token };
  }

  isGood(accessToken: string) {
    return (this.#accessTokens.get(accessToken)?.until ?? 0) > this.now();
  }

  expireAccessTokens() {
    this.#accessTokens.clear();
  }

  revokeGrants() {
    this.#accessTokens.clear();
    this.#refreshTokens.clear();
  }

  // Where the browser goes when the person clicks the first custom action on a matter's page.
  clickAction(matter: number, target = this.actions[0]!.target_url) {
    const custom_action_nonce = secret("nonce");
    this.#nonces.set(custom_action_nonce, { user: this.user.id, matter, until: this.now() + kNonceTime });
    const values = { user_id: String(this.user.id), subject_url: `/api/v4/matters/${matter}` };
    return `${target}?${new URLSearchParams({ ...values, custom_action_nonce })}`;
  }

  #answer(request: ClioRequest): ClioReply {
    try {
      if (request.step === "unknown") return notFound;
      if (request.step === "authorize") return this.#authorize(request);
      if (request.step === "token") return this.#token(request);
      if (request.step === "store") return this.#store(request);
      const token = bearerOf(request);
      if (!this.isGood(token)) return clioError(401, "UnauthorizedError");
      if (request.step === "deauthorize") return this.#deauthorize(request);
      return this.#overLimit(token) ?? this.#api(request, this.#accessTokens.get(token)!.user);
    } catch (error) {
      return clioError(400, "ArgumentError", String(error));
    }
  }

  // --- OAuth ---

  #newSecret(kind: string) {
    this.secrets.push(secret(kind));
    return this.secrets.at(-1)!;
  }

  #newAccessToken(refresh: string) {
    const access_token = this.#newSecret("access");
    const user = this.#refreshTokens.get(refresh)!;
    this.#accessTokens.set(access_token, { user, refresh, until: this.now() + kTokenSeconds * 1000 });
    return { token_type: "bearer", access_token, expires_in: kTokenSeconds };
  }

  #authorize({ query }: ClioRequest): ClioReply {
    if (query.get("client_id") !== this.credentials.client_id) return oauthError(400, "invalid_client");
    if (query.get("redirect_uri") !== this.redirect) return oauthError(400, "invalid_redirect_uri");
    if (query.get("response_type") !== "code") return oauthError(400, "unsupported_response_type");
    const code = secret("code");
    if (this.agrees) this.#codes.set(code, this.user);
    const back = new URLSearchParams(this.agrees ? { code } : { error: "access_denied" });
    if (query.has("state")) back.set("state", query.get("state")!);
    return { status: 302, headers: { Location: `${this.redirect}?${back}` } };
  }

  #token({ headers, body }: ClioRequest): ClioReply {
    if (!headers["content-type"]?.startsWith("application/x-www-form-urlencoded"))
      return oauthError(400, "invalid_request");
    const form = Object.fromEntries(new URLSearchParams(body.toString()));
    const { client_id, client_secret, grant_type, code = "", redirect_uri, refresh_token = "" } = form;
    if (client_id !== this.credentials.client_id || client_secret !== this.credentials.client_secret)
      return oauthError(401, "invalid_client");
    if (grant_type === "refresh_token") {
      if (!this.#refreshTokens.has(refresh_token)) return oauthError(400, "invalid_grant");
      return { status: 200, body: this.#newAccessToken(refresh_token) }; // And no new refresh token.
    }
    if (grant_type !== "authorization_code") return oauthError(400, "unsupported_grant_type");
    const user = this.#codes.get(code);
    this.#codes.delete(code);
    if (!user || redirect_uri !== this.redirect) return oauthError(400, "invalid_grant");
    return { status: 200, body: this.grant(user) };
  }

  #deauthorize({ body }: ClioRequest): ClioReply {
    const refresh = this.#accessTokens.get(new URLSearchParams(body.toString()).get("token") ?? "")?.refresh;
    if (!refresh) return oauthError(400, "invalid_request");
    this.#refreshTokens.delete(refresh);
    for (const [token, known] of this.#accessTokens) {
      if (known.refresh === refresh) this.#accessTokens.delete(token);
    }
    return { status: 200 };
  }

  // --- The API ---

  #overLimit(token: string): ClioReply | undefined {
    let minute = this.#minutes.get(token);
    if (!minute || this.now() >= minute.begin + this.minute) minute = { begin: this.now(), requests: 0 };
    this.#minutes.set(token, minute);
    if (++minute.requests <= this.requestsPerMinute) return undefined;
    const seconds = Math.ceil((minute.begin + this.minute - this.now()) / 1000);
    return { ...clioError(429, "RateLimited"), headers: { "Retry-After": String(seconds) } };
  }

  #api(request: ClioRequest, user: ClioUser): ClioReply {
    const version = request.headers["x-api-version"];
    if (version && !kApiVersion.test(String(version))) return clioError(410, "GoneError");
    if (this.forbidden.includes(request.step)) return clioError(403, "ForbiddenError");
    switch (request.step) {
      case "who am i":
        return one(request, user);
      case "matters": {
        const status = request.query.get("status");
        const fits = (matter: ClioMatter) => !status || (matter.status ?? "Open").toLowerCase() === status;
        return this.#page(request, this.matters, matterRecord, fits);
      }
      case "matter":
        return this.#matter(request, user);
      case "categories":
        return this.#page(request, this.categories, ({ id, name }) => ({ id, name }));
      case "actions":
        return this.#page(request, this.actions, (action) => action);
      case "create action":
        this.actions.push({ ...dataOf(request), id: this.actions.length + 1 });
        return one(request, this.actions.at(-1)!, 201);
      case "update action": {
        const action = this.actions.find(({ id }) => id === idIn(request));
        return action ? one(request, Object.assign(action, dataOf(request))) : notFound;
      }
      case "create":
        return this.#create(request);
      default: {
        const document = this.#documents.get(idIn(request));
        if (!document) return notFound;
        if (request.step === "finalize") return this.#finalize(request, document);
        return one(request, this.#documentRecord(document));
      }
    }
  }

  // By id it goes on behind the last one; in any other order it counts, and misses what has changed its place.
  #page<T extends { id: number }>(
    request: ClioRequest,
    given: T[],
    record: (each: T) => object,
    fits = (_: T) => true,
  ): ClioReply {
    const query = new URLSearchParams(request.query);
    const limit = Number(query.get("limit") ?? kPageSize);
    if (!(limit >= 1 && limit <= kPageSize)) return clioError(400, "ArgumentError", "limit must be 1 to 200");
    const isById = query.get("order") === "id(asc)";
    const all = isById ? given.toSorted((one, other) => one.id - other.id) : given;
    const token = Number(Buffer.from(query.get("page_token") ?? "", "base64url").toString());
    let at = isById ? all.findIndex(({ id }) => id > token) : token;
    if (at < 0) at = all.length;
    if (!isById && at >= kMostByOffset) return clioError(422, "ArgumentError", "Order by id to read on");

    const data: object[] = [];
    for (; at < all.length && data.length < limit; ++at) {
      if (fits(all[at]!)) data.push(pick(record(all[at]!), query.get("fields")));
    }
    const next = isById ? (all[at - 1]?.id ?? 0) : at;
    query.set("page_token", Buffer.from(String(next)).toString("base64url"));
    const paging = at < all.length ? { next: `${this.url}${request.path}?${query}` } : {};
    return { status: 200, body: { data, meta: { paging } } };
  }

  #matter(request: ClioRequest, user: ClioUser): ClioReply {
    const nonce = request.query.get("custom_action_nonce");
    if (nonce !== null) {
      const click = this.#nonces.get(nonce);
      this.#nonces.delete(nonce);
      const isGood = click?.user === user.id && click.matter === idIn(request) && click.until > this.now();
      if (!isGood) return clioError(403, "ForbiddenError", "The nonce is not valid");
    }
    const matter = this.matters.find(({ id }) => id === idIn(request));
    return matter ? one(request, matterRecord(matter)) : notFound;
  }

  // --- Documents ---

  #documentRecord({ id, name, uuid, isFinalized, deleted_at }: ClioDocument) {
    const put_url = `${this.url}/storage/${id}?signature=${this.#signatures.get(id)?.text}`;
    const latest_document_version = {
      id,
      uuid,
      fully_uploaded: isFinalized,
      put_url,
      put_headers: kPutHeaders,
    };
    return { id, name, deleted_at, latest_document_version };
  }

  #create(request: ClioRequest): ClioReply {
    const { name, parent, description, document_category: category } = dataOf(request);
    if (!name || Buffer.byteLength(name) > 255)
      return clioError(422, "RecordInvalid", "The name is not valid");
    if (parent.type !== "Matter" || !this.matters.some(({ id }) => id === parent.id)) return notFound;
    if (category !== undefined && !this.categories.some(({ id }) => id === category.id)) return notFound;
    const id = 9001 + this.#documents.size;
    const facts = { name, description, matter: parent.id, category: category?.id };
    this.#documents.set(id, { id, ...facts, uuid: randomUUID(), isFinalized: false });
    this.#signatures.set(id, { text: this.#newSecret("signature"), until: this.now() + kUploadTime });
    return one(request, this.#documentRecord(this.#documents.get(id)!), 201);
  }

  #store(request: ClioRequest): ClioReply {
    const { headers, query, body, size } = request;
    const refuse = (status: number, code: string) => ({
      status,
      body: `<Error><Code>${code}</Code></Error>`,
    });
    if (headers["content-length"] === undefined) return refuse(411, "MissingContentLength");
    if (headers.authorization !== undefined) return refuse(400, "InvalidArgument");
    const signature = this.#signatures.get(idIn(request));
    const isSigned =
      query.get("signature") === signature?.text &&
      kPutHeaders.every(({ name, value }) => headers[name] === value) &&
      headers["content-type"] === undefined;
    if (!isSigned) return refuse(403, "SignatureDoesNotMatch");
    if (signature!.until <= this.now()) return refuse(403, "AccessDenied");
    Object.assign(this.#documents.get(idIn(request))!, { content: body, size });
    return { status: 200 };
  }

  #finalize(request: ClioRequest, document: ClioDocument): ClioReply {
    const { uuid, fully_uploaded } = dataOf(request);
    if (document.deleted_at) return notFound;
    if (uuid !== document.uuid || fully_uploaded !== true) return clioError(400, "ArgumentError");
    if (document.isFinalized) return clioError(422, "RecordInvalid", "The version is uploaded already");
    if (!document.content) return clioError(400, "UploadNotFoundError");
    document.isFinalized = true;
    return one(request, this.#documentRecord(document));
  }
}

export async function startClio(
  given: Partial<Pick<Clio, "matters" | "categories" | "requestsPerMinute" | "minute" | "user">> = {},
) {
  const clio = Object.assign(new Clio(), given);
  await clio.listen();
  return clio;
}
