import type { Service } from './server.js';
import { answerRelay } from './relay.js';
import { answerSync } from './sync.js';

/**
 * Stands in for the server of the company that makes Pelmora. It takes usage counts, feedback and error reports, and
 * serves sync and the relay for phones. It never offers an update.
 */
export const maker: Service = {
  name: 'maker',
  env: (url) => ({ PLM_API: url }),
  refusals: {
    full: { status: 429, headers: { 'retry-after': '3600' }, body: { error: 'Too many. Try again later.' } },
    'too big': { status: 413 },
  },
  answer(asked) {
    const { path, method } = asked;
    if (path.startsWith('/sync/')) return answerSync(asked);
    if (path === '/relay') return answerRelay(asked);
    if (method !== 'POST') return { status: 405 };
    if (['/hit', '/error-report', '/design-usage'].includes(path)) return { status: 204 };
    if (path === '/feedback') return { body: { ok: true } };
    return { status: 404, body: { error: 'Not found' } };
  },
};
