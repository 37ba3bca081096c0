import { attempt } from '../../../base/page/attempt.js';
import './about.css';
import type { Used } from '../../../ai/core/channels.js';
import { PROVIDERS } from '../../../ai/core/providers.js';
import { TEXT_TASK } from '../../../ai/core/request.js';
import { fields, text } from '../../../base/core/read.js';
import { uid } from '../../../base/core/uid.js';
import { h } from '../../../base/page/dom.js';
import { keep, kept } from '../../../base/page/kept.js';
import { button, field, say } from '../../../base/page/kit/controls.js';
import { dialog } from '../../../base/page/kit/dialog.js';
import { typeOf } from '../../core/templates/index.js';
import { office, provide } from '../actions.js';
import { track } from '../frame/notices.js';
import { aboutSummary, nameBox } from '../settings/business_part.js';
import { refreshKeys } from '../state/keys.js';
import { cost, S, save } from '../state/office.js';
import { addToMonth, overBudget } from '../state/spend.js';
import { atWork, mayBill } from '../state/under_way.js';
import { EXAMPLES } from './examples.js';
import { ABOUT_FIELDS, type AboutField } from './fields.js';
import { addFile } from './from_file.js';

type Box = HTMLInputElement | HTMLTextAreaElement;

const boxes = Object.fromEntries(ABOUT_FIELDS.map((one) => [one.name, drawBox(one)])) as Record<
  AboutField['name'],
  Box
>;
const site = h('input#abSite', { type: 'text', inputmode: 'url', placeholder: 'brightline.example' });
const line = h('p.message', { role: 'status' });
const fillButton = button('Fill from website', () => fromSite());
const fileButton = button('Add from a file', () => fromFile(), 'small');
const leave = button('Cancel', stop);

const FULL = 'That box is full, so not all of it was added. Trim it to the parts your agents need.';

/** Business name found on the website. It is used only when the form is saved. */
let foundName = '';
let closed: (() => void) | null = null;

const layer = dialog({
  id: 'aboutBox',
  title: 'About your business',
  size: 'wide',
  body: h(
    'div.stack.about',
    h(
      'p.hint',
      'Your agents read this before every task, so drafts come out ready to send. Fill in what you can; you can ' +
        'change it any time in Settings.',
    ),
    h('div.notice', h('label.field', h('span', 'Fill it in from your website'), site), fillButton),
    ABOUT_FIELDS.map((one) => [
      field(one.name === 'facts' ? [one.label, h('span.hint', ' (optional)')] : one.label, boxes[one.name]),
      one.name === 'facts' && [
        h(
          'div.about-file',
          fileButton,
          h(
            'p.hint',
            'Text, CSV or Word files. For a PDF, copy its text and paste it here. Agents read this on every task, so ' +
              'longer text costs a little more per task.',
          ),
        ),
      ],
    ]),
  ),
  foot: [line, leave, h('button.btn.primary', { type: 'submit' }, 'Save')],
  onsubmit: store,
});
layer.addEventListener('input', keepWritten);
layer.addEventListener('input', ({ target }) => {
  // The browser silently cuts a pasted text that is too long, perhaps in the middle of a price.
  const { value, maxLength } = target as Box;
  if (value.length === maxLength) say(line, FULL, 'bad');
  else if (line.textContent === FULL) say(line);
});

function drawBox({ name, lines, most }: AboutField): Box {
  const props = { maxlength: most };
  return lines ? h(`textarea#ab-${name}`, { ...props, rows: lines }) : h(`input#ab-${name}`, props);
}

// In the website field, Enter reads the website. Otherwise it would save and close the form first.
site.addEventListener('keydown', (event) => {
  if (event.key !== 'Enter') return;
  event.preventDefault();
  fillButton.click();
});

/**
 * Browser storage key for input that isn't saved yet. Some owners write here for half an hour, and closing
 * Pelmora must not lose that.
 */
const UNSAVED_KEY = 'pelmora.about';

/**
 * Keeps the fields that differ from the saved office. The others are left out, because sync may change them
 * before the form is opened again.
 */
function keepWritten(): void {
  const written = ABOUT_FIELDS.filter(({ name }) => boxes[name].value !== (S.settings.biz[name] ?? ''));
  keep(UNSAVED_KEY, Object.fromEntries(written.map(({ name }) => [name, boxes[name].value])));
}

function bringSaved(): void {
  for (const { name } of ABOUT_FIELDS) {
    boxes[name].value = S.settings.biz[name] ?? '';
    boxes[name].classList.remove('filled');
  }
}

function bringWritten(): void {
  const written = fields(kept(UNSAVED_KEY));
  const unsaved = ABOUT_FIELDS.filter(({ name }) => name in written && written[name] !== boxes[name].value);
  for (const { name } of unsaved) boxes[name].value = text(written[name]);
  if (unsaved.length > 0) say(line, "Here is what you wrote last time. It isn't saved yet.");
}

function openAbout({ firstRun = false } = {}): Promise<void> {
  closed?.();
  foundName = '';
  const { biz } = S.settings;
  bringSaved();
  for (const { name } of ABOUT_FIELDS) boxes[name].placeholder = EXAMPLES[typeOf(biz)][name];
  site.value = biz.site ?? '';
  say(line);
  bringWritten();
  leave.textContent = firstRun ? 'Skip for now' : 'Cancel';
  layer.hidden = false;
  layer.querySelector('.modal-body')!.scrollTop = 0;
  boxes.about.focus({ preventScroll: true });
  return new Promise((resolve) => (closed = resolve));
}

