import { PLM } from '../core/plm.js';
import type { Channels } from './channels.js';

/** What the owner reads for a part of Pelmora that this version doesn't have. A part that arrives deletes its line. */
const MISSING: Record<string, string> = {
  '3d': '3D models are',
  parts: 'The parts library is',
  library: 'Photos for 3D models are',
  models: 'Importing models is',
  studio: 'The 3D Studio is',
  slicer: 'Opening a slicer is',
  phone: 'Linking a phone is',
  app: 'This is',
};

/** Feature modules still to come: their absence is no damage that the owner should be told of. */
export const MODULES_TO_COME =
  'printer cad motion phone helper designs personalize money photo watch cutlib bizmgr'.split(' ');

/** Calls whose callers read more than `ok` and `error`. */
const QUIET: Record<string, unknown> = {
  '3d:status': { found: false, engine: { state: 'missing' }, tripo: false, running: 0, dir: '' },
  '3d:stop': true,
  '3d:edit-close': true,
  '3d:edit-cancel': true,
  '3d:photos-stop': true,
  'parts:stop': true,
  'studio:stop': true,
  'phone:list': { ok: true, phones: [] },
  'phone:ready': true,
};

/** Answers every call of the bridge's table that nothing else answers, so that the page gets a plain result. */
export function answerRest(channels: Channels): void {
  for (const group of Object.values(PLM))
    for (const { kind, channel } of Object.values(group)) {
      if (kind !== 'call' || channels.has(channel)) continue;
      const area = channel.slice(0, channel.indexOf(':'));
      const error = `${MISSING[area] ?? 'This is'} not available in this version yet.`;
      channels.handle(channel, () => QUIET[channel] ?? { ok: false, error });
    }
}
