// A disk that fails, or a program that dies, at one chosen step: what failing_disk.cpp is told.
import { closeSync, openSync, readSync, writeSync } from "node:fs";
import { constants } from "node:os";
import { kPrograms } from "../program/programs";

const { ENOSPC, EIO, EBUSY, EACCES, EXDEV } = constants.errno;
export const kErrors = { ENOSPC, EIO, EBUSY, EACCES, EXDEV };

export interface Trouble {
  step: number;
  error?: keyof typeof kErrors; // Without one the program dies.
  lasts?: boolean; // All steps after it fail, too.
}

export interface DiskKind {
  hasTwoVolumes?: boolean; // Each folder is one of its own.
  lacksCarefulRenames?: boolean; // None that never replace.
  lacksUnnamedFiles?: boolean;
  failsLate?: boolean; // What fails has happened all the same, as on some servers.
}

const kSize = 8 * 4 + 1000;

export class FailingDisk {
  readonly environment: Record<string, string>;
  readonly #file: number;
  readonly #kind: DiskKind;

  constructor(path: string, kind: DiskKind) {
    this.#file = openSync(path, "w+");
    this.#kind = kind;
    this.#write({ step: 0 });
    this.environment = { LD_PRELOAD: `${kPrograms}/failing_disk.so`, QUORVA_DISK_WISHES: path };
  }

  // Counts from here.
  begin(trouble: Trouble) {
    this.#write(trouble);
  }

  // Since it began to count.
  steps() {
    return this.#read().readInt32LE(0);
  }

  // It is sound from now on. Answers how many steps there were, and at which the trouble came: "rename /home/ann/Papers/a.txt"
  end() {
    const state = this.#read();
    this.#write({ step: 0 });
    closeSync(this.#file);
    return { steps: state.readInt32LE(0), place: state.toString("utf8", 32).replace(/\0.*/s, "") };
  }

  #read() {
    const state = Buffer.alloc(kSize);
    readSync(this.#file, state, 0, state.length, 0);
    return state;
  }

  #write({ step, error, lasts }: Trouble) {
    const { hasTwoVolumes, lacksCarefulRenames, lacksUnnamedFiles, failsLate } = this.#kind;
    const flags = [lasts, hasTwoVolumes, lacksCarefulRenames, lacksUnnamedFiles, failsLate].map((flag) =>
      flag ? 1 : 0,
    );
    const state = new Int32Array(kSize / 4);
    state.set([0, step, error ? kErrors[error] : 0, ...flags]);
    writeSync(this.#file, state, 0, kSize, 0);
  }
}
