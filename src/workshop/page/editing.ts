import { Matrix4, Quaternion, Vector3 } from 'three';
import { attempt } from '../../base/page/attempt.js';
import type { EditedModel, EditNotes, EditSnapshot, SavedVersion } from '../../editor/core/channels.js';
import { readMesh, type Edit, type Matrix, type MeshSelection } from '../../editor/core/contract.js';
import type { Failure, Result } from '../../base/core/result.js';
import {
  baked,
  bakeable,
  byHand,
  colored,
  dressed,
  inView,
  loaded,
  placed,
  queued,
  reshaped,
  takeIn,
  type Part,
} from '../core/parts.js';
import type { ShownPart } from '../core/glb.js';
import { bounds, slants } from '../core/place.js';
import { fromMesh, type Surface } from '../core/surface.js';
import { matrixOf } from './view/body.js';

/** The model after one gesture. Going back is showing an earlier one. */
interface Step {
  /** The engine's snapshot this stands on, and what it doesn't know yet. */
  snap: number;
  ops: readonly Edit[];
  parts: readonly Part[];
  chosen: readonly string[];
  /** The project file that holds it. */
  saved?: string;
}

interface Move {
  id: string;
  matrix: Matrix;
}

interface Applied extends EditNotes {
  msel: MeshSelection | null;
}

/** The nearest place, turn and size without a slant. The part's foot stays as high as it was meant to be. */
function upright({ surface: { places } }: Part, matrix: Matrix): Matrix {
  const [at, turn, size] = [new Vector3(), new Quaternion(), new Vector3()];
  matrixOf(matrix).decompose(at, turn, size);
  // Out of a slant comes a turn that is none yet, and would slant again.
  const straight = new Matrix4().compose(at, turn.normalize(), size).transpose().elements;
  straight[11] += bounds(places, matrix).low[2] - bounds(places, straight).low[2];
  return straight;
}

/** Quick edits wait for the engine until there are this many. */
const MOST_WAITING = 120;
const MOST_BYTES = 50_000_000;

/**
 * One model open for editing. Quick edits (place, color, delete, points, paint) show at once and go to the engine
 * with the next step that needs it. Everything is one undo step.
 */
export class Editing {
  private steps: Step[];
  private at = 0;
  /** What the engine does now, for the owner. */
  busy: { text: string; stop: boolean; live?: boolean } | null = null;
  /** Settings that are being moved or typed, the newest value of each. */
  private readonly adjusting = new Map<string, { op: Edit; text: string }>();
  /** Settings are being pulled or typed, and the model follows. */
  following = false;
  private adjusted: { gesture: string; step: Step } | null = null;
  private working: Promise<unknown> = Promise.resolve();
  /** What parts with pictures showed before their faces came, which have none. */
  private readonly pictured = new WeakMap<Surface, Surface>();
  /** Their faces, for the next look: those of a large scan take seconds to come. */
  private readonly faced = new WeakMap<Surface, Surface>();
  /** Saved or closed: whatever was still waiting for that has nothing to change any more. */
  private over = false;

  private constructor(
    readonly sid: string,
    readonly path: string,
    first: EditSnapshot,
    /** `edited`: the model is another one, so what was said of the last one is past. `failed`: what the engine couldn't do. */
    private readonly changed: (edited?: boolean, failed?: Failure) => void,
    shown: readonly ShownPart[],
  ) {
    const parts = inView(takeIn(first.glb, first.parts), shown);
    this.steps = [{ snap: first.snap, ops: [], parts, chosen: first.select ?? [], saved: path }];
  }

  static async open(
    path: string,
    changed: (edited?: boolean, failed?: Failure) => void,
    /** The same model as it is in view. */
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

  /** The model as it was opened. */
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
  /** Steps since the model was opened; saving ends the session. */
  get unsaved(): number {
    return this.at + (this.following ? 1 : 0);
  }
  /** Nothing else can be done now. While settings are adjusted or tried out it can: it waits for them. */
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
    // Supports follow the model: its size isn't theirs.
    const model = found.filter(({ record }) => record.kind !== 'support');
    this.steps[this.at].chosen = (model.length ? model : found).map(({ id }) => id);
    this.changed();
  }

