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

/** All providers must be here. Requests to a missing one would go to the real service. */
const AI: Record<ProviderId, Service> = { anthropic, openai, gemini, grok, deepseek };

const SERVICES: Service[] = [...Object.values(AI), perplexity, tripo, meshy, maker, maps, website];

/**
 * Starts stand-ins for all outside services, with realistic answers, for the tests and the demo. Any key is accepted,
 * and nothing leaves this computer.
 */
export function startServices(options?: Options): Promise<Services> {
  return serve(SERVICES, options);
}
