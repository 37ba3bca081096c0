import { fields, list } from '../../base/core/read.js';
import { UNSEEN } from '../../base/core/unseen.js';
import type { Setting } from '../core/settings.js';

/**
 * Prepares what the AI is told about the model. It has no paths or keys, and names are cleaned, so that none can pass
 * for an instruction.
 */

export const LIM = {
  /** Characters of the owner's request. */
  text: 400,
  /** Characters of a name. */
  name: 40,
  parts: 40,
  /** Figures that the AI can cut arms, legs or heads off. */
  bodies: 6,
  /** Parts that are sent with their settings. */
  set: 8,
  /** The least that a request is expected to cost, in dollars. */
  est: 0.02,
  /** Tokens that a request is expected to take. */
  inTok: 6000,
  /** The most tokens that the AI may answer with. */
  outTok: 2000,
} as const;

const ID = /^[\w-]{1,40}$/;
export const TARGET =
  /^(?:arm_[lr]@(?:shoulder|elbow)|hand_[lr]@wrist|leg_[lr]@(?:hip|knee)|foot_[lr]@ankle|head@neck)$/;

/**
 * Shortens the lettering of a part. Line breaks and symbols are kept, because the AI sends back the lettering that it
 * doesn't change.
 */
const words = (value: unknown, most: number) =>
  String(value ?? '')
    .slice(0, most)
    .replace(UNSEEN, ' ')
    .replace(/={3,}/g, '==');

export function clean(value: unknown, most: number): string {
  return words(value, 2 * most)
    .replace(/[<>`]/g, '')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, most);
}

function rounded(value: unknown): number {
  if (typeof value !== 'number' || !Number.isFinite(value)) return 0;
  return Math.min(100_000, Math.max(0, Math.round(value * 10) / 10));
}
const size = (value: unknown) => list(value).slice(0, 3).map(rounded);
const place = (value: unknown) =>
  list(value)
    .slice(0, 3)
    .map((at) => (Number(at) < 0 ? -rounded(-Number(at)) : rounded(at)));
const fits = (id: unknown) => ID.test(String(id ?? ''));

export interface HelperModelData {
  units: 'in' | 'mm';
  model_size_mm: number[];
  parts: {
    id: string;
    name: string;
    size_mm: number[];
    at_mm?: number[];
    kind?: unknown;
    settings?: Setting[];
    closed_settings?: string[];
  }[];
  selected: unknown[];
  bodies: { id: string; name: string; found: unknown[] }[];
}

function setting(given: unknown): Setting {
  const { key, label, now, min, max, unit, options } = fields(given);
  return {
    key: clean(key, LIM.name),
    label: clean(label, LIM.name),
    now: typeof now === 'number' || typeof now === 'boolean' ? now : words(now, 200),
    ...(typeof min === 'number' && { min }),
    ...(typeof max === 'number' && { max }),
    ...(unit != null && { unit: clean(unit, 8) }),
    ...(Array.isArray(options) && { options: options.slice(0, 24).map((one) => clean(one, LIM.name)) }),
  };
}

export function modelData(context: unknown): HelperModelData {
  const given = fields(context);
  const all = [...list(given.selected), ...list(given.parts).map((part) => fields(part).id)];
  // Only the selected parts and the first ones are sent with their settings. Otherwise, a request with many parts
  // would cost more than expected.
  const withSettings = [...new Set(all)].slice(0, LIM.set);
  const parts = list(given.parts)
    .slice(0, LIM.parts)
    .map(fields)
    .filter(({ id }) => fits(id))
    .map(({ id, name, size: long, at, kind, settings, closed }) => ({
      id: String(id),
      name: clean(name, LIM.name) || 'part',
      size_mm: size(long),
      ...(Array.isArray(at) && { at_mm: place(at) }),
      ...(withSettings.includes(id) &&
        list(settings).length > 0 && { settings: list(settings).slice(0, 12).map(setting) }),
      ...(withSettings.includes(id) &&
        list(closed).length > 0 && {
          closed_settings: list(closed)
            .slice(0, 12)
            .map((label) => clean(label, LIM.name)),
        }),
      ...(['body', 'piece', 'hole'].includes(kind as string) && { kind }),
    }));
  return {
    units: given.units === 'in' ? 'in' : 'mm',
    model_size_mm: size(given.size),
    parts,
    selected: list(given.selected)
      .filter((id) => parts.some((part) => part.id === id))
      .slice(0, 20),
    bodies: list(given.bodies)
      .slice(0, LIM.bodies)
      .map(fields)
      .filter(({ id }) => fits(id))
      .map(({ id, name, found }) => ({
        id: String(id),
        name: clean(name, LIM.name) || 'figure',
        found: list(found)
          .filter((target) => typeof target === 'string' && TARGET.test(target))
          .slice(0, 13),
      })),
  };
}
