import type { ProviderId } from '../../src/ai/core/providers.js';
import { anthropic } from './anthropic.js';
import { deepseek } from './deepseek.js';
import { gemini } from './gemini.js';
import { grok } from './grok.js';
import { maker } from './maker.js';
import { maps } from './maps.js';
import { meshy } from './meshy.js';
import { openai } from './openai.js';
import { perplexity } from './perplexity.js';
import { serve, type Options, type Service, type Services } from './server.js';
import { tripo } from './tripo.js';
import { website } from './website.js';

export type { Asked, Reply, Services } from './server.js';

/** One that is missing here would be asked for real. */
const AI: Record<ProviderId, Service> = { anthropic, openai, gemini, grok, deepseek };

const SERVICES: Service[] = [...Object.values(AI), perplexity, tripo, meshy, maker, maps, website];

/**
 * Every outside service, played on this computer with believable answers. The tests and the demo use it: any key
 * works, and nothing leaves the machine.
 */
export function startServices(options?: Options): Promise<Services> {
  return serve(SERVICES, options);
}
