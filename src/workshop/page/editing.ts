import { Matrix4, Quaternion, Vector3 } from 'three';
import { attempt } from '../../base/page/attempt.js';
import type { EditedModel, EditNotes, EditSnapshot, SavedVersion } from '../../editor/core/channels.js';
import { readMesh, type Edit, type Matrix, type MeshSelection } from '../../editor/core/contract.js';
import type { Failure, Result } from '../../base/core/result.js';
import {
  baked,
  canBake,
  markChangedByHand,
  colored,
  withWornParts,
  reuseSurfaces,
  affectsOthers,
  placed,
  addToQueue,
  reshaped,
  readParts,
  type Part,
} from '../core/parts.js';
import type { ShownPart } from '../core/glb.js';
import { bounds, hasShear } from '../core/geometry.js';
import { fromMesh, type Surface } from '../core/surface.js';
import { matrixOf } from './view/body.js';

/** The model after one change. Undo shows the step before it. */
interface Step {
  /** The engine's snapshot that this step builds on, and the edits that the engine hasn't applied to it yet. */
  snap: number;
  ops: readonly Edit[];
  parts: readonly Part[];
  chosen: readonly string[];
  /** Path of the project file that holds this step. */
  saved?: string;
}

interface Move {
  id: string;
  matrix: Matrix;
}

interface Applied extends EditNotes {
  msel: MeshSelection | null;
}

/**
 * The closest matrix without shear, because the engine can't store shear. The part's lowest point stays at the same
 * height, so that a part on the plate still stands on it.
 */
function withoutShear({ surface: { places } }: Part, matrix: Matrix): Matrix {
  const [at, turn, size] = [new Vector3(), new Quaternion(), new Vector3()];
  matrixOf(matrix).decompose(at, turn, size);
  // For a sheared matrix `decompose` returns a rotation that isn't normalized. Used as it is, it would shear the part
  // again.
  const straight = new Matrix4().compose(at, turn.normalize(), size).transpose().elements;
  straight[11] += bounds(places, matrix).low[2] - bounds(places, straight).low[2];
  return straight;
}

/**
 * Whether an edit changes other parts in a way that only the engine can work out: it rebuilds supports, moves parts
 * along with the one they stand on, and lets hair spring back when a hat is taken off.
 */
function changesOtherParts({ op }: Edit, before: readonly Part[], after: readonly Part[]): boolean {
  const hasSupports = after.some(({ record }) => record.kind === 'support');
  if (hasSupports && ['xform', 'delete', 'verts', 'lv_light'].includes(op)) return true;
  const wasWorn = ({ record }: Part) => after.some(({ id }) => id === record.on);
  if (op === 'delete') return before.some((part) => !after.includes(part) && wasWorn(part));
  return op === 'xform' && affectsOthers(before, after);
}

const MOST_WAITING = 120;
const MOST_BYTES = 50_000_000;

/** Whether so many quick edits are waiting that the engine should get them now. */
function isQueueFull(waiting: readonly Edit[]): boolean {
  const bytes = waiting.reduce((sum, edit) => sum + ('blob' in edit ? edit.blob.length : 0), 0);
  return waiting.length > MOST_WAITING || bytes > MOST_BYTES;
}

/**
 * A model that is open for editing. Quick edits (placing, coloring, deleting, sculpting, painting) are shown
 * immediately, and the engine gets them with the next change that only it can make. Every edit is one undo step.
 */
export class Editing {
  private steps: Step[];
  private at = 0;
  /**
   * What the engine is doing now, as the owner reads it. While `live`, the owner can go on editing: new edits wait for
   * their turn.
   */
  busy: { text: string; stop: boolean; live?: boolean } | null = null;
  /** Changed settings that the engine hasn't started to apply, by gesture. A newer value replaces the one before it. */
  private readonly changedSettings = new Map<string, { op: Edit; text: string }>();
  /** Whether the model is following a slider that is being dragged, or a value that is being typed. */
  following = false;
  private lastGesture: { gesture: string; step: Step } | null = null;
  private working: Promise<unknown> = Promise.resolve();
  /**
   * A surface with separate faces can't show its picture. This maps each such surface to the one with the picture, so
   * that `showPictures` can bring it back.
   */
  private readonly surfaceWithPicture = new WeakMap<Surface, Surface>();
  /** Maps a surface with a picture to the one with separate faces. Those of a large scan take seconds to load again. */
  private readonly surfaceWithFaces = new WeakMap<Surface, Surface>();
  /** True once the model is saved or closed. Edits that are still waiting for their turn are dropped then. */
  private ended = false;

