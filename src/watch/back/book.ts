import { randomBytes } from 'node:crypto';
import type { ModuleContext } from '../../base/back/context.js';
import { dayKey, monthKey } from '../../base/core/dates.js';
import type { Fields } from '../../base/core/result.js';
import { amount, count, fields, list, text } from '../../base/core/read.js';
import { countsAt, wentBack } from '../../base/core/spent.js';
import type { Limit, WatchEntry, WatchSettings, WatchSpend, WatchSummary } from '../core/channels.js';
import { PAUSE_WORDS } from '../core/spend.js';
import { withRow } from '../core/rows.js';
import { REASONS } from '../core/verdict.js';
import { cleanEntry, cleanSettings } from './clean.js';
import { WATCH, WATCH_HISTORY, watchCounts } from '../core/data.js';

interface Book {
  v: 1;
  settings: WatchSettings;
  spend: WatchSpend;
  day: WatchSummary['day'];
  /** Counts for the other months and days that the clock has shown lately, in case it is changed. */
  otherMonths: WatchSpend[];
  otherDays: WatchSummary['day'][];
  feedback: WatchSummary['feedback'];
  /** When each limit's notice was last shown: a month or a date. */
  paused: Partial<Record<Limit, string>>;
}

const NOTHING = { cost: 0, checks: 0, inTok: 0, outTok: 0 };
const MOST = { cost: 10_000, checks: 10_000_000, tokens: 1e10, day: 1_000_000, feedback: 1_000_000 };

/** Settings, money and history of the watch, as they are kept on this computer. */
export class WatchBook {
  /** Checks that are counted but not saved yet. Another program may have locked the file. */
  private owed = { ...NOTHING, today: 0 };

  constructor(private readonly files: Pick<ModuleContext, 'readJSON' | 'writeJSON' | 'log'>) {}

  read(): Book {
    const saved = fields(this.files.readJSON(WATCH));
    const { settings, feedback, paused } = saved;
    const { months, days } = watchCounts(saved);
    const [month, date] = [monthKey(), dayKey()];
    const { owed } = this;
    const [spend, ...otherMonths] = countsAt('month', month, months.map(spendOf), { month, ...NOTHING }).map(
      (counts) => ({
        month: counts.month,
        cost: counts.cost + owed.cost,
        checks: counts.checks + owed.checks,
        inTok: counts.inTok + owed.inTok,
        outTok: counts.outTok + owed.outTok,
      }),
    );
    const [day, ...otherDays] = countsAt('date', date, days.map(dayOf), { date, checks: 0 }).map(
      (counts) => ({
        date: counts.date,
        checks: counts.checks + owed.today,
      }),
    );
    const book: Book = {
      v: 1,
      settings: cleanSettings(settings),
      spend: spend!,
      day: day!,
      otherMonths,
      otherDays,
      feedback: Object.fromEntries(
        REASONS.map((reason) => [reason, Math.min(MOST.feedback, count(fields(feedback)[reason]))]).filter(
          ([, marked]) => marked,
        ),
      ) as Book['feedback'],
      paused: Object.fromEntries(
        Object.keys(PAUSE_WORDS)
          .map((why) => [why, text(fields(paused)[why])])
          .filter(([, when]) => /^\d{4}-\d\d(-\d\d)?$/.test(when!)),
      ),
    };
    if (wentBack(month, months[0]?.month) || wentBack(date, days[0]?.date))
      this.attempt(() => this.write(book));
    return book;
  }

  change(more: Partial<Book>): Book {
    const book = { ...this.read(), ...more };
    this.write(book);
    return book;
  }

  private write(book: Book): void {
    this.files.writeJSON(WATCH, book);
    this.owed = { ...NOTHING, today: 0 };
  }

  private attempt(write: () => void): void {
    try {
      write();
    } catch (error) {
      this.files.log('watch spend', error);
    }
  }

  /** Counts a check that the AI company answered. Without `used`, it cost nothing. */
  count(used?: Pick<WatchSpend, 'cost' | 'inTok' | 'outTok'>): void {
    const { owed } = this;
    owed.today++;
    if (used) {
      owed.checks++;
      owed.cost += used.cost;
      owed.inTok += used.inTok;
      owed.outTok += used.outTok;
    }
    // A check was allowed, so no limit holds anymore. The next one that does is worth a new notice.
    this.attempt(() => this.change({ paused: {} }));
  }

  history(): WatchEntry[] {
    return list(fields(this.files.readJSON(WATCH_HISTORY)).items).flatMap((row) => {
      const { id, at, falseAlarm } = fields(row);
      const entry = isEntryId(id) ? cleanEntry(row, id, amount(at)) : null;
      return entry ? [{ ...entry, falseAlarm: falseAlarm === true }] : [];
    });
  }

  private keep(items: WatchEntry[]): void {
    this.files.writeJSON(WATCH_HISTORY, { v: 1, items });
  }

  add(row: unknown): WatchEntry | null {
    const entry = cleanEntry(row, `w${randomBytes(6).toString('hex')}`, Date.now());
    if (entry) this.keep(withRow(this.history(), entry));
    return entry;
  }

  looked(target: unknown): void {
    this.keep(this.history().map((row) => (row.target === target ? { ...row, open: false } : row)));
  }

  clear(): void {
    this.keep([]);
  }

  /** Null when that row can't be a false alarm, or is marked as one already. */
  falseAlarm(id: unknown): { item: WatchEntry; feedback: Book['feedback'] } | null {
    const items = this.history();
    const item = items.find((row) => row.id === id);
    if (!item || item.falseAlarm || !item.verdict || item.verdict.status === 'ok') return null;
    item.falseAlarm = true;
    this.keep(items);
    const { reason } = item.verdict;
    const { feedback } = this.read();
    const marked = Math.min(MOST.feedback, (feedback[reason] ?? 0) + 1);
    return { item, feedback: this.change({ feedback: { ...feedback, [reason]: marked } }).feedback };
  }
}

const isEntryId = (id: unknown): id is string => typeof id === 'string' && /^w[0-9a-f]{12}$/.test(id);

const dayOf = ({ date, checks }: Fields): WatchSummary['day'] => ({
  date: text(date),
  checks: Math.min(MOST.day, count(checks)),
});

function spendOf({ month, cost, checks, inTok, outTok }: Fields): WatchSpend {
  return {
    month: text(month),
    cost: Math.min(MOST.cost, amount(cost)),
    checks: Math.min(MOST.checks, count(checks)),
    inTok: Math.min(MOST.tokens, amount(inTok)),
    outTok: Math.min(MOST.tokens, amount(outTok)),
  };
}
