import { ApiError, call, type KeyedRequest } from '../../ai/back/api.js';
import { PROV } from '../../ai/core/providers.js';
import type { AiResult } from '../../ai/core/request.js';
import type { ModuleContext } from '../../base/back/context.js';
import { Jobs } from '../../base/back/jobs.js';
import { workLimit } from '../../base/back/work_limit.js';
import { imageSize } from '../../base/core/picture_size.js';
import { count, fields, text } from '../../base/core/read.js';
import type { OfficeMoney } from '../../office/back/api.js';
import { rateFor } from '../../office/core/providers.js';
import type { Rate } from '../../office/core/state.js';
import { AI_PICTURE, type CheckAnswer, type Used, type VisionAi } from '../core/channels.js';
import { lastHour, TIMING } from '../core/plan.js';
import { capStop, MIN_CHECK, perCheck, ratesFor, usualTokens, type Measured } from '../core/spend.js';
import { parseVerdict } from '../core/verdict.js';
import type { WatchBook } from './book.js';
import { isTarget, isVision } from './clean.js';
import { aiError, SYSTEM, taskFor } from './question.js';

const PATIENCE = 90_000;
const PICTURE = { least: 200, most: 600 * 1024 };
const LEAST_ESTIMATE = 0.0005;
const ANSWER_TOKENS = 1024;

const no = (error: string, more: object = {}): CheckAnswer => ({ ok: false, error, ...more });

interface Wanted {
  target: string;
  provider: VisionAi;
  rates: Partial<Rate>;
  request: KeyedRequest;
}

/** Asks the owner's AI about camera pictures, within the owner's limits. */
export class Checks {
  /** What the running checks may cost, in dollars, and how many are running. */
  private held = 0;
  private running = 0;
  private readonly busy = new Set<string>();
  /** When each target was checked in the last hour. */
  private readonly hourly = new Map<string, number[]>();
  private readonly jobs = new Jobs();

  constructor(
    private readonly ctx: Pick<ModuleContext, 'keyFor' | 'log'>,
    private readonly book: WatchBook,
    private readonly office: () => OfficeMoney,
  ) {}

  /** Stops all checks, because the page that asked for them is gone. */
  stopAll(): void {
    this.jobs.stopAll();
  }

  async ask(given: unknown): Promise<CheckAnswer> {
    const { target, provider, model, image, rates, left, progress } = fields(given);
    if (!isTarget(target)) return no("That printer isn't being watched.");
    if (!isVision(provider))
      return no('Pick which AI checks the pictures under Print watch > Settings.', { needAi: true });
    const key = this.ctx.keyFor(provider);
    if (!key) return no(`Add your ${PROV[provider].label} key in Settings first.`, { needKey: true });
    const data = checkImage(image);
    if (!data) return no("The camera picture couldn't be read.");
    if (this.busy.has(target)) return no('The last check of this printer is still running.', { busy: true });

    const now = Date.now();
    const recent = lastHour(this.hourly.get(target) ?? [], now);
    if (recent.length >= TIMING.perHour)
      return no(
        `This printer had ${TIMING.perHour} AI checks in the last hour. The next one waits a little.`,
        { hour: true },
      );
    const price = fields(rates) as Partial<Rate>;
    const est = this.estimate(provider, price);
    const stop = this.stopFor(est, left);
    if (stop) return no(stop.say, { budget: stop.why });

    this.hourly.set(target, [...recent, now]);
    this.busy.add(target);
    this.held += est;
    this.running++;
    try {
      return await this.send({
        target,
        provider,
        rates: price,
        request: {
          provider,
          key,
          model: text(model).length < 100 ? text(model) : '',
          system: SYSTEM,
          task: taskFor(progress),
          attachments: [{ name: 'camera.jpg', mime: 'image/jpeg', data }],
          web: false,
          maxTokens: ANSWER_TOKENS,
        },
      });
    } finally {
      this.busy.delete(target);
      this.held = Math.max(0, this.held - est);
      this.running--;
    }
  }

  /** What a check may cost. The owner's real checks count too, because some models think for longer than others. */
  private estimate(provider: VisionAi, price: Partial<Rate>): number {
    const rates = ratesFor(provider, price);
    const usual = perCheck(provider, rates);
    return Math.max(LEAST_ESTIMATE, 1.5 * usual, perCheck(provider, rates, this.measured()));
  }

  private measured(): Measured {
    const { checks: n, inTok, outTok } = this.book.read().spend;
    return { n, inTok, outTok };
  }

  private stopFor(est: number, left: unknown) {
    const { settings, spend, day } = this.book.read();
    const { budget, spent } = this.office();
    const known = typeof left === 'number' && Number.isFinite(left) ? left : Infinity;
    return capStop({
      cap: settings.cap,
      spent: spend.cost,
      held: this.held,
      officeLeft: Math.min(budget - spent, known),
      dayChecks: day.checks + this.running,
      perDay: settings.perDay,
      est,
    });
  }

  private async send({ target, provider, rates, request }: Wanted): Promise<CheckAnswer> {
    const late = workLimit(() => this.jobs.stop(target), PATIENCE);
    const count = (used: Partial<AiResult>) => {
      const tokens = tokensOf(used);
      // The AI company may have replaced a model that it has ended.
      const other = tokens.model !== request.model && rateFor(tokens.model ?? '');
      const cost = realCost(provider, other || rates, tokens);
      this.book.count({ ...tokens, cost });
      return { ...tokens, cost };
    };
    try {
      const reply = await this.jobs.run(target, (signal) => call({ ...request, signal }));
      const used = count(reply);
      const read = parseVerdict(reply.text);
      if (!read.ok) this.ctx.log('watch answer', read.why);
      const { spend, day } = this.book.read();
      return {
        ok: true,
        ...used,
        verdict: read.ok ? read.v : null,
        unreadable: !read.ok,
        spend,
        day,
      };
    } catch (error) {
      this.ctx.log('watch check', error);
      const { used, sent } = fields(error);
      // The AI company may bill a check that failed late. `used` assumes a long answer, so count the usual tokens.
      const counted = sent ? usualTokens(provider, this.measured()) : used;
      if (used) return no(aiError(error, provider), count(fields(counted)));
      if (error instanceof ApiError) this.book.count();
      return no(aiError(error, provider));
    } finally {
      clearTimeout(late);
    }
  }
}

function tokensOf({ inTok, outTok, model }: Partial<AiResult>): Used {
  return { inTok: count(inTok), outTok: count(outTok), ...(model && { model }) };
}

function realCost(provider: VisionAi, given: Partial<Rate>, { inTok, outTok }: Used): number {
  const rates = ratesFor(provider, given);
  const cost = inTok || outTok ? (inTok * rates.in + outTok * rates.out) / 1e6 : perCheck(provider, rates);
  return Math.max(MIN_CHECK, cost);
}

/** The picture in clean base64; empty for anything but a JPEG of the agreed size. */
function checkImage(image: unknown): string {
  const base64 = text(image);
  if (base64.length > PICTURE.most * 1.4 || !/^[\w+/]+={0,2}$/.test(base64)) return '';
  const bytes = Buffer.from(base64, 'base64');
  if (bytes.length < PICTURE.least || bytes.length > PICTURE.most || bytes.readUInt16BE(0) !== 0xffd8)
    return '';
  const size = imageSize(bytes);
  return size?.w === AI_PICTURE.w && size.h === AI_PICTURE.h ? bytes.toString('base64') : '';
}
