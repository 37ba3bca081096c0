import { el, type Drawn } from '../../../base/page/draw.js';
import { press } from '../../../base/page/kit/drawn.js';
import type { Level } from '../../../motion/core/spec.js';
import { redraw, workshop } from '../state.js';
import { LEVELS } from './choices.js';
import { isMaking, makeGameFiles } from './jobs.js';
import { figureId } from './picked.js';

const picked = { levels: ['medium'] as Level[], life: false };

function set(changes: Partial<typeof picked>): void {
  Object.assign(picked, changes);
  redraw();
}

const make = () => makeGameFiles({ levels: picked.levels, scale: picked.life ? 'life' : 'printed' });

export function gameSection(): Drawn {
  const figure = figureId();
  return el(
    'section.stack.tight',
    { key: 'game' },
    el('h3', 'Game files'),
    el('p.hint', 'Lighter copies of the model with their colors painted on, as GLB for game engines.'),
    LEVELS.map(([id, label, about]) =>
      el(
        'label.check',
        { key: id },
        el('input', {
          type: 'checkbox',
          checked: picked.levels.includes(id),
          onchange: () =>
            set({
              levels: picked.levels.includes(id)
                ? picked.levels.filter((level) => level !== id)
                : [...picked.levels, id],
            }),
        }),
        el('span', `${label} `, el('small', about)),
      ),
    ),
    figure &&
      el(
        'label.check',
        el('input', { type: 'checkbox', checked: picked.life, onchange: () => set({ life: !picked.life }) }),
        el('span', 'As tall as a person'),
      ),
    press('Make game files', make, 'block', {
      id: 'wsGame',
      disabled: isMaking() || !picked.levels.length || !workshop.editing?.parts.length,
    }),
  );
}
