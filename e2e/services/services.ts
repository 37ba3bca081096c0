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

const SERVICES: Service[] = [
  anthropic,
  openai,
  gemini,
  grok,
  deepseek,
  perplexity,
  tripo,
  meshy,
  maker,
  maps,
  website,
];

/**
 * Every outside service, played on this computer with believable answers. The tests and the demo use it: any key
 * works, and nothing leaves the machine.
 */
export function startServices(options?: Options): Promise<Services> {
  return serve(SERVICES, options);
}
