import { fill, h } from '../../base/page/dom.js';
import { button, say } from '../../base/page/kit/controls.js';
import { dialog } from '../../base/page/kit/dialog.js';
import { onEscape } from '../../base/page/kit/escape.js';
import { uid } from '../../base/core/uid.js';
import { neighbours } from '../../office/page/api.js';
import type { FoundModel } from '../core/models.js';
import { ABOUT_A_CENT, LOOKUP_USD } from '../core/price.js';
import { printHelper } from '../core/print_help.js';
import { backEnd, type Live } from './live.js';
import { linkButton } from './sources.js';

/** Creates the Find me a model dialog. Returns the function that opens it. */
export function findModelBox(live: Live): (words?: unknown) => void {
  const { office } = live;
  const words = h('input.input', {
    type: 'search',
    maxlength: 120,
    placeholder: 'What would you like to print? Like "phone stand"',
    'aria-label': 'What would you like to print?',
  });
  const search = h('button.btn.primary', { type: 'submit' }, 'Find me a model');
  const offNotice = h(
    'div.notice.stack',
    { hidden: true },
    h(
      'p',
      `Finding models uses Live Research, which is off. Turn it on in Settings with your own research key (${ABOUT_A_CENT} per search).`,
    ),
    h(
      'div.row',
      button('Open Live Research settings', () => {
        box.hidden = true;
        void office.openSettings({ section: 'research' });
      }),
    ),
  );
  const line = h('p.message', { role: 'status' });
  const grid = h('ul.rs-models');
  const openDownloaded = button('I downloaded it - open it', () => {
    box.hidden = true;
    void neighbours.workshop?.openOwn?.({ from: 'downloads' });
  });
  openDownloaded.title = 'Opens your Downloads folder to pick the file';
  const close = onEscape(button('Close', () => (box.hidden = true)));
  close.id = 'fmClose';
  let searching = false;

  const box = dialog({
    id: 'fmBox',
    title: 'Find me a model',
    size: 'wide',
    body: h(
      'div.stack',
      h(
        'p.hint',
        'Searches free model sites (Printables, Thingiverse, MakerWorld, Thangs). Pelmora never downloads anything: open the page, download the file there, then open it here.',
      ),
      h('div.rs-find', words, search),
      offNotice,
      line,
      grid,
    ),
    foot: [
      h('p.hint.grow', "License notes come from each site's own words. The model's page has the final say."),
      close,
      openDownloaded,
    ],
    onsubmit: () => void find(),
  });

  function ready(): void {
    offNotice.hidden = live.available;
    search.disabled = searching || !live.available;
    search.ariaBusy = searching ? 'true' : null;
  }

  function show(items: FoundModel[]): void {
    fill(grid, items.map(card));
    // With results in the list, the next step is to open a downloaded file, so that button stands out instead.
    openDownloaded.classList.toggle('primary', items.length > 0);
    search.classList.toggle('primary', items.length === 0);
  }

  /** Shows the result of a search. If the owner has closed the dialog, it appears as a notification. */
  function tell(words = '', bad = false): void {
    say(line, words, bad ? 'bad' : '');
    if (box.hidden) office.note(`Find me a model: ${words}`, bad);
  }

  async function find(): Promise<void> {
    if (searching) return;
    const query = words.value.trim();
    if (query.length < 2) {
      say(line, 'Type what you\'d like to print, like "phone stand" or "dragon".', 'bad');
      words.focus();
      return;
    }
    const payer = printHelper(office.S.team, office.IDS);
    const problemWithBudget = payer ? office.overBudget(payer, LOOKUP_USD) : '';
    if (problemWithBudget) {
      say(line, problemWithBudget, 'bad');
      return;
    }
    searching = true;
    say(line, 'Searching free model sites…');
    show([]);
    ready();
    const done = office.atWork({
      id: uid(),
      by: payer ?? '',
      state: 'Searching',
      task: () => `Find me a model: ${query}`,
    });
    const answer = await live.pays(async () => {
      const found = await backEnd.models({ query, ...live.spending(payer) });
      return { ...found, lookups: found.ok ? 1 : 0 };
    }, payer);
    done();
    searching = false;
    void live.refresh().then(ready);
    ready();
    if (!answer.ok) {
      tell(answer.error, true);
      if (answer.reason === 'off') offNotice.hidden = false;
      return;
    }
    show(answer.items);
    const { length } = answer.items;
    tell(
      length
        ? `${length} ${length === 1 ? 'model' : 'models'} found. ${openDownloaded.hidden ? 'Open a page and download the file there.' : 'Open a page, download the file there, then click "I downloaded it - open it".'}`
        : "No free models found for that. Try other words, like the object's name in English.",
    );
  }

  return (given) => {
    if (!searching) say(line);
    openDownloaded.hidden = !neighbours.workshop?.openOwn;
    if (typeof given === 'string' && given) words.value = given.slice(0, 120);
    box.hidden = false;
    void live.refresh().then(ready);
    setTimeout(() => words.focus(), 30);
  };
}

function card({ site, domain, url, title, snippet, licence, licenceNote, sell }: FoundModel): HTMLElement {
  const page = linkButton('button.btn', url, `Opens ${domain} in your browser`);
  page.classList.add('small');
  page.append('Open the page');
  const look = sell === undefined ? '' : sell ? 'good' : 'bad';
  return h(
    'li.card',
    h('span.hint', site),
    h('h4', title),
    snippet && h('p.rs-snippet', snippet.slice(0, 160)),
    h('p.rs-licence', { class: look }, licence && [h('strong', licence), ' '], licenceNote),
    page,
  );
}
