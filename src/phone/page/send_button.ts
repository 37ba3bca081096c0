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
  /** Ids of the files that the text is about. */
  files: string[];
}

/**
 * The "Send to phone" buttons. What they show is stored here, because the lists that contain them may be redrawn at
 * any time. `changed('inbox')` redraws them.
 */
export function sendButtons(office: OfficeApi, phones: () => number) {
  const phone = calls<PhoneCalls>('phone');
  let running: { key: string; label: string; stopping: boolean } | null = null;
  const sent = new Map<string, string>();
  const lines = new Map<string, Line>();
  /** The message line of an open dialog. A dialog has a single line for all of its buttons. */
  let dialogLine: { element: HTMLElement; files: string[] } | null = null;

  function buttonHtml(
    action: string,
    attributes: string,
    uid: string,
    index?: number,
    look = 'quiet',
  ): string {
    const key = `${uid} ${action} ${index ?? ''}`;
    const ownRun = running?.key === key ? running : null;
    if (phones() === 0 && !ownRun) return '';
    const label = ownRun?.label ?? (sent.get(uid) === key ? 'Sent to phone' : 'Send to phone');
    const data = `data-act="${esc(action)}" data-phone="${esc(key)}" ${attributes}`;
    if (!ownRun) return `<button type="button" class="btn small ${look}" ${data}>${label}</button>`;
    return (
      `<span class="phone-run"><button type="button" class="btn small phone-sending" ${data} disabled>${esc(label)}</button>` +
      `<button type="button" class="btn small phone-stop" data-phone-stop ${ownRun.stopping ? 'disabled' : ''}>` +
      `${ownRun.stopping ? 'Stopping…' : 'Stop'}</button></span>`
    );
  }

  function messageHtml(uid: string): string {
    const line = lines.get(uid);
    // The empty line is there from the start, because screen readers only announce changes to an element that exists.
    if (!line && phones() === 0) return '';
    return `<p class="message phone-line ${line?.look ?? ''}" role="status" data-phone-line="${esc(uid)}">${esc(line?.text ?? '')}</p>`;
  }

  /** Shows a message in the dialog, or in the Inbox item of that `uid`. */
  function showLine(uid: string, inDialog: HTMLElement | null, line: Line): void {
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
    const showMessage = (words: string, look: Line['look'] = '', files: string[] = []) => {
      // The dialog may be closed by now, or show another model. The message then goes to the Inbox.
      const isVisible = document.querySelector(`[data-phone="${CSS.escape(key)}"]`)?.checkVisibility();
      showLine(item, isVisible ? inDialog : null, { text: words, look, files });
    };
    if (running) {
      showMessage(WAIT, 'bad');
      return undefined;
    }
    running = { key, label: 'Getting it ready…', stopping: false };
    const heavy = call === 'send_model' || call === 'send_edit' || /\.glb$/i.test(text(path));
    showMessage(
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
    // This send is over, so remove the messages that asked to wait for it.
    for (const [other, line] of lines) if (line.text === WAIT) lines.delete(other);
    if (dialogLine?.element.textContent === WAIT) say(dialogLine.element);
    if (answer.ok) sent.set(item, key);
    else if (sent.get(item) === key) sent.delete(item);
    if (answer.ok) showMessage(sentText(answer), answer.failed.length > 0 ? 'bad' : '', answer.files);
    else if (answer.stopped) showMessage('Stopped.');
    else showMessage(answer.error ?? 'Something went wrong. Try again.', 'bad');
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

  // Runs in the capture phase, because the list around the button would handle the click too.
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
        showLine(uid, null, { ...line, files });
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
