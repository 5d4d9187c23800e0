// Where the programs under test lie. QUORVA_BUILD names another build folder, such as build/sanitize.
import { resolve } from "node:path";

export const kPrograms = resolve(process.env["QUORVA_BUILD"] ?? "build", "bin");
export const kHost = `${kPrograms}/quorva-host`;
export const kQuorva = `${kPrograms}/quorva`;
export const kService = `${kPrograms}/quorva-service`;
