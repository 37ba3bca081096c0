import { sysText } from '../../../base/core/system_words.js';
import './view.css';
import { h } from '../../../base/page/dom.js';
import { draw } from '../../../base/page/draw.js';
import { button, say } from '../../../base/page/kit/controls.js';
import { dialog } from '../../../base/page/kit/dialog.js';
import { onEscape } from '../../../base/page/kit/escape.js';
import { edited, forYou } from '../../core/for_you.js';
import type { InboxItem } from '../../core/state.js';
import { office, provide } from '../actions.js';
import { changed, whenChanged } from '../events.js';
import { isShortened, missingFiles } from '../../core/conversation.js';
import { filesOf } from '../inbox/again.js';
import { reportOn } from '../report/report.js';
import { A, pic } from '../room/agents.js';
import { S, save } from '../state/office.js';
import { priceOfFiles } from '../state/spend.js';
import { isBusy } from './busy.js';
import { answerParts, taskFold, threadFold, when } from './parts.js';
import { copyAnswer, exportAs, saveAsText, type Said } from './take_out.js';
import { keepUnsent, unsentFor } from './unsent.js';

let viewing = '';
let viewEditing = false;
/** The answer as it was when editing began. */
let textBeforeEdits = '';
const NEWER =
  "A newer answer has come in, so these edits of the old one can't be saved over it. Copy what you need, then click Cancel to see it.";
/** The message that was sent from this view and has no answer yet, or ''. */
let sentMessage = '';

const face = h('img.portrait', { alt: '' });
const date = h('span.hint.num');
const folds = h('div');
const answer = h('div.vw-answer', { tabindex: -1 });
const editor = h('textarea.input.vw-editor', { 'aria-label': 'The answer', dir: 'auto' });

const copy = button('Copy', () =>
  takeOut(async (item) => {
    const copied = await copyAnswer(item, currentText(item));
    return { text: copied ? 'Copied.' : sysText`Select the text and press Ctrl+C.` };
  }),
);
const edit = button('Edit', toggleEdit);
const cancelEdit = button('Cancel', () => {
  viewEditing = false;
  keepTyped();
  say(line);
  renderView();
  edit.focus();
});
const word = button('Save as Word', () => takeOut((item) => exportAs('docx', item, currentText(item))));
const pdf = button('Save as PDF', () => takeOut((item) => exportAs('pdf', item, currentText(item))));
const plain = button('Save as text', () => takeOut((item) => saveAsText(item, currentText(item))));
const approve = button('Approve', toggleApproved);
const report = button('Report', () => {
  const item = shown();
  if (item) office.openReportAi(item);
});
const price = h('span.hint.push.num');

const askLabel = h('label.vw-label', { for: 'vwAsk' });
const question = h('textarea.input#vwAsk', {
  rows: 2,
  placeholder: 'Example: Make it shorter and friendlier. Or: Now write the text message version.',
});
const send = button('Send to agent', sendAsk, 'primary');
const seen = h('span.hint');
const asking = h('div.vw-asking', h('div.vw-ask-head', askLabel, seen), h('div.vw-ask-row', question, send));
const line = h('p.message', { role: 'status' });

const box = dialog({
  id: 'viewBox',
  title: '',
  size: 'wide',
  body: [folds, editor, answer],
  foot: [h('div.vw-buttons', copy, edit, cancelEdit, word, pdf, plain, approve, report, price), asking, line],
});
const heading = box.querySelector('h2')!;
heading.before(face);
heading.after(date, onEscape(button('Close', closeView, 'push')));

function shown(): InboxItem | undefined {
  return S.inbox.find((item) => item.uid === viewing);
}

function agentOf(item: InboxItem): string {
  return S.team[item.id]?.name ?? '';
}

function openView(item: InboxItem, focusChat = false): void {
  const { edit: edits, ask } = unsentFor(item.uid);
  viewing = item.uid;
  viewEditing = edits !== undefined;
  sentMessage = '';
  editor.value = edits?.text ?? '';
  textBeforeEdits = edits?.of ?? item.text;
  if (textBeforeEdits !== item.text) say(line, NEWER, 'bad');
  else say(line, edits && 'Your edits are still here, not saved yet.');
  question.value = ask ?? '';
  renderView();
  box.hidden = false;
  answer.parentElement!.scrollTop = 0;
  setTimeout(() => (focusChat ? question : viewEditing ? editor : answer).focus({ preventScroll: true }), 30);
}

function renderView(): void {
  if (!viewing) return;
  const item = shown();
  if (!item) {
    closeView();
    return;
  }
  const name = agentOf(item) || item.id;
  face.src = pic(item.id);
  heading.textContent = name;
  date.textContent = when(item);
  folds.hidden = viewEditing;
  editor.hidden = !viewEditing;
  draw(folds, taskFold(item), threadFold(item, name));
  draw(answer, ...answerParts(item, viewEditing));
  drawButtons(item);
  asking.hidden = Boolean(item.kind || item.error);
  const files = filesOf(item.uid);
  const missing = missingFiles(item, files).join(', ');
  const but = missing && `, but not ${missing}: files aren't kept after Pelmora restarts`;
  const price = priceOfFiles(item.id, files);
  const again = price && ` It reads the files again, for about ${price}.`;
  const part = isShortened(item)
    ? 'only the beginning and the end of this long conversation'
    : 'this whole conversation';
  seen.textContent = sysText`The agent sees ${part}${but}.${again} Ctrl+Enter sends.`;
  drawBusy();
}

