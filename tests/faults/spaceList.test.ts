// The program is killed, or the disk fails, at each step of saving the list of Spaces. After the next start the
// list is the old or the new one, and it is the one that the program had told.
import { expect, test } from "vitest";
import { makeHome, startQuorva, type Quorva } from "../program/quorva";
import { FailingDisk, type Trouble } from "./failingDisk";

const names = async (quorva: Quorva) => (await quorva.call("get_spaces", {})).map(({ name }) => name).sort();

async function addSecondSpace(trouble: Trouble) {
  const home = makeHome();
  const disk = new FailingDisk(`${home}/.disk`, {});
  const data = { XDG_DATA_HOME: `${home}/data` }; // The disk spares hidden folders.
  const endpoints = "service=http://127.0.0.1:9";
  const quorva = await startQuorva(home, { endpoints, environment: { ...data, ...disk.environment } });
  const add = (name: string) =>
    quorva.call("create_space", { name, folderPath: `${home}/${name}`, prompt: "" });
  await add("first");

  disk.begin(trouble);
  const answered = add("second").then(
    () => ["first", "second"],
    (error) => (expect(error).toContain("Failed to write spaces file: "), ["first"]),
  );
  const told = await Promise.race([answered, quorva.ended.then(() => undefined)]);
  const { steps, place } = disk.end();
  if (told && trouble.error) expect(await names(quorva), place).toEqual(told);
  await quorva.kill();

  const next = await startQuorva(home, { endpoints, environment: data });
  expect(told ? [told] : [["first"], ["first", "second"]], place).toContainEqual(await names(next));
  await next.kill();
  return steps;
}

test("a save of the list of Spaces", async () => {
  const steps = await addSecondSpace({ step: 0 });
  expect(steps).toBeGreaterThan(2);
  const troubles = [{}, { error: "EIO" }, { error: "ENOSPC", lasts: true }] as const;
  for (let step = 1; step <= steps; ++step)
    await Promise.all(troubles.map((trouble) => addSecondSpace({ ...trouble, step })));
});
