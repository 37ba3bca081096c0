import type { VNode } from 'preact';
import { leftOut, wontFit } from '../../../base/core/lettering.js';
import { attempt } from '../../../base/page/attempt.js';
import { el, type Drawn } from '../../../base/page/draw.js';
import { press } from '../../../base/page/kit/drawn.js';
import type { Edit } from '../../../editor/core/contract.js';
import type { LibraryPart, PartParam } from '../../../parts/core/catalogue.js';
import { DEFAULT_FONT, FONTS } from '../../../base/core/fonts.js';
import { staysHere } from '../../../sync/page/api.js';
import type { Part } from '../../core/parts.js';
import type { Surface } from '../../core/surface.js';
import { adjust, gestureEnds, hold, valueOf } from '../live.js';
import { scaleOf } from '../modes/one_part.js';
import { mayStick } from '../print/stuck.js';
import { redraw, say } from '../state.js';
import { colorRow } from '../side/colors.js';
import { numberField } from '../side/number.js';
import { chosen } from '../actions.js';
import { partOf } from './stock.js';

/** A placed design's own settings. Each changes it while one looks. */
export function designSettings(): Drawn {
  const [one] = chosen();
  const { design } = one.record;
  const part = design && partOf(design.part);
  if (!part) return null;
  const now = (param: PartParam) =>
    valueOf(`${one.id} ${param.key}`, design.params[param.key] ?? param.default);
  return [
    mayStick([one]) || (one.record.kind === 'design' && resized(one)),
    part.params.length > 0 &&
      (remaking(one) ||
        el(
          'div.wl-params',
          { key: `params ${one.id}` },
          part.params.map((param) => setting(one.id, param, now(param))),
        )),
    about(part),
  ];
}

/** Stands before settings that no longer tell the part's size. */
export const resized = (part: Part): Drawn =>
  Math.abs(scaleOf(part) - 1) > 0.005 &&
  el(
    'p.hint',
    { key: 'resized' },
    'You resized this part yourself: it no longer has the sizes of its settings.',
  );

export const LETTERS: readonly PartParam[] = [
  { key: 'text', label: 'Text', type: 'text', default: '', max: 60, needed: true },
  { key: 'font', label: 'Lettering', type: 'font', default: DEFAULT_FONT },
];

/** 3D text can be typed anew at any time. */
export function textSettings(): Drawn {
  const [one] = chosen();
  const { letters } = one.record;
  if (!letters) return null;
  return (
    remaking(one) ||
    el(
      'div.wl-params',
      { key: `letters ${one.id}` },
      LETTERS.map((param) =>
        setting(
          one.id,
          param,
          valueOf(`${one.id} ${param.key}`, letters[param.key as 'text']),
          (id, values) => ({ op: 'cad_rebuild', id, values }),
        ),
      ),
    )
  );
}

/** Its settings give it its colors. */
export const colorsItself = ({ record: { design, byHand } }: Part) =>
  !byHand && partOf(design?.part ?? '')?.params.some(({ type }) => type === 'color') === true;

/** Parts whose hand work the owner gives up for other settings. */
const givenUp = new WeakSet<Surface>();

/** Its settings would make it anew, without what was shaped or painted since: the owner has to say so first. */
export const keepsHandWork = ({ record, surface }: Part) => record.byHand === true && !givenUp.has(surface);

/** Stands before the settings of such a part. */
export function remaking(part: Part): Drawn {
  const { id, surface } = part;
  if (!keepsHandWork(part)) return null;
  return el(
    'div.card.stack.tight',
    { key: `remake ${id}` },
    el('p', 'Other settings make this part anew. What was cut, shaped or painted by hand is gone then.'),
    press(
      'Change the settings',
      () => {
        givenUp.add(surface);
        redraw();
      },
      'small',
    ),
  );
}

function about({ blurb, note }: LibraryPart): Drawn {
  return (
    (blurb || note) &&
    el(
      'details.fold',
      // On a low screen the sizes below are wanted more.
      { key: 'about design', open: innerHeight >= 820 },
      el('summary', 'About this design'),
      blurb && el('p.hint', blurb),
      note && el('p.hint', note),
    )
  );
}

