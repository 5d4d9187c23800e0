// Which part of a graph is seen: pan and zoom.
import type { Point, Size } from "./layout";

const kLeastZoom = 0.4;
const kMostZoom = 4;
const kLargestFit = 1.15; // Two boxes alone are not blown up to fill the window.

export class Camera {
  screen = $state({ width: 0, height: 0 }); // In pixels.
  #zoom = $state(1);
  #centre = $state.raw<Point>();
  readonly #bounds: () => Point & Size;

  constructor(bounds: () => Point & Size) {
    this.#bounds = bounds;
  }

  // Pixels for one unit of the graph.
  get scale(): number {
    const { width, height } = this.#bounds();
    return this.#zoom * (Math.min(this.screen.width / width, this.screen.height / height, kLargestFit) || 1);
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
    this.#zoom = Math.min(kMostZoom, Math.max(kLeastZoom, this.#zoom * factor));
    const after = this.pointAt(pixel);
    this.panBy({ x: (after.x - before.x) * this.scale, y: (after.y - before.y) * this.scale });
  }

  panBy(pixels: Point) {
    const { x, y } = this.#centre ?? this.#bounds();
    this.#centre = { x: x - pixels.x / this.scale, y: y - pixels.y / this.scale };
  }

  closeIn({ x, y }: Point) {
    this.#zoom = Math.max(this.#zoom, 1.6);
    this.#centre = { x, y };
  }

  fit() {
    this.#zoom = 1;
    this.#centre = undefined;
  }
}
