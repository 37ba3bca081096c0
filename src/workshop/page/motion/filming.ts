import { el, type Drawn } from '../../../base/page/draw.js';
import { segments } from '../../../base/page/kit/choose.js';
import { press } from '../../../base/page/kit/drawn.js';
import { fieldOf } from '../../../base/page/kit/form.js';
import type { KeyPose } from '../../../motion/core/spec.js';
import { slider } from '../frame/tool_button.js';
import { CAMERAS, LOOKS, MOVES, POSES, PRESETS, SIZES, type Options } from './choices.js';
import { figureId, isStill, now, preset, set } from './picked.js';

function choice(label: string, value: string, options: Options, choose: (id: string) => void): Drawn {
  return fieldOf(
    label,
    el(
      'select.input',
      { value, onchange: (event) => choose((event.target as HTMLSelectElement).value) },
      options.map(([id, words]) => el('option', { key: id, value: id }, words)),
    ),
  );
}

const studio = (change: object) => set({ studio: { ...now.studio, ...change } });

function poses(): Drawn {
  return el(
    'div.stack.tight',
    { key: 'poses' },
    now.keys.map((pose, i) =>
      el(
        'div.row.pose',
        { key: i },
        el(
          'select.input.grow',
          {
            value: pose,
            'aria-label': `Pose ${i + 1}`,
            onchange: (event) =>
              set({
                keys: now.keys.map((old, k) =>
                  k === i ? ((event.target as HTMLSelectElement).value as KeyPose['pose']) : old,
                ),
              }),
          },
          POSES.map(([id, words]) => el('option', { key: id, value: id }, words)),
        ),
        now.keys.length > 2 &&
          press('✕', () => set({ keys: now.keys.filter((_, k) => k !== i) }), 'small quiet', {
            title: 'Take this pose out',
          }),
      ),
    ),
    now.keys.length < 8 && press('Add a pose', () => set({ keys: [...now.keys, 'relaxed'] }), 'small'),
  );
}

export function filming(): Drawn {
  const figure = figureId();
  const { look, camera, move, size, quality } = now.studio;
  const { request: chosen } = preset();
  return el(
    'section.stack.tight',
    { key: 'film' },
    el('h3', 'Make a video or photo'),
    el(
      'div.presets',
      PRESETS.filter((one) => !one.figure || figure).map(({ id, label, about, request: one }) =>
        el(
          'button',
          {
            key: id,
            type: 'button',
            title: about,
            'data-preset': id,
            'aria-pressed': String(id === now.preset),
            onclick: () =>
              set({
                preset: id,
                seconds: one.seconds ?? 4,
                more: {},
                studio: {
                  ...now.studio,
                  size:
                    one.kind === 'still' ? 'square' : now.studio.size === 'square' ? '720p' : now.studio.size,
                },
              }),
          },
          label,
        ),
      ),
    ),
    el('p.hint', preset().about),
    chosen.kind === 'pose' && poses(),
    preset().more?.map(({ field, label, options }) =>
      choice(label, now.more[field] ?? options[0][0], options, (id) =>
        set({ more: { ...now.more, [field]: id } }),
      ),
    ),
    choice('Look', look!, LOOKS, (id) => studio({ look: id })),
    el(
      'details.fold',
      { key: 'camera' },
      el('summary', 'Camera and size'),
      el(
        'div.stack.tight',
        choice('Seen', camera!, CAMERAS, (id) => studio({ camera: id })),
        !isStill() && choice('The camera', move!, MOVES, (id) => studio({ move: id })),
        choice('Size', size!, SIZES, (id) => studio({ size: id })),
        !isStill() &&
          chosen.kind !== 'pose' &&
          slider({
            label: 'Length',
            min: 1,
            max: 12,
            value: now.seconds,
            unit: 's',
            oninput: (seconds) => set({ seconds }),
          }),
        isStill() &&
          el(
            'label.check',
            el('input', {
              type: 'checkbox',
              checked: now.studio.transparent === true,
              onchange: () => studio({ transparent: !now.studio.transparent }),
            }),
            el('span', 'No background'),
          ),
      ),
    ),
    !isStill() &&
      segments(
        'Quality',
        [
          { id: 'quick', label: 'Quick' },
          { id: 'best', label: 'Best, takes longer' },
        ],
        quality!,
        (id) => studio({ quality: id }),
      ),
  );
}
