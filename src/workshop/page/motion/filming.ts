import { el, type Drawn } from '../../../base/page/draw.js';
import { segments } from '../../../base/page/kit/choose.js';
import { press } from '../../../base/page/kit/drawn.js';
import { fieldOf } from '../../../base/page/kit/form.js';
import type { KeyPose } from '../../../motion/core/spec.js';
import { slider } from '../frame/tool_button.js';
import { CAMERAS, LOOKS, MOVES, POSES, PRESETS, SIZES, type Options } from './choices.js';
import { figureId, isStill, filmChoices, preset, set } from './picked.js';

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

const studio = (change: object) => set({ studio: { ...filmChoices.studio, ...change } });

function poses(): Drawn {
  return el(
    'div.stack.tight',
    { key: 'poses' },
    filmChoices.keys.map((pose, i) =>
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
                keys: filmChoices.keys.map((old, k) =>
                  k === i ? ((event.target as HTMLSelectElement).value as KeyPose['pose']) : old,
                ),
              }),
          },
          POSES.map(([id, words]) => el('option', { key: id, value: id }, words)),
        ),
        filmChoices.keys.length > 2 &&
          press('✕', () => set({ keys: filmChoices.keys.filter((_, k) => k !== i) }), 'small quiet', {
            title: 'Take this pose out',
          }),
      ),
    ),
    filmChoices.keys.length < 8 &&
      press('Add a pose', () => set({ keys: [...filmChoices.keys, 'relaxed'] }), 'small'),
  );
}

export function filmSection(): Drawn {
  const figure = figureId();
  const { look, camera, move, size, quality } = filmChoices.studio;
  const { request: chosen } = preset();
  return el(
    'section.stack.tight',
    { key: 'film' },
    el('h3', 'Make a video or photo'),
    el(
      'div.presets',
      PRESETS.filter((preset) => !preset.figure || figure).map(({ id, label, about, request }) =>
        el(
          'button',
          {
            key: id,
            type: 'button',
            title: about,
            'data-preset': id,
            'aria-pressed': String(id === filmChoices.preset),
            onclick: () =>
              set({
                preset: id,
                seconds: request.seconds ?? 4,
                more: {},
                studio: {
                  ...filmChoices.studio,
                  size:
                    request.kind === 'still'
                      ? 'square'
                      : filmChoices.studio.size === 'square'
                        ? '720p'
                        : filmChoices.studio.size,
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
      choice(label, filmChoices.more[field] ?? options[0][0], options, (id) =>
        set({ more: { ...filmChoices.more, [field]: id } }),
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
            value: filmChoices.seconds,
            unit: 's',
            oninput: (seconds) => set({ seconds }),
          }),
        isStill() &&
          el(
            'label.check',
            el('input', {
              type: 'checkbox',
              checked: filmChoices.studio.transparent === true,
              onchange: () => studio({ transparent: !filmChoices.studio.transparent }),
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
