import './send_button.css';
import { attempt } from '../../base/page/attempt.js';
import { calls, on } from '../../base/page/bridge.js';
import { esc } from '../../base/page/dom.js';
import { say } from '../../base/page/kit/controls.js';
import { fields, text } from '../../base/core/read.js';
import type { OfficeApi } from '../../office/core/context.js';
import {
  PHONE_FILE,
  PHONE_PROGRESS,
  type FileReport,
  type PhoneCalls,
  type PhoneSendResult,
} from '../core/channels.js';
import { sentText } from '../core/sent_text.js';

const WAIT = 'Something is already being sent to your phone. Wait for it to finish.';

interface Line {
  text: string;
  look: '' | 'good' | 'bad';
  /** The files it is about. */
  files: string[];
}

/**
 * The "Send to phone" buttons. What a button shows lives here, since the lists it stands in are drawn again at any
 * time; `changed('inbox')` does that.
 */
export function sendButtons(office: OfficeApi, phones: () => number) {
  const phone = calls<PhoneCalls>('phone');
  let running: { key: string; label: string; stopping: boolean } | null = null;
  const sent = new Map<string, string>();
  const lines = new Map<string, Line>();
  /** The photos dialog has one line for everything. */
  let dialogLine: { element: HTMLElement; files: string[] } | null = null;

  function buttonHtml(
    action: string,
    attributes: string,
    uid: string,
    index?: number,
    look = 'quiet',
  ): string {
    const key = `${uid} ${action} ${index ?? ''}`;
    const mine = running?.key === key ? running : null;
    if (phones() === 0 && !mine) return '';
    const label = mine?.label ?? (sent.get(uid) === key ? 'Sent to phone' : 'Send to phone');
    const data = `data-act="${esc(action)}" data-phone="${esc(key)}" ${attributes}`;
    if (!mine) return `<button type="button" class="btn small ${look}" ${data}>${label}</button>`;
    return (
      `<span class="phone-run"><button type="button" class="btn small phone-sending" ${data} disabled>${esc(label)}</button>` +
      `<button type="button" class="btn small phone-stop" data-phone-stop ${mine.stopping ? 'disabled' : ''}>` +
      `${mine.stopping ? 'Stopping…' : 'Stop'}</button></span>`
    );
  }

  function messageHtml(uid: string): string {
    const line = lines.get(uid);
    // Its place is there before it speaks, so that it is read out.
    if (!line && phones() === 0) return '';
    return `<p class="message phone-line ${line?.look ?? ''}" role="status" data-phone-line="${esc(uid)}">${esc(line?.text ?? '')}</p>`;
  }

  /** Beside the button that was pressed, wherever the list is by now. */
  function tell(uid: string, inDialog: HTMLElement | null, line: Line): void {
    if (inDialog) {
      dialogLine = { element: inDialog, files: line.files };
      say(inDialog, line.text, line.look);
      return;
    }
    lines.set(uid, line);
    const shown = document.querySelector<HTMLElement>(`[data-phone-line="${CSS.escape(uid)}"]`);
    if (shown) say(shown, line.text, line.look);
    else office.changed('inbox');
  }

  async function send(
    button: HTMLElement,
    call: Exclude<keyof PhoneCalls, 'status' | 'stop'>,
    request: object,
  ): Promise<PhoneSendResult | undefined> {
    const { uid, path } = fields(request);
    const item = text(uid);
    const key = button.dataset.phone ?? '';
    const inDialog = button.closest('.modal')?.querySelector<HTMLElement>('.message') ?? null;
    const told = (words: string, look: Line['look'] = '', files: string[] = []) => {
      // Its dialog may be closed by now, or show another model: then it stands in the Inbox.
      const there = document.querySelector(`[data-phone="${CSS.escape(key)}"]`)?.checkVisibility();
      tell(item, there ? inDialog : null, { text: words, look, files });
    };
    if (running) {
      told(WAIT, 'bad');
      return undefined;
    }
    running = { key, label: 'Getting it ready…', stopping: false };
    const heavy = call === 'send_model' || call === 'send_edit' || /\.glb$/i.test(text(path));
    told(
      heavy ? 'Making a light copy of the model for your phone. This can take a minute or two.' : 'Sending…',
    );
    office.changed('inbox');
    const end = office.atWork({
      id: key,
      by: 'Send to phone',
      state: 'Sending',
      task: () => running?.label ?? '',
      stop,
      stopping: () => running?.stopping === true,
    });

    const answer = await attempt((phone[call] as (request: object) => Promise<PhoneSendResult>)(request));
    end();
    running = null;
    // Nobody has to wait any more.
    for (const [other, line] of lines) if (line.text === WAIT) lines.delete(other);
    if (dialogLine?.element.textContent === WAIT) say(dialogLine.element);
    if (answer.ok) sent.set(item, key);
    else if (sent.get(item) === key) sent.delete(item);
    if (answer.ok) told(sentText(answer), answer.failed.length > 0 ? 'bad' : '', answer.files);
    else if (answer.stopped) told('Stopped.');
    else told(answer.error ?? 'Something went wrong. Try again.', 'bad');
    office.changed('inbox');
    return answer;
  }

  function stop(): void {
    if (!running || running.stopping) return;
    running.stopping = true;
    void attempt(phone.stop());
    office.changed('inbox');
  }

  on(PHONE_PROGRESS, ({ stage, pct }) => {
    if (!running) return;
    running.label = { making: 'Getting it ready…', sending: `Sending… ${pct ?? 0}%`, sent: 'Sent' }[stage];
    const shown = document.querySelector(`[data-phone="${CSS.escape(running.key)}"]`);
    if (shown) shown.textContent = running.label;
  });

  // Before the list that the button stands in sees the click.
  document.addEventListener(
    'click',
    (event) => {
      if (!(event.target instanceof Element) || !event.target.closest('[data-phone-stop]')) return;
      event.stopPropagation();
      stop();
    },
    true,
  );

  on(PHONE_FILE, (report) => {
    const { f } = report;
    const line = { ...newsOf(report), files: [f] };
    let shown = false;
    for (const [uid, { files }] of lines)
      if (files.includes(f)) {
        tell(uid, null, { ...line, files });
        shown = true;
      }
    if (dialogLine?.files.includes(f) && dialogLine.element.checkVisibility()) {
      say(dialogLine.element, line.text, line.look);
      shown = true;
    }
    if (shown) return;
    const name = `"${report.name.replace(/\.[^.]*$/, '').slice(0, 50)}"`;
    if (line.look === 'bad') office.note(`Your phone couldn't open ${name}. ${report.error}`, true);
    else office.note(`${name} is on your phone now.`);
  });

  return { buttonHtml, messageHtml, send };
}

function newsOf({ state, error }: FileReport): Pick<Line, 'text' | 'look'> {
  return state === 'on-phone'
    ? { text: "It's on your phone now.", look: 'good' }
    : { text: `Your phone couldn't open it. ${error}`, look: 'bad' };
}