function drawButtons(item: InboxItem): void {
  edit.textContent = viewEditing ? 'Save edits' : 'Edit';
  edit.classList.toggle('primary', viewEditing);
  cancelEdit.hidden = !viewEditing;
  approve.textContent = item.status === 'approved' ? 'Approved ✓' : 'Approve';
  send.classList.toggle('primary', !viewEditing);
  for (const one of [edit, word, pdf, plain]) one.hidden = item.error === true;
  approve.hidden = item.error === true || viewEditing;
  report.hidden = item.error === true || !reportOn();
  price.textContent = item.cost ? `≈ $${item.cost.toFixed(3)}` : '';
}

function drawBusy(): void {
  const item = shown();
  if (!item) return;
  const busy = isBusy(item.uid, Object.values(A));
  if (sentMessage && !busy) notAnswered(item);
  // A message that was sent before the view was opened may have been stopped since. It is offered again.
  question.value ||= unsentFor(item.uid).ask ?? '';
  const name = agentOf(item) || 'The agent';
  send.disabled = busy;
  // Editing can't begin while the agent works: edits of the old answer would replace the new one.
  edit.disabled = busy && !viewEditing;
  askLabel.classList.toggle('spinner', busy);
  askLabel.textContent = busy
    ? `${name} is working on your last message…`
    : `Ask ${name} for changes or a follow-up`;
}

/** Puts a message that got no answer back into its box, so that the owner needn't write it again. */
function notAnswered(item: InboxItem): void {
  question.value ||= sentMessage;
  sentMessage = '';
  const [newest] = S.inbox;
  if (newest?.error && newest.threadOf === item.uid) say(line, newest.text, 'bad');
  else say(line, 'Stopped. Your message is back in its box.');
}

function keepTyped(): void {
  const item = shown();
  if (item)
    keepUnsent(item.uid, {
      ask: question.value,
      ...(viewEditing &&
        editor.value !== forYou(textBeforeEdits).work && {
          edit: { text: editor.value, of: textBeforeEdits },
        }),
    });
}

function closeView(): void {
  keepTyped();
  box.hidden = true;
  viewing = '';
  viewEditing = false;
}

/** The text as the owner sees it now, edits included. */
function currentText(item: InboxItem): string {
  return viewEditing ? edited(textBeforeEdits, editor.value) : item.text;
}

/** Copies or saves the answer and shows whether that worked. */
async function takeOut(how: (item: InboxItem) => Promise<Said>): Promise<void> {
  const item = shown();
  if (!item) return;
  say(line);
  const { text, bad } = await how(item);
  // The owner may have opened another result while the save dialog was open.
  if (viewing === item.uid) say(line, text, bad ? 'bad' : '');
}

function toggleEdit(): void {
  const item = shown();
  if (!item) return;
  say(line);
  if (viewEditing) {
    if (!keepEdits(item)) return;
    renderView();
    say(line, 'Saved your edits.');
    return;
  }
  textBeforeEdits = item.text;
  editor.value = forYou(textBeforeEdits).work;
  viewEditing = true;
  renderView();
  editor.focus();
}

/**
 * Saves the edits. Returns false if a newer answer has arrived since editing began, perhaps to a message from a
 * phone: the edits would overwrite it.
 */
function keepEdits(item: InboxItem): boolean {
  if (item.text !== textBeforeEdits) {
    say(line, NEWER, 'bad');
    return false;
  }
  viewEditing = false;
  // Forget the unsaved copy now. If Pelmora was closed with this view open, the copy would come back as unsaved
  // edits.
  keepTyped();
  if (!editor.value.trim() || editor.value === forYou(item.text).work) return true;
  item.text = edited(item.text, editor.value);
  item.edited = true;
  save();
  changed('inbox');
  return true;
}

function toggleApproved(): void {
  const item = shown();
  if (!item) return;
  say(line);
  item.status = item.status === 'approved' ? 'new' : 'approved';
  save();
  changed('inbox');
}

async function sendAsk(): Promise<void> {
  const item = shown();
  const ask = question.value.trim();
  if (!item || !ask || send.disabled) return;
  say(line);
  if (viewEditing) {
    if (!keepEdits(item)) return;
    renderView();
  }
  const answered = await office.sendBack(item, ask, false);
  if (!answered.ok) return say(line, answered.error ?? '', 'bad');
  question.value = '';
  keepTyped();
  sentMessage = ask;
  say(
    line,
    answered.queued
      ? "Sent. It's next in their queue; the answer appears here."
      : "Sent. The answer appears here when it's ready.",
  );
  renderView();
}

question.addEventListener('keydown', (event) => {
  if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey)) return;
  event.preventDefault();
  void sendAsk();
});

editor.addEventListener('input', keepTyped);
question.addEventListener('input', keepTyped);

whenChanged('inbox', renderView);
whenChanged('active', drawBusy);

provide({
  openView,
  newAnswer(uid) {
    if (uid !== viewing) return;
    sentMessage = '';
    renderView();
    if (viewEditing) return say(line, NEWER, 'bad');
    answer.scrollIntoView({ block: 'start' });
    say(line, 'New answer above.');
  },
});
