import { attempt } from '../../../base/page/attempt.js';
import type { Result } from '../../../base/core/result.js';
import { missingFiles } from '../../core/conversation.js';
import { mayHoldNotes, READ_FIRST } from '../../core/for_you.js';
import type { InboxItem } from '../../core/state.js';
import { shortTitle } from '../../core/short_title.js';
import { office } from '../actions.js';
import { changed } from '../events.js';
import { neighbours } from '../neighbours.js';
import { S, save } from '../state/office.js';
import { copyAnswer } from '../view/take_out.js';
import { unsentFor } from '../view/unsent.js';
import { filesOf, retry } from './again.js';

type Click = (item: InboxItem, button: HTMLElement) => void | Promise<void>;

const picture = (item: InboxItem): string => item.pics?.[0]?.path ?? '';

/** Handlers of the buttons in an Inbox entry, by the name that act() gave them. */
export const CLICKS: Record<string, Click> = {
  rson(item) {
    delete item.rsHint;
    saved();
    void office.openSettings({ section: 'research' });
  },

  imgopen: (item) => tell(plm.img.open(picture(item), 'open')),
  imgfolder: (item) => tell(plm.img.open(picture(item), 'folder')),
  imgsave: (item, button) => tell(plm.img.save(picture(item)), button),
  make3d: (item) => office.make3d(item),

  sfopen: (item, button) => tell(plm.studio.file(studioFile(item, button), 'open')),
  sffolder: (item, button) => tell(plm.studio.file(studioFile(item, button), 'folder')),
  sfsave: (item, button) => tell(plm.studio.file(studioFile(item, button), 'save'), button),
  stuprev: (item) => tell(plm.studio.file(item.out?.preview || (item.out?.files[0]?.path ?? ''), 'open')),
  stuagain: (item) => neighbours.studio?.again?.(item),

  tophone(item, button) {
    const title = shortTitle(item.task);
    const { uid, thumb } = item;
    if (item.kind === '3d') {
      const src = item.studio ? 'studio' : 'models';
      send(button, 'send_model', { blend: item.model?.blend, title, thumb, uid, src });
    } else send(button, 'send_file', { path: picture(item), title, uid });
  },
  sftophone(item, button) {
    const path = studioFile(item, button);
    const label = item.out?.files.find((file) => file.path === path)?.label;
    send(button, 'send_file', { path, title: shortTitle(label || item.task), uid: item.uid, src: 'studio' });
  },

  tools: (item) => neighbours.studio?.open({ tab: 'tools', modelUid: item.uid }),
  photos: (item) => neighbours.photos?.open(item),
  view3d: (item) => tell(PLM_MODELS.open(item.uid)),
  folder: (item, button) => answerOn(button, plm.t3d.open(item.model?.blend ?? '', 'folder')),
  stl: (item, button) => answerOn(button, plm.t3d.save(item.model?.stl ?? ''), 'Saved'),

  async copy(item, button) {
    const copied = unsentFor(item.uid).edit ? 'Copied without your unsaved edits' : 'Copied';
    flash(button, (await copyAnswer(item, item.text)) ? copied : 'Select the text to copy');
    if (mayHoldNotes(item)) office.note(READ_FIRST);
  },
  view: (item) => open(item, false),
  reply: (item) => open(item, true),
  ok(item) {
    item.status = 'approved';
    saved();
  },
  reportai: (item) => office.openReportAi(item),
  retry: (item) => retry(item),
  redo(item, button) {
    const box = feedback(button);
    box.hidden = false;
    box.querySelector('textarea')!.focus();
    const missing = missingFiles(item, filesOf(item.uid)).join(', ');
    if (missing) office.note(`The agent no longer has ${missing}: files aren't kept after Pelmora restarts.`);
  },
  async resend(item, button) {
    const box = feedback(button).querySelector('textarea')!;
    const words = box.value.trim();
    if (!words) return;
    // Empty the box before waiting. Otherwise a double click would send the feedback twice.
    box.value = '';
    const calledOff = () => void (box.value ||= words);
    const sent = await office.sendBack(item, words, true, { calledOff });
    if (!sent.ok) {
      calledOff();
      return office.note(sent.error ?? '', true);
    }
    feedback(button).hidden = true;
    office.showTab('assign');
  },
};

function saved(): void {
  save();
  changed('inbox');
}

/** Opens a result, unless the click has just selected words in its preview. */
function open(item: InboxItem, chat: boolean): void {
  if (getSelection()?.isCollapsed !== false) office.openView(item, chat);
}

function feedback(button: HTMLElement): HTMLElement {
  return button.closest('.entry')!.querySelector<HTMLElement>('.entry-feedback')!;
}

function studioFile(item: InboxItem, button: HTMLElement): string {
  const at = Number(button.closest<HTMLElement>('[data-file]')?.dataset.file);
  return item.out?.files[at]?.path ?? '';
}

function send(button: HTMLElement, call: 'send_model' | 'send_file', request: object): void {
  void neighbours.phone?.send(button, call, request);
}

/** Shows an error in the message line, or "Saved" on the button. */
async function tell(call: Promise<Result>, button?: HTMLElement): Promise<void> {
  const answer = await attempt(call);
  if (!answer.ok && answer.error) office.note(answer.error, true);
  if (answer.ok && button) flash(button, 'Saved');
}

async function answerOn(button: HTMLElement, call: Promise<Result>, done?: string): Promise<void> {
  const answer = await attempt(call);
  const words = answer.ok ? done : answer.error;
  if (words) flash(button, words);
}

/** The labels of buttons that show a message right now. */
const LABELS = new WeakMap<HTMLElement, Node[]>();

/** Shows a message on the button, long enough to read it, and then its label again. */
function flash(button: HTMLElement, words: string): void {
  const own = LABELS.get(button) ?? [...button.childNodes];
  LABELS.set(button, own);
  const message = new Text(words);
  button.replaceChildren(message);
  setTimeout(
    () => {
      if (message.parentNode !== button) return;
      button.replaceChildren(...own);
      LABELS.delete(button);
    },
    2000 + words.length * 60,
  );
}

/** Handles all clicks in the Inbox list. */
export function clicked(event: MouseEvent): void {
  const button = (event.target as Element).closest<HTMLElement>('[data-act]');
  const uid = button?.closest<HTMLElement>('[data-uid]')?.dataset.uid;
  const item = S.inbox.find((one) => one.uid === uid);
  if (!button || !item) return;
  void CLICKS[button.dataset.act ?? '']?.(item, button);
}
