import {
  DoubleSide,
  Matrix4,
  NeutralToneMapping,
  NoToneMapping,
  PCFSoftShadowMap,
  Plane,
  Raycaster,
  Scene,
  Vector2,
  Vector3,
  WebGLRenderer,
  type Intersection,
  type Material,
} from 'three';
import type { Matrix, Vec } from '../../../editor/core/contract.js';
import { bounds, together, type Box } from '../../core/place.js';
import type { Surface } from '../../core/surface.js';
import { Body, Materials, matrixOf } from './body.js';
import { boundsOf, coarserOf, dropTrees, ROUGH, roughTreeOf, treeOf } from './caches.js';
import { Rig } from './camera.js';
import { softwareOnly } from './graphics_card.js';
import { Ground } from './ground.js';
import { LastPicture } from './last_picture.js';
import { Light } from './light.js';
import { Outline } from './outline.js';
import { Pace } from './pace.js';
import { Sharpness } from './sharpness.js';

export interface InView {
  id: string;
  matrix: Matrix;
  surface: Surface;
  skins?: readonly Surface[];
}

/** What lies under a pixel. */
export interface Hit {
  id: string;
  /** In the world, as is the normal, which looks at the camera. */
  at: Vector3;
  normal: Vector3;
  triangle: number;
}

const SPIN_A_SECOND = 0.35;
/** Models with more triangles are drawn with fewer: while they turn, and at rest; with a graphics card, and without. */
const HEAVY = { card: { moving: 1_500_000, still: Infinity }, none: { moving: 120_000, still: 200_000 } };
/** Cells across a heavy model that moves, without a graphics card. */
const COARSE = 128;
/** With so few a face loses its eyes: only where the others still leave more triangles than can turn in time. */
const COARSEST = 64;
const MOST_TURNING = 60_000;

/** The 3D view: draws the parts only when something changed, and tells what lies under a pixel. */
export class Stage {
  readonly scene = new Scene();
  readonly rig = new Rig();
  /** What the Slice panel hides of the model. */
  readonly cuts: Plane[] = [];
  readonly soft: boolean;
  private readonly renderer: WebGLRenderer;
  private readonly sharpness: Sharpness;
  private readonly pace: Pace;
  private readonly ground: Ground;
  private readonly light: Light | null;
  private readonly materials: Materials;
  private readonly outline: Outline;
  private readonly lastPicture: LastPicture;
  private readonly bodies = new Map<string, Body>();
  private items: readonly InView[] = [];
  private chosen: readonly string[] = [];
  private hovered: string | null = null;
  private fresh: readonly string[] = [];
  private apart = 0;
  private waiting = 0;
  private stale = true;
  private width = 0;
  private height = 0;
  private last = 0;
  private resting = false;
  /** Turns the model slowly while nobody touches it. */
  spinning = false;
  /** The owner has chosen this view since it was last fitted. */
  byHand = false;
  private readonly afters: (() => void)[] = [];

  constructor(readonly canvas: HTMLCanvasElement) {
    this.soft = softwareOnly();
    this.renderer = new WebGLRenderer({
      canvas,
      alpha: true,
      antialias: !this.soft,
      powerPreference: 'high-performance',
    });
    this.sharpness = new Sharpness(this.renderer, this.soft);
    this.ground = new Ground();
    const { renderer, scene } = this;
    renderer.toneMapping = this.soft ? NoToneMapping : NeutralToneMapping;
    renderer.localClippingEnabled = true;
    renderer.autoClear = false;
    renderer.shadowMap.enabled = !this.soft;
    renderer.shadowMap.type = PCFSoftShadowMap;
    renderer.shadowMap.autoUpdate = false;
    this.light = this.soft ? null : new Light(scene);
    this.light?.bake(renderer);
    this.materials = new Materials(this.soft, this.cuts, () => this.draw());
    this.outline = new Outline(this.cuts);
    this.lastPicture = new LastPicture(renderer);
    scene.add(this.ground);
    this.pace = new Pace(canvas, () => {
      this.draw();
      this.prepare();
    });
    new ResizeObserver(() => this.resize()).observe(canvas.parentElement!);
    canvas.addEventListener('webglcontextrestored', () => {
      this.light?.bake(renderer);
      this.changed();
    });
    this.resize();
  }

