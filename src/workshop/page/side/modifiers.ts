import { el, type Drawn } from '../../../base/page/draw.js';
import { press } from '../../../base/page/kit/drawn.js';
import type { Edit } from '../../../editor/core/contract.js';
import type { Part } from '../../core/parts.js';
import { step } from '../actions.js';
import { numberField } from './number.js';

type Kind = Edit<'mod_add'>['kind'];
type Mod = NonNullable<Part['record']['mods']>[number];

const KINDS: Record<Kind, string> = {
  mirror: 'Mirror',
  array: 'Row of copies',
  bevel: 'Soft edges',
  thicken: 'Thicken',
  smooth: 'Smooth',
  simplify: 'Simplify',
  twist: 'Twist',
  bend: 'Bend',
  taper: 'Taper',
  wire: 'Wireframe',
};
const WORDS: Record<string, [label: string, unit: string, step: number]> = {
  count: ['Copies', '', 1],
  x: ['Sideways', 'mm', 1],
  y: ['To the back', 'mm', 1],
  z: ['Up', 'mm', 1],
  width: ['Width', 'mm', 0.5],
  segments: ['Steps', '', 1],
  thickness: ['Thickness', 'mm', 0.2],
  strength: ['Strength', '', 0.1],
  rounds: ['Rounds', '', 1],
  keep: ['Keep', '', 0.1],
  angle: ['Angle', '°', 5],
  amount: ['Tip width', '', 0.1],
};
const AXES = { x: 'Sideways', y: 'Front to back', z: 'Upright' };

/** Changes that stay adjustable until they are made final. */
export function modifiers({ id, record: { mods = [] } }: Part): Drawn {
  return el(
    'div.stack.tight',
    el('h4', 'Adjustable changes'),
    mods.map((mod, i) => modifierCard(id, mod, i, mods.length)),
    el(
      'select.input',
      {
        'aria-label': 'Add an adjustable change',
        value: '',
        onchange: (event) => {
          const kind = (event.target as HTMLSelectElement).value as Kind;
          if (kind) void step('Changing the shape…', { op: 'mod_add', id, kind });
        },
      },
      el('option', { value: '' }, 'Add…'),
      Object.entries(KINDS).map(([kind, label]) => el('option', { value: kind }, label)),
    ),
  );
}

function modifierCard(id: string, { id: mod, kind, on, settings }: Mod, at: number, count: number): Drawn {
  const set = (name: string, value: string | number | boolean) =>
    step('Changing the shape…', { op: 'mod_set', id, mod, settings: { [name]: value } });
  return el(
    'div.card.mod',
    { key: mod },
    el(
      'div.row',
      el(
        'label.check.grow',
        el('input', {
          type: 'checkbox',
          checked: on,
          title: 'On or off',
          onchange: () => void step('Changing the shape…', { op: 'mod_show', id, mod, on: !on }),
        }),
        el('span', KINDS[kind as Kind] ?? kind),
      ),
      at > 0 &&
        press(
          '↑',
          () => step('Changing the order…', { op: 'mod_move', id, mod, to: at - 1 }),
          'sign small quiet',
          { 'aria-label': 'Earlier' },
        ),
      at < count - 1 &&
        press(
          '↓',
          () => step('Changing the order…', { op: 'mod_move', id, mod, to: at + 1 }),
          'sign small quiet',
          { 'aria-label': 'Later' },
        ),
      press('×', () => step('Taking it away…', { op: 'mod_remove', id, mod }), 'sign small quiet', {
        'aria-label': 'Remove',
      }),
    ),
    el(
      'div.measures',
      Object.entries(settings).map(([name, value]) =>
        setting(`${mod} ${name}`, name, value, (to) => set(name, to)),
      ),
    ),
    press('Make final', () => step('Making it final…', { op: 'mod_apply', id, mod }), 'small quiet'),
  );
}

function setting(
  id: string,
  name: string,
  value: string | number | boolean,
  set: (to: string | number | boolean) => unknown,
): Drawn {
  if (typeof value === 'boolean')
    return el(
      'label.check',
      { key: id },
      el('input', { type: 'checkbox', checked: value, onchange: () => set(!value) }),
      el('span', AXES[name as 'x'] ?? name),
    );
  if (typeof value === 'string')
    return el(
      'select.input',
      {
        key: id,
        value,
        'aria-label': 'Direction',
        onchange: (event) => set((event.target as HTMLSelectElement).value),
      },
      Object.entries(AXES).map(([axis, label]) => el('option', { value: axis }, label)),
    );
  const [label, unit, by] = WORDS[name] ?? [name, '', 1];
  return numberField({ id, label, unit, step: by, value, onchange: set });
}
