import { everyField, fields, number } from '../../base/core/read.js';
import {
  ENTRY_KINDS,
  type VisionAi,
  type WatchEntry,
  type WatchSettings,
  type WatchTarget,
} from '../core/channels.js';
import { cleanName, webcamName } from '../core/names.js';
import { DEFAULT_CAP, VISION } from '../core/spend.js';
import { isVerdict, type Verdict } from '../core/verdict.js';

const TARGET = /^(?:pr[0-9a-f]{12}|usb[0-9a-f]{8})$/;
export const isTarget = (id: unknown): id is string => typeof id === 'string' && TARGET.test(id);
export const isVision = (id: unknown): id is VisionAi => (VISION as readonly unknown[]).includes(id);

const MOST_TARGETS = 40;
const THUMB_CHARS = 24 * 1024;
// eslint-disable-next-line no-control-regex
const CONTROL = /[\u0000-\u001f\u007f]/g;

function within(value: unknown, low: number, high: number, otherwise: number): number {
  const given = value === '' ? NaN : number(value);
  return Number.isFinite(given) ? Math.min(high, Math.max(low, given)) : otherwise;
}

const NO_SETTINGS: WatchSettings = {
  provider: '',
  cap: DEFAULT_CAP,
  perDay: 400,
  phone: true,
  geminiPaid: false,
  seen: false,
  targets: {},
};

/** The saved settings with a change on top: only what the change names is taken from it. */
export function cleanSettings(change: unknown, saved = NO_SETTINGS): WatchSettings {
  const given = fields(change);
  const has = (name: keyof WatchSettings) => Object.hasOwn(given, name);
  const flag = (name: 'phone' | 'geminiPaid' | 'seen') => (has(name) ? given[name] === true : saved[name]);
  return everyField({
    provider: has('provider') ? (isVision(given.provider) ? given.provider : '') : saved.provider,
    cap: Math.round(within(given.cap, 0, 500, saved.cap) * 100) / 100,
    perDay: Math.round(within(given.perDay, 10, 5000, saved.perDay)),
    phone: flag('phone'),
    geminiPaid: flag('geminiPaid'),
    seen: flag('seen'),
    targets: has('targets') ? cleanTargets(given.targets) : saved.targets,
  });
}

function cleanTargets(given: unknown): WatchSettings['targets'] {
  return Object.fromEntries(
    Object.entries(fields(given))
      .slice(0, MOST_TARGETS)
      .filter(([id, target]) => isTarget(id) && typeof target === 'object' && target !== null)
      .map(([id, target]) => [id, cleanTarget(fields(target), id.startsWith('usb'))]),
  );
}

function cleanTarget(given: Record<string, unknown>, alone: boolean): WatchTarget {
  const { on, cam, autoStop, usbLabel, name, hours, until } = given;
  const ends = until == null ? NaN : number(until);
  return everyField({
    on: on === true,
    cam: alone || cam === 'usb' ? 'usb' : 'printer',
    autoStop: !alone && autoStop === true,
    usbLabel: typeof usbLabel === 'string' ? webcamName(usbLabel) : undefined,
    name: alone ? cleanName(name) || 'USB webcam' : undefined,
    hours: alone ? Math.round(within(hours, 1, 48, 8)) : undefined,
    until: alone && Number.isFinite(ends) ? Math.round(ends) : undefined,
  });
}

/** Cleans a row of the history that the page has sent. Null when it isn't valid. */
export function cleanEntry(value: unknown, id: string, at: number): WatchEntry | null {
  const { target, name, kind, verdict: given, print, thumb, error, open } = fields(value);
  const verdict = isVerdict(given) ? (given as Verdict) : null;
  if (
    !isTarget(target) ||
    !ENTRY_KINDS.includes(kind as WatchEntry['kind']) ||
    (kind === 'check' && !verdict)
  )
    return null;
  return everyField({
    id,
    at,
    target,
    name: cleanName(name) || 'Printer',
    kind: kind as WatchEntry['kind'],
    verdict: verdict && {
      status: verdict.status,
      reason: verdict.reason,
      confidence: Math.round(verdict.confidence * 100) / 100,
    },
    print: typeof print === 'string' ? cleanName(print) : undefined,
    thumb: isThumb(thumb) ? thumb : null,
    error: typeof error === 'string' ? error.replace(CONTROL, ' ').slice(0, 200) : undefined,
    open: open === true || undefined,
    falseAlarm: false,
  });
}

function isThumb(value: unknown): value is string {
  return (
    typeof value === 'string' &&
    value.length <= THUMB_CHARS &&
    /^data:image\/jpeg;base64,[\w+/]+={0,2}$/.test(value)
  );
}
