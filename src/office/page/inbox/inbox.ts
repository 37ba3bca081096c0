import './inbox.css';
import { sysText } from '../../../base/core/system_words.js';
import { $, h } from '../../../base/page/dom.js';
import { draw, el, type Drawn } from '../../../base/page/draw.js';
import { button } from '../../../base/page/kit/controls.js';
import { press } from '../../../base/page/kit/drawn.js';
import { shortTitle } from '../../core/short_title.js';
import type { InboxItem } from '../../core/state.js';
import { office, provide } from '../actions.js';
import { whenChanged } from '../events.js';
import { countUnread } from '../frame/tabs.js';
import { neighbours } from '../neighbours.js';
import { IDS } from '../room/agents.js';
import { S, save } from '../state/office.js';
import { CLICKS, clicked } from './clicks.js';
import { brokenEntry, entry } from './entry.js';
import { countLine, emptyLine, inboxFilter, SHOWN, type Filter } from './filter.js';
import { createRemoval } from './removal.js';

const SEARCH_MS = 150;
const STEP = 30;

/**
 * Number of entries that are drawn. It grows as the owner scrolls down, because drawing all entries would slow
 * down every click.
 */
let drawnCount = STEP;
let maxDrawn = 0;

const search = h('input.input', {
  type: 'search',
  placeholder: 'Search results',
  'aria-label': 'Search results',
});
const agent = h('select.input', { 'aria-label': 'Agent' });
const status = h(
  'select.input',
  { 'aria-label': 'Status' },
  h('option', { value: '' }, 'All'),
  h('option', { value: 'new' }, 'Not approved'),
  h('option', { value: 'approved' }, 'Approved'),
  h('option', { value: 'error' }, "Couldn't finish"),
);
const count = h('p.hint', { role: 'status' });
const undo = h('div.entry-undo', { role: 'status' });
const empty = h('p.empty');
const archive = h(
  'div.row',
  h('p.hint.grow', sysText`Older results aren't searched. They're in Documents\\Pelmora\\Inbox archive.`),
  button('Open inbox archive', () => plm.state.openArchive(), 'small'),
);
const list = h('ul.entries', { onclick: clicked });

const removal = createRemoval({
  inbox: () => S.inbox,
  changed(toSave) {
    if (toSave) save();
    renderInbox();
  },
  wait: (ms, then) => window.setTimeout(then, ms),
  cancel: (timer) => window.clearTimeout(timer),
});
CLICKS.del = (item) => removal.removeItem(item);

function renderInbox(): void {
  renderAgents();
  const filter: Filter = {
    search: search.value,
    agent: agent.value,
    status: status.value as Filter['status'],
  };
  const all = S.inbox.length;
  const found = S.inbox.filter(inboxFilter(filter, (id) => S.team[id]?.name ?? ''));
  count.textContent = countLine(all, found.length);
  empty.textContent = found.length ? '' : emptyLine(all);
  empty.hidden = found.length > 0;
  archive.hidden = !S.archivedNote || filter.search.trim() === '';
  renderUndo();
  maxDrawn = Math.min(SHOWN, found.length);
  draw(list, found.slice(0, Math.min(maxDrawn, drawnCount)).map(shownEntry));
}

/** Draws a placeholder for a damaged result, so that the others still show. */
function shownEntry(item: InboxItem): Drawn {
  try {
    return entry(item);
  } catch (error) {
    reportError(error);
    return brokenEntry(item);
  }
}

function renderAgents(): void {
  const busy = new Set(S.inbox.map(({ id }) => id));
  const ids = IDS.filter((id) => busy.has(id));
  const chosen = ids.includes(agent.value) ? agent.value : '';
  draw(
    agent,
    el('option', { value: '' }, 'All agents'),
    ids.map((id) => el('option', { key: id, value: id }, S.team[id]?.name || id)),
  );
  agent.value = chosen;
}

function renderUndo(): void {
  const item = removal.removed();
  undo.hidden = !item;
  draw(
    undo,
    item && el('span.grow', `Removed "${shortTitle(item.task)}".`),
    item && press('Undo', () => removal.undoRemove(), 'small'),
  );
}

const end = h('div');
const nearEnd = new IntersectionObserver(
  ([seen]) => {
    if (!seen?.isIntersecting || drawnCount >= maxDrawn) return;
    drawnCount += STEP;
    renderInbox();
    // After observing again, the observer fires at once if the end of the list is still near.
    nearEnd.unobserve(end);
    nearEnd.observe(end);
  },
  { root: $('#tab-inbox'), rootMargin: '800px' },
);
nearEnd.observe(end);

function showFromTop(): void {
  drawnCount = STEP;
  $('#tab-inbox').scrollTop = 0;
  renderInbox();
}

let typing: number | undefined;
search.addEventListener('input', () => {
  window.clearTimeout(typing);
  typing = window.setTimeout(showFromTop, SEARCH_MS);
});
agent.addEventListener('change', showFromTop);
status.addEventListener('change', showFromTop);

$('#tab-inbox').append(h('div.inbox-find', search, agent, status), count, undo, empty, archive, list, end);

whenChanged('inbox', renderInbox);

provide({
  showResult(uid) {
    const entryOf = () => list.querySelector(`[data-uid="${uid}"]`);
    office.showTab('inbox');
    if (!entryOf()) {
      // A search or filter hides this result.
      search.value = agent.value = status.value = '';
      showFromTop();
    }
    entryOf()?.scrollIntoView();
  },
  freshResult() {
    const newest = S.inbox[0];
    if (newest) neighbours.phone?.notify(newest);
    countUnread();
  },
});
