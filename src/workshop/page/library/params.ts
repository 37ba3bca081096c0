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
import { adjust, endGesture, holdInvalid, valueOf } from '../live.js';
import { scaleOf } from '../modes/one_part.js';
import { stuckNotice } from '../print/stuck.js';
import { redraw, say } from '../state.js';
import { colorRow } from '../side/colors.js';
import { numberField } from '../side/number.js';
import { chosen } from '../actions.js';
import { partOf } from './stock.js';

/** The settings of a Library design on the plate. The design follows every change immediately. */
export function designSettings(): Drawn {
  const [placed] = chosen();
  const { design } = placed.record;
  const part = design && partOf(design.part);
  if (!part) return null;
  const now = (param: PartParam) =>
    valueOf(`${placed.id} ${param.key}`, design.params[param.key] ?? param.default);
  return [
    stuckNotice([placed]) || (placed.record.kind === 'design' && resizedNote(placed)),
    part.params.length > 0 &&
      (askBeforeRebuild(placed) ||
        el(
          'div.wl-params',
          { key: `params ${placed.id}` },
          part.params.map((param) => setting(placed.id, param, now(param))),
        )),
    aboutDesign(part),
  ];
}

/** A note that the part no longer has the sizes in its settings. */
export const resizedNote = (part: Part): Drawn =>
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

/** The words and the lettering of a 3D text. They can be changed at any time. */
export function textSettings(): Drawn {
  const [placed] = chosen();
  const { letters } = placed.record;
  if (!letters) return null;
  return (
    askBeforeRebuild(placed) ||
    el(
      'div.wl-params',
      { key: `letters ${placed.id}` },
      LETTERS.map((param) =>
        setting(
          placed.id,
          param,
          valueOf(`${placed.id} ${param.key}`, letters[param.key as 'text']),
          (id, values) => ({ op: 'cad_rebuild', id, values }),
        ),
      ),
    )
  );
}

/** Whether the part gets its colors from its settings. */
export const hasColorSettings = ({ record: { design, byHand } }: Part) =>
  !byHand && partOf(design?.part ?? '')?.params.some(({ type }) => type === 'color') === true;

/** Surfaces with changes by hand that the owner agreed to lose. */
const mayBeRebuilt = new WeakSet<Surface>();

/**
 * Whether the part was shaped or painted by hand. A new setting would rebuild it without that, so the owner has to
 * agree first.
 */
export const hasHandWork = ({ record, surface }: Part) =>
  record.byHand === true && !mayBeRebuilt.has(surface);

/** Asks the owner to agree before the settings of such a part are shown. Null for parts without changes by hand. */
export function askBeforeRebuild(part: Part): Drawn {
  const { id, surface } = part;
  if (!hasHandWork(part)) return null;
  return el(
    'div.card.stack.tight',
    { key: `remake ${id}` },
    el('p', 'Other settings make this part anew. What was cut, shaped or painted by hand is gone then.'),
    press(
      'Change the settings',
      () => {
        mayBeRebuilt.add(surface);
        redraw();
      },
      'small',
    ),
  );
}

function aboutDesign({ blurb, note }: LibraryPart): Drawn {
  return (
    (blurb || note) &&
    el(
      'details.fold',
      // In a low window, the sizes below are more important.
      { key: 'about design', open: innerHeight >= 820 },
      el('summary', 'About this design'),
      blurb && el('p.hint', blurb),
      note && el('p.hint', note),
    )
  );
}

/** The photos' original names. Pelmora's copies are called something else. */
const photoNames = new Map<string, string>();

type Value = string | number | boolean;

const updated = (id: string, params: Record<string, Value>): Edit => ({ op: 'part_update', id, params });

/** One setting of a part on the plate. `op` is the edit that changes it. */
export function setting(id: string, param: PartParam, now: Value, op = updated): VNode {
  const { key, label, hint } = param;
  const name = `${id} ${key}`;
  const set = (value: Value) => {
    // Fields report their value again when they lose the focus.
    if (value === now) return;
    if (param.type === 'text' && wontFit(String(value), param)) holdInvalid(name, value);
    else adjust(name, value, op(id, { [key]: value }), 'Updating it…');
  };
  const once = (value: Value) => {
    set(value);
    endGesture();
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

/** A slider, and a field for the exact number. */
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
