import { fill, h } from '../../../base/page/dom.js';
import { button, field, tick } from '../../../base/page/kit/controls.js';
import type { BusinessType } from '../../core/state.js';
import { TEMPLATES, typeOf } from '../../core/templates/index.js';
import { pic } from '../room/agents.js';
import { restore } from '../settings/backup.js';
import { bossChoices } from '../settings/business_part.js';
import { S } from '../state/office.js';
import type { Step } from './step.js';

/** The agent whose portrait is shown beside each kind of business. */
const WZ_ICON: Record<BusinessType, string> = {
  contractor: '02',
  printing3d: '04',
  realestate: '05',
  ecommerce: '10',
  agency: '06',
};

const types = h('div.setup-types', { role: 'radiogroup', 'aria-label': 'Kind of business' });
const boss = h('div.choices.set-boss', { role: 'radiogroup', 'aria-label': 'Who runs the Master Office?' });
export const nameBox = h('input#wzName', { maxlength: 80, placeholder: 'Brightline Renovations' });
export const shareBox = h('input#wzShare', { type: 'checkbox' });

const restoreLine = h('p.message', { role: 'status' });
const fromBackup = h(
  'button.link',
  {
    type: 'button',
    // An owner who skipped the rest of the setup may already have orders and results here.
    onclick: () => restore(restoreLine, { replaces: S.settings.typePicked === true }),
  },
  'Restore it',
);

export const businessStep: Step = {
  title: 'Welcome! What kind of business is this for?',
  body: h(
    'section.stack',
    // Sync shows and fills this. The owner can bring their office over from another computer here.
    h('div#wzSync', { hidden: true }),
    types,
    h(
      'div.setup-pair',
      field(['Business name', h('span.hint', ' (optional)')], nameBox),
      h('div.field', h('span', 'Who runs the Master Office?'), boss),
    ),
    tick(
      shareBox,
      'Help improve Pelmora by sending anonymous usage counts, such as "a task was sent".',
      'No text, files, keys or business details are sent. You can turn this off in Settings.',
    ),
    h('p', 'Have a backup of your office from before? ', fromBackup),
    restoreLine,
  ),
  foot: (ways) => button('Next', ways.leaveBusiness, 'primary push'),
};

export function openBusinessStep(): void {
  const { setupDone, typePicked, biz, boss: figure, share } = S.settings;
  const proposed = setupDone || typePicked || !('printing3d' in TEMPLATES) ? typeOf(biz) : 'printing3d';
  fill(
    types,
    Object.entries(TEMPLATES).map(([type, { label }]) =>
      h(
        'label.choice',
        h('input', { type: 'radio', name: 'wzType', value: type, checked: type === proposed }),
        h('img.portrait', { src: pic(WZ_ICON[type as BusinessType]), alt: '' }),
        label,
      ),
    ),
  );
  nameBox.value = biz.name ?? '';
  shareBox.checked = share === true;
  fill(boss, bossChoices('wzBoss', figure));
}

export function chooseType(type: BusinessType): void {
  types.querySelector<HTMLInputElement>(`[value="${type}"]`)!.checked = true;
}

export function chosenType(): BusinessType {
  const checked = types.querySelector<HTMLInputElement>(':checked');
  return (checked?.value as BusinessType | undefined) ?? typeOf(S.settings.biz);
}
