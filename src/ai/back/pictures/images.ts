import { randomUUID } from 'node:crypto';
import { answerPage } from '../../../base/back/context.js';
import { jobId, Jobs } from '../../../base/back/jobs.js';
import { plain } from '../../../base/back/plain_errors.js';
import { fields, text } from '../../../base/core/read.js';
import { IMAGES, type ImageAnswer } from '../../core/channels.js';
import { DRAWS, isProvider, PROV } from '../../core/providers.js';
import type { Providers } from '../ask.js';
import { readable } from '../attachments.js';
import { filesOf } from '../calls.js';
import type { AiContext } from '../context.js';
import { AiError } from '../errors.js';
import { draw } from './draw.js';
import { PictureFiles, WHERE_PICTURES } from './picture_files.js';

export const imgJobs = new Jobs();

export function answerImages(ctx: AiContext, { post, outside }: Pick<Providers, 'post' | 'outside'>): void {
  const files = new PictureFiles(ctx);
  answerPage(ctx, IMAGES, {
    generate: (request) => generate(fields(request)),
    stop(id) {
      imgJobs.stop(id);
      return true;
    },
    load: (path) => files.load(path),
    open: (path, how) => files.open(path, how),
    save: (path) => files.saveCopy(path),
  });

  async function generate(request: Record<string, unknown>): Promise<ImageAnswer> {
    const { provider } = request;
    if (!isProvider(provider) || !PROV[provider].draws)
      return {
        ok: false,
        error: `The Image Creator works with ${DRAWS}. Switch it in the Team tab (Runs on).`,
      };
    const key = ctx.key(provider);
    if (!key) return { ok: false, error: `Add your ${PROV[provider].label} key in Settings first.` };
    return imgJobs.run(jobId(request.jobId) ?? randomUUID(), async (signal) => {
      let cost: number | undefined;
      try {
        await files.tryFolder();
        const drawn = await draw(post, {
          provider,
          key,
          signal,
          prompt: text(request.prompt),
          references: await readable(
            filesOf(request.attachments).filter((file) => file.mime.startsWith('image/')),
          ),
          model: text(request.model),
          shape: request.shape,
        });
        cost = drawn.cost;
        const images = await files.keep(drawn.images, text(request.task), new Date(outside.now()));
        return { ok: true, ...drawn, images };
      } catch (error) {
        ctx.log('image', error);
        if (error instanceof AiError) cost ??= error.cost;
        const sentence = plain(error, "The picture couldn't be made or saved. Try again.", WHERE_PICTURES);
        // A picture that was lost on its way or couldn't be saved has still been paid for.
        return { ok: false, stopped: signal.aborted, error: sentence, ...(cost && { cost }) };
      }
    });
  }
}
