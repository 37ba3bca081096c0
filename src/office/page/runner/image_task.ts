import { attempt } from '../../../base/page/attempt.js';
import type { ImageAnswer } from '../../../ai/core/channels.js';
import { mostFor, shapeLike } from '../../../ai/core/pictures.js';
import { DRAW_KEYS, PROV } from '../../../ai/core/providers.js';
import { uid } from '../../../base/core/uid.js';
import { newItem } from '../../core/deliver.js';
import { startOf } from '../../core/deeds.js';
import type { AgentJob, AgentRuntime } from '../../core/job.js';
import { oneOfSeveral, picturePrompt } from '../../core/picture_prompt.js';
import { savedKeys, provOf } from '../state/keys.js';
import { S } from '../state/office.js';
import { countSpend } from '../state/spend.js';
import { mayBill } from '../state/under_way.js';
import { deliverItem } from './deliver.js';
import { begin, fail, stopped, walkOver } from './ends.js';
import { picFile } from './pic_file.js';
import { pictureOf, thumbOf } from './thumb.js';

export async function runImage(agent: AgentRuntime, job: AgentJob): Promise<void> {
  const { id } = agent;
  const me = S.team[id]!;
  const provider = provOf(id);
  const { draws } = PROV[provider];
  if (!draws || !savedKeys[provider])
    return fail(agent, job, `${me.name} needs a ${DRAW_KEYS} key to make pictures. Add one in Settings.`);

  const imgId = uid();
  const prompt = picturePrompt(job, me, S.settings.biz);
  const estimate = mostFor(draws.price, job, me.instr);
  const running = begin(agent, job, { imgId });
  const releaseBudget = mayBill(id, estimate, imgId);
  const start = startOf(S.inbox, job);
  const oldPicture = start && (await attempt(picFile(start), "That picture couldn't be read."));
  const references = [...(oldPicture?.ok ? [oldPicture.file] : []), ...job.files].filter(({ mime }) =>
    mime.startsWith('image/'),
  );
  const [photo] = references;
  // The shape comes from the owner's own words. The full prompt also describes the business, and a shop that
  // "sells on TikTok" would get a portrait picture even when it asks for a banner.
  const shape = shapeLike(photo ? await pictureOf(photo.data, photo.mime) : null, job.task, me.instr);
  if (running.stopAsked || oldPicture?.ok === false) {
    releaseBudget();
    return oldPicture?.ok === false ? fail(agent, job, oldPicture.error ?? '') : stopped(agent);
  }
  const answer: ImageAnswer = await attempt(
    plm.img.generate({
      jobId: imgId,
      provider,
      prompt,
      task: job.task,
      shape,
      attachments: references.map(({ name, mime, data }) => ({ name, mime, data })),
    }),
    'Something went wrong making the picture. Try again.',
  );

  // Count the cost even on failure: a picture may have been made and then not saved.
  countSpend(id, answer.cost ?? 0);
  releaseBudget();
  if (!answer.ok)
    return answer.stopped
      ? stopped(agent)
      : fail(agent, job, answer.error ?? 'No picture came back. Try again.', answer.cost);
  const [first] = answer.images;
  if (!first) return fail(agent, job, 'No picture came back. Try again.');

  const thumb = typeof first.data === 'string' ? await thumbOf(first.data, first.mime, true) : null;
  const item = newItem(id, job, Date.now(), {
    text: answer.note || (start ? '' : oneOfSeveral(job.task)),
    kind: 'img',
    thumb,
    pics: answer.images.map(({ path, mime }) => ({ path, mime })),
    for3d: job.for3d === true,
    changeOf: start?.uid,
    cost: answer.cost || 0,
    status: 'new',
  });
  deliverItem(item, job);
  walkOver(id);
}