  private constructor(
    readonly sid: string,
    readonly path: string,
    first: EditSnapshot,
    /**
     * `edited`: the model has changed, so the last message no longer applies. `failed`: why the engine refused a change
     * that was already shown.
     */
    private readonly changed: (edited?: boolean, failed?: Failure) => void,
    shown: readonly ShownPart[],
  ) {
    const parts = reuseSurfaces(readParts(first.glb, first.parts), shown);
    this.steps = [{ snap: first.snap, ops: [], parts, chosen: first.select ?? [], saved: path }];
  }

  static async open(
    path: string,
    changed: (edited?: boolean, failed?: Failure) => void,
    /** The model's parts as the view already shows them, so that unchanged surfaces can be reused. */
    shown: readonly ShownPart[] = [],
  ): Promise<Result<{ editing: Editing }>> {
    const answer = await attempt(plm.t3d.editOpen(path));
    if (!answer.ok) return answer;
    try {
      return { ok: true, editing: new Editing(answer.sid, path, answer, changed, shown) };
    } catch (error) {
      reportError(error);
      void attempt(plm.t3d.editClose(answer.sid));
      return { ok: false, error: "That model file can't be read." };
    }
  }

  /** The parts as they were when the model was opened. */
  get opened(): readonly Part[] {
    return this.steps[0].parts;
  }
  get now(): Step {
    return this.steps[this.at];
  }
  get parts(): readonly Part[] {
    return this.now.parts;
  }
  get chosen(): readonly string[] {
    return this.now.chosen;
  }
  get selected(): Part[] {
    return this.parts.filter(({ id }) => this.chosen.includes(id));
  }
  /** The number of unsaved changes. Saving closes the model, so these are all steps since it was opened. */
  get unsaved(): number {
    return this.at + (this.following ? 1 : 0);
  }
  /** Whether edits are blocked. While a setting is adjusted or previewed they aren't: they wait for it. */
  get locked(): boolean {
    return this.busy !== null && !this.busy.live;
  }
  get canUndo(): boolean {
    return this.at > 0 && !this.locked;
  }
  get canRedo(): boolean {
    return this.at < this.steps.length - 1 && !this.locked;
  }

  choose(ids: readonly string[]): void {
    const found = this.parts.filter(({ id }) => ids.includes(id));
    // Resin supports follow the model by themselves, so they are left out when other parts are selected too.
    const model = found.filter(({ record }) => record.kind !== 'support');
    this.steps[this.at].chosen = (model.length ? model : found).map(({ id }) => id);
    this.changed();
  }

  /** Pressed while the engine is working on a step, this waits for that step and undoes it. */
  undo(): void {
    this.walk(-1);
  }
  redo(): void {
    this.walk(1);
  }

  private walk(by: -1 | 1): void {
    if (this.busy) return this.whenIdle(() => this.walk(by));
    if (this.ended || !(by < 0 ? this.canUndo : this.canRedo)) return;
    this.at += by;
    this.changed(true);
  }

  /** Makes a change immediately, or once the engine has finished a live change. */
  private nowOrAfterLive(change: () => boolean): boolean {
    if (!this.busy?.live) return change();
    this.whenIdle(change);
    return true;
  }

  /** Runs `action` once the engine is idle. An edit that was waiting before it may make the engine busy again. */
  private whenIdle(action: () => unknown): void {
    const turn = async () => {
      while (this.busy) await this.working;
      if (!this.ended) action();
    };
    void turn();
  }

