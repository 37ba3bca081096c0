import { fields, text } from '../../base/core/read.js';
import type { PrinterState, PrinterStatus } from '../core/channels.js';
import { cameraPicture } from './camera_link.js';
import { statusOf } from '../core/status.js';
import { fileName, percent, reading, type Link, type PrinterDriver } from './driver.js';
import { hasStatus, httpCall, type HttpRequest } from './http_call.js';
import { UserError } from './user_error.js';
import { removeFrom, uploadOf } from './web_files.js';

const call = ({ target, secret }: Link, request: HttpRequest) =>
  httpCall(target, { ...request, headers: { 'X-Api-Key': secret } });

export const octoprint: PrinterDriver = {
  async check(link, signal) {
    const { api } = fields(await call(link, { path: '/api/version', signal }));
    if (typeof api !== 'string')
      throw new UserError("That address answered, but it isn't OctoPrint. Check the printer type.");
  },

  async status(link) {
    const printer = await call(link, { path: '/api/printer' }).catch((error: unknown) => {
      // OctoPrint answers, but isn't connected to its printer.
      if (hasStatus(error, 409)) return null;
      throw error;
    });
    return octoStatus(printer, await call(link, { path: '/api/job' }));
  },

  async send(link, sending) {
    const { start, signal } = sending;
    // Check the API key first: an upload with a wrong key fails with an unclear error.
    await octoprint.check!(link, signal);
    const upload = uploadOf('/api/files/local', { select: String(start), print: String(start) }, sending);
    const answer = await call(link, upload);
    return { started: start && fields(answer).effectivePrint === true };
  },

  remove: (link, removing) => removeFrom('/api/files/local', removing, (request) => call(link, request)),

  async stop(link) {
    const body = { command: 'cancel' };
    await call(link, { method: 'POST', path: '/api/job', body }).catch((error: unknown) => {
      throw hasStatus(error, 409) ? new UserError('Nothing is printing on that printer.') : error;
    });
  },

  async picture(link) {
    const settings = fields(await call(link, { path: '/api/settings' }).catch(() => null));
    const classic = fields(fields(settings.plugins).classicwebcam);
    return cameraPicture(link, [fields(settings.webcam).snapshotUrl, classic.snapshot]);
  },
};

/** `printer` is null while OctoPrint isn't connected to its printer. */
export function octoStatus(printer: unknown, job: unknown): PrinterStatus {
  const { state, temperature } = fields(printer);
  const flags = fields(fields(state).flags);
  const { tool0, bed } = fields(temperature);
  const { progress, job: about, state: words } = fields(job);
  const left = reading(fields(progress).printTimeLeft);
  return statusOf(stateOf(flags, text(words)), {
    printing: ['printing', 'paused', 'pausing', 'cancelling'].some((flag) => flags[flag] === true),
    progress: percent(fields(progress).completion),
    minutesLeft: left === null ? null : Math.round(left / 60),
    file: fileName(fields(fields(about).file).name),
    nozzle: reading(fields(tool0).actual),
    nozzleTarget: reading(fields(tool0).target),
    bed: reading(fields(bed).actual),
    bedTarget: reading(fields(bed).target),
  });
}

/** Checks "paused" first, because a paused OctoPrint reports "printing" as well. */
function stateOf(flags: Record<string, unknown>, words: string): PrinterState {
  if (flags.paused) return 'Paused';
  if (flags.printing) return 'Printing';
  if (flags.error || /error/i.test(words)) return 'Stopped with a problem';
  return flags.ready || flags.operational ? 'Ready' : 'Not connected to the printer';
}
