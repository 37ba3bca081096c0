import type { InboxItem } from '../../core/state.js';
import { office, provide } from '../actions.js';
import { refreshKeys } from '../state/keys.js';
import { designerId } from './designer.js';
import { give } from './give.js';
import { picFile } from './pic_file.js';

/** Pictures that are being sent right now. A second click on one must not pay for a second model. */
const busy = new Set<InboxItem>();

/** The "Make it 3D" button of a picture in the Inbox. */
async function make3d(item: InboxItem): Promise<void> {
  if (busy.has(item)) return;
  busy.add(item);
  try {
    await sendToMeshy(item);
  } finally {
    busy.delete(item);
  }
}

async function sendToMeshy(item: InboxItem): Promise<void> {
  const keys = await refreshKeys();
  if (!keys.meshy) {
    const hint = 'Add your Meshy key here, then click Make it 3D again.';
    return office.openSettings({ section: 'meshy', hint });
  }
  const picture = await picFile(item);
  if (!picture.ok) return office.note(picture.error ?? "That picture couldn't be read.", true);
  if (!/^image\/(png|jpeg)$/.test(picture.file.mime))
    return office.note(
      'Meshy needs a PNG or JPG picture. Open the picture, save it as PNG, and attach it to the 3D designer.',
      true,
    );
  const id = designerId();
  const task = `Make this picture into a 3D model. (The picture: ${item.task.slice(0, 300)})`;
  const job = { watch: true, meshy: true };
  const begun = give(id, task, [picture.file], job, {
    queued: 'is busy. The picture is next in their queue.',
    started: 'is sending the picture to Meshy. Watch it in the 3D Workshop.',
  });
  if (!begun.ok) return office.note(begun.error ?? '', true);
  office.showTab('assign');
}

provide({ make3d });
