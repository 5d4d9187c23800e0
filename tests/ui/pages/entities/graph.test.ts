import { expect, test } from "vitest";
import { Camera } from "../../../../ui/pages/entities/graph/camera.svelte";
import { curveNear, curvesOf, pointOn } from "../../../../ui/pages/entities/graph/curves";
import { boundsOf, layOut } from "../../../../ui/pages/entities/graph/layout";
import { relationLabel } from "../../../../ui/entities/relationKinds";

const nodesOf = (count: number) =>
  Array.from({ length: count }, (_, n) => ({ id: `${n}`, name: `Person ${n}` }));
const edge = (source: number, target: number) => ({
  source: `${source}`,
  target: `${target}`,
  kind: "cites",
  corroboration: 1,
});

test.each([600, 2_000])("150 boxes around a hub, with %i edges, stay together and apart", (count) => {
  const edges = Array.from({ length: count }, (_, n) => edge(n < 150 ? 0 : n % 149, (n * 7) % 150));
  const boxes = [...layOut(nodesOf(150), edges).values()];
  expect(boundsOf(boxes).width).toBeLessThan(4_000);
  const covered = boxes.filter((a) =>
    boxes.some(
      (b) => a !== b && Math.abs(a.x - b.x) < (a.width + b.width) / 2 && Math.abs(a.y - b.y) < a.height,
    ),
  );
  expect(covered).toEqual([]);
});

test("an edge is found under the pointer, also beside the one that runs back; one without an end is not drawn", () => {
  const edges = [edge(0, 1), edge(1, 0), edge(0, 9)];
  const curves = curvesOf(edges, layOut(nodesOf(2), edges));
  expect(curves.map((curve) => curveNear(curves, pointOn(curve, 0.4), 6)?.edge)).toEqual(edges.slice(0, 2));
  expect(curveNear(curves, { x: 900, y: 900 }, 6)).toBeUndefined();
});

test("zooming keeps what is under the pointer, also at the limit", () => {
  const camera = new Camera(() => ({ x: 10, y: 20, width: 1_000, height: 500 }));
  camera.screen = { width: 500, height: 500 };
  const pointer = { x: 100, y: 400 };
  const before = camera.pointAt(pointer);
  camera.zoomBy(100, pointer);
  expect([camera.scale, camera.pointAt(pointer)]).toEqual([2, before]);
});

test("a large graph begins so near that it can be read, and is there whole when asked for", () => {
  const camera = new Camera(() => ({ x: 0, y: 0, width: 2_000, height: 1_000 }));
  camera.screen = { width: 500, height: 280 };
  expect(camera.scale * 12).toBeGreaterThan(9); // Its letters are 12 units high.
  const before = camera.scale;
  camera.zoomBy(1.2);
  expect(camera.scale).toBeGreaterThan(before);
  camera.showAll();
  expect(camera.scale).toBe(0.25);
});

test.each([
  [" Works-For ", "works for"],
  ["author of", "authored by"],
  ["", "related to"],
  ["paid_by", "paid by"],
])("the relationship %j reads %j", (written, label) => {
  expect(relationLabel(written)).toBe(label);
});
