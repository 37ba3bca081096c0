import { shortDate } from '../../base/core/dates.js';
import { sysText } from '../../base/core/system_words.js';
import { attempt } from '../../base/page/attempt.js';
import { copyText } from '../../base/page/clipboard.js';
import { el, type Drawn } from '../../base/page/draw.js';
import { press } from '../../base/page/kit/drawn.js';
import { fieldOf } from '../../base/page/kit/form.js';
import { news } from '../../base/page/kit/news.js';
import { card, steps } from '../../base/page/kit/places.js';
import type { OfferWithLink, Question } from '../core/channels.js';
import { startOffer } from './half_made.js';
import { recallMade, renewMade } from './make.js';
import { progress } from './orders.js';
import { orderRow } from './order_row.js';
import { back, count, own, ST, type Questions } from './state.js';

const SORRY = 'Something went wrong. Try again.';
const EXAMPLE = `Paste one order's personalization, e.g.
Name: Ava
Font: Friendly script
Base color: Navy`;

/** The tab for sellers who don't use the buyer link. */
export function etsyFields(): Drawn {
  const offer = ST.offers.find(({ id }) => id === ST.fOffer) ?? ST.offers[0];
  if (!offer)
    return el(
      'div.shelf',
      card(
        { title: "Use Etsy's own personalization fields" },
        el(
          'p',
          'No link needed: Pelmora writes the questions for your listing (text boxes and dropdowns, up to 5) and reads the answers from the order. First build an offer with the design and the choices you sell.',
        ),
        el('div.row', press('Build an offer', startOffer, 'primary')),
      ),
    );
  const design = ST.fDesign < offer.designs.length ? ST.fDesign : 0;
  const pick = (id: string, place: number) => {
    Object.assign(ST, { fOffer: id, fDesign: place, fRow: null });
    copyMessage = '';
    own.redraw();
  };
  const answer = questionsOf(offer, design);
  const choice = (
    label: string,
    value: string | number,
    names: [string | number, string][],
    change: (to: string) => void,
  ) =>
    fieldOf(
      label,
      el(
        'select',
        { value, onchange: ({ target }: Event) => change((target as HTMLSelectElement).value) },
        names.map(([id, name]) => el('option', { key: id, value: id }, name)),
      ),
    );
  return el(
    'div.shelf.stack.orders#etsyFields',
    card(
      {
        title: 'Questions for your Etsy listing',
        about:
          "For sellers who'd rather not use a link. Each listing gets the questions for one design. Buyers see no preview this way.",
      },
      el(
        'div.fields',
        choice(
          'Offer',
          offer.id,
          ST.offers.map((one) => [one.id, nameOf(one)]),
          (id) => pick(id, 0),
        ),
        choice(
          'Design',
          design,
          offer.designs.map(({ name }, i) => [i, name]),
          (place) => pick(offer.id, Number(place)),
        ),
      ),
    ),
    answer === null
      ? el('p.message.spinner', { role: 'status' }, 'Writing the questions…')
      : answer.ok
        ? [questions(answer), readOrder(offer, design)]
        : [
            news(answer.error ?? SORRY, 'bad'),
            el(
              'div',
              press('Try again', () => {
                ST.fRes = null;
                own.redraw();
              }),
            ),
          ],
  );
}

/**
 * The name of an offer in the list. It includes the date if another offer has the same title, as an edited copy does.
 */
function nameOf({ id, title, created }: OfferWithLink): string {
  const isOnly = ST.offers.every((one) => one.id === id || one.title !== title);
  return isOnly ? title : `${title} (${shortDate(created)})`;
}

function questionsOf(offer: OfferWithLink, design: number) {
  const key = `${offer.id}:${design}`;
  if (ST.fRes?.key === key) return ST.fRes.answer;
  if (requestedKey !== key) {
    requestedKey = key;
    void attempt(back.fields(offer.id, design)).then((answer) => {
      if (requestedKey !== key) return;
      requestedKey = '';
      ST.fRes = { key, answer };
      own.redraw();
    });
  }
  return null;
}
let requestedKey = '';

let copyMessage = '';
let copyFailed = false;

async function copy(text: string): Promise<void> {
  copyFailed = !(await copyText(text));
  copyMessage = copyFailed ? sysText`Couldn't copy. Select it and press Ctrl+C.` : 'Copied.';
  own.redraw();
}

function questions({ fields, extra, instructions }: Questions): Drawn {
  const about = (question: Question) =>
    question.type === 'text'
      ? `Text box · up to ${question.max} characters · ${question.required ? 'required' : 'optional'}`
      : `Dropdown · ${count(question.options.length, 'choice')}`;
  return card(
    { title: 'In the listing: Personalization → add these questions' },
    steps(
      'Questions',
      fields.map((question) => ({
        label: question.label,
        about: [
          about(question),
          question.type === 'dropdown' && el('span.question-choices', question.options.join(' · ')),
        ],
        beside: el(
          'div.row',
          press('Copy question', () => copy(question.label), 'small'),
          question.type === 'dropdown' &&
            press('Copy choices', () => copy(question.options.join('\n')), 'small'),
        ),
      })),
      { down: true },
    ),
    extra.length > 0 &&
      el(
        'p.message.bad',
        `Etsy allows 5 questions, so these aren't asked: ${extra.map(({ label }) => label).join(', ')}. Orders get the first choice for them. Fix them in the offer or make a separate listing.`,
      ),
    el(
      'details.fold',
      el('summary', 'Only one personalization box on your listing? Use these instructions'),
      el(
        'div.copy-box',
        el('p', instructions),
        press('Copy instructions', () => copy(instructions), 'small'),
      ),
    ),
    news(copyMessage, copyFailed ? 'bad' : 'good'),
  );
}

function readOrder({ id }: OfferWithLink, design: number): Drawn {
  const { fRow, fText } = ST;
  const isRead = fRow?.ok === true && ST.fRead === fText;
  const read = async () => {
    // Keeps this offer selected. Otherwise the list would switch to a newer offer, and the next order's answers could
    // be read for the wrong one.
    ST.fOffer = id;
    const [answer] = await Promise.all([attempt(back.parse(id, design, fText)), renewMade()]);
    ST.fRead = fText;
    ST.fRow = answer.ok ? answer.row : { ok: false, error: answer.error ?? SORRY };
    recallMade([ST.fRow]);
    own.redraw();
    setTimeout(() =>
      document.querySelector('#etsyFields > :last-child')?.scrollIntoView({ block: 'nearest' }),
    );
  };
  return [
    card(
      { title: 'Read an order' },
      el('textarea.input.codes', {
        rows: 5,
        spellcheck: false,
        placeholder: EXAMPLE,
        'aria-label': "One order's personalization",
        value: fText,
        oninput: ({ target }: Event) => {
          ST.fText = (target as HTMLTextAreaElement).value;
          own.redraw();
        },
      }),
      el('div.row', press('Read it', read, isRead ? '' : 'primary')),
      progress(),
      news(fRow && !fRow.ok && fRow.error, 'bad'),
    ),
    fRow?.ok && orderRow(fRow, 'read', isRead),
  ];
}
