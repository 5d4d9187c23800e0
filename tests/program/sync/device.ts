// One computer of a person who syncs: the real program in a home of its own, behind a line of its own.
import { execFileSync } from "node:child_process";
import { expect } from "vitest";
import { emailOf } from "../../../ui/account/tokenClaims";
import type { Rule } from "../../../ui/generated/commands";
import { write } from "../folder";
import { makeHome, startQuorva, type Quorva } from "../quorva";
import { pointAt, type SharedService } from "../sharedService";
import { startLine } from "./line";

export interface Membership {
  token: string;
  teamId: string;
}

export interface Entity {
  id: string;
  name: string;
  kind: string;
  properties: string;
  files: number;
}

export const newRule = (id: string, more: Partial<Rule> = {}) => ({
  ...{ id, name: id, enabled: true, ...more },
  conditions: { conditions: [{ field: "file.extension", comparator: "equals", value: ".pdf" }] },
  actions: [{ actionType: "MOVE", params: { destination: "Papers" } }],
});

export function sqlite<Row>(database: string, sql: string): Row[] {
  const rows = execFileSync("sqlite3", ["-json", "-cmd", ".timeout 60000", database, sql], {
    encoding: "utf8",
  });
  return JSON.parse(rows || "[]") as Row[];
}

export class Device {
  quorva!: Quorva;
  id = "";
  secondsBehind = 0; // Of its clock, from its next start on.
  readonly letters: string[] = []; // Whom each of them names.

  private constructor(
    readonly home: string,
    readonly line: Awaited<ReturnType<typeof startLine>>,
    public member: Membership,
    readonly models: string,
  ) {}

  // `models`: the endpoints of the model server that reads its files.
  static async start(service: SharedService, member: Membership, { models = "", secondsBehind = 0 } = {}) {
    const device = new Device(makeHome(), await startLine(service), member, models);
    pointAt(device.home, device.line.address);
    device.secondsBehind = secondsBehind;
    await device.#start();
    const { call } = device.quorva;
    device.id = await call("get_or_create_device_id", {});
    await device.signIn(member.token);
    await device.work(member);
    for (const key of ["tos_accepted", "content_analysis_enabled"])
      await call("save_setting", { key, value: "true" });
    if (models) await call("save_llm_settings", { request: { strategy: "byok", openaiApiKey: "sk-1" } });
    return device;
  }

  async #start() {
    let environment = {};
    if (this.secondsBehind) {
      const library = `${this.home}/slow_clock.so`;
      execFileSync("cc", ["-shared", "-fPIC", "-o", library, "tests/program/sync/slow_clock.c"]);
      environment = { LD_PRELOAD: library, SECONDS_BEHIND: String(this.secondsBehind) };
    }
    this.quorva = await startQuorva(this.home, { endpoints: this.models, environment });
  }

  // In place of whoever was signed in. The rules that they make are theirs.
  async signIn(accessToken: string) {
    this.member = { ...this.member, token: accessToken };
    const email = emailOf(accessToken);
    await this.quorva.call("save_auth_tokens", { accessToken, refreshToken: "", email });
  }

  async killAndStart() {
    await this.quorva.kill();
    await this.#start();
  }

  // What they correct from now on is meant for this team. An empty one is their personal account.
  async work(member: Membership) {
    this.member = member;
    await this.quorva.call("fetch_team_policy", { ...member });
  }

  syncRules() {
    return this.quorva.call("sync_rules", { token: this.member.token });
  }

  syncGraph() {
    return this.quorva.call("sync_knowledge_graph", { ...this.member, deviceId: this.id });
  }

  // Without what differs from one device to the next: their runs, and the order of equal priorities.
  async rules() {
    const rules = await this.quorva.call("get_rules", {});
    return rules
      .map((rule) => ({ ...rule, lastExecutedAt: null }))
      .sort((a, b) => a.id!.localeCompare(b.id!));
  }

  // Reads a new letter that names this person.
  async read(person: string) {
    const number = this.letters.push(person);
    const name = `letter ${number}.txt`;
    write(`${this.home}/Papers`, { [name]: `a letter to ${person}, and it is number ${number}` });
    const filePath = `${this.home}/Papers/${name}`;
    await this.quorva.call("ingest_single_file", { filePath, deviceId: this.id });
  }

  select<Row>(sql: string): Row[] {
    return sqlite(`${this.home}/.local/share/com.quorva.direct/quorva.db`, sql);
  }

  entities(which = "1"): Entity[] {
    return this.select(
      `SELECT id, name, kind, properties, (SELECT count(*) FROM entity_mentions WHERE entity_id = id) AS files
       FROM entities WHERE NOT tombstone AND ${which} ORDER BY name`,
    );
  }

  // The full-text index has exactly the live entities, and under the names that they have now.
  async expectSoundIndex(names: string[]) {
    expect(this.select("SELECT id FROM entities_fts_docsize ORDER BY id")).toEqual(
      this.select("SELECT rowid AS id FROM entities WHERE NOT tombstone ORDER BY rowid"),
    );
    const live = this.entities();
    for (const query of names) {
      const found = await this.quorva.call("search_entities_cmd", { query });
      expect(found.map(({ id }) => id)).toEqual(
        live.filter(({ name }) => name === query).map(({ id }) => id),
      );
    }
  }
}
