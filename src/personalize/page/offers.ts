import { fullDay } from '../../base/core/dates.js';
import { sysText } from '../../base/core/system_words.js';
import { sharpQr } from '../../base/page/kit/sharp_qr.js';
import { attempt } from '../../base/page/attempt.js';
import { copyText } from '../../base/page/clipboard.js';
import { el, type Drawn } from '../../base/page/draw.js';
import { sideList } from '../../base/page/kit/choose.js';
import { press } from '../../base/page/kit/drawn.js';
import { news } from '../../base/page/kit/news.js';
import { card, steps } from '../../base/page/kit/places.js';
import { colorsOf, defaultChoice } from '../core/buyer_code.js';
import type { OfferWithLink } from '../core/channels.js';
import { copyOf, samplesOf } from '../core/draft.js';
import type { SavedDesign } from '../core/offer.js';
import { fromHash, unpackOffer, type PageOffer } from '../core/offer_link.js';
import { shownOn, unwritten } from '../core/words.js';
import { builder } from './builder.js';
import { showOffer, startOffer } from './half_made.js';
import { piecePicture } from './preview.js';
import { back, count, own, refresh, ST } from './state.js';

export function myOffers(): Drawn {
  const items = ST.offers.map((offer) => ({
    id: offer.id,
    label: offer.title,
    about:
      offer.lost.length > 0
        ? 'Not all can be made'
        : `${count(offer.designs.length, 'design')} · ${fullDay(offer.created)}`,
    picture: el('span.offer-picture', picture(offer, 0)),
  }));
  const shown = ST.offers.find(({ id }) => id === ST.sel);
  return el(
    'div.beside-list',
    el(
      'div.list-side',
      press('+ New offer', () => startOffer(), '', { 'data-id': 'new-offer' }),
      items.length > 0
        ? sideList('Your offers', items, ST.draft ? null : ST.sel, showOffer)
        : el('p.hint', 'Your offers show up here.'),
    ),
    ST.draft ? builder(ST.draft) : shown ? detail(shown) : introduction(),
  );
}

const STEPS = [
  {
    label: 'Build an offer',
    about:
      'Pick up to 16 designs (name keychains, signs, mugs...) and choose what buyers may change: their text, the font, colors and size.',
  },
  {
    label: 'Put the link in your Etsy listing',
    about:
      "Buyers open it, see a preview of their piece and copy a short code into Etsy's Personalization box. No prices or checkout on that page: they order on Etsy as usual.",
  },
  {
    label: 'Paste the codes here',
    about:
      'Paste one code or a whole batch of order emails. Pelmora checks every code against your offer and makes the print files.',
  },
];

function introduction(): Drawn {
  return el(
    'div.shelf.sell-intro',
    { key: 'intro' },
    el('h2', 'Personalized orders without retyping a thing'),
    steps('How it works', STEPS, { down: true }),
    el(
      'div.row',
      press('Build my first offer', startOffer, 'primary big'),
      press(
        "Rather use Etsy's own fields?",
        () => {
          ST.tab = 'fields';
          own.redraw();
        },
        'quiet',
      ),
    ),
    el(
      'p.hint',
      "Free. The buyer page runs in the buyer's browser: their choices aren't sent to us or anyone else.",
    ),
  );
}

/** The decoded offers by their link. A saved offer never changes, so each link is decoded only once. */
const pages = new Map<string, PageOffer | null>();

function pageOf({ link }: OfferWithLink): PageOffer | null {
  if (!pages.has(link)) {
    const read = unpackOffer(fromHash(link));
    pages.set(link, read.ok ? read.offer : null);
  }
  return pages.get(link)!;
}

/** A design as a buyer first sees it. */
function picture(offer: OfferWithLink, place: number): Drawn {
  const page = pageOf(offer);
  const design = page?.designs[place];
  if (!page || !design) return null;
  const texts = samplesOf(design.texts).map((text, i) => (i === 0 ? text : ''));
  const colors = colorsOf(page, defaultChoice(page, place));
  return piecePicture(
    {
      shape: design.shape,
      ...shownOn(offer.designs[place]!, texts),
      font: design.fonts[0] ?? 'montserrat',
      colors,
    },
    `${design.name}, as buyers first see it`,
  );
}

/** The message below the buyer link, e.g. "Link copied.", and the id of the offer that it belongs to. */
let message: { words: string; bad?: boolean } = { words: '' };
let messageOffer = '';

function tell(words: string, bad = false): void {
  message = { words, bad };
  own.redraw();
}

async function copy(text: string, words: string): Promise<void> {
  const copied = await copyText(text);
  tell(copied ? words : sysText`Couldn't copy. Select it and press Ctrl+C.`, !copied);
}

