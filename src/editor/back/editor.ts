import { randomBytes } from 'node:crypto';
import { existsSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { answerPage, answerSafely, type ModuleContext } from '../../base/back/context.js';
import { PlainError } from '../../base/core/plain_error.js';
import { fields, text } from '../../base/core/read.js';
import type { Result } from '../../base/core/result.js';
import { stopError, wasStopped } from '../../base/back/stopped.js';
import { STOPPED_ANSWER } from '../../engine/back/api.js';
import { DRAFT_MARK } from '../../models/core/model.js';
import { whyMissing } from '../../sync/back/api.js';
import { UNSAVED_MODELS } from '../core/data.js';
import { EDITOR, type EditSnapshot, type UnsavedCalls } from '../core/channels.js';
import { checkOps } from '../core/edit_ops.js';
import { closing, sessionOf } from './open_sessions.js';
import { CLOSED, EditSession } from './session.js';
import { registerSlicers } from './slicer_calls.js';
import { UnsavedWork } from './unsaved.js';
import { sweepStale } from './versions.js';

const MOST_OPEN = 2;
class Full extends PlainError {
  override message = 'Two models are already open in the editor. Close one first.';
}
const GONE = "These changes aren't there anymore.";
const MISSING = "The model's project file is missing, so it can't be edited.";

type Context = Pick<
  ModuleContext,
  'handle' | 'toWin' | 'inModels' | 'edits' | 'editErr' | 'ensureEngine' | 'onPageReset' | 'file' | 'log'
>;

export function register(ctx: ModuleContext): void {
  registerEditor(ctx);
  registerSlicers(ctx);
}

/** Opens models for editing, at most two at a time. They end with the page that shows them. */
export function registerEditor(ctx: Context): void {
  const edits = ctx.edits as Map<string, EditSession>;
  const known = (sid: unknown) => sessionOf(ctx, sid);
  const leaving = new Set<EditSession>();
  const openings = new Set<{ src: string; stop: AbortController }>();
  let page = new AbortController();
  const unsaved = new UnsavedWork(() => ctx.file(UNSAVED_MODELS));
  function killEdits(crashed = false): void {
    page.abort();
    page = new AbortController();
    for (const session of [...edits.values(), ...leaving]) session.kill();
    // Whoever closes or reloads the page has been asked about changes.
    if (!crashed) for (const sid of edits.keys()) unsaved.drop(sid);
    edits.clear();
  }
  ctx.onPageReset(killEdits);
  void sweepStale();

  /** Its steps still end in order; nobody has to wait for that. */
  async function leave(sid: string, session: EditSession): Promise<void> {
    edits.delete(sid);
    unsaved.drop(sid);
    leaving.add(session);
    await session.close();
    leaving.delete(session);
  }

  const progressOf = (sid: unknown) => (line: string) =>
    ctx.toWin(EDITOR.onEditProgress, { sid: text(sid), text: line.slice(0, 200) });

  /** Every failure reaches the page as a sentence. */
  async function answer<T extends object>(work: () => Promise<T>): Promise<Result<T>> {
    try {
      return { ok: true, ...(await work()) };
    } catch (error) {
      if (wasStopped(error)) return { ...STOPPED_ANSWER, error: error.message };
      return { ...ctx.editErr(error), ...(error instanceof Full && { busy: true }) };
    }
  }

  async function open(path: unknown): Promise<EditSnapshot & { sid: string }> {
    const src = ctx.inModels(path);
    if (!src || !/\.blend$/i.test(src) || !existsSync(src)) throw new PlainError(whyMissing(path, MISSING));
    const stop = new AbortController();
    const opening = { src, stop };
    openings.add(opening);
    const signal = AbortSignal.any([page.signal, stop.signal]);
    try {
      const exe = await ctx.ensureEngine(() => {}, signal);
      // The page that asked may be gone by now.
      if (signal.aborted) throw new PlainError(CLOSED);
      for (const [sid, session] of edits) if (session.src === src) void leave(sid, session);
      if (edits.size >= MOST_OPEN) throw new Full();
      const sid = randomBytes(8).toString('hex');
      const session = new EditSession({ exe, src, inModels: ctx.inModels });
      session.unsaved = join(ctx.file(UNSAVED_MODELS), sid);
      edits.set(sid, session);
      stop.signal.addEventListener('abort', () => session.kill());
      try {
        return { sid, ...(await session.open()) };
      } catch (error) {
        void closing(session.dir, leave(sid, session));
        throw error;
      }
    } catch (error) {
      throw stop.signal.aborted ? stopError() : error;
    } finally {
      openings.delete(opening);
    }
  }

  /** A model that is still opening has no id yet: the page names it by its path. */
  function stopOpening(path: unknown): boolean {
    const src = ctx.inModels(path);
    const mine = [...openings].filter((opening) => opening.src === src);
    for (const { stop } of mine) stop.abort();
    return mine.length > 0;
  }

  answerPage(ctx, EDITOR, {
    editOpen: (path) => answer(() => open(path)),
    editApply: (sid, base, ops) => answer(async () => known(sid).apply(base, ops, progressOf(sid))),
    editPreview: (sid, base, ops, part) => answer(async () => known(sid).preview(base, ops, part)),
    editMesh: (sid, base, id) => answer(async () => ({ data: await known(sid).meshGet(base, id) })),
    editCancel: (sid) => ({ ok: stopOpening(sid) || (edits.get(text(sid))?.cancel() ?? false) }),
    editSave: (sid, base, ops) =>
      answer(async () => {
        const session = known(sid);
        const saved = await session.save(base, ops, progressOf(sid), (picture, blend) =>
          picture ? ctx.toWin(EDITOR.onEditPicture, picture) : ctx.toWin(EDITOR.onNoPicture, { blend }),
        );
        void leave(text(sid), session);
        await rm(join(session.dir, DRAFT_MARK), { force: true }).catch(() => {});
        return saved;
      }),
    async editClose(sid) {
      const session = edits.get(text(sid));
      if (session) await closing(session.dir, leave(text(sid), session));
      return true as const;
    },
  });

  answerSafely<UnsavedCalls>(ctx, 'unsaved', {
    async keep(sid, base, ops, model) {
      const session = known(sid);
      const { task, uid } = fields(model);
      const changes = checkOps(ops);
      // Undone to how it was opened.
      if (base === 0 && changes.length === 0) unsaved.drop(text(sid));
      else await unsaved.keep(text(sid), session.known(base), changes, { task: text(task), uid: text(uid) });
      return { ok: true };
    },
    newest: async () => ({ ok: true, model: (await unsaved.left((id) => edits.has(id)))[0] ?? null }),
    async resume(sid, id) {
      const session = known(sid);
      const left = await unsaved.read(text(id));
      if (!left) throw new PlainError(GONE);
      const base = await session.adopt(left.blend);
      const whole = session.apply(base, left.ops, progressOf(sid));
      const model = await whole.catch((error: unknown) => {
        if (wasStopped(error)) throw error;
        ctx.log('unsaved changes', error);
        // The last of the changes are little beside all the rest.
        return session.apply(base, []);
      });
      return { ok: true, ...model };
    },
    drop(id) {
      if (!edits.has(text(id))) unsaved.drop(text(id));
      return { ok: true };
    },
  });
}
