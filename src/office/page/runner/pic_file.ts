import type { Attachment } from '../../../ai/core/request.js';
import type { Result } from '../../../base/core/result.js';
import type { InboxItem } from '../../core/state.js';

/** Loads the picture of an Inbox item as an attachment. */
export async function picFile(item: InboxItem): Promise<Result<{ file: Attachment }>> {
  const read = await plm.img.load(item.pics?.[0]?.path ?? '');
  if (!read.ok) return read;
  const { name, mime, data } = read;
  return { ok: true, file: { name, mime, data, size: Math.round(data.length * 0.75) } };
}
