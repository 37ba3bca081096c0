import { longDate } from '../../base/core/dates.js';
import { uid } from '../../base/core/uid.js';
import { copyText } from '../../base/page/clipboard.js';
import { el, markup, type Drawn } from '../../base/page/draw.js';
import { press } from '../../base/page/kit/drawn.js';
import { newItem } from '../../office/core/deliver.js';
import { leastCost } from '../../office/core/typical_cost.js';
import { neighbours } from '../../office/page/api.js';
import { jobKey } from '../../bizmgr/core/plan.js';
import { logDone, settingsOf } from '../../bizmgr/core/settings.js';
import {
  checkTag,
  checkTitle,
  len,
  listingText,
  priceRange,
  rule,
  type Listing,
  type PriceEstimate,
} from '../core/kwrules.js';
import { writer } from './agents.js';
import { writeListing } from './listing_job.js';
import { ranking } from './results_step.js';
import { own, ST } from './state.js';

const COPIED_MS = 1600;

const tag = { text: '', said: '', bad: false };
/** By part of the listing: the text that its Copy button shows for a moment after a click. */
const copied: Record<string, string> = {};
let writing = '';

export function listingStep(): Drawn {
  const { listing } = ST;
  if (ST.busy === 'write') return el('p.spinner', writing);
  if (!listing)
    return el(
      'div.notice.bad',
      el('b', "Your listing isn't written yet"),
      el('p', ST.failed),
      el('p.hint', 'Click "Write my listing" to try again. Your phrases and the market check are kept.'),
    );
  return el('div.kw-listing', texts(listing), aside(listing));
}

function texts(listing: Listing): Drawn {
  const r = rule(ST.place);
  const title = checkTitle(listing.title, r.id);
  const length = len(listing.description.trim());
  const short = length < r.descMin;
  const set = (field: 'title' | 'description') => (event: Event) => {
    listing[field] = (event.target as HTMLTextAreaElement).value;
    own.redraw();
  };
  return el(
    'div.stack',
    ST.failed && el('p.notice.bad', `${ST.failed} The earlier listing stays.`),
    ST.fixes.length > 0 &&
      el(
        'ul.kw-fixes.hint',
        ST.fixes.map((fix) => el('li', fix)),
      ),
    part({
      name: 'Title',
      count: `${title.n} / ${title.max}${title.text ? ` · ${title.text}` : ''}`,
      look: !title.ok ? 'bad' : title.tip ? 'warn' : 'good',
      copy: () => listing.title.trim(),
      content: el('textarea.input', {
        rows: 2,
        maxlength: 400,
        'aria-label': 'Title',
        value: listing.title,
        oninput: set('title'),
      }),
    }),
    r.tags > 0 && tags(listing),
    part({
      name: 'Description',
      count: `${length} characters${short ? ` · needs more than ${r.descMin - 1}` : ''}`,
      look: short ? 'bad' : 'good',
      copy: () => listing.description.trim(),
      content: el('textarea.input', {
        rows: 9,
        maxlength: 6000,
        'aria-label': 'Description',
        value: listing.description,
        oninput: set('description'),
      }),
    }),
  );
}

function part(of: {
  name: string;
  count: string;
  look: 'good' | 'warn' | 'bad';
  copy: () => string;
  title?: string;
  content: Drawn;
}): Drawn {
  const { name, count, look, copy, title, content } = of;
  return el(
    'section.kw-part',
    { key: name },
    el(
      'div.row',
      el('h4.grow', name),
      el('span.message.num', { class: look }, count),
      press(copied[name] ?? 'Copy', () => void copyPart(name, copy()), 'small', {
        title,
        'aria-label': `${copied[name] ?? 'Copy'} ${name.toLowerCase()}`,
      }),
    ),
    content,
  );
}

async function copyPart(name: string, text: string): Promise<void> {
  copied[name] = (await copyText(text)) ? 'Copied' : 'Select and copy';
  own.redraw();
  setTimeout(() => {
    delete copied[name];
    own.redraw();
  }, COPIED_MS);
}

function tags(listing: Listing): Drawn {
  const r = rule(ST.place);
  const full = listing.tags.length >= r.tags;
  return part({
    name: 'Tags',
    count: `${listing.tags.length} of ${r.tags} tags`,
    look: listing.tags.length === r.tags ? 'good' : 'warn',
    title: "Copies the tags with commas between them, the way Etsy's tag box takes them",
    copy: () => listing.tags.join(', '),
    content: [
      el(
        'ul.kw-tags',
        listing.tags.map((one) =>
          el(
            'li.chip',
            { key: one },
            one,
            el('small', `${len(one)}/${r.tagMax}`),
            press(
              '×',
              () => {
                listing.tags = listing.tags.filter((other) => other !== one);
                own.redraw();
                tagBox()?.focus();
              },
              'quiet sign small',
              { title: 'Remove', 'aria-label': `Remove tag ${one}` },
            ),
          ),
        ),
      ),
      el(
        'div.row',
        el('input.input.grow#kwTag', {
          maxlength: 40,
          disabled: full,
          'aria-label': 'Add a tag',
          placeholder: full
            ? `All ${r.tags} tags used. Remove one to add another.`
            : `Add a tag (up to ${r.tagMax} characters)`,
          value: tag.text,
          oninput(event: Event) {
            tag.text = (event.target as HTMLInputElement).value;
            const check = checkTag(tag.text, r.id);
            const fine = `${check.n} of ${r.tagMax} characters`;
            sayTag(tag.text.trim() ? (check.ok ? fine : check.text) : '', !check.ok);
          },
          onkeydown(event: KeyboardEvent) {
            if (event.key !== 'Enter' && event.key !== ',') return;
            event.preventDefault();
            addTag(listing);
          },
        }),
        press('Add tag', () => addTag(listing), '', { disabled: full }),
      ),
      el('p.message', { role: 'status', class: tag.bad ? 'bad' : '' }, tag.said),
    ],
  });
}

