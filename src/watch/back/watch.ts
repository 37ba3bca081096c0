import { answerSafely, type ModuleContext } from '../../base/back/context.js';
import { dayKey, monthKey } from '../../base/core/dates.js';
import { count, fields } from '../../base/core/read.js';
import { officeMoney } from '../../office/back/api.js';
import { WATCH_OPEN, type Limit, type WatchCalls, type WatchSummary } from '../core/channels.js';
import { cleanName } from '../core/names.js';
import { PAUSE_WORDS, VISION } from '../core/spend.js';
import { BLIND, REASONS, WORDS, type Reason } from '../core/verdict.js';
import { watching, webcam } from './api.js';
import { WatchBook } from './book.js';
import { Checks } from './checks.js';
import { cleanSettings, isTarget } from './clean.js';

const isReason = (value: unknown): value is Reason => (REASONS as readonly unknown[]).includes(value);
const isLimit = (value: unknown): value is Limit =>
  typeof value === 'string' && Object.hasOwn(PAUSE_WORDS, value);
const isBlindness = (value: unknown): value is keyof typeof BLIND =>
  typeof value === 'string' && Object.hasOwn(BLIND, value);

type Context = Pick<
  ModuleContext,
  'handle' | 'log' | 'toWin' | 'file' | 'readJSON' | 'writeJSON' | 'keyFor' | 'notify' | 'onPageReset'
>;

/**
 * The page takes the pictures and decides when to ask the AI. The back end asks it, keeps count of the spending, keeps the
 * history and shows the notices.
 */
export function register(ctx: Context): void {
  const office = officeMoney(ctx);
  const book = new WatchBook(ctx);
  const checks = new Checks(ctx, book, office);
  ctx.onPageReset(() => {
    webcam.close();
    watching.prints = 0;
    checks.stopAll();
  });

  function summary(): WatchSummary {
    const { settings, spend, day, feedback } = book.read();
    const { budget, spent } = office();
    return {
      settings,
      spend,
      day,
      office: { budget, spent: Math.round(spent * 10_000) / 10_000 },
      feedback,
      vision: VISION,
    };
  }

  const notify = (target: string, name: unknown, title: string, words: string) => ({
    ok: ctx.notify({
      title,
      body: `${cleanName(name) || 'Your printer'}: ${words}`.slice(0, 240),
      urgent: true,
      onClick: () => ctx.toWin(WATCH_OPEN, { target }),
    }),
  });

  answerSafely<WatchCalls>(
    ctx,
    'watch',
    {
      state: () => ({ ok: true, ...summary(), history: book.history() }),
      settings(patch) {
        book.change({ settings: cleanSettings(patch, book.read().settings) });
        return { ok: true, ...summary() };
      },
      check: (request) => checks.ask(request),
      history_add(entry) {
        const item = book.add(entry);
        return item ? { ok: true, item } : { ok: false };
      },
      false_alarm(id) {
        const marked = book.falseAlarm(id);
        return marked ? { ok: true, ...marked } : { ok: false };
      },
      looked(target) {
        book.looked(target);
        return { ok: true };
      },
      history_clear() {
        book.clear();
        return { ok: true };
      },
      alert(alert) {
        const { target, name, reason, stopped } = fields(alert);
        if (!isTarget(target) || !isReason(reason)) return { ok: false };
        const next = stopped === true ? 'Pelmora stopped the print.' : 'Check the printer now.';
        return notify(target, name, 'Your print may have failed', `${WORDS[reason]}. ${next}`);
      },
      blind(target, name, why) {
        if (!isTarget(target) || !isBlindness(why)) return { ok: false };
        return notify(target, name, BLIND[why].title, BLIND[why].why);
      },
      paused(why) {
        if (!isLimit(why)) return { ok: false };
        const period = why === 'day' ? dayKey() : monthKey();
        const { paused, settings } = book.read();
        if (paused[why] === period) return { ok: true, news: false };
        const words = PAUSE_WORDS[why];
        ctx.notify({
          title: words.title,
          body: words.body(settings.cap, settings.perDay).slice(0, 240),
          onClick: () => ctx.toWin(WATCH_OPEN, { tab: 'settings' }),
        });
        book.change({ paused: { ...paused, [why]: period } });
        return { ok: true, news: true };
      },
      active(on, usb, prints) {
        webcam.watch(on === true && usb === true);
        watching.prints = count(prints);
        return { ok: true };
      },
      camera_pick() {
        webcam.openList();
        return { ok: true };
      },
    },
    { sorry: "Print watch couldn't do that right now. Try again." },
  );
}