function detail(offer: OfferWithLink): Drawn {
  const { id, title, created, designs, palette, link, lost } = offer;
  if (messageOffer !== id) message = { words: '' };
  messageOffer = id;
  const made = `made ${fullDay(created)}`;
  return el(
    'div.shelf.stack.offer',
    { key: id },
    el(
      'div.card-head',
      el(
        'div.grow',
        el('h2', title),
        el('p.hint', [count(designs.length, 'design'), made, count(palette.length, 'color')].join(' · ')),
      ),
      press('Make orders', () => {
        ST.tab = 'orders';
        own.redraw();
      }),
      press('Edit as a new copy', () => {
        ST.draft = copyOf(offer, ST.sources!);
        own.redraw();
      }),
      press('Delete', () => remove(offer), 'quiet remove'),
    ),
    lost.map((words, i) => el('p.notice', { key: `lost${i}` }, words)),
    linkCard(offer),
    el(
      'div.offer-below',
      card(
        { title: 'Put it in your Etsy listing' },
        steps(
          'What to paste',
          [
            {
              label: "Listing description: paste this (Etsy links can't be clicked, so buyers copy it):",
              about: copyBox(
                'Description text',
                `Personalize it: copy this link into your browser, design your piece and copy your code:\n${link}\nThen paste the code in the Personalization box below and order as usual.`,
                'Description text copied.',
              ),
            },
            {
              label:
                'Personalization: turn it on, set the character limit to 100, and paste these instructions:',
              about: copyBox(
                'Personalization instructions',
                'Paste the code from the personalization page here (it starts with QX1-). The link is in the description.',
                'Instructions copied.',
              ),
            },
            { label: 'Optional: add the QR picture as one of the listing photos.' },
          ],
          { down: true },
        ),
      ),
      card(
        { title: 'Designs in this offer' },
        el(
          'div.cards.offer-designs',
          designs.map((design, i) =>
            el(
              'figure',
              { key: i },
              picture(offer, i),
              el('figcaption', el('b', design.name), el('span.hint', choicesOf(design))),
            ),
          ),
        ),
      ),
    ),
  );
}

function copyBox(title: string, text: string, words: string): Drawn {
  return el(
    'div.copy-box',
    el(
      'div.row',
      el('b.grow', title),
      press('Copy', () => copy(text, words), 'small'),
    ),
    el('p', text),
  );
}

function choicesOf(design: SavedDesign): string {
  const { texts, font, colors, size, selects, checks } = design;
  const choices = [
    texts.length > 0 && count(texts.length, 'text box').replace(/xs$/, 'xes'),
    font && font.ids.length > 1 && count(font.ids.length, 'font'),
    ...colors.map(({ label, opts }) => `${label}: ${count(opts.length, 'color')}`),
    size && count(size.values.length, 'size'),
    ...selects.map(({ label }) => label),
    ...checks.map(({ label }) => label),
  ].filter(Boolean);
  const src = ST.sources?.find(({ key }) => key === design.source);
  return [choices.join(' · ') || 'No choices', src && unwritten(src, design)].filter(Boolean).join('. ');
}

type Qr = { png: string } | { tooBig: string } | null;
const pictures = new Map<string, Qr>();

function qrOf(id: string): Qr {
  if (!pictures.has(id)) {
    pictures.set(id, null);
    void attempt(back.qr(id)).then((answer) => {
      if (answer.ok && /^data:image\/png;base64,[A-Za-z0-9+/=]+$/.test(answer.png))
        pictures.set(id, { png: answer.png });
      else if (!answer.ok && answer.tooBig) pictures.set(id, { tooBig: answer.error ?? '' });
      // After any other error, the next redraw tries again.
      else return void pictures.delete(id);
      own.redraw();
    });
  }
  return pictures.get(id)!;
}

function linkCard({ id, link }: OfferWithLink): Drawn {
  const qr = qrOf(id);
  const tooBig = qr !== null && 'tooBig' in qr;
  const saveQr = async () => {
    const answer = await attempt(back.saveqr(id));
    if (answer.ok) tell(`QR picture saved: ${answer.path}`);
    else if (!answer.canceled) tell(answer.error ?? "Couldn't save it.", true);
  };
  return el(
    'section.card.warn.offer-link',
    el(
      'div.stack.grow',
      el('h3', 'Your buyer link'),
      el('input.input', {
        readonly: true,
        value: link,
        'aria-label': 'Buyer link',
        onfocus: ({ target }: Event) => (target as HTMLInputElement).select(),
      }),
      el(
        'div.row',
        press('Copy link', () => copy(link, 'Link copied.'), 'primary'),
        press('Open the buyer page', () => void plm.app.open(link)),
        !tooBig && press('Save QR picture', saveQr),
      ),
      news(message.words, message.bad ? 'bad' : 'good'),
      el(
        'p.hint',
        "Everything after the # stays in the buyer's browser. Editing an offer makes a new copy with a new link; codes from the old link keep working while the old offer is saved here.",
      ),
    ),
    el(
      'div.offer-qr',
      tooBig
        ? el('p.notice', qr.tooBig)
        : [
            el(
              'span.qr',
              qr && el('img', { src: qr.png, alt: 'QR code of the buyer link', onload: sharpQr }),
            ),
            el('small.hint', 'Add it as a listing photo: buyers scan it with their phone.'),
          ],
    ),
  );
}

async function remove({ id, title }: OfferWithLink): Promise<void> {
  const sure = await own.office.confirm({
    title: `Delete "${title}"?`,
    text: "Codes from its link can't be read after this. Delete it only when no orders are waiting.",
    yes: 'Delete',
    danger: true,
  });
  if (!sure) return;
  const answer = await attempt(back.remove(id));
  if (!answer.ok) return tell(answer.error ?? 'Something went wrong. Try again.', true);
  ST.sel = null;
  await refresh();
  own.redraw();
}
