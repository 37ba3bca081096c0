import { hasKey } from './chat.js';
import { Orders } from './orders.js';
import { sculpture } from './sculpture.js';
import type { Reply, Service } from './server.js';

const refuse = (status: number, code: number, message: string): Reply => ({
  status,
  body: { code, message },
});

const POLLS = 2;
const orders = new Orders();

/** Stands in for Tripo's text-to-3D service. */
export const tripo: Service = {
  name: 'tripo',
  env: (url) => ({ PLM_TRIPO: url, PLM_TRIPO_FILES: new URL(url).origin, PLM_TRIPO_POLL: '700' }),
  refusals: {
    'wrong key': refuse(401, 1002, 'Authentication failed'),
    'no credit': refuse(403, 2010, 'You need more credit to start a new task'),
    'too fast': refuse(429, 2000, 'You have exceeded the limit of generation'),
    broken: refuse(502, 1000, 'Bad gateway'),
  },
  answer(asked) {
    const { path, method, headers } = asked;
    if (path === '/files/model.glb') return { body: sculpture() };
    if (!hasKey(asked)) return refuse(401, 1002, 'Authentication failed');
    if (path === '/v3/account/balance') return { body: { code: 0, data: { balance: 540, frozen: 0 } } };
    if (method === 'POST' && path === '/v3/generation/text-to-model')
      return { body: { code: 0, data: { task_id: orders.take() } } };
    const task_id = /^\/v3\/tasks\/([\w-]+)$/.exec(path)?.[1] ?? '';
    const progress = orders.progress(task_id, POLLS);
    if (progress === undefined) return refuse(404, 1004, 'Not found');
    const done = progress === 1;
    return {
      body: {
        code: 0,
        data: {
          task_id,
          status: done ? 'success' : progress ? 'running' : 'queued',
          progress: 100 * progress,
          output: done ? { model_url: `http://${headers.host}/tripo/files/model.glb` } : {},
          ...(done && { credits_consumed: 30 }),
        },
      },
    };
  },
};
