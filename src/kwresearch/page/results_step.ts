import { el, markup, type Drawn } from '../../base/page/draw.js';
import { shortDate } from '../../base/core/dates.js';
import { uid } from '../../base/core/uid.js';
import { press } from '../../base/page/kit/drawn.js';
import { card } from '../../base/page/kit/places.js';
import { mdHtml } from '../../office/core/md.js';
import { neighbours } from '../../office/page/api.js';
import { ABOUT_A_CENT, LOOKUP_USD } from '../../research/core/price.js';
import { FEW, per100Text, rank, rule, type RankedPhrase } from '../core/kwrules.js';
import { countsOf } from '../core/table.js';
import { researcher } from './agents.js';
import { foundBefore, isAboutPrices } from './found_markets.js';
import { levelTag } from './level.js';
import { checkMarket } from './listing_job.js';
import { keyNow, own, ST, type MarketCheck } from './state.js';

const SORRY = "I couldn't look this up right now.";

export const ranking = (): RankedPhrase[] => rank(ST.rows.map(countsOf));

/** Shows the ranked phrases, and beside them what the web says about prices and buyers. */
export function resultsStep(): Drawn {
  return el('div.kw-results', phrases(), el('div', { role: 'status' }, market()));
}

function phrases(): Drawn {
  const { name, insights } = rule(ST.place);
  const ranked = ranking();
  const rated = ranked.some(({ per100 }) => per100 !== null);
  const about = rated
    ? `Ranked by ${insights ? '' : "Etsy's "}searches per competing listing: more searches for each listing means buyers are more likely to find yours.`
    : !insights
      ? `${name} doesn't share search numbers like Etsy does, so your phrases are used in the order you typed them.`
      : "No Etsy numbers yet, so these aren't ranked. Go Back to add them, or carry on.";
  if (!ranked.length)
    return card(
      { title: 'Best search phrases' },
      el('p', "No phrases. The listing is written from your product's name."),
    );
  const top = Math.max(1, ...ranked.filter(({ level }) => level !== 'few').map(({ per100 }) => per100 ?? 0));
  return card(
    { title: 'Best search phrases', about },
    el(
      'div.kw-table',
      el(
        'table.table',
        el(
          'thead',
          el(
            'tr',
            el('th', '#'),
            el('th', 'Search phrase'),
            rated && [
              el('th.num', 'Searches'),
              el('th.num', 'Listings'),
              el('th', { colspan: 2 }, 'Per 100 listings'),
            ],
          ),
        ),
        el(
          'tbody',
          ranked.map((row) => phrase(row, rated, top)),
        ),
      ),
    ),
    rated &&
      el(
        'p.hint',
        'Searches per 100 listings: ',
        [
          ['Strong', ' 20+ · '],
          ['Good', ' 5 to 20 · '],
          ['Fair', ' 1 to 5 · '],
          ['Crowded', ' under 1. '],
          ['Few searches', `: under ${FEW} searches a month, whatever the ratio.`],
        ].map(([level, means]) => [el('b', level!), means]),
      ),
  );
}

function phrase(row: RankedPhrase, rated: boolean, top: number): Drawn {
  const { per100, level, label } = row;
  const width =
    per100 === null || level === 'few' ? 0 : Math.min(100, Math.max(4, Math.round((per100 / top) * 100)));
  const count = (n: number | null) => n?.toLocaleString('en-US') ?? '-';
  return el(
    'tr',
    { key: row.keyword, class: `kw-${level}` },
    el('td', row.rank),
    el('td', row.keyword),
    rated && [
      el('td.num', count(row.searches)),
      el('td.num', count(row.listings)),
      el('td.kw-bar', { title: label }, el('i', { style: `width: ${width}%` })),
      el('td', levelTag(row, per100 === null ? label : `${per100Text(per100)} · ${label}`)),
    ],
  );
}

function market(): Drawn {
  const found = ST.market;
  const checked = found?.state === 'ok';
  return card(
    { title: 'Market and prices', beside: checked && el('span.tag.good', 'Checked online') },
    checked ? answers(found) : waiting(found),
  );
}