const tagBox = () => document.getElementById('kwTag');

function sayTag(said: string, bad = false): void {
  Object.assign(tag, { said, bad });
  own.redraw();
}

function addTag(listing: Listing): void {
  const r = rule(ST.place);
  const check = checkTag(tag.text, r.id);
  if (!check.ok) return sayTag(check.text, true);
  if (listing.tags.includes(check.tag)) return sayTag('You already have that tag.', true);
  if (listing.tags.length >= r.tags)
    return sayTag(`${r.name} allows ${r.tags} tags. Remove one first.`, true);
  listing.tags.push(check.tag);
  tag.text = '';
  sayTag(check.changed ? `Added as "${check.tag}". ${check.text}` : '');
  tagBox()?.focus();
}

/** Shows what isn't copied into the marketplace: the price estimate, tips and sources. */
function aside(listing: Listing): Drawn {
  const checked = ST.market?.state === 'ok' ? ST.market : null;
  return el(
    'div.stack',
    listing.price ? price(listing.price, checked?.at) : noPrice(checked !== null),
    listing.tips.length > 0 &&
      el(
        'div',
        el('h4', 'Tips'),
        el(
          'ul.kw-tips',
          listing.tips.map((tip) => el('li', tip)),
        ),
      ),
    checked && markup(neighbours.research?.listHtml(checked)),
    el(
      'p.hint',
      'Saved in your Inbox too. Check every detail (size, material, colors, shipping time) before you publish.',
    ),
  );
}

function price(estimate: PriceEstimate, at?: number): Drawn {
  const { basis } = estimate;
  const why = basis && `${basis}${/[.!?]$/.test(basis) ? '' : '.'} `;
  return el(
    'div.card.warn',
    el('span.tag', 'Estimate'),
    el('h3', `Price estimate: ${priceRange(estimate)}`),
    el(
      'p.hint',
      `${why}From the web research below${at ? ` (${longDate(at)})` : ''}, not from ${rule(ST.place).name}'s own data. Set your price from your costs first (material, print time, packaging, fees).`,
    ),
  );
}

function noPrice(checked: boolean): Drawn {
  const why = checked
    ? 'The web research had no clear prices for this item.'
    : "Prices weren't checked online.";
  return el(
    'div.card',
    el('h3', 'No price estimate'),
    el('p.hint', `${why} Set your price from your costs (material, print time, packaging, fees).`),
  );
}

export async function write(): Promise<void> {
  if (ST.busy) return;
  const { office } = own;
  const agent = writer(office);
  const provider = agent && office.provOf(agent);
  const problem = !provider
    ? 'No agent can write the listing right now.'
    : office.overBudget(agent, leastCost(office.S.settings, false, provider)) ||
      (office.KS[provider] ? '' : 'Add an AI key in Settings first.');
  // The earlier listing is kept until there is a new one, because the owner may have edited it.
  ST.failed = problem;
  own.say();
  if (!agent || problem) return own.redraw();

  const jobId = uid(16);
  writing = `${office.S.team[agent]?.name || 'Your listing writer'} is writing your listing…`;
  Object.assign(ST, { busy: 'write', jobId });
  own.redraw();
  const { place, product } = ST;
  const market = ST.market?.state === 'ok' ? ST.market : null;
  const notes = market?.brief ?? '';
  const done = office.atWork({
    id: jobId,
    by: agent,
    state: 'Writing',
    task: () => `${rule(place).name} listing: ${product}`,
    stop: () => own.stop(),
  });
  try {
    const written = await writeListing(office, agent, { jobId, place, product, ranked: ranking(), notes });
    ST.spent += written.cost;
    if (!written.ok) {
      ST.failed = written.error || 'Stopped.';
      return;
    }
    const { listing, fixes, inTok, outTok } = written;
    const name = rule(place).name;
    const job = jobKey({ type: 'listing', product });
    // The Business Manager writes listings for Etsy only. After one for another marketplace, it should still suggest
    // its own.
    if (place === 'etsy')
      logDone(settingsOf(office.S), { title: `Listing: ${product}`, job, elsewhere: true });
    office.arrive(
      newItem(agent, { task: `${name} listing: ${product.slice(0, 200)}`, files: [] }, Date.now(), {
        text: listingText(listing, place, market?.at),
        inTok,
        outTok,
        cost: ST.spent,
        status: 'new',
        sources: notes ? market!.sources : [],
        checked: notes !== '',
        kindNote: 'listing',
      }),
    );
    Object.assign(ST, { listing, fixes, spent: 0 });
    own.say(`Your listing is ready. Edit anything you like, then copy each part into ${name}.`, 'good');
  } catch (error) {
    reportError(error);
    ST.failed = "The AI couldn't answer right now.";
  } finally {
    done();
    ST.busy = '';
    own.redraw();
  }
}
