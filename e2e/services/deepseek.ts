import { completion, hasKey } from './chat.js';
import type { Reply, Service } from './server.js';

const refuse = (status: number, type: string, message: string): Reply => ({
  status,
  body: { error: { message, type, param: null, code: 'invalid_request_error' } },
});

const WRONG_KEY = refuse(
  401,
  'authentication_error',
  'Authentication Fails, Your api key: ****test is invalid',
);

export const deepseek: Service = {
  name: 'deepseek',
  thinks: true,
  env: (url) => ({ PLM_DEEPSEEK: url }),
  refusals: {
    'wrong key': WRONG_KEY,
    full: refuse(402, 'unknown_error', 'Insufficient Balance'),
    overloaded: refuse(503, 'service_unavailable_error', 'Service is too busy.'),
  },
  answer: (asked) =>
    !hasKey(asked)
      ? WRONG_KEY
      : asked.path === '/chat/completions'
        ? completion(asked)
        : { status: 404, body: '' },
};
