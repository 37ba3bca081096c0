import {
  DoubleSide,
  Matrix4,
  NeutralToneMapping,
  NoToneMapping,
  PCFSoftShadowMap,
  Raycaster,
  Scene,
  Vector2,
  Vector3,
  WebGLRenderer,
  type Intersection,
  type Material,
} from 'three';
import type { Matrix, Vec } from '../../../editor/core/contract.js';
import { bounds, boundsOfAll, type Box } from '../../core/geometry.js';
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

/** The point of the model that is under a pixel. */
export interface Hit {
  id: string;
  /** In world coordinates, like the normal. The normal points towards the camera. */
  at: Vector3;
  normal: Vector3;
  triangle: number;
}

const SPIN_A_SECOND = 0.35;
/**
 * Models with more triangles than this are simplified in the view: `moving` while something moves, `still` otherwise.
 * The limits are lower without a graphics card.
 */
const HEAVY = { card: { moving: 1_500_000, still: Infinity }, none: { moving: 120_000, still: 200_000 } };
/**
 * While a large model moves and there is no graphics card, it is simplified to this many grid cells along its longest
 * side.
 */
const COARSE = 128;
/**
 * Used instead of COARSE if more than MOST_TURNING triangles would be left. This is so coarse that a face loses its
 * eyes.
 */
const COARSEST = 64;
const MOST_TURNING = 60_000;

/** The 3D view. It only draws when something has changed. */
export class Stage {
  readonly scene = new Scene();
  readonly rig = new Rig();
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
  private exploded = 0;
  private frameRequest = 0;
  private shadowsOutdated = true;
  private width = 0;
  private height = 0;
  private lastFrame = 0;
  private resting = false;
  /** Whether the model turns slowly by itself. */
  spinning = false;
  /** Whether the owner has moved the camera since the model was last fitted into the view. */
  byHand = false;
  private readonly afterFrame: (() => void)[] = [];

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
    renderer.autoClear = false;
    renderer.shadowMap.enabled = !this.soft;
    renderer.shadowMap.type = PCFSoftShadowMap;
    renderer.shadowMap.autoUpdate = false;
    this.light = this.soft ? null : new Light(scene);
    this.light?.bake(renderer);
    this.materials = new Materials(this.soft, () => this.draw());
    this.outline = new Outline();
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

  /** Frees the view's graphics memory, and data that can be computed again quickly. */
  rest(): void {
    if (this.resting) return;
    this.resting = true;
    this.renderer.forceContextLoss();
    for (const { surface } of this.items) dropTrees(surface);
  }

  /** Brings the view back after `rest`. It redraws by itself. */
  wake(): void {
    if (!this.resting) return;
    this.resting = false;
    this.renderer.forceContextRestore();
  }

  /** `after` runs after each frame, for elements over the view that have to follow the model. */
  whenDrawn(after: () => void): void {
    this.afterFrame.push(after);
  }

  show(items: readonly InView[]): void {
    if (items === this.items) return;
    this.items = items;
    const ids = new Set(items.map(({ id }) => id));
    for (const [id, body] of this.bodies)
      if (!ids.has(id)) {
        body.showPictures([]);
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
      body.showPictures(skins ?? []);
    }
    const worn = new Set<Material>();
    this.scene.traverse(
      (object) => object instanceof Body && object.solid.material.forEach((m) => worn.add(m)),
    );
    this.materials.freeUnused(worn);
    this.restore();
  }

  mark(chosen: readonly string[], fresh: readonly string[] = []): void {
    if (String(chosen) === String(this.chosen) && String(fresh) === String(this.fresh)) return;
    this.chosen = chosen;
    this.fresh = fresh;
    this.requestFrame();
  }

  hover(id: string | null): void {
    if (id === this.hovered) return;
    this.hovered = id;
    this.requestFrame();
  }

  /** Shows parts in another position, without changing the model. */
  preview(ids: readonly string[], change: Matrix4): void {
    for (const item of this.items)
      if (ids.includes(item.id))
        this.bodies.get(item.id)!.place(change.clone().multiply(matrixOf(item.matrix)));
    this.changed();
  }

