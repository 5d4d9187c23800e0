// Where the boxes of a graph lie: a force-directed layout with a fixed number of rounds, so that the same graph
// always gives the same picture. Boxes repel each other, edges pull like springs, and all drift to the middle.

export interface Point {
  x: number;
  y: number;
}

export interface Size {
  width: number;
  height: number;
}

// Its point is its centre.
export interface Box extends Point, Size {
  label: string;
}

interface Body extends Box {
  vx: number;
  vy: number;
}

const kHeight = 38;
const kMargin = 34;
const kRounds = 380;
// Around a hub the springs add up to a pull that overshoots further each round. A limit on the step, falling to
// nothing, keeps the picture together and lets it come to rest (as in simulated annealing).
const kFirstStep = 40;

// Edges whose ends are not both among the nodes are passed over.
export function layOut(
  nodes: readonly { id: string; name: string }[],
  edges: readonly { source: string; target: string }[],
): Map<string, Box> {
  const bodies = nodes.map(({ name }) => bodyFor(name));
  const byId = new Map(nodes.map(({ id }, place) => [id, bodies[place]!]));
  const springs = edges
    .map(({ source, target }) => [byId.get(source), byId.get(target)])
    .filter((ends): ends is [Body, Body] => ends.every(Boolean));
  placeOnEllipse(bodies);
  for (let round = 0; round < kRounds; ++round) {
    repel(bodies);
    pull(springs, Math.min(200, 90 + bodies.length));
    move(bodies, kFirstStep * (1 - round / kRounds));
    if (round >= kRounds / 4) separate(bodies);
  }
  loosen(bodies);
  return byId;
}

// All boxes with a margin around them; its point is its centre.
export function boundsOf(boxes: Box[]): Point & Size {
  const left = Math.min(...boxes.map(({ x, width }) => x - width / 2));
  const right = Math.max(...boxes.map(({ x, width }) => x + width / 2));
  const top = Math.min(...boxes.map(({ y, height }) => y - height / 2));
  const bottom = Math.max(...boxes.map(({ y, height }) => y + height / 2));
  return {
    x: (left + right) / 2,
    y: (top + bottom) / 2,
    width: right - left + 2 * kMargin,
    height: bottom - top + 2 * kMargin,
  };
}

function bodyFor(name: string): Body {
  const characters = [...name];
  const width = Math.round(Math.max(84, Math.min(172, 22 + 6.6 * characters.length)));
  // Only a box that cannot grow any more cuts its name.
  const room = width < 172 ? characters.length : Math.floor((width - 24) / 6.4);
  const label = characters.length > room ? `${characters.slice(0, room - 1).join("")}…` : name;
  return { x: 0, y: 0, vx: 0, vy: 0, width, height: kHeight, label };
}

function placeOnEllipse(bodies: Body[]) {
  const area = bodies.reduce((sum, { width, height }) => sum + (width + 40) * (height + 40), 0);
  const radius = 0.46 * Math.sqrt(1.5 * area);
  bodies.forEach((body, place) => {
    const angle = (2 * Math.PI * place) / bodies.length;
    body.x = radius * Math.sqrt(1.6) * Math.cos(angle);
    body.y = (radius / Math.sqrt(1.6)) * Math.sin(angle);
  });
}

function repel(bodies: Body[]) {
  for (let first = 0; first < bodies.length; ++first) {
    const a = bodies[first]!;
    for (let second = first + 1; second < bodies.length; ++second) {
      const b = bodies[second]!;
      const dy = a.y - b.y;
      const dx = a.x - b.x || (dy ? 0 : 0.1); // Two on one spot need a direction.
      const squared = dx * dx + dy * dy;
      const push = 42_000 / (squared * Math.sqrt(squared));
      a.vx += dx * push;
      a.vy += dy * push;
      b.vx -= dx * push;
      b.vy -= dy * push;
    }
  }
}

function pull(springs: [Body, Body][], restLength: number) {
  for (const { 0: a, 1: b } of springs) {
    const dx = b.x - a.x;
    const dy = b.y - a.y;
    const distance = Math.sqrt(dx * dx + dy * dy) || 0.1;
    const force = ((distance - restLength) * 0.03) / distance;
    a.vx += dx * force;
    a.vy += dy * force;
    b.vx -= dx * force;
    b.vy -= dy * force;
  }
}

function move(bodies: Body[], longestStep: number) {
  for (const body of bodies) {
    const vx = (body.vx - body.x * 0.004) * 0.85;
    const vy = (body.vy - body.y * 0.011) * 0.85;
    const brake = Math.min(1, longestStep / (Math.sqrt(vx * vx + vy * vy) || 1));
    body.x += body.vx = vx * brake;
    body.y += body.vy = vy * brake;
  }
}

// Very many edges press the boxes together faster than they can part. Then the whole picture grows until they do.
function loosen(bodies: Body[]) {
  const cover = (a: Box, b: Box) =>
    Math.abs(a.y - b.y) < kHeight && Math.abs(a.x - b.x) < (a.width + b.width) / 2;
  for (
    let round = 0;
    round < kRounds && bodies.some((a) => bodies.some((b) => a !== b && cover(a, b)));
    ++round
  ) {
    for (const body of bodies) [body.x, body.y] = [body.x * 1.03, body.y * 1.03];
    separate(bodies);
  }
}

// Boxes that overlap part along the axis on which that takes least.
function separate(bodies: Body[]) {
  for (let first = 0; first < bodies.length; ++first) {
    const a = bodies[first]!;
    for (let second = first + 1; second < bodies.length; ++second) {
      const b = bodies[second]!;
      const down = kHeight + 16 - Math.abs(a.y - b.y);
      if (down <= 0) continue;
      const across = (a.width + b.width) / 2 + 22 - Math.abs(a.x - b.x);
      if (across <= 0) continue;
      const axis = across < down ? "x" : "y";
      const shift = (Math.min(across, down) / 2) * (a[axis] < b[axis] ? -1 : 1);
      a[axis] += shift;
      b[axis] -= shift;
    }
  }
}
