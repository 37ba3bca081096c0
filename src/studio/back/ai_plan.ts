import { call, forAi } from '../../ai/back/api.js';
import { isProvider, PROV, WITH_EYES } from '../../ai/core/providers.js';
import type { ModuleContext } from '../../base/back/context.js';
import { rateFor } from '../../office/core/providers.js';
import { stopError } from '../../base/back/stopped.js';
import { amount, fields, text } from '../../base/core/read.js';
import type { Fields } from '../../base/core/result.js';
import { PlainError } from '../../base/core/plain_error.js';
import { paidFor } from '../../threed/back/api.js';
import { floorplan } from '../core/plan/floorplan.js';
import { remodel } from '../core/plan/remodel.js';
import type { PlanKind } from '../core/plan/rules.js';
import type { Values } from '../core/values.js';
import type { Job } from './job.js';
import type { InputPicture } from './pictures.js';

const KINDS: Record<'ai_remodel' | 'ai_floorplan', PlanKind> = {
  ai_remodel: remodel,
  ai_floorplan: floorplan,
};
const MILLION = 1_000_000;
const NO_EYES = `This needs an AI that can look at pictures: ${WITH_EYES}. Pick one as your main provider in Settings.`;

/**
 * Lets the owner's AI look at the picture and plan what the 3D engine will build. Asks a second time if the answer
 * can't be read. The plan is saved under `question`, so that it isn't paid for again if the engine crashes. Call
 * `paidFor.drop` with `question` once the engine has answered.
 */
export async function aiPlan(
  pre: keyof typeof KINDS,
  values: Values,
  picture: InputPicture | null,
  request: Fields,
  job: Job,
  { keyFor, log }: Pick<ModuleContext, 'keyFor' | 'log'>,
  ask: typeof call = call,
): Promise<{ plan: object; question: string }> {
  const { provider } = request;
  if (!isProvider(provider) || !PROV[provider].img) throw new PlainError(NO_EYES);
  const { label } = PROV[provider];
  const key = keyFor(provider);
  if (!key)
    throw Object.assign(new PlainError(`Add your ${label} key in Settings first.`), { needKey: provider });
  if (!picture || picture.mime === 'image/svg+xml')
    throw new PlainError('Use a PNG or JPG picture for this one.');

  const { system, user, parse } = KINDS[pre];
  const attachment = { name: picture.name, ...(await forAi(picture.bytes, picture.mime)) };
  const wantedModel = text(request.aiModel);
  const count = ({ inTok, outTok, model }: { inTok?: unknown; outTok?: unknown; model?: unknown }) => {
    const rates = fields((model !== wantedModel && rateFor(text(model))) || request.rates);
    job.usage.inTok += amount(inTok);
    job.usage.outTok += amount(outTok);
    job.usage.cost += (amount(inTok) * amount(rates.in) + amount(outTok) * amount(rates.out)) / MILLION;
  };
  let task = user(values);
  const question = [provider, wantedModel, system, task, attachment.data].join('\n');
  const paidPlan = paidFor.take(question);
  if (paidPlan) return { plan: fields(JSON.parse(paidPlan)), question };
  for (const line of [`Your AI (${label}) is looking at the picture`, 'Asking your AI again']) {
    job.say(line);
    const { signal } = job.handle;
    const answer = await ask({
      provider,
      key,
      model: wantedModel,
      system,
      task,
      attachments: [attachment],
      signal,
    }).catch((error: unknown) => {
      // A request that failed or was stopped may still be billed.
      count(fields(fields(error).used));
      if (job.stopped) throw stopError();
      throw error;
    });
    count(answer);
    try {
      const plan = parse(answer.text);
      paidFor.add(question, JSON.stringify(plan));
      return { plan, question };
    } catch (error) {
      log('studio ai parse', error instanceof Error ? error.message : error);
      task += '\n\nReturn ONLY the JSON, with no other text before or after it.';
    }
  }
  throw new PlainError(
    "Your AI's answer couldn't be read. Try again, or pick a different AI model in Settings.",
  );
}