function waiting(found: Exclude<MarketCheck, { state: 'ok' }> | null): Drawn {
  if (found?.state === 'off')
    return [
      el(
        'p',
        "Live Research is off, so prices weren't checked online. You can still write the listing; it just won't include a price.",
      ),
      el(
        'div',
        press('Turn on Live Research', () => {
          own.close();
          void own.office.openSettings({ section: 'research' });
        }),
      ),
      el('p.hint', `Uses your own research key, ${ABOUT_A_CENT} per lookup.`),
    ];
  if (found?.state === 'error')
    return [
      el('p.message.bad', found.error),
      el('p.hint', 'You can still write the listing without a price.'),
      el(
        'div',
        press('Try again', () => void check(true)),
      ),
    ];
  return el('p.spinner', 'Checking prices and what buyers look for on the web…');
}

function answers(found: Extract<MarketCheck, { state: 'ok' }>): Drawn {
  const { name } = rule(ST.place);
  return [
    !hasPrices(found) && el('p.message.warn', 'No prices were found this time. You can look again.'),
    found.answers.map(({ question, text }, i) =>
      el(
        'div',
        { key: i },
        el('h4', isAboutPrices(ST, question) ? 'Prices (estimates)' : 'What buyers look for'),
        markup(mdHtml(text.slice(0, 3000)), 'div.md'),
      ),
    ),
    markup(neighbours.research?.listHtml(found)),
    el(
      'div.row',
      found.at && el('span.hint', `Looked up ${shortDate(found.at)}`),
      press('Look again', () => void check(true), 'small'),
    ),
    el(
      'p.hint',
      `Prices are estimates from websites, not ${name}'s own numbers. Sales of single listings aren't shown: they can't be known without ${name}'s data.`,
    ),
  ];
}

/**
 * Looks up prices once for each product and marketplace. If Live Research was off or failed, the next call tries
 * again.
 */
export async function check(again = false): Promise<void> {
  if (ST.busy) return;
  const key = keyNow();
  const before = ST.marketKey === key && ST.market?.state === 'ok' ? ST.market : null;
  if (!again && before) return;
  const jobId = uid(16);
  // This has to happen before the first `await`, so that nothing else can start meanwhile.
  Object.assign(ST, { busy: 'market', jobId, market: { state: 'busy' }, marketKey: key });
  own.redraw();
  let found: MarketCheck;
  try {
    found = await look(jobId, again);
  } catch (error) {
    reportError(error);
    found = { state: 'error', error: SORRY };
  }
  ST.busy = '';
  const isNew = !before || hasPrices(found) || !hasPrices(before);
  ST.market = isNew ? found : before;
  own.redraw();
  if (isNew) return;
  const why = found.state === 'error' ? found.error : 'No prices were found this time.';
  own.say(`${why} The earlier prices stay.`, 'bad');
}

const hasPrices = (market: MarketCheck): boolean =>
  market.state === 'ok' && market.answers.some(({ question }) => isAboutPrices(ST, question));

async function look(jobId: string, again: boolean): Promise<MarketCheck> {
  const { office } = own;
  const { product, place } = ST;
  const known = again ? undefined : foundBefore({ product, place });
  if (known) return { state: 'ok', ...known };
  await neighbours.research?.refresh();
  if (!neighbours.research?.available()) return { state: 'off' };
  const agent = researcher(office);
  if (!agent) return { state: 'error', error: 'No agent can look this up right now.' };
  const over = office.overBudget(agent, LOOKUP_USD);
  if (over) return { state: 'error', error: over };
  const done = office.atWork({
    id: jobId,
    by: agent,
    state: 'Checking prices',
    task: () => product,
    stop: () => own.stop(),
  });
  const found = await checkMarket(office, agent, { jobId, product, place }, again).finally(done);
  ST.spent += found.cost;
  void neighbours.research.refresh();
  if (found.ok) {
    const { brief, sources, answers, at } = found;
    return { state: 'ok', brief, sources, answers, at };
  }
  if (found.reason === 'off') return { state: 'off' };
  return { state: 'error', error: found.stopped ? 'Stopped.' : found.error || SORRY };
}
