import './team.css';
import { $, fill, h } from '../../../base/page/dom.js';
import { button, say } from '../../../base/page/kit/controls.js';
import { isProvider } from '../../../ai/core/providers.js';
import { PIDS, provName } from '../../core/providers.js';
import { setAll, sharedProvider, teamRow } from '../../core/team_row.js';
import { TEMPLATES } from '../../core/templates/index.js';
import { office } from '../actions.js';
import { changed, whenChanged } from '../events.js';
import { neighbours } from '../neighbours.js';
import { IDS, pic } from '../room/agents.js';
import { KS } from '../store/keys.js';
import { S, save } from '../store/office.js';
import './edit_agent.js';

const hint = h('p.hint');
const allOn = h('select.input#allOn');
const allRow = h(
  'div.team-all',
  h('label', { for: 'allOn' }, 'Put every agent on'),
  allOn,
  button('Set all', putAllOn),
);
const message = h('p.message', { role: 'status' });
const rows = h('ul.team-rows');

export function renderTeam(): void {
  neighbours.studio?.syncButton?.();
  hint.textContent = `${TEMPLATES[S.settings.biz.type].label} template. Click an agent to rename them, change their job or set a monthly budget.`;
  fill(rows, IDS.map(row));
  renderAllOn();
}

function row(id: string): HTMLElement {
  const { provider, label, tip, own, missingKey, about, money } = teamRow(S, id, KS);
  return h(
    'li',
    h(
      'button.card.team-row',
      { type: 'button', onclick: () => office.openAgent(id) },
      h('img.portrait', { src: pic(id), alt: '' }),
      h(
        'span.grow',
        h(
          'span.team-name',
          h('b.clip', { title: S.team[id]!.name }, `${id} · ${S.team[id]!.name}`),
          h(
            'span.tag.ai',
            { class: `${provider} ${own ? 'own' : ''} ${missingKey ? 'bad' : ''}`, title: tip },
            label,
          ),
        ),
        h('span.hint.team-about', h('span', h('span', about), ' ', h('span', h('i', '· '), money))),
      ),
    ),
  );
}

function renderAllOn(): void {
  const ready = PIDS.filter((id) => KS[id]);
  const shared = sharedProvider(S, IDS, KS);
  allRow.hidden = ready.length < 2;
  fill(
    allOn,
    shared === null && h('option', { value: '', disabled: true }, 'Mixed'),
    ready.map((id) => h('option', { value: id }, provName(id))),
  );
  allOn.value = shared ?? '';
}

function putAllOn(): void {
  const provider = allOn.value;
  if (!isProvider(provider) || !KS[provider]) return;
  const outcome = setAll(S, IDS, provider);
  save();
  changed('team');
  say(message, outcome);
}

for (const topic of ['team', 'agents', 'keys', 'meter'] as const) whenChanged(topic, renderTeam);
$('#tab-team').append(h('div.stack', hint, allRow, message, rows));
