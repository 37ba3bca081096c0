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

/** What this module counted itself, today and this month, and under other dates that the clock has shown lately. */
interface Counted extends Day, Month {
  otherDays: Day[];
  otherMonths: Month[];
}

/** The owner's settings, and what was counted. */
export interface ResearchConfig extends Counted {
  on: boolean;
  useGemini: boolean;
  perTask: number;
  perDay: number;
  hinted: boolean;
}

/** Read anew every time. A new day or month reaches the file with the next change. */
export class ConfigFile {
  /** Counts that the file doesn't have yet. */
  private unsaved: Counted | null = null;

  constructor(
    private readonly data: Pick<ModuleContext, 'readJSON' | 'writeJSON'>,
    private readonly now: () => number,
  ) {}

  read(): ResearchConfig {
    const saved = fields(this.data.readJSON<unknown>(RESEARCH, {}));
    const [day, month] = [dayKey(this.now()), monthKey(this.now())];
    const counted = researchCounts(this.unsaved ? { ...this.unsaved } : saved);
    const days = counted.days.map(fields).map((one) => ({ day: text(one.day), used: count(one.used) }));
    const months = counted.months
      .map(fields)
      .map((one) => ({ month: text(one.month), spent: amount(one.spent) }));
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

  /** Counts one lookup and its price. Nothing may wait between the reading and the writing. */
  charge(price: number): void {
    const config = this.read();
    for (const day of [config, ...config.otherDays]) day.used += 1;
    for (const month of [config, ...config.otherMonths]) month.spent = cents(month.spent + price);
    this.keep(config);
  }

  /** What was paid for is never thrown away for want of a place to count it. */
  private keep(config: ResearchConfig): void {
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
