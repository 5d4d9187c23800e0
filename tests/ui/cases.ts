// Tables that the tests of the core read as well, because both sides keep to the same rule.
import { readFileSync } from "node:fs";

export function cases<Row>(file: string, rule: string): Row[] {
  const tables = JSON.parse(readFileSync(`tests/cases/${file}.json`, "utf8")) as Record<string, Row[]>;
  return tables[rule]!;
}
