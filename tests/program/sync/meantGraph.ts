// What people mean by their corrections, told without ids: of each thing that letters name, what is said of it in
// one account. A thing is called by the name that the letters have.
export type Field = "name" | "kind" | "mark";
export type Words = Partial<Record<Field, string>>;

interface Said {
  time: number;
  text: string;
}

export interface Group {
  things: string[];
  said: Partial<Record<Field, Said>>;
  life?: { time: number; isLive: boolean }; // None as long as nobody has said anything.
}

const newer = <Word extends { time: number }>(one?: Word, other?: Word) =>
  !one || (other && other.time > one.time) ? other : one;

// One team. What is joined there is one group.
export class MeantGraph {
  groups: Group[];

  constructor(things: string[]) {
    this.groups = things.map((thing) => ({ things: [thing], said: {} }));
  }

  of = (things: string[]) =>
    this.groups.filter((group) => group.things.some((thing) => things.includes(thing)));

  say(group: Group, time: number, words: Words) {
    for (const [field, text] of Object.entries(words)) group.said[field as Field] = { time, text };
    group.life = { time, isLive: true };
  }

  join(one: Group, other: Group) {
    const said: Group["said"] = {};
    for (const field of ["name", "kind", "mark"] as const) {
      const word = newer(one.said[field], other.said[field]);
      if (word) said[field] = word;
    }
    const life = newer(one.life, other.life);
    const joined = { things: [...one.things, ...other.things], said, ...(life && { life }) };
    this.groups = [...this.groups.filter((group) => group !== one && group !== other), joined];
  }
}

export const nameOf = ({ said, things }: Group) => said.name?.text ?? things[0]!;

// What one person sees: the teams together with their own account. What they have said there stays until they say
// something else.
export class MeantView {
  readonly #own: { things: string[]; field: Field; said: Said }[] = [];
  readonly #joined: string[][] = [];
  readonly #deleted = new Map<string, number>();

  say(things: string[], time: number, words: Words) {
    for (const [field, text] of Object.entries(words)) {
      this.forget(things, field as Field);
      this.#own.push({ things, field: field as Field, said: { time, text } });
    }
  }

  join = (things: string[]) => void this.#joined.push(things);

  forget(things: string[], field?: Field) {
    for (let place = this.#own.length; place-- > 0;) {
      const own = this.#own[place]!;
      if ((!field || own.field === field) && own.things.some((thing) => things.includes(thing)))
        this.#own.splice(place, 1);
    }
  }

  delete(things: string[], time: number) {
    this.forget(things);
    for (const thing of things) this.#deleted.set(thing, time);
  }

  rows(things: string[], teams: MeantGraph[]) {
    const unions = [...this.#joined, ...teams.flatMap(({ groups }) => groups.map((group) => group.things))];
    const rows = unions.reduce(
      (rows, union) => {
        const [touched, others] = [true, false].map((wanted) =>
          rows.filter((row) => row.some((thing) => union.includes(thing)) === wanted),
        );
        return [...others!, touched!.flat()];
      },
      things.map((thing) => [thing]),
    );
    return rows.flatMap((row) =>
      this.#show(
        row,
        teams.flatMap((team) => team.of(row)),
      ),
    );
  }

  #show(row: string[], groups: Group[]) {
    const own = this.#own.filter(({ things }) => things.some((thing) => row.includes(thing)));
    const deleted = Math.max(0, ...row.map((thing) => this.#deleted.get(thing) ?? 0));
    const told = groups.filter(({ life }) => life);
    const live = told.filter(({ life }) => life!.isLive && life!.time > deleted);
    if (!own.length && !live.length && (told.length || deleted)) return [];
    const newest = (field: Field) => {
      const words = own.filter((own) => own.field === field).map(({ said }) => said);
      const all = words.length ? words : live.flatMap(({ said }) => said[field] ?? []);
      return all.reduce<Said | undefined>(newer, undefined)?.text;
    };
    return {
      things: row,
      name: newest("name") ?? row,
      kind: newest("kind") ?? "person",
      mark: newest("mark"),
    };
  }
}