  /** Shows the parts where they are in the model, or slid apart by `explode`. */
  restore(): void {
    const middle = this.box();
    for (const { id, matrix, surface } of this.items) {
      const place = matrixOf(matrix);
      if (this.exploded && middle) {
        const partBox = bounds(surface.places, matrix);
        const away = [0, 1, 2].map(
          (i) => ((partBox.low[i] + partBox.high[i] - middle.low[i] - middle.high[i]) / 2) * this.exploded,
        );
        place.premultiply(
          new Matrix4().makeTranslation(away[0], away[1], Math.max(away[2], -partBox.low[2])),
        );
      }
      this.bodies.get(id)!.place(place);
    }
    this.changed();
  }

  /** Slides the parts away from their common middle: 0 is together, 1 twice as far apart. */
  explode(amount: number): void {
    this.exploded = amount;
    this.restore();
  }

  body(id: string): Body | undefined {
    return this.bodies.get(id);
  }

  setPlate([width, depth]: Vec): void {
    if (this.ground.setPlate(width, depth)) this.draw();
  }

  /** The bounds of these parts, or of all parts in view. */
  box(ids?: readonly string[]): Box | null {
    const chosen = this.items.filter(
      ({ id, surface }) => surface.places.length && (!ids || ids.includes(id)),
    );
    return boundsOfAll(chosen.map(({ surface, matrix }) => boundsOf(surface, matrix)));
  }

  fit(ids?: readonly string[], view?: readonly [number, number], ease = true): void {
    // The size of the view may have just changed.
    this.resize();
    this.byHand = false;
    const box = this.box(ids?.length ? ids : undefined) ?? { low: [-60, -60, 0], high: [60, 60, 60] };
    const push = (v: Vec, by: number) => v.map((c) => c * (1 + by)) as unknown as Vec;
    this.rig.fit(
      this.exploded ? { low: push(box.low, this.exploded), high: push(box.high, this.exploded) } : box,
      {
        view,
        ease,
        allRound: this.spinning,
      },
    );
    this.draw();
  }

  /** Whether these parts are completely in view. */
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

  /**
   * `x` and `y` are pixels from the view's top left corner. `roughly` is fast for any model, but then `triangle` is
   * meaningless.
   */
  hit(x: number, y: number, only?: readonly string[], roughly = false): Hit | null {
    const { ray } = this.ray(x, y);
    let best: (Intersection & { id: string; body: Body }) | null = null;
    for (const [id, body] of this.bodies) {
      const { surface } = body;
      if (!surface.tris.length || (only && !only.includes(id))) continue;
      const back = body.matrix.clone().invert();
      const hits = (roughly ? roughTreeOf : treeOf)(surface)
        .raycast(ray.clone().applyMatrix4(back), DoubleSide)
        .map((hit) => ({ ...hit, point: hit.point.applyMatrix4(body.matrix) }))
        .map((hit) => ({ ...hit, distance: hit.point.distanceTo(ray.origin), id, body }));
      for (const hit of hits) if (!best || hit.distance < best.distance) best = hit;
    }
    if (!best) return null;
    const normal = best.face!.normal.clone().transformDirection(best.body.matrix);
    if (normal.dot(ray.direction) > 0) normal.negate();
    return { id: best.id, at: best.point, normal, triangle: best.faceIndex! };
  }

  /**
   * Where a point of the world appears, in pixels from the view's top left corner. `ahead`: whether it is in front of
   * the camera.
   */
  pixel(at: Vector3 | Vec): { x: number; y: number; ahead: boolean } {
    const point = at instanceof Vector3 ? at.clone() : new Vector3(...at);
    const ahead = point.clone().sub(this.rig.camera.position).dot(this.rig.looking) > 0;
    point.project(this.rig.camera);
    const { clientWidth, clientHeight } = this.canvas;
    return { x: ((point.x + 1) / 2) * clientWidth, y: ((1 - point.y) / 2) * clientHeight, ahead };
  }

  /** Call this when the model's shape or position has changed. It updates the shadows too. */
  changed(): void {
    this.shadowsOutdated = true;
    this.drawMoving();
  }

  draw(): void {
    this.lastPicture.drop();
    this.requestFrame();
  }

  /** Draws the next frame. If only the outlines have changed, the last picture of the model is reused. */
  private requestFrame(): void {
    this.frameRequest ||= requestAnimationFrame((now) => this.drawFrame(now));
  }