  /** Gives back what the view keeps on the graphics card, and what is quickly worked out again. */
  rest(): void {
    if (this.resting) return;
    this.resting = true;
    this.renderer.forceContextLoss();
    for (const { surface } of this.items) dropTrees(surface);
  }

  /** The picture comes back by itself. */
  wake(): void {
    if (!this.resting) return;
    this.resting = false;
    this.renderer.forceContextRestore();
  }

  /** Runs after each picture: for what lies over the view and has to follow it. */
  whenDrawn(after: () => void): void {
    this.afters.push(after);
  }

  show(items: readonly InView[]): void {
    if (items === this.items) return;
    this.items = items;
    const ids = new Set(items.map(({ id }) => id));
    for (const [id, body] of this.bodies)
      if (!ids.has(id)) {
        body.cover([]);
        body.free();
        this.scene.remove(body);
        this.bodies.delete(id);
      }
    for (const { id, surface, skins } of items) {
      let body = this.bodies.get(id);
      if (!body) {
        this.bodies.set(id, (body = new Body(this.materials)));
        this.scene.add(body);
      }
      body.show(surface);
      body.cover(skins ?? []);
    }
    const worn = new Set<Material>();
    this.scene.traverse((one) => one instanceof Body && one.solid.material.forEach((m) => worn.add(m)));
    this.materials.sweep(worn);
    this.restore();
  }

  mark(chosen: readonly string[], fresh: readonly string[] = []): void {
    if (String(chosen) === String(this.chosen) && String(fresh) === String(this.fresh)) return;
    this.chosen = chosen;
    this.fresh = fresh;
    this.soon();
  }

  hover(id: string | null): void {
    if (id === this.hovered) return;
    this.hovered = id;
    this.soon();
  }

  /** Shows parts moved, before anything is changed. */
  preview(ids: readonly string[], change: Matrix4): void {
    for (const item of this.items)
      if (ids.includes(item.id))
        this.bodies.get(item.id)!.place(change.clone().multiply(matrixOf(item.matrix)));
    this.changed();
  }

  /** Back to where the parts really are. */
  restore(): void {
    const middle = this.box();
    for (const { id, matrix, surface } of this.items) {
      const place = matrixOf(matrix);
      if (this.apart && middle) {
        const own = bounds(surface.places, matrix);
        const away = [0, 1, 2].map(
          (i) => ((own.low[i] + own.high[i] - middle.low[i] - middle.high[i]) / 2) * this.apart,
        );
        place.premultiply(new Matrix4().makeTranslation(away[0], away[1], Math.max(away[2], -own.low[2])));
      }
      this.bodies.get(id)!.place(place);
    }
    this.changed();
  }

  /** Slides the parts away from their common middle: 0 is together, 1 twice as far apart. */
  explode(amount: number): void {
    this.apart = amount;
    this.restore();
  }

  body(id: string): Body | undefined {
    return this.bodies.get(id);
  }

  bed([width, depth]: Vec): void {
    if (this.ground.bed(width, depth)) this.draw();
  }

  /** Around these parts, or all, as they are shown now. */
  box(ids?: readonly string[]): Box | null {
    const chosen = this.items.filter(
      ({ id, surface }) => surface.places.length && (!ids || ids.includes(id)),
    );
    return together(chosen.map(({ surface, matrix }) => boundsOf(surface, matrix)));
  }

  fit(ids?: readonly string[], view?: readonly [number, number], ease = true): void {
    // The view may just have been given another place.
    this.resize();
    this.byHand = false;
    const box = this.box(ids?.length ? ids : undefined) ?? { low: [-60, -60, 0], high: [60, 60, 60] };
    const push = (v: Vec, by: number) => v.map((c) => c * (1 + by)) as unknown as Vec;
    this.rig.fit(this.apart ? { low: push(box.low, this.apart), high: push(box.high, this.apart) } : box, {
      view,
      ease,
      allRound: this.spinning,
    });
    this.draw();
  }

