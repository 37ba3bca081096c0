import type { ModuleContext } from '../../base/back/context.js';
import { dayKey, monthKey } from '../../base/core/dates.js';
import { amount, count, fields, text } from '../../base/core/read.js';
import { countsAt, wentBack } from '../../base/core/spent.js';
import type { ResearchChange } from '../core/channels.js';
import { RESEARCH, researchCounts } from '../core/data.js';

interface Day {
  day: string;
  used: number;
}

interface Month {
  month: string;
  /** US dollars. */
  spent: number;
}

/**
 * Today's lookups and this month's dollars. Counts for other dates are kept, too, because the computer's clock may
 * have been wrong.
 */
interface Counted extends Day, Month {
  otherDays: Day[];
  otherMonths: Month[];
}

/** The owner's settings, and how many lookups were made and what they cost. */
export interface ResearchConfig extends Counted {
  on: boolean;
  useGemini: boolean;
  perTask: number;
  perDay: number;
  hinted: boolean;
}

/**
 * Reads the file again for each request. When a new day or month begins, its counts are only saved with the next
 * change.
 */
export class ConfigFile {
  /** Counts that couldn't be saved yet. */
  private unsaved: Counted | null = null;

  constructor(
    private readonly data: Pick<ModuleContext, 'readJSON' | 'writeJSON'>,
    private readonly now: () => number,
  ) {}

  read(): ResearchConfig {
    const saved = fields(this.data.readJSON<unknown>(RESEARCH, {}));
    const [day, month] = [dayKey(this.now()), monthKey(this.now())];
    const counted = researchCounts(this.unsaved ? { ...this.unsaved } : saved);
    const days = counted.days.map(fields).map((entry) => ({ day: text(entry.day), used: count(entry.used) }));
    const months = counted.months
      .map(fields)
      .map((entry) => ({ month: text(entry.month), spent: amount(entry.spent) }));
    const [today, ...otherDays] = countsAt('day', day, days, { day, used: 0 });
    const [now, ...otherMonths] = countsAt('month', month, months, { month, spent: 0 });
    const config = {
      on: saved.on === true,
      useGemini: saved.useGemini === true,
      perTask: perTask(saved.perTask),
      perDay: perDay(saved.perDay),
      ...today,
      otherDays,
      ...now,
      otherMonths,
      hinted: Boolean(saved.hinted),
    };
    if (wentBack(day, days[0]?.day) || wentBack(month, months[0]?.month)) this.keep(config);
    return config;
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
   * Counts one lookup and its price. Must not `await` anything between reading and writing, or it could overwrite the
   * count of another lookup.
   */
  charge(price: number): void {
    const config = this.read();
    for (const day of [config, ...config.otherDays]) day.used += 1;
    for (const month of [config, ...config.otherMonths]) month.spent = cents(month.spent + price);
    this.keep(config);
  }

  /**
   * Saves the counts, or keeps them in memory if that fails. An error here would lose an answer that the owner has
   * paid for.
   */
  private keep(config: ResearchConfig): void {
    try {
      this.data.writeJSON(RESEARCH, config);
      this.unsaved = null;
    } catch {
      this.unsaved = config;
    }
  }
}

/** Rounds US dollars to hundredths of a cent, because lookups cost only a few cents. */
export function cents(value: number): number {
  return Math.round(value * 1e4) / 1e4;
}

const perTask = (value: unknown) => limit(value, 2, 3);
const perDay = (value: unknown) => limit(value, 20, 200);

function limit(value: unknown, otherwise: number, most: number): number {
  return Math.min(Math.max(Math.round(Number(value)) || otherwise, 1), most);
}
