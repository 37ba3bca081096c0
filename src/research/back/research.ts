import { onAiStop } from '../../ai/back/api.js';
import { answer, type ModuleContext } from '../../base/back/context.js';
import { Jobs } from '../../base/back/jobs.js';
import { userErr } from '../../base/back/plain_errors.js';
import { fields, list } from '../../base/core/read.js';
import { officeMoney } from '../../office/back/api.js';
import type { LookupFailure, ResearchCalls, ResearchStatus, Via } from '../core/channels.js';
import { ResearchError } from '../core/failure.js';
import { marketQuestions } from '../core/market.js';
import { MARKET_RULES } from '../core/question.js';
import { ConfigFile } from './config.js';
import { failed, type Desk } from './desk.js';
import { findModels } from './find_models.js';
import { Limits } from './limits.js';
import { cleanUrl } from '../../base/back/web_link.js';
import { runLookups } from './lookups.js';

const MOST_QUESTIONS = 3;
const MOST_QUESTION = 2000;

export function register(ctx: ModuleContext, now: () => number = Date.now): void {
  const { log, keyFor } = ctx;
  const config = new ConfigFile(ctx, now);

  function via(): Via | null {
    const { on, useGemini } = config.read();
    if (!on) return null;
    if (keyFor('perplexity')) return 'perplexity';
    return useGemini && keyFor('gemini') ? 'gemini' : null;
  }

  const desk: Desk = {
    config,
    limits: new Limits(officeMoney(ctx, now)),
    jobs: new Jobs(),
    log,
    provider() {
      const found = via();
      if (!found)
        throw new ResearchError('off', 'Live Research is off. Turn it on in Settings > Live Research.');
      return { via: found, key: keyFor(found) };
    },
  };

  function status(): ResearchStatus {
    const { on, useGemini, perTask, perDay, used, hinted } = config.read();
    return {
      ok: true,
      on,
      useGemini,
      perTask,
      perDay,
      usedToday: used,
      key: Boolean(keyFor('perplexity')),
      gemini: Boolean(keyFor('gemini')),
      via: via(),
      hinted,
    };
  }

  async function guarded<T>(call: string, work: () => Promise<T>): Promise<T | LookupFailure> {
    try {
      return await work();
    } catch (error) {
      return failed(log, call, error);
    }
  }

  onAiStop((id) => desk.jobs.stop(id));
  ctx.onPageReset(() => desk.jobs.stopAll());

  answer<ResearchCalls>(ctx, 'research', {
    status,

    config(change) {
      try {
        config.change(fields(change));
      } catch (error) {
        return { ok: false, reason: 'failed', error: userErr(log, 'research config', error), cost: 0 };
      }
      return status();
    },

    lookup: (given) =>
      guarded('lookup', async () => {
        const request = fields(given);
        const questions = list(request.questions)
          .filter((one): one is string => typeof one === 'string' && one.trim() !== '')
          .slice(0, MOST_QUESTIONS)
          .map((question) => question.slice(0, MOST_QUESTION));
        if (!questions.length) throw new ResearchError('empty', 'Nothing to look up.');
        return runLookups(desk, 'lookup', request, questions);
      }),

    market: (given) =>
      guarded('market', async () => {
        const request = fields(given);
        const questions = marketQuestions(request.product, request.place);
        if (!questions.length)
          throw new ResearchError('empty', 'Type what you\'re selling first, like "dragon fidget toy".');
        return runLookups(desk, 'market', request, questions, MARKET_RULES);
      }),

    models: (given) => guarded('models', () => findModels(desk, fields(given))),

    stop: (id) => ({ ok: desk.jobs.stop(id) }),

    async open(link) {
      const found = cleanUrl(link);
      try {
        if (!found) throw new Error('refused');
        await ctx.shell.openExternal(found.url);
        return { ok: true, domain: found.domain };
      } catch {
        return { ok: false, error: "That link can't be opened." };
      }
    },
  });
}
