import { answerPage } from '../../../base/back/context.js';
import { plain } from '../../../base/back/plain_errors.js';
import { text } from '../../../base/core/read.js';
import type { Result } from '../../../base/core/result.js';
import { FROM_SITE } from '../../core/channels.js';
import { isProvider, PROV } from '../../core/providers.js';
import type { AiResult } from '../../core/request.js';
import type { Providers } from '../ask.js';
import type { AiContext } from '../context.js';
import { AiError } from '../errors.js';
import { hasText, parse, PROMPT, readSite, type SiteFields } from './site_reader.js';

type Used = Pick<AiResult, 'inTok' | 'outTok' | 'model'>;

/** Registers the handler for biz:from-site, which fills in the business profile from the owner's website. */
export function answerFromSite(ctx: AiContext, providers: Pick<Providers, 'call'>): void {
  answerPage(ctx, FROM_SITE, {
    fromSite: (address, provider, model) => fromSite(ctx, providers, text(address), provider, text(model)),
  });
}

async function fromSite(
  ctx: AiContext,
  providers: Pick<Providers, 'call'>,
  address: string,
  provider: unknown,
  model: string,
): Promise<Result<{ fields: SiteFields } & Used> & Partial<Used>> {
  if (!isProvider(provider)) return { ok: false, error: 'Add an AI key in Settings first.' };
  const key = ctx.key(provider);
  if (!key) return { ok: false, error: `Add your ${PROV[provider].label} key in Settings first.` };
  let used: Partial<Used> = {};
  try {
    const local = !ctx.app.packaged && process.env.PLM_TEST_LOCALSITE === '1';
    const site = await readSite(address, { local });
    if (!hasText(site))
      return {
        ok: false,
        error: "Your website didn't have enough text to read. Fill the details in by hand.",
      };
    const answer = await providers.call({ provider, key, model, system: PROMPT, task: site });
    const { inTok, outTok, model: answered } = answer;
    const counted = { inTok, outTok, ...(answered && { model: answered }) };
    used = counted;
    return { ok: true, fields: parse(answer.text), ...counted };
  } catch (error) {
    if (error instanceof AiError && error.used) used = error.used;
    return { ok: false, error: plain(error), ...used };
  }
}
