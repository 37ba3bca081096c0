import { answer, type ModuleContext } from '../../base/back/context.js';
import { makerApi } from '../../base/back/maker.js';
import { fields, text } from '../../base/core/read.js';
import type { DesignsCalls } from '../core/channels.js';
import { clean, placed, without, type Usage } from './usage_counts.js';
import { DESIGN_USAGE } from '../core/data.js';

export { clean, designIds, MAX_COUNT, MAX_IDS, MAX_TOTAL } from './usage_counts.js';

const FIRST = 3 * 60_000;
const EVERY = 4 * 60 * 60_000;

type Context = Pick<ModuleContext, 'handle' | 'app' | 'log' | 'readJSON' | 'writeJSON'>;

export function registerUsage(ctx: Context): void {
  const read = () => clean(ctx.readJSON<unknown>(DESIGN_USAGE, {}));
  const write = (usage: Usage) => ctx.writeJSON(DESIGN_USAGE, clean(usage));
  const safely =
    <T extends object>(name: string, work: (given?: unknown) => T) =>
    (given?: unknown) => {
      try {
        return { ok: true as const, ...work(given) };
      } catch (error) {
        ctx.log('designs', name, error);
        return { ok: false as const };
      }
    };

  answer<DesignsCalls>(ctx, 'designs', {
    // Fails if the file can't be read. With a default value, saving the Settings would overwrite the owner's choice.
    get: safely('get', () => ({ share: clean(ctx.readJSON(DESIGN_USAGE)).share })),
    set: safely('set', (choice) => {
      const share = Boolean(fields(choice).share);
      write({ ...read(), share });
      return { share };
    }),
    placed: safely('placed', (id) => {
      const usage = placed(read(), text(id));
      if (usage) write(usage);
      return { counted: usage !== null };
    }),
  });

  const send = sender(ctx, read, write);
  const attempt = () => void send().catch(() => {});
  setTimeout(attempt, FIRST).unref();
  setInterval(attempt, EVERY).unref();
}

/** Returns a function that sends the counts, at most once per UTC day. It resolves with whether they arrived. */
export function sender(
  { app, log }: Pick<Context, 'app' | 'log'>,
  read: () => Usage,
  write: (usage: Usage) => void,
  now = Date.now,
): () => Promise<boolean> {
  let underWay = false;
  /** The UTC date of the last try. It is also kept here in case the file can't be written. */
  let lastTry = '';
  return async () => {
    const { share, counts, sentDay } = read();
    const today = new Date(now()).toISOString().slice(0, 10);
    if (underWay || !share || Object.keys(counts).length === 0 || [sentDay, lastTry].includes(today))
      return false;
    underWay = true;
    lastTry = today;
    try {
      const { status } = await fetch(`${makerApi(app.packaged)}/design-usage`, {
        method: 'POST',
        headers: { 'content-type': 'application/json' },
        body: JSON.stringify({ v: 1, counts }),
        signal: AbortSignal.timeout(15_000),
      });
      // The server has accepted these counts, or refused them for good. Don't send them again.
      const done = [204, 400, 413].includes(status);
      write({ ...(done ? without(read(), counts) : read()), sentDay: today });
      return status === 204;
    } catch (error) {
      write({ ...read(), sentDay: today });
      log('design usage send', (error instanceof Error ? error.message : String(error)).slice(0, 120));
      return false;
    } finally {
      underWay = false;
    }
  };
}