  /** Whether these parts are wholly in the picture. */
  sees(ids: readonly string[]): boolean {
    const box = this.box(ids);
    const { clientWidth, clientHeight } = this.canvas;
    return [0, 1, 2, 3, 4, 5, 6, 7].every((corner) => {
      if (!box) return true;
      const at = [0, 1, 2].map((i) => (corner & (1 << i) ? box.high : box.low)[i]) as [
        number,
        number,
        number,
      ];
      const { x, y, ahead } = this.pixel(at);
      return ahead && x > 0 && y > 0 && x < clientWidth && y < clientHeight;
    });
  }

  ray(x: number, y: number): Raycaster {
    const caster = new Raycaster();
    const { width, height } = this.canvas.getBoundingClientRect();
    caster.setFromCamera(new Vector2((2 * x) / width - 1, 1 - (2 * y) / height), this.rig.camera);
    return caster;
  }

  /** `x` and `y` are pixels from the view's corner. `roughly` is quick on any model, but doesn't know the triangle. */
  hit(x: number, y: number, only?: readonly string[], roughly = false): Hit | null {
    const { ray } = this.ray(x, y);
    let best: (Intersection & { id: string; body: Body }) | null = null;
    for (const [id, body] of this.bodies) {
      const { surface } = body;
      if (!surface.tris.length || (only && !only.includes(id))) continue;
      const back = body.matrix.clone().invert();
      const found = (roughly ? roughTreeOf : treeOf)(surface)
        .raycast(ray.clone().applyMatrix4(back), DoubleSide)
        .map((one) => ({ ...one, point: one.point.applyMatrix4(body.matrix) }))
        .filter(({ point }) => this.cuts.every((cut) => cut.distanceToPoint(point) >= 0))
        .map((one) => ({ ...one, distance: one.point.distanceTo(ray.origin), id, body }));
      for (const one of found) if (!best || one.distance < best.distance) best = one;
    }
    if (!best) return null;
    const normal = best.face!.normal.clone().transformDirection(best.body.matrix);
    if (normal.dot(ray.direction) > 0) normal.negate();
    return { id: best.id, at: best.point, normal, triangle: best.faceIndex! };
  }

  /** Where a place of the world shows: pixels from the view's corner, and whether it is in front of the camera. */
  pixel(at: Vector3 | Vec): { x: number; y: number; ahead: boolean } {
    const point = at instanceof Vector3 ? at.clone() : new Vector3(...at);
    const ahead = point.clone().sub(this.rig.camera.position).dot(this.rig.looking) > 0;
    point.project(this.rig.camera);
    const { clientWidth, clientHeight } = this.canvas;
    return { x: ((point.x + 1) / 2) * clientWidth, y: ((1 - point.y) / 2) * clientHeight, ahead };
  }

  /** The model changed its shape or place: shadows too. */
  changed(): void {
    this.stale = true;
    this.turning();
  }

  draw(): void {
    this.lastPicture.drop();
    this.soon();
  }

  /** With the next picture, for which the last one will do if only the outlines changed. */
  private soon(): void {
    this.waiting ||= requestAnimationFrame((now) => this.paint(now));
  }

  /** The camera moves: drawn more coarsely until it rests. */
  private turning(): void {
    this.pace.turn();
    this.draw();
  }

  /** The owner moved the camera. */
  turned(): void {
    this.byHand = true;
    this.turning();
  }

  /** What the next click, turn or stroke would have to wait for, a little at a time while nobody does anything. */
  private prepare(): void {
    const { items, soft } = this;
    const heavy = this.triangles > HEAVY[soft ? 'none' : 'card'].moving;
    const work = items
      .filter(({ surface }) => surface.tris.length)
      .flatMap(({ surface }) => [
        () => roughTreeOf(surface),
        () => heavy && soft && coarserOf(surface, COARSE),
        () => heavy && soft && coarserOf(surface, this.coarse),
      ]);
    const next = () => {
      if (items !== this.items || this.pace.moving) return;
      work.shift()?.();
      if (work.length) requestIdleCallback(next);
    };
    requestIdleCallback(next);
  }