  /**
   * Shows a change immediately. Returns false while the engine is working on a step, because its result would overwrite
   * the change.
   */
  private quickEdit(op: Edit, parts: readonly Part[], chosen = this.chosen): boolean {
    if (this.busy) return false;
    const { snap, ops, parts: before } = this.now;
    this.push({ snap, ops: addToQueue(ops, op, before), parts, chosen });
    if (changesOtherParts(op, before, parts))
      void this.settle(true).then((answer) => answer.ok || this.ended || this.changed(false, answer));
    else if (isQueueFull(this.now.ops)) void this.settle();
    return true;
  }

  private push(step: Step): void {
    this.steps = [...this.steps.slice(0, this.at + 1), step];
    this.at++;
    this.changed(true);
  }

  private each(ids: readonly string[], change: (part: Part) => Part): Part[] {
    return this.parts.map((part) => (ids.includes(part.id) ? change(part) : part));
  }

  /**
   * `moves` is called when the change is made, and gets the parts as they are then. The engine may still be moving
   * them, for example onto a base that has become higher.
   */
  place(moves: (parts: readonly Part[]) => readonly Move[]): boolean {
    return this.nowOrAfterLive(() => this.placeNow(moves(this.parts)));
  }

  private placeNow(moves: readonly Move[]): boolean {
    if (!moves.length) return true;
    const to = new Map(moves.map(({ id, matrix }) => [id, matrix]));
    const parts = this.each([...to.keys()], (part) => {
      const matrix = to.get(part.id)!;
      if (!hasShear(matrix)) return placed(part, matrix);
      if (canBake(part)) return baked(part, matrix);
      const straight = withoutShear(part, matrix);
      to.set(part.id, straight);
      return placed(part, straight);
    });
    const items = parts.flatMap(({ id }) => (to.has(id) ? [{ id, matrix: to.get(id)! }] : []));
    return this.quickEdit({ op: 'xform', items }, parts);
  }

  color(ids: readonly string[], color: string, slot?: number): boolean {
    return this.onExisting(ids, (there) =>
      this.quickEdit(
        { op: 'color', ids: there, color, ...(slot !== undefined && { slot }) },
        this.each(there, (part) => colored(part, color, slot)),
      ),
    );
  }

  rename(id: string, name: string): boolean {
    return this.onExisting([id], () =>
      this.quickEdit(
        { op: 'rename', id, name },
        this.each([id], (part) => ({ ...part, record: { ...part.record, name } })),
      ),
    );
  }

  remove(ids: readonly string[]): boolean {
    return this.onExisting(ids, (there) => {
      const removed = withWornParts(this.parts, there);
      return this.quickEdit(
        { op: 'delete', ids: there },
        this.parts.filter((part) => !removed.includes(part)),
        [],
      );
    });
  }

  /**
   * Leaves out parts that were deleted while the change was waiting. The engine would refuse an edit of a missing part,
   * and with it all later edits.
   */
  private onExisting(ids: readonly string[], change: (there: string[]) => boolean): boolean {
    return this.nowOrAfterLive(() => {
      const existing = ids.filter((id) => this.parts.some((part) => part.id === id));
      return existing.length === 0 || change(existing);
    });
  }

  /** Shows moved points or recolored faces. `op` is the same change for the engine. */
  surface(op: Edit<'verts' | 'lv_light' | 'facemat'>, surface: Surface): boolean {
    return this.quickEdit(
      op,
      this.each([op.id], (part) => markChangedByHand(reshaped(part, surface))),
    );
  }

  /**
   * Waits until the engine is idle. Returns false if the model was saved or closed meanwhile, even if
   * `workshop.editing` doesn't show that yet.
   */
  async idle(): Promise<boolean> {
    while (this.busy) await this.working;
    return !this.ended;
  }

  /** Waits until the settings that are being adjusted are part of the model. */
  async settings(): Promise<void> {
    while (this.busy?.live) await this.working;
  }

  /** Makes a change that only the engine can make. The old model stays in view until it is done. */
  async apply(ops: readonly Edit[], text: string): Promise<Result<Applied>> {
    return this.run(text, true, () => this.step(ops));
  }

