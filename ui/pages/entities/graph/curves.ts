// The edges of a graph as curves between its boxes. There may be thousands, so those that look alike are drawn
// as one path, and the one under the pointer is found by calculation: an element for each would be slow.
import type { GraphEdge } from "../../../generated/commands";
import type { Box, Point } from "./layout";
import { normalRelationKind } from "../../../entities/relationKinds";

export interface Curve {
  edge: GraphEdge;
  points: [start: Point, control: Point, end: Point]; // A quadratic Bézier curve.
  path: string;
  width: number;
  dashes: string | undefined;
}

const kDashes = new Map([
  ["appears_with", "7 5"],
  ["related_to", "2 5"],
]);

export function curvesOf(edges: readonly GraphEdge[], boxes: Map<string, Box>): Curve[] {
  return edges.flatMap((edge) => {
    const [from, to] = [boxes.get(edge.source), boxes.get(edge.target)];
    if (!from || !to || from === to) return [];
    const [start, end] = [exitOf(from, to), exitOf(to, from)];
    const control = controlBetween(start, end);
    return {
      edge,
      points: [start, control, end],
      path: `M${written(start)}Q${written(control)} ${written(end)}`,
      width: Math.min(3, 1 + ((Math.max(1, edge.corroboration) - 1) * 2) / 3),
      dashes: kDashes.get(normalRelationKind(edge.kind)),
    };
  });
}

export function joinAlike(curves: readonly Curve[]): Pick<Curve, "path" | "width" | "dashes">[] {
  const strokes = new Map<string, Pick<Curve, "path" | "width" | "dashes">>();
  for (const { path, width, dashes } of curves) {
    const look = `${width} ${dashes}`;
    strokes.set(look, { path: (strokes.get(look)?.path ?? "") + path, width, dashes });
  }
  return [...strokes.values()];
}

// `share` runs from 0 at its start to 1 at its end.
export function pointOn({ points: [start, control, end] }: Curve, share: number): Point {
  const [a, b, c] = [(1 - share) ** 2, 2 * share * (1 - share), share ** 2];
  return { x: a * start.x + b * control.x + c * end.x, y: a * start.y + b * control.y + c * end.y };
}

// The nearest one within `reach`. The curves are so flat that a point's place along one is its place along the chord.
export function curveNear(curves: readonly Curve[], { x, y }: Point, reach: number): Curve | undefined {
  let nearest: Curve | undefined;
  for (const curve of curves) {
    const { 0: start, 2: end } = curve.points;
    const [dx, dy] = [end.x - start.x, end.y - start.y];
    const share = ((x - start.x) * dx + (y - start.y) * dy) / (dx * dx + dy * dy);
    if (!(share >= 0 && share <= 1)) continue;
    const on = pointOn(curve, share);
    const distance = Math.hypot(on.x - x, on.y - y);
    if (distance < reach) [nearest, reach] = [curve, distance];
  }
  return nearest;
}

// Where the line from the box's centre towards a point leaves it.
function exitOf(box: Box, towards: Point): Point {
  const [dx, dy] = [towards.x - box.x, towards.y - box.y];
  const share = Math.min(box.width / 2 / Math.abs(dx), box.height / 2 / Math.abs(dy), 1);
  return { x: box.x + dx * share, y: box.y + dy * share };
}

// To the left of the way, so that the edges there and back do not cover each other.
function controlBetween(start: Point, end: Point): Point {
  const [dx, dy] = [end.x - start.x, end.y - start.y];
  const bend = Math.min(24 / Math.hypot(dx, dy), 0.14);
  return { x: (start.x + end.x) / 2 + dy * bend, y: (start.y + end.y) / 2 - dx * bend };
}

function written({ x, y }: Point): string {
  return `${x.toFixed(1)},${y.toFixed(1)}`;
}