  private get coarse(): number {
    const solid = this.items.filter(({ surface }) => surface.tris.length);
    const left = solid.reduce((sum, { surface }) => sum + coarserOf(surface, COARSE).triangles.length, 0);
    return left > MOST_TURNING ? COARSEST : COARSE;
  }

  private get triangles(): number {
    return this.items.reduce((sum, { surface }) => sum + surface.colors.length, 0);
  }

  /** As many triangles as can be drawn in time. */
  private detail(): void {
    const { pace, soft, bodies } = this;
    const heavy = this.triangles;
    const { moving: most, still } = HEAVY[soft ? 'none' : 'card'];
    let cells = heavy > still ? ROUGH : 0;
    // What a brush does has to be seen.
    if (heavy > most && soft && pace.moving) cells = pace.turned ? this.coarse : COARSE;
    else if (heavy > most && pace.turned) cells = ROUGH;
    for (const body of bodies.values()) body.detail(cells);
  }

  private paint(now: number): void {
    this.waiting = 0;
    if (!this.canvas.clientWidth || this.resting) return;
    const { renderer, rig, pace } = this;
    const still = this.lastPicture.show(rig.camera);
    if (!still) this.model(now);
    const groups = [this.chosen, this.hovered ? [this.hovered] : [], this.fresh].map((ids) =>
      ids.flatMap((id) => this.bodies.get(id) ?? []),
    );
    this.outline.draw(renderer, this.scene, rig.camera, groups, { still, quick: this.soft && pace.moving });
    for (const after of this.afters) after();
    // Who watches from outside can tell when the view has come to rest.
    this.canvas.dataset.drawn = String(Number(this.canvas.dataset.drawn ?? 0) + 1);
    pace.rest();
    if (pace.moving) this.sharpness.time();
    if (this.spinning || rig.moving) this.draw();
  }

  /** Everything but the outlines. */
  private model(now: number): void {
    const { renderer, scene, rig, pace, sharpness } = this;
    const { camera } = rig;
    const box = this.box();
    if (this.spinning && this.last && box && !rig.moving) {
      this.turning();
      const middle = new Vector3(...box.low).add(new Vector3(...box.high)).multiplyScalar(0.5);
      rig.turn(middle, Math.min(0.1, (now - this.last) / 1000) * SPIN_A_SECOND, 0);
    }
    this.last = this.spinning ? now : 0;
    pace.beforePicture(rig.moving);
    rig.step();
    sharpness.fit(this.width, this.height, pace.moving);
    this.detail();
    if (this.stale) {
      // A new or restored context clears to solid black until something was drawn.
      renderer.setClearAlpha(0);
      this.stale = false;
      const bodies = [...this.bodies.values()];
      this.light?.over(box);
      this.ground.bake(renderer, scene, bodies, box);
      renderer.shadowMap.needsUpdate = true;
    }
    const reach = box ? new Vector3(...box.low).distanceTo(new Vector3(...box.high)) : 100;
    const far = camera.position.length() + reach + 600;
    camera.near = Math.max(0.5, far / 4000);
    camera.far = far;
    camera.updateProjectionMatrix();
    this.ground.label(camera, this.width, this.height);
    renderer.clear();
    renderer.render(scene, camera);
    if (this.soft && !pace.moving && !this.spinning) this.lastPicture.keep();
  }

  private resize(): void {
    const { clientWidth: width, clientHeight: height } = this.canvas.parentElement!;
    if (!width || !height || (width === this.width && height === this.height)) return;
    [this.width, this.height] = [width, height];
    this.rig.camera.aspect = width / height;
    this.rig.camera.updateProjectionMatrix();
    this.lastPicture.drop();
    // At once: the browser has emptied the canvas already.
    cancelAnimationFrame(this.waiting);
    this.paint(performance.now());
  }
}
