/*
 * Handles the page's requests to send something to a phone, from the first refusal check to the
 * final answer. The send requests share one path: send takes the single slot in running, lets a
 * function from sendable.ts produce the file, ends the engine and hands the bytes to upload. Stop,
 * a page reset and quitting all reach the current job through running. Progress events go to the
 * page along the way.
 */
import { answer, type ModuleContext } from '../../base/back/context.js';
import { failure } from '../../base/back/plain_errors.js';
import { dropWorkFolder, sweepWorkFolders, workFolder } from '../../base/back/work_folder.js';
import { fields } from '../../base/core/read.js';
import type { Fields } from '../../base/core/result.js';
import { PlainError } from '../../base/core/plain_error.js';
import { EngineRun, STOPPED_ANSWER } from '../../engine/back/api.js';
import { PHONE_PROGRESS, type PhoneCalls, type PhoneSendResult } from '../core/channels.js';
import { isOfKind, phoneKind } from '../core/file_kinds.js';
import { NO_PHONE, NOT_PAIRED, type Files } from './files.js';
import type { Job, ShowProgress } from './light_copy.js';
import type { Rooms } from './rooms.js';
import { editOf, fileOf, motionFileOf, modelOf, type Ready, type SendContext } from './sendable.js';

const WORK = 'plm-phone-';

type Context = SendContext & Pick<ModuleContext, 'handle' | 'toWin' | 'onPageReset'>;

/** Answers the page's calls for Send to phone. Only one send runs at a time. */
export function answerSends(ctx: Context, rooms: Rooms, files: Files): void {
  let running: EngineRun | null = null;
  const stopJob = () => running?.stop();
  ctx.onPageReset(stopJob);
  ctx.app.onWillQuit(stopJob);
  void sweepWorkFolders(WORK);

  const showProgress: ShowProgress = (line, pct, stage = 'making') =>
    ctx.toWin(PHONE_PROGRESS, {
      text: line.slice(0, 160),
      pct: pct === undefined ? null : Math.round(pct),
      stage,
    });

  function refusal(room: unknown): string | null {
    const phones = rooms.live();
    if (phones.length === 0) return NO_PHONE;
    // A null room means all phones and passes here; a named room must belong to a live phone.
    if (room != null && phones.every((phone) => phone.room !== room)) return NOT_PAIRED;
    return running && 'Something is already being sent to your phone. Wait for it, or press Stop.';
  }

  /** `make` finds or makes the file. The 3D engine that it uses ends before the upload, which can take minutes. */
  async function send(
    given: unknown,
    make: (ctx: SendContext, job: Job, request: Fields) => Promise<Ready>,
    toAll = false,
  ): Promise<PhoneSendResult> {
    const request = fields(given);
    const room = toAll ? null : (request.room ?? null);
    const problem = refusal(room);
    if (problem) return { ok: false, error: problem };
    // The slot is taken with no await since the refusal check, so two calls that arrive together
    // can't both get through.
    const run = (running = new EngineRun());
    let work = '';
    try {
      work = workFolder(WORK);
      const ready = await make(ctx, { run, work, showProgress }, request);
      run.check();
      await run.end();
      return await upload(ready, room as string | null, run.signal);
    } catch (error) {
      // Whatever error ends a stopped run is answered as a stop; only other errors go through
      // failure.
      return run.stopped ? STOPPED_ANSWER : failure(ctx.log, 'phone send', error);
    } finally {
      // An error in make skips the end above, so the engine is ended here too, before its work
      // folder is dropped.
      await run.end();
      if (work) await dropWorkFolder(work);
      // Cleared last: until the folder is dropped, status reports busy and a new send is refused.
      running = null;
    }
  }

  async function upload(
    { bytes, about }: Ready,
    room: string | null,
    signal: AbortSignal,
  ): Promise<PhoneSendResult> {
    const kind = phoneKind(about.name);
    if (!kind || !isOfKind(bytes, kind))
      throw new PlainError("That file can't be sent: it isn't a picture, video or model the phone can open.");
    showProgress('Sending to your phone', 0, 'sending');
    const { sent, errors } = await files.send(room, bytes, about, {
      signal,
      progress(done, total) {
        const pct = Math.round((done * 100) / total);
        showProgress(`Sending to your phone: ${pct}%`, pct, 'sending');
      },
    });
    // One phone reached is enough for ok, and the others are listed in failed. Only when none was
    // reached does the first error become the answer.
    if (sent.length === 0) return { ok: false, error: errors[0]?.error ?? "It couldn't be sent. Try again." };
    showProgress('Sent. Open Pelmora on your phone to see it.', 100, 'sent');
    return {
      ok: true,
      name: about.name,
      title: about.title,
      bytes: bytes.length,
      phones: sent.map(({ name }) => name),
      files: sent.map(({ f }) => f),
      failed: errors,
    };
  }

  answer<PhoneCalls>(ctx, 'phone', {
    status: () => ({
      ok: true,
      phones: rooms.live().map(({ room, name }) => ({ room, name })),
      busy: running !== null,
    }),
    send_file: (request) => send(request, fileOf),
    send_model: (request) => send(request, modelOf),
    // The last argument makes send ignore any room in the request, so every live phone is
    // addressed.
    send_edit: (request) => send(request, editOf, true),
    send_motion: (request) => send(request, motionFileOf, true),
    stop() {
      const wasRunning = running !== null;
      // This leaves running set; send clears it after its cleanup. The reply can therefore come
      // before the job has ended.
      stopJob();
      return { ok: true, running: wasRunning };
    },
  });
}
