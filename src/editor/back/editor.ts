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
import { trackClosing, sessionOf } from './open_sessions.js';
import { CLOSED, EditSession } from './session.js';
import { registerSlicers } from './slicer_calls.js';
import { UnsavedWork } from './unsaved.js';
import { sweepStale } from './versions.js';

const MAX_OPEN = 2;
class TooManyOpen extends PlainError {
  override message = 'Two models are already open in the editor. Close one first.';
}
const CHANGES_GONE = "These changes aren't there anymore.";
const PROJECT_MISSING = "The model's project file is missing, so it can't be edited.";

type Context = Pick<
  ModuleContext,
  'handle' | 'toWin' | 'inModels' | 'edits' | 'editErr' | 'ensureEngine' | 'onPageReset' | 'file' | 'log'
>;

export function register(ctx: ModuleContext): void {
  registerEditor(ctx);
  registerSlicers(ctx);
}

/** Opens models for editing, at most two at a time. They are closed when the page reloads, closes or crashes. */
export function registerEditor(ctx: Context): void {
  const edits = ctx.edits as Map<string, EditSession>;
  const sessionBy = (sid: unknown) => sessionOf(ctx, sid);
  const ending = new Set<EditSession>();
  const openings = new Set<{ src: string; stop: AbortController }>();
  let pageStop = new AbortController();
  const unsaved = new UnsavedWork(() => ctx.file(UNSAVED_MODELS));
  function killEdits(crashed = false): void {
    pageStop.abort();
    pageStop = new AbortController();
    for (const session of [...edits.values(), ...ending]) session.kill();
    // The owner was asked about unsaved changes before closing or reloading the page. Only a crash leaves changes to
    // keep.
    if (!crashed) for (const sid of edits.keys()) unsaved.drop(sid);
    edits.clear();
  }
  ctx.onPageReset(killEdits);
  void sweepStale();

  /** Closes a session. It is removed at once, so callers needn't wait until its last steps have ended. */
  async function endSession(sid: string, session: EditSession): Promise<void> {
    edits.delete(sid);
    unsaved.drop(sid);
    ending.add(session);
    await session.close();
    ending.delete(session);
  }

  const progressOf = (sid: unknown) => (line: string) =>
    ctx.toWin(EDITOR.onEditProgress, { sid: text(sid), text: line.slice(0, 200) });

  /** Returns the result of `work`. If it throws, returns an error text that the page can show. */
  async function answer<T extends object>(work: () => Promise<T>): Promise<Result<T>> {
    try {
      return { ok: true, ...(await work()) };
    } catch (error) {
      if (wasStopped(error)) return { ...STOPPED_ANSWER, error: error.message };
      return { ...ctx.editErr(error), ...(error instanceof TooManyOpen && { busy: true }) };
    }
  }

  async function open(path: unknown): Promise<EditSnapshot & { sid: string }> {
    const src = ctx.inModels(path);
    if (!src || !/\.blend$/i.test(src) || !existsSync(src))
      throw new PlainError(whyMissing(path, PROJECT_MISSING));
    const stop = new AbortController();
    const opening = { src, stop };
    openings.add(opening);
    const signal = AbortSignal.any([pageStop.signal, stop.signal]);
    try {
      const exe = await ctx.ensureEngine(() => {}, signal);
      // The page may have been reloaded while the engine was being set up.
      if (signal.aborted) throw new PlainError(CLOSED);
      for (const [sid, session] of edits) if (session.src === src) void endSession(sid, session);
      if (edits.size >= MAX_OPEN) throw new TooManyOpen();
      const sid = randomBytes(8).toString('hex');
      const session = new EditSession({ exe, src, inModels: ctx.inModels });
      session.unsaved = join(ctx.file(UNSAVED_MODELS), sid);
      edits.set(sid, session);
      stop.signal.addEventListener('abort', () => session.kill());
      try {
        return { sid, ...(await session.open()) };
      } catch (error) {
        void trackClosing(session.dir, endSession(sid, session));
        throw error;
      }
    } catch (error) {
      throw stop.signal.aborted ? stopError() : error;
    } finally {
      openings.delete(opening);
    }
  }

  /** Stops a model that is still opening. It has no session id yet, so the page names it by its path. */
  function stopOpening(path: unknown): boolean {
    const src = ctx.inModels(path);
    const found = [...openings].filter((opening) => opening.src === src);
    for (const { stop } of found) stop.abort();
    return found.length > 0;
  }

  answerPage(ctx, EDITOR, {
    editOpen: (path) => answer(() => open(path)),
    editApply: (sid, base, ops) => answer(async () => sessionBy(sid).apply(base, ops, progressOf(sid))),
    editPreview: (sid, base, ops, part) => answer(async () => sessionBy(sid).preview(base, ops, part)),
    editMesh: (sid, base, id) => answer(async () => ({ data: await sessionBy(sid).meshGet(base, id) })),
    editCancel: (sid) => ({ ok: stopOpening(sid) || (edits.get(text(sid))?.cancel() ?? false) }),
    editSave: (sid, base, ops) =>
      answer(async () => {
        const session = sessionBy(sid);
        const saved = await session.save(base, ops, progressOf(sid), (picture, blend) =>
          picture ? ctx.toWin(EDITOR.onEditPicture, picture) : ctx.toWin(EDITOR.onNoPicture, { blend }),
        );
        void endSession(text(sid), session);
        await rm(join(session.dir, DRAFT_MARK), { force: true }).catch(() => {});
        return saved;
      }),
    async editClose(sid) {
      const session = edits.get(text(sid));
      if (session) await trackClosing(session.dir, endSession(text(sid), session));
      return true as const;
    },
  });

  answerSafely<UnsavedCalls>(ctx, 'unsaved', {
    async keep(sid, base, ops, model) {
      const session = sessionBy(sid);
      const { task, uid } = fields(model);
      const changes = checkOps(ops);
      // The owner has undone every change, so there is nothing to keep.
      if (base === 0 && changes.length === 0) unsaved.drop(text(sid));
      else
        await unsaved.keep(text(sid), session.projectFile(base), changes, {
          task: text(task),
          uid: text(uid),
        });
      return { ok: true };
    },
    newest: async () => ({ ok: true, model: (await unsaved.leftovers((id) => edits.has(id)))[0] ?? null }),
    async resume(sid, id) {
      const session = sessionBy(sid);
      const changed = await unsaved.read(text(id));
      if (!changed) throw new PlainError(CHANGES_GONE);
      const base = await session.adopt(changed.blend);
      const applied = session.apply(base, changed.ops, progressOf(sid));
      const model = await applied.catch((error: unknown) => {
        if (wasStopped(error)) throw error;
        ctx.log('unsaved changes', error);
        // The latest changes can't be applied. Leave them out rather than lose everything before them.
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
