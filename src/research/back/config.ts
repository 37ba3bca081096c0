import type { ModuleContext } from '../../base/back/context.js';
import { dayKey, monthKey } from '../../base/core/dates.js';
import { amount, count, fields } from '../../base/core/read.js';
import type { ResearchChange } from '../core/channels.js';
import { RESEARCH } from '../core/data.js';

/** The owner's settings, and what this module counted itself. */
export interface ResearchConfig {
  on: boolean;
  useGemini: boolean;
  perTask: number;
  perDay: number;
  day: string;
  used: number;
  month: string;
  /** US dollars. */
  spent: number;
  hinted: boolean;
}

/** Read anew every time. A new day or month reaches the file with the next change. */
export class ConfigFile {
  /** Counts that the file doesn't have yet. */
  private unsaved: Pick<ResearchConfig, 'day' | 'used' | 'month' | 'spent'> | null = null;

  constructor(
    private readonly data: Pick<ModuleContext, 'readJSON' | 'writeJSON'>,
    private readonly now: () => number,
  ) {}

  read(): ResearchConfig {
    const saved = fields(this.data.readJSON<unknown>(RESEARCH, {}));
    const day = dayKey(this.now());
    const month = monthKey(this.now());
    const { unsaved } = this;
    return {
      on: saved.on === true,
      useGemini: saved.useGemini === true,
      perTask: perTask(saved.perTask),
      perDay: perDay(saved.perDay),
      day,
      used: Math.max(saved.day === day ? count(saved.used) : 0, unsaved?.day === day ? unsaved.used : 0),
      month,
      spent: Math.max(
        saved.month === month ? amount(saved.spent) : 0,
        unsaved?.month === month ? unsaved.spent : 0,
      ),
      hinted: Boolean(saved.hinted),
    };
  }

  change(change: { [K in keyof ResearchChange]: unknown }): void {
    const config = this.read();
    if ('on' in change) config.on = change.on === true;
    if ('useGemini' in change) config.useGemini = change.useGemini === true;
    if ('perTask' in change) config.perTask = perTask(change.perTask);
    if ('perDay' in change) config.perDay = perDay(change.perDay);
    if (change.hinted === true) config.hinted = true;
    this.data.writeJSON(RESEARCH, config);
    this.unsaved = null;
  }

  /**
   * Counts one lookup and its price. Nothing may wait between the reading and the writing. What was paid for
   * is never thrown away for want of a place to count it.
   */
  charge(price: number): void {
    const config = this.read();
    config.used += 1;
    config.spent = cents(config.spent + price);
    try {
      this.data.writeJSON(RESEARCH, config);
      this.unsaved = null;
    } catch {
      this.unsaved = config;
    }
  }
}

/** Hundredths of a cent are as fine as lookups are priced. */
export function cents(value: number): number {
  return Math.round(value * 1e4) / 1e4;
}

const perTask = (value: unknown) => whole(value, 2, 3);
const perDay = (value: unknown) => whole(value, 20, 200);

function whole(value: unknown, otherwise: number, most: number): number {
  return Math.min(Math.max(Math.round(Number(value)) || otherwise, 1), most);
}