/** Closes the form without saving. "Cancel" discards the input, and "Skip for now" keeps it for the next time. */
function stop(): void {
  if (leave.textContent === 'Cancel') keep(UNSAVED_KEY, null);
  close();
}

function close(): void {
  layer.hidden = true;
  closed?.();
  closed = null;
}

function store(): void {
  const { biz } = S.settings;
  for (const { name } of ABOUT_FIELDS) biz[name] = boxes[name].value.trim();
  biz.site = site.value.trim();
  if (foundName && !biz.name) biz.name = foundName;
  save();
  keep(UNSAVED_KEY, null);
  aboutSummary();
  close();
  track('about');
  office.note('Saved. Your agents will use this on every task.');
}

async function fromFile(): Promise<void> {
  const answer = await attempt(plm.app.readTextFile(), "That file couldn't be read. Try again.");
  if (!answer.ok) {
    if (answer.error) say(line, answer.error, 'bad');
    return;
  }
  const { name } = answer;
  const most = ABOUT_FIELDS.find((one) => one.name === 'facts')!.most;
  // The old text isn't removed here, because nothing marks where it ends and the owner's notes begin.
  const isThere = boxes.facts.value.includes(`From ${name}:\n`);
  const added = addFile(boxes.facts.value, name, answer.text, most);
  if (added.cut && isThere)
    return say(line, `There's no room for ${name} twice. Delete its old text, then add it again.`, 'bad');
  boxes.facts.value = added.text;
  boxes.facts.scrollTop = boxes.facts.scrollHeight;
  keepWritten();
  if (added.cut)
    say(
      line,
      `${name} was longer than the space here, so only the start was added. Trim it to the parts your agents need.`,
      'bad',
    );
  else if (isThere) say(line, `${name} is in that box twice now. Delete the old one, then Save.`, 'bad');
  else say(line, `Added ${name}. Check it, then Save.`);
  track('knowledge');
}

async function fromSite(): Promise<void> {
  fillButton.disabled = true;
  try {
    await readSite();
  } finally {
    fillButton.disabled = false;
  }
}

async function readSite(): Promise<void> {
  const url = site.value.trim();
  if (!url) return say(line, 'Type your website address first.', 'bad');
  const { settings } = S;
  const keys = await refreshKeys();
  const provider = [settings.provider, ...PROVIDERS].find((id) => keys[id]);
  if (!provider) return say(line, 'Add an AI key in Settings first.', 'bad');
  const price = cost(TEXT_TASK.inTok, TEXT_TASK.outTok, 0, provider);
  const limit = overBudget('', price);
  if (limit) return say(line, limit, 'bad');

  say(line, 'Reading your website…');
  const releaseBudget = mayBill('', price);
  const endWork = atWork({
    id: uid(),
    by: 'About your business',
    state: 'Reading',
    task: () => `Your website: ${url}`,
  });
  const answer = await attempt(
    plm.app.fromSite(url, provider, settings.model[provider] ?? ''),
    "That website couldn't be read. Try again.",
  );
  // Count the cost even if the answer was unusable.
  const { inTok = 0, outTok = 0, model } = answer as Partial<Used>;
  if (inTok || outTok) addToMonth({ cost: cost(inTok, outTok, 0, provider, model), inTok, outTok });
  releaseBudget();
  endWork();
  const isClosed = layer.hidden;
  if (!answer.ok) {
    if (isClosed) office.note(answer.error ?? '', true);
    return say(line, answer.error ?? '', 'bad');
  }
  // If the form was closed meanwhile, keep what was found for the next time it opens, because it is already
  // paid for.
  if (isClosed) bringSaved();
  const filled = fillEmpty(answer.fields);
  keepWritten();
  if (isClosed) {
    if (filled.length)
      office.note('Your website was read. Open "About your business" in Settings to check what it says.');
    return;
  }
  filled[0]?.scrollIntoView({ block: 'nearest' });
  keepName(answer.fields.name);
  say(
    line,
    filled.length
      ? `Filled in ${filled.length} ${filled.length === 1 ? 'field' : 'fields'} from your website. Check them and fix anything that's wrong, then Save.`
      : "Your website didn't add anything new. Fields you'd already filled in were left as they are.",
  );
}

/**
 * Fills in the empty fields and never replaces the owner's text. Returns the filled boxes, which are
 * highlighted so that the owner checks them.
 */
function fillEmpty(fields: Record<string, string>): Box[] {
  const filled: Box[] = [];
  for (const { name, most, lines } of ABOUT_FIELDS) {
    const found = (fields[name] ?? '').trim();
    if (!found || boxes[name].value.trim()) continue;
    // A one-line field drops line breaks, which would join the words around them.
    boxes[name].value = (lines ? found : found.replace(/\s*\n\s*/g, '; ')).slice(0, most);
    boxes[name].classList.add('filled');
    filled.push(boxes[name]);
  }
  return filled;
}

function keepName(name?: string): void {
  if (!name || S.settings.biz.name) return;
  foundName = name.slice(0, 80);
  const inSettings = !document.querySelector<HTMLElement>('#settings')!.hidden;
  if (inSettings && !nameBox.value.trim()) nameBox.value = foundName;
}

provide({ openAbout });
