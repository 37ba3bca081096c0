import { fields, list, text } from '../../base/core/read.js';
import type { Fields } from '../../base/core/result.js';
import type { PrinterState, PrinterStatus } from '../core/channels.js';
import { cameraPicture } from './camera_link.js';
import { statusOf } from '../core/status.js';
import { fileName, percent, reading, type Link, type PrinterDriver } from './driver.js';
import { hasStatus, httpCall, refusal, type HttpRequest } from './http_call.js';
import { codeOf, UserError } from './user_error.js';
import { removeFrom, uploadOf } from './web_files.js';

const call = ({ target, secret }: Link, request: HttpRequest) =>
  httpCall(target, { ...request, ...(secret && { headers: { 'X-Api-Key': secret } }) });

const STATUS = '/printer/objects/query?webhooks&print_stats&virtual_sdcard&extruder&heater_bed';

export const moonraker: PrinterDriver = {
  async check(link, signal) {
    const { result } = fields(await call(link, { path: '/server/info', signal }));
    if (typeof fields(result).klippy_state !== 'string')
      throw new UserError("That address answered, but it isn't Klipper (Moonraker). Check the printer type.");
  },

  async status(link) {
    try {
      return moonStatus(await call(link, { path: STATUS }));
    } catch (error) {
      // Moonraker answers, but Klipper, which drives the printer, isn't running.
      if (hasStatus(error, 503)) return statusOf('Not connected to the printer');
      throw error;
    }
  },

  async queue(link) {
    const { result } = fields(await call(link, { path: '/server/job_queue/status' }));
    return list(fields(result).queued_jobs).map((job) => text(fields(job).filename));
  },

  async send(link, sending) {
    const { start, signal } = sending;
    // Check the API key first: if it is refused in the middle of an upload, the answer can get lost.
    await moonraker.check!(link, signal);
    const upload = uploadOf('/server/files/upload', { root: 'gcodes', print: String(start) }, sending);
    const answer = await call(link, upload).catch(async (error: unknown) => {
      const mayBeFull = ['HTTP', 'NET'].includes(codeOf(error) ?? '');
      throw mayBeFull && (await freeBytes(link)) < sending.size ? refusal(507) : error;
    });
    const { print_started: started, print_queued: queued } = fields(answer);
    return { started: start && started === true, ...(start && queued === true && { queued }) };
  },

  remove: (link, removing) => removeFrom('/server/files/gcodes', removing, (request) => call(link, request)),

  async stop(link, onDelay) {
    try {
      await call(link, { method: 'POST', path: '/printer/print/cancel' });
    } catch (error) {
      if (codeOf(error) !== 'TIMEOUT') throw error;
      // Klipper answers only after its current command, and heating up takes minutes. Or it never got the request.
      const now = await moonraker.status(link).catch(() => null);
      if (now?.printing) {
        onDelay(now);
        throw new UserError(
          "The printer hasn't stopped yet. If it is heating up, it stops after that. If not, stop it on its screen.",
          { code: 'TIMEOUT' },
        );
      }
      // On some printers, canceling clears the print, so that the printer is "Ready" and not "Stopped".
      if (now?.state !== 'Stopped' && now?.state !== 'Ready') throw error;
    }
  },

  async picture(link) {
    const answer = fields(await call(link, { path: '/server/webcams/list' }).catch(() => null));
    const cameras = list(fields(answer.result).webcams);
    return cameraPicture(
      link,
      cameras.map((camera) => fields(camera).snapshot_url),
    );
  },
};

/** How much the printer can still store. Ask after a failed upload: full printers answer with all kinds of errors. */
async function freeBytes(link: Link): Promise<number> {
  const path = '/server/files/directory?path=gcodes';
  const { result } = fields(await call(link, { path }).catch(() => null));
  const { free } = fields(fields(result).disk_usage);
  return typeof free === 'number' ? free : Infinity;
}

export function moonStatus(answer: unknown): PrinterStatus {
  const status = fields(fields(fields(answer).result).status);
  const [stats, card, nozzle, bed] = ['print_stats', 'virtual_sdcard', 'extruder', 'heater_bed'].map((name) =>
    fields(status[name]),
  );
  const state = stateOf(text(fields(status.webhooks).state), text(stats.state));
  const done = typeof card.progress === 'number' ? card.progress : null;
  return statusOf(state, {
    printing: state === 'Printing' || state === 'Paused',
    progress: done === null ? null : percent(done * 100),
    minutesLeft: minutesLeft(done, stats),
    file: fileName(stats.filename),
    nozzle: reading(nozzle.temperature),
    nozzleTarget: reading(nozzle.target),
    bed: reading(bed.temperature),
    bedTarget: reading(bed.target),
  });
}

/**
 * Klipper's own state counts first: after an emergency stop, the print still reports "paused". But a complete print stays
 * complete, even when a smart plug turns the printer off afterwards.
 */
function stateOf(klipper: string, print: string): PrinterState {
  if (['shutdown', 'error'].includes(klipper) && print !== 'complete') return 'Stopped with a problem';
  const states: Record<string, PrinterState | undefined> = {
    printing: 'Printing',
    paused: 'Paused',
    complete: 'Finished',
    cancelled: 'Stopped',
    error: 'Stopped with a problem',
  };
  return (Object.hasOwn(states, print) && states[print]) || 'Ready';
}

/** Null while the printer heats up, because `print_duration` stays at 0 until filament flows. */
function minutesLeft(done: number | null, { print_duration: seconds }: Fields): number | null {
  if (done === null || done <= 0.01 || typeof seconds !== 'number' || seconds <= 0) return null;
  return Math.round((seconds / done - seconds) / 60);
}
