import { fill, h } from '../../../base/page/dom.js';
import { button, field } from '../../../base/page/kit/controls.js';
import type { BusinessType, OfficeSettings } from '../../core/state.js';
import { TEMPLATES, typeOf } from '../../core/templates/index.js';
import { office } from '../actions.js';
import { ABOUT_FIELDS, filledIn } from '../business/fields.js';
import { S } from '../state/office.js';
import { leaveSettings } from './leave.js';

const typeHint = h('small');
const starter = button('Run the starter pack', async () => {
  if (!(await leaveSettings())) return;
  if (!filledIn(S.settings.biz)) await office.openAbout({ firstRun: true });
  office.openStarter();
});
const summary = h('p.hint');
const faces = h('div.choices.set-boss');

export const typeBox = h('select#setType');
export const nameBox = h('input#setName', { placeholder: 'Brightline Renovations' });

export const businessPart = [
  h('label.field', h('span', 'Business type'), typeBox, typeHint),
  field('Business name', nameBox),
  h(
    'div.row',
    button('About your business…', () => void office.openAbout()),
    starter,
  ),
  summary,
];

export const bossPart = [faces, h('p.hint', 'Pick who runs the Master Office. You can switch anytime.')];

export function openBusiness(): void {
  const { biz, boss } = S.settings;
  fill(
    typeBox,
    Object.entries(TEMPLATES).map(([id, { label }]) => h('option', { value: id }, label)),
  );
  typeBox.value = typeOf(biz);
  typeHint.textContent = S.settings.setupDone
    ? "Changing the type sets up all 16 agents with that template's roles (budgets are kept)."
    : 'Pick the closest match. You can rename agents and change their jobs later.';
  nameBox.value = biz.name ?? '';
  aboutSummary();
  fill(faces, bossChoices('setBoss', boss));
}

/** Shows how many fields of "About your business" are filled in. */
export function aboutSummary(): void {
  const n = filledIn(S.settings.biz);
  summary.textContent = n
    ? `${n} of ${ABOUT_FIELDS.length} filled in. Your agents use this on every task.`
    : 'Not filled in yet. Two minutes here makes every draft better.';
}

export function chosenType(): BusinessType {
  return typeBox.value as BusinessType;
}

/** Two cards with the portraits of agent 13, for choosing who runs the Master Office. */
export function bossChoices(name: string, chosen: OfficeSettings['boss']): HTMLElement[] {
  return (['woman', 'man'] as const).map((who) =>
    h(
      'label.choice',
      h('input', { type: 'radio', name, value: who, checked: who === chosen }),
      h('img.portrait', { src: `assets/agents/${who === 'man' ? '13m' : '13'}.png`, alt: '' }),
      who === 'man' ? 'Man' : 'Woman',
    ),
  );
}

export function chosenBoss(name: string): OfficeSettings['boss'] {
  const man = document.querySelector<HTMLInputElement>(`input[name="${name}"][value="man"]`);
  return man?.checked ? 'man' : 'woman';
}
