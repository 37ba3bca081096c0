import sharp from 'sharp';
import { drawn, glb, vase } from '../../build/demo/vase.js';
import { hasKey } from './chat.js';
import { Orders } from './orders.js';
import type { Reply, Service } from './server.js';

const refuse = (status: number, message: string): Reply => ({ status, body: { message } });
const POLLS = 4;
/** The only fields that the real service is known to accept. */
const FIELDS = ['image_url', 'texture_model'];
const orders = new Orders();
const PICTURE = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 100 100" width="512">${drawn(vase())}</svg>`;

/**
 * Stands in for Meshy's image-to-3D service: takes an order, reports its progress and delivers the files. Every picture
 * becomes the same vase.
 */
export const meshy: Service = {
  name: 'meshy',
  env: (url) => ({ PLM_MESHY: url, PLM_MESHY_FILES: new URL(url).origin, PLM_MESHY_POLL: '700' }),
  refusals: {
    'wrong key': refuse(401, 'Invalid API key'),
    'no credit': refuse(402, 'Insufficient funds'),
    'free plan': refuse(403, 'NoMorePlan: upgrade to a paid plan to use the API'),
    'bad picture': refuse(400, 'Image is not valid'),
    'too fast': refuse(429, 'RateLimitExceeded'),
    broken: refuse(503, 'Service unavailable'),
  },
  async answer(asked) {
    const { path, method, headers, body } = asked;
    const here = `http://${headers.host}/meshy`;
    if (path === '/files/model.glb') return { body: glb(vase()) };
    if (path === '/files/preview.png') return { body: await sharp(Buffer.from(PICTURE)).png().toBuffer() };
    if (!hasKey(asked)) return refuse(401, 'Invalid API key');
    if (path === '/openapi/v2/balance') return { body: { balance: 870 } };
    if (path === '/openapi/v2/image-to-3d' && method === 'POST') {
      const odd = Object.keys(body).find((field) => !FIELDS.includes(field));
      if (odd) return refuse(400, `Unknown field: ${odd}`);
      if (!/^data:image\/(png|jpeg);base64,/.test(String(body.image_url)))
        return refuse(400, 'image_url: must be a PNG or JPEG');
      return { status: 202, body: { id: orders.take() } };
    }
    const id = /^\/openapi\/v2\/tasks\/([\w-]+)$/.exec(path)?.[1] ?? '';
    const progress = orders.progress(id, POLLS);
    if (progress === undefined) return refuse(404, 'Not found');
    const done = progress === 1;
    const files = {
      model_urls: { glb: `${here}/files/model.glb` },
      thumbnail_url: `${here}/files/preview.png`,
    };
    return {
      body: {
        id,
        status: done ? 'SUCCEEDED' : progress ? 'IN_PROGRESS' : 'PENDING',
        progress: Math.round(100 * progress),
        output: done ? files : null,
        consumed_credits: done ? 30 : 0,
      },
    };
  },
};
