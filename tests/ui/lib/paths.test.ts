import { expect, test } from "vitest";
import { folderOf, isInside, joinPath, nameOf, shortPath } from "../../../ui/lib/paths";

test.for([
  ["/home/t/in/a.txt", "a.txt", "/home/t/in"],
  ["/home/t/in/", "in", "/home/t"],
  ["/home", "home", "/"],
  ["/", "/", ""],
  ["/home/a\\b", "a\\b", "/home"],
  ["a.txt", "a.txt", ""],
])("%s is %s in %s", ([path, name, folder]) => {
  expect([nameOf(path!), folderOf(path!)]).toEqual([name, folder]);
});

test("a folder holds what lies below it, not what begins like it", () => {
  expect(joinPath("/", "a")).toBe("/a");
  expect(isInside("/home/t/in", "/home/t")).toBe(true);
  expect(isInside("/home/tom", "/home/t")).toBe(false);
  expect(shortPath("/home/t/in", "/home/t")).toBe("~/in");
  expect(shortPath("/home/t", "/home/t")).toBe("~");
  expect(shortPath("/home/tom", "/home/t")).toBe("/home/tom");
});