  /** In the middle of a step it waits for that step, and takes it back. */
  undo(): void {
    this.walk(-1);
  }
  redo(): void {
    this.walk(1);
  }

  private walk(by: -1 | 1): void {
    if (this.busy) return this.later(() => this.walk(by));
    if (this.over || !(by < 0 ? this.canUndo : this.canRedo)) return;
    this.at += by;
    this.changed(true);
  }

  /** At once, or right after what the engine does while one goes on. */
  private soon(change: () => boolean): boolean {
    if (!this.busy?.live) return change();
    this.later(change);
    return true;
  }

  /** When its turn comes. What is done before it may keep the engine busy again. */
  private later(deed: () => unknown): void {
    const turn = async () => {
      while (this.busy) await this.working;
      if (!this.over) deed();
    };
    void turn();
  }

  /** Shows a change at once. Answers false while the engine works on a step: its answer would undo it. */
  private quick(op: Edit, parts: readonly Part[], chosen = this.chosen): boolean {
    if (this.busy) return false;
    const { snap, ops, parts: before } = this.now;
    this.push({ snap, ops: queued(ops, op, before), parts, chosen });
    const waiting = this.now.ops;
    const bytes = waiting.reduce((sum, one) => sum + ('blob' in one ? one.blob.length : 0), 0);
    const does = (...names: Edit['op'][]) => names.includes(op.op);
    const gone = before.filter((part) => does('delete') && !parts.includes(part));
    // Only the engine can bring along the supports, and what stands on a part that has another size now. And hair springs
    // back from under a hat that was taken off.
    const left =
      gone.some(({ record: { on } }) => parts.some(({ id }) => id === on)) ||
      (parts.some(({ record }) => record.kind === 'support') &&
        does('xform', 'delete', 'verts', 'lv_light')) ||
      (does('xform') && loaded(before, parts));
    if (left) void this.settle(true).then((answer) => answer.ok || this.over || this.changed(false, answer));
    else if (waiting.length > MOST_WAITING || bytes > MOST_BYTES) void this.settle();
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

  /** `moves` go by the parts as they are by then: the engine may just be putting them onto their base's new top. */
  place(moves: (parts: readonly Part[]) => readonly Move[]): boolean {
    return this.soon(() => this.placeNow(moves(this.parts)));
  }

  private placeNow(moves: readonly Move[]): boolean {
    if (!moves.length) return true;
    const to = new Map(moves.map(({ id, matrix }) => [id, matrix]));
    const parts = this.each([...to.keys()], (part) => {
      const matrix = to.get(part.id)!;
      if (!slants(matrix)) return placed(part, matrix);
      if (bakeable(part)) return baked(part, matrix);
      const straight = upright(part, matrix);
      to.set(part.id, straight);
      return placed(part, straight);
    });
    const items = parts.flatMap(({ id }) => (to.has(id) ? [{ id, matrix: to.get(id)! }] : []));
    return this.quick({ op: 'xform', items }, parts);
  }

  color(ids: readonly string[], color: string, slot?: number): boolean {
    return this.onThose(ids, (there) =>
      this.quick(
        { op: 'color', ids: there, color, ...(slot !== undefined && { slot }) },
        this.each(there, (part) => colored(part, color, slot)),
      ),
    );
  }

  rename(id: string, name: string): boolean {
    return this.onThose([id], () =>
      this.quick(
        { op: 'rename', id, name },
        this.each([id], (part) => ({ ...part, record: { ...part.record, name } })),
      ),
    );
  }

  remove(ids: readonly string[]): boolean {
    return this.onThose(ids, (there) => {
      const gone = dressed(this.parts, there);
      return this.quick(
        { op: 'delete', ids: there },
        this.parts.filter((part) => !gone.includes(part)),
        [],
      );
    });
  }

  /** When its turn comes, some may have been deleted: the engine would refuse that, and with it all that is done later. */
  private onThose(ids: readonly string[], change: (there: string[]) => boolean): boolean {
    return this.soon(() => {
      const there = ids.filter((id) => this.parts.some((part) => part.id === id));
      return there.length === 0 || change(there);
    });
  }

  /** New places of points, or new colors of faces; `op` tells the engine the same. */
  surface(op: Edit<'verts' | 'lv_light' | 'facemat'>, surface: Surface): boolean {
    return this.quick(
      op,
      this.each([op.id], (part) => byHand(reshaped(part, surface))),
    );
  }

  /** Until nothing is being done; false when the model was saved or closed by then, before `workshop` may tell. */
  async idle(): Promise<boolean> {
    while (this.busy) await this.working;
    return !this.over;
  }

  /** Until the settings that are being adjusted are part of the model. */
  async settings(): Promise<void> {
    while (this.busy?.live) await this.working;
  }

  /** A change that only the engine can do. The old model stays in view until it is done. */
  async apply(ops: readonly Edit[], text: string): Promise<Result<Applied>> {
    return this.run(text, true, () => this.step(ops));
  }

  private async step(ops: readonly Edit[], gesture?: string): Promise<Result<Applied>> {
    const again = gesture && this.adjusted?.gesture === gesture && this.adjusted.step === this.now;
    // What else moved for the last value, such as a name on a thicker plate, wouldn't always find back from there.
    const begun = again && ops.some(({ op }) => op === 'part_update' || op === 'cad_rebuild');
    const { snap, ops: waiting } = begun ? this.steps[this.at - 1] : this.now;
    const { parts } = this.now;
    const answer = await attempt(plm.t3d.editApply(this.sid, snap, [...waiting, ...ops]));
    if (!answer.ok) return answer;
    const remade = new Set(ops.flatMap((op) => (op.op === 'mesh' ? [op.id] : [])));
    const now = takeIn(answer.glb, answer.parts, parts, remade);
    const ids = now.map(({ id }) => id);
    const chosen = (answer.select ?? this.chosen).filter((id) => ids.includes(id));
    // The step of the same gesture gives way to this one: Undo goes back to before both.
    if (again) this.at--;
    this.push({ snap: answer.snap, ops: [], parts: now, chosen });
    this.adjusted = gesture ? { gesture, step: this.now } : null;
    return answer;
  }

  /**
   * A setting that changes the model while one looks. Values that come faster than the engine works are passed over
   * for newer ones; all with the same `gesture` (one pull at a slider, one name typed) are one step.
   */
  async adjust(gesture: string, op: Edit, text: string): Promise<Result> {
    this.adjusting.set(gesture, { op, text });
    if (this.following) return { ok: true };
    this.following = true;
    let last: Result = { ok: true };
    const all = await this.run(
      text,
      true,
      async () => {
        for (const [name, next] of this.adjusting) {
          this.adjusting.delete(name);
          this.busy = { text: next.text, stop: true, live: true };
          const answer = await this.step([next.op], name);
          if (!answer.ok) last = answer;
        }
        return last;
      },
      true,
    );
    this.adjusting.clear();
    this.following = false;
    return all;
  }

  /** Changes of an earlier session become one step of this one. */
  async comeBack(from: (sid: string) => Promise<Result<EditedModel>>): Promise<Result> {
    return this.run('Bringing your changes back…', true, async () => {
      const answer = await from(this.sid);
      if (!answer.ok) return answer;
      const parts = takeIn(answer.glb, answer.parts, this.parts);
      this.push({ snap: answer.snap, ops: [], parts, chosen: [] });
      return answer;
    });
  }

  /**
   * Lets the engine catch up with the quick edits; no step of the owner's. With `orBack` the last one is taken back when
   * that fails or is stopped: shown without what only the engine does, it would be another model than the one that prints.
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
        parts: takeIn(answer.glb, answer.parts, step.parts),
      });
      return answer;
    };
    return this.run('Catching up…', true, work, true);
  }

  /** The part with faces that can be picked one by one. */
  async editable(id: string): Promise<Result> {
    // The mode that is being left may be asking for the same.
    while (this.busy) await this.working;
    const part = this.parts.find((one) => one.id === id);
    if (!part) return { ok: false };
    if (part.surface.faces) return { ok: true };
    // One color for all of it, or a slant: the engine's own surface has them only then.
    const behind = this.now.ops.some(
      (op) => op.op === 'color' || (op.op === 'xform' && op.items.some(({ matrix }) => slants(matrix))),
    );
    if (behind) {
      const answer = await this.settle();
      return answer.ok ? this.editable(id) : answer;
    }
    return this.run('Getting its surface ready…', true, async () => {
      const before = part.surface;
      let surface = this.faced.get(before);
      if (!surface) {
        const answer = await attempt(plm.t3d.editMesh(this.sid, this.now.snap, id));
        if (!answer.ok) return answer;
        surface = fromMesh(readMesh(answer.data), before.looks.slice(0, part.record.colors.length));
        if (before.uv) {
          this.pictured.set(surface, before);
          this.faced.set(before, surface);
        }
      }
      // Every step that shows this surface gets its faces, so that undo finds them too.
      for (const step of this.steps)
        step.parts = step.parts.map((one) =>
          one.id === id && one.surface === before ? { ...one, surface } : one,
        );
      return { ok: true };
    });
  }

  /** Parts whose faces weren't changed show their pictures again: they looked as if they were lost. */
  showPictures(): void {
    for (const step of this.steps)
      // The view draws the whole model again for another list, even of the same parts.
      if (step.parts.some(({ surface }) => this.pictured.has(surface)))
        step.parts = step.parts.map((one) => {
          const surface = this.pictured.get(one.surface);
          return surface ? { ...one, surface } : one;
        });
  }

  /** The whole model as the changes would make it; nothing of it is kept. */
  async rehearse(ops: readonly Edit[]): Promise<Result<{ parts: readonly Part[] }>> {
    return this.run('Trying it out…', true, async () => {
      const { snap, ops: waiting, parts } = this.now;
      const answer = await attempt(plm.t3d.editApply(this.sid, snap, [...waiting, ...ops]));
      return answer.ok ? { ok: true, parts: takeIn(answer.glb, answer.parts, parts) } : answer;
    });
  }

  /** What the round edges would look like; nothing changes. */
  async preview(ops: readonly Edit[], part: string) {
    return this.run(
      'Trying it out…',
      true,
      () => attempt(plm.t3d.editPreview(this.sid, this.now.snap, [...this.now.ops, ...ops], part)),
      true,
    );
  }

  /** Something that is made of the model as it is shown, such as a drawing. */
  async make<R extends { ok: boolean }>(
    text: string,
    work: (sid: string, base: number, ops: readonly Edit[]) => Promise<R>,
  ): Promise<R | Failure> {
    return this.run(text, true, () => work(this.sid, this.now.snap, this.now.ops));
  }

  async save(): Promise<Result<SavedVersion>> {
    return this.run('Saving a new version…', true, async () => {
      const answer = await attempt(plm.t3d.editSave(this.sid, this.now.snap, this.now.ops));
      this.over = answer.ok;
      if (answer.ok) this.now.saved = answer.files.blend;
      return answer;
    });
  }

  /** The engine's own words on a long step. */
  progress(text: string): void {
    if (this.busy) this.busy = { ...this.busy, text };
    this.changed();
  }

  stop(): void {
    void plm.t3d.editCancel(this.sid);
  }

  close(): Promise<unknown> {
    this.over = true;
    return attempt(plm.t3d.editClose(this.sid));
  }

  private async run<R extends { ok: boolean }>(
    text: string,
    stop: boolean,
    work: () => Promise<R>,
    live = false,
  ): Promise<R | Failure> {
    // Not always: whoever calls relies on it being busy at once.
    while (this.busy?.live) await this.working;
    if (this.busy) return { ok: false, busy: true };
    this.busy = { text, stop, live };
    let done = () => {};
    this.working = new Promise<void>((end) => (done = end));
    this.changed();
    try {
      return await work();
    } catch (error) {
      reportError(error);
      return { ok: false, error: "That step's result couldn't be shown. Undo it and try again." };
    } finally {
      this.busy = null;
      done();
      this.changed();
    }
  }
}