  private async step(ops: readonly Edit[], gesture?: string): Promise<Result<Applied>> {
    const sameGesture =
      gesture && this.lastGesture?.gesture === gesture && this.lastGesture.step === this.now;
    // Starts again from the model before this gesture. Parts that an earlier value has moved, such as a name on a plate
    // that became thicker, wouldn't always return to their place.
    const restarts = sameGesture && ops.some(({ op }) => op === 'part_update' || op === 'cad_rebuild');
    const { snap, ops: waiting } = restarts ? this.steps[this.at - 1] : this.now;
    const { parts } = this.now;
    const answer = await attempt(plm.t3d.editApply(this.sid, snap, [...waiting, ...ops]));
    if (!answer.ok) return answer;
    const remade = new Set(ops.flatMap((op) => (op.op === 'mesh' ? [op.id] : [])));
    const now = readParts(answer.glb, answer.parts, parts, remade);
    const ids = now.map(({ id }) => id);
    const chosen = (answer.select ?? this.chosen).filter((id) => ids.includes(id));
    // A gesture is one undo step, so its newest value replaces the one before.
    if (sameGesture) this.at--;
    this.push({ snap: answer.snap, ops: [], parts: now, chosen });
    this.lastGesture = gesture ? { gesture, step: this.now } : null;
    return answer;
  }

  /**
   * Changes a setting while the model follows it in the view. Values that come faster than the engine works are skipped
   * in favor of newer ones. All values with the same `gesture` (one drag of a slider, one typed name) are one undo
   * step.
   */
  async adjust(gesture: string, op: Edit, text: string): Promise<Result> {
    this.changedSettings.set(gesture, { op, text });
    if (this.following) return { ok: true };
    this.following = true;
    let last: Result = { ok: true };
    const result = await this.run(
      text,
      true,
      async () => {
        for (const [name, next] of this.changedSettings) {
          this.changedSettings.delete(name);
          this.busy = { text: next.text, stop: true, live: true };
          const answer = await this.step([next.op], name);
          if (!answer.ok) last = answer;
        }
        return last;
      },
      true,
    );
    this.changedSettings.clear();
    this.following = false;
    return result;
  }

  /** Brings back the changes of an earlier session, as one undo step. */
  async restore(from: (sid: string) => Promise<Result<EditedModel>>): Promise<Result> {
    return this.run('Bringing your changes back…', true, async () => {
      const answer = await from(this.sid);
      if (!answer.ok) return answer;
      const parts = readParts(answer.glb, answer.parts, this.parts);
      this.push({ snap: answer.snap, ops: [], parts, chosen: [] });
      return answer;
    });
  }

  /**
   * Sends the waiting quick edits to the engine, without a new undo step. With `orBack`, the last edit is undone if the
   * engine fails or is stopped. Otherwise the view would show a different model from the one that prints.
   */
  async settle(orBack = false): Promise<Result> {
    const step = this.now;
    if (!step.ops.length) return { ok: true };
    const work = async () => {
      const answer = await attempt(plm.t3d.editApply(this.sid, step.snap, step.ops));
      if (!answer.ok) {
        if (orBack) this.steps = this.steps.slice(0, this.at--);
        return answer;
      }
      Object.assign(step, {
        snap: answer.snap,
        ops: [],
        parts: readParts(answer.glb, answer.parts, step.parts),
      });
      return answer;
    };
    return this.run('Catching up…', true, work, true);
  }

