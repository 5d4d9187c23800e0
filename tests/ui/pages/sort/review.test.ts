import { expect, test } from "vitest";
import { Review, type PlanToReview } from "../../../../ui/pages/sort/state/review.svelte";

test("what stays stands apart, is never restored with the rest, and moves where the plan had it or the person says", () => {
  const stays = { targetFolder: "(stays)", leftInPlace: true, reason: "An installer" };
  const rows = [
    { file: "a.txt", targetFolder: "Work" },
    { file: "b.exe", ...stays, meantFolder: "Programs" },
    { file: "c.exe", ...stays },
  ];
  const review = new Review();
  review.open({ ...review.plan, folder: "/home/ann/In", rows, leftOut: new Set(["b.exe", "c.exe"]) });
  const moves = () => review.chosenRows.map(({ file, targetFolder }) => `${file} > ${targetFolder}`);

  review.skip(new Set(["a.txt", "b.exe", "c.exe"]));
  expect(review.counts).toMatchObject({ all: 3, planned: 1, selected: 0, leftInPlace: 2 });
  review.restoreAll();
  expect(moves()).toEqual(["a.txt > Work"]);

  review.sendFile("c.exe", "Old");
  review.skip(new Set());
  expect(moves()).toEqual(["a.txt > Work", "b.exe > Programs", "c.exe > Old"]);
  expect(review.counts).toMatchObject({ planned: 3, selected: 3, leftInPlace: 0 });
  expect(review.chosenRows[1]!.reason).toBeNull(); // Why it was to stay.

  review.skip(new Set(["b.exe"]));
  expect(review.rows[1]!.targetFolder).toBe("(stays)");

  review.resetEdits(); // Nobody has said any more where this one goes.
  expect(moves()).toEqual(["a.txt > Work"]);
  expect(review.counts.selected).toBe(1);
  review.skip(new Set());
  expect(moves()).toEqual(["a.txt > Work", "b.exe > Programs"]);
});

test("a photo's edits go and stay with it, whichever of the two the person changes", () => {
  const row = (name: string) => ({ file: name, sourcePath: `/home/ann/In/${name}`, targetFolder: "Photos" });
  const reasonPhrase = { code: "sort.belongs_to", facts: { file: "IMG_5.jpg" } } as const;
  const rows = [row("IMG_5.jpg"), { ...row("IMG_5.xmp"), reasonPhrase }, row("IMG_6.jpg")];
  const review = new Review();
  review.open({ ...review.plan, folder: "/home/ann/In", rows });
  const moves = () => review.chosenRows.map(({ file, targetFolder }) => `${file} > ${targetFolder}`);

  for (const { sourcePath } of rows.slice(0, 2)) {
    review.sendFile(sourcePath, "Rome");
    expect(moves()).toEqual(["IMG_5.jpg > Rome", "IMG_5.xmp > Rome", "IMG_6.jpg > Photos"]);
    review.resetEdits();
    review.skip(new Set([sourcePath]));
    expect(moves()).toEqual(["IMG_6.jpg > Photos"]);
    review.skip(new Set([...review.skipped].filter((key) => key !== sourcePath)));
    expect(moves()).toHaveLength(3);
  }
});

test("a file counts as unread only where that is why it stays", () => {
  const files = ["a.deb", "b.deb"].map((name) => ({
    name,
    path: `/home/ann/In/${name}`,
    readinessReason: "unsupported_type" as const,
  }));
  const rows = files.map(({ name, path }) => ({
    file: name,
    sourcePath: path,
    targetFolder: "(stays)",
    leftInPlace: true,
    reason: name === "a.deb" ? "Nobody asked for it" : null,
  }));
  const review = new Review();
  review.open({ ...review.plan, rows, unread: files as unknown as PlanToReview["unread"] });
  expect(review.counts).toMatchObject({ leftInPlace: 2, leftOfOtherKind: 1 });
});
