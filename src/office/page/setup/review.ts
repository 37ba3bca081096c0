import { attempt } from '../../../base/page/attempt.js';
import { h } from '../../../base/page/dom.js';
import { button, field, say, tick } from '../../../base/page/kit/controls.js';
import { dialog } from '../../../base/page/kit/dialog.js';
import { onEscape } from '../../../base/page/kit/escape.js';
import { fieldInUse } from '../../../base/page/typed.js';
import { TEMPLATES, typeOf } from '../../core/templates/index.js';
import { office, provide } from '../actions.js';
import { topLayer } from '../../../base/page/kit/layers.js';
import { S, save } from '../state/office.js';
import { reviewDue } from './review_due.js';

let rating = 0;

const stars = [1, 2, 3, 4, 5].map((n) =>
  h(
    'button.star',
    {
      type: 'button',
      role: 'radio',
      'aria-label': n === 1 ? '1 star' : `${n} stars`,
      onclick: () => rate(n),
    },
    '★',
  ),
);
const words = h('textarea.input', { rows: 4, maxlength: 2000 });
const publish = h('input', { type: 'checkbox', onchange: () => showName() });
const firstName = h('input.input', { maxlength: 40 });
const nameRow = field('First name to show', firstName);
const line = h('p.message', { role: 'status' });
const later = onEscape(button('Not now', () => (box.hidden = true)));
later.id = 'rvLater';
const send = button('Send', () => sendReview(), 'primary');

const box = dialog({
  id: 'reviewBox',
  title: "How's it going with your team?",
  body: h(
    'div.stack',
    h('p.hint', 'Your feedback goes straight to the people who make Pelmora.'),
    h('div.stars', { role: 'radiogroup', 'aria-label': 'Rating', onkeydown: arrows }, stars),
    field("What's working, and what should be better?", words),
    tick(publish, "You may show this as a public review on Pelmora's website"),
    nameRow,
  ),
  foot: [line, later, send],
});

function rate(n: number): void {
  rating = n;
  stars.forEach((star, i) => {
    star.classList.toggle('lit', i < n);
    star.setAttribute('aria-checked', String(i === n - 1));
    star.tabIndex = i === Math.max(0, n - 1) ? 0 : -1;
  });
}

function arrows(event: KeyboardEvent): void {
  const step = { ArrowRight: 1, ArrowUp: 1, ArrowLeft: -1, ArrowDown: -1 }[event.key];
  if (!step) return;
  event.preventDefault();
  rate(Math.min(5, Math.max(1, rating + step)));
  stars[rating - 1]!.focus();
}

function showName(): void {
  nameRow.hidden = !publish.checked;
}

function checkReview(): void {
  if (!reviewDue(S, Date.now()) || topLayer() || fieldInUse()) return;
  S.review.asked += 1;
  S.review.at = Date.now();
  save();
  rate(0);
  words.value = '';
  firstName.value = '';
  publish.checked = false;
  showName();
  say(line);
  box.hidden = false;
}

async function sendReview(): Promise<void> {
  const name = firstName.value.trim();
  if (!rating) return say(line, 'Pick a star rating first.', 'bad');
  if (publish.checked && !name) return say(line, 'Add the first name to show, or untick the box.', 'bad');
  say(line, 'Sending…');
  send.disabled = true;
  const answer = await attempt(
    plm.app.feedback({
      rating,
      text: words.value.trim(),
      publish: publish.checked,
      name,
      biz: TEMPLATES[typeOf(S.settings.biz)].label,
    }),
    "Your feedback couldn't be sent. Try again.",
  );
  send.disabled = false;
  if (!answer.ok) return say(line, answer.error ?? '', 'bad');
  S.review.done = true;
  save();
  box.hidden = true;
  office.note('Thank you! Your feedback was sent.');
}

provide({ checkReview });
