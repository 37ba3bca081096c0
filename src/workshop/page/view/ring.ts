/*
 * Projects a circle in the world onto the view and draws it as an SVG path over the canvas. The
 * path is in pixels, so after the camera moves it is out of place until `show` runs again.
 */
import { Vector3 } from 'three';
import { directionsAcross } from './gizmo.js';
import type { Stage } from './stage.js';

const NS = 'http://www.w3.org/2000/svg';

/** A ring on the model's surface that shows what the brush would reach. */
export class Ring {
  private readonly svg = document.createElementNS(NS, 'svg');
  private readonly path = document.createElementNS(NS, 'path');

  constructor(private readonly stage: Stage) {
    this.svg.classList.add('brush-ring');
    this.svg.append(this.path);
    stage.canvas.parentElement!.append(this.svg);
  }

  show(at: Vector3, normal: Vector3, radius: number, color = 'none'): void {
    const [u, v] = directionsAcross(normal);
    const points = Array.from({ length: 40 }, (_, i) => {
      // 40 steps of π/20 make one full turn: i = 10 gives π/2, a point straight along `v`.
      const a = (i * Math.PI) / 20;
      const rim = at
        .clone()
        .addScaledVector(u, Math.cos(a) * radius)
        .addScaledVector(v, Math.sin(a) * radius);
      const { x, y } = this.stage.pixel(rim);
      return `${x.toFixed(1)} ${y.toFixed(1)}`;
    });
    this.path.setAttribute('d', `M${points.join('L')}Z`);
    this.path.setAttribute('fill', color);
    // `hidden` is a property of HTML elements only, so an SVG needs the attribute.
    this.svg.removeAttribute('hidden');
  }

  hide(): void {
    this.svg.setAttribute('hidden', '');
  }
}