/** The photos' own names, which their copies don't have. */
const photoNames = new Map<string, string>();

type Value = string | number | boolean;

const updated = (id: string, params: Record<string, Value>): Edit => ({ op: 'part_update', id, params });

/** One setting of a placed part; `op` is the step that changes it. */
export function setting(id: string, param: PartParam, now: Value, op = updated): VNode {
  const { key, label, hint } = param;
  const name = `${id} ${key}`;
  const set = (value: Value) => {
    // A field tells of its value once more when it is left.
    if (value === now) return;
    if (param.type === 'text' && wontFit(String(value), param)) hold(name, value);
    else adjust(name, value, op(id, { [key]: value }), 'Updating it…');
  };
  const once = (value: Value) => {
    set(value);
    gestureEnds();
  };
  const row = (control: Drawn, look = '', note = hint, wrong = '') =>
    el(
      'div.param',
      { key, class: look },
      el('span', label),
      control,
      wrong ? el('small.message.bad', { role: 'status' }, wrong) : note && el('small.hint', note),
    );
  switch (param.type) {
    case 'number':
      return row(numberRow({ ...param, id: name, value: Number(now), set, done: once }));
    case 'color':
      return row(colorRow(label, String(now), once));
    case 'check':
      return el(
        'label.check',
        { key },
        el('input', { type: 'checkbox', checked: now === true, onchange: () => once(now !== true) }),
        el('span', label, hint && el('small', hint)),
      );
    case 'select':
    case 'font':
      return row(
        el(
          'select.input',
          {
            value: now,
            'aria-label': label,
            onchange: (event) => once((event.target as HTMLSelectElement).value),
          },
          (param.type === 'font' ? FONTS.map(({ id, label }) => [id, label]) : param.options).map(
            ([value, words]) => el('option', { key: value, value }, words),
          ),
        ),
      );
    case 'text': {
      const { lines, names, placeholder, sample = param.default } = param;
      return row(
        el(lines || names ? 'textarea.input.wl-text' : 'input.input.wl-text', {
          ...(lines || names ? { rows: 3 } : { type: 'text' }),
          value: now,
          placeholder: placeholder ?? (sample && `e.g. ${sample}`),
          'aria-label': label,
          autocomplete: 'off',
          spellcheck: false,
          oninput: (event: Event) => set((event.target as HTMLInputElement).value),
          onchange: (event: Event) => once((event.target as HTMLInputElement).value),
        }),
        'wide',
        leftOut(String(now)) || hint,
        wontFit(String(now), param),
      );
    }
    case 'photo':
      return row(
        el(
          'div.row',
          press('Pick a photo', async () => {
            const answer = await attempt(plm.library.pickPhoto(), "The photo couldn't be picked. Try again.");
            if (answer.ok) {
              photoNames.set(answer.path, answer.name);
              once(answer.path);
            } else if (answer.error) say(answer.error, true);
          }),
          now && el('span.clip', photoNames.get(String(now)) ?? 'Your photo'),
        ),
        'wide',
        hint && staysHere(hint, 'Pick a photo on this computer.'),
      );
  }
}

/** A slider for the eye and a box for the exact number. */
function numberRow(parts: {
  id: string;
  label: string;
  min: number;
  max: number;
  step: number;
  unit?: string;
  value: number;
  set: (value: number) => void;
  done: (value: number) => void;
}): Drawn {
  const { id, label, min, max, step, unit = '', value, set, done } = parts;
  const read = (event: Event) => Number((event.target as HTMLInputElement).value);
  return el(
    'div.slider',
    el('input', {
      type: 'range',
      'aria-label': label,
      min,
      max,
      step,
      value,
      style: `--part: ${(100 * (value - min)) / (max - min)}%`,
      oninput: (event) => set(read(event)),
      onchange: (event) => done(read(event)),
    }),
    numberField({ id, label, min, max, step, unit: unit === 'deg' ? '°' : unit, value, onchange: done }),
  );
}
