import { PlainError } from '../../base/core/plain_error.js';
import { isRecord } from '../../base/core/result.js';
import { AXES, has, LIMBS, QUESTIONS, UNITS, type Question } from './tables.js';
import type { PlanStep } from './plan_step.js';

/** Says why a plan can't be carried out. The owner reads the message, so it never has any text from the AI in it. */
export class PlanError extends PlainError {
  readonly kind: 'bad' | 'cant' | 'ask' | 'click';
  readonly tip?: string;
  readonly ask?: Question;
  /** A step the page may offer instead. */
  readonly fallback?: PlanStep;
  constructor(
    say: string,
    more: { kind?: PlanError['kind']; tip?: string; ask?: Question; fallback?: PlanStep } = {},
  ) {
    super(say);
    this.kind = more.kind ?? 'bad';
    this.tip = more.tip;
    this.ask = more.ask;
    this.fallback = more.fallback;
  }
}

export const question = (ask: Question): PlanError => new PlanError(QUESTIONS[ask], { kind: 'ask', ask });

export const str = (value: unknown): string => (typeof value === 'string' ? value.trim().toLowerCase() : '');

const r2 = (value: number): number => Math.round(value * 100) / 100;

function fmtMM(mm: number): string {
  return mm >= 1000 ? `${r2(mm / 1000)} m` : `${r2(mm)} mm`;
}

export function oneOf<T extends string>(value: unknown, words: readonly T[], what: string, otherwise: T): T {
  const word = str(value) || otherwise;
  if (!words.includes(word as T)) throw new PlanError(`I don't know that ${what}.`);
  return word as T;
}

export function axisOf(value: unknown, otherwise: 'X' | 'Y' | 'Z'): 'X' | 'Y' | 'Z' {
  const axis = (typeof value === 'string' ? value.trim().toUpperCase() : '') || otherwise;
  if (!(AXES as readonly string[]).includes(axis)) throw new PlanError('Pick X, Y or Z.');
  return axis as 'X';
}

export function numIn(value: unknown, low: number, high: number, what: string): number {
  if (typeof value !== 'number' || !Number.isFinite(value))
    throw new PlanError(`I need a number for the ${what}.`);
  if (value < low || value > high) throw new PlanError(`The ${what} has to be between ${low} and ${high}.`);
  return r2(value);
}

export function unitOf(word: unknown): number {
  const unit = str(word) || 'mm';
  if (!has(UNITS, unit)) throw new PlanError('I only know millimeters, centimeters and inches.');
  return UNITS[unit];
}

/** Converts a size to millimeters. It can be a plain number, or a value with its unit. */
export function toMM(size: unknown, low: number, high: number, what: string): number {
  const { value, unit } = isRecord(size) ? size : { value: size, unit: 'mm' };
  if (typeof value !== 'number' || !Number.isFinite(value))
    throw new PlanError(`I need a number for the ${what}.`);
  const mm = r2(value * unitOf(unit));
  if (mm < low || mm > high)
    throw new PlanError(`The ${what} has to be between ${fmtMM(low)} and ${fmtMM(high)}.`);
  return mm;
}

/** Returns the joint at which a body part is cut off, such as "hand_l@wrist". Left and right are the figure's own. */
export function bodyTarget(limbWord: unknown, sideWord: unknown, jointWord: unknown): string {
  const limb = str(limbWord);
  if (!has(LIMBS, limb)) throw new PlanError('I can find arms, hands, legs, feet and the head.');
  const joints = LIMBS[limb];
  const joint = str(jointWord) || joints[0];
  if (!joints.includes(joint))
    throw new PlanError(`I can't cut the ${limb} there. I can cut it at the ${joints.join(' or the ')}.`);
  if (limb === 'head') return 'head@neck';
  const side = str(sideWord);
  if (side !== 'left' && side !== 'right') throw question('side');
  const piece = joint === 'wrist' ? 'hand' : joint === 'ankle' ? 'foot' : limb;
  return `${piece}_${side[0]}@${joint}`;
}