  /** Gets the part's separate faces from the engine, so that they can be edited one by one. */
  async editable(id: string): Promise<Result> {
    // The mode that the owner is leaving may still be getting the same faces.
    while (this.busy) await this.working;
    const part = this.parts.find((other) => other.id === id);
    if (!part) return { ok: false };
    if (part.surface.faces) return { ok: true };
    // The engine's faces don't have these changes yet: one color for the whole part, or a shear.
    const engineIsBehind = this.now.ops.some(
      (op) => op.op === 'color' || (op.op === 'xform' && op.items.some(({ matrix }) => hasShear(matrix))),
    );
    if (engineIsBehind) {
      const answer = await this.settle();
      return answer.ok ? this.editable(id) : answer;
    }
    return this.run('Getting its surface ready…', true, async () => {
      const before = part.surface;
      let surface = this.surfaceWithFaces.get(before);
      if (!surface) {
        const answer = await attempt(plm.t3d.editMesh(this.sid, this.now.snap, id));
        if (!answer.ok) return answer;
        surface = fromMesh(readMesh(answer.data), before.looks.slice(0, part.record.colors.length));
        if (before.uv) {
          this.surfaceWithPicture.set(surface, before);
          this.surfaceWithFaces.set(before, surface);
        }
      }
      // Earlier steps with the same surface get the faces too, for Undo.
      for (const step of this.steps)
        step.parts = step.parts.map((shown) =>
          shown.id === id && shown.surface === before ? { ...shown, surface } : shown,
        );
      return { ok: true };
    });
  }

  /** Shows pictures again on parts whose faces weren't changed. They can't be shown while a part has separate faces. */
  showPictures(): void {
    for (const step of this.steps)
      // Steps without such a picture keep their list of parts, because the view draws the whole model again for a new one.
      if (step.parts.some(({ surface }) => this.surfaceWithPicture.has(surface)))
        step.parts = step.parts.map((shown) => {
          const surface = this.surfaceWithPicture.get(shown.surface);
          return surface ? { ...shown, surface } : shown;
        });
  }

  /** Returns the whole model as these edits would make it. Nothing is changed. */
  async tryOut(ops: readonly Edit[]): Promise<Result<{ parts: readonly Part[] }>> {
    return this.run('Trying it out…', true, async () => {
      const { snap, ops: waiting, parts } = this.now;
      const answer = await attempt(plm.t3d.editApply(this.sid, snap, [...waiting, ...ops]));
      return answer.ok ? { ok: true, parts: readParts(answer.glb, answer.parts, parts) } : answer;
    });
  }

  /** Returns how a part would look with rounded edges. Nothing is changed. */
  async preview(ops: readonly Edit[], part: string) {
    return this.run(
      'Trying it out…',
      true,
      () => attempt(plm.t3d.editPreview(this.sid, this.now.snap, [...this.now.ops, ...ops], part)),
      true,
    );
  }

  /** Makes something from the model as it is shown, such as a drawing. */
  async make<R extends { ok: boolean }>(
    text: string,
    work: (sid: string, base: number, ops: readonly Edit[]) => Promise<R>,
  ): Promise<R | Failure> {
    return this.run(text, true, () => work(this.sid, this.now.snap, this.now.ops));
  }

  async save(): Promise<Result<SavedVersion>> {
    return this.run('Saving a new version…', true, async () => {
      const answer = await attempt(plm.t3d.editSave(this.sid, this.now.snap, this.now.ops));
      this.ended = answer.ok;
      if (answer.ok) this.now.saved = answer.files.blend;
      return answer;
    });
  }

  /** Shows the engine's own message during a long step. */
  progress(text: string): void {
    if (this.busy) this.busy = { ...this.busy, text };
    this.changed();
  }

  stop(): void {
    void plm.t3d.editCancel(this.sid);
  }

  close(): Promise<unknown> {
    this.ended = true;
    return attempt(plm.t3d.editClose(this.sid));
  }

  private async run<R extends { ok: boolean }>(
    text: string,
    stop: boolean,
    work: () => Promise<R>,
    live = false,
  ): Promise<R | Failure> {
    // Doesn't await unless it has to: callers rely on `busy` being set when this returns.
    while (this.busy?.live) await this.working;
    if (this.busy) return { ok: false, busy: true };
    this.busy = { text, stop, live };
    let finish = () => {};
    this.working = new Promise<void>((end) => (finish = end));
    this.changed();
    try {
      return await work();
    } catch (error) {
      reportError(error);
      return { ok: false, error: "That step's result couldn't be shown. Undo it and try again." };
    } finally {
      this.busy = null;
      finish();
      this.changed();
    }
  }
}
