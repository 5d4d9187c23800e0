// Which part of a graph is seen: pan and zoom.
import type { Point, Size } from "./layout";

const kLeastZoom = 0.4;
const kMostZoom = 4;
const kLargestFit = 1.15; // Two boxes alone are not blown up to fill the window.
// In pixels for one unit:
const kReadable = 0.85; // Letters are ten pixels high.
const kMostScale = 2; // At least so close can be gone in a graph of any size.

export class Camera {
  screen = $state({ width: 0, height: 0 }); // In pixels.
  #zoom = $state<number>(); // Against all of the graph. At first, it is seen as near as can be read.
  #centre = $state.raw<Point>();
  readonly #bounds: () => Point & Size;

  constructor(bounds: () => Point & Size) {
    this.#bounds = bounds;
  }

  // Pixels for one unit of the graph.
  get scale(): number {
    return this.#zoom === undefined ? Math.max(this.#wholeScale, kReadable) : this.#zoom * this.#wholeScale;
  }

  get #wholeScale(): number {
    const { width, height } = this.#bounds();
    return Math.min(this.screen.width / width, this.screen.height / height, kLargestFit) || 1;
  }

  get viewBox(): string {
    const { x, y } = this.pointAt({ x: 0, y: 0 });
    return `${x} ${y} ${this.screen.width / this.scale} ${this.screen.height / this.scale}`;
  }

  // What lies under a pixel, counted from the upper left corner.
  pointAt(pixel: Point): Point {
    const centre = this.#centre ?? this.#bounds();
    return {
      x: centre.x + (pixel.x - this.screen.width / 2) / this.scale,
      y: centre.y + (pixel.y - this.screen.height / 2) / this.scale,
    };
  }

  // What lies under the pixel stays there.
  zoomBy(factor: number, pixel = { x: this.screen.width / 2, y: this.screen.height / 2 }) {
    const before = this.pointAt(pixel);
    const wanted = (this.scale / this.#wholeScale) * factor;
    this.#zoom = Math.min(Math.max(kMostZoom, kMostScale / this.#wholeScale), Math.max(kLeastZoom, wanted));
    const after = this.pointAt(pixel);
    this.panBy({ x: (after.x - before.x) * this.scale, y: (after.y - before.y) * this.scale });
  }

  panBy(pixels: Point) {
    const { x, y } = this.#centre ?? this.#bounds();
    this.#centre = { x: x - pixels.x / this.scale, y: y - pixels.y / this.scale };
  }

  closeIn({ x, y }: Point) {
    this.#zoom = Math.max(this.scale / this.#wholeScale, 1.6);
    this.#centre = { x, y };
  }

  begin() {
    this.#zoom = this.#centre = undefined;
  }

  showAll() {
    this.#zoom = 1;
    this.#centre = undefined;
  }
}
