import { hasKey } from './chat.js';
import { sculpture } from './sculpture.js';
import type { Reply, Service } from './server.js';

const refuse = (status: number, code: number, message: string): Reply => ({
  status,
  body: { code, message },
});

/** Tripo's text-to-model, the newer address and the older one. Every order is done at once. */
export const tripo: Service = {
  name: 'tripo',
  env: (url) => ({ PLM_TRIPO: url, PLM_TRIPO2: url, PLM_TRIPO_FILES: new URL(url).origin }),
  refusals: {
    'wrong key': refuse(401, 1002, 'Authentication failed'),
    'no credit': refuse(403, 2010, 'You need more credit to start a new task'),
    'too fast': refuse(429, 2000, 'You have exceeded the limit of generation'),
    'not there': refuse(404, 1004, 'Not found'),
  },
  answer(asked) {
    const { path, method, headers } = asked;
    if (path === '/files/model.glb') return { body: sculpture() };
    if (!hasKey(asked)) return refuse(401, 1002, 'Authentication failed');
    if (path === '/v2/openapi/user/balance') return { body: { code: 0, data: { balance: 540, frozen: 0 } } };
    if (method === 'POST' && ['/v3/generation/text-to-model', '/v2/openapi/task'].includes(path))
      return { body: { code: 0, data: { task_id: 'task-test' } } };
    if (!/^\/(v3\/tasks|v2\/openapi\/task)\/task-test$/.test(path)) return refuse(404, 1004, 'Not found');
    const output = { pbr_model: `http://${headers.host}/tripo/files/model.glb` };
    return {
      body: {
        code: 0,
        data: { task_id: 'task-test', status: 'success', progress: 100, output, credits_consumed: 30 },
      },
    };
  },
};