  /** Draws with fewer triangles until the camera and the model are still again. */
  private drawMoving(): void {
    this.pace.cameraOrPartsMoved();
    this.draw();
  }

  /** Call this when the owner has moved the camera. */
  cameraMoved(): void {
    this.byHand = true;
    this.drawMoving();
  }

  /** Computes what the next click, turn or brush stroke will need, a little at a time while the browser is idle. */
  private prepare(): void {
    const { items, soft } = this;
    const heavy = this.triangles > HEAVY[soft ? 'none' : 'card'].moving;
    const work = items
      .filter(({ surface }) => surface.tris.length)
      .flatMap(({ surface }) => [
        () => roughTreeOf(surface),
        () => heavy && soft && coarserOf(surface, COARSE),
        () => heavy && soft && coarserOf(surface, this.coarseCells),
      ]);
    const next = () => {
      if (items !== this.items || this.pace.moving) return;
      work.shift()?.();
      if (work.length) requestIdleCallback(next);
    };
    requestIdleCallback(next);
  }

  private get coarseCells(): number {
    const solid = this.items.filter(({ surface }) => surface.tris.length);
    const left = solid.reduce((sum, { surface }) => sum + coarserOf(surface, COARSE).triangles.length, 0);
    return left > MOST_TURNING ? COARSEST : COARSE;
  }

  private get triangles(): number {
    return this.items.reduce((sum, { surface }) => sum + surface.colors.length, 0);
  }

  /** Chooses how many triangles to draw, so that the view stays smooth. */
  private chooseDetail(): void {
    const { pace, soft, bodies } = this;
    const heavy = this.triangles;
    const { moving: most, still } = HEAVY[soft ? 'none' : 'card'];
    let cells = heavy > still ? ROUGH : 0;
    // Under a brush the model keeps more detail, so that the owner sees what the brush does.
    if (heavy > most && soft && pace.moving) cells = pace.cameraOrPartsMove ? this.coarseCells : COARSE;
    else if (heavy > most && pace.cameraOrPartsMove) cells = ROUGH;
    for (const body of bodies.values()) body.detail(cells);
  }

  private drawFrame(now: number): void {
    this.frameRequest = 0;
    if (!this.canvas.clientWidth || this.resting) return;
    const { renderer, rig, pace } = this;
    const still = this.lastPicture.show(rig.camera);
    if (!still) this.drawModel(now);
    const groups = [this.chosen, this.hovered ? [this.hovered] : [], this.fresh].map((ids) =>
      ids.flatMap((id) => this.bodies.get(id) ?? []),
    );
    this.outline.draw(renderer, this.scene, rig.camera, groups, { still, quick: this.soft && pace.moving });
    for (const after of this.afterFrame) after();
    // Tests read this number to find out when the view has stopped drawing.
    this.canvas.dataset.drawn = String(Number(this.canvas.dataset.drawn ?? 0) + 1);
    pace.afterFrame();
    if (pace.moving) this.sharpness.time();
    if (this.spinning || rig.moving) this.draw();
  }

  /** Draws everything but the outlines. */
  private drawModel(now: number): void {
    const { renderer, scene, rig, pace, sharpness } = this;
    const { camera } = rig;
    const box = this.box();
    if (this.spinning && this.lastFrame && box && !rig.moving) {
      this.drawMoving();
      const middle = new Vector3(...box.low).add(new Vector3(...box.high)).multiplyScalar(0.5);
      rig.turn(middle, Math.min(0.1, (now - this.lastFrame) / 1000) * SPIN_A_SECOND, 0);
    }
    this.lastFrame = this.spinning ? now : 0;
    pace.beforeFrame(rig.moving);
    rig.step();
    sharpness.fit(this.width, this.height, pace.moving);
    this.chooseDetail();
    if (this.shadowsOutdated) {
      // A new or restored WebGL context clears to solid black otherwise.
      renderer.setClearAlpha(0);
      this.shadowsOutdated = false;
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
    this.ground.placeLabels(camera, this.width, this.height);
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
    // Draws right away, because resizing has already emptied the canvas.
    cancelAnimationFrame(this.frameRequest);
    this.drawFrame(performance.now());
  }
}
