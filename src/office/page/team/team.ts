import './team.css';
import { $, h } from '../../../base/page/dom.js';
import { draw, el, type Drawn } from '../../../base/page/draw.js';
import { say } from '../../../base/page/kit/controls.js';
import { press } from '../../../base/page/kit/drawn.js';
import type { ProviderId } from '../../../ai/core/providers.js';
import { PIDS, PROV, provName } from '../../core/providers.js';
import { setAll, sharedProvider, teamRow } from '../../core/team_row.js';
import { TEMPLATES, typeOf } from '../../core/templates/index.js';
import { office } from '../actions.js';
import { changed, whenChanged } from '../events.js';
import { neighbours } from '../neighbours.js';
import { IDS, pic } from '../room/agents.js';
import { savedKeys } from '../state/keys.js';
import { S, save } from '../state/office.js';
import './edit_agent.js';

const hint = h('p.hint');
const allRow = h('div.team-all');
const message = h('p.message', { role: 'status' });
const rows = h('ul.team-rows');

/**
 * The provider that the owner has picked for all agents, until they click "Set all". It is kept here because
 * the list may be redrawn in between.
 */
let picked: ProviderId | null = null;

export function renderTeam(): void {
  neighbours.studio?.syncButton?.();
  hint.textContent = `${TEMPLATES[typeOf(S.settings.biz)].label} template. Click an agent to rename them, change their job or set a monthly budget.`;
  draw(rows, IDS.map(row));
  renderAllOn();
}

function row(id: string): Drawn {
  const { provider, label, tip, own, about, money } = teamRow(S, id, savedKeys);
  const [background, color] = PROV[provider].colors;
  return el(
    'li',
    { key: id },
    el(
      'button.card.team-row',
      { type: 'button', onclick: () => office.openAgent(id) },
      el('img.portrait', { src: pic(id), alt: '' }),
      el(
        'span.grow',
        el(
          'span.team-name',
          el('b.clip', { title: S.team[id]!.name }, `${id} · ${S.team[id]!.name}`),
          el('span.tag.ai', { class: own ? 'own' : '', style: { background, color }, title: tip }, label),
        ),
        el('span.hint.team-about', el('span', el('span', about), ' ', el('span', el('i', '· '), money))),
      ),
    ),
  );
}

function renderAllOn(): void {
  const ready = PIDS.filter((id) => savedKeys[id]);
  const shared = sharedProvider(S, IDS, savedKeys);
  if (picked && !savedKeys[picked]) picked = null;
  allRow.hidden = ready.length < 2;
  draw(
    allRow,
    el('label', { for: 'allOn' }, 'Put every agent on'),
    el(
      'select.input#allOn',
      {
        value: picked ?? shared ?? '',
        onchange: (event) => (picked = (event.target as HTMLSelectElement).value as ProviderId),
      },
      shared === null && el('option', { key: 'mixed', value: '', disabled: true }, 'Mixed'),
      ready.map((id) => el('option', { key: id, value: id }, provName(id))),
    ),
    press('Set all', putAllOn),
  );
}

function putAllOn(): void {
  const provider = picked ?? sharedProvider(S, IDS, savedKeys);
  if (!provider || !savedKeys[provider]) return;
  picked = null;
  const outcome = setAll(S, IDS, provider);
  save();
  changed('team');
  say(message, outcome);
}

for (const topic of ['team', 'agents', 'keys', 'meter'] as const) whenChanged(topic, renderTeam);
$('#tab-team').append(h('div.stack', hint, allRow, message, rows));
