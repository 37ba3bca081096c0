import { answerPage } from '../../base/back/context.js';
import { plain } from '../../base/back/plain_errors.js';
import { list, fields, text } from '../../base/core/read.js';
import { jobId, Jobs } from '../../base/back/jobs.js';
import { AI } from '../core/channels.js';
import { isProvider, PROV } from '../core/providers.js';
import type { AiAnswer, Attachment } from '../core/request.js';
import type { Providers } from './ask.js';
import type { AiContext } from './context.js';
import { AiError, UNKNOWN_PROVIDER, whyOf } from './errors.js';

export const aiJobs = new Jobs();

/** Callbacks that stop a task's web lookups. These run before the task's AI request and have the same job id. */
const stoppers = new Set<(jobId: string) => unknown>();

export function onAiStop(stop: (jobId: string) => unknown): void {
  stoppers.add(stop);
}

export function answerCalls(ctx: AiContext, providers: Pick<Providers, 'call'>): void {
  answerPage(ctx, AI, {
    call: (request) => callFromPage(ctx, providers, request),
    stop(id) {
      const job = text(id);
      aiJobs.stop(job);
      for (const stop of stoppers) stop(job);
      return true;
    },
  });
}

async function callFromPage(
  ctx: AiContext,
  providers: Pick<Providers, 'call'>,
  request: unknown,
): Promise<AiAnswer> {
  const { provider, model, system, task, attachments, web, maxTokens, jobId: id } = fields(request);
  if (!isProvider(provider)) return { ok: false, error: UNKNOWN_PROVIDER };
  const key = ctx.key(provider);
  if (!key) return { ok: false, error: `Add your ${PROV[provider].label} key in Settings first.` };
  return aiJobs.run(jobId(id), async (signal) => {
    try {
      const answer = await providers.call({
        provider,
        key,
        signal,
        model: text(model),
        system: text(system),
        task: text(task),
        attachments: filesOf(attachments),
        web: web === true,
        maxTokens: typeof maxTokens === 'number' ? maxTokens : undefined,
      });
      return { ok: true, ...answer };
    } catch (error) {
      const stopped = signal.aborted;
      return {
        ok: false,
        stopped,
        error: plain(error),
        why: stopped ? '' : whyOf(error),
        ...(error instanceof AiError && error.used),
      };
    }
  });
}

export function filesOf(attachments: unknown): Attachment[] {
  return list(attachments)
    .map(fields)
    .map((file) => ({ name: text(file.name), mime: text(file.mime), data: text(file.data) }));
}
