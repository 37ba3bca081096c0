import { readOf } from '../../../ai/core/attachments.js';
import type { Attachment } from '../../../ai/core/request.js';
import { fill, h } from '../../../base/page/dom.js';
import { button } from '../../../base/page/kit/controls.js';
import { canAttach, ENDINGS, MAX_ATTACH, mimeOf } from '../../core/attach.js';
import { office, provide } from '../actions.js';
import { changed, whenChanged } from '../events.js';

/** Files that are attached for the next task. */
export const pending: Attachment[] = [];

const chips = h('ul.assign-files');
const picker = h('input', {
  type: 'file',
  multiple: true,
  hidden: true,
  accept: ENDINGS,
  onchange: () => {
    void addFiles([...picker.files!]);
    // Otherwise picking the same file again wouldn't fire a change event.
    picker.value = '';
  },
});
export const attachButton = button('Attach files', () => picker.click());
export const fileList = h('div', picker, chips);

let adding = Promise.resolve();
let reading = 0;
/** Number of messages shown so far about added files. */
let messageCount = 0;

/**
 * Attaches files, one batch at a time. Sizes are added up before a file is read, so two batches at once could
 * pass the limit.
 */
export function addFiles(files: File[]): Promise<void> {
  reading++;
  adding = adding.then(() => addBatch(files)).finally(() => reading--);
  return adding;
}

/**
 * Waits for files that are still being read, such as a large one or one that OneDrive downloads first.
 * Otherwise the task would go out without them. Returns false if a message about the files was shown: the owner
 * should read it before the task is sent.
 */
export async function allRead(): Promise<boolean> {
  const before = messageCount;
  if (reading) office.note('Reading your files first. Your task goes out right after.');
  await adding;
  return messageCount === before;
}

async function addBatch(files: File[]): Promise<void> {
  const otherTypes: string[] = [];
  const unread: string[] = [];
  const long: string[] = [];
  const empty: string[] = [];
  const replaced: string[] = [];
  const earlier = [...pending];
  let tooMuch = false;
  for (const file of files) {
    const mime = mimeOf(file);
    if (!canAttach(mime)) {
      otherTypes.push(file.name);
      continue;
    }
    if (file.size === 0) {
      empty.push(file.name);
      continue;
    }
    // A file replaces an earlier one with the same name: the owner has probably corrected it. Two files with
    // the same name in one batch are both kept.
    const old = earlier.find((other) => other.name === file.name && pending.includes(other));
    const size = pending.reduce((sum, other) => sum + (other === old ? 0 : (other.size ?? 0)), file.size);
    if (size > MAX_ATTACH) {
      tooMuch = true;
      break;
    }
    try {
      const data = await base64(file);
      // The same file again. Owners drop a large file twice because it shows up late, and would pay for it
      // twice.
      if (pending.some((other) => other.name === file.name && other.data === data)) continue;
      const read = mime.startsWith('image/') ? null : readOf(mime, await file.text());
      const added = { name: file.name, mime, size: file.size, data, ...(read && { tokens: read.tokens }) };
      const at = old ? pending.indexOf(old) : -1;
      if (at < 0) pending.push(added);
      else {
        pending[at] = added;
        replaced.push(file.name);
      }
      if (read?.isCut) long.push(file.name);
    } catch {
      unread.push(file.name);
    }
  }
  const remarks = [
    otherTypes.length > 0 &&
      `${otherTypes.join(', ')}: this file type isn't supported. Use PDF, images (PNG, JPG), text or CSV. For Excel files, save as CSV first.`,
    unread.length > 0 &&
      `${unread.join(', ')} couldn't be read. Check that the file is still there and try again.`,
    empty.length > 0 && `There's nothing in ${empty.join(', ')}. Download or save it again, then attach it.`,
    long.length > 0 &&
      `${long.join(', ')}: agents read only the beginning of a text this long. Attach the part that matters, or split it over several tasks.`,
    tooMuch && `Attachments are limited to ${MAX_ATTACH / 2 ** 20} MB per task.`,
  ].filter(Boolean);
  const instead =
    replaced.length > 0 &&
    `${replaced.join(', ')}: taken in place of the earlier one with that name. To send both, rename one first.`;
  if (remarks.length > 0 || instead) {
    messageCount++;
    office.note([instead, ...remarks].filter(Boolean).join(' '), remarks.length > 0);
  }
  changed('files');
}

function base64(file: File): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result).split(',')[1] ?? '');
    reader.onerror = () => reject(reader.error ?? new Error('unreadable'));
    reader.readAsDataURL(file);
  });
}

export function removeFiles(files: readonly Attachment[]): void {
  for (const file of files) {
    const at = pending.indexOf(file);
    if (at >= 0) pending.splice(at, 1);
  }
  changed('files');
}

/**
 * Removes a file. After the last one, the focus moves to "Attach files", so that keyboard users can go on from
 * there.
 */
function takeOff(file: Attachment): void {
  removeFiles([file]);
  if (!pending.length) attachButton.focus();
}

function renderFiles(): void {
  fill(
    chips,
    pending.map((file) => {
      const remove = button('×', () => takeOff(file), 'quiet sign small');
      remove.setAttribute('aria-label', `Remove ${file.name}`);
      return h('li.chip', h('span.clip', { title: file.name }, file.name), remove);
    }),
  );
  chips.hidden = pending.length === 0;
}

/** Whether text is being dragged over a text field. That is allowed everywhere. */
const takesWords = ({ target, dataTransfer }: DragEvent) =>
  (target as HTMLInputElement).selectionStart != null &&
  (target as Element).matches(':read-write:enabled') &&
  !dataTransfer?.types.includes('Files');

/** Accepts files that are dropped on this area, and highlights it while files are dragged over it. */
export function takeDrops(area: HTMLElement): void {
  let depth = 0;
  const over = (by: number) => {
    depth = Math.max(0, depth + by);
    area.classList.toggle('drop', depth > 0);
  };
  area.addEventListener('dragenter', () => over(1));
  area.addEventListener('dragleave', () => over(-1));
  area.addEventListener('drop', (event) => {
    over(-depth);
    void addFiles([...(event.dataTransfer?.files ?? [])]);
  });
  // Ignore files that are dropped anywhere else. The browser would open them in place of the office.
  for (const type of ['dragover', 'drop'] as const)
    addEventListener(type, (event) => takesWords(event) || event.preventDefault());
}

whenChanged('files', renderFiles);
renderFiles();

provide({ filesWaiting: () => reading > 0 || pending.length > 0 });
