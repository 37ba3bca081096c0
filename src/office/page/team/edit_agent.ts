import { fields, text } from '../../../base/core/read.js';
import { fill, h } from '../../../base/page/dom.js';
import { keep, kept } from '../../../base/page/kept.js';
import { field, say, tick } from '../../../base/page/kit/controls.js';
import { dialog } from '../../../base/page/kit/dialog.js';
import { numberBox } from '../../../base/page/kit/form.js';
import { onEscape } from '../../../base/page/kit/escape.js';
import { LOOKUP_PRICE } from '../../../research/core/price.js';
import type { ProviderId } from '../../../ai/core/providers.js';
import { IMG_PROVS, PIDS, provName } from '../../core/providers.js';
import type { TeamEntry } from '../../core/state.js';
import { costNote } from '../../core/typical_cost.js';
import { provide } from '../actions.js';
import { changed } from '../events.js';
import { neighbours } from '../neighbours.js';
import { pic } from '../room/agents.js';
import { savedKeys, provOf } from '../state/keys.js';
import { S, save } from '../state/office.js';

const face = h('img.portrait', { alt: '' });
const name = h('input', { maxlength: 80, autofocus: true });
const role = h('input', { maxlength: 120 });
const cancel = h('button.btn#cancelAgent', { type: 'button', onclick: close }, 'Cancel');
/** Browser storage key for instructions that were typed and aren't saved yet. */
const UNSAVED_KEY = 'pelmora.instructions';
/** Once the owner has typed here, Escape no longer closes the form. */
const instr = h('textarea', {
  rows: 5,
  oninput() {
    onEscape(cancel, false);
    keep(UNSAVED_KEY, { id: editing, instr: instr.value });
  },
});
const line = h('p.message', { role: 'status' });
const runsOn = h('select', { onchange: showCost });
const research = h('input', { type: 'checkbox', onchange: showCost });
const web = h('input', { type: 'checkbox', onchange: showCost });
const t3d = h('input', { type: 'checkbox', onchange: showCost });
const budget = numberBox({ usual: 0, isMoney: true });
const costLine = h('p.hint');
const spentLine = h('p.hint.num');

const box = dialog({
  id: 'agentEdit',
  title: 'Edit agent',
  body: h(
    'div.stack.agent-form',
    h('div.agent-who', face, field('Name', name), field('Job title', role)),
    field('Instructions', instr),
    field('Runs on', runsOn),
    costLine,
    tick(
      research,
      'Can look things up on the web (Live Research: your research key, shows Sources)',
      undefined,
      'switch',
    ),
    tick(web, "Can search the web with the AI's own search", undefined, 'switch'),
    tick(t3d, 'Is a 3D designer: builds 3D models', undefined, 'switch'),
    field('Monthly budget for this agent ($, 0 = no separate limit)', budget.field),
    spentLine,
  ),
  foot: [line, cancel, h('button.btn.primary', { type: 'submit' }, 'Save')],
  onsubmit: saveAgent,
});

let editing = '01';
/**
 * The Live Research switch as it was when the form opened. It is saved only if the owner changes it. Otherwise
 * the agent keeps following the default of their role.
 */
let researchBefore = false;

function openAgent(id: string): void {
  const agent = S.team[id]!;
  editing = id;
  researchBefore = neighbours.research?.isOn(id) ?? false;
  face.src = pic(id);
  name.value = agent.name;
  role.value = agent.role;
  instr.value = agent.instr;
  web.checked = agent.web;
  t3d.checked = agent.t3d;
  research.checked = researchBefore;
  web.disabled = t3d.disabled = agent.img === true;
  research.disabled = agent.img === true || !neighbours.research;
  budget.value = agent.budget || 0;
  fillProviders(agent, id);
  spentLine.textContent = `Spent this month: about $${(S.usage.agents[id] ?? 0).toFixed(2)}.`;
  showCost();
  onEscape(cancel);
  say(line);
  const written = fields(kept(UNSAVED_KEY));
  if (written.id === id) {
    instr.value = text(written.instr);
    onEscape(cancel, false);
    say(line, "Here are the instructions you wrote last time. They aren't saved yet.");
  }
  box.hidden = false;
  name.focus();
}

function fillProviders(agent: TeamEntry, id: string): void {
  const first = agent.img
    ? `Automatic (${provName(provOf(id))})`
    : `Main provider (${provName(S.settings.provider)})`;
  fill(
    runsOn,
    h('option', { value: '' }, first),
    PIDS.map((provider) => {
      const draws = !agent.img || IMG_PROVS.includes(provider);
      const why = !draws ? " (can't make pictures)" : savedKeys[provider] ? '' : ' (add a key in Settings)';
      const enabled = draws && (savedKeys[provider] || agent.provider === provider);
      return h('option', { value: provider, disabled: !enabled }, provName(provider) + why);
    }),
  );
  runsOn.value = agent.provider;
}

/** Shows what a task would cost with the choices in the form. */
function showCost(): void {
  const agent = S.team[editing]!;
  const chosen = runsOn.value as ProviderId | '';
  const main = agent.img ? provOf(editing) : S.settings.provider;
  const provider = chosen && savedKeys[chosen] ? chosen : main;
  const note = costNote(S.settings, { ...agent, web: web.checked, t3d: t3d.checked }, provider, savedKeys);
  const looksUp = research.checked && !t3d.checked && neighbours.research?.available();
  costLine.textContent = note + (looksUp ? ` Live Research adds ${LOOKUP_PRICE} per lookup.` : '');
}

function saveAgent(): void {
  const agent = S.team[editing]!;
  agent.name = name.value.trim() || agent.name;
  agent.role = role.value.trim() || agent.role;
  agent.instr = instr.value.trim() || agent.instr;
  if (!research.disabled && research.checked !== researchBefore) agent.research = research.checked;
  agent.web = web.checked;
  agent.t3d = t3d.checked;
  agent.budget = budget.value ?? 0;
  agent.provider = runsOn.value as ProviderId | '';
  save();
  close();
  changed('team');
}

function close(): void {
  box.hidden = true;
  if (fields(kept(UNSAVED_KEY)).id === editing) keep(UNSAVED_KEY, null);
}

provide({ openAgent });
